#include "planets/rings.h"

#include "planets/globe.h"
#include "planets/picture_pass.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int Segments = 128, FaceVertices = 2 * (Segments + 1);

struct Vertex {
    N5mVector position; // in radii of the globe
    float across, unused;
};
constexpr D3DVERTEXELEMENT9 Layout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                        {0, 12, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                        D3DDECL_END()};

// The lower face and the upper one.
std::vector<Vertex> MakeVertices(double inner, double outer, double half) {
    std::vector<Vertex> vertices;
    for (const double height : {-half, half})
        for (int i = 0; i <= Segments; ++i) {
            const double angle = 2 * std::numbers::pi * i / Segments;
            const N5mVector way{static_cast<float>(std::cos(angle)), 0, static_cast<float>(std::sin(angle))},
                up{0, static_cast<float>(height), 0};
            vertices.push_back({way * static_cast<float>(inner) + up, 0, 0});
            vertices.push_back({way * static_cast<float>(outer) + up, 1, 0});
        }
    return vertices;
}

} // namespace

PlanetRings::PlanetRings(const std::string& folder, double inner, double outer, double globe)
    : inner(inner / globe)
    , outer(outer / globe)
    , globe(globe)
    , picture(LoadPlanetTexture(folder, "RingsTex0"))
    , shaders(ShaderPair::FromFiles("vsh\\AsteroidRing.vsh", "psh\\AsteroidRing.psh", Layout))
    , vertices(MakeVertexBuffer(MakeVertices(inner / globe, outer / globe, HalfThickness / globe))) {}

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
    const float constants[5][4] = {{sun.x, sun.y, sun.z, 0},
                                   {view.sun.r * light, view.sun.g * light, view.sun.b * light, 1},
                                   {view.ambient.r, view.ambient.g, view.ambient.b, 0},
                                   {scale, -static_cast<float>(inner) * scale, 0, 0},
                                   {eye.x, eye.y, eye.z, 0}};
    DevSetPixelShaderConstants(0, constants[0], 5);
    const PicturePass pass(shaders, picture.get(), StateScope::DepthTested, PicturePass::Blend);
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(Vertex));
    const bool fromAbove = view.camera.y > 0;
    for (const bool upper : {!fromAbove, fromAbove}) // the farther one first
        DevDrawPrimitive(D3DPT_TRIANGLESTRIP, upper ? FaceVertices : 0, 2 * Segments);
}
