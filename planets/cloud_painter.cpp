#include "planets/cloud_painter.h"

#include "engine/render/texture_image.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

// ---- Their pictures

CloudPainter::Layer::Layer(const std::string& path) {
    TextureImage image;
    if (!image.LoadFile(path.c_str()) || !image.Convert(ImageWork)) {
        levels.push_back({1, 1, {{}}});
        return;
    }
    Level level{static_cast<int>(image.width), static_cast<int>(image.height), {}};
    level.points.reserve(std::size_t(image.width) * image.height);
    const auto value = [](std::uint8_t byte) { return static_cast<float>(byte) / 255 - 0.5f; };
    for (std::size_t i = 0; i < std::size_t(image.width) * image.height; ++i) {
        const std::uint8_t* const pixel = &image.pixels[i * 4];
        level.points.push_back({value(pixel[2]), value(pixel[1]), value(pixel[3])});
    }
    while (level.width > 1 && level.height > 1) {
        Level half = level.Halved();
        levels.push_back(std::move(level));
        level = std::move(half);
    }
    levels.push_back(std::move(level));
    size = std::log2(static_cast<float>(levels[0].width));
}

CloudPainter::Layer::Level CloudPainter::Layer::Level::Halved() const {
    Level half{width / 2, height / 2, {}};
    half.points.reserve(points.size() / 4);
    for (int y = 0; y < half.height; ++y)
        for (int x = 0; x < half.width; ++x) {
            const Shape* const first = &points[static_cast<std::size_t>(2 * y * width + 2 * x)];
            Shape mean;
            for (const int other : {0, 1, width, width + 1})
                mean.Add(first[other], 0.25f);
            half.points.push_back(mean);
        }
    return half;
}

// From 0 to 1.
CloudPainter::Shape CloudPainter::Layer::Level::Sample(double u, double v) const {
    struct Between {
        int before, after;
        float part;
    };
    const auto find = [](double place, int count) -> Between {
        const double at = place * count + 0.5; // from the middle of the last one on
        const int next = static_cast<int>(at);
        return {next == 0 ? count - 1 : next - 1, next == count ? 0 : next, static_cast<float>(at - next)};
    };
    const Between x = find(u, width), y = find(v, height);
    const Shape *const low = &points[static_cast<std::size_t>(y.before * width)],
                       *const high = &points[static_cast<std::size_t>(y.after * width)];
    Shape shape;
    shape.Add(low[x.before], (1 - x.part) * (1 - y.part)).Add(low[x.after], x.part * (1 - y.part));
    shape.Add(high[x.before], (1 - x.part) * y.part).Add(high[x.after], x.part * y.part);
    return shape;
}

CloudPainter::Shape CloudPainter::Layer::Sample(double u, double v, float finest) const {
    constexpr double positive = 1 << 20; // repeats: whole numbers are cut off towards 0
    const auto inRepeat = [](double place) {
        return place + positive - static_cast<double>(static_cast<int>(place + positive));
    };
    const double x = inRepeat(u), y = inRepeat(v);
    const float coarser = std::clamp(finest + size, 0.0f, static_cast<float>(levels.size() - 1));
    const auto level = static_cast<std::size_t>(coarser);
    const float between = coarser - static_cast<float>(level);
    Shape shape;
    shape.Add(levels[level].Sample(x, y), 1 - between);
    if (between > 0)
        shape.Add(levels[level + 1].Sample(x, y), between);
    return shape;
}

// ---- Squares

CloudPainter::CloudPainter(const std::string& folder, const CloudySphere& sphere, double radius)
    : sphere(sphere)
    , radius(radius)
    , where(folder + "clouds00.tga")
    , far(folder + "clouds01.tga")
    , near(folder + "clouds02.tga") {}

void CloudPainter::Paint(const Square& square, std::span<std::uint32_t> pixels, std::atomic<int>& nextStrip,
                         const std::atomic<bool>& stop) const {
    constexpr int step = 4;
    const double height = square.height * radius / Wanted;
    Look look{
        sphere.GetRepeats(), sphere.GetWeights(height), {}, sphere.GetSteepness(height), square.towardsSun};
    std::ranges::transform(look.repeats, look.sizes.begin(), [this](double repeats) {
        return static_cast<float>(std::log2(repeats * sphere.GetPeriod()));
    });
    for (int first = 0; !stop && (first = nextStrip++ * StripHeight) < square.size;)
        for (int y = first; y < first + StripHeight && !stop; ++y) {
            Point from{}, next = Survey(square.At(0, y));
            for (int x = 0; x < square.size; ++x) {
                if (x % step == 0)
                    from = std::exchange(next, Survey(square.At(x + step, y)));
                pixels[static_cast<std::size_t>(y * square.size + x)] =
                    square.Shows(x, y) ? PaintPixel(Mix(from, next, double(x % step) / step), look) : 0;
            }
        }
}

CloudPainter::Point CloudPainter::Survey(const Square::Spot& spot) const {
    const CloudySphere::Place place = sphere.Find(spot.up);
    return {spot.up.ToFloat(), place.u, place.v, where.Sample(place.u, place.v, -100).height + 0.5f,
            std::log2(static_cast<float>(0.6 * spot.onward / std::numbers::pi))};
}

CloudPainter::Point CloudPainter::Mix(const Point& from, const Point& to, double part) const {
    const auto near = static_cast<float>(part);
    const double around = to.u - from.u, period = sphere.GetPeriod(); // it begins anew where it ends
    return {from.up + (to.up - from.up) * near,
            from.u + (around - std::round(around / period) * period) * part, std::lerp(from.v, to.v, part),
            std::lerp(from.base, to.base, near), std::lerp(from.finest, to.finest, near)};
}

std::uint32_t CloudPainter::PaintPixel(const Point& point, const Look& look) const {
    const N5mVector& up = point.up;
    const float narrow = std::max(up.x * up.x + up.z * up.z, 0.0001f);
    Shape shape;
    for (std::size_t i = 0; i < look.weights.size(); ++i)
        if (look.weights[i] > 0)
            shape.Add((i < 2 ? far : near)
                          .Sample(point.u * look.repeats[i], point.v * look.repeats[i],
                                  point.finest + look.sizes[i]),
                      static_cast<float>(look.weights[i]) * narrow);

    const auto part = [](float value) { return std::clamp(value, 0.0f, 1.0f); };
    const float density = (point.base + 1.4f * shape.height) * 4 - 1.9f;
    // The sun on the billows, in axes to the east, to the north and up.
    const N5mVector& sun = look.towardsSun;
    const float length = std::sqrt(narrow);
    const N5mVector east{-up.z / length, 0, up.x / length};
    const N5mVector north{east.y * up.z - east.z * up.y, east.z * up.x - east.x * up.z,
                          east.x * up.y - east.y * up.x};
    const float sunHeight = up.DotWith(sun);
    const N5mVector slope{shape.east * look.steepness, shape.north * look.steepness,
                          0.55f * std::abs(sunHeight) + 0.12f};
    const float towards = slope.x * east.DotWith(sun) + slope.y * north.DotWith(sun) + slope.z * sunHeight;
    const float sunlit =
        0.62f * part(towards / std::sqrt(slope.LengthSquared())) + 0.12f + 0.4f * shape.height;
    const float fromAllSides = 1.1f * sunlit + 0.4f + shape.height;

    const auto byte = [&](float value) { return static_cast<std::uint32_t>(part(value) * 255 + 0.5f); };
    return byte((density + 1) / 3) << 24 | byte(sunlit) << 16 | byte(fromAllSides / 2) << 8;
}
