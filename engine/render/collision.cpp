/*
 * Finds the hit nearest to the start of a segment or a moving sphere. Both queries run through
 * NearestHit, which takes the end points into a node's space, drops the node if its ball is
 * missed, and otherwise asks the node itself and then its children. Collision volumes answer by
 * NearestTriangle after a box test; a sphere becomes a segment against triangles that are moved
 * along their normals by its radius. UpdateCollisionFlags decides which branches are searched at
 * all, so it has to run again when volumes are added.
 */
#include "engine/core/cross.h"
#include "engine/render/nodes.h"

#include <algorithm>

// What a segment or a moving sphere hits in a tree of nodes.

namespace {

N5mVector Point(const N5mVector& point, const N5mMatrix& matrix) {
    N5mVector out;
    return point.TransformPoint(out, matrix);
}

N5mVector Direction(const N5mVector& direction, const N5mMatrix& matrix) {
    N5mVector out;
    return direction.TransformDirection(out, matrix);
}

// By the square of the length: only the sign counts, and how far from 0 it is.
N5mVector Flattened(const N5mVector& vector) {
    const float square = vector.LengthSquared();
    return square > 0 ? vector * (1 / square) : vector;
}

struct Hit {
    N5mVector point, normal;
};

// The nearest hit of a node and its children. One query for both kinds: a segment is a sphere without a
// radius, but asks the nodes by other operations.
template <class AskSelf, class AskChild>
N5tNode* NearestHit(N5tNode& node, const N5mVector& p0, const N5mVector& p1, float sphereRadius, Hit& nearest,
                    N5mMatrix matrix, AskSelf askSelf, AskChild askChild) {
    if (!node.collidable || !node.enabled)
        return nullptr;
    // From here on `matrix` leads from the space of p0 and p1 into the node's own. It is a copy,
    // so the siblings' way stays as it was.
    node.ToLocalSpace(matrix);
    const N5mVector a = Point(p0, matrix), b = Point(p1, matrix);
    // The children are behind this test, too, so a node's ball has to enclose theirs.
    if (!SphereSegmentTest(a, b, node.centre, node.radius + sphereRadius))
        return nullptr;
    N5tNode* result = nullptr;
    float best = 0;
    const auto take = [&](const Hit& hit) {
        // Measured to the sphere's centre at contact, not to the point touched, so that hits
        // compare by how far the sphere got. At equal distance the first one stays.
        const float distance = (p0 - (hit.point + hit.normal * sphereRadius)).Length();
        if (result && !(distance < best))
            return;
        result = &node;
        nearest = hit;
        best = distance;
    };
    Hit hit;
    if (askSelf(a, b, hit)) {
        N5mMatrix back;
        N5mMatrix::Inverse(back, matrix);
        take({Point(hit.point, back), Direction(hit.normal, back)});
    }
    // Children get the end points as they came, with this node's matrix to build on. Their hits
    // are therefore in the caller's space already and need no way back.
    for (N5tNode* child = node.firstChild; child; child = child->next)
        if (askChild(*child, matrix, hit))
            take(hit);
    return result;
}

// The triangles of a collision volume, each moved along its normal by the radius of the sphere.
template <class Scale>
bool NearestTriangle(const std::vector<N5tDummy::Triangle>& triangles, const std::vector<N5tDummy::Box>& runs,
                     const std::vector<N5mVector>& points, const N5mVector& a, const N5mVector& b,
                     float sphereRadius, Hit& nearest, Scale scale) {
    constexpr float tolerance = 0.00001f;
    const float reach = sphereRadius + 0.01f; // and what rounding makes of it
    // Above 1, so that a hit at t = 1 still counts and the comparison at the end tells whether
    // there was one.
    float best = 1.5f;
    const N5mVector way = b - a;
    const float perLength = 1 / way.Length();
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        if (i % N5tDummy::RunLength == 0 && !runs[i / N5tDummy::RunLength].MayMeet(a, b, sphereRadius)) {
            // With the loop's own step this lands on the first triangle of the next run.
            i += N5tDummy::RunLength - 1;
            continue;
        }
        const N5tDummy::Triangle& triangle = triangles[i];
        N5mVector A = points[triangle.points[0]], B = points[triangle.points[1]],
                  C = points[triangle.points[2]];
        // Not normalized yet: `from` and `to` are distances from the plane times the length of
        // `across`, and comparing squares spares the root. With radius 0.49, reach is 0.5; if
        // `across` is 2 long and the ends are 3 and 1 away on one side, 36 and 4 both exceed 0.25
        // * 4 = 1, and the triangle is out.
        const N5mVector across = Cross(C - A, B - A);
        const float from = across.DotWith(a - A), to = across.DotWith(b - A);
        const float clear = reach * reach * across.LengthSquared();
        if (from * to > 0 && from * from > clear && to * to > clear)
            continue; // most of them: the way stays on one side
        const N5mVector normal = Normalized(across);
        for (N5mVector* corner : {&A, &B, &C})
            *corner += normal * sphereRadius;
        const float plane = normal.DotWith(A);
        if ((normal.DotWith(a) - plane) * (normal.DotWith(b) - plane) > 0)
            continue;
        const float towards = way.DotWith(normal);
        // The product is the cosine between the way and the normal; a way along the plane has no
        // usable crossing. The negated comparison drops NaN as well, which a way of no length
        // gives as 0 times infinity.
        if (!(std::abs(towards * perLength) > tolerance))
            continue;
        // From 3 above the moved plane to 1 below it, this is -3 / -4 = 0.75 of the way.
        const float t = normal.DotWith(A - a) / towards;
        if (!(t >= 0 && t <= 1 && t < best))
            continue;
        const N5mVector point = a + way * t;
        const auto inside = [&](const N5mVector& left, const N5mVector& right) {
            return normal.DotWith(scale(Cross(left, right))) > -tolerance;
        };
        // The point has to be on the inner side of all three edges; each product takes its edge in
        // the same turn as `across`.
        if (inside(C - A, point - A) && inside(point - A, B - A) && inside(B - C, point - C)) {
            nearest = {point, normal};
            best = t;
        }
    }
    return best <= 1;
}

} // namespace

bool SphereSegmentTest(const N5mVector& p0, const N5mVector& p1, const N5mVector& centre, float radius) {
    const auto isBeside = [radius](float from, float to, float middle) {
        return std::min(from, to) > middle + radius || std::max(from, to) < middle - radius;
    };
    if (isBeside(p0.x, p1.x, centre.x) || isBeside(p0.y, p1.y, centre.y) || isBeside(p0.z, p1.z, centre.z))
        return false;
    const N5mVector direction = Normalized(p1 - p0), fromCentre = p0 - centre;
    const float along = fromCentre.DotWith(direction);
    const float offLine = fromCentre.LengthSquared() - along * along; // squared, from the centre to the line
    const float square = radius * radius;
    if (offLine > square)
        return false;
    const float half = square - offLine; // squared, of the line inside the ball
    if (along * along < half)
        return true;
    const float alongEnd = (p1 - centre).DotWith(direction);
    return alongEnd * alongEnd < half || along * alongEnd < 0;
}

// ---- Trees

bool N5tNode::UpdateCollisionFlags() {
    if (updatingFlags) // a circle of references
        return false;
    updatingFlags = true;
    bool any = kind == NodeKind("DUMY");
    // `|=` calls the function for each child; `||` would stop at the first that has a volume and
    // leave the flags of the rest out of date.
    for (N5tNode* child = firstChild; child; child = child->next)
        any |= child->UpdateCollisionFlags();
    if (N5tNode* target = GetTarget())
        any |= target->UpdateCollisionFlags();
    updatingFlags = false;
    collidable = any;
    return any;
}

N5tNode* N5tNode::IntersectSegment(const N5mVector& p0, const N5mVector& p1, N5mVector& hitPoint,
                                   N5mVector& hitNormal, const N5mMatrix& toParent) {
    Hit nearest;
    N5tNode* node = NearestHit(
        *this, p0, p1, 0, nearest, toParent,
        [&](const N5mVector& a, const N5mVector& b, Hit& hit) {
            return CollideSegment(a, b, hit.point, hit.normal);
        },
        [&](N5tNode& child, const N5mMatrix& matrix, Hit& hit) {
            return child.IntersectSegment(p0, p1, hit.point, hit.normal, matrix);
        });
    if (node) {
        hitPoint = nearest.point;
        hitNormal = nearest.normal;
    }
    return node;
}

N5tNode* N5tNode::IntersectSweptSphere(const N5mVector& p0, const N5mVector& p1, float sphereRadius,
                                       N5mVector& hitPoint, N5mVector& hitNormal, const N5mMatrix& toParent) {
    Hit nearest;
    N5tNode* node = NearestHit(
        *this, p0, p1, sphereRadius, nearest, toParent,
        [&](const N5mVector& a, const N5mVector& b, Hit& hit) {
            return CollideSweptSphere(a, b, sphereRadius, hit.point, hit.normal);
        },
        [&](N5tNode& child, const N5mMatrix& matrix, Hit& hit) {
            return child.IntersectSweptSphere(p0, p1, sphereRadius, hit.point, hit.normal, matrix);
        });
    if (node) {
        hitPoint = nearest.point;
        hitNormal = nearest.normal;
    }
    return node;
}

// ---- Collision volumes

N5tDummy::N5tDummy(const N5String& name, const N5mVector& centre, float radius,
                   std::vector<Triangle> triangles, std::vector<N5mVector> points)
    : N5tNode(NodeKind("DUMY"), name, centre, radius)
    , points(std::move(points))
    , triangles(std::move(triangles)) {
    // NearestTriangle indexes the points without a check, so triangles with bad corners go first,
    // before the runs are formed by position. `this->` is needed, as the parameters of the same
    // names have been moved from.
    std::erase_if(this->triangles, [&](const Triangle& triangle) {
        return std::ranges::any_of(triangle.points, [&](unsigned i) { return i >= this->points.size(); });
    });
    for (const N5mVector& point : this->points)
        bounds.Hold(point);
    for (std::size_t i = 0; i < this->triangles.size(); ++i) {
        if (i % RunLength == 0)
            runs.emplace_back();
        for (const std::uint16_t corner : this->triangles[i].points)
            runs.back().Hold(this->points[corner]);
    }
}

// Of damaged points only what is a number counts.
void N5tDummy::Box::Hold(const N5mVector& point) {
    // The order of the arguments matters: when a comparison with NaN fails, std::min and std::max
    // return the first, which is the old limit.
    low = {std::min(low.x, point.x), std::min(low.y, point.y), std::min(low.z, point.z)};
    high = {std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z)};
}

bool N5tDummy::Box::MayMeet(const N5mVector& a, const N5mVector& b, float sphereRadius) const {
    const float reach = sphereRadius + 0.01f; // and what rounding makes of it
    const auto meets = [reach](float from, float to, float least, float most) {
        return std::max(from, to) >= least - reach && std::min(from, to) <= most + reach;
    };
    return meets(a.x, b.x, low.x, high.x) && meets(a.y, b.y, low.y, high.y) && meets(a.z, b.z, low.z, high.z);
}

bool N5tDummy::CollideSegment(const N5mVector& a, const N5mVector& b, N5mVector& point,
                              N5mVector& normal) const {
    Hit nearest;
    if (!bounds.MayMeet(a, b, 0) || !NearestTriangle(triangles, runs, points, a, b, 0, nearest, Normalized))
        return false;
    point = nearest.point;
    normal = nearest.normal;
    return true;
}

bool N5tDummy::CollideSweptSphere(const N5mVector& a, const N5mVector& b, float sphereRadius,
                                  N5mVector& point, N5mVector& normal) const {
    Hit nearest;
    if (!bounds.MayMeet(a, b, sphereRadius) ||
        !NearestTriangle(triangles, runs, points, a, b, sphereRadius, nearest, Flattened))
        return false;
    // The hit is where the sphere's centre is at contact; a step back by the radius gives the
    // point on the triangle itself. NearestHit adds the radius again to compare distances.
    point = nearest.point - nearest.normal * sphereRadius;
    normal = nearest.normal;
    return true;
}
