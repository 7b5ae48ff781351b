#include "planets/atmosphere.h"

#include "engine/core/spherical.h"
#include "planets/globe.h"
#include "planets/picture_pass.h"
#include "world/location.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Lengths are radii of the ground here.

namespace {

constexpr double Thinning = Atmosphere::Thinning;
constexpr double Top = 1 + 8 * Thinning;
constexpr int Levels = 20, AirSegments = 72;

struct AirVertex {
    float firstRegister; // of its level
    float cosine, sine;  // round the way down
};
constexpr D3DVERTEXELEMENT9 AirLayout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                           D3DDECL_END()};

// What the shader reads of a level.
struct Level {
    float aside, up;       // the way of the look
    float hidden, hazed;   // how much of the sky the air hides, and the haze
    float sunUp, sunAside; // the ground's direction below the place where the air is densest
    float unused2, unused3;
};

VertexBufferHolder MakeAirVertices() {
    std::vector<AirVertex> vertices;
    for (int level = 0; level <= Levels; ++level)
        for (int segment = 0; segment <= AirSegments; ++segment) {
            const double angle = 2 * std::numbers::pi * segment / AirSegments;
            vertices.push_back({static_cast<float>(2 * level), static_cast<float>(std::cos(angle)),
                                static_cast<float>(std::sin(angle))});
        }
    return MakeVertexBuffer(vertices);
}

IndexBufferHolder MakeIndices() {
    constexpr int row = AirSegments + 1;
    std::vector<std::uint16_t> indices;
    for (int level = 0; level < Levels; ++level)
        for (int segment = 0; segment < AirSegments; ++segment)
            for (const int corner : {0, 1, row, 1, row + 1, row})
                indices.push_back(static_cast<std::uint16_t>(level * row + segment + corner));
    return MakeIndexBuffer(indices);
}

// The air along a look that begins at a height and leaves the way down by an angle, as a multiple of all the
// air straight up. It gets thinner by a factor of e in a height.
double GetAir(double height, double angle, double thinning) {
    constexpr int steps = 40;
    const double top = 1 + 8 * thinning;
    const double nearest = height * std::cos(angle), // the place on the look that is nearest to the ground
        lowest = std::max(height * std::sin(angle), 1.0);
    const double reach =
        nearest > 0
            ? 5 * std::sqrt(2 * lowest * thinning)
            : std::sqrt(nearest * nearest + top * top - std::min(height, top) * std::min(height, top)) +
                  nearest;
    const double from = std::max(nearest - reach, 0.0), to = std::max(nearest, 0.0) + reach;
    const double step = (to - from) / steps;
    double sum = 0;
    for (int i = 0; i < steps; ++i) {
        const double along = from + (i + 0.5) * step;
        const double radius =
            std::sqrt(height * height - 2 * height * along * std::cos(angle) + along * along);
        sum += std::exp(-std::max(radius - 1, 0.0) / thinning);
    }
    return sum * step / thinning;
}

Level MakeLevel(double height, double angle, float depth, const HazeView& haze, double metres) {
    Level level{};
    level.aside = static_cast<float>(std::sin(angle));
    level.up = static_cast<float>(-std::cos(angle));
    level.hidden = static_cast<float>(1 - std::exp(-depth * GetAir(height, angle, Thinning)));
    if (haze.density > 0) {
        const double air = GetAir(height, angle, haze.thinning / metres);
        level.hazed = static_cast<float>(1 - std::exp(-air * haze.density * haze.thinning));
    }
    const double along = std::max(height * std::cos(angle), 0.0);
    const double up = height - along * std::cos(angle), aside = along * std::sin(angle);
    const double length = std::hypot(up, aside);
    level.sunUp = static_cast<float>(up / length);
    level.sunAside = static_cast<float>(aside / length);
    return level;
}

} // namespace

N5mVector GetAirColour(const dmPlanet& planet, double height, double top) {
    const auto read = [](const dmPlanet::Color& colour) {
        const N5mVector air{float(colour.red), float(colour.green), float(colour.blue)};
        return air.LengthSquared() > 0 ? air * (1 / 255.0f) : N5mVector{1, 1, 1};
    };
    const N5mVector above = read(planet.Color0), low = read(planet.Color1);
    return above + (low - above) * static_cast<float>(LinearFade(height, top));
}

Atmosphere::Atmosphere(const std::string& folder, double radius)
    : radius(radius)
    , depth(ReadAirDepth(folder))
    , shaders(ShaderPair::FromFiles("vsh\\Atmosphere0.vsh", "psh\\Atmosphere0.psh", AirLayout))
    , vertices(MakeAirVertices())
    , indices(MakeIndices())
    , picture(LoadPlanetTexture(folder, "AtmTex0", false)) {}

void Atmosphere::Draw(const BodyView& view) const {
    const double height = std::max(view.camera.Length() / radius, 1.00001);
    // Without it the sky would be black by day: who has switched it off sees it go on the way up.
    const double seen = view.showsAir ? 1 : std::min(2 * (Top - height) / (Top - 1), 1.0);
    if (!picture || !shaders || seen <= 0)
        return;
    // A little of it lies behind the edge of the ground, which is drawn with corners.
    const double first = std::asin(0.9988 / height);
    // From within it is the whole sky. On the way down its levels spread little by little.
    const double above = std::clamp((height - Top) / (Top - 1), 0.0, 1.0);
    const double last = std::lerp(std::numbers::pi, std::asin(std::min(Top / height, 1.0)), above);
    Level levels[Levels + 1];
    for (int i = 0; i <= Levels; ++i) {
        const double part = static_cast<double>(i) / Levels;
        // Most of the air, and of its change, is near the ground.
        levels[i] = MakeLevel(height, first + (last - first) * std::pow(part, std::lerp(3, 1.4, above)),
                              depth, view.haze, radius * 1000);
        levels[i].hidden *= static_cast<float>(seen);
    }
    if (height > Top)
        levels[Levels].hidden = 0;

    // Axes with Y away from the ground.
    N5mVector up, aside, ahead;
    NormalizeFloatVector(up, view.camera.ToFloat());
    up.Cross(aside, std::abs(up.y) < 0.9f ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0});
    NormalizeFloatVector(aside, aside);
    aside.Cross(ahead, up);
    // It stands as far away as the globe's centre: behind the ground, before what is farther.
    const float distance = static_cast<float>(view.camera.Length());
    const N5mMatrix axes{aside * distance, up * distance, ahead * distance, {}};
    N5mMatrix projection = view.projection;
    // From the ground depths are too coarse to tell it from a moon: by day one would be a black hole in the
    // sky.
    if (height < Top)
        projection.z.z *= 0.99999f;
    SetVertexMatrix(0, MakeClipMatrix(axes * view.toEye, projection));
    const float sun[4] = {view.towardsSun.DotWith(aside), view.towardsSun.DotWith(up),
                          view.towardsSun.DotWith(ahead), 0.5f};
    DevSetVertexShaderConstants(4, sun, 1);
    const N5mVector &haze = view.haze.away, more = view.haze.sunward - haze;
    const float hazed[2][4] = {{haze.x, haze.y, haze.z, view.haze.fall}, {more.x, more.y, more.z, 0}};
    DevSetVertexShaderConstants(5, hazed[0], 2);
    DevSetVertexShaderConstants(10, &levels[0].aside, 2 * (Levels + 1));
    const float light[4] = {view.sun.r * view.air.x, view.sun.g * view.air.y, view.sun.b * view.air.z, 1};
    DevSetPixelShaderConstants(0, light, 1);

    const PicturePass pass(shaders, picture.get(), StateScope::DepthTested, PicturePass::Premul);
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(AirVertex));
    DevSetIndexBuffer(indices.get());
    DevDrawIndexed(D3DPT_TRIANGLELIST, 0, (Levels + 1) * (AirSegments + 1), 0, Levels * AirSegments * 2);
    DevSetIndexBuffer(nullptr);
}
