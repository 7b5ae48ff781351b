/*
 * Finds whether and where segments meet spheres, with cheap comparisons before the exact work in
 * FindEntry. That drops the centre onto the segment's line and goes back half a chord from there.
 * It writes the point before its last check, so a caller may use the point only after a true.
 */
#include "objects/physics/sphere_tests.h"

#include <algorithm>

namespace {

using Point = TVector<double>;

bool FindEntry(const Point& centre, double radius, const Point& a, const Point& b, Point& entry) {
    Point direction;
    Point::GetNormalized(direction, b - a);
    const Point toCentre = centre - a;
    const double ahead = direction.DotWith(toCentre);
    if (ahead <= 0)
        return false;
    const Point nearest = a + direction * ahead;
    const double halfChordSquared = radius * radius - (nearest - centre).LengthSquared();
    if (halfChordSquared < 0)
        return false;
    // With the centre 10 ahead and 3 beside the line, a radius of 5 has half a chord of 4, so the
    // entry is 6 ahead.
    entry = nearest - direction * std::sqrt(halfChordSquared);
    return (entry - a).LengthSquared() <= (b - a).LengthSquared();
}

} // namespace

bool IntersectSphereBox(const Point& centre, double radius, const Point& a, const Point& b) {
    if (IsBesideSphere(centre, radius, a, b))
        return false;
    const Point fromA = a - centre;
    const Point fromB = b - centre;
    // True for ends at least a right angle apart as seen from the centre, or for one inside. With
    // radius 5, ends at (-3, 4.5) and (3, 4.5) are neither, though the line between them cuts the
    // sphere.
    return fromA.DotWith(fromB) <= 0 || fromA.LengthSquared() <= radius * radius ||
           fromB.LengthSquared() <= radius * radius;
}

bool IntersectSegmentSphere(const Point& centre, double radius, const Point& a, const Point& b, Point& point,
                            N5mVector& normal) {
    if (!IntersectSphereBox(centre, radius, a, b) || !FindEntry(centre, radius, a, b, point))
        return false;
    Point outward;
    Point::GetNormalized(outward, point - centre).ToFloat(normal);
    return true;
}

bool MeetSolidSphere(const Point& centre, double radius, const Point& a, const Point& b, Point& point,
                     N5mVector& normal) {
    constexpr double dent = 2; // metres
    const double depth = radius - (a - centre).Length();
    if (depth <= 0)
        return IntersectSegmentSphere(centre, radius, a, b, point, normal);
    const Point out = b - centre;
    // With radius 100, a way from 99 to 98 off the centre is put back to 100, over its end. A
    // start at 97 is too deep for that, and an end outside needs no help.
    if (depth > dent || out.Length() >= radius)
        return false;
    Point outward;
    Point::GetNormalized(outward, out).ToFloat(normal);
    point = centre + outward * radius;
    return true;
}

bool SegmentHitsSphere(const Point& centre, double radius, const Point& a, const Point& b) {
    Point entry;
    return (a - centre).LengthSquared() < radius * radius || (b - centre).LengthSquared() < radius * radius ||
           FindEntry(centre, radius, a, b, entry);
}

float NearestPointDistance(const Point& position, float radius, const TArray<Point>& points) {
    double nearest = radius;
    for (const Point& point : points)
        nearest = std::min(nearest, (point - position).Length());
    // With radius 50, a nearest point at 20 gives 18 and one at 2.5 gives 1. Without a point
    // nearer than 50 the radius stays whole.
    return nearest < radius ? std::max(static_cast<float>(nearest) - 2, 1.0f) : radius;
}
