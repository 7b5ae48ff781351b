#include "planets/cloud_layer.h"

#include "engine/render/state_scope.h"
#include "planets/globe.h"
#include "planets/ground_map.h"
#include "planets/land_shader.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

namespace {

constexpr double LayerHeight = 7000;                  // metres
constexpr double LowestGlobe = 62, HighestLayer = 78; // kilometres between which both are seen
constexpr int Rings = 28, Segments = 48, Row = Segments + 1;

IndexBufferHolder MakeIndices() {
    std::vector<std::uint16_t> indices;
    for (int ring = 0; ring < Rings; ++ring)
        for (int segment = 0; segment < Segments; ++segment)
            for (const int corner : {0, 1, Row, 1, Row + 1, Row})
                indices.push_back(static_cast<std::uint16_t>(ring * Row + segment + corner));
    return MakeIndexBuffer(indices);
}

} // namespace

CloudLayer::CloudLayer(const std::string& folder, double radius)
    : radius(radius * 1000)
    , shaders(ShaderPair::FromFiles("vsh\\land.vsh", "psh\\clouds.psh", LandVertexLayout))
    , textures{LoadPlanetTexture(folder, "Clouds"), LoadPlanetTexture(folder, "NoiseTex"),
               LoadPlanetTexture(folder, "NoiseTex"), LoadPlanetTexture(folder, "AtmTex0", false)}
    , vertices(MakeVertexBuffer(std::vector<LandVertex>((Rings + 1) * Row)))
    , indices(MakeIndices()) {}

double CloudLayer::GetPart(double height) {
    return std::clamp((HighestLayer - height) / (HighestLayer - LowestGlobe), 0.0, 1.0);
}

void CloudLayer::Draw(const BodyView& view) const {
    const double height = view.camera.Length() * 1000 - radius, part = GetPart(height * 0.001);
    // Whoever flies through it would see its cut.
    const double away = std::min(std::abs(height - LayerHeight) / 500, 1.0);
    if (!*this || !shaders || part * away <= 0)
        return;
    TVector<double> up, right, ahead;
    TVector<double>::GetNormalized(up, view.camera);
    (std::abs(up.y) < 0.99 ? TVector<double>{0, 1, 0} : TVector<double>{1, 0, 0}).Cross(right, up);
    right.Normalize();
    up.Cross(ahead, right);
    const TVector<double> origin = up * radius;
    const double layer = radius + LayerHeight;
    const double farthest = std::acos(std::min(radius / layer, 1.0)) +
                            std::acos(std::min(radius / (radius + std::max(height, 1.0)), 1.0));
    const double anchor = GroundMap::PlaceOf(up).u;

    std::vector<LandVertex> corners;
    corners.reserve((Rings + 1) * Row);
    for (int ring = 0; ring <= Rings; ++ring)
        for (int segment = 0; segment <= Segments; ++segment) {
            const double angle = farthest * std::pow(static_cast<double>(ring) / Rings, 2.2),
                         turn = 2 * std::numbers::pi * segment / Segments;
            const TVector<double> way =
                up * std::cos(angle) + (right * std::cos(turn) + ahead * std::sin(turn)) * std::sin(angle);
            const GroundMap::Place on = GroundMap::PlaceOf(way);
            const float u = static_cast<float>(on.u - std::round(on.u - anchor)),
                        v = static_cast<float>(on.v);
            corners.push_back({(way * layer - origin).ToFloat(), way.ToFloat(), u, v, u, v,
                               static_cast<float>(LayerHeight)});
        }
    void* data = nullptr;
    DevLockBuffer(vertices.get(), data);
    std::memcpy(data, corners.data(), corners.size() * sizeof(LandVertex));
    DevUnlockBuffer(vertices.get());

    constexpr float repeats = 32, fineRepeats = 450;
    SetLandConstants(view, {origin, radius, repeats, 1 / fineRepeats, 0});
    const bool above = height > LayerHeight;
    const float look[4] = {static_cast<float>(part * away), above ? 1.0f : 0.72f, 0, 0};
    DevSetPixelShaderConstants(3, look, 1);
    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
    states.Render(D3DRS_FOGENABLE, 0);
    for (DWORD stage = 0; stage < textures.size(); ++stage) {
        if (stage == 3)
            states.Clamp(stage);
        else
            states.Wrap(stage);
        states.Filter(stage, D3DTEXF_LINEAR, stage == 3 ? D3DTEXF_NONE : D3DTEXF_POINT);
        DevSetTexture(textures[stage].get(), stage);
    }
    shaders.Bind();
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(LandVertex));
    DevSetIndexBuffer(indices.get());
    DevDrawIndexed(D3DPT_TRIANGLELIST, 0, (Rings + 1) * Row, 0, Rings * Segments * 2);
    DevSetIndexBuffer(nullptr);
    ShaderPair::Unbind();
    for (DWORD stage = 0; stage < textures.size(); ++stage)
        DevSetTexture(nullptr, stage);
}
