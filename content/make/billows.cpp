#include "content/make/painter.h"
#include "content/make/steps.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>

// The upper side of clouds from near by: slopes as colours, heights as alpha. It is repeated on all sides.

namespace {

constexpr int Size = 512;
constexpr float HeightRange = 100; // that the alpha has room for, in pixels

// A puff that stands on what is below its middle.
void Swell(Heights& heights, int x, int y, float radius) {
    const int reach = static_cast<int>(radius);
    const float foot = heights.At(x, y) - 0.3f * radius;
    for (int dy = -reach; dy <= reach; ++dy)
        for (int dx = -reach; dx <= reach; ++dx) {
            const float distance = std::hypot(static_cast<float>(dx), static_cast<float>(dy)) / radius;
            if (distance >= 1)
                continue;
            float& height = heights.At(x + dx, y + dy);
            height = std::max(height, foot + 0.75f * radius * std::pow(1 - distance * distance, 0.7f));
        }
}

// How high clouds swell is the root of what the picture is away from its middle.
Picture SwellingOf(Picture& picture) {
    constexpr int step = 4;
    Picture swelling(Size / step);
    for (int y = 0; y < swelling.size; ++y)
        for (int x = 0; x < swelling.size; ++x) {
            float sum = 0;
            for (int i = 0; i < step * step; ++i)
                sum += picture.At(x * step + i % step, y * step + i / step).a;
            const float height = std::clamp(sum / (step * step), 0.0f, 1.0f);
            swelling.At(x, y) = Colour{1, 1, 1} * (0.5f + height * height / 2);
        }
    return swelling;
}

} // namespace

void MakeBillows(const Path& game) {
    std::mt19937 random(17);
    const auto chance = [&] { return static_cast<float>(random() >> 8) / float(1 << 24); };
    std::vector<float> sizes(3600);
    for (float& radius : sizes)
        radius = std::min(3.5f / std::sqrt(chance() + 0.002f), 58.0f);
    std::sort(sizes.rbegin(), sizes.rend());
    Heights heights(Size);
    for (const float radius : sizes)
        Swell(heights, static_cast<int>(random() % Size), static_cast<int>(random() % Size), radius);
    // Mist lies over it.
    for (int pass = 0; pass < 4; ++pass) {
        Heights sharp = heights;
        for (int y = 0; y < Size; ++y)
            for (int x = 0; x < Size; ++x)
                heights.At(x, y) = (2 * sharp.At(x, y) + sharp.At(x - 1, y) + sharp.At(x + 1, y) +
                                    sharp.At(x, y - 1) + sharp.At(x, y + 1)) /
                                   6;
    }

    Picture picture = NormalsOf(heights);
    const float middle = std::accumulate(heights.values.begin(), heights.values.end(), 0.0f) / (Size * Size);
    for (std::size_t i = 0; i < picture.values.size(); ++i)
        picture.values[i].a = 0.5f + (heights.values[i] - middle) / HeightRange;
    const Path alba = game / "Universe" / "Alba";
    WriteBytes(alba / "billows.tga", TgaFile(picture));
    WriteBytes(alba / "Terna" / "clouds02.tga", TgaFile(picture));
    WriteBytes(alba / "Terna" / "CloudsHM.bmp", BmpFile(SwellingOf(picture)));
}
