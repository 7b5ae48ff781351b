/*
 * Five plain orders that look at the ship afresh in each Step and ask its pilot for engines or a
 * heading. Stop, TakeOff and BreakUp complete by a measured speed, height or gap; Crash and
 * AvoidCollision never complete by themselves. Only Stop returns true from Step, and so holds up
 * what is less urgent. BreakUp and AvoidCollision are tied by the physical group Crowd: its ships
 * still turn away from one another, but don't jump back.
 */
#include "ai/ai_ship.h"
#include "ai/task_makers.h"
#include "engine/core/random.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"
#include "ships/ship.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>

namespace {

// "Stop": nothing less urgent goes on until the ship stands.
class TaskStop final : public AIShipTask {
public:
    using AIShipTask::AIShipTask;

    const char* GetTypeName() const override { return "Stop"; }

    bool Step() override {
        owner->Decelerate();
        constexpr float still = 0.1f;
        // Braking need not reach exactly 0, so a small rest counts as standing. The frame that
        // completes still returns true.
        if (GetShip().GetSpeed() < still) {
            status = Completed;
            Post("Stop");
        }
        return true;
    }
};

// "TakeOff": straight up from the ground, or from whatever the ship stands on.
class TaskTakeOff final : public AIShipTask {
public:
    using AIShipTask::AIShipTask;

    const char* GetTypeName() const override { return "TakeOff"; }

    bool Step() override {
        owner->SetEngineOn(EngineUp, true);
        constexpr float high = 25; // metres
        Ship& ship = GetShip();
        // Each contact moves `stand` along, so the climb is measured from the last one. The ray is
        // asked only until something has been found; later it would still see the deck from up to
        // 10 metres above and drag `stand` upwards.
        if (ship.GetCollidable() || (!hasStood && IsOverDeck(ship))) {
            hasStood = true;
            stand = ship.GetPosition();
        }
        // On a deck 300 metres up the altitude is enough from the beginning, so the ship must also
        // get 25 metres away from where it stood. If it never stood on anything, the altitude
        // alone decides.
        if (ship.altitude > high && (!hasStood || (ship.GetPosition() - stand).Length() > high)) {
            status = Completed;
            Post("TakeOff");
        }
        return false;
    }

private:
    // Whoever has just been put there doesn't rest on it yet.
    static bool IsOverDeck(Ship& ship) {
        constexpr float near = 10; // metres
        // Below in the ship's own frame, wherever the planet lies.
        const TVector<double> below =
            ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), {0, -near, 0}));
        RayHit deck;
        return Collidable::RayCastAll(ship.GetPosition(), below, deck, &ship, AllCollisionKinds);
    }

    bool hasStood = false;
    TVector<double> stand; // where it touched something last
};

// "Crash": spins into the ground, which ends it.
class TaskCrash final : public AIShipTask {
public:
    using AIShipTask::AIShipTask;

    const char* GetTypeName() const override { return "Crash"; }

    bool Step() override {
        Ship& ship = GetShip();
        // Positions count from the centre of the location, so the opposite direction leads down.
        const N5mVector down = WithLength(ship.GetPosition().ToFloat(), -1);
        const N5mVector forward = ToWorld(ship.GetOrientation(), {0, 0, 1});
        // Rounding can bring the product just past 1, where acos has no result.
        const float angle = std::acos(std::clamp(forward.DotWith(down), -1.0f, 1.0f));
        // The helm gets an axis whose length is the angle still to turn: about 1.57 from level
        // flight, less and less as the nose drops. The constant roll below makes a spin of it.
        owner->helm.TurnAbout(ToBody(ship.GetOrientation(), WithLength(Cross(forward, down), angle)));
        owner->SetEngineOn(RollLeft, true);
        // Thrust only near the ground or when slow; a fast ship high up comes down without it.
        owner->RequestEngine(FwdPlanetary, ship.altitude < 500 || ship.GetSpeed() < 50);
        return false;
    }
};

// The physical group of ships that break up: they don't touch.
constexpr int Crowd = -1;

// "BreakUp": ships that are close together get apart.
class TaskBreakUp final : public AIShipTask {
public:
    using AIShipTask::AIShipTask;
    // Back to no group, or the ship would go on passing through others of the crowd. Without an
    // owner there is no ship to reach.
    ~TaskBreakUp() override {
        if (owner)
            GetShip().SetPhysicalGroup(PhysicalObject::NoGroup);
    }

    const char* GetTypeName() const override { return "BreakUp"; }

    void Start() override {
        AIShipTask::Start();
        GetShip().SetPhysicalGroup(Crowd);
    }

    bool Step() override {
        Ship& ship = GetShip();
        // Set anew in each frame, so that it holds even if something else has changed it since
        // Start.
        ship.SetPhysicalGroup(Crowd);
        constexpr double enough = 100; // metres between the ships
        const Ship* const nearest = FindNearest();
        // Only a measured gap completes the task. With no other ship found it goes on, and `away`
        // stays straight ahead.
        if (nearest && GetGap(*nearest) > enough) {
            status = Completed;
            return false;
        }
        const N5mVector forward = ToWorld(ship.GetOrientation(), {0, 0, 1});
        N5mVector away = forward;
        // The player isn't steered: his way is wherever his nose points, and only his engines are
        // worked.
        if (nearest && !ship.IsPlayer())
            away = (ship.GetPosition() - nearest->GetPosition()).ToFloat();
        // Two ships in exactly the same place have no direction apart. `ownWay` is drawn once for
        // each task, so it stays the same from frame to frame and most likely differs between the
        // two.
        const N5mVector heading =
            FlyToward(WithLength(away.Length() > 0 ? away : ownWay, 1), 100, {.minimumHeight = 200}).heading;
        if (!ship.IsPlayer())
            TurnToward(heading);
        SetAfterburnerWanted(false);
        // Within about 26 degrees of the heading it thrusts ahead; before that it brakes, so as
        // not to gain speed in a wrong direction. A player at 50 or slower is left alone.
        if (heading.DotWith(forward) > 0.9f) {
            owner->Decelerate(true);
            owner->RequestEngine(FwdPlanetary, true);
            owner->RequestEngine(RevPlanetary, false);
        } else if (!ship.IsPlayer() || ship.GetSpeed() > 50) {
            owner->Decelerate();
        }
        return false;
    }

private:
    // For those who were made in the same place.
    const N5mVector ownWay{RandomFraction() - 0.5f, RandomFraction() - 0.5f, RandomFraction() - 0.5f};

    // Between the hulls, taken as spheres: centres 300 metres apart with radii of 150 and 20 leave
    // 130. It is negative where they overlap, which still sorts rightly as nearest.
    double GetGap(const Ship& other) const {
        const Ship& own = GetShip();
        return (other.GetPosition() - own.GetPosition()).Length() - other.GetRadius() - own.GetRadius();
    }

    const Ship* FindNearest() const {
        const Ship* nearest = nullptr;
        for (const DynamicShip* other : AllCollection<DynamicShip>::Array) {
            const auto* ship = dynamic_cast<const Ship*>(other);
            // Wrecks and ships left out of sweeps don't count, or the task might wait for a gap to
            // something that doesn't matter.
            if (ship && ship != &GetShip() && !ship->IsExploded() && !ship->SkipInSweeps() &&
                (!nearest || GetGap(*ship) < GetGap(*nearest)))
                nearest = ship;
        }
        return nearest;
    }
};

// "AvoidCollision": keeps clear of other ships, and out of them if need be.
class TaskAvoidCollision final : public AIShipTask {
public:
    using AIShipTask::AIShipTask;

    const char* GetTypeName() const override { return "AvoidCollision"; }
    bool IsLookout() const override { return true; }

    bool Step() override {
        if (!GetShip().IsPhysicsEnabled())
            return false;
        const auto& ships = AllCollection<DynamicShip>::Array;
        const DynamicShip* nearest = nullptr;
        // The order of the tests matters: ComesTooNear can move the ship, so it must come after
        // MayBeNear has let the excepted ones off, and before the comparison, so that it runs for
        // each of the others and not just for the nearest. Later ships are measured from the new
        // position.
        for (std::uint32_t i = 0; i < ships.Count(); ++i)
            if (ships[i] != &GetShip() && !MayBeNear(*ships[i]) && ComesTooNear(*ships[i]) &&
                (!nearest || GetWay(*ships[i]).Length() < GetWay(*nearest).Length()))
                nearest = ships[i];
        if (nearest)
            TurnAway(*nearest);
        return false;
    }

private:
    // Ships that share a group may fly close together. Crowd is the exception: its ships have to
    // get apart and so avoid each other, save for a player slower than 120.
    bool MayBeNear(const DynamicShip& other) const {
        const Ship& ship = GetShip();
        const int group = ship.GetPhysicalGroup(), otherGroup = other.GetPhysicalGroup();
        constexpr float small = 10; // metres
        // Those that stand on a port, or come down there, are side by side.
        return other.SkipInAvoidance() || other.HasCollidable() || ship.HasCollidable() ||
               ship.holdLevelRequest || other.GetRadius() <= small ||
               (group == otherGroup && group != PhysicalObject::NoGroup &&
                (group != Crowd || (ship.IsPlayer() && ship.GetSpeed() < 120)));
    }

    N5mVector GetWay(const DynamicShip& other) const {
        return (other.GetPosition() - GetShip().GetPosition()).ToFloat();
    }

    // And the ship goes back, if it is almost there.
    bool ComesTooNear(const DynamicShip& other) const {
        const N5mVector way = GetWay(other);
        constexpr float near = 400;
        // Spares the root for most ships. It also caps the level's avoidMaxDistance: beyond 400
        // along any axis nothing is avoided.
        if (std::max({std::abs(way.x), std::abs(way.y), std::abs(way.z)}) > near)
            return false;
        const float distance = way.Length();
        const N5mVector towards = WithLength(way, 1);
        // Only the ship's own speed towards the other counts. One that is overtaken from behind
        // doesn't react.
        const float approach = towards.DotWith(GetShip().GetVelocity());
        const PilotLevel& level = owner->GetLevelData();
        const bool breaksUp = GetShip().GetPhysicalGroup() == Crowd && other.GetPhysicalGroup() == Crowd;
        // The factor is negative here, so the way leads back: at a distance of 30 with a minimum
        // of 50 the ship is set 20 metres further off. A ship that is already leaving isn't moved.
        if (distance < level.avoidMinDistance && approach > 0.001f && !breaksUp) // or both would jump
            GoBack(towards * (distance - level.avoidMinDistance));
        return distance < level.avoidMaxDistance && approach > 1;
    }

    // Not through walls.
    void GoBack(const N5mVector& way) const {
        Ship& ship = GetShip();
        const TVector<double> place = ship.GetPosition() + Widen(way);
        RayHit hit;
        // Ships and meteors don't block the jump; if anything else lies between, the ship stays
        // where it is.
        constexpr CollisionKinds solid = ~(CollidesAsShip | CollidesAsMeteor);
        if (!Collidable::RayCastAll(ship.GetPosition(), place, hit, nullptr, solid))
            ship.SetPosition(place);
    }

    void TurnAway(const DynamicShip& other) {
        Ship& ship = GetShip();
        const N5mVector towards = WithLength(GetWay(other), 1);
        const float approach = towards.DotWith(ship.GetVelocity());
        TurnToward(-towards); // no more urgent than a course, which leads round others, or an attack
        // The cosine between the nose and the way out: 1 when it points straight away from the
        // other, -1 when straight at it.
        const float away = -ToWorld(ship.GetOrientation(), {0, 0, 1}).DotWith(towards);
        // Still facing the other but closing slowly: turning is enough, and the engines are left
        // as they are.
        if (away <= 0 && approach <= 10)
            return;
        // Whichever planetary engine leads away: forward once the nose has come past the side,
        // reverse before that.
        owner->SetEngineOn(FwdPlanetary, away > 0);
        owner->SetEngineOn(RevPlanetary, away <= 0);
        owner->SetEngineOn(FwdOrbital, false);
        owner->SetEngineOn(RevOrbital, true);
        if (away > 0.8f && ToBody(other.GetOrientation(), towards).z < -0.8f) // nose to nose
            owner->SetEngineOn(EngineLeft, true);
    }
};

} // namespace

// The classes are local to this file, so others get them through these functions and own what is
// returned.
std::unique_ptr<AIShipTask> MakeStop(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskStop>(priority, listener);
}
std::unique_ptr<AIShipTask> MakeTakeOff(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskTakeOff>(priority, listener);
}
std::unique_ptr<AIShipTask> MakeCrash(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskCrash>(priority, listener);
}
std::unique_ptr<AIShipTask> MakeBreakUp(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskBreakUp>(priority, listener);
}
std::unique_ptr<AIShipTask> MakeAvoidCollision(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskAvoidCollision>(priority, listener);
}
