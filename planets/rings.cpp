#include "planets/rings.h"

#include "planets/globe.h"
#include "planets/picture_pass.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int RingSegments = 128, FaceVertices = 2 * (RingSegments + 1);

struct RingVertex {
    N5mVector position;   // in radii of the globe
    float across, around; // 0 to 1
};
constexpr D3DVERTEXELEMENT9 RingLayout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                            {0, 12, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                            D3DDECL_END()};

// The lower face and the upper one.
std::vector<RingVertex> MakeVertices(double inner, double outer, double half) {
    std::vector<RingVertex> vertices;
    for (const double height : {-half, half})
        for (int i = 0; i <= RingSegments; ++i) {
            const double angle = 2 * std::numbers::pi * i / RingSegments;
            const N5mVector way{static_cast<float>(std::cos(angle)), 0, static_cast<float>(std::sin(angle))},
                up{0, static_cast<float>(height), 0};
            const float around = static_cast<float>(i) / RingSegments;
            vertices.push_back({way * static_cast<float>(inner) + up, 0, around});
            vertices.push_back({way * static_cast<float>(outer) + up, 1, around});
        }
    return vertices;
}

} // namespace

PlanetRings::PlanetRings(const std::string& folder, double inner, double outer, double globe)
    : inner(inner / globe)
    , outer(outer / globe)
    , globe(globe)
    , picture(LoadPlanetTexture(folder, "RingsTex0"))
    , grooves(LoadPlanetTexture(folder, "RingsTex1"))
    , clumps(LoadPlanetTexture(folder, "RingsTex2"))
    , shaders(ShaderPair::FromFiles("vsh\\AsteroidRing.vsh", "psh\\AsteroidRing.psh", RingLayout))
    , vertices(MakeVertexBuffer(MakeVertices(inner / globe, outer / globe, HalfThickness / globe))) {}

PlanetRings::Reach PlanetRings::GetReach(const TVector<double>& camera) const {
    constexpr double dissolvesFrom = 140, inside = 3500; // kilometres
    const double fromAxis = std::hypot(camera.x, camera.z);
    const double away = std::hypot(std::max({inner * globe - fromAxis, fromAxis - outer * globe, 0.0}),
                                   std::max(std::abs(camera.y) - HalfThickness, 0.0));
    const double nearness = std::max(1 - away / dissolvesFrom, 0.0);
    const double all = std::lerp(away, inside, nearness * nearness);
    return {0.4 * all, all};
}

void PlanetRings::Draw(const BodyView& view) const {
    if (!picture || !shaders)
        return;
    SetVertexMatrix(0, MakeClipMatrix(view.Place(globe), view.projection));
    const float scale = static_cast<float>(1 / (outer - inner));
    const N5mVector& sun = view.towardsSun;
    // Light that comes through from behind is weaker. Between the faces both are seen.
    const double side = std::clamp(view.camera.y / HalfThickness, -1.0, 1.0) * (sun.y >= 0 ? 1 : -1);
    const float light = static_cast<float>(std::lerp(0.45, 1.0, (side + 1) / 2));
    const N5mVector eye = (view.camera * (1 / globe)).ToFloat();
    // Half of its inner radius' quarter away all of the fine pictures is there.
    const double part = std::clamp(2 - std::abs(view.camera.y) / (globe * inner * 0.125), 0.0, 1.0);
    const Reach reach = GetReach(view.camera);
    const double fading = reach.all - reach.none;
    const auto seen = [&](const TextureHolder& fine) { return fine ? static_cast<float>(part) : 0; };
    const float constants[7][4] = {{sun.x, sun.y, sun.z, 0},
                                   {view.sun.r * light, view.sun.g * light, view.sun.b * light, 1},
                                   {view.ambient.r, view.ambient.g, view.ambient.b, 0},
                                   {scale, -static_cast<float>(inner) * scale,
                                    static_cast<float>(globe / fading),
                                    static_cast<float>(-reach.none / fading)},
                                   {eye.x, eye.y, eye.z, 0},
                                   {40, 10, seen(grooves), 0},
                                   {400, 100, seen(clumps), 0}};
    DevSetPixelShaderConstants(0, constants[0], 7);
    PicturePass pass(shaders, picture.get(), StateScope::DepthTested, PicturePass::Blend);
    for (const DWORD stage : {1, 2}) {
        pass.states.Wrap(stage);
        pass.states.Filter(stage, D3DTEXF_LINEAR, D3DTEXF_LINEAR);
        DevSetTexture((stage == 1 ? grooves : clumps).get(), stage);
    }
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(RingVertex));
    const bool fromAbove = view.camera.y > 0;
    for (const bool upper : {!fromAbove, fromAbove}) // the farther one first
        DevDrawPrimitive(D3DPT_TRIANGLESTRIP, upper ? FaceVertices : 0, 2 * RingSegments);
    for (const DWORD stage : {1, 2})
        DevSetTexture(nullptr, stage);
}
