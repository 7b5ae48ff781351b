#include "planets/haze.h"

#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "planets/globe.h"

#include <algorithm>
#include <cmath>

namespace {

// From space nobody sees it. A flat look goes through so much of it that it would stay on the horizon as a
// thin strip if it went evenly.
constexpr double FullBelow = 3, NoneFrom = 14, // in heights in which it gets thinner by a factor of e
    Uneven = 2.5;

N5mVector MixColours(const N5mVector& from, const N5mVector& to, float part) {
    return from + (to - from) * part;
}

} // namespace

Haze::Haze(const std::string& folder, double radius, Below below)
    : radius(radius) {
    float farthest = ReadPlanetNumber(folder, "LandscapeFogFar", ReadPlanetNumber(folder, "FOG_END", 0));
    nearest = ReadPlanetNumber(folder, "LandscapeFogNear", ReadPlanetNumber(folder, "FOG_START", 0));
    nearest = std::max(nearest, 0.0f);
    if (farthest <= 0 && below == Land) {
        nearest = 1000;
        farthest = 20000;
    }
    const float highest = ReadPlanetNumber(folder, "LandscapeFogStartHeight", 6000);
    if (highest > 0 && farthest > nearest) {
        constexpr float hidden = 3; // an optical depth through which a twentieth of the light comes
        density = hidden / (farthest - nearest);
        thinning = highest / hidden;
    }

    // The air's picture shows on its right edge what looks through the most of it.
    const std::string path = ReadPlanetText(folder, "AtmTex0");
    TextureImage image;
    if (path.empty() || !LoadPixels(path.c_str(), image))
        return;
    for (std::size_t row = 1; row <= image.height; ++row) {
        const std::uint8_t* const pixel = &image.pixels[(row * image.width - 1) * 4];
        colours.push_back(
            {static_cast<float>(pixel[2]), static_cast<float>(pixel[1]), static_cast<float>(pixel[0])});
        colours.back() = colours.back() * (1 / 255.0f);
    }
}

// The same as in "vsh\\land.vsh": what is on the way, when it gets thinner with the height.
float HazeView::GetPart(double eye, double height, double distance) const {
    const double from = std::max(eye, 0.0) / thinning, to = std::max(height, 0.0) / thinning;
    const double rise = std::max(std::abs(to - from), 0.01);
    const double mean = std::exp(-std::min(from, to)) * (1 - std::exp(-rise)) / rise;
    return static_cast<float>(1 - std::exp(-density * mean * std::max(distance - nearest, 0.0)));
}

N5mVector HazeView::GetColour(float towardsSun) const {
    const float part = std::max(towardsSun, 0.0f), square = part * part;
    return MixColours(away, sunward, square * square);
}

HazeView Haze::See(const BodyView& view) const {
    HazeView seen;
    const double distance = view.camera.Length(), height = distance - radius;
    const double part = std::clamp((NoneFrom - 1000 * height / thinning) / (NoneFrom - FullBelow), 0.0, 1.0);
    if (colours.empty())
        return seen;
    seen.density = view.showsAir ? density * static_cast<float>(std::pow(part, Uneven))
                                 : 0; // clouds and water need the colours anyway
    seen.thinning = thinning;
    seen.nearest = nearest;

    const float sun = view.towardsSun.DotWith((view.camera * (1 / distance)).ToFloat());
    const auto colourAt = [this](float sunHeight) {
        const float row =
            std::clamp((sunHeight + 1) / 2, 0.0f, 1.0f) * static_cast<float>(colours.size() - 1);
        const auto below = static_cast<std::size_t>(row);
        return MixColours(colours[below], colours[std::min(below + 1, colours.size() - 1)],
                          row - std::floor(row));
    };
    const auto light = [](const N5mVector& of) { return (of.x + of.y + of.z) / 3; };
    N5mVector colour = colourAt(sun);
    constexpr float lower = 0.1f;
    seen.fall = std::max(1 - light(colourAt(sun - lower)) / std::max(light(colour), 0.01f), 0.0f) / lower;
    colour = {colour.x * view.sun.r * view.air.x, colour.y * view.sun.g * view.air.y,
              colour.z * view.sun.b * view.air.z};
    // A low sun colours what lies towards it; behind one's back the haze has a little of the day's colour
    // then.
    const float low = 1 - std::clamp(std::abs(sun) * 4, 0.0f, 1.0f);
    const N5mVector grey = N5mVector{1, 1, 1} * light(colour),
                    day = colours.back() * (light(colour) / std::max(light(colours.back()), 0.01f));
    seen.away = MixColours(colour, MixColours(grey, day, 0.65f), 0.75f * low);
    seen.sunward = colour * (1.15f + 0.45f * low);
    seen.day = {colours.back().x * view.sun.r * view.air.x, colours.back().y * view.sun.g * view.air.y,
                colours.back().z * view.sun.b * view.air.z};
    return seen;
}

EffectHaze GetHaze(const HazeView& haze, const HazyWay& way, float towardsSun) {
    const float part = haze.GetPart(way.eye, way.height, way.distance);
    return {haze.GetColour(towardsSun),
            static_cast<float>(-std::log(std::max(1 - part, 0.001f)) / way.distance)};
}

EffectHaze GetHaze(const BodyView& seen, double radius, const TVector<double>& position) {
    const TVector<double> way = position - seen.camera * 1000;
    const double distance = std::max(way.Length(), 1.0), sea = radius * 1000;
    return GetHaze(seen.haze, {seen.camera.Length() * 1000 - sea, position.Length() - sea, distance},
                   (way * (1 / distance)).ToFloat().DotWith(seen.towardsSun));
}
