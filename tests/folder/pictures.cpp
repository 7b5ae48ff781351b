/*
 * Computes textures from formulas and writes them as TGA files below the folder's Lantern
 * directory. A painter turns a point between 0 and 1 into a colour; PaintFolder asks it once for
 * each pixel, row by row, and passes the pixels to WriteTga. Painters keep no state and take their
 * grain from the coordinates, so a second run paints the same pictures. The height map and the
 * globe share the tests for land and woods, so a change to those bounds moves the coast in both.
 */
#include "tests/folder/pictures.h"

#include "planets/global_texture.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <functional>
#include <vector>

namespace {

// Colours are 0xAARRGGBB; x goes from left to right and y from the bottom to the top, both from 0 to 1.
using Painter = std::function<std::uint32_t(float x, float y)>;

// Alpha is 0xFF throughout, and Ground hands it on unchanged.
constexpr std::uint32_t Sea = 0xFF1C4878, Meadow = 0xFF6E9A3C, Wood = 0xFF24502A, Rock = 0xFF8C8478,
                        Snow = 0xFFE6ECF0, Dust = 0xFFA08C74, Brass = 0xFFC89848, Dark = 0xFF343C48;

// A hash of the point: the sine is blown up and just its fraction kept, so close points get
// unrelated values from 0 to 1, and the same point gets the same value again.
float Grain(float x, float y) {
    const float value = std::sin(x * 1271.1f + y * 3117.7f) * 43758.5453f;
    return value - std::floor(value);
}

// Large and small waves that go on at the edges.
float Waves(float x, float y) {
    float sum = 0.5f;
    for (const float count : {2.0f, 5.0f, 11.0f}) {
        // Whole numbers of turns between 0 and 1 make opposite edges meet. A count of 2.5 would
        // show a seam.
        const float round = 6.2831853f * count;
        sum +=
            0.4f / count * std::sin(round * x + 2 * std::sin(6.2831853f * y)) * std::cos(round * y + count);
    }
    // The waves add at most 0.2 + 0.08 + 0.036, and the grain 0.05, so the sum stays between about
    // 0.13 and 0.87.
    return std::clamp(sum + 0.1f * (Grain(x, y) - 0.5f), 0.0f, 1.0f);
}

// A colour that isn't everywhere the same, as no ground is.
Painter Ground(std::uint32_t colour) {
    // The colour is captured by value because the painter is called after Ground has returned.
    return [colour](float x, float y) {
        const float light = 0.85f + 0.15f * Grain(x, y);
        std::uint32_t mixed = colour & 0xFF000000;
        // The light is at most 1, so no channel spills into the next one: 72 at light 0.85 becomes
        // 61.
        for (const int shift : {0, 8, 16})
            mixed |= std::uint32_t(float(colour >> shift & 255) * light) << shift;
        return mixed;
    };
}

// The places in pictures.h rest on these bounds. With 180 degrees to a side, latitude 12 and
// longitude 40 are y 0.57 and x 0.22, in the woods; longitude 85 is x 0.47, still land but beyond
// the woods' 0.36.
bool IsLand(float x, float y) { return x > 0.08f && x < 0.6f && y > 0.47f && y < 0.85f; }
bool IsWood(float x, float y) { return IsLand(x, y) && x < 0.36f; }

// Red is height, green land, blue woods.
std::uint32_t Map(float x, float y) {
    if (!IsLand(x, y))
        return 0xFF320000;
    // Hills go from 0 to 1, so red goes from 90 to 160 on land, above the 50 of the sea.
    const float hills = 0.5f + 0.5f * std::sin(x * 60) * std::sin(y * 50);
    return 0xFF00FF00 | std::uint32_t(90 + 70 * hills) << 16 | (IsWood(x, y) ? 255 : 0);
}

// The globe's picture stands upside down to the map, hence 1 - y.
std::uint32_t Globe(float x, float y) { return IsWood(x, 1 - y) ? Wood : IsLand(x, 1 - y) ? Meadow : Sea; }

// Light of the air by how much of the sky it hides, and upwards by the sun's height; over the ground by how
// steep the look is, and the alpha is what the air lets through.
std::uint32_t Air(float hidden, float sun, float alpha) {
    // Dark up to a sun of 0.4, full from about 0.73; at 0.5 the factor is 0.3.
    const float light = hidden * std::clamp(sun * 3 - 1.2f, 0.0f, 1.0f);
    const auto part = [](float value) { return std::uint32_t(value * 255); };
    return part(alpha) << 24 | part(light * 0.7f) << 16 | part(light * 0.8f) << 8 | part(light);
}
std::uint32_t AirBeside(float x, float y) { return Air(x, y, x); }
std::uint32_t AirOver(float x, float y) {
    // The 0.05 keeps the quotient finite at x = 0, where about 0.86 of the sky is hidden; at x = 1
    // it is 0.09.
    const float hidden = 1 - std::exp(-0.1f / (x + 0.05f));
    return Air(hidden, y, 1 - hidden);
}

// Each cell of the instruments' picture shows its own number: 24 to 33 are the digits.
std::uint32_t Digits(float x, float y) {
    static constexpr std::uint16_t glyphs[] = {075557, 026227, 071747, 071717, 055711,
                                               074717, 074757, 071111, 075757, 075717};
    // Cells are counted from the top left, eight to a row: x 0.1 and y 0.55 give 0 + 8 * 3 = 24,
    // the first digit.
    const int cell = int(x * 8) + 8 * int((1 - y) * 8);
    // A cell is 5 units wide and 7 high; taking 1 off leaves a margin around a glyph of 3 by 5.
    const float left = (x * 8 - std::floor(x * 8)) * 5 - 1,
                top = ((1 - y) * 8 - std::floor((1 - y) * 8)) * 7 - 1;
    const bool isDigit = cell >= 24 && cell < 34;
    if (!isDigit) // a gauge: the further, the fuller
        return left > -0.5f && left < 3.5f && top > 5 - float(cell) / 4 && top < 5.5f ? 0xFF60FFE0 : 0;
    // Must come before the casts below: int(-0.5f) is 0 and would draw the first column into the
    // margin.
    if (left < 0 || left >= 3 || top < 0 || top >= 5)
        return 0;
    // Bit 14 is the top left dot and bit 0 the bottom right one, so an octal digit holds one row.
    return glyphs[cell - 24] >> (14 - int(left) - 3 * int(top)) & 1 ? 0xFF60FFE0 : 0;
}

} // namespace

void PaintFolder(const std::string& folder) {
    std::filesystem::create_directories(folder + "/Lantern/Brume/forest");
    const auto paint = [&](const std::string& name, int size, const Painter& painter) {
        std::vector<std::uint32_t> pixels;
        // Row 0 is the bottom one, since y grows upwards; the added half samples the middle of a
        // pixel.
        for (int row = 0; row < size; ++row)
            for (int column = 0; column < size; ++column)
                pixels.push_back(
                    painter((float(column) + 0.5f) / float(size), (float(row) + 0.5f) / float(size)));
        WriteTga(folder + "/Lantern/" + name + ".tga", size, size, pixels);
    };
    paint("Brume/GlobalInfoMap", 128, Map);
    paint("Brume/globe", 256, Globe);
    // Multiplying by 0x10101 copies a byte into three channels: 0x7F becomes 0x7F7F7F.
    paint("Brume/noise", 128,
          [](float x, float y) { return 0xFF000000 | std::uint32_t(Waves(x, y) * 255) * 0x10101; });
    paint("Brume/rim", 64, AirBeside);
    paint("Brume/air", 64, AirOver);
    for (const auto& [name, colour] : {std::pair{"sea", Sea},
                                       {"rock", Rock},
                                       {"meadow", Meadow},
                                       {"tert", Meadow},
                                       {"terd", Wood},
                                       {"terd1", Rock},
                                       {"ters", Dust},
                                       {"detail", Snow}})
        paint(std::string("Brume/") + name, 64, Ground(colour));
    paint("Brume/forest/tree", 64,
          [](float x, float y) { return std::abs(x - 0.5f) < (1 - y) * 0.45f ? 0xFF2C6030 : 0u; });
    paint("Brume/forest/shadow", 16, [](float, float) { return 0x80000000; });
    paint("Cinder/dust", 64, Ground(Dust));
    paint("Cinder/hills", 64, [](float x, float y) {
        const float height = 0.5f + 0.5f * std::sin(x * 25.13f) * std::cos(y * 18.85f);
        return 0xFF000000 | std::uint32_t(height * 255) * 0x10101;
    });
    paint("Heron/hull", 32, Ground(Brass));
    paint("Heron/frame", 32, Ground(Dark));
    paint("Heron/digits", 128, Digits);
    paint("Heron/ball", 32, [](float, float) { return 0xFF103048; });
    paint("Heron/point", 32, [](float, float) { return 0xFFFFFFFF; });
    paint("Heron/cursor_nav", 32, [](float x, float y) {
        // A ring between the radii 0.34 and 0.46, transparent elsewhere.
        return std::abs(std::hypot(x - 0.5f, y - 0.5f) - 0.4f) < 0.06f ? 0xFFFFFFFF : 0u;
    });
    paint("Quay/wall", 32, Ground(Rock));
    paint("Quay/Beam", 32, [](float, float) { return 0xFF80FFC0; });
}
