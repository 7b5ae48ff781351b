#include "planets/land_shader.h"

#include "engine/render/device.h"
#include "engine/render/shader_pair.h"
#include "planets/atmosphere.h"

#include <algorithm>
#include <cmath>

const D3DVERTEXELEMENT9 LandVertexLayout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                              {0, 12, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_NORMAL, 0},
                                              {0, 24, D3DDECLTYPE_FLOAT4, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                              {0, 40, D3DDECLTYPE_FLOAT1, 0, D3DDECLUSAGE_TEXCOORD, 1},
                                              D3DDECL_END()};
static_assert(sizeof(LandVertex) == 44);

void SetLandConstants(const BodyView& view, const LandShading& shading) {
    // Metres from the origin, into kilometres before the eye.
    const TVector<double> camera = view.camera * 1000 - shading.origin;
    TVector<double> away;
    (camera * -0.001).TransformPoint(away, view.toEye);
    const N5mMatrix place{view.toEye.x * 0.001f, view.toEye.y * 0.001f, view.toEye.z * 0.001f,
                          away.ToFloat()};
    SetVertexMatrix(0, MakeClipMatrix(place, view.projection));

    constexpr double log2e = 1.4426950409;
    const double height = std::max(view.camera.Length() * 1000 - shading.radius, 0.0);
    const double thinning = shading.radius * Atmosphere::Thinning;
    const auto f = [](double value) { return static_cast<float>(value); };
    const N5mVector eye = camera.ToFloat(), &sun = view.towardsSun;
    N5mVector up;
    NormalizeFloatVector(up, shading.origin.ToFloat());
    const float constants[5][4] = {
        {eye.x, eye.y, eye.z, f(std::exp(-height / thinning))},
        {sun.x, sun.y, sun.z, up.DotWith(sun)},
        {f(-log2e / thinning), f(-shading.airDepth * log2e / thinning / 6), f(1 / shading.radius), 0.5f},
        {shading.repeats, 1 / shading.tileLength, 0, shading.slopes},
        {up.x, up.y, up.z, 0}};
    DevSetVertexShaderConstants(4, constants[0], 5);
    const float light[3][4] = {{sun.x, sun.y, sun.z, 0},
                               {view.sun.r, view.sun.g, view.sun.b, 1},
                               {view.ambient.r, view.ambient.g, view.ambient.b, 0}};
    DevSetPixelShaderConstants(0, light[0], 3);
}
