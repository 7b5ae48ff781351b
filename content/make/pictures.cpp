/*
 * Paints square textures from random numbers with fixed seeds and packs them as BMP or TGA bytes.
 * LayPlates cuts a square into plates, and that list goes to PlateHeights, PaintPlates and
 * LitWindows, so that relief, paint and lights fall on the same places. Clouds supplies soft
 * noise, for the dirt here and for other pictures, and NormalsOf turns heights into a normal map.
 * Grid wraps its coordinates, which lets noise and normals continue across the edges.
 */
#include "content/make/pictures.h"

#include "content/make/steps.h"

#include <algorithm>
#include <cmath>

namespace {

// Standard distributions differ from library to library.
float Chance(std::mt19937& random) { return static_cast<float>(random() >> 8) / float(1 << 24); }

int Between(std::mt19937& random, int low, int high) {
    // Both ends can come out. High must not be below low; Split keeps to this because it cuts only
    // what is at least twice the smallest length.
    return low + static_cast<int>(random() % static_cast<unsigned>(high - low + 1));
}

// Flat at 0 and at 1, so neighbouring cells of the clouds join without a crease. A quarter of the
// way gives 0.156.
float Smooth(float t) { return t * t * (3 - 2 * t); }

// How far a pixel lies from the edge of its plate.
int Inset(const Plate& plate, int x, int y) {
    return std::min(std::min(x, plate.width - 1 - x), std::min(y, plate.height - 1 - y));
}

template <class Paint>
void ForEachPixel(const std::vector<Plate>& plates, Paint paint) {
    for (const Plate& plate : plates)
        for (int y = 0; y < plate.height; ++y)
            for (int x = 0; x < plate.width; ++x)
                paint(plate, x, y);
}

void Split(std::vector<Plate>& plates, int x, int y, int width, int height, int smallest,
           std::mt19937& random) {
    const bool wide = width > height;
    const int length = wide ? width : height;
    // Below twice the smallest length a cut would leave a part too short. Up to four times that,
    // one in four stays whole, which mixes large plates with small ones.
    if (length < 2 * smallest || (length < 4 * smallest && Chance(random) < 0.25f)) {
        // Drawn before the shade. The order of the draws decides what later plates look like, so
        // changing it changes the whole layout for a seed.
        const float kind = Chance(random);
        plates.push_back({x, y, width, height, Chance(random),
                          kind < 0.08f  ? Plate::Slotted
                          : kind < 0.2f ? Plate::Hatch
                                        : Plate::Plain});
        return;
    }
    // Rounded down to a multiple of 4, which keeps the corners on a grid of 4 pixels: 47 becomes
    // 44. The smallest length should be such a multiple too, as 30 could become 28; below 4 a part
    // could have no length at all.
    const int first = Between(random, smallest, length - smallest) / 4 * 4;
    if (wide) {
        Split(plates, x, y, first, height, smallest, random);
        Split(plates, x + first, y, width - first, height, smallest, random);
    } else {
        Split(plates, x, y, width, first, smallest, random);
        Split(plates, x, y + first, width, height - first, smallest, random);
    }
}

bool IsRivet(const Plate& plate, int x, int y) {
    constexpr int apart = 12;
    return Inset(plate, x, y) == 4 && (x % apart == 4 || y % apart == 4) && plate.width > 24 &&
           plate.height > 24;
}

} // namespace

Colour Mix(const Colour& from, const Colour& to, float part) {
    // The part is not clamped, so values outside 0 to 1 go past the two colours.
    const auto mix = [part](float a, float b) { return a + (b - a) * part; };
    return {mix(from.r, to.r), mix(from.g, to.g), mix(from.b, to.b), mix(from.a, to.a)};
}

std::string BmpFile(const Picture& picture) {
    const std::size_t edge = std::size_t(picture.size), bytes = edge * edge * 3; // whole words a row
    std::string file = "BM";
    // Two letters and thirteen words make the 54 bytes of the header. The word 1 | 24 << 16 holds
    // two fields of 16 bits: one plane, and 24 bits a pixel.
    for (const std::size_t word :
         {54 + bytes, std::size_t(0), std::size_t(54), std::size_t(40), edge, edge, std::size_t(1 | 24 << 16),
          std::size_t(0), bytes, std::size_t(0), std::size_t(0), std::size_t(0), std::size_t(0)})
        AppendWord(file, std::uint32_t(word));
    for (const Colour& colour : picture.values)
        for (const float part : {colour.b, colour.g, colour.r})
            file += static_cast<char>(std::lround(std::clamp(part, 0.0f, 1.0f) * 255));
    return file;
}

std::string TgaFile(const Picture& picture) { return TgaFile(picture.size, picture.size, picture.values); }

std::string TgaFile(int width, int height, const std::vector<Colour>& pixels) {
    const auto low = [](int value) { return static_cast<char>(value); };
    const auto high = [](int value) { return static_cast<char>(value >> 8); };
    // The header has 18 bytes: type 2 is uncompressed colour, and the last two say 32 bits a
    // pixel, 8 of them alpha. The origin is at the lower left, as in Picture. Width and height
    // have 16 bits each.
    std::string file{0,  0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, low(width), high(width), low(height), high(height),
                     32, 8};
    for (const Colour& colour : pixels)
        for (const float part : {colour.b, colour.g, colour.r, colour.a})
            file += static_cast<char>(std::lround(std::clamp(part, 0.0f, 1.0f) * 255));
    return file;
}

Picture NormalsOf(Heights& heights) {
    Picture normals(heights.size);
    for (int y = 0; y < heights.size; ++y)
        for (int x = 0; x < heights.size; ++x) {
            // The slope between the two neighbours, wrapped at the edges. Level ground gives (0.5,
            // 0.5, 1); a rise of one pixel for each pixel to the right gives about (0.15, 0.5,
            // 0.85).
            const float dx = (heights.At(x - 1, y) - heights.At(x + 1, y)) / 2,
                        dy = (heights.At(x, y - 1) - heights.At(x, y + 1)) / 2,
                        half = 0.5f / std::sqrt(dx * dx + dy * dy + 1);
            normals.At(x, y) = {0.5f + dx * half, 0.5f + dy * half, 0.5f + half};
        }
    return normals;
}

Heights Clouds(int size, int coarsest, std::uint32_t seed) {
    std::mt19937 random(seed);
    Heights clouds(size);
    float strength = 0.5f;
    // Size 256 and coarsest 4 give 4, 8 and so on to 128 cells: six layers with strengths from 0.5
    // to 0.016, together 0.98, so the sum stays below 1. A coarsest above half the size gives
    // zeros.
    for (int cells = coarsest; cells <= size / 2; cells *= 2, strength /= 2) {
        Heights corners(cells);
        for (float& value : corners.values)
            value = Chance(random);
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x) {
                const float cellX = static_cast<float>(x * cells) / static_cast<float>(size),
                            cellY = static_cast<float>(y * cells) / static_cast<float>(size);
                const int i = static_cast<int>(cellX), j = static_cast<int>(cellY);
                const float u = Smooth(cellX - static_cast<float>(i)),
                            v = Smooth(cellY - static_cast<float>(j));
                clouds.At(x, y) +=
                    strength * std::lerp(std::lerp(corners.At(i, j), corners.At(i + 1, j), u),
                                         std::lerp(corners.At(i, j + 1), corners.At(i + 1, j + 1), u), v);
            }
    }
    return clouds;
}

std::vector<Plate> LayPlates(int size, int smallest, std::uint32_t seed) {
    std::mt19937 random(seed);
    std::vector<Plate> plates;
    Split(plates, 0, 0, size, size, smallest, random);
    return plates;
}

Heights PlateHeights(int size, const std::vector<Plate>& plates) {
    Heights heights(size);
    ForEachPixel(plates, [&](const Plate& plate, int x, int y) {
        const int inset = Inset(plate, x, y);
        // The edges of two neighbours make a gap two pixels wide at -2, with a step of -0.6 on
        // either side.
        float height = inset == 0 ? -2.0f : inset == 1 ? -0.6f : plate.shade * 0.4f;
        if (plate.kind == Plate::Slotted && inset > 7)
            height -= y % 8 < 4 ? 2.5f : 0;
        if (plate.kind == Plate::Hatch && (inset == 9 || inset == 10))
            height -= 1.2f;
        if (IsRivet(plate, x, y))
            height += 0.9f;
        heights.At(plate.x + x, plate.y + y) = height;
    });
    return heights;
}

Picture PaintPlates(int size, const std::vector<Plate>& plates, const Colour& paint, float wear) {
    Heights dirt = Clouds(size, 4, 7), scratches = Clouds(size, 64, 8);
    Picture picture(size);
    ForEachPixel(plates, [&](const Plate& plate, int x, int y) {
        const int inset = Inset(plate, x, y);
        // Clouds below 0.28 leave no dirt. At 0.5 and full wear this is 0.4, which takes 18
        // percent of the light and 40 percent of the gloss.
        const float soiled = wear * std::max(0.0f, dirt.At(plate.x + x, plate.y + y) * 1.8f - 0.5f);
        float light = 0.9f + 0.1f * plate.shade + 0.1f * (scratches.At(plate.x + x, plate.y + y) - 0.5f);
        light *= 1 - 0.45f * soiled;
        if (inset < 2)
            light *= 0.45f;
        else if (inset < 5)
            light *= 0.93f; // dust gathers at the edges
        // The same test as in PlateHeights, so that the dark lies in the slots. Change both
        // together.
        if (plate.kind == Plate::Slotted && inset > 7 && y % 8 < 4)
            light *= 0.35f;
        Colour colour = paint * light;
        // Set apart from the light, because multiplying a colour leaves its alpha alone. A shade
        // above 0.6 can bring the gloss over 1.
        colour.a = std::clamp(paint.a * (0.7f + 0.5f * plate.shade) * (1 - soiled), 0.0f, 1.0f);
        picture.At(plate.x + x, plate.y + y) = colour;
    });
    return picture;
}

Picture LitWindows(int size, const std::vector<Plate>& plates, std::uint32_t seed) {
    std::mt19937 random(seed);
    Picture picture(size);
    constexpr int apart = 10, rowsApart = 14;
    for (const Plate& plate : plates) {
        // Plates of other kinds draw no number here, so a change of kinds shifts the lights of the
        // plates after them.
        if (plate.kind != Plate::Plain || Chance(random) < 0.45f)
            continue;
        const Colour lamp = Mix({1, 0.82f, 0.55f}, {0.7f, 0.88f, 1}, Chance(random));
        // Windows are 5 by 4 pixels and keep clear of the edges. A plate up to 16 wide or 20 high
        // gets none.
        for (int y = 10; y + 10 < plate.height; y += rowsApart)
            for (int x = 8; x + 8 < plate.width; x += apart) {
                const float light = Chance(random) < 0.6f ? 0.35f + 0.65f * Chance(random) : 0;
                for (int j = 0; j < 4; ++j)
                    for (int i = 0; i < 5; ++i)
                        picture.At(plate.x + x + i, plate.y + y + j) = lamp * light;
            }
    }
    return picture;
}
