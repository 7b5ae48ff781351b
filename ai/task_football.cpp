/*
 * Plays one ship's part in a ball game. Each frame Step first asks the location's records whether
 * field and ball still exist, then looks for the live objects, steers to the place that role and
 * ball call for, and lets a ship with a gun decide whether to fire. The gun also changes the
 * steering: with one the ship waits behind the ball, without one it pushes through it.
 */
#include "ai/task_fly_to.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "stations/ball_game.h"
#include "weaponry/football_weapon.h"
#include "weaponry/weapons.h"
#include "world/ship.h"

#include <cmath>

namespace {

template <class Object>
Object* FindLive(const N5String& name) {
    // The first live object of that name decides: if it is of another type the result is null, and
    // the search doesn't go on.
    for (LiveObject* object : AllCollection<LiveObject>::Array)
        if (object->GetDescription() && object->GetDescription()->Name == name && !object->IsBeingRemoved())
            return dynamic_cast<Object*>(object);
    return nullptr;
}

// "Football": flies behind the ball and drives it to the other team's goal, or keeps the own one. Who has no
// gun for it flies into the ball. It ends with the field, or with the ball.
class TaskFootball final : public TaskFlyTo {
public:
    using TaskFlyTo::TaskFlyTo;

    const char* GetTypeName() const override { return "Football"; }

    bool Step() override {
        // A ball without a name can't be gone, it just hasn't been found yet.
        if (IsGone(fieldName, ObjectKind::FootballField) ||
            (!ballName.IsEmpty() && IsGone(ballName, ObjectKind::Ball))) {
            status = Completed;
            Post("Football");
            return false;
        }
        const GameField* const field = FindLive<GameField>(fieldName);
        // The record is there but the object isn't live yet, so the task waits and doesn't end.
        if (!field)
            return false;
        const Ball* const ball = FindBall();
        FootballWeapon* const gun = FindGun();
        // With a gun and a ball of radius 10 the ship is there within 20 of its place. Without a
        // gun the radius is 0, which no distance is below, so it never brakes before the ball.
        if (ball)
            SteerToPoint(ChoosePlace(*field, *ball, !gun),
                         {.radius = gun ? 2 * ball->GetRadius() : 0, .minimumHeight = 0});
        else
            SteerToPoint(field->GetCentre(), {.radius = 800, .speed = 0, .minimumHeight = 0});
        if (ball && gun)
            Shoot(*field, *ball, *gun);
        return false;
    }

private:
    enum Role : int { Keeper = 0, Attacker = 1 };

    void Describe(TaskRecord& record) override {
        TaskFlyTo::Describe(record);
        record("Field", fieldName);
        record.Rare("Ball", ballName);
        record.Within("Team", team, 0, 1);
        record.Within("Role", role, 0, 1);
    }

    // The first one of the field, when it was told of none.
    const Ball* FindBall() {
        if (!ballName.IsEmpty())
            return FindLive<Ball>(ballName);
        for (const LiveObject* object : AllCollection<LiveObject>::Array)
            if (const auto* ball = dynamic_cast<const Ball*>(object);
                ball && ball->GetField() && ball->GetField()->GetName() == fieldName) {
                // Keeping the name ties the task to this ball: later frames look for it directly,
                // and Step completes when its record is gone instead of taking another ball.
                ballName = ball->GetName();
                return ball;
            }
        return nullptr;
    }

    // It isn't even still to come.
    bool IsGone(const N5String& name, ObjectKind kind) const {
        // A ship without a record or location counts everything as gone, and so does a record of
        // the right name but the wrong kind.
        const dmLocationObject* const own = GetShip().GetDescription();
        const dmLocationObject* const record =
            own && own->location ? own->location->FindObject(name.View()) : nullptr;
        return !record || record->kind != kind;
    }

    FootballWeapon* FindGun() const {
        Weapons& weapons = GetShip().GetWeapons();
        for (int i = 0; i < weapons.Count(); ++i)
            if (auto* const gun = dynamic_cast<FootballWeapon*>(&weapons[i]))
                return gun;
        return nullptr;
    }

    TVector<double> ChoosePlace(const GameField& field, const Ball& ball, bool pushes) const {
        const TVector<double> own = GetShip().GetPosition(), at = ball.GetPosition();
        const bool isOutside = field.HitsWall(own, 1);
        // Getting back to its post comes before the ball: an attacker outside flies to the centre,
        // a keeper outside or away from his defence to the guard point.
        if (isOutside || (role == Keeper && !field.IsInDefence(team, own)))
            return role == Keeper ? field.GetGuardPoint(team, at) : field.GetCentre();
        const float behind = 2 * ball.GetRadius();
        const N5mVector toGoal = field.GetGoalDirection(team, at);
        constexpr float straight = 0.7f; // as a cosine
        // The ball must lie within about 45 degrees of the way to the goal, or the push would
        // drive it elsewhere. For a radius of 10 the aim is then 20 beyond the ball; otherwise the
        // ship first goes 20 behind it.
        if (pushes && WithLength((at - own).ToFloat(), 1).DotWith(toGoal) > straight)
            return at + Widen(toGoal * behind); // through it
        const TVector<double> place = at - Widen(toGoal * behind);
        // When the ball is so near a wall that the place behind it would touch that, the field's
        // attack direction is used instead of the one to the goal.
        return field.HitsWall(place, 0) ? at - Widen(field.GetAttackDirection(team) * behind) : place;
    }

    // Where the ball will be when the shot gets there, and only towards the other goal.
    void Shoot(const GameField& field, const Ball& ball, FootballWeapon& gun) const {
        // Stopped first, so that each return below without a call of Fire leaves the gun silent.
        gun.StopFiring();
        gun.team = team;
        const TVector<double> own = GetShip().GetPosition();
        const N5mVector way = (ball.GetPosition() - own).ToFloat(),
                        ahead = ToBody(GetShip().GetOrientation(), way);
        // These are 45 and 33.75 degrees. A ball 100 ahead and 90 to the side, at 42 degrees,
        // passes; 90 above it doesn't.
        constexpr float aside = 0.7853982f, above = 0.5890486f; // radians
        if (!ball.IsActive() || ahead.z <= 0 || std::atan2(std::abs(ahead.x), ahead.z) > aside ||
            std::atan2(std::abs(ahead.y), ahead.z) > above ||
            way.DotWith(field.GetAttackDirection(team)) <= 0)
            return;
        // At least 1, because it is divided by below.
        const float speed = std::max(gun.GetShotSpeed(), 1.0f);
        for (float time = 0; time < gun.GetRange() / speed; time += 0.1f) {
            const TVector<double> there = ball.PredictPosition(time);
            const N5mVector toBall = (there - own).ToFloat();
            // Tries later times until the shot has flown past the ball's far side. At speed 1000,
            // with a ball of radius 10 resting 450 away, 0.4 seconds give 400 and go on, 0.5 give
            // 500 and are taken. If the range ends before that, there is no shot.
            if (speed * time <= toBall.Length() + ball.GetRadius())
                continue;
            // A keeper clears the ball without regard to the goal, while an attacker needs a shot
            // that drives it at least partly that way. Either way the first time that fits ends
            // the search.
            if (role == Keeper || toBall.DotWith(field.GetGoalDirection(team, there)) > 0)
                gun.Fire(ShotTarget(there));
            return;
        }
    }

    N5String fieldName, ballName;
    int team = 1, role = Attacker;
};

} // namespace

std::unique_ptr<AIShipTask> MakeFootball(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskFootball>(priority, listener);
}
