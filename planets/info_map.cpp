#include "planets/info_map.h"

#include "planets/planet_constructor.h"
#include "platform/files.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace {

constexpr int Size = 512;

// The numbers' land goes once round the picture, in both directions: a planet has twice as much of it in
// each, so that nothing looks stretched.
constexpr double Round = 2 * std::numbers::pi;

// A row of heights, from 0 to 1. Round a pole they come together in one.
std::vector<double> MakeHeights(const PlanetConstructor& constructor, int row) {
    const double amplitude = constructor.GetAmplitude(), water = constructor.GetWaterLevel();
    const double up = (row + 0.5) / Size;
    std::vector<double> heights(Size);
    for (int x = 0; x < Size; ++x) {
        const double height = constructor.HeightAt((1 - up) * Round, x * Round / Size);
        // Most of it is lower than mountains are.
        heights[static_cast<std::size_t>(x)] =
            water > 0 ? (water + 0.4 * (height - water)) / amplitude : height / amplitude;
    }
    const double middle = std::accumulate(heights.begin(), heights.end(), 0.0) / Size;
    const double part = std::clamp(std::sin(up * std::numbers::pi) * 5 - 0.1, 0.0, 1.0);
    for (double& height : heights)
        height = std::clamp(std::lerp(middle, height, part), 0.0, 1.0);
    return heights;
}

struct Channels {
    double red, green, blue, alpha; // from 0 to 1
};

// Low at the coast, and higher and higher behind it.
Channels DescribeLand(double height, double shore, double wet) {
    if (shore <= 0)
        return {height, 1, wet, 1};
    return {0.1 + 4 * std::abs(height - shore), shore + 2 * (height - shore), wet, 1};
}

Channels DescribeMoon(double height) {
    const double steps = height * 255, whole = std::floor(steps);
    return {whole / 255, 0, 0, (steps - whole) * 256 / 255};
}

TextureImage MakeInfoMap(const PlanetConstructor& constructor, bool isMoon) {
    const double shore = constructor.GetWaterLevel() / constructor.GetAmplitude();
    TextureImage image;
    image.width = image.height = Size;
    image.mipCount = 1;
    image.code = ImageWork;
    image.pixels.reserve(std::size_t{Size} * Size * 4);
    for (int y = 0; y < Size; ++y) {
        const std::vector<double> heights = MakeHeights(constructor, y);
        for (int x = 0; x < Size; ++x) {
            const double height = heights[static_cast<std::size_t>(x)],
                         wet = constructor.CoarseField((1 - (y + 0.5) / Size) * Round, x * Round / Size) - 4;
            const auto [red, green, blue, alpha] =
                isMoon ? DescribeMoon(height) : DescribeLand(height, shore, wet);
            for (const double value : {blue, green, red, alpha})
                image.pixels.push_back(static_cast<std::uint8_t>(std::clamp(value, 0.0, 1.0) * 255 + 0.5));
        }
    }
    return image;
}

} // namespace

TextureImage LoadInfoMap(const std::string& folder, const PlanetConstructor& constructor, bool isMoon) {
    const std::string path = folder + "GlobalInfoMap.tga";
    TextureImage image;
    const bool isThere = FileExists(path) && image.LoadFile(path.c_str()) && image.Convert(ImageWork);
    return isThere ? image : MakeInfoMap(constructor, isMoon);
}
