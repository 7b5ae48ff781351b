/*
 * Paints the textures as pictures of float colours, many of them pixel by pixel from a formula,
 * and writes them into the game's folders. MakeTextures starts it all: it lays out the plates once
 * for each scale and paints colours and bumps from the same layout, so that they fit together on a
 * model. The ending of a name decides the format: a .tga is written as it is, while a .txb goes
 * through TxbFile, which reads the TGA bytes back and adds the smaller levels.
 */
#include "content/make/noise.h"
#include "content/make/pictures.h"
#include "content/make/steps.h"
#include "engine/render/texture_image.h"

#include <algorithm>
#include <cmath>
#include <random>

// What the surfaces of the models show. All of them tile. Those with patterns hold smaller versions for the
// distance: else they would flicker there.

namespace {

std::string Chunk(const char* tag, const std::string& content) {
    std::string chunk = tag;
    // The length counts the tag and itself too, hence the 8: six words of description make 24 + 8
    // = 32. tag must have four letters.
    AppendWord(chunk, static_cast<std::uint32_t>(content.size() + 8));
    return chunk + content;
}

constexpr int size = 512;

Picture Plain(const Colour& colour) {
    Picture picture(4);
    picture.values.assign(picture.values.size(), colour);
    return picture;
}

// Hottest in the middle, for the inside of an engine.
Picture Fire() {
    Picture picture(64);
    Heights clouds = Clouds(64, 8, 5);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x)
            picture.At(x, y) = Mix({0.25f, 0.5f, 1}, {0.8f, 0.95f, 1}, clouds.At(x, y));
    return picture;
}

// The hall behind a cruiser's mouth, which is 92 metres wide and 26 high, as one sees it from 70 metres away.
Picture HangarHall() {
    constexpr int edge = 512;
    constexpr float halfWidth = 46, halfHeight = 13, eye = 70, depth = 66, bay = 11;
    const Colour wall{0.16f, 0.2f, 0.25f}, white{0.85f, 0.95f, 1}, yellow{0.6f, 0.42f, 0.05f},
        red{0.9f, 0.1f, 0.05f};
    Picture picture(edge);
    for (int row = 0; row < edge; ++row)
        for (int column = 0; column < edge; ++column) {
            // The pixel's place in the mouth, in metres from its middle; row 0 is at the floor.
            // The half pixel keeps both values away from 0, as the divisions below need: columns
            // 255 and 256 give -0.09 and 0.09.
            const float across = ((static_cast<float>(column) + 0.5f) * 2 / edge - 1) * halfWidth,
                        up = ((static_cast<float>(row) + 0.5f) * 2 / edge - 1) * halfHeight;
            // The line of sight goes on until it meets a wall.
            const float toSide = halfWidth / std::abs(across), toTop = halfHeight / std::abs(up),
                        toBack = 1 + depth / eye, way = std::min({toSide, toTop, toBack});
            const N5mVector at{across * way, up * way, (way - 1) * eye};
            const float inBay = std::abs(std::remainder(at.z, bay)), // from the nearest rib
                lit = (0.7f + 0.5f * inBay / bay) * (0.8f + 0.2f * Roughness(at * 0.4f, 3));
            Colour colour = wall * lit;
            // Comparing floats for equality works here because min returns one of the three values
            // unchanged.
            if (way == toBack) {
                const bool isDoor =
                    std::abs(at.x) < 15 && at.y<6, isEdge = std::abs(at.x)> 13.5f || at.y > 4.5f;
                // fmod keeps the sign of its input. The 100 holds the sum above 0 on the whole
                // wall, so the stripes stay evenly wide across the middle.
                const bool isStripe = std::fmod(at.x + at.y + 100, 3.0f) < 1.5f;
                colour = !isDoor ? colour * 0.8f : isEdge ? (isStripe ? yellow : wall * 0.3f) : colour * 1.5f;
                if (at.y > 9 && at.y < 10 && std::abs(std::remainder(at.x, 16.0f)) < 5)
                    colour = white;
            } else if (way == toTop && up > 0) {
                if (std::abs(std::remainder(at.x, 23.0f)) < 4 && inBay > 4)
                    colour = white;
            } else if (way == toTop) {
                const float aside = std::abs(std::abs(at.x) - 17);
                colour = aside < 0.6f                            ? yellow
                         : std::abs(at.x) < 0.5f && inBay > 2.5f ? white * 0.6f
                                                                 : colour * 1.3f;
            } else {
                colour = inBay < 1 ? colour * 0.45f : std::abs(at.y + 4) < 0.5f ? red : colour;
            }
            picture.At(column, row) = colour;
        }
    return picture;
}

// Dark wafers between bright wires.
Picture SolarCells() {
    Picture picture(256);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) {
            // Cells are numbered from 0 to 31, eight in a row. cell * 7 % 11 scatters the
            // brightness between 0.8 and 1.2, so that neighbours differ: cells 0, 1 and 2 get 0.8,
            // 1.08 and 0.92.
            const int cell = x / 32 + y / 64 * 8;
            const bool gap = x % 32 < 2 || y % 64 < 2, wire = x % 8 == 5;
            const Colour wafer =
                Colour{0.035f, 0.06f, 0.17f, 1} * (0.8f + 0.4f * static_cast<float>(cell * 7 % 11) / 10);
            picture.At(x, y) = gap ? Colour{0.35f, 0.36f, 0.38f, 0.5f} : wire ? wafer * 1.6f : wafer;
        }
    return picture;
}

// What a gate shows from afar: light that runs round and into it. Nothing of it at the rim.
Picture Portal() {
    Picture picture(256);
    Heights clouds = Clouds(256, 6, 31);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) {
            const float u = (static_cast<float>(x) - 127.5f) / 127.5f,
                        v = (static_cast<float>(y) - 127.5f) / 127.5f;
            const float r = std::hypot(u, v), angle = std::atan2(v, u);
            // The angle jumps by a full turn at one side. A whole number of arms hides this, as 5
            // full turns bring the sine back to the same value; 4.5 would leave a seam.
            const float arms = 0.5f + 0.5f * std::sin(5 * angle + 9 * std::sqrt(r) + 3 * clouds.At(x, y));
            const float light = (0.2f + 0.5f * arms * clouds.At(x, y)) * (0.35f + 0.65f * r * r);
            picture.At(x, y) = {0.35f * light, 0.75f * light, light, 1};
        }
    return picture;
}

// A net of light, six-sided.
Picture ShieldNet() {
    Picture picture(64);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x) {
            // The distance to the edge of the nearest of two lattices of cells.
            const auto edge = [&](float dx, float dy) {
                const float u = std::abs(std::remainder(static_cast<float>(x) / 64 + dx, 1.0f)),
                            v = std::abs(std::remainder(static_cast<float>(y) / 64 + dy, 1.0f)) * 0.6f;
                return std::max(u, u * 0.5f + v * 1.45f);
            };
            // The two lattices are half a tile apart, and where both distances are equal lies the
            // border between their cells. The line fades out at a difference of 1 / 14. remainder
            // measures to the nearest repeat, which lets the net tile.
            const float line = std::clamp(1 - std::abs(edge(0, 0) - edge(0.5f, 0.5f)) * 14, 0.0f, 1.0f);
            picture.At(x, y) = Colour{0.25f, 0.6f, 1, 1} * (0.1f + 0.9f * line);
        }
    return picture;
}

// A ring that spreads from the middle; black at the edges, which go on for ever.
Picture Ripples() {
    Picture picture(128);
    for (int y = 0; y < 128; ++y)
        for (int x = 0; x < 128; ++x) {
            // Along the edges r is at least 63.5 / 62 = 1.02, so they stay black. 9.4 is about
            // three half turns: the squared sine gives three rings, near r 0.17, 0.5 and 0.83,
            // weaker outwards.
            const float r = std::hypot(static_cast<float>(x) - 63.5f, static_cast<float>(y) - 63.5f) / 62;
            const float light = r < 1 ? std::pow(std::sin(r * 9.4f), 2.0f) * (1 - r) : 0;
            picture.At(x, y) = Colour{0.4f, 0.75f, 1, 1} * light;
        }
    return picture;
}

// Light that runs along x.
Picture Streaks() {
    constexpr int edge = 128;
    Picture picture(edge);
    for (Colour& colour : picture.values)
        colour = {0.75f, 0.88f, 1, 0};
    std::mt19937 random(77);
    const auto below = [&random](int limit) { return static_cast<int>(random() % unsigned(limit)); };
    for (int streak = 0; streak < 26; ++streak) {
        // The seed is fixed, so the streaks are the same on each run; one more draw here would
        // change those that follow.
        const int from = below(edge), y = below(edge), length = 12 + below(40);
        const float brightness = 1 + 0.1f * static_cast<float>(below(25));
        for (int i = 0; i < length; ++i) {
            const float along = static_cast<float>(i) / static_cast<float>(length - 1);
            // along * (1 - along) is 0 at both ends and at most 0.25 between, so alpha does not
            // pass 0.85 even at the greatest brightness, 3.4. A streak that leaves at one side
            // goes on at the other. Where two meet, the later one replaces the earlier.
            picture.At((from + i) % edge, y).a = brightness * along * (1 - along);
        }
    }
    return picture;
}

} // namespace

std::string TxbFile(const std::string& tga, std::uint32_t leftOut) {
    TextureImage image;
    if (!image.Read(tga, "picture.tga") || !image.Convert(ImageARGB32) || !image.BuildMipChain(0))
        throw std::runtime_error("a texture can't be made smaller");
    // The first leftOut levels, the largest, are skipped in the pixels and in the count, while
    // width and height stay those of the full picture. leftOut must be below mipCount, because the
    // subtraction is unsigned.
    const std::size_t start = ImageLevelOffset(image.code, leftOut, image.width, image.height);
    std::string description;
    for (const std::uint32_t word :
         {FormatBitOfImage(image.code), image.width, image.height, image.mipCount - leftOut, 0u, 0u})
        AppendWord(description, word);
    const std::string pixels(image.pixels.begin(), image.pixels.end());
    return Chunk("TXTR", Chunk("DESC", description) + Chunk("TEXB", pixels.substr(start)));
}

void MakeTextures(const Path& game) {
    const Path folder = game / "Models" / "Textures";
    const auto write = [&](const Path& name, const Picture& picture) {
        WriteBytes(folder / name, name.extension() == ".txb" ? TxbFile(TgaFile(picture)) : TgaFile(picture));
    };
    const auto normals = [](Heights heights) { return NormalsOf(heights); };
    // What is painted from plates goes with plates_bumps.txb, and what is painted from small with
    // small_plates_bumps.txb; the seams of one layout do not fit the bumps of the other.
    const std::vector<Plate> plates = LayPlates(size, 48, 3), small = LayPlates(size, 20, 4);

    write("plates_bumps.txb", normals(PlateHeights(size, plates)));
    write("hull.txb", PaintPlates(size, plates, {0.62f, 0.64f, 0.67f, 0.45f}, 0.6f));
    write("paint.txb", PaintPlates(size, plates, {0.72f, 0.2f, 0.08f, 0.6f}, 0.5f));
    write("steel.txb", PaintPlates(size, plates, {0.3f, 0.35f, 0.43f, 0.6f}, 0.6f));
    write("teal.txb", PaintPlates(size, plates, {0.06f, 0.5f, 0.46f, 0.6f}, 0.5f));
    write("sand.txb", PaintPlates(size, plates, {0.58f, 0.51f, 0.36f, 0.35f}, 0.7f));
    write("umber.txb", PaintPlates(size, plates, {0.3f, 0.17f, 0.08f, 0.4f}, 0.6f));
    write("shell.txb", PaintPlates(size, plates, {0.2f, 0.17f, 0.16f, 0.65f}, 0.6f));
    write("venom.txb", PaintPlates(size, plates, {0.52f, 0.54f, 0.07f, 0.6f}, 0.6f));
    write("stripes.txb", PaintPlates(size, plates, {0.85f, 0.6f, 0.1f, 0.4f}, 0.9f));
    write("windows.txb", LitWindows(size, plates, 6));
    write("small_plates_bumps.txb", normals(PlateHeights(size, small)));
    write("machinery.txb", PaintPlates(size, small, {0.2f, 0.21f, 0.23f, 0.7f}, 0.7f));
    write("black.tga", Plain({0.02f, 0.02f, 0.02f, 0.2f}));
    write("glass.tga", Plain({0.02f, 0.035f, 0.05f, 0.75f}));
    write("solar_cells.txb", SolarCells());
    write("hangar_hall.txb", HangarHall());
    write("fire.tga", Fire());
    write("portal.tga", Portal());
    write("shield_net.tga", ShieldNet());
    WriteBytes(game / "Models" / "Deposit" / "ripples.tga", TgaFile(Ripples()));
    write("streaks.tga", Streaks());
    write("lamps.tga", Plain({0.55f, 0.85f, 1}));
    write("red_lamps.tga", Plain({1, 0.12f, 0.08f}));
    write("green_lamps.tga", Plain({0.15f, 1, 0.25f}));
    write("yellow_lamps.tga", Plain({1, 0.8f, 0.1f}));
}
