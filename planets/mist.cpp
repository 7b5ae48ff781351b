#include "planets/mist.h"

#include "engine/render/device.h"
#include "engine/render/state_scope.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr D3DVERTEXELEMENT9 Layout[] = {{0, 0, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_POSITION, 0},
                                        D3DDECL_END()};
struct Corner {
    float x, y;
};

} // namespace

Mist::Mist()
    : shaders("vs_1_1\n"
              "dcl_position v0\n"
              "mov oPos, v0\n",
              "ps_1_1\n"
              "mov r0, c0\n",
              Layout)
    , vertices(MakeVertexBuffer(std::vector<Corner>{{-1, 1}, {-1, -1}, {1, 1}, {1, -1}})) {}

void Mist::Draw(const D3DCOLORVALUE& colour) const {
    if (!shaders || colour.a <= 0)
        return;
    StateScope states;
    states.SetDepth(StateScope::DepthOff);
    states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
    states.Render(D3DRS_FOGENABLE, 0);
    shaders.Bind();
    DevSetPixelShaderConstants(0, &colour.r, 1);
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(Corner));
    DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
    ShaderPair::Unbind();
}

D3DCOLORVALUE GetMistLight(const D3DCOLORVALUE& sun, const D3DCOLORVALUE& ambient, float sunHeight) {
    const float day = std::clamp(sunHeight * 6 + 0.55f, 0.0f, 1.0f),
                high = std::clamp(sunHeight * 3, 0.0f, 1.0f);
    const auto mix = [&](float sunlight, float dusk, float sky, float night) {
        return day * (0.55f * sunlight * std::lerp(dusk, 1.0f, high) + sky) + night;
    };
    return {mix(sun.r, 1, 0.15f, ambient.r), mix(sun.g, 0.52f, 0.19f, ambient.g),
            mix(sun.b, 0.30f, 0.25f, ambient.b), 1};
}
