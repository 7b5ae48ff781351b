/*
 * Keeps a picture as a chain of squares, each half as large as the one before, down to a single
 * pixel that is its mean. The constructor stretches an image to a power of two and halves it;
 * Sample picks the level that suits the wanted fineness, and SampleSmoothly stays on the largest.
 * Both need a picture that isn't empty, and both leave going on at the edges to Level::At.
 */
#include "planets/surface_picture.h"

#include "engine/render/texture_loading.h"
#include "planets/smooth_weights.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

static TextureImage LoadImage(const std::string& path) {
    TextureImage image;
    if (!path.empty())
        LoadPixels(path.c_str(), image);
    return image;
}

SurfacePicture::SurfacePicture(const std::string& path)
    : SurfacePicture(LoadImage(path)) {}

SurfacePicture::SurfacePicture(TextureImage image) {
    if (image.pixels.empty() || !image.Convert(ImageWork))
        return;
    constexpr std::uint32_t most = 4096; // would take 250 MB
    // An image of 1000 by 600 becomes 512 by 512. At's masks need the power of two.
    const std::size_t size = std::bit_floor(std::min(std::max(image.width, image.height), most)); // pulled
    Level level{static_cast<int>(size), {}};
    level.pixels.reserve(size * size);
    for (std::size_t y = 0; y < size; ++y)
        for (std::size_t x = 0; x < size; ++x) {
            // The division comes before the multiplication by the width, so that the offset is of
            // a whole row.
            const std::uint8_t* const pixel =
                &image.pixels[(y * image.height / size * image.width + x * image.width / size) * 4];
            level.pixels.push_back(N5mVector(pixel[2], pixel[1], pixel[0]) * (1 / 255.0f));
        }
    while (level.size > 1) {
        Level half = level.Halved();
        levels.push_back(std::move(level));
        level = std::move(half);
    }
    levels.push_back(std::move(level));
}

// Only for sizes above 1: the constructor stops at the single pixel.
SurfacePicture::Level SurfacePicture::Level::Halved() const {
    Level half{size / 2, {}};
    half.pixels.reserve(pixels.size() / 4);
    for (int y = 0; y < size; y += 2)
        for (int x = 0; x < size; x += 2)
            half.pixels.push_back((At(x, y) + At(x + 1, y) + At(x, y + 1) + At(x + 1, y + 1)) * 0.25f);
    return half;
}

// With 512 pixels and finest = 0.01 a detail is 5.12 pixels; times 0.707 that is 3.62, cut to 3,
// which has two bits: level 2, whose pixels are four wide. Anything coarser than the last level
// gets the mean.
N5mVector SurfacePicture::Sample(double x, double y, double finest) const {
    // The level whose pixels are nearest to what is wanted.
    const auto coarser = static_cast<std::size_t>(
        std::bit_width(static_cast<unsigned>(finest * levels[0].size * std::numbers::sqrt2 / 2)));
    const Level& level = levels[std::min(coarser, levels.size() - 1)];
    constexpr double positive = 1 << 20; // repeats: whole numbers are cut off towards 0
    x = (x + positive) * level.size;
    y = (y + positive) * level.size;
    const auto column = static_cast<std::int64_t>(x), row = static_cast<std::int64_t>(y);
    const float u = static_cast<float>(x - static_cast<double>(column)),
                v = static_cast<float>(y - static_cast<double>(row));
    // In a picture of 4096 the added repeats take the column past 32 bits. Narrowing keeps the low
    // bits, and At looks at no others.
    const auto at = [&](std::int64_t i, std::int64_t j) {
        return level.At(static_cast<int>(i), static_cast<int>(j));
    };
    return at(column, row) * ((1 - u) * (1 - v)) + at(column + 1, row) * (u * (1 - v)) +
           at(column, row + 1) * ((1 - u) * v) + at(column + 1, row + 1) * (u * v);
}

N5mVector SurfacePicture::SampleSmoothly(double x, double y) const {
    const Level& level = levels[0];
    // Pixels count from their middles here. At x = 0 this gives -0.5, so floor is needed: column
    // -1, fraction 0.5, and the four columns -2 to 1, which At wraps.
    x = x * level.size - 0.5;
    y = y * level.size - 0.5;
    const double column = std::floor(x), row = std::floor(y);
    float across[4], down[4];
    GetSmoothWeights(static_cast<float>(x - column), across);
    GetSmoothWeights(static_cast<float>(y - row), down);
    N5mVector sum;
    for (int j = 0; j < 4; ++j)
        for (int i = 0; i < 4; ++i)
            sum += level.At(static_cast<int>(column) + i - 1, static_cast<int>(row) + j - 1) *
                   (across[i] * down[j]);
    return sum;
}
