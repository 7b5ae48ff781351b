/*
 * Brings a ship to its place beside a leader and then ties it to him. In each frame Step looks the
 * leader up and, until the ship is in place, calls Approach, which steers to the place or, through
 * ComeAlong, slides the ship in beside a moving leader. Both ways end in Join, which sets inPlace;
 * from then on Hold puts the ship where it belongs and copies his motion. The destructor gives
 * back the engines, the brake and the physical group.
 */
#include "ai/wing_member.h"

#include "ai/ai_ship.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "ai/wing.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_events.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>

namespace {

bool BurnsPhotons(const Ship& ship) { return ship.GetEngine(FwdOrbital).GetThrustFraction() > 0.01f; }

} // namespace

WingMember::WingMember(const Wing& wing, Ship& leader, const N5mVector& place)
    : TaskFlyTo(1, nullptr)
    , leader(leader.GetDescription())
    , place(place)
    , group(GetGroupOf(wing)) {}

// Wing 0 gets group 1, not the 0 that the field holds until a wing or a record sets it.
int WingMember::GetGroupOf(const Wing& wing) { return static_cast<int>(wing.id) + 1; }

void WingMember::Start() {
    TaskFlyTo::Start();
    GetShip().SetPlayerProximityBrake(false);
    GetShip().SetPhysicalGroup(group);
}

WingMember::~WingMember() {
    // A task that was never given to a ship has changed nothing and has no ship to restore.
    if (!owner)
        return;
    Ship& ship = GetShip();
    ship.SetPlayerProximityBrake(true);
    for (const int channel : {FwdPlanetary, FwdOrbital, RevPlanetary, RevOrbital})
        ship.GetEngine(channel).working = true;
    ship.SetPhysicalGroup(PhysicalObject::NoGroup);
}

// ---- The record

void WingMember::Load(const dmShip& record, std::uint32_t index) {
    TaskFlyTo::Load(record, index);
    GetShip().SetPhysicalGroup(group);
}

// Slides isn't kept, because CanComeAlong sets and clears it within one call.
void WingMember::Describe(TaskRecord& record) {
    TaskFlyTo::Describe(record);
    record("Leader", leader);
    record("Place", place);
    record("Aggressive", aggressive);
    record("New", isNew);
    record("InPlace", inPlace);
    record.Within("Tag", group, 0, 1e9);
}

// ---- A frame

bool WingMember::Step() {
    leader.Resolve();
    auto* const to = dynamic_cast<Ship*>(leader.GetObject());
    if (!to || to->IsExploded()) {
        // A leader who can't be found but isn't gone for good may still turn up: the task stays,
        // and the ship gets no new orders in this frame.
        if (to || leader.GetState() == ObjectRefEx::Gone)
            status = Completed;
        return false;
    }
    to->SetPhysicalGroup(group);
    Ship& ship = GetShip();
    // Undoes what Hold switched off in the frame before; Hold switches its four off again.
    for (int channel = 0; channel < EngineChannelCount; ++channel)
        ship.GetEngine(channel).working = true;
    ship.limitToBaseMaximum = true;
    // Only the offset is a float. Added up in floats, a position far from the origin would lose
    // the metres that matter here.
    const TVector<double> point = to->GetPosition() + Widen(ToWorld(to->GetOrientation(), place));
    if (!inPlace)
        Approach(*to, point);
    else
        Hold(*to, point);
    return false;
}

void WingMember::Approach(const Ship& to, const TVector<double>& point) {
    constexpr float reach = 5, onHisWay = 10; // metres, metres per second
    Ship& ship = GetShip();
    const N5mVector ahead = ToWorld(to.GetOrientation(), {0, 0, 1});
    const N5mVector way = (point - ship.GetPosition()).ToFloat();
    if (to.GetSpeed() > onHisWay && CanComeAlong(to, way))
        return ComeAlong(to);
    if (way.Length() >= reach) {
        // Only the part of his speed that leads away along the line counts: at 100 m/s and 60
        // degrees to it he adds 50, and 0 when he comes closer.
        const float hisSpeed = std::max(to.GetVelocity().DotWith(WithLength(way, 1)), 0.0f);
        SteerToPoint(point, {.radius = reach, .speed = hisSpeed, .minimumHeight = 100, .isFollowed = true});
    } else {
        owner->Decelerate();
        // The nose must be within about 11 degrees of his and the ship nearly done turning, or
        // Hold would take over in the middle of a swing.
        if (ToWorld(ship.GetOrientation(), {0, 0, 1}).DotWith(ahead) > 0.98f &&
            ship.GetAngularVelocity().LengthSquared() < 0.001f)
            return Join(to);
        TurnToward(ahead);
    }
    // Reached only while the ship still steers or turns: after ComeAlong or Join the method has
    // already returned.
    if (ship.GetEnvironment().airDensity > 0.3f && ship.altitude > 30 && ship.GetSpeed() < 5) {
        ship.holdLevelRequest = true;
        owner->SetEngineOn(EngineUp, true);
        ship.nearSurface = false;
    }
}

// What the leader passes by may be ahead of somebody beside him, or between them.
bool WingMember::CanComeAlong(const Ship& to, const N5mVector& way) {
    // Whoever follows a photon drive with the same drive never comes nearer.
    const float near = 1000 + to.GetSpeed() * (BurnsPhotons(to) ? 10 : 1);
    // At 500 m/s he takes along whoever is within 1500 metres, or 6000 while he burns photons.
    if (way.Length() >= near)
        return false;
    const float ahead = 10 * GetShip().GetSpeed() + drive.GetOrbitalWay(0); // until it would stand
    // Skips passes nothing over unless this is set, so it must cover both tests and be cleared
    // before the method returns.
    slides = true;
    const bool isFree = IsWayFree(way) && IsWayFree(ToWorld(to.GetOrientation(), {0, 0, ahead}));
    slides = false;
    return isFree;
}

// It flies as he does, and then slides into its place: the faster they are, the faster.
void WingMember::ComeAlong(const Ship& to) {
    Ship& ship = GetShip();
    const N5mVector ahead = ToWorld(to.GetOrientation(), {0, 0, 1});
    // At 400 m/s the ship may slide at 100. If it flies at 250 it is 150 too slow, so it first has
    // to catch up. A negative value of slower means that it is the faster one.
    const float sliding = 60 + 0.1f * to.GetSpeed(), slower = to.GetSpeed() - ship.GetSpeed();
    const bool isStraight = ToWorld(ship.GetOrientation(), {0, 0, 1}).DotWith(ahead) >= 0.98f;
    if (!isStraight || std::abs(slower) > sliding) {
        TurnToward(ahead);
        ship.sprintRequest = isStraight ? to.GetSprintSpeed() : 0; // only that way is free
        for (const int channel : {FwdPlanetary, FwdOrbital})
            ship.RequestEngine(channel,
                               isStraight && to.GetEngine(channel).current > ship.GetEngine(channel).current);
        for (const int channel : {RevPlanetary, RevOrbital})
            ship.RequestEngine(channel, slower < 0);
        return;
    }
    const N5mVector now = ToBody(to.GetOrientation(), (ship.GetPosition() - to.GetPosition()).ToFloat());
    const N5mVector rest = place - now;
    // Sliding at 100 m/s with frames of 0.02 seconds moves it 2 metres nearer in each. The minimum
    // is the rest itself in the last step, which is why the comparison below can be exact.
    const float step = std::min(rest.Length(), sliding * ship.game.clock.frameTime);
    Hold(to, to.GetPosition() + Widen(ToWorld(to.GetOrientation(), now + WithLength(rest, step))));
    if (step == rest.Length())
        Join(to);
}

// From here on it keeps the place where it has stopped.
void WingMember::Join(const Ship& to) {
    Ship& ship = GetShip();
    inPlace = true;
    isNew = false;
    // Approach joins from up to 5 metres away. With the old place, Hold would make the ship jump
    // by that much in the next frame.
    place = ToBody(to.GetOrientation(), (ship.GetPosition() - to.GetPosition()).ToFloat());
    ship.game.vm->PostEvent(MakeShipEvent("WingShipJoin", ship));
    ship.OnFormationReached();
}

void WingMember::Hold(const Ship& to, const TVector<double>& point) {
    Ship& ship = GetShip();
    // Measured before the ship is moved: afterwards it would be zero, and TurnWith needs it.
    const auto distance = static_cast<float>((point - ship.GetPosition()).Length());
    ship.SetPosition(point);
    TurnWith(to, distance);
    for (const int channel : {FwdPlanetary, FwdOrbital, RevPlanetary, RevOrbital}) {
        // Switched off, yet showing the same level as the leader's.
        ship.GetEngine(channel).working = false;
        ship.GetEngine(channel).current = to.GetEngine(channel).current;
    }
    for (const int channel : {RevPlanetary, RevOrbital}) {
        owner->RequestEngine(channel, false);
        owner->SetEngineOn(channel, false);
    }
    SetAfterburnerWanted(to.IsAfterburnerOn());
    ship.sprintRequest = to.GetSprintSpeed();
    ship.SetVelocity(to.GetVelocity());
}

// The nose follows the leader's at once when he burns ahead, else gently.
void WingMember::TurnWith(const Ship& to, float distance) {
    Ship& ship = GetShip();
    const N5mVector nose = ToWorld(ship.GetOrientation(), {0, 0, 1});
    N5mVector course = ToWorld(to.GetOrientation(), {0, 0, 1});
    const N5mVector axis = Cross(nose, course);
    const bool burns = BurnsPhotons(to);
    if (nose.DotWith(course) < -0.6f && to.GetSpeed() > distance) // it would turn in front of him
        course = -course;

    const N5mVector up = ToBody(ship.GetOrientation(), ToWorld(to.GetOrientation(), {0, 1, 0}));
    // Zero when both have the same side up. If his up points along this ship's x axis, it is
    // -1.57, a quarter turn in a second; the rate falls as the error does.
    const float roll = -std::atan2(up.x, up.y); // in a second
    // Rounding can take the product of two unit vectors just past 1, where acos has no result.
    const auto angleTo = [&](const N5mVector& direction) {
        return std::acos(std::clamp(direction.DotWith(course), -1.0f, 1.0f));
    };
    constexpr float gentle = 0.3f; // radians
    // Unless he burns, one call turns the nose by 0.3 radians at most, about 17 degrees.
    float angle = burns ? angleTo(nose) : std::min(angleTo(nose), gentle);
    N5mQuaternion turned = ship.GetOrientation();
    // Without an axis the noses are parallel or exactly opposite, and there is nothing to turn
    // about.
    if (axis.LengthSquared() > 0)
        turned.MultiplyInPlace(N5mQuaternion().SetAxisAngle(WithLength(axis, 1), angle));
    ship.SetOrientation(turned);
    // The nose has already been turned, so only what is left may go into the turning rate.
    if (burns)
        angle = angleTo(ToWorld(turned, {0, 0, 1}));
    // The axis isn't normalised: its length is the sine of the angle between the noses. At 0.1
    // radians the rate is about 20 * 0.1 * 0.1 = 0.2 radians per second.
    const N5mVector rest = ToBody(turned, axis) * (20 * angle);
    const N5mVector turning{rest.x, rest.y, roll};
    ship.SetAngularVelocity(turning);
    ship.SetManeuverThrust(turning);
    owner->helm.HoldStraight();
    for (const int channel : {RollLeft, RollRight})
        ship.GetEngine(channel).current = 0;
}

// The leader, the place and the group are still unset here; they have to come from a record.
std::unique_ptr<AIShipTask> MakeWingMember(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<WingMember>(priority, listener);
}
