#include "planets/ground_map.h"

#include "engine/render/texture_image.h"
#include "platform/files.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace {

constexpr double GrainOnHalf = 128; // repeats of the fine picture
constexpr double GrainHeight = 0.125;

// 0 below a half, 1 above it, with a short slope.
float Step(double value) { return static_cast<float>(std::clamp((value - 0.49) * 50, 0.0, 1.0)); }

} // namespace

GroundMap::GroundMap(const std::string& folder) {
    const auto read = [&](const char* key, const char* other) {
        return ReadProfileString(folder + "planet.ini", "COMMON", key, other);
    };
    amplitude = std::atof(read("amplitude", "10000").c_str());
    waterLevel = std::atof(read("waterl", "5000").c_str());
    if (amplitude <= 0)
        amplitude = 10000;

    const auto load = [](const std::string& path, std::initializer_list<std::pair<int, Channel*>> channels) {
        TextureImage image;
        if (path.empty() || !image.LoadFile(path.c_str()) || !image.Convert(ImageWork) ||
            image.width != image.height)
            return;
        const std::size_t count = std::size_t(image.width) * image.height;
        for (const auto& [byte, channel] : channels) {
            channel->size = static_cast<int>(image.width);
            channel->values.resize(count);
            for (std::size_t i = 0; i < count; ++i)
                channel->values[i] = image.pixels[i * 4 + static_cast<std::size_t>(byte)];
        }
    };
    load(folder + "GlobalInfoMap.tga", {{2, &heights}, {1, &rises}, {0, &cover}});
    load(read("NoiseTex", ""), {{3, &grain}});

    const double water = waterLevel / amplitude;
    for (std::size_t i = 0; i < heights.values.size(); ++i)
        highest = std::max(highest, amplitude * (heights.values[i] / 255.0 + GrainHeight) *
                                        std::clamp(rises.values[i] / 255.0 - water, -1.0, 1.0));
}

std::uint8_t GroundMap::Channel::At(int row, int column) const {
    const int inside = (column % size + size) % size; // the other half goes on with the same
    return values[static_cast<std::size_t>(std::clamp(row, 0, size - 1) * size + inside)];
}

double GroundMap::Channel::Sample(double v, double u) const {
    if (size == 0)
        return 0;
    const double y = v * size - 0.5, x = u * size - 0.5;
    const int row = static_cast<int>(std::floor(y)), column = static_cast<int>(std::floor(x));
    const double down = y - row, right = x - column;
    return std::lerp(std::lerp(At(row, column), At(row, column + 1), right),
                     std::lerp(At(row + 1, column), At(row + 1, column + 1), right), down) /
           255;
}

GroundMap::MapPlace GroundMap::ToMap(const SphericalAngles& place) {
    const double half = place.azimuth / std::numbers::pi;
    return {1 - std::clamp(place.polar / std::numbers::pi, 0.0, 1.0), half - std::floor(half)};
}

float GroundMap::SampleDetail(const MapPlace& place) const {
    return static_cast<float>(
        grain.Sample(std::fmod(place.v * GrainOnHalf, 1), std::fmod(place.u * GrainOnHalf, 1)));
}

float GroundMap::DetailAt(const SphericalAngles& place) const { return SampleDetail(ToMap(place)); }

double GroundMap::HeightAt(const SphericalAngles& place) const {
    if (heights.size == 0)
        return 0;
    const MapPlace at = ToMap(place);
    const double height = heights.Sample(at.v, at.u), rise = rises.Sample(at.v, at.u),
                 water = waterLevel / amplitude;
    const double land = std::clamp(32 * (height - water), 0.0, 1.0);
    return amplitude * (height + GrainHeight * SampleDetail(at) * land) * std::clamp(rise - water, -1.0, 1.0);
}

float GroundMap::CoverAt(const SphericalAngles& place) const {
    const MapPlace at = ToMap(place);
    return Step(cover.Sample(at.v, at.u));
}
