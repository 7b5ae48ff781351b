/*
 * Draws a planet's ring as one flat band, repeated at up to three heights so that it has some
 * thickness from near by. The band is built once, in radii of the globe, while cameras and
 * thickness are in kilometres, so Draw divides by globe where the two meet. It sets what all
 * sheets share first, and then changes only height and strength for each. GetDistance also serves
 * Draw, which thins the sheets as the camera comes close.
 */
#include "planets/rings.h"

#include "planets/globe.h"
#include "planets/picture_pass.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int RingSegments = 128;

struct RingVertex {
    N5mVector position;   // in radii of the globe
    float across, around; // 0 to 1
};
constexpr D3DVERTEXELEMENT9 RingLayout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                            {0, 12, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                            D3DDECL_END()};

std::vector<RingVertex> MakeVertices(double inner, double outer) {
    std::vector<RingVertex> vertices;
    // One pair more than there are segments: the last lies on the first, but has around = 1
    // instead of 0, or the picture would run backwards through the last segment. The 258 vertices
    // give a strip of 256 triangles.
    for (int i = 0; i <= RingSegments; ++i) {
        const double angle = 2 * std::numbers::pi * i / RingSegments;
        const N5mVector way{static_cast<float>(std::cos(angle)), 0, static_cast<float>(std::sin(angle))};
        const float around = static_cast<float>(i) / RingSegments;
        vertices.push_back({way * static_cast<float>(inner), 0, around});
        vertices.push_back({way * static_cast<float>(outer), 1, around});
    }
    return vertices;
}

// Starts and ends without a jolt: 0.25 gives 0.16, 0.5 stays 0.5. The part has to be from 0 to 1.
double Ease(double part) { return part * part * (3 - 2 * part); }

} // namespace

// In this list inner and outer mean the parameters, in kilometres, even after the members of the
// same names are set in radii. That is why the vertices divide by globe again.
PlanetRings::PlanetRings(const std::string& folder, double inner, double outer, double globe)
    : inner(inner / globe)
    , outer(outer / globe)
    , globe(globe)
    , picture(LoadPlanetTexture(folder, "RingsTex0"))
    , grooves(LoadPlanetTexture(folder, "RingsTex1"))
    , clumps(LoadPlanetTexture(folder, "RingsTex2"))
    , shaders(ShaderPair::FromFiles("vsh\\AsteroidRing.vsh", "psh\\AsteroidRing.psh", RingLayout))
    , vertices(MakeVertexBuffer(MakeVertices(inner / globe, outer / globe))) {}

// To the nearest point of a flat ring with a hole, 0 within it. Between its edges only height
// counts: 212.5 kilometres up it is 100 away.
double PlanetRings::GetDistance(const TVector<double>& camera) const {
    const double fromAxis = std::hypot(camera.x, camera.z);
    return std::hypot(std::max({inner * globe - fromAxis, fromAxis - outer * globe, 0.0}),
                      std::max(std::abs(camera.y) - HalfThickness, 0.0));
}

// From near by one looks into the dust: the face ahead stays so far away until the camera is in the ring's
// middle, where half of the dust lies on either side.
std::array<PlanetRings::Sheet, 3> PlanetRings::GetSheets(double height) const {
    // The far face comes first, so nearer ones blend over it. From outside, deep is 0: both faces
    // are whole and the third sheet is nothing. In the middle it is 1: the sheet ahead has gone
    // and the face behind the camera is whole. Halfway in, at 56.25, those two have a half each.
    // So no sheet appears or goes at once.
    const double above = std::abs(height), side = height < 0 ? -1 : 1;
    const double deep = 1 - Ease(std::min(above / HalfThickness, 1.0));
    return {{{-HalfThickness * side, 1},
             {std::min(above - Nearest, HalfThickness) * side, 1 - deep},
             {HalfThickness * side, deep}}};
}

// As the pixel shader finds it.
D3DCOLORVALUE PlanetRings::GetLight(const BodyView& view) const {
    // How far the camera is towards the sun, and the square of its distance from the line through
    // globe and sun, in radii.
    const double along = view.camera.DotWith(Widen(view.towardsSun)) / globe,
                 past = view.camera.LengthSquared() / (globe * globe) - along * along;
    // On the sun's side there is no shadow. Behind the globe it is full up to 0.9 radii from that
    // line and ends at 1.13, which makes a soft edge. A quarter of the sunlight is left in it.
    const double sunlit = along > 0 ? 1 : std::clamp(2.2 * past - 1.8, 0.0, 1.0);
    const auto lit = static_cast<float>(std::lerp(0.25, 1.0, sunlit));
    return {view.sun.r * lit + view.ambient.r, view.sun.g * lit + view.ambient.g,
            view.sun.b * lit + view.ambient.b, 1};
}

void PlanetRings::Draw(const BodyView& view) const {
    if (!picture || !shaders)
        return;
    SetVertexMatrix(0, MakeClipMatrix(view.Place(globe), view.projection));
    // A distance from the axis times this, less inner times this, is 0 at the inner edge and 1 at
    // the outer.
    const float scale = static_cast<float>(1 / (outer - inner));
    const N5mVector& sun = view.towardsSun;
    // Light that comes through from behind is weaker. Between the faces both are seen.
    const double side = std::clamp(view.camera.y / HalfThickness, -1.0, 1.0) * (sun.y >= 0 ? 1 : -1);
    // From the sunlit side it is 1, from the other 0.45, and 0.725 in the ring's middle, so it
    // doesn't jump when the camera flies through.
    const float light = static_cast<float>(std::lerp(0.45, 1.0, (side + 1) / 2));
    const N5mVector eye = (view.camera * (1 / globe)).ToFloat();
    // Half of its inner radius' quarter away all of the fine pictures is there.
    const double part = std::clamp(2 - std::abs(view.camera.y) / (globe * inner * 0.125), 0.0, 1.0);
    // Near by it is no sheet but single pieces, with some dust between them.
    constexpr double dissolvesFrom = 140, allFrom = 3500, dust = 0.35; // kilometres; what is left
    // From 140 kilometres on it is 1, at 70 it is 0.675, and within the ring 0.35. The third value
    // of the fourth constant makes up the rest over allFrom: both add up to 1 at 3500 kilometres.
    const double seenNearBy =
        std::lerp(1, dust, Ease(std::max(1 - GetDistance(view.camera) / dissolvesFrom, 0.0)));
    // A fine picture that is missing counts as 0, so the ring is drawn without it. Only the main
    // picture is needed.
    const auto seen = [&](const TextureHolder& fine) { return fine ? static_cast<float>(part) : 0; };
    float constants[7][4] = {{sun.x, sun.y, sun.z, 0},
                             {view.sun.r * light, view.sun.g * light, view.sun.b * light, 1},
                             {view.ambient.r, view.ambient.g, view.ambient.b, 0},
                             {scale, -static_cast<float>(inner) * scale,
                              static_cast<float>((1 - seenNearBy) * globe / allFrom),
                              static_cast<float>(seenNearBy)},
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
    for (const Sheet& sheet : GetSheets(view.camera.y)) {
        // One of the three is nothing both outside the ring and in its very middle.
        if (sheet.part <= 0)
            continue;
        const float place[4] = {0, static_cast<float>(sheet.height / globe), 0, 0};
        DevSetVertexShaderConstants(4, place, 1);
        // The eye's fourth value is the sheet's strength, so this one register is sent again for
        // each sheet and the others stay.
        constants[4][3] = static_cast<float>(sheet.part);
        DevSetPixelShaderConstants(4, constants[4], 1);
        DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2 * RingSegments);
    }
    // Taken off again, so that what is drawn next doesn't find them there.
    for (const DWORD stage : {1, 2})
        DevSetTexture(nullptr, stage);
}
