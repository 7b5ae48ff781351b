/*
 * Each move is a small class that works the engines, helm and afterburner of the attacking ship,
 * and MakeManeur builds the one for a given kind. Start tells whether the move can begin and draws
 * what it needs; Step gives the ship its orders anew and returns true when the move has reached
 * its end. Some moves return false throughout and leave the end to their caller. Finish takes back
 * what would otherwise stay switched on. What they know of the fight comes from the DiscreteAttack
 * they share, and the distances from their own options.
 */
#include "ai/ai_ship.h"
#include "ai/attack_maneurs.h"
#include "ai/discrete_attack.h"
#include "engine/core/random.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "weaponry/rockets.h"

#include <algorithm>

// What each move does to the ship.

namespace {

// With what moves share.
class Move : public AttackManeur {
protected:
    using AttackManeur::AttackManeur;

    Ship& GetShip() const { return attack.GetShip(); }
    Helm& GetHelm() const { return attack.owner->helm; }
    // The attack must have a target when this is called; the pointer is not tested here.
    LiveObject& GetTarget() const { return *attack.GetTarget(); }
    const AttackSituation& Sees() const { return attack.situation; }
    bool IsNear() const { return Sees().d < options->StartDistance; }

    bool AttacksShip() const { return dynamic_cast<const Ship*>(attack.GetTarget()) != nullptr; }
    N5mVector GetWayToTarget() const {
        return (GetTarget().GetPosition() - GetShip().GetPosition()).ToFloat();
    }
    N5mVector GetNose() const { return ToWorld(GetShip().GetOrientation(), {0, 0, 1}); }

    static constexpr float Far = 1000; // metres, for which the afterburner pays

    void Burn(bool on) const { attack.SetAfterburnerWanted(on); }
    // Off only for a stealthed target at 1000 m or more. At 500 m this one burns whether the
    // target is stealthed or not, while BurnWhileFar does so in neither case.
    void BurnUnlessLost() const { Burn(!GetTarget().IsStealthed() || Sees().d < Far); }
    void BurnWhileFar() const { Burn(!GetTarget().IsStealthed() && Sees().d > Far); }

    void Brake() const { GetShip().Decelerate(); }
    // An override replaces this, so a move that burns and has its own Finish must switch the
    // afterburner off there as well.
    void Finish() override { Burn(false); }

    // Around whatever is in the way.
    AIShipTask::Way FlyAlong(const N5mVector& offset) const {
        attack.isSteered = true;
        const AIShipTask::Way way = attack.FlyToward(offset, offset.Length());
        // The nose follows the heading that came back, not the offset asked for; else the ship
        // would not go around obstacles.
        attack.TurnToward(way.heading);
        return way;
    }
};

// Two separate draws: one chooses between pitch and yaw, the other the side.
int DrawTurnChannel() {
    const bool pitches = RandomNumber() % 2 != 0, first = RandomNumber() % 2 != 0;
    return pitches ? (first ? PitchUp : PitchDown) : first ? YawLeft : YawRight;
}

// Pushes the ship aside, the harder the longer it lasts.
class Jolt {
public:
    // Across the nose only, as z stays 0. The length is not evened out, so some jolts are weak and
    // others reach about 1.4.
    void Draw() {
        const auto one = [] { return RandomFraction() * 2 - 1; };
        const float x = one();
        direction = {x, one(), 0};
    }
    // Multiplied by the mass, so that heavy and light ships are moved alike. The strength grows in
    // proportion for one second, half of it at 0.5 s, and then stays; at zero seconds there is no
    // push.
    void Push(Ship& ship, float seconds) const {
        constexpr float speed = 50; // metres per second
        ship.AddBodyForceAtPoint(direction * (speed * std::clamp(seconds, 0.0f, 1.0f) * ship.GetMass()), {});
    }

private:
    N5mVector direction;
};

// ---- "flee": straight on, until it is far enough away

class Flee final : public Move {
    using Move::Move;
    bool Start() override { return !IsNear(); }
    bool Step() override {
        GetHelm().HoldStraight();
        GetShip().Accelerate(false);
        BurnUnlessLost();
        // Also ends when the target has come within StartDistance, where Start would refuse too.
        return Sees().d > options->FinishDistance || IsNear();
    }
};

// ---- "turn": hard to one side

class Turn final : public Move {
    using Move::Move;
    bool Start() override {
        if (IsNear())
            return false;
        channel = DrawTurnChannel();
        GetHelm().TurnHard(channel);
        return true;
    }
    bool Step() override {
        // Asked for again in each step with the channel drawn in Start, so the turn keeps to one
        // side.
        GetHelm().TurnHard(channel);
        GetShip().Accelerate(false);
        BurnWhileFar();
        return false;
    }
    int channel = PitchUp;
};

// ---- "strife": slides aside while it flies on

class Strife final : public Move {
    using Move::Move;
    bool Start() override {
        if (IsNear())
            return false;
        jolt.Draw();
        return true;
    }
    bool Step() override {
        GetShip().Accelerate(false);
        GetHelm().HoldStraight();
        jolt.Push(GetShip(), attack.GetTime() - lastTime);
        BurnWhileFar();
        return false;
    }
    Jolt jolt;
};

// ---- "stop": lets a pursuer shoot past

class Stop final : public Move {
    using Move::Move;
    bool Start() override {
        if (IsNear())
            return false;
        Burn(false);
        return true;
    }
    bool Step() override {
        GetHelm().HoldStraight();
        Brake();
        // Being out of the target's view is the only end it reports; distance plays no part after
        // Start.
        return !Sees().inTargetView;
    }
};

// ---- "short attack": head on, once past the target

class ShortAttack final : public Move {
    using Move::Move;
    bool Start() override {
        // Against a ship it needs inTargetView, and Step gives up when that ceases. For other
        // targets the distance alone decides.
        return Sees().d > options->StartDistance && (!AttacksShip() || Sees().inTargetView);
    }
    bool Step() override {
        FlyAlong(GetWayToTarget());
        Burn(!GetTarget().IsStealthed() && Sees().d > Far && Sees().inAiView);
        GetShip().Accelerate(false);
        return (AttacksShip() && !Sees().inTargetView) || Sees().d < options->FinishDistance;
    }
    void Finish() override {
        Burn(false);
        GetHelm().HoldStraight();
    }
};

// ---- "attack": after the target, then along with it

class Attack final : public Move {
    using Move::Move;
    bool Start() override { return true; }
    bool Step() override {
        // Chase closes in and KeepUp matches speeds, so KeepUp has room to work only if
        // FinishDistance is smaller than StartDistance.
        if (Sees().d > options->StartDistance)
            Chase();
        else
            KeepUp();
        return Sees().d < options->FinishDistance;
    }
    void Finish() override {
        Burn(false);
        Brake();
    }

    static constexpr float Straight = 0.9f; // the cosine from which it flies ahead

    void Chase() const {
        const AIShipTask::Way way = FlyAlong(GetWayToTarget());
        // The edge of StartDistance counts like an obstacle, so the ship slows before it gets
        // there.
        const float clearance = std::min(way.clearance, Sees().d - options->StartDistance);
        const float speed = GetShip().GetSpeed();
        const bool isStraight = GetNose().DotWith(way.heading) > Straight;
        // With the target at 2000 m, StartDistance 500 and a clear way, 1500 m are left: flying
        // straight, it accelerates below 1000 m/s and brakes from there on. Below the least speed
        // it accelerates even in a turn.
        if (speed < attack.GetLeastSpeed() || (isStraight && 1.5f * speed < clearance))
            GetShip().Accelerate(false);
        else
            Brake();
    }

    // As fast as the target. Whoever has it before him keeps his guns on it, beside it he would hit nothing.
    void KeepUp() const {
        const auto* target = dynamic_cast<const PhysicalObject*>(attack.GetTarget());
        // What is no PhysicalObject has no speed to match here, so the ship only brakes and asks
        // for no new heading.
        if (!target) {
            Burn(false);
            return Brake();
        }
        constexpr float ahead = 100; // metres
        // A target at rest has no direction of flight to follow, hence the test of its speed
        // before its velocity is used.
        const bool turnsAfterIt = target->GetSpeed() > 0.001f && !Sees().inAiView;
        const N5mVector course = turnsAfterIt ? target->GetVelocity() : GetWayToTarget();
        // A velocity or a distance, either becomes an offset of 100 m; only the direction counts.
        const AIShipTask::Way way = FlyAlong(WithLength(course, ahead));
        const float slower = target->GetSpeed() - GetShip().GetSpeed();
        const bool isStraight = GetNose().DotWith(way.heading) > Straight;
        if (GetShip().GetSpeed() < attack.GetLeastSpeed() || (isStraight && slower > 0)) {
            // The target at 400 m/s and the ship at 250 make a gap of 150, which burns; with the
            // ship at 320 the gap is 80 and the engines do it alone.
            Burn(isStraight && slower > 100 && (!target->IsStealthed() || Sees().d < Far));
            GetShip().Accelerate(false);
        } else {
            Burn(false);
            Brake();
        }
    }
};

// ---- "missile": a jolt that shakes guided missiles off

class EvadeMissile final : public Move {
    using Move::Move;
    bool Start() override {
        // The hard turn is asked for here only; from the first Step on the ship holds straight.
        GetHelm().TurnHard(DrawTurnChannel());
        // Must come before Push, which would otherwise have no direction.
        jolt.Draw();
        jolt.Push(GetShip(), attack.GetTime() - lastTime);
        BurnWhileFar();
        GetShip().SetEvading(true);
        return true;
    }
    bool Step() override {
        GetHelm().HoldStraight();
        GetShip().Accelerate(false);
        BurnUnlessLost();
        return false;
    }
    void Finish() override {
        // The evading flag set in Start has to go on either way out, so Finish clears it through
        // Drop.
        Drop();
        Burn(false);
    }
    void Drop() override { GetShip().SetEvading(false); } // else no missile would ever see it again
    Jolt jolt;
};

// ---- "torpedo": a run at something that is no ship

class LaunchTorpedo final : public Move {
    using Move::Move;

    // The first torpedo among the weapons, or null if the ship carries none.
    Torpedo* FindTorpedo() const {
        Weapons& weapons = GetShip().GetWeapons();
        for (int i = 0; i < weapons.Count(); ++i)
            if (auto* torpedo = dynamic_cast<Torpedo*>(&weapons[i]))
                return torpedo;
        return nullptr;
    }

    bool Start() override {
        const Torpedo* torpedo = AttacksShip() ? nullptr : FindTorpedo();
        return torpedo && torpedo->GetAmmo() > 0;
    }
    bool Step() override {
        FlyAlong(GetWayToTarget());
        GetShip().Accelerate(false);
        Torpedo* const torpedo = FindTorpedo();
        // Only a launch ends the run; until then the ship keeps flying at the target.
        return torpedo && torpedo->GetAmmo() > 0 && Launch(*torpedo);
    }
    bool Launch(Torpedo& torpedo) const {
        const TVector<double> from = GetShip().GetPosition(), aim = attack.GetAimPoint();
        const N5mVector way = (aim - from).ToFloat(), direction = WithLength(way, 1);
        constexpr float ahead = 0.63f; // the cosine
        // With a range of 2000 m it must be nearer than 1800, and the nose within about 51 degrees
        // of the target.
        if (0.9f * torpedo.GetRange() <= way.Length() || GetNose().DotWith(direction) <= ahead)
            return false;
        RayHit hit;
        auto* const body = dynamic_cast<Collidable*>(attack.GetTarget());
        // The segment has the full range of the torpedo and must meet the target's body. A target
        // that is not Collidable skips this test.
        if (body &&
            !body->TestSegment(from, from + Widen(direction * torpedo.GetRange()), hit, AllCollisionKinds))
            return false;
        // Whether Fire did anything shows only in the ammunition, so the count is kept to compare.
        const int before = torpedo.GetAmmo();
        torpedo.aimed = true;
        torpedo.aimedDirection = direction;
        torpedo.SetActivated(true);
        torpedo.Fire(ShotTarget(aim));
        // The given direction holds for this one shot.
        torpedo.aimed = false;
        const bool launched = torpedo.GetAmmo() != before;
        // Stays activated only if a torpedo has left.
        torpedo.SetActivated(launched);
        return launched;
    }
    void Finish() override {
        Burn(false);
        GetHelm().HoldStraight();
    }
};

// ---- "twist": rolls

class Twist final : public Move {
    using Move::Move;
    bool Start() override {
        if (IsNear())
            return false;
        channel = RandomNumber() % 2 == 0 ? RollRight : RollLeft;
        GetShip().RequestEngine(channel, true);
        return true;
    }
    bool Step() override {
        GetShip().RequestEngine(channel, true);
        GetShip().Accelerate(false);
        return false;
    }
    // Releases the same channel that Start and Step requested, else the ship would go on rolling.
    // It never burns, so there is nothing more to switch off.
    void Finish() override { GetShip().RequestEngine(channel, false); }
    int channel = RollRight;
};

template <class Kind>
std::unique_ptr<AttackManeur> Make(DiscreteAttack& attack) {
    return std::make_unique<Kind>(attack);
}

} // namespace

std::unique_ptr<AttackManeur> MakeManeur(ManeurKind kind, DiscreteAttack& attack) {
    // The kind is the index, so the order here must be that of ManeurKind. With an entry too few
    // the last pointer would be null, and calling it would crash.
    constexpr std::unique_ptr<AttackManeur> (*kinds[ManeurCount])(DiscreteAttack&) = {
        Make<Flee>,   Make<Turn>,         Make<Strife>,        Make<Stop>, Make<ShortAttack>,
        Make<Attack>, Make<EvadeMissile>, Make<LaunchTorpedo>, Make<Twist>};
    return kinds[static_cast<std::size_t>(kind)](attack);
}
