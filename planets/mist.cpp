/*
 * Lays one colour over the whole picture as a strip of two triangles, blended by its alpha, and
 * can thin it into wisps with a small volume texture. The constructor tries to build that texture
 * from a picture; if it can't, the volume stays empty, the pixel shader is one of plain colour,
 * and Draw leaves out the wisps' constants and sampler states to match. GetMistLight stands apart
 * and mixes a colour from sun and ambient light.
 */
#include "planets/mist.h"

#include "effects/smoke_veil.h"
#include "engine/render/device.h"
#include "engine/render/height_map.h"
#include "engine/render/state_scope.h"
#include "platform/files.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr D3DVERTEXELEMENT9 MistLayout[] = {{0, 0, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_POSITION, 0},
                                            D3DDECL_END()};
struct Corner {
    float x, y;
};

constexpr int WispSize = 16, Slices = 8; // of the wisps

// A part of the picture and its mirror images, so that it goes on at its edges. It slides along from slice to
// slice.
graphics::Held<IDirect3DVolumeTexture9> MakeVolume(const std::string& path) {
    HeightMap map;
    IDirect3DVolumeTexture9* made = nullptr;
    // Rows are sampled without wrapping, so the picture must have at least WispSize of them;
    // columns are wrapped by the width below.
    if (path.empty() || !FileExists(path) || !map.Load(path.c_str(), 2) || map.height < WispSize ||
        FAILED(DevGetDevice()->CreateVolumeTexture(WispSize, WispSize, Slices, 1, 0, D3DFMT_A8R8G8B8,
                                                   D3DPOOL_MANAGED, &made, nullptr)))
        return {};
    auto volume = graphics::Held<IDirect3DVolumeTexture9>::Adopt(made);
    D3DLOCKED_BOX box;
    if (FAILED(volume->LockBox(0, &box, nullptr, 0)))
        return {};
    for (int slice = 0; slice < Slices; ++slice)
        for (int row = 0; row < WispSize; ++row)
            for (int column = 0; column < WispSize; ++column) {
                // The window moves by a sixteenth of the width for each slice: in a picture 256
                // wide it begins at 0, 16 and so on up to 112.
                const int begin = static_cast<int>(map.width) * slice / 16, mirrored = WispSize - 1;
                float sum = 0;
                // Averaging a texel with its mirror images makes opposite edges equal, so the
                // wrapped texture has no seam across or upwards. Row 3, column 5 takes rows 3 and
                // 12 at begin + 5 and begin + 10.
                for (const int y : {row, mirrored - row})
                    for (const int x : {begin + column, begin + mirrored - column})
                        sum += map.Sample(static_cast<std::uint32_t>(y),
                                          static_cast<std::uint32_t>(x) % map.width);
                const auto alpha = static_cast<DWORD>(sum / 4 * 255);
                // Both pitches count bytes and may be larger than the texels need, hence the char
                // pointer.
                auto* const texels = reinterpret_cast<D3DCOLOR*>(static_cast<char*>(box.pBits) +
                                                                 slice * box.SlicePitch + row * box.RowPitch);
                texels[column] = alpha << 24 | 0xFFFFFF;
            }
    volume->UnlockBox(0);
    return volume;
}

} // namespace

// The volume is declared before the shaders, so it is already made when it chooses between them.
// Corners are in clip space, and c0.x = 0.5 turns -1 to 1 into texture coordinates from 0 to 1.
Mist::Mist(const std::string& wisps)
    : volume(MakeVolume(wisps))
    , shaders("vs_1_1\n"
              "dcl_position v0\n"
              "mov oPos, v0\n"
              "mad oT0.xy, v0, c0.x, c0.x\n"
              "mov oT0.zw, c0.y\n",
              volume ? "ps_2_0\n"
                       "texld r0, t0, s0\n"
                       "mad r0.w, r0.w, c1.x, c1.y\n"
                       "mul r0.w, r0.w, c0.w\n"
                       "mov r0.xyz, c0\n"
                       "mov oC0, r0\n"
                     : "ps_1_1\n"
                       "mov r0, c0\n",
              MistLayout)
    , vertices(MakeVertexBuffer(std::vector<Corner>{{-1, 1}, {-1, -1}, {1, 1}, {1, -1}})) {}

void Mist::Draw(const D3DCOLORVALUE& colour, double way) const {
    if (!shaders || colour.a <= 0)
        return;
    SmokeVeil::AddMist(colour.a);
    StateScope states;
    states.SetDepth(StateScope::DepthOff);
    states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    states.Plain();
    shaders.Bind();
    DevSetPixelShaderConstants(0, &colour.r, 1);
    if (volume) {
        // The shader computes alpha * 0.5 + 0.75, then multiplies by the colour's alpha: at 0.6
        // the mist varies from 0.45 to 0.75.
        constexpr float thinnest[4] = {0.5f, 0.75f, 0, 0};
        DevSetPixelShaderConstants(1, thinnest, 1);
        // Only the fraction counts, as the volume wraps in depth: 3.25 and -0.75 both give 0.25.
        // It is taken as a double, so that a long way doesn't lose its fine steps.
        const float at[4] = {0.5f, static_cast<float>(way - std::floor(way)), 0, 0};
        DevSetVertexShaderConstants(0, at, 1);
        states.Wrap(0);
        states.Sampler(0, D3DSAMP_ADDRESSW, D3DTADDRESS_WRAP);
        states.Filter(0, D3DTEXF_LINEAR, D3DTEXF_NONE);
        DevSetTexture(volume.Get(), 0);
    }
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(Corner));
    DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
    ShaderPair::Unbind();
    DevSetTexture(nullptr, 0);
}

D3DCOLORVALUE GetMistLight(const D3DCOLORVALUE& sun, const D3DCOLORVALUE& ambient, float sunHeight,
                           float sunlit) {
    // Day begins at a sine of about -0.09 and is full at 0.075; the sun loses its dusk colour by a
    // third.
    const float day = std::clamp(sunHeight * 6 + 0.55f, 0.0f, 1.0f),
                high = std::clamp(sunHeight * 3, 0.0f, 1.0f);
    // A low sun keeps all its red but only 0.42 of its blue. The ambient part doesn't depend on
    // day, so some light is left at night.
    const auto mix = [&](float sunlight, float dusk, float sky, float night) {
        return day * (sunlit * sunlight * std::lerp(dusk, 1.0f, high) + sky) + (0.4f + 1.1f * sunlit) * night;
    };
    return {mix(sun.r, 1, 0.15f, ambient.r), mix(sun.g, 0.54f, 0.19f, ambient.g),
            mix(sun.b, 0.42f, 0.28f, ambient.b), 1};
}
