/*
 * Paints a square of a globe's clouds into 32-bit pixels, strip by strip, so that several threads
 * can share one square through a common counter. The constructor loads three pictures, each with a
 * chain of halved copies. Paint picks the layers' weights for the camera's height, surveys points
 * four pixels apart and mixes between them, and PaintPixel turns each mixture into thickness and
 * light. The rows of surveyed points are local to each call, so parallel calls write only the
 * pixels and the counter in common.
 */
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
        // A picture that fails to load becomes one point of zeros. As a layer it then adds
        // nothing, and as the picture of where clouds are it gives an even 0.5, once Survey has
        // added its half.
        levels.push_back({1, 1, {Four{}}});
        return;
    }
    Level level{static_cast<int>(image.width), static_cast<int>(image.height), {}};
    level.points.reserve(std::size_t(image.width) * image.height);
    const auto value = [](std::uint8_t byte) { return static_cast<float>(byte) / 255 - 0.5f; };
    for (std::size_t i = 0; i < std::size_t(image.width) * image.height; ++i) {
        const std::uint8_t* const pixel = &image.pixels[i * 4];
        level.points.push_back(Four{value(pixel[2]), value(pixel[1]), value(pixel[3])});
    }
    // Each half is made before its level is moved away. The last level is stored after the loop,
    // so there is at least one.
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
            const Four* const first = &points[static_cast<std::size_t>(2 * y * width + 2 * x)];
            half.points.push_back((first[0] + first[1] + first[width] + first[width + 1]) * 0.25f);
        }
    return half;
}

// From 0 to 1.
CloudPainter::Four CloudPainter::Layer::Level::Sample(double u, double v) const {
    struct Between {
        int before, after;
        float part;
    };
    const auto find = [](double place, int count) -> Between {
        // Points lie in the middle of their cells. With 4 of them, place 0 gives 0.5: halfway
        // between point 3 and point 0. Place 1 gives 4.5, where next equals count and wraps to the
        // same pair.
        const double at = place * count + 0.5; // from the middle of the last one on
        const int next = static_cast<int>(at);
        return {next == 0 ? count - 1 : next - 1, next == count ? 0 : next, static_cast<float>(at - next)};
    };
    const Between x = find(u, width), y = find(v, height);
    const Four *const low = &points[static_cast<std::size_t>(y.before * width)],
                      *const high = &points[static_cast<std::size_t>(y.after * width)];
    const auto across = [&x](const Four* row) {
        return row[x.before] + (row[x.after] - row[x.before]) * x.part;
    };
    const Four below = across(low);
    return below + (across(high) - below) * y.part;
}

CloudPainter::Four CloudPainter::Layer::Sample(double u, double v, float finest) const {
    constexpr double positive = 1 << 20; // repeats: whole numbers are cut off towards 0
    const auto inRepeat = [](double place) {
        // For -0.25 the sum is 1048575.75 and 0.75 is left; cutting off -0.25 itself would leave
        // it negative and index before the points.
        return place + positive - static_cast<double>(static_cast<int>(place + positive));
    };
    const double x = inRepeat(u), y = inRepeat(v);
    // Adding the logarithm of the width turns a part of a repeat into a number of points. For a
    // width of 1024 and a finest of -8, four points merge, which is level 2.
    const float coarser = std::clamp(finest + size, 0.0f, static_cast<float>(levels.size() - 1));
    const auto level = static_cast<std::size_t>(coarser);
    const float between = coarser - static_cast<float>(level);
    const Four fine = levels[level].Sample(x, y);
    // At the coarsest level the clamp leaves between at 0, so the level after it, which doesn't
    // exist, isn't read.
    return between > 0 ? fine + (levels[level + 1].Sample(x, y) - fine) * between : fine;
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
    if (IsForBelow(height)) {
        look.weights = sphere.GetWeights(0);
        look.weights.back() = 0;
    }
    // Added to a point's Finest, these give the part of a repeat that a pixel covers: 32 repeats
    // on half the globe are 5, a pixel of 1/1024 of it is -10, and the sum of -5 means 1/32 of a
    // repeat.
    std::ranges::transform(look.repeats, look.sizes.begin(), [this](double repeats) {
        return static_cast<float>(std::log2(repeats * sphere.GetPeriod()));
    });
    std::vector<Point> low, high; // rows of points round those of pixels
    const auto survey = [&](std::vector<Point>& row, int y) {
        row.clear();
        for (int x = 0; x <= square.size; x += step)
            row.push_back(Survey(square.At(x, y), look));
    };
    // Each call takes the next strip that nobody has. Rows in a strip aren't checked against the
    // size, so the size must be a multiple of StripHeight, and that of step. After a stop the
    // remaining pixels stay as they were.
    for (int first = 0; !stop && (first = nextStrip++ * StripHeight) < square.size;)
        for (int y = first; y < first + StripHeight && !stop; ++y) {
            if (y % step == 0) {
                // The row surveyed ahead becomes the one behind. Only at the start of a strip must
                // both be found, as another thread may have had the strip before.
                std::swap(low, high);
                if (y == first)
                    survey(low, y);
                survey(high, y + step);
            }
            const auto find = [&](int x) {
                const auto column = static_cast<std::size_t>(x / step);
                return Mix(low[column], high[column], float(y % step) / step);
            };
            Point from{}, next = find(0);
            for (int x = 0; x < square.size; ++x) {
                // A new pair of points starts every fourth pixel. The last pair needs the point at
                // x = size, which survey includes.
                if (x % step == 0)
                    from = std::exchange(next, find(x + step));
                pixels[static_cast<std::size_t>(y * square.size + x)] =
                    square.Shows(x, y) ? PaintPixel(Mix(from, next, float(x % step) / step), look) : 0;
            }
        }
}

CloudPainter::Point CloudPainter::Survey(const Square::Spot& spot, const Look& look) const {
    const CloudySphere::Place place = sphere.Find(spot.up);
    const N5mVector up = spot.up.ToFloat(), &sun = look.towardsSun;
    // At a pole both x and z vanish; the lower limit keeps the divisions below and the logarithm's
    // neighbours finite.
    const float narrow = std::max(up.x * up.x + up.z * up.z, 0.0001f), length = std::sqrt(narrow);
    const N5mVector east{-up.z / length, 0, up.x / length};
    const N5mVector north{east.y * up.z - east.z * up.y, east.z * up.x - east.x * up.z,
                          east.x * up.y - east.y * up.x};
    Point point{place.u,
                place.v,
                {where.Sample(place.u, place.v, -100)[Height] + 0.5f,
                 std::log2(static_cast<float>(0.6 * spot.onward / std::numbers::pi)), narrow},
                {east.DotWith(sun), north.DotWith(sun), up.DotWith(sun)},
                {}};
    // SampleLayer reads u, v and what from the point, so these must be filled in before.
    for (std::size_t i = 0; i < point.large.size(); ++i)
        point.large[i] = SampleLayer(i, point, look);
    return point;
}

CloudPainter::Point CloudPainter::Mix(const Point& from, const Point& to, float part) const {
    // Goes the short way round. With a period of 1, from 0.98 to 0.02 is -0.96, which becomes 0.04
    // instead of a run back through the whole picture.
    const double around = to.u - from.u, period = sphere.GetPeriod(); // it begins anew where it ends
    return {from.u + (around - std::round(around / period) * period) * part,
            from.v + (to.v - from.v) * part,
            from.what + (to.what - from.what) * part,
            from.sun + (to.sun - from.sun) * part,
            {from.large[0] + (to.large[0] - from.large[0]) * part,
             from.large[1] + (to.large[1] - from.large[1]) * part}};
}

CloudPainter::Four CloudPainter::SampleLayer(std::size_t i, const Point& point, const Look& look) const {
    if (look.weights[i] <= 0)
        return Four{};
    return (i < 2 ? far : near)
               .Sample(point.u * look.repeats[i], point.v * look.repeats[i],
                       point.what[Finest] + look.sizes[i]) *
           (static_cast<float>(look.weights[i]) * point.what[Narrow]);
}

std::uint32_t CloudPainter::PaintPixel(const Point& point, const Look& look) const {
    constexpr float smooth = -12.5f; // that much of a repeat changes little from point to point
    Four shape{};
    // The first two layers are taken from the mixed points while a pixel covers less than about
    // 1/5800 of a repeat. Otherwise, and for the other layers, the picture is sampled for each
    // pixel.
    for (std::size_t i = 0; i < look.weights.size(); ++i)
        shape += i < point.large.size() && point.what[Finest] + look.sizes[i] < smooth
                     ? point.large[i]
                     : SampleLayer(i, point, look);

    const auto part = [](float value) { return std::clamp(value, 0.0f, 1.0f); };
    const float density = (point.what[Base] + 1.4f * shape[Height]) * 4 - 1.9f;
    // The sun on the billows.
    const Four slope{shape[East] * look.steepness, shape[North] * look.steepness,
                     0.55f * std::abs(point.sun[Height]) + 0.12f},
        towards = slope * point.sun, squares = slope * slope;
    // Flat clouds under a sun overhead get 0.62 + 0.12 = 0.74; with the sun below them only 0.12
    // is left. The upward slope is at least 0.12, so the root isn't 0.
    const float sunlit = 0.62f * part((towards[0] + towards[1] + towards[2]) /
                                      std::sqrt(squares[0] + squares[1] + squares[2])) +
                         0.12f + 0.4f * shape[Height];
    const float fromAllSides = 1.1f * sunlit + 0.4f + shape[Height];

    const auto byte = [&](float value) { return static_cast<std::uint32_t>(part(value) * 255 + 0.5f); };
    // Thickness is squeezed into a byte: -0.25 becomes 0, 0 becomes 43, 1 becomes 213 and 1.25
    // becomes 255. Whoever reads the alpha must undo this.
    return byte((density + 0.25f) / 1.5f) << 24 | byte(sunlit) << 16 | byte(fromAllSides / 2) << 8;
}
