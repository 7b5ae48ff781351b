#include "planets/special_areas.h"

#include "engine/render/texture_image.h"
#include "platform/files.h"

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
            return ReadProfileString(folder + "planet.ini", "SPECIAL LOCATIONS",
                                     "Location" + std::to_string(i) + key, "");
        };
        const auto number = [&](const char* key) {
            const double value = std::atof(read(key).c_str());
            return std::isfinite(value) ? std::clamp(value, -HighestGround, HighestGround) : 0;
        };
        const std::string type = read("_Type");
        if (type.empty())
            break;
        if (type == "Geyser")
            geysers.push_back({number("_Latitude"), number("_Longitude")});
        if (type != "SpecialArea" || number("_Size") <= 0)
            continue;
        areas.push_back({number("_Latitude"), number("_Longitude"), number("_Size"), read("_Texture")});
        Relief& relief = reliefs.emplace_back();
        if (const std::string path = read("_HeightMap"); !path.empty())
            relief = ReadRelief(path);
        relief.base = number("_Height");
        relief.amplitude = number("_Amplitude");
        if (relief.width > 0)
            highest = std::max({highest, relief.base, relief.base + relief.amplitude});
    }
}

SpecialAreas::Relief SpecialAreas::ReadRelief(const std::string& path) {
    Relief relief;
    TextureImage image;
    if (!image.LoadFile(path.c_str()) || !image.Convert(ImageWork))
        return relief;
    relief.width = static_cast<int>(image.width);
    relief.height = static_cast<int>(image.height);
    for (std::size_t i = 0; i < std::size_t(image.width) * image.height; ++i) {
        relief.heights.push_back(image.pixels[i * 4 + 2] / 255.0f);
        relief.parts.push_back(image.pixels[i * 4 + 3] / 255.0f);
    }
    return relief;
}

// From 0 to 1 across the area.
double SpecialAreas::Sample(const Relief& relief, const std::vector<float>& values, double x, double y) {
    const double column = std::clamp(x * relief.width - 0.5, 0.0, relief.width - 1.0),
                 row = std::clamp(y * relief.height - 0.5, 0.0, relief.height - 1.0);
    const int i = static_cast<int>(column), j = static_cast<int>(row);
    const auto at = [&](int across, int up) {
        return double(values[std::size_t(std::min(up, relief.height - 1)) * std::size_t(relief.width) +
                             std::size_t(std::min(across, relief.width - 1))]);
    };
    return std::lerp(std::lerp(at(i, j), at(i + 1, j), column - i),
                     std::lerp(at(i, j + 1), at(i + 1, j + 1), column - i), row - j);
}

SpecialAreas::Shape SpecialAreas::ShapeAt(double latitude, double longitude) const {
    for (std::size_t i = 0; i < areas.size(); ++i) {
        const Area& area = areas[i];
        const Relief& relief = reliefs[i];
        const double up = (latitude - area.latitude) / area.size;
        if (!(std::abs(up) < 1) || relief.width == 0)
            continue;
        const double across = WrapDegrees(longitude - area.longitude) / area.size;
        if (!(std::abs(across) < 1))
            continue;
        const double x = (across + 1) / 2, y = (up + 1) / 2;
        return {Sample(relief, relief.heights, x, y) * relief.amplitude + relief.base,
                Sample(relief, relief.parts, x, y)};
    }
    return {};
}
