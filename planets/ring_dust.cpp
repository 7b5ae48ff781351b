/*
 * Fills the space round the camera with 8000 flat pieces, drawn four times in smaller and smaller
 * cubes. Their places are made once, as parts of a cube's side; Draw only tells the shader where
 * in the cube the camera is, so the vertices stay as they are however far it flies. Without the
 * picture nothing else is loaded, and Draw does nothing.
 */
#include "planets/ring_dust.h"

#include "engine/core/random.h"
#include "engine/render/texture_loading.h"
#include "planets/picture_pass.h"

#include <cmath>

namespace {

constexpr int Count = 8000;
// With a Reach of 500 the cubes' sides are 1000, 400, 160 and 64 kilometres.
constexpr double Scales[] = {1, 0.4, 0.16, 0.064}; // of the cube: smaller pieces are seen nearer by

struct DustVertex {
    N5mVector place; // in the cube, 0 to 1
    float x, y;      // of the corner, kilometres
    float u, v;
};
constexpr D3DVERTEXELEMENT9 DustLayout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                            {0, 12, D3DDECLTYPE_FLOAT4, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                            D3DDECL_END()};

// One of the picture's four pieces each.
std::vector<DustVertex> MakeDust() {
    std::vector<DustVertex> vertices;
    Random random(23);
    const auto part = [&] { return static_cast<float>(random.Next()) / Random::Max; };
    for (int i = 0; i < Count; ++i) {
        N5mVector place;
        place.x = part();
        place.y = part();
        place.z = part();
        // The third power makes most pieces small: sizes go from 0.6 to 3.4, but half of them are
        // below 0.95.
        const float size = 0.6f + 2.8f * std::pow(part(), 3.0f);
        const float left = part() < 0.5f ? 0.0f : 0.5f, top = part() < 0.5f ? 0.0f : 0.5f;
        // Two triangles of three vertices each, without indices. Draw counts on that with its 2 *
        // Count triangles.
        for (const auto& [x, y] : {std::pair{0, 0}, {1, 0}, {0, 1}, {1, 0}, {1, 1}, {0, 1}})
            vertices.push_back({place, (static_cast<float>(x) * 2 - 1) * size,
                                (static_cast<float>(y) * 2 - 1) * size, left + static_cast<float>(x) * 0.5f,
                                top + static_cast<float>(y) * 0.5f});
    }
    return vertices;
}

} // namespace

RingDust::RingDust(const std::string& folder)
    : picture(LoadTextureFileAs((folder + "asteroid_plane.tga").c_str(), ImageARGB32, 0)) {
    if (!picture)
        return;
    shaders = ShaderPair::FromFiles("vsh\\AsteroidPlane.vsh", "psh\\AsteroidPlane.psh", DustLayout);
    vertices = MakeVertexBuffer(MakeDust());
}

void RingDust::Draw(const BodyView& view, const D3DCOLORVALUE& light, float density) const {
    if (!picture || !shaders || density <= 0)
        return;
    N5mMatrix toEye = view.toEye, fromEye;
    // Only the turning is kept, as the camera's place goes to the shader by itself. The inverse
    // then has the camera's right and up in its first rows, along which the pieces are spread to
    // face it.
    toEye.t = {};
    N5mMatrix::Inverse(fromEye, toEye);
    // It begins where the bodies' near plane isn't yet, and lies before all of them.
    constexpr float nearest = 0.2f, farthest = 2000; // kilometres
    N5mMatrix lens = view.projection;
    // These two values give depth 0 at nearest and 1 at farthest. The rest of the lens stays as it
    // is for the bodies, so the dust fits them on the screen.
    lens.z.z = farthest / (farthest - nearest);
    lens.t.z = -nearest * lens.z.z;
    SetVertexMatrix(0, MakeClipMatrix(toEye, lens));
    const float look[4] = {light.r, light.g, light.b, density};
    DevSetPixelShaderConstants(0, look, 1);

    const PicturePass pass(shaders, picture.get(), StateScope::DepthOff, PicturePass::Blend);
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(DustVertex));
    for (const double scale : Scales) {
        const double side = 2 * Reach * scale;
        // Rounding down, not towards 0, keeps this from 0 to 1 on both sides of the origin: -100
        // in a side of 1000 gives 0.9. A whole side further on the part is the same, so the pieces
        // go on without a seam. It is worked out in doubles, before large places lose their fine
        // digits.
        const auto part = [side](double value) {
            return static_cast<float>(value / side - std::floor(value / side));
        };
        // Pieces shrink along with their cube; otherwise the small cubes would be crowded with
        // large ones.
        const N5mVector right = fromEye.x * static_cast<float>(scale),
                        up = fromEye.y * static_cast<float>(scale);
        const float constants[7][4] = {
            {part(view.camera.x), part(view.camera.y), part(view.camera.z),
             static_cast<float>(view.camera.y)},
            {right.x, right.y, right.z, -0.35f},
            {up.x, up.y, up.z, 0.6f},
            {static_cast<float>(side), 0.5f, static_cast<float>(HalfThickness) / 30, 1 / 30.0f},
            {static_cast<float>(5 / side), 2.5f, 1, 0}, // far pieces fade away
            {view.towardsSun.x, view.towardsSun.y, view.towardsSun.z, 0},
            {static_cast<float>(20 / side), -0.6f, 0, 0}}; // near ones would be flat
        // Registers 0 to 3 hold the matrix, so these seven begin at 4.
        DevSetVertexShaderConstants(4, constants[0], 7);
        DevDrawPrimitive(D3DPT_TRIANGLELIST, 0, 2 * Count);
    }
}
