/*
 * Gathers the triangles of a node tree as a flat list of corners and measures them, either to find
 * the flat place of a picture or to find a point about which a mesh can turn. AddCorners walks the
 * tree and multiplies the matrices on the way, AddMesh reads the vertex buffers, and Range gives
 * the extent along one axis. FindStand measures in the model's space and LetTurn in that of the
 * node's parent, so the matrix handed to AddCorners decides what the results mean.
 */
#include "player/node_stand.h"

#include "engine/core/cross.h"
#include "engine/render/mesh.h"
#include "engine/render/nodes.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

namespace {

using Corners = std::vector<N5mVector>; // three for each triangle

// The position must be the first thing in each vertex, and indices are read as 16 bits wide.
// Without an index buffer the vertices are taken in their order.
void AddMesh(const MeshData& mesh, const N5mMatrix& place, Corners& corners) {
    if (!mesh.vertices || mesh.primitiveType != D3DPT_TRIANGLELIST)
        return;
    void *vertices = nullptr, *indices = nullptr;
    if (FAILED(mesh.vertices->Lock(0, 0, &vertices, D3DLOCK_READONLY)))
        return;
    if (!mesh.indices || SUCCEEDED(mesh.indices->Lock(0, 0, &indices, D3DLOCK_READONLY))) {
        const auto* const numbers = static_cast<const std::uint16_t*>(indices);
        for (UINT i = 0; i < mesh.primitiveCount * 3; ++i) {
            const std::size_t number = numbers ? numbers[i] : i;
            N5mVector corner;
            std::memcpy(&corner, static_cast<const std::uint8_t*>(vertices) + number * mesh.stride,
                        sizeof corner);
            corners.push_back(corner.TransformPointSelf(place));
        }
        if (mesh.indices)
            mesh.indices->Unlock();
    }
    mesh.vertices->Unlock();
}

// Whatever is drawn of a tree whose parent stands there.
void AddCorners(N5tNode& node, const N5mMatrix& parent, Corners& corners) {
    const N5mMatrix* const local = node.GetLocalMatrix();
    const N5mMatrix place = local ? *local * parent : parent;
    if (const auto* const object = dynamic_cast<const N5tObject*>(&node))
        AddMesh(object->mesh, place, corners);
    for (N5tNode* child = node.firstChild; child; child = child->next)
        AddCorners(*child, place, corners);
}

// Towards the origin.
N5mVector FindFront(const Corners& corners) {
    N5mVector largest, at;
    for (std::size_t i = 0; i < corners.size(); i += 3) {
        // The cross product is twice as long as the triangle's area is large, so comparing squared
        // lengths finds the largest triangle without a root.
        const N5mVector across = Cross(corners[i + 1] - corners[i], corners[i + 2] - corners[i]);
        if (across.LengthSquared() > largest.LengthSquared()) {
            largest = across;
            at = corners[i];
        }
    }
    // A normal that points the same way as the corner's position points away from the origin: with
    // a corner at z = 5 and a normal of +Z the product is positive, and -Z is returned.
    return Normalized(largest.DotWith(at) > 0 ? -largest : largest);
}

// The ends start the wrong way round so that the first corner sets both. Without corners they stay
// so, which is why callers test for an empty list first.
struct Range {
    Range(const Corners& corners, const N5mVector& along) {
        for (const N5mVector& corner : corners) {
            low = std::min(low, corner.DotWith(along));
            high = std::max(high, corner.DotWith(along));
        }
    }
    float Middle() const { return (low + high) / 2; }
    float Half() const { return (high - low) / 2; }
    float low = N5tDummy::Box::Far, high = -N5tDummy::Box::Far;
};

} // namespace

bool HasMeshes(const N5tNode& node) {
    if (dynamic_cast<const N5tObject*>(&node))
        return true;
    for (const N5tNode* child = node.firstChild; child; child = child->next)
        if (HasMeshes(*child))
            return true;
    return false;
}

N5mMatrix FindStand(N5tNode& node) {
    constexpr float above = 0.001f; // metres: what lies in the mesh would flicker
    Corners corners;
    // The parent's transform, because AddCorners applies the node's own matrix itself.
    AddCorners(node, ComputeNodeWorldTransform(node.parent), corners);
    if (corners.empty())
        return ComputeNodeWorldTransform(&node);
    const N5mVector front = FindFront(corners);
    // A picture that lies flat has its front along Y, and a cross product with Y would be close to
    // zero, so Z takes its place.
    const bool lies = std::abs(front.y) > 0.999f;
    N5mVector right = Normalized(Cross(front, lies ? N5mVector{0, 0, 1} : N5mVector{0, 1, 0})),
              up = Cross(right, front);
    const N5mVector at = corners.front();
    // Compares the height of what remains of up once its share along the line of sight is taken
    // away. Turning both axes keeps the picture from being mirrored.
    if (up.y * at.LengthSquared() < up.DotWith(at) * at.y) { // upside down for whoever looks there
        right = -right;
        up = -up;
    }
    const Range across(corners, right), along(corners, up), towards(corners, front);
    // The plane goes through the corner nearest to the eyes: for a wall at z = 5 the reach towards
    // them is -5, and the result lies at z = 4.999.
    return {right * across.Half(), up * along.Half(), -front,
            right * across.Middle() + up * along.Middle() + front * (towards.high + above)};
}

N5tNode* LetTurn(N5tNode* node, float height) {
    if (!node || node->GetLocalMatrix() || !node->parent)
        return node;
    Corners corners;
    AddCorners(*node, {}, corners);
    if (corners.empty())
        return node;
    const Range x(corners, {1, 0, 0}), y(corners, {0, 1, 0}), z(corners, {0, 0, 1});
    // For a box from y = 0 to 4, a height of -1 gives 0 and a height of 1 gives 4.
    const N5mVector pivot{x.Middle(), y.Middle() + y.Half() * height, z.Middle()};
    N5tNode* const parent = node->parent;
    auto *const turning = new N5tGrop(node->name, {}, node->radius * 2), *const inner = new N5tGrop(
                                                                             node->name, node->centre,
                                                                             node->radius);
    // The two shifts cancel out, so the mesh stays where it was until the outer group is turned,
    // and then it turns about the pivot.
    turning->local.Translation(pivot);
    inner->local.Translation(-pivot);
    node->Detach();
    node->AttachTo(inner);
    inner->AttachTo(turning);
    turning->AttachTo(parent);
    return turning;
}
