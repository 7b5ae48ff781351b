/*
 * Describes the ground's vertices to Direct3D and hands its shaders their constants.
 * SetLandConstants begins with SetLandMatrix, which sets a matrix centred on the camera and
 * returns the camera's place from the origin, the first constant after that matrix. Places far
 * from the planet's centre are subtracted in double and only then rounded to float, as a float
 * can't hold small lengths beside a planet's radius.
 */
#include "planets/land_shader.h"

#include "engine/render/device.h"
#include "engine/render/shader_pair.h"
#include "planets/atmosphere.h"

#include <algorithm>
#include <cmath>

// Offsets follow the order of LandVertex: u, v, x and y begin at 24, reliefU, reliefV, rough and
// green at 44, winter, unslanted and leaning at 60. A new field needs an entry here and a new size
// below.
const D3DVERTEXELEMENT9 LandVertexLayout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                              {0, 12, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_NORMAL, 0},
                                              {0, 24, D3DDECLTYPE_FLOAT4, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                              {0, 40, D3DDECLTYPE_FLOAT1, 0, D3DDECLUSAGE_TEXCOORD, 1},
                                              {0, 44, D3DDECLTYPE_FLOAT4, 0, D3DDECLUSAGE_TEXCOORD, 2},
                                              {0, 60, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_TEXCOORD, 3},
                                              {0, 72, D3DDECLTYPE_D3DCOLOR, 0, D3DDECLUSAGE_COLOR, 0},
                                              D3DDECL_END()};
static_assert(sizeof(LandVertex) == 76);

float GetIceLight(float sunHeight) {
    constexpr float least = 0.42f;
    // day rises from 0 at a sun height of -0.12 to 1 at 0.08. The result then stays 1 until light
    // passes 0.42, at a height of about 0.29, and falls to 0.42 / 1.31, about 0.32, at a height of
    // 1. Without the max it would exceed 1 under a low sun.
    const float day = std::clamp((sunHeight + 0.12f) * 5, 0.0f, 1.0f), light = 1.25f * sunHeight + 0.06f;
    return std::lerp(least, least / std::max(light, least), day);
}

N5mMatrix PlaceLand(const BodyView& view, const TVector<double>& origin) {
    TVector<double> away;
    (origin * 0.001 - view.camera).TransformPoint(away, view.toEye);
    return {view.toEye.x * 0.001f, view.toEye.y * 0.001f, view.toEye.z * 0.001f, away.ToFloat()};
}

N5mVector SetLandMatrix(const BodyView& view, const TVector<double>& origin) {
    const TVector<double> camera = view.camera * 1000;
    SetVertexMatrix(0, MakeClipMatrix(PlaceLand(view, camera), view.projection));
    return (camera - origin).ToFloat();
}

void SetLandConstants(const BodyView& view, const LandShading& shading) {
    const N5mVector eye = SetLandMatrix(view, shading.origin);

    // exp(x) equals 2 to the power of x * log2e, so rates that hold this factor are meant for
    // powers of two.
    constexpr double log2e = 1.4426950409;
    const double height = std::max(view.camera.Length() * 1000 - shading.radius, 0.0);
    const double thinning = shading.radius * Atmosphere::Thinning;
    const auto f = [](double value) { return static_cast<float>(value); };
    const N5mVector& sun = view.towardsSun;
    N5mVector up;
    NormalizeFloatVector(up, shading.origin.ToFloat());
    const float constants[5][4] = {
        {eye.x, eye.y, eye.z, f(std::exp(-height / thinning))},
        {sun.x, sun.y, sun.z, up.DotWith(sun)},
        {f(-log2e / thinning), f(-shading.airDepth * log2e / thinning / 6), f(1 / shading.radius), 0.5f},
        {0, 1 / shading.tileLength, shading.lowered, shading.slopes},
        {up.x, up.y, up.z, shading.level}};
    DevSetVertexShaderConstants(4, constants[0], 5);
    const HazeView& haze = view.haze;
    // Away plus the whole of this is sunward.
    const N5mVector more = haze.sunward - haze.away;
    const float hazed[3][4] = {{f(-log2e * log2e * haze.density), f(log2e / haze.thinning),
                                f(height * log2e / haze.thinning), haze.nearest},
                               {haze.away.x, haze.away.y, haze.away.z, f(-shading.airDepth * log2e)},
                               {more.x, more.y, more.z, shading.globeAir}};
    DevSetVertexShaderConstants(9, hazed[0], 3);
    // The sun's height at the camera, while up.DotWith(sun) above is that at the origin. Without
    // any fall the pair is 0 and 1.
    const float sunHeight = view.towardsSun.DotWith((view.camera * (1 / view.camera.Length())).ToFloat()),
                darker[4] = {2 * haze.fall, 1 - haze.fall * (1 + sunHeight)};
    DevSetVertexShaderConstants(19, darker, 1);
    const float light[3][4] = {{sun.x, sun.y, sun.z, 0},
                               {view.sun.r, view.sun.g, view.sun.b, 1},
                               {view.ambient.r, view.ambient.g, view.ambient.b, 0}};
    DevSetPixelShaderConstants(0, light[0], 3);
}
