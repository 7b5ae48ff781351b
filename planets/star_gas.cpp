/*
 * Draws a closed shell of gas round the camera and then the star's core, both by the same part.
 * The constructor makes the shell once, as a unit sphere with its axis along Z; Draw turns that
 * axis to the star, scales the sphere by the star's distance and gives the vertex shader the
 * colours and the slide of the streams. The vertices, the indices and the counts in the draw call
 * rest on the same two grid constants.
 */
#include "planets/star_gas.h"

#include "engine/render/texture_loading.h"
#include "engine/render/textured_vertex.h"
#include "planets/globe.h"
#include "planets/picture_pass.h"

#include <cmath>
#include <numbers>

namespace {

constexpr int GasRings = 30, GasSegments = 48;
constexpr double NearestRing = 3.6; // from its middle to the star, on the streams' own scale
constexpr std::uint32_t EvenGas = 0xFF808080;

// Z leads to the star. Along a stream pictures keep their shape: the scale is that of a map by Mercator.
VertexBufferHolder MakeGasVertices() {
    std::vector<TexturedVertex> vertices;
    for (int ring = 0; ring <= GasRings; ++ring)
        for (int segment = 0; segment <= GasSegments; ++segment) {
            // Segment 48 stands where segment 0 does but has u = 1 instead of 0. With shared
            // vertices the last strip would run backwards through the whole picture.
            const double along = NearestRing * (2.0 * ring / GasRings - 1),
                         around = 2 * std::numbers::pi * segment / GasSegments;
            // Ring 0 would still be about 0.055 wide at along = -3.6, so both end rings shrink to
            // a point and leave no hole.
            const bool isEnd = ring == 0 || ring == GasRings;
            const double aside = isEnd ? 0 : 1 / std::cosh(along),
                         ahead = isEnd ? std::copysign(1, -along) : -std::tanh(along);
            vertices.push_back(
                {N5mVector{static_cast<float>(aside * std::cos(around)),
                           static_cast<float>(aside * std::sin(around)), static_cast<float>(ahead)},
                 static_cast<float>(around / (2 * std::numbers::pi)),
                 static_cast<float>(along / (2 * std::numbers::pi))});
        }
    return MakeVertexBuffer(vertices);
}

IndexBufferHolder MakeGasIndices() {
    // 31 rings of 49 vertices make 1519, well within 16 bits; a finer grid must stay below 65536.
    constexpr int row = GasSegments + 1;
    std::vector<std::uint16_t> indices;
    for (int ring = 0; ring < GasRings; ++ring)
        for (int segment = 0; segment < GasSegments; ++segment)
            for (const int corner : {0, 1, row, 1, row + 1, row})
                indices.push_back(static_cast<std::uint16_t>(ring * row + segment + corner));
    return MakeIndexBuffer(indices);
}

} // namespace

StarGas::StarGas(const std::string& folder)
    : streams([&] {
        // Without a picture an even grey stands in, so the streams always have a texture to draw
        // with.
        TextureHolder picture(LoadTextureFileAs((folder + "gas.tga").c_str(), ImageARGB32, 0));
        return picture ? std::move(picture) : MakePlainTexture(EvenGas);
    }())
    , core(folder + "flash.tga")
    , shaders(ShaderPair::FromFiles("vsh\\StarGas.vsh", "psh\\StarGas.psh", TexturedLayout))
    , vertices(MakeGasVertices())
    , indices(MakeGasIndices()) {}

void StarGas::Draw(const BodyView& view, const N5mVector& colour, float part, double seconds) const {
    if (!shaders || part <= 0)
        return;
    const double distance = view.camera.Length();
    // The helper axis changes from Y to X when the star is nearly above or below, as a cross
    // product with an almost parallel axis would vanish.
    N5mVector towards, aside, up;
    NormalizeFloatVector(towards, (-view.camera).ToFloat());
    (std::abs(towards.y) < 0.9f ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0}).Cross(aside, towards);
    NormalizeFloatVector(aside, aside);
    towards.Cross(up, aside);
    const auto away = static_cast<float>(distance); // behind what is nearer than the star
    SetVertexMatrix(0, MakeClipMatrix(N5mMatrix{aside * away, up * away, towards * away, {}} * view.toEye,
                                      view.projection));
    // Only the fraction is kept, and it is taken in double: after 110 seconds 0.03 gives 3.3 and
    // so 0.3. A float of the whole way would get coarser the longer the star has burst.
    const auto slide = [&](double speed) { return static_cast<float>(std::fmod(seconds * speed, 1)); };
    const auto light = [&](float red, float green, float blue, float dense) {
        return D3DXVECTOR4{colour.x * red, colour.y * green, colour.z * blue, dense};
    };
    // Seven constants, c4 to c10. The star's colour tints the first three parts of each light,
    // while the fourth stays as written.
    const D3DXVECTOR4 constants[] = {{3, 3, -slide(0.03), part},        {2, 2, -slide(0.017), 0},
                                     light(0.22f, 0.11f, 0.14f, 0.5f),  // away from the star
                                     light(0.45f, 0.24f, 0.12f, 0.45f), // round it
                                     light(0.4f, 0.55f, 0.5f, 0.3f),    // and close to it
                                     light(0.75f, 0.5f, 0.42f, 0.3f),   // the threads
                                     light(0.35f, 0.5f, 0.4f, 0.1f)};
    DevSetVertexShaderConstants(4, &constants[0].x, std::size(constants));
    {
        PicturePass pass(shaders, streams.get(), StateScope::DepthTested, PicturePass::Premul);
        pass.states.Wrap(0);
        pass.states.Filter(0, D3DTEXF_LINEAR, D3DTEXF_POINT);
        DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(TexturedVertex));
        DevSetIndexBuffer(indices.get());
        DevDrawIndexed(D3DPT_TRIANGLELIST, 0, (GasRings + 1) * (GasSegments + 1), 0,
                       2 * GasRings * GasSegments);
        DevSetIndexBuffer(nullptr);
    }
    core.Draw(view, {0.9 * distance, 0, {part, part, part, part}});
}
