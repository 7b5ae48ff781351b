/*
 * Prepares the ground's textures and the shader constants that go with them. For each season
 * LoadLayers reduces four pictures to one byte a pixel, a place on a line between two colours, and
 * packs them into the channels of one texture; the ends of the lines go to the shaders through
 * DefineConstants. PaintRelief turns the map's relief into a texture of heights, slopes and bumps
 * and finds the steepness that DefineConstants writes out too. The two setters send what changes
 * with the camera and the place.
 */
#include "planets/terrain_materials.h"

#include "engine/render/shader_pair.h"
#include "engine/render/texture_loading.h"
#include "planets/globe.h"
#include "platform/files.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr float LayersPart = 0.66f; // what they cover of the colours that the land has from space

using Colour3 = std::array<double, 3>;

double Dot(const Colour3& a, const Colour3& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

// The colours of a picture as points of a line, from its dark end to its light one.
struct ColourLine {
    // In parts of 1 and in the order of the image's bytes. A pixel's colour is about dark +
    // lighter * value / 255.
    Colour3 dark{}, lighter{};
    std::vector<std::uint8_t> values;
};

// The line along which they differ most.
Colour3 FindWay(const TextureImage& image, const Colour3& middle) {
    // Sums of products of the differences from the mean, without dividing by the count: only the
    // direction matters. Multiplying a vector by this table again and again turns it towards the
    // widest spread.
    double spread[3][3] = {};
    for (std::size_t i = 0; i < image.pixels.size(); i += 4)
        for (std::size_t row = 0; row < 3; ++row)
            for (std::size_t column = 0; column < 3; ++column)
                spread[row][column] +=
                    (image.pixels[i + row] - middle[row]) * (image.pixels[i + column] - middle[column]);
    // The result never points against this start, whose parts are all positive, so the far end of
    // the line tends to be the lighter one.
    Colour3 way{1, 0.8, 0.5}; // uneven: colours that differ in no light lie across an even one
    for (int round = 0; round < 16; ++round) {
        Colour3 next{};
        for (std::size_t row = 0; row < 3; ++row)
            for (std::size_t column = 0; column < 3; ++column)
                next[row] += spread[row][column] * way[column];
        const double length = std::sqrt(Dot(next, next));
        // Without any spread the way is zero; FindLine then gets farthest = 0, the mean as dark,
        // nothing as lighter and 128 for each pixel.
        if (length == 0)
            return {0, 0, 0};
        for (std::size_t part = 0; part < 3; ++part)
            way[part] = next[part] / length;
    }
    return way;
}

// Greys of 100 and 200 in equal number have the middle 150 and lie 86.6 from it along the way.
// That makes dark 100 / 255, lighter 100 / 255 and the values 0 and 255.
ColourLine FindLine(const TextureImage& image) {
    ColourLine line;
    const std::size_t count = image.pixels.size() / 4;
    Colour3 middle{};
    for (std::size_t i = 0; i < count; ++i)
        for (std::size_t part = 0; part < 3; ++part)
            middle[part] += image.pixels[i * 4 + part] / static_cast<double>(count);
    const Colour3 way = FindWay(image, middle);
    std::vector<double> places(count);
    double farthest = 0;
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint8_t* pixel = &image.pixels[i * 4];
        places[i] = Dot({pixel[0] - middle[0], pixel[1] - middle[1], pixel[2] - middle[2]}, way);
        farthest = std::max(farthest, std::abs(places[i]));
    }
    // The line reaches equally far to both sides of the mean, so one end may lie beyond all
    // pixels, even outside 0 to 1.
    for (std::size_t part = 0; part < 3; ++part) {
        line.dark[part] = (middle[part] - way[part] * farthest) / 255;
        line.lighter[part] = 2 * way[part] * farthest / 255;
    }
    line.values.reserve(count);
    for (const double place : places)
        line.values.push_back(
            static_cast<std::uint8_t>(farthest > 0 ? std::lround((place / farthest + 1) * 127.5) : 128));
    return line;
}

// Takes four bytes for each pixel of a square, in the order blue, green, red, alpha.
TextureHolder MakeTexture(std::uint32_t size, std::vector<std::uint8_t> pixels) {
    TextureImage image;
    image.width = image.height = size;
    image.mipCount = 1;
    image.code = ImageARGB32;
    image.pixels = std::move(pixels);
    return TextureHolder(CreateTextureFromImage(image, 0, ImageARGB32, 0));
}

float ReadDistance(const std::string& folder, const char* key, float other) {
    return std::clamp(ReadPlanetNumber(folder, key, other), 0.0f, 100000.0f);
}

// Rounded to halves: 2.3 becomes 2.5.
double ReadTiles(const std::string& folder, const char* key, float other) {
    return std::clamp(std::round(ReadPlanetNumber(folder, key, other) * 2) / 2, 0.5f, 256.0f);
}

} // namespace

TerrainMaterialSet::TerrainMaterialSet(const std::string& folder, const GroundMap& map)
    : nearTiles(static_cast<float>(ReadTiles(folder, "fTNear", 16)))
    , farTiles(static_cast<float>(ReadTiles(folder, "fTFar", 2)))
    , detailTiles(static_cast<float>(ReadTiles(folder, "fTDetail", 32)))
    , nearEnd(ReadDistance(folder, "bNear", 2000))
    , farBegin(ReadDistance(folder, "bFar", 4000))
    , layers{LoadLayers(folder, ".tga"), LoadLayers(folder, "_winter.tga")}
    , repeats{map.GetHills()[0].repeats, map.GetHills()[1].repeats}
    , snowHigher(static_cast<float>(map.GetTreeLine() - GroundMap::LowestTreeLine)) {
    // DefineConstants divides by the difference of the two, which therefore must not be zero.
    farBegin = std::max(farBegin, nearEnd + 1);
    // Comes after the initialisers because it reads repeats. Without bumps the relief stays null
    // and its steepness 0.
    if (map.HasBumps())
        PaintRelief(map);
}

// Without the first one there are none, and planets without such a ground or season don't have it.
TerrainMaterialSet::Layers TerrainMaterialSet::LoadLayers(const std::string& folder, const char* ending) {
    Layers layers;
    TextureImage images[4];
    std::uint32_t size = 0;
    constexpr std::uint32_t longest = 4096; // pixels: all together take 64 MB
    constexpr const char* names[] = {"tert", "terd", "terd1", "ters"};
    if (!FileExists(folder + names[0] + ending))
        return layers;
    for (int i = 0; i < 4; ++i) {
        TextureImage& image = images[i];
        if (!LoadPixels((folder + names[i] + ending).c_str(), image, longest)) {
            if (i == 0)
                return layers;
            // A missing picture is replaced by the first, which is why that one must be loaded
            // before the others.
            image = images[0];
        }
        size = std::max({size, image.width, image.height}); // pulled into a square
    }
    std::vector<std::uint8_t> pixels(std::size_t(size) * size * 4);
    constexpr std::size_t places[] = {2, 1, 0, 3}; // of red, green, blue and alpha
    for (std::size_t i = 0; i < 4; ++i) {
        const ColourLine line = FindLine(images[i]);
        for (std::size_t part = 0; part < 3; ++part) {
            // The image has blue first and the shaders want red first, so the order is turned
            // round. The fourth part stays 0.
            layers.dark[i][2 - part] = static_cast<float>(line.dark[part]);
            layers.lighter[i][2 - part] = static_cast<float>(line.lighter[part]);
        }
        const std::size_t width = images[i].width, height = images[i].height;
        // Each picture is stretched to the common square by taking the nearest pixel before it,
        // with whole numbers only.
        for (std::size_t y = 0; y < size; ++y)
            for (std::size_t x = 0; x < size; ++x)
                pixels[(y * size + x) * 4 + places[i]] =
                    line.values[y * height / size * width + x * width / size];
    }
    layers.picture = MakeTexture(size, std::move(pixels));
    return layers;
}

// Its slopes are those of the heights that GroundMap makes of it.
void TerrainMaterialSet::PaintRelief(const GroundMap& map) {
    const GroundMap::Picture &heights = map.GetRelief(), &bumps = map.GetBumps();
    const int size = heights.size;
    // Rows go on at the edges: -1 is the last one and size the first.
    const auto row = [&](int y) { return &heights.values[std::size_t((y + size) % size * size)]; };
    struct Slope {
        float east, north;
    };
    std::vector<Slope> slopes;
    slopes.reserve(heights.values.size());
    double squares = 0;
    for (int y = 0; y < size; ++y) {
        const float *below = row(y - 1), *here = row(y), *above = row(y + 1);
        for (int x = 0; x < size; ++x) {
            const int left = x > 0 ? x - 1 : size - 1, right = x + 1 < size ? x + 1 : 0;
            // Differences across two pixels, weighted 1, 4, 1 as by a uniform cubic B-spline: the
            // weights' sum of 6 times the two pixels gives 12. Heights that rise by 0.01 a pixel
            // in a picture of 256 give 2.56 for a whole repeat.
            const auto difference = [size](float a, float b, float c) {
                return (a + 4 * b + c) / 12 * static_cast<float>(size);
            };
            slopes.push_back(
                {difference(below[right] - below[left], here[right] - here[left], above[right] - above[left]),
                 difference(above[left] - below[left], above[x] - below[x], above[right] - below[right])});
            squares += slopes.back().east * slopes.back().east + slopes.back().north * slopes.back().north;
        }
    }
    // Four times the root mean square of a slope's part; dividing by size stands for the root of
    // the pixel count. The lower bound keeps a flat relief from dividing by zero.
    const double steepest = std::max(4 * std::sqrt(squares / 2) / size, 1e-6);
    const auto toByte = [](double value) {
        return static_cast<std::uint8_t>(std::clamp(value, 0.0, 1.0) * 255 + 0.5);
    };
    std::vector<std::uint8_t> pixels;
    pixels.reserve(slopes.size() * 4);
    for (std::size_t i = 0; i < slopes.size(); ++i) {
        const double u = (static_cast<double>(i % std::size_t(size)) + 0.5) / size,
                     v = (static_cast<double>(i / std::size_t(size)) + 0.5) / size;
        // Blue is the height, green the slope to the north, red the slope to the east and alpha
        // the bumps. No slope is stored as 128, the steepest as 255, and toByte cuts off what is
        // steeper.
        for (const double value : {double(heights.values[i]), 0.5 + slopes[i].north / steepest / 2,
                                   0.5 + slopes[i].east / steepest / 2, bumps.Sample(u, v)})
            pixels.push_back(toByte(value));
    }
    relief = MakeTexture(static_cast<std::uint32_t>(size), std::move(pixels));
    // One picture serves both the coarse and the fine hills; only their heights and repeats make
    // the steepness differ.
    for (std::size_t i = 0; i < 2; ++i)
        steepness[i] =
            static_cast<float>(2 * steepest * map.GetHills()[i].height * repeats[i] / map.GetHalfRound());
}

void TerrainMaterialSet::SetVertexConstants(const GroundMap::Place& reliefStart) const {
    // Turned by the smaller angle of a triangle with the sides 3, 4 and 5: so they go on together after some
    // patches.
    const float farAway = farTiles / PatchLength;
    // Only the fraction of a repeat is sent, taken in double, as a float of the whole count would
    // lose fine places.
    const auto begin = [](double start, double count) {
        return static_cast<float>(start * count - std::floor(start * count));
    };
    const auto coarse = static_cast<float>(repeats[0]), fine = static_cast<float>(repeats[1]);
    const float constants[3][4] = {{0.8f * farAway, snowHigher, 0.6f * farAway, -0.6f * farAway},
                                   {coarse, coarse, fine, fine},
                                   {begin(reliefStart.u, repeats[0]), begin(reliefStart.v, repeats[0]),
                                    begin(reliefStart.u, repeats[1]), begin(reliefStart.v, repeats[1])}};
    DevSetVertexShaderConstants(12, constants[0], 3);
}

std::string TerrainMaterialSet::DefineConstants(Season season) const {
    const float nearer = 1 / (farBegin - nearEnd);
    // The first two numbers make a line over the distance: 1 at nearEnd, 0 at farBegin. For 2000
    // and 4000 they are -0.0005 and 2, which gives 0.5 at 3000 metres. A season without layers
    // gets 0 as their part.
    std::string text =
        DefineConstant(4, {-nearer, farBegin * nearer, GetDetailRepeats(), Has(season) ? LayersPart : 0}) +
        DefineConstant(14, {steepness[0], steepness[1], 0, 0});
    for (unsigned i = 0; i < 4; ++i)
        text +=
            DefineConstant(6 + i, layers[season].dark[i]) + DefineConstant(10 + i, layers[season].lighter[i]);
    return text;
}

void TerrainMaterialSet::SetPixelConstants(Season season, const TVector<double>& camera, double height,
                                           const N5mVector& towardsSun, bool isPolar) const {
    // Y is the planet's axis, so this east lies level and square to the camera's direction;
    // crossed with up it gives north.
    TVector<double> up, east{-camera.z, 0, camera.x}, north;
    TVector<double>::GetNormalized(up, camera);
    // The cosine of the latitude: circles of latitude shrink by it, so at 60 degrees its inverse
    // is 2. The bound holds the inverse at 100 or less near a pole.
    const double narrow = isPolar ? 1 : std::max(std::hypot(up.x, up.z), 0.01);
    TVector<double>::GetNormalized(east, east);
    east.Cross(north, up);
    // Above a pole east has no firm direction, so X and Z are used instead, less their parts along
    // up, which lays them on the ground.
    if (isPolar) { // along the axes of the planet
        east = TVector<double>{1, 0, 0} - up * up.x;
        north = TVector<double>{0, 0, 1} - up * up.z;
    }
    const TVector<double> sun = Widen(towardsSun);
    // Patches of snow are seen in full up to 8 km and at 0.2 from 35 km on; halfway, at 21.5 km,
    // it is 0.6.
    const auto above = static_cast<float>(std::clamp((height - 8) / 27, 0.0, 1.0));
    const float constant[4] = {static_cast<float>(east.DotWith(sun)), static_cast<float>(north.DotWith(sun)),
                               static_cast<float>(1 / narrow),
                               season == Summer ? 1.0f : std::lerp(1.0f, SnowPatchesFromAbove, above)};
    DevSetPixelShaderConstants(5, constant, 1);
}
