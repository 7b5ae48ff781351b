/*
 * Darkens bodies in the sky by laying black, partly transparent squares over them wherever clouds
 * stand before them. For each body Cover lays a grid across its disc, asks the caller's function
 * how much is hidden at the corners, and adds the squares that hide something to a shared list.
 * Draw empties that list first, cuts it to what the buffers hold, copies it into the vertex buffer
 * and draws it in one call.
 */
#include "planets/cloud_veil.h"

#include "engine/render/device.h"
#include "engine/render/state_scope.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr std::size_t MostSquares = 2000;
// The offsets mirror Corner: twelve bytes of direction, then its darkness. Change both together.
constexpr D3DVERTEXELEMENT9 VeilLayout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                            {0, 12, D3DDECLTYPE_FLOAT1, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                            D3DDECL_END()};

} // namespace

// The pixel shader multiplies by 0, 0, 0, 1, so colour is black and the corner's darkness is left
// as alpha.
CloudVeil::CloudVeil()
    : shaders("vs_1_1\n"
              "dcl_position v0\n"
              "dcl_texcoord0 v1\n"
              "m4x4 oPos, v0, c0\n"
              "mov oD0, v1.x\n",
              "ps_1_1\n"
              "def c0, 0, 0, 0, 1\n"
              "mul r0, v0, c0\n",
              VeilLayout)
    , vertices(MakeVertexBuffer(std::vector<Corner>(4 * MostSquares)))
    , indices(MakeQuadIndices(MostSquares)) {}

// In squares that are as large for all bodies, so that nobody sees them.
void CloudVeil::Cover(const BodyView& view, const SkyDisc& body, const CoverAt& coverAt) {
    constexpr double square = 0.04, widest = 1; // of the distance; half of its width
    constexpr float stronger = 1.8f;            // than clouds cover the sky
    // The angle is capped before the tangent, which grows without end towards a right angle. An
    // angle of 0.1 gives a half width of 0.1003 and, at 0.04 a square, 6 squares a side.
    const double half = std::min(std::tan(std::min(body.angle, 1.2)), widest);
    const int side = std::max(static_cast<int>(std::ceil(2 * half / square)), 4);
    // The helper axis is changed when the body stands nearly along it, as their cross product
    // would then be almost zero and have no usable direction.
    N5mVector aside, up;
    (std::abs(body.towards.y) < 0.9f ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0}).Cross(aside, body.towards);
    NormalizeFloatVector(aside, aside);
    body.towards.Cross(up, aside);
    // A tenth beyond the edges of the screen, so squares that cross an edge still get their
    // darkness.
    const float right = 1.1f / view.projection.x.x, high = 1.1f / view.projection.y.y;
    const auto isSeen = [&](const N5mVector& towards) {
        return towards.z > 0 && std::abs(towards.x) < right * towards.z &&
               std::abs(towards.y) < high * towards.z;
    };
    const auto cornerAt = [&](int column, int row) {
        const double x = 2.0 * column / side - 1, y = 2.0 * row / side - 1;
        Corner corner{body.towards + aside * static_cast<float>(x * half) + up * static_cast<float>(y * half),
                      0};
        NormalizeFloatVector(corner.towards, corner.towards);
        // Full up to 0.8 of the way to the rim, half at 0.9, and zero from the rim on, which makes
        // the square grid round.
        const double inside = std::clamp(5 * (1 - std::hypot(x, y)), 0.0, 1.0);
        if (inside > 0 && isSeen(corner.towards))
            corner.dark = std::min(static_cast<float>(coverAt(corner.towards)) * stronger, 1.0f) *
                          static_cast<float>(inside);
        return corner;
    };
    // The row before is kept for joining; it is empty on the first pass, which therefore adds no
    // squares.
    std::vector<Corner> below, row;
    for (int y = 0; y <= side; ++y, std::swap(below, row)) {
        row.clear();
        for (int x = 0; x <= side; ++x)
            row.push_back(cornerAt(x, y));
        for (std::size_t x = 1; x < row.size() && !below.empty(); ++x)
            if (std::max({row[x].dark, row[x - 1].dark, below[x].dark, below[x - 1].dark}) > 0)
                corners.insert(corners.end(), {below[x - 1], below[x], row[x], row[x - 1]});
    }
}

void CloudVeil::Draw(const BodyView& view, std::span<const SkyDisc> bodies, const CoverAt& coverAt) {
    corners.clear();
    for (const SkyDisc& body : bodies)
        Cover(view, body, coverAt);
    // The limit is a multiple of four, so no square is cut apart; the last bodies lose theirs
    // first.
    corners.resize(std::min(corners.size(), 4 * MostSquares));
    if (corners.empty() || !shaders)
        return;
    void* data = nullptr;
    const std::size_t length = corners.size() * sizeof corners[0];
    DevLockBuffer(vertices.get(), data, 0, static_cast<UINT>(length));
    std::memcpy(data, corners.data(), length);
    DevUnlockBuffer(vertices.get());

    const auto distance = static_cast<float>(view.camera.Length()); // behind the ground, before all bodies
    const N5mMatrix place{{distance, 0, 0}, {0, distance, 0}, {0, 0, distance}, {}};
    SetVertexMatrix(0, MakeClipMatrix(place, view.projection));
    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    states.Plain();
    shaders.Bind();
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(Corner));
    DevSetIndexBuffer(indices.get());
    // Four corners make two triangles, so there are half as many triangles as corners.
    DevDrawIndexed(D3DPT_TRIANGLELIST, 0, static_cast<UINT>(corners.size()), 0,
                   static_cast<UINT>(corners.size() / 2));
    DevSetIndexBuffer(nullptr);
    ShaderPair::Unbind();
}
