/*
 * Simulates the fallen piece as four points in the dome's frame: its origin and one point along
 * each of its axes. A step lets the points fall, pushes them out of whatever the hull places have
 * met, pulls them back to their proper distances, and reads position and orientation off them
 * again. Speed is not stored: it is the difference between points and before, so moving only one
 * of the two changes the speed. Once the piece has come to rest the dome's state becomes Settled,
 * and Update does nothing more.
 */
#include "stations/domna_part.h"

#include "effects/drawing.h"
#include "engine/render/node.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/sphere_tests.h"
#include "stations/domna.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float Arm = 300; // metres from the first point to the others, along the axes

// Where the piece touches first, and how much each of the four points moves with that place.
struct HullPoint {
    N5mVector place;
    std::array<float, 4> weights;

    // Writes a place as a mix of the four points. The first gets what x, y and z leave over, so
    // the weights add up to 1. The third hull place has about 0.16, 0.42, -0.18 and 0.60;
    // MeetGround cuts the negative one to 0.
    constexpr HullPoint(float x, float y, float z)
        : place{x, y, z}
        , weights{1 - (x + y + z) / Arm, x / Arm, y / Arm, z / Arm} {}
};
constexpr HullPoint hull[] = {{-128.04f, -45.107f, 190.11f},  {49.632f, 128.523f, 176.068f},
                              {126.558f, -54.189f, 180.708f}, {87.974f, 2.306f, -146.415f},
                              {-81.778f, 46.193f, -173.383f}, {-47.31f, -85.414f, -177.701f}};

} // namespace

DomnaPart::DomnaPart(Domna& dome, const N5mVector& position, const N5mQuaternion& orientation)
    : N5aTask("DomnaPart", 10, 1)
    , dome(&dome)
    , position(position)
    , orientation(orientation) {
    N5mMatrix turn;
    orientation.ToMatrix(turn);
    points = {position, position + turn.x * Arm, position + turn.y * Arm, position + turn.z * Arm};
    // Both sets are equal, so the piece starts at rest.
    before = points;
}

void DomnaPart::Update() {
    if (!dome || dome->GetState() == Domna::Settled)
        return;
    const float time = dome->game.clock.frameTime;
    Fall(time);
    // MeetGround places the hull by position and orientation, so these must follow the fall first.
    // They are read again below, after the points have been pushed and pulled.
    FindPose();
    const Touch touch = MeetGround(time);
    // Correcting one pair disturbs the others, so several passes bring all distances close to
    // right.
    constexpr int passes = 3;
    for (int i = 0; i < passes; ++i)
        HoldTogether();
    FindPose();
    if (LiesStill(touch, time))
        dome->SetState(Domna::Settled);
}

// Each point goes on as it did in the step before, whatever that one's length. Nothing throws it up again.
void DomnaPart::Fall(float time) {
    TVector<double> away;
    // Up is the direction of the dome's own position vector, brought into the dome's frame.
    const N5mVector up =
        ToBody(dome->GetOrientation(), TVector<double>::GetNormalized(away, dome->GetPosition()).ToFloat());
    constexpr float gravity = 9.8f;
    // Scales the last movement to the new step: 0.1 m in 0.02 s becomes 0.2 m in 0.04 s. On the
    // first step there is nothing to carry on, and the factor is 0.
    const float same = lastStep > 0 ? time / lastStep : 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        N5mVector way = points[i] - before[i];
        way -= up * std::max(way.DotWith(up), 0.0f);
        before[i] = points[i];
        points[i] += way * same - up * (gravity * time * time);
    }
    lastStep = time;
}

DomnaPart::Touch DomnaPart::MeetGround(float time) {
    constexpr double above = 400;    // metres: deeper it never gets
    constexpr float fastest = 60;    // metres per second, out of what it has met
    constexpr float friction = 0.5f; // of its speed, a second, for each place that touches
    constexpr float dustPeriod = 1;  // seconds
    sinceDust += time;
    // Decided once before the loop, so every place that touches in this step raises dust, although
    // the first one resets the time. The time starts at infinity, so the very first touch raises
    // dust too.
    const bool raisesDust = sinceDust >= dustPeriod;
    Touch touch;
    TVector<double> up;
    TVector<double>::GetNormalized(up, dome->GetPosition());
    const N5mQuaternion& turn = dome->GetOrientation();
    for (const HullPoint& point : hull) {
        // This comes from the pose and not from the points, so pushes from earlier hull places in
        // this loop do not show here yet.
        const TVector<double> place =
            dome->GetPosition() + Widen(ToWorld(turn, position + ToWorld(orientation, point.place)));
        RayHit hit;
        // The ray comes down from high above the place. If it meets something on the way, the
        // place lies below that surface.
        if (!RayCastAll(place + up * above, place, hit, this, CollidesAsObject | CollidesAsGround))
            continue;
        ++touch.count;
        touch.onDome |= hit.collidable == dome;
        if (raisesDust) {
            dome->AddDust(ToBody(turn, (hit.point - dome->GetPosition()).ToFloat()));
            sinceDust = 0;
        }
        // It is lifted out of what it has met, without a jump, and goes on along it.
        const float depth = std::min(static_cast<float>((hit.point - place).Length()), fastest * time);
        const N5mVector normal = ToBody(turn, hit.normal);
        for (std::size_t i = 0; i < points.size(); ++i) {
            const float share = std::clamp(point.weights[i], 0.0f, 1.0f);
            // Both sets move alike, so the lift itself adds no speed.
            points[i] += normal * (depth * share);
            before[i] += normal * (depth * share);
            N5mVector way = points[i] - before[i];
            // Takes away only the speed into the surface, in proportion to the point's share.
            // Movement along the surface or away from it remains.
            way -= normal * (std::min(way.DotWith(normal), 0.0f) * share);
            // Friction slows all four points whatever their share: at 0.02 s each touching place
            // takes 1 percent.
            before[i] = points[i] - way * (1 - std::min(friction * time, 1.0f));
        }
    }
    if (touch.onDome) {                                        // it slides and turns off the roof
        constexpr std::array<float, 4> pulls{60, 15, 15, 100}; // metres per second, per second
        // The pulls are unequal, so they tip the piece as well as shift it: the end of its z axis
        // is drawn harder than its origin. As before stays where it is, the shift becomes speed.
        for (std::size_t i = 0; i < points.size(); ++i)
            points[i].x -= pulls[i] * time * time;
    }
    return touch;
}

void DomnaPart::HoldTogether() {
    for (std::size_t i = 0; i < points.size(); ++i)
        for (std::size_t j = i + 1; j < points.size(); ++j) {
            // The three outer points are 300 from the first and about 424.3 from each other.
            const float apart = i == 0 ? Arm : Arm * std::numbers::sqrt2_v<float>;
            const N5mVector way = points[j] - points[i];
            const float length = std::max(way.Length(), 0.001f);
            // Each end takes half of the error: at 310 instead of 300, both move 5 m towards each
            // other. Points that coincide get no push, and the lower limit on length keeps the
            // division valid.
            const N5mVector change = way * (0.5f * (length - apart) / length);
            points[i] += change;
            points[j] -= change;
        }
}

void DomnaPart::FindPose() {
    position = points[0];
    N5mMatrix turn;
    // The z axis is taken as it is, x is made perpendicular to it, and y follows from both. The
    // axes are therefore at right angles even when the points are slightly out of place. The
    // second point is not needed.
    NormalizeFloatVector(turn.z, points[3] - points[0]);
    NormalizeFloatVector(turn.x, Cross(points[2] - points[0], turn.z));
    turn.y = Cross(turn.z, turn.x);
    orientation.FromMatrix(turn);
}

bool DomnaPart::LiesStill(const Touch& touch, float time) {
    constexpr float slow = 3, longEnough = 0.5f, atLast = 30; // metres per second, seconds
    // Lying still takes two touching places, none of them on the dome, and all points slower than
    // 3 m/s, which is 0.06 m in a step of 0.02 s.
    bool still = touch.count >= 2 && !touch.onDome;
    for (std::size_t i = 0; i < points.size(); ++i)
        still &= (points[i] - before[i]).Length() < slow * time;
    stillFor = still ? stillFor + time : 0;
    // This time is never set back, so a piece that keeps rocking is settled after 30 seconds of
    // contact.
    touching += touch.count > 0 ? time : 0;
    return stillFor > longEnough || touching > atLast;
}

// ---- As others see it

void DomnaPart::Draw(DWORD flags) {
    if (!model)
        return;
    N5mMatrix place;
    orientation.ToMatrix(place);
    place.t = position;
    const WorldPlace placed(place);
    model->Draw(flags);
}

bool DomnaPart::GetBounds(TVector<double>& centre, double& radius) const {
    if (dome)
        centre = dome->GetPosition() + Widen(ToWorld(dome->GetOrientation(), position));
    // The sphere is centred on the piece's origin and not on the model's centre, so the offset is
    // added: 50 away with a radius of 120 gives 170. Without a dome or a model the radius is 0.
    radius = dome && model ? model->centre.Length() + model->radius : 0;
    return true;
}

bool DomnaPart::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                            CollisionKinds kinds) {
    if (!dome || !model || dome->IsBeingRemoved() || !(kinds & CollidesAsObject))
        return false;
    // Two frames lie between: first into the dome's, then, from the piece's position, into its
    // own.
    const auto toPart = [&](const TVector<double>& place) {
        return ToBody(orientation,
                      ToBody(dome->GetOrientation(), (place - dome->GetPosition()).ToFloat()) - position);
    };
    const auto toWorld = [&](const N5mVector& vector) {
        return ToWorld(dome->GetOrientation(), ToWorld(orientation, vector));
    };
    const N5mVector from = toPart(start), to = toPart(end);
    N5mVector point, normal;
    // A segment that runs the same way as the normal leaves through the surface, and does not
    // count as a hit.
    if (!model->IntersectSegment(from, to, point, normal, {}) || (to - from).DotWith(normal) > 0)
        return false;
    hit.collidable = this;
    hit.point = dome->GetPosition() + Widen(ToWorld(dome->GetOrientation(), position) + toWorld(point));
    NormalizeFloatVector(hit.normal, toWorld(normal));
    hit.surfaceVelocity = {};
    return true;
}

bool DomnaPart::TestSphere(const Sweep& sweep, SweepHit& hit) {
    double radius = 0;
    if (!dome || !model || dome->IsBeingRemoved())
        return false;
    GetBounds(hit.centre, radius);
    hit.radius = static_cast<float>(radius);
    // The sweep's radius is added to the sphere, so the sweep can be tested as a plain segment.
    return IntersectSegmentSphere(hit.centre, radius + sweep.radius, sweep.start, sweep.end, hit.point,
                                  hit.normal);
}
