#include "planets/cloud_layer.h"

#include "engine/render/state_scope.h"
#include "engine/render/texture_image.h"
#include "planets/globe.h"
#include "planets/ground_map.h"
#include "planets/land_shader.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

namespace {

constexpr double LayerHeight = 7000; // metres
constexpr double HalfThickness = 500;
constexpr double LowestGlobe = 180, HighestLayer = 300; // kilometres between which both are seen
constexpr int Rings = 28, Segments = 48, Row = Segments + 1;

// What they look like near by is repeated on half the globe.
constexpr double BillowRepeats[] = {97, 450, 3150};

// How much the large and the small ones are seen: from far away those would show nothing but their repeats.
std::array<double, 3> CountBillows(double height) {
    const double far = std::max(height / 1000, 1.0);
    return {0.55 * std::min(250 / far, 1.0), 0.55 * std::min(25 / far, 1.0), 0.22 * std::min(8 / far, 1.0)};
}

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
    , shaders(ShaderPair::FromFiles("vsh\\clouds.vsh", "psh\\clouds.psh", LandVertexLayout))
    , textures{LoadPlanetTexture(folder, "Clouds"), LoadPlanetTexture(folder, "NoiseTex"),
               LoadPlanetTexture(folder, "CloudsTex"), LoadPlanetTexture(folder, "AtmTex0", false)}
    , vertices(MakeVertexBuffer(std::vector<LandVertex>((Rings + 1) * Row)))
    , indices(MakeIndices())
    , cover(ReadPlanetText(folder, "Clouds"))
    , bumps(ReadPlanetText(folder, "NoiseTex"))
    , billows(ReadPlanetText(folder, "CloudsTex")) {}

CloudLayer::Cover::Cover(const std::string& path) {
    TextureImage image;
    if (path.empty() || !image.LoadFile(path.c_str()) || !image.Convert(ImageWork) ||
        image.width != image.height)
        return;
    size = static_cast<int>(image.width);
    for (std::size_t i = 0; i < std::size_t(image.width) * image.height; ++i)
        values.push_back(image.pixels[i * 4 + 3]);
}

double CloudLayer::Cover::At(double u, double v) const {
    if (size == 0)
        return 0.5;
    const double x = (u - std::floor(u)) * size - 0.5, y = (v - std::floor(v)) * size - 0.5;
    const int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
    const auto at = [&](int i, int j) {
        const auto wrap = [&](int place) { return static_cast<std::size_t>((place + size) % size); };
        return values[wrap(j) * static_cast<std::size_t>(size) + wrap(i)] / 255.0;
    };
    return std::lerp(std::lerp(at(column, row), at(column + 1, row), x - column),
                     std::lerp(at(column, row + 1), at(column + 1, row + 1), x - column), y - row);
}

// As the pixel shader finds it.
double CloudLayer::GetDensity(const TVector<double>& up) const {
    const GroundMap::Place place = GroundMap::PlaceOf(up);
    const double narrow = 1 - up.y * up.y;
    const auto repeated = [&](const Cover& picture, double repeats) {
        return narrow * (picture.At(place.u * repeats, place.v * repeats) - 0.5);
    };
    double density = cover.At(place.u, place.v) + 0.42 * repeated(bumps, 32);
    const std::array<double, 3> counts = CountBillows(LayerHeight);
    for (std::size_t i = 0; i < counts.size(); ++i)
        density += 0.5 * counts[i] * repeated(billows, BillowRepeats[i]);
    return std::clamp((density - 0.56) * 7 + 0.5, 0.0, 1.0);
}

void CloudLayer::DrawMist(const BodyView& view, const TVector<double>& up, double away) const {
    if (away >= 1)
        return;
    D3DCOLORVALUE light =
        GetMistLight(view.sun, view.ambient, static_cast<float>(up.DotWith(Widen(view.towardsSun))));
    light.a = static_cast<float>(GetDensity(up) * std::min(2 - 2 * away, 0.97));
    mist.Draw(light);
}

double CloudLayer::GetPart(double height) {
    return std::clamp((HighestLayer - height) / (HighestLayer - LowestGlobe), 0.0, 1.0);
}

void CloudLayer::Draw(const BodyView& view) const {
    const double height = view.camera.Length() * 1000 - radius, part = GetPart(height * 0.001);
    // Whoever flies through it would see its cut.
    const double away = std::min(std::abs(height - LayerHeight) / HalfThickness, 1.0);
    if (!*this || !shaders || part <= 0)
        return;
    TVector<double> up, right, ahead;
    TVector<double>::GetNormalized(up, view.camera);
    DrawMist(view, up, away);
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

    SetLandConstants(view, {origin, radius, 1, 1, 0});
    const std::array<double, 3> counts = CountBillows(height);
    const float look[2][4] = {
        {static_cast<float>(part * away), height > LayerHeight ? 1.0f : 0.0f, 0, 0},
        {static_cast<float>(counts[0]), static_cast<float>(counts[1]), static_cast<float>(counts[2]), 0}};
    DevSetPixelShaderConstants(3, look[0], 2);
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
