/*
 * Prepares the seven pictures of a moon's ground and the shader constants that go with them. The
 * constructor turns heights into normal maps, loads the colours, and has LoadKinds pack the
 * lightness of four kinds of ground into one texture, with fitted lines to get their colours back.
 * For drawing, Bind sets the pictures in the order of the enum and GetLook gives constants for the
 * height of the eye, fading layers in and out; Unbind clears the samplers afterwards.
 */
#include "planets/mountain_surface.h"

#include "engine/render/texture_loading.h"
#include "planets/globe.h"
#include "planets/ground_map.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace {

// Each value is both an index into pictures and the number of a sampler, so the order has to agree
// with the pixel shader and the count with PictureCount.
enum : DWORD { LandSlopes, LandColours, Pole, Craters, KindsOfGround, Details, NearColours };

constexpr float LocalDepth = 0.055f; // of what lies on the ground, in parts of its picture's width
constexpr float LandDepth = 0.04f;   // the same for the map, as it looks from space: steeper than it is
constexpr std::uint32_t LongestSide = 4096; // of the ground's pictures: all together take 64 MB

TextureImage MakeImage(int width, int height) {
    TextureImage image;
    image.width = static_cast<std::uint32_t>(width);
    image.height = static_cast<std::uint32_t>(height);
    image.mipCount = 1;
    image.code = ImageWork;
    image.pixels.resize(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * 4);
    return image;
}

// Empty when there is none.
TextureImage Load(const std::string& folder, const char* key, std::uint32_t longest = ~0u) {
    // A missing key and a failed read end alike, so callers need only ask whether pixels is empty.
    TextureImage image;
    const std::string path = ReadPlanetPicture(folder, key);
    if (path.empty() || !LoadPixels(path.c_str(), image, longest))
        image.Clear();
    return image;
}

TextureHolder MakeTexture(TextureImage image) {
    return TextureHolder(CreateTextureFromImage(image, 0, ImageARGB32, 0));
}

TextureImage MakePlain(std::array<std::uint8_t, 4> colour) { // blue, green, red, alpha
    TextureImage image = MakeImage(1, 1);
    std::ranges::copy(colour, image.pixels.begin());
    return image;
}

// Rounds to the nearest and clamps first, as a value out of range would not fit a byte: 0.5 gives
// 128.
std::uint8_t ColourByte(float value) {
    return static_cast<std::uint8_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f);
}

// The normals of a landscape, with its heights as alpha. The depth is given in parts of its width. Neighbours
// across may be farther away than those upwards.
template <class Height, class Aside>
TextureHolder MakeSlopes(const GroundMap::Picture& land, float depth, Height heightAt, Aside asideAt) {
    // These are the bytes that the loop below would write for flat ground of middle height: a
    // normal straight up.
    if (land.size == 0)
        return MakeTexture(MakePlain({255, 128, 128, 128}));
    TextureImage image = MakeImage(land.size, land.size);
    // The differences below span two texels, each 1 / size of the width, so heights are scaled by
    // depth * size / 2: 10.24 for a depth of 0.04 and 512 texels.
    const float scale = depth * static_cast<float>(land.size) / 2;
    std::uint8_t* pixel = image.pixels.data();
    for (int y = 0; y < land.size; ++y)
        for (int x = 0; x < land.size; ++x, pixel += 4) {
            const int aside = asideAt(y);
            // The normal is (dx, dy, 1) divided by its length, then moved from -1 to 1 into 0 to
            // 1. Doing both at once is why half starts from 0.5.
            const float dx = (heightAt(x - aside, y) - heightAt(x + aside, y)) * scale,
                        dy = (heightAt(x, y - 1) - heightAt(x, y + 1)) * scale,
                        half = 0.5f / std::sqrt(dx * dx + dy * dy + 1);
            pixel[0] = ColourByte(0.5f + half);
            pixel[1] = ColourByte(0.5f + dy * half);
            pixel[2] = ColourByte(0.5f + dx * half);
            pixel[3] = ColourByte(heightAt(x, y));
        }
    return MakeTexture(std::move(image));
}

// Of a picture that is repeated.
TextureHolder MakeSlopes(const GroundMap::Picture& picture, float depth) {
    return MakeSlopes(
        picture, depth, [&](int x, int y) { return picture.At(x, y); }, [](int) { return 1; });
}

TextureHolder MakeLandSlopes(const GroundMap::Picture& land) {
    // Beyond the poles there is no land, so y stops at the edge rows, while x goes on unclamped,
    // even below 0, round the globe.
    const auto heightAt = [&](int x, int y) { return land.At(x, std::clamp(y, 0, land.size - 1)); };
    const auto asideAt = [&](int y) {
        const double up = ((y + 0.5) / land.size - 0.5) * std::numbers::pi;
        // Texels get narrower towards the poles, so neighbours are taken farther apart to cover
        // about the same ground: 2 texels at 60 degrees. In the outermost row of 512 that would be
        // 326, which is cut to 128.
        return static_cast<int>(std::min(std::round(1 / std::cos(up)), land.size / 4.0));
    };
    return MakeSlopes(land, LandDepth, heightAt, asideAt);
}

// How a colour of a picture follows from how light it is: all of them lie near a line.
struct Line {
    // The defaults stand for a picture without pixels: a constant 1 whatever the light.
    float slope = 0, start = 1;
};
std::array<Line, 3> FitColours(const TextureImage& image) { // red, green, blue
    std::array<Line, 3> lines;
    const std::size_t count = image.pixels.size() / 4;
    if (count == 0)
        return lines;
    double light = 0, lightSquared = 0, sum[3]{}, product[3]{};
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint8_t* const pixel = &image.pixels[i * 4];
        const double here = (pixel[0] + pixel[1] + pixel[2]) / 765.0;
        light += here;
        lightSquared += here * here;
        for (std::size_t c = 0; c < 3; ++c) {
            // Pixels are stored blue first, but c counts from red.
            sum[c] += pixel[2 - c] / 255.0;
            product[c] += here * pixel[2 - c] / 255.0;
        }
    }
    const double n = static_cast<double>(count), spread = lightSquared - light * light / n;
    for (std::size_t c = 0; c < 3; ++c) {
        // A picture of nearly one shade has no usable slope, and dividing by its tiny spread would
        // blow up noise. It gets slope 0, and start becomes the average colour.
        const double slope = spread > 1e-6 * n ? (product[c] - light * sum[c] / n) / spread : 0;
        lines[c] = {static_cast<float>(slope), static_cast<float>((sum[c] - slope * light) / n)};
    }
    return lines;
}

N5mVector GetColour(const TextureImage& image) { // on the average
    double red = 0, green = 0, blue = 0;
    for (std::size_t i = 0; i < image.pixels.size(); i += 4) {
        blue += image.pixels[i];
        green += image.pixels[i + 1];
        red += image.pixels[i + 2];
    }
    // At least one pixel is assumed, so an empty picture gives black instead of a division by
    // zero. LoadKinds relies on that to mark missing kinds with a light of 0.
    const double all = 255 * std::max(static_cast<double>(image.pixels.size()) / 4, 1.0);
    return {static_cast<float>(red / all), static_cast<float>(green / all), static_cast<float>(blue / all)};
}

float GetLight(const N5mVector& colour) { return (colour.x + colour.y + colour.z) / 3; }

// Red, green and blue of a picture against those of a grey that is as light.
N5mVector FindTint(const TextureImage& image) {
    constexpr float least = 0.25f, most = 3; // or other kinds would glow in what dust lacks
    const N5mVector colour = GetColour(image);
    const float light = GetLight(colour);
    // An average of 0.6, 0.3, 0.3 has a light of 0.4 and so the tints 1.5, 0.75, 0.75. Black has
    // no tint and gives 1.
    const auto tint = [&](float part) { return light > 0 ? std::clamp(part / light, least, most) : 1; };
    return {tint(colour.x), tint(colour.y), tint(colour.z)};
}

// What two pictures that lie over each other both have of a colour would be seen twice.
N5mVector FindCommonTint(const N5mVector& one, const N5mVector& other) {
    // The result is the one nearer to 1 if both lie on the same side of it, else 1: 1.5 and 1.2
    // give 1.2, 0.7 and 0.9 give 0.9, 1.5 and 0.8 give 1.
    const auto common = [](float a, float b) {
        return a > 1 ? std::clamp(b, 1.0f, a) : std::clamp(b, a, 1.0f);
    };
    return {common(one.x, other.x), common(one.y, other.y), common(one.z, other.z)};
}

// Where dust is darker than the rest, that would be burnt.
float FindUsualLight(const std::array<float, 4>& lights) {
    // The mean leaves out missing kinds: 0.2, 0.4, 0.6 and 0 give 0.4, which wins over dust at
    // 0.2. The least value keeps LoadKinds from dividing by 0.
    constexpr float least = 0.01f;
    const auto count =
        static_cast<float>(std::ranges::count_if(lights, [](float light) { return light > 0; }));
    return std::max(
        {lights[0], std::accumulate(lights.begin(), lights.end(), 0.0f) / std::max(count, 1.0f), least});
}

} // namespace

// The map must have mountains, since their relief is used without asking. The radius comes from
// metres along half a round and is kept in kilometres.
MountainSurface::MountainSurface(const std::string& folder, const GroundMap& map)
    : radius(map.GetHalfRound() / std::numbers::pi / 1000) {
    const MountainRelief& relief = *map.GetMountains();
    const auto readTiling = [&](const char* key, float other) {
        // Tilings are whole so that the pattern closes at the end of Width. Rounding comes before
        // the test, so 0.4 becomes 0 and falls back to the default.
        const float tiling = std::round(ReadPlanetNumber(folder, key, other));
        return tiling < 1 ? other : std::min(tiling, 1000.0f);
    };
    width = relief.width;
    const float kindTiling = readTiling("EcoTiling", 10), detailTiling = readTiling("DetailTiling", 50);
    tileLength = width / detailTiling;
    kindPart = kindTiling / detailTiling;
    // The smallest craters lie three to a Width, so a third of their repeats is how many Widths
    // fit into half a round: 1590 of them and a tiling of 10 give 5300.
    kindRepeats = std::round(relief.layers[2].repeats / 3 * kindTiling);
    for (std::size_t i = 0; i < repeats.size(); ++i)
        repeats[i] = static_cast<float>(relief.layers[i].repeats);
    // One picture of craters is a third of Width across, so the usual 300 metres on 10000 make a
    // depth of 0.09.
    depth = static_cast<float>(relief.amplitude * 3 / relief.width);

    pictures[LandSlopes] = MakeLandSlopes(map.GetLand());
    TextureImage land = Load(folder, "GlobalTex0"),
                 near = HasGlobalMap(folder) ? TextureImage() : Load(folder, "GlobalTex1");
    if (land.pixels.empty())
        land = MakePlain({120, 125, 130, 255});
    // This has to come before the pictures are moved into textures, as the tints are read from
    // their pixels. Without a near picture the far one serves for both.
    LoadKinds(folder, FindTint(land), FindTint(near.pixels.empty() ? land : near));
    pictures[LandColours] = MakeTexture(std::move(land));
    if (!near.pixels.empty())
        pictures[NearColours] = MakeTexture(std::move(near));
    pictures[Pole] = LoadPoleTexture(folder);
    pictures[Craters] = MakeSlopes(map.GetBumps(), depth);
    pictures[Details] = MakeSlopes(map.GetRelief(), LocalDepth);
}

// One picture holds all four: how light they are.
void MountainSurface::LoadKinds(const std::string& folder, const N5mVector& farTint,
                                const N5mVector& nearTint) {
    // Bytes are blue, green, red, alpha, so the first kind lands in red, the second in green, the
    // third in blue and the last in alpha.
    constexpr std::size_t channels[] = {2, 1, 0, 3};
    constexpr const char* keys[] = {"MountainsTex0", "MountainsTex1", "MountainsTex2", "MountainsTex3"};
    std::array<TextureImage, 4> kinds;
    std::uint32_t across = 1, up = 1;
    for (std::size_t i = 0; i < kinds.size(); ++i) {
        kinds[i] = Load(folder, keys[i], LongestSide);
        // Width and height grow separately, so the common picture is large enough for the widest
        // and the tallest.
        across = std::max(across, kinds[i].width);
        up = std::max(up, kinds[i].height);
    }
    std::ranges::transform(kinds, lights.begin(),
                           [](const TextureImage& kind) { return GetLight(GetColour(kind)); });
    const float usual = FindUsualLight(lights);
    const N5mVector dustTint = FindTint(kinds[0]);
    TextureImage together = MakeImage(static_cast<int>(across), static_cast<int>(up));
    for (std::size_t i = 0; i < kinds.size(); ++i) {
        const TextureImage& kind = kinds[i];
        const std::array<Line, 3> lines = FitColours(kind);
        for (const auto& [colours, landTint] :
             {std::pair{&farColours, &farTint}, {&nearColours, &nearTint}}) {
            const N5mVector tint = FindCommonTint(dustTint, *landTint);
            // Dividing by this makes the lines relative to the usual light and takes out the tint
            // shared with the land. It can't be 0: the light is at least 0.01 and a tint at least
            // 0.25.
            const float whole[] = {usual * tint.x, usual * tint.y, usual * tint.z};
            for (std::size_t colour = 0; colour < 3; ++colour) {
                const float scale = kind.pixels.empty() ? 1 : 1 / whole[colour];
                (*colours)[colour][i] = lines[colour].slope * scale;
                (*colours)[colour + 3][i] = lines[colour].start * scale;
            }
        }
        for (std::uint32_t y = 0; y < up && !kind.pixels.empty(); ++y)
            for (std::uint32_t x = 0; x < across; ++x) {
                // Smaller pictures are stretched by taking the nearest texel before: from 512 to
                // 1024 wide, columns 6 and 7 both read 3.
                const std::uint8_t* const from =
                    &kind.pixels[(std::size_t{y * kind.height / up} * kind.width + x * kind.width / across) *
                                 4];
                together.pixels[(std::size_t{y} * across + x) * 4 + channels[i]] =
                    static_cast<std::uint8_t>((from[0] + from[1] + from[2]) / 3);
            }
    }
    pictures[KindsOfGround] = MakeTexture(std::move(together));
}

void MountainSurface::Bind(StateScope& states) const {
    for (DWORD stage = 0; stage < PictureCount; ++stage) {
        // The polar picture lies there once, so its edge must not bring in the opposite side; the
        // others are repeated.
        if (stage == Pole)
            states.Clamp(stage);
        else
            states.Wrap(stage);
        states.Filter(stage, D3DTEXF_LINEAR, D3DTEXF_POINT);
        const bool isMissing = stage == NearColours && !pictures[stage];
        DevSetTexture(pictures[isMissing ? LandColours : stage].get(), stage);
    }
}

void MountainSurface::Unbind() {
    for (DWORD stage = 0; stage < PictureCount; ++stage)
        DevSetTexture(nullptr, stage);
}

// Large slopes look steeper from far away than they are. Small craters would show nothing but their repeats
// there.
std::vector<D3DXVECTOR4> MountainSurface::GetLook(double height) const {
    // Keeps the division in seen away from 0 when the eye is on the ground.
    height = std::max(height, 0.001);
    // Full up to that height, then falling as its inverse: seen(8) is 0.5 at 16 kilometres.
    const auto seen = [&](double from) { return static_cast<float>(std::min(from / height, 1.0)); };
    // Runs from 1 at the first height down to 0 at the second: between 0.4 and 6 it is 0.5 at 3.2
    // kilometres.
    const auto near = [&](double from, double to) {
        return static_cast<float>(std::clamp((to - height) / (to - from), 0.0, 1.0));
    };
    const auto steepness = static_cast<float>(std::clamp(height / 60, 0.15, 1.0));
    constexpr float shadowLength = 0.03f, shadowEdge = 5; // in parts of the picture of craters
    // The order is that of the registers: these three fill c3 to c5, the colours c6 to c11, then
    // come the lights, the fades and the shares, up to c14. A vector put in between would shift
    // all after it.
    std::vector<D3DXVECTOR4> look{{repeats[0], repeats[1], repeats[2], static_cast<float>(kindRepeats)},
                                  {steepness, 0.9f * seen(60), 0.8f * seen(8), 0.8f * near(0.4, DetailsUpTo)},
                                  {shadowLength, depth / shadowLength, shadowEdge, 0.8f * near(0.5, 5)}};
    // Pictures that are repeated: from far away one sees them large.
    const float large = 1 - near(0.1 * radius, 0.6 * radius), fromNear = near(0.03 * radius, 0.1 * radius);
    for (std::size_t i = 0; i < farColours.size(); ++i) {
        const auto colour = [&](std::size_t kind) {
            return std::lerp(farColours[i][kind], nearColours[i][kind], fromNear);
        };
        look.push_back({colour(0), colour(1), colour(2), colour(3)});
    }
    look.push_back({lights[0], lights[1], lights[2], lights[3]});
    look.push_back({0.15f + 0.85f * near(40, 300), 0.2f + 0.8f * near(1, 8), kindPart, 0});
    // Shares of three sizes of the repeated pictures, which add up to 1. At 0.35 of the radius
    // they are 0.5, 0.5 and 0. The middle one can't fall below 0, as large is 0 wherever fromNear
    // isn't.
    look.push_back({large, 1 - large - fromNear, fromNear, 0});
    return look;
}
