/*
 * Moves a racer along a closed curve through a track's flags by setting its position, not by
 * flying it. Step adds the part of the round covered in the frame to position, FindRails turns
 * that into a point with axes, and PlaceShip puts the ship at its angle on a ring around that
 * point. GetWantedSpeed ties the pace to the pacemaker's distance, and Avoid changes speed and
 * angle when a ray meets something. PlaceShip turns physics off; the destructor turns it on again.
 */
#include "ai/task_racing.h"

#include "ai/ai_ship.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "engine/core/random.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "objects/track.h"
#include "ships/ship.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float FullCircle = 2 * std::numbers::pi_v<float>;

// Five racers go round without touching each other.
float TakePlace() {
    // Shared by all racing tasks, so it counts tasks made, also those that then read their place
    // from a record. Neighbours on the 95 metre ring are about 112 metres apart.
    static float next = 0;
    return std::exchange(next, std::fmod(next + FullCircle / 5, FullCircle));
}

} // namespace

TaskRacing::TaskRacing(std::uint32_t priority, AIShipTaskEvents* listener)
    : AIShipTask(priority, listener)
    , place(TakePlace())
    , wantedAngle(place)
    , angle(place) {}

TaskRacing::~TaskRacing() {
    if (owner && !owner->ship.IsExploded())
        owner->ship.SetPhysicsEnabled(true);
}

void TaskRacing::Describe(TaskRecord& record) {
    AIShipTask::Describe(record);
    record("Looped", looped);
    record.Within("Position", position, 0, 0.999999);
    record("Speed", racingSpeed);
    record("Track", track);
    record.Rare("Pace", speed, -1);
    record.Within("Place", place, 0, FullCircle);
    // A detour under way isn't recorded: after reading, the racer is back on its own place.
    if (record.IsRead())
        wantedAngle = angle = place;
}

TaskRacing* TaskRacing::FindOf(Ship& ship) {
    for (int i = 0; i < ship.GetAI().GetTaskCount(); ++i)
        if (auto* task = dynamic_cast<TaskRacing*>(ship.GetAI().GetTask(i));
            task && task->status != Completed)
            return task;
    return nullptr;
}

double TaskRacing::GetTrackPosition() const {
    const auto* course = dynamic_cast<const Track*>(track.GetObject());
    const double last = course ? static_cast<double>(course->GetFlagCount()) - 1 : 0;
    if (last <= 0)
        return position;
    const double passed = position * (last + 1);
    // With 5 flags last is 4: position 0.4 is 2 legs, which gives 0.5; position 0.9 is 4.5 legs,
    // on the way back to the first flag, which gives 1.5.
    return passed > last ? passed - last + 1 : passed / last;
}

// Step has made sure of a Track with two flags or more. Each leg has the same share of position,
// however long it is: with 5 flags, 0.5 is half way along segment 2.
TaskRacing::Rails TaskRacing::FindRails() const {
    const auto& course = static_cast<const Track&>(*track.GetObject());
    const auto& flags = course.GetCourse().flags;
    const std::size_t count = flags.size();
    const double passed = position * static_cast<double>(count);
    const std::size_t segment = std::min(static_cast<std::size_t>(passed), count - 1);
    const double part = passed - static_cast<double>(segment);
    const SmoothCurve curve(segment, count, [&](std::size_t i) { return flags[i].position; });

    const N5mQuaternion& frame = course.GetOrientation();
    const auto toWorld = [&](const TVector<double>& point) {
        return course.GetPosition() + Widen(ToWorld(frame, point.ToFloat()));
    };
    Rails rails;
    rails.point = toWorld(curve.GetPoint(part));
    rails.ahead = ToWorld(frame, curve.GetDirection(part));
    const N5mVector side = Cross(rails.ahead, (rails.point - course.GetPosition()).ToFloat());
    // Where the curve runs in line with the track's centre there is no cross product to scale, so
    // the track's own y axis stands in.
    rails.up = side.LengthSquared() > 0 ? WithLength(side, 1) : ToWorld(frame, {0, 1, 0});
    rails.right = Cross(rails.ahead, rails.up);
    return rails;
}

static double GetLength(const Track& course) {
    constexpr double bends = 1.5; // how much longer the curve is than the way from flag to flag
    const auto& flags = course.GetCourse().flags;
    double length = 0;
    for (std::size_t i = 0; i < flags.size(); ++i)
        length += bends * (flags[(i + 1) % flags.size()].position - flags[i].position).Length();
    return length;
}

// A race is most exciting when nobody is far from the player.
float TaskRacing::GetWantedSpeed(const Track& course) const {
    const Ship* const other = course.race && course.race->IsRunning() ? course.race->GetPacemaker() : nullptr;
    const double its = other ? course.GetCourse().GetPosition(course.ToCourse(other->GetPosition())) : -1;
    if (its < 0)
        return racingSpeed;
    constexpr float reach = 5000; // metres
    const float distance = (other->GetPosition() - GetShip().GetPosition()).ToFloat().Length() / reach;
    // Half a round or more apart, the start lies between them: at 0.05 against the pacemaker's
    // 0.95 the racer leads.
    const bool leads = std::abs(its - position) < 0.5 ? position > its : its > position;
    if (distance >= 1)
        return racingSpeed;
    // Full speed beside the pacemaker, a tenth of it 1500 metres ahead, and full again at 5000.
    if (leads)
        return racingSpeed *
               (0.1f + 0.9f * (distance < 0.3f ? 1 - distance / 0.3f : (distance - 0.3f) / 0.7f));
    // Twice the speed at 2000 metres behind; at 1000, distance is 0.2 and the factor 1.5.
    return racingSpeed * (distance < 0.4f ? 1 + distance / 0.4f : 2 - (distance - 0.4f) / 0.6f);
}

static N5mVector GetRingPoint(const N5mVector& up, const N5mVector& right, float angle) {
    constexpr float radius = 95; // metres
    return (up * std::cos(angle) + right * std::sin(angle)) * radius;
}

bool TaskRacing::IsFree(const Rails& rails, float way) const {
    constexpr float horizon = 3; // seconds
    Ship& ship = GetShip();
    const TVector<double> from = ship.GetPosition();
    // Aims at the ring point one second ahead, but looks three seconds far: 600 metres at a speed
    // of 200.
    const N5mVector direction =
        (rails.point + Widen(GetRingPoint(rails.up, rails.right, way) + rails.ahead * speed) - from)
            .ToFloat();
    if (direction.LengthSquared() == 0)
        return true;
    RayHit hit;
    return !Collidable::RayCastAll(from, from + Widen(WithLength(direction, horizon * speed)), hit, &ship,
                                   AllCollisionKinds);
}

void TaskRacing::Avoid(const Rails& rails, float wanted, float time) {
    // While wantedAngle equals place there is no detour, and the speed nears the wanted one
    // gradually.
    if (wantedAngle == place) {
        if (IsFree(rails, angle)) {
            speed +=
                std::clamp((wanted - speed) / 2 * time, -std::abs(wanted - speed), std::abs(wanted - speed));
            return;
        }
        // If the random angle is blocked too, wantedAngle stays, and the next frame tries another.
        speed = wanted / 4;
        if (const float detour = place + RandomFraction() * FullCircle; IsFree(rails, detour))
            wantedAngle = detour;
    } else if (IsFree(rails, place)) {
        wantedAngle = place;
    } else {
        // From a quarter of the wanted speed it takes three quarters of a second to get back to
        // all of it.
        speed = std::min(speed + wanted * time, wanted);
        if (!IsFree(rails, angle))
            wantedAngle = place;
    }
}

void TaskRacing::PlaceShip(const Rails& rails, float time) const {
    Ship& ship = GetShip();
    ship.SetPosition(rails.point + Widen(GetRingPoint(rails.up, rails.right, angle)));
    const N5mVector nose = ToWorld(ship.GetOrientation(), {0, 0, 1}), axis = Cross(nose, rails.ahead);
    if (axis.LengthSquared() > 0) {
        const float aside = std::acos(std::clamp(0.999f * nose.DotWith(rails.ahead), -1.0f, 1.0f));
        constexpr float turning = 60; // for each second, the faster the more is left
        // 1 radian aside in a frame of 0.02 seconds leaves 1 / 2.2, about 0.45. However long the
        // frame, left doesn't fall below 0.
        const float left = aside / (1 + turning * aside * time);
        N5mQuaternion turned = ship.GetOrientation();
        turned.MultiplyInPlace(N5mQuaternion().SetAxisAngle(WithLength(axis, 1), aside - left));
        ship.SetOrientation(turned);
    }
    ship.SetPhysicsEnabled(false); // the engines would take it off its rails: they only burn
    ship.GetEngine(FwdPlanetary).current = ship.GetEngine(FwdPlanetary).maximum;
    ship.SetVelocity(rails.ahead * std::min(speed, ship.GetRacingSpeed()));
}

bool TaskRacing::Step() {
    track.Resolve();
    const auto* const course = dynamic_cast<const Track*>(track.GetObject());
    if (!course || course->GetFlagCount() < 2) {
        // A track that is still to come is waited for; one with fewer than two flags ends the
        // task.
        if (course || track.GetState() != ObjectRefEx::NotYetAlive)
            status = Completed;
        return false;
    }
    const float time = GetShip().game.clock.frameTime, wanted = GetWantedSpeed(*course);
    if (speed < 0)
        speed = wanted;
    if (const double length = GetLength(*course); length > 0)
        position += static_cast<double>(speed * time) / length;
    if (position >= 1 && !looped) {
        status = Completed;
        return false;
    }
    // Only a looped task gets here with 1 or more: 1.02 becomes 0.02.
    position -= std::floor(position);
    const Rails rails = FindRails();
    constexpr float slide = 0.5f; // radians per second
    // The remainder picks the shorter way round: from 0.2 to 6.1 radians it slides back by 0.38,
    // not forward by 5.9.
    angle += std::clamp(std::remainder(wantedAngle - angle, FullCircle), -slide * time, slide * time);
    Avoid(rails, wanted, time);
    PlaceShip(rails, time);
    return false;
}

std::unique_ptr<AIShipTask> MakeRacing(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskRacing>(priority, listener);
}
