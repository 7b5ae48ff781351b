/*
 * Tests segments, places and moving spheres against an object's model. Tests on the volumes carry
 * the question into the model's frame and the answer back into the location. A moving sphere
 * becomes a plain segment by adding its radius to the other one. KeepPointsClear reads the centre
 * and radius that SweepModelSphere fills in, so it has to come second.
 */
#include "objects/physics/model_tests.h"

#include "engine/render/node.h"
#include "objects/damage_system.h"
#include "objects/live_object.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/sphere_tests.h"

#include <algorithm>

bool IntersectModel(const LiveObject& object, N5tNode& model, const TVector<double>& start,
                    const TVector<double>& end, RayHit& hit) {
    N5mQuaternion back;
    N5mMatrix rotation;
    object.GetOrientation().Inverse(back).ToMatrix(rotation);
    // The position is taken off while still in double, so that the floats hold only a small offset
    // and keep their digits far from the origin.
    const auto toModel = [&](const TVector<double>& point) {
        TVector<double> offset = point - object.GetPosition();
        return offset.TransformPoint(offset, rotation).ToFloat();
    };
    N5mVector point, normal;
    const DamageSystem::Shape shape(object);
    if (!model.IntersectSegment(toModel(start), toModel(end), point, normal, {}))
        return false;
    hit.point = object.GetPosition() + Widen(ToWorld(object.GetOrientation(), point));
    NormalizeFloatVector(hit.normal, ToWorld(object.GetOrientation(), normal));
    return true;
}

bool IsInsideModel(const LiveObject& object, N5tNode& model, const TVector<double>& place) {
    if ((place - GetModelCentre(object, model)).Length() > model.radius)
        return false;
    const N5mVector middle = ToBody(object.GetOrientation(), (place - object.GetPosition()).ToFloat());
    const auto leavesVolume = [&](const N5mVector& way) {
        constexpr int most = 64;
        N5mVector start = middle, point, normal;
        const N5mVector end = middle + way * (2 * model.radius);
        // Leaving a volume counts 1, entering one -1. From inside one and through a second that
        // overlaps its wall, -1, 1 and 1 make 1; from outside through one, -1 and 1 make 0.
        int left = 0; // volumes, more than entered
        for (int walls = 0; walls < most && model.IntersectSegment(start, end, point, normal, {}); ++walls) {
            left += normal.DotWith(way) > 0 ? 1 : -1;
            // Steps past the wall just met, or the next test could find it again.
            start = point + way * 0.002f;
        }
        return left > 0;
    };
    // One way alone may meet an edge, where two walls count as one.
    return leavesVolume({0.22f, 0.96f, 0.14f}) && leavesVolume({-0.55f, -0.31f, 0.77f}) &&
           leavesVolume({0.71f, -0.42f, -0.56f});
}

TVector<double> GetModelCentre(const LiveObject& object, const N5tNode& model) {
    return object.GetPosition() + Widen(ToWorld(object.GetOrientation(), model.centre));
}

bool SweepModelSphere(const LiveObject& object, const N5tNode& model, const Collidable::Sweep& sweep,
                      Collidable::SweepHit& hit) {
    hit.centre = GetModelCentre(object, model);
    hit.radius = model.radius;
    const double reach = model.radius + sweep.radius;
    const TVector<double> away = sweep.start - hit.centre;
    if (away.Length() > reach)
        return IntersectSegmentSphere(hit.centre, reach, sweep.start, sweep.end, hit.point, hit.normal);
    // They touch already: the hit is at the start itself, with a normal from the model's centre
    // towards it.
    hit.point = sweep.start;
    TVector<double> normal;
    TVector<double>::GetNormalized(normal, away).ToFloat(hit.normal);
    return true;
}

bool KeepPointsClear(const Collidable::Sweep& sweep, Collidable::SweepHit& hit) {
    if (!sweep.keepClear)
        return true;
    // Measured for the middle of the moving sphere, hence the sum. With radii of 50 and 5 and a
    // point 30 away, clear is 28 and the hit's radius becomes 23.
    const float clear = NearestPointDistance(hit.centre, hit.radius + sweep.radius, *sweep.keepClear);
    hit.radius = std::max(clear - sweep.radius, 1.0f);
    return (sweep.start - hit.centre).Length() < clear ||
           IntersectSegmentSphere(hit.centre, clear, sweep.start, sweep.end, hit.point, hit.normal);
}
