/*
 * Chooses how finely a mesh is drawn from its place in the current view, in two ways. One mesh
 * turns a part of the screen into a length at its centre and walks level by level, patching its
 * index buffer in place. The other takes the depth of its nearest corner and picks one of several
 * ready index ranges, which DrawPrimitives then uses, so ChooseLevel has to come first for the
 * choice to show.
 */
#include "engine/render/material_matrices.h"
#include "engine/render/mesh.h"
#include "engine/render/scene_lights.h"

#include <algorithm>
#include <limits>

namespace {

// The vector is a row on the left of the matrix, so translation sits in row 3 and counts in
// proportion to w.
D3DXVECTOR4 Transform(const D3DXVECTOR4& v, const D3DMATRIX& matrix) {
    float out[4];
    for (int i = 0; i < 4; ++i)
        out[i] = v.x * matrix.m[0][i] + v.y * matrix.m[1][i] + v.z * matrix.m[2][i] + v.w * matrix.m[3][i];
    return {out[0], out[1], out[2], out[3]};
}

// How far one has to go from a point of the object to move by this part of the screen.
float LengthOnScreen(const N5mVector& point, float part) {
    const D3DMATRIX toScreen = MaterialMatrices().toScreen;
    D3DMATRIX back;
    // A length of 0 steers ChooseLevel to the first level.
    if (!D3DXMatrixInverse(&back, nullptr, &toScreen))
        return 0;
    const D3DXVECTOR4 seen = Transform({point.x, point.y, point.z, 1}, toScreen);
    // Dividing by w later undoes this factor: with part 0.01 and w 50 the step is 0.5, and 0.5 /
    // 50 moves x / w by 0.01 again.
    const float step = part * seen.w;
    const auto length = [&](const D3DXVECTOR4& moved) {
        const D3DXVECTOR4 there = Transform(moved, back);
        return (N5mVector{there.x, there.y, there.z} * (1 / there.w) - point).Length();
    };
    return std::min(length({seen.x + step, seen.y, seen.z, seen.w}),
                    length({seen.x, seen.y + step, seen.z, seen.w}));
}

// Of the corners of the box round the sphere.
float NearestDepth(const N5mVector& centre, float radius) {
    const D3DMATRIX toScreen = MaterialMatrices().toScreen;
    float nearest = std::numeric_limits<float>::max();
    for (int corner = 0; corner < 8; ++corner) {
        // Bits 1, 2 and 4 of the number give the signs of x, y and z: corner 5 is +x, -y, +z.
        const auto side = [&](int bit) { return corner & bit ? radius : -radius; };
        nearest = std::min(
            nearest, Transform({centre.x + side(1), centre.y + side(2), centre.z + side(4), 1}, toScreen).z);
    }
    return nearest;
}

} // namespace

// ---- Single indices change

N5tProgressiveMesh::N5tProgressiveMesh(const N5String& name, const N5mVector& centre, float radius,
                                       MeshData mesh, std::vector<ProgressiveLevel> newLevels)
    : N5tIndexedObject(NodeKind("OBJP"), name, centre, radius, std::move(mesh))
    , levels(std::move(newLevels)) {
    // A negative first distance asks for computed ones, evenly spaced up to a quarter of the
    // radius. Radius 10 with six levels gives steps of 0.5: 0, 0.5, 1 and so on to 2.5. A single
    // level skips the loop and with it a division by zero. The list must not be empty.
    if (levels[0].switchDistance >= 0)
        return;
    levels[0].switchDistance = 0;
    for (std::size_t i = 1; i < levels.size(); ++i)
        levels[i].switchDistance =
            levels[i - 1].switchDistance + radius * 0.25f / static_cast<float>(levels.size() - 1);
}

void N5tProgressiveMesh::ChooseLevel() {
    const float length = LengthOnScreen(centre, CurrentSceneLights().progressiveMeshDetail);
    unsigned level = current;
    // The first loop may go one level too far and the second takes it back. With distances 0, 0.5,
    // 1 and a length of 0.7, level 0 rises to 2 and falls to 1, the last whose distance isn't
    // above the length. This needs ascending distances.
    while (level + 1 < levels.size() && levels[level].switchDistance < length)
        ++level;
    while (level > 0 && levels[level].switchDistance > length)
        --level;
    // Patches only describe the difference between neighbours, so no level can be skipped. A
    // failed step ends the walk at a level that is still whole, and the next call goes on from
    // there.
    while (current < level && StepToNextLevel()) {
    }
    while (current > level && StepToPreviousLevel()) {
    }
}

bool N5tProgressiveMesh::StepToNextLevel() {
    if (current + 1 >= levels.size())
        return false;
    return GoTo(current + 1, levels[current].forwardPatches);
}

bool N5tProgressiveMesh::StepToPreviousLevel() {
    if (current == 0)
        return false;
    return GoTo(current - 1, levels[current].backPatches);
}

bool N5tProgressiveMesh::GoTo(unsigned level, const std::vector<IndexPatch>& patches) {
    void* data = nullptr;
    // Nothing has changed yet at this point, so buffer, current and primitiveCount still agree
    // after a failure.
    if (FAILED(DevLockBuffer(mesh.indices.get(), data)))
        return false;
    for (const IndexPatch& patch : patches)
        static_cast<std::uint16_t*>(data)[patch.position] = static_cast<std::uint16_t>(patch.value);
    DevUnlockBuffer(mesh.indices.get());
    current = level;
    mesh.primitiveCount = static_cast<UINT>(levels[level].indexCount) / 3;
    return true;
}

// ---- Whole ranges of indices

N5tNLProgressiveMesh::N5tNLProgressiveMesh(const N5String& name, const N5mVector& centre, float radius,
                                           MeshData mesh, std::vector<LodRange> ranges, float nearDistance,
                                           float farDistance)
    : N5tIndexedObject(NodeKind("OBJR"), name, centre, radius, std::move(mesh))
    , ranges(std::move(ranges))
    , nearDistance(nearDistance)
    , farDistance(farDistance) {}

void N5tNLProgressiveMesh::ChooseLevel() {
    constexpr float screen = 800; // pixels for a metre that is a metre away
    const auto count = static_cast<unsigned>(ranges.size());
    const SceneLights& now = CurrentSceneLights();
    // The pixel width sets a lower limit, so a mesh close to or behind the viewer doesn't count as
    // nearer than that.
    const float distance =
        std::max(NearestDepth(centre, radius), now.pixelWidth * screen) * now.rangedMeshDetail;
    const float span = farDistance - nearDistance;
    // Three or more ranges keep the first for anything nearer than nearDistance and the last for
    // anything from farDistance on; the rest share the span. With five ranges from 10 to 50, a
    // distance of 30 gives 1 + int(20 / 40 * 3) = 2, and 50 gives 4. The negated comparisons send
    // a NaN to range 0 instead of into the cast.
    if (count == 1)
        current = 0;
    else if (count == 2)
        current = distance < (nearDistance + farDistance) / 2 ? 0 : 1;
    else if (!(distance >= nearDistance))
        current = 0;
    else if (!(distance <= farDistance))
        current = count - 1;
    else
        current =
            1 + (span > 0
                     ? static_cast<unsigned>((distance - nearDistance) / span * static_cast<float>(count - 2))
                     : 0);
}

void N5tNLProgressiveMesh::DrawPrimitives() {
    // The ranges share one vertex buffer, so the whole of it is named whichever range is drawn.
    DevDrawIndexed(mesh.primitiveType, 0, mesh.vertexCount, ranges[current].startIndex,
                   ranges[current].primitiveCount);
}
