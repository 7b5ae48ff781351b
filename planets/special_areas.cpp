/*
 * Reads a planet's numbered locations once and then answers what lies at a latitude and longitude.
 * The constructor fills the areas, reliefs and covers side by side, so one index serves all three.
 * ShapeAt and CoverAt walk them in the order of the file: Find turns a place into a spot within an
 * area, and Sample reads the picture there. Where squares overlap, the earlier one that has such a
 * picture wins.
 */
#include "planets/special_areas.h"

#include "engine/render/texture_loading.h"
#include "planets/globe.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

constexpr int MostAreas = 64;
constexpr double HighestGround = 100000; // metres, of either sign

double WrapDegrees(double angle) { return std::remainder(angle, 360); }

} // namespace

SpecialAreas::SpecialAreas(const std::string& folder) {
    for (int i = 0; i < MostAreas; ++i) {
        const auto read = [&](const char* key) {
            return ReadPlanetText(folder, "Location" + std::to_string(i) + key, "SPECIAL LOCATIONS");
        };
        // Text that is no number gives 0, and so does NaN or infinity, so that no such value gets
        // into the sums below.
        const auto number = [&](const char* key) {
            const double value = std::atof(read(key).c_str());
            return std::isfinite(value) ? std::clamp(value, -HighestGround, HighestGround) : 0;
        };
        // The numbers must follow on from 0 without a gap: the first one without a type ends the
        // list.
        const std::string type = read("_Type");
        if (type.empty())
            break;
        if (type == "Geyser")
            geysers.push_back({number("_Latitude"), number("_Longitude")});
        // Find divides by the size, so an area without a positive one is left out.
        if (type != "SpecialArea" || number("_Size") <= 0)
            continue;
        areas.push_back({number("_Latitude"), number("_Longitude"), number("_Size"), read("_Texture")});
        // A cover and a relief are added even if their pictures fail to load. An empty field keeps
        // the indices in step.
        covers.push_back(ReadField(areas.back().picture, Alpha));
        const Relief& relief =
            reliefs.emplace_back(ReadField(read("_HeightMap"), Red), ReadField(read("_HeightMap"), Alpha),
                                 number("_Height"), number("_Amplitude"));
        // The amplitude may be negative: with a base of 500 and an amplitude of -200 the highest
        // ground is 500, not 300.
        if (!relief.heights.values.empty())
            highest = std::max({highest, relief.base, relief.base + relief.amplitude});
    }
}

// Empty when there is none.
SpecialAreas::Field SpecialAreas::ReadField(const std::string& path, Channel channel) {
    Field field;
    TextureImage image;
    if (path.empty() || !LoadPixels(path.c_str(), image))
        return field;
    field.width = static_cast<int>(image.width);
    field.height = static_cast<int>(image.height);
    for (std::size_t i = 0; i < std::size_t(image.width) * image.height; ++i)
        field.values.push_back(image.pixels[i * 4 + channel] / 255.0f);
    return field;
}

// Must not be asked of an empty field. Pixels count from their middles: in a width of 4, an x of
// 0.5 gives column 1.5, half of column 1 and half of column 2.
double SpecialAreas::Field::Sample(double x, double y) const {
    const double column = std::clamp(x * width - 0.5, 0.0, width - 1.0),
                 row = std::clamp(y * height - 0.5, 0.0, height - 1.0);
    const int i = static_cast<int>(column), j = static_cast<int>(row);
    const auto at = [&](int across, int up) {
        return double(values[std::size_t(std::min(up, height - 1)) * std::size_t(width) +
                             std::size_t(std::min(across, width - 1))]);
    };
    return std::lerp(std::lerp(at(i, j), at(i + 1, j), column - i),
                     std::lerp(at(i, j + 1), at(i + 1, j + 1), column - i), row - j);
}

std::optional<SpecialAreas::Spot> SpecialAreas::Find(const Area& area, double latitude, double longitude) {
    const double up = (latitude - area.latitude) / area.size;
    // Written as a negation so that NaN is turned away too.
    if (!(std::abs(up) < 1))
        return std::nullopt;
    // The difference is taken the short way round: from an area at 179 degrees to a place at -179
    // it is 2, not -358.
    const double across = WrapDegrees(longitude - area.longitude) / area.size;
    if (!(std::abs(across) < 1))
        return std::nullopt;
    return Spot{(across + 1) / 2, (up + 1) / 2};
}

SpecialAreas::Shape SpecialAreas::ShapeAt(double latitude, double longitude) const {
    for (std::size_t i = 0; i < areas.size(); ++i) {
        const Relief& relief = reliefs[i];
        if (relief.heights.values.empty())
            continue;
        if (const std::optional<Spot> spot = Find(areas[i], latitude, longitude))
            return {relief.heights.Sample(spot->x, spot->y) * relief.amplitude + relief.base,
                    relief.parts.Sample(spot->x, spot->y)};
    }
    return {};
}

double SpecialAreas::CoverAt(double latitude, double longitude) const {
    for (std::size_t i = 0; i < areas.size(); ++i) {
        if (covers[i].values.empty())
            continue;
        if (const std::optional<Spot> spot = Find(areas[i], latitude, longitude))
            return covers[i].Sample(spot->x, spot->y);
    }
    return 0;
}
