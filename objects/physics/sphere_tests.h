#pragma once

#include "engine/core/arrays.h"
#include "engine/core/vector.h"

#include <algorithm>

// The tests that collidables are built of. A segment runs from a to b.

// Quicker still: true when the segment is beside the box around the sphere.
inline bool IsBesideSphere(const TVector<double>& centre, double radius, const TVector<double>& a,
                           const TVector<double>& b) {
    const auto isBeside = [radius](double middle, double p, double q) {
        return std::min(p, q) > middle + radius || std::max(p, q) < middle - radius;
    };
    return isBeside(centre.x, a.x, b.x) || isBeside(centre.y, a.y, b.y) || isBeside(centre.z, a.z, b.z);
}

// Quick: false when the segment can't touch the sphere. Passes by some that only cross it with both ends
// outside.
bool IntersectSphereBox(const TVector<double>& centre, double radius, const TVector<double>& a,
                        const TVector<double>& b);

// Where a segment that runs towards the centre enters the sphere. From inside, that is behind its start.
bool IntersectSegmentSphere(const TVector<double>& centre, double radius, const TVector<double>& a,
                            const TVector<double>& b, TVector<double>& point, N5mVector& normal);

// The same for what moves outside of a solid sphere. What got in a little comes out again; from deeper
// inside the way is free.
bool MeetSolidSphere(const TVector<double>& centre, double radius, const TVector<double>& a,
                     const TVector<double>& b, TVector<double>& point, N5mVector& normal);

// Whether a segment has an end in the sphere or enters it, without the quick test.
bool SegmentHitsSphere(const TVector<double>& centre, double radius, const TVector<double>& a,
                       const TVector<double>& b);

// How large a sphere may be that keeps clear of the points: up to 2 short of the nearest one, at least 1.
float NearestPointDistance(const TVector<double>& position, float radius,
                           const TArray<TVector<double>>& points);
