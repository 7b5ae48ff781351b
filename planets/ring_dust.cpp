#include "planets/ring_dust.h"

#include "engine/core/random.h"
#include "engine/render/texture_loading.h"
#include "planets/picture_pass.h"

#include <cmath>

namespace {

constexpr int Count = 4000;
constexpr double CubeSide = 2 * RingDust::Reach;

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
        const float size = 0.25f + 1.1f * std::pow(part(), 3.0f);
        const float left = part() < 0.5f ? 0.0f : 0.5f, top = part() < 0.5f ? 0.0f : 0.5f;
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

void RingDust::Draw(const BodyView& view, float density) const {
    if (!picture || !shaders || density <= 0)
        return;
    N5mMatrix toEye = view.toEye, fromEye;
    toEye.t = {};
    N5mMatrix::Inverse(fromEye, toEye);
    // It begins where the bodies' near plane isn't yet, and lies before all of them.
    constexpr float nearest = 0.2f, farthest = 2000; // kilometres
    N5mMatrix lens = view.projection;
    lens.z.z = farthest / (farthest - nearest);
    lens.t.z = -nearest * lens.z.z;
    SetVertexMatrix(0, MakeClipMatrix(toEye, lens));
    const auto part = [](double value) {
        return static_cast<float>(value / CubeSide - std::floor(value / CubeSide));
    };
    const auto height = static_cast<float>(view.camera.y);
    const float constants[5][4] = {
        {part(view.camera.x), part(view.camera.y), part(view.camera.z), height},
        {fromEye.x.x, fromEye.x.y, fromEye.x.z, 0},
        {fromEye.y.x, fromEye.y.y, fromEye.y.z, 0},
        {static_cast<float>(CubeSide), 0.5f, static_cast<float>(HalfThickness) / 30, 1 / 30.0f},
        {static_cast<float>(2.5 / RingDust::Reach), 2.5f, 1, 0}}; // far pieces fade away
    DevSetVertexShaderConstants(4, constants[0], 5);
    const float light[4] = {view.sun.r, view.sun.g, view.sun.b, density};
    DevSetPixelShaderConstants(0, light, 1);

    const PicturePass pass(shaders, picture.get(), StateScope::DepthOff, PicturePass::Blend);
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(DustVertex));
    DevDrawPrimitive(D3DPT_TRIANGLELIST, 0, 2 * Count);
}
