/*
 * Holds the pictures a planet's clouds are made of and works out how dense they are in any
 * direction. The constructor reads the planet's numbers and files; Find then turns a direction
 * into a place on the tiled pictures, which GetDensity and GetSwelling take. Density is the first
 * picture plus four finer layers, whose repeats and weights are also handed out for the shaders,
 * so that what is calculated here and what is drawn agree.
 */
#include "planets/cloudy_sphere.h"

#include "engine/render/texture_loading.h"
#include "planets/globe.h"
#include "planets/ground_map.h"
#include "planets/smooth_weights.h"
#include "platform/files.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr double UsualRadius = 6000;                            // kilometres
constexpr CloudySphere::Layers LayerRepeats{20, 97, 450, 3150}; // on half the globe
constexpr int SwellingLayer = 2;
// Four layers share two pictures at different repeats; picture 0 is the ground they are added to.
constexpr std::size_t PictureOf[] = {1, 1, 2, 2};

HeightMap Halve(const HeightMap& map) {
    // No side goes below 1, as with the levels of a texture. A map one pixel wide reads that pixel
    // twice instead of going past its edge.
    HeightMap half{std::max(map.width / 2, 1u), std::max(map.height / 2, 1u), {}};
    for (std::uint32_t row = 0; row < half.height; ++row)
        for (std::uint32_t column = 0; column < half.width; ++column) {
            float sum = 0;
            for (const std::uint32_t i : {0, 1, 2, 3})
                sum += map.Sample(std::min(2 * row + i / 2, map.height - 1),
                                  std::min(2 * column + i % 2, map.width - 1));
            half.values.push_back(sum / 4);
        }
    return half;
}

// Takes the map by value because it is halved in place, once for each level down to a single
// pixel.
TextureHolder MakeTexture(HeightMap map) {
    IDirect3DTexture9* texture = nullptr;
    if (map.values.empty() || FAILED(DevGetDevice()->CreateTexture(map.width, map.height, 0, 0, D3DFMT_R32F,
                                                                   D3DPOOL_MANAGED, &texture, nullptr)))
        return {};
    DevTrackTexture(texture, "clouds");
    for (DWORD level = 0; level < texture->GetLevelCount(); map = Halve(map), ++level) {
        void* bits = nullptr;
        UINT pitch = 0;
        if (FAILED(DevLockTexture(texture, level, bits, pitch)))
            break;
        // Copied row by row, since the texture's rows may be longer in memory than those of the
        // map.
        for (std::uint32_t row = 0; row < map.height; ++row)
            std::memcpy(static_cast<char*>(bits) + std::size_t{row} * pitch,
                        &map.values[std::size_t{row} * map.width], map.width * sizeof(float));
        DevUnlockTexture(texture, level);
    }
    return TextureHolder(texture);
}

} // namespace

CloudySphere::CloudySphere(const std::string& folder, double radius)
    : scale(radius / UsualRadius)
    , tiling(static_cast<int>(std::clamp(ReadPlanetNumber(folder, "CloudsTiling", 4), 1.0f, 1000.0f)))
    , poleAngle(std::clamp(static_cast<double>(ReadPlanetNumber(folder, "CloudsPoleAngle", 0.25f)), 0.0, 0.5))
    , poleEdge(
          std::clamp(static_cast<double>(ReadPlanetNumber(folder, "CloudsPoleEdge", 0.03f)), 0.001, 0.5)) {
    for (std::size_t i = 0; i < pictures.size(); ++i) {
        const std::string path = folder + "clouds0" + std::to_string(i) + ".tga";
        // A missing picture isn't an error: its weight becomes 0 in GetWeights, and its heights
        // read as 0.5, which adds nothing.
        if (!FileExists(path))
            continue;
        pictures[i].reset(LoadTextureFileAs(path.c_str(), ImageARGB32, 0));
        heights[i].Load(path.c_str(), 3);
        if (i < smooth.size())
            smooth[i] = MakeTexture(heights[i]);
    }
    if (const std::string path = folder + "CloudsHM.bmp"; FileExists(path))
        relief.Load(path.c_str(), 2);
}

double CloudySphere::Field::At(double u, double v) const {
    if (values.empty())
        return 0.5;
    // Values sit in the middle of their pixels. With a width of 4, u = 0 gives x = -0.5 and so
    // lies between column -1, which wraps round to 3, and column 0.
    const double x = (u - std::floor(u)) * width - 0.5, y = (v - std::floor(v)) * height - 0.5;
    const int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
    const auto at = [&](int i, int j) {
        const int across = static_cast<int>(width), up = static_cast<int>(height);
        return static_cast<double>(
            values[static_cast<std::size_t>((j + up) % up * across + (i + across) % across)]);
    };
    return std::lerp(std::lerp(at(column, row), at(column + 1, row), x - column),
                     std::lerp(at(column, row + 1), at(column + 1, row + 1), x - column), y - row);
}

CloudySphere::Place CloudySphere::Find(const TVector<double>& direction) const {
    const GroundMap::Place on = GroundMap::PlaceOf(direction);
    const double fromPole = std::min(on.v, 1 - on.v);
    // Nothing within poleAngle of a pole, all of it from poleEdge further on. It is squared, so
    // that clouds come in slowly: half of the way gives a quarter.
    const double part = poleAngle > 0 ? PartOfWay(fromPole, poleAngle, poleAngle + poleEdge) : 1;
    return {on.u * tiling, (on.v - poleAngle) * tiling, part * part};
}

// Places are already multiplied by the tiling, so it is divided out here: with a tiling of 4 the
// first layer repeats 5 times in each tile and still 20 times in all.
CloudySphere::Layers CloudySphere::GetRepeats() const {
    Layers repeats = LayerRepeats;
    for (double& count : repeats)
        count /= tiling;
    return repeats;
}

// The pictures pass into each other. Near by the smallest puffs are seen; from space they would show nothing
// but their repeats.
CloudySphere::Layers CloudySphere::GetWeights(double height) const {
    // Heights count in proportion to the planet: on one of 3000 kilometres, 25 count as 50. At
    // least 1, as it is divided by below.
    const double far = std::max(height / scale, 1.0);
    Layers weights{0.5, 0.5 * (1 - PartOfWay(far, 30, 2000)),
                   0.55 * std::min(25 / far, 1.0) * (1 - PartOfWay(far, 50, 200)),
                   0.22 * std::min(8 / far, 1.0) * (1 - PartOfWay(far, 25, 50))};
    for (std::size_t i = 0; i < weights.size(); ++i)
        if (!pictures[PictureOf[i]])
            weights[i] = 0;
    return weights;
}

float CloudySphere::GetSteepness(double height) {
    return static_cast<float>(1 - 0.6 * PartOfWay(height, 20, 400));
}

// As the pixel shader finds it.
double CloudySphere::GetDensity(const Place& place) const {
    constexpr double middle = 0.6;
    // Turns v back into the way from pole to pole; the squared sine is 1 at the equator and 0 at
    // the poles, where the repeats would be squeezed together.
    const double narrow = std::sin(std::clamp(place.v / tiling + poleAngle, 0.0, 1.0) * 3.14159265);
    const Layers repeats = GetRepeats(), weights = GetWeights(0);
    double density = heights[0].At(place.u, place.v);
    for (std::size_t i = 0; i < repeats.size(); ++i)
        density += Grain * weights[i] * narrow * narrow *
                   (heights[PictureOf[i]].At(place.u * repeats[i], place.v * repeats[i]) - 0.5);
    // A sum of 0.6 gives one half, and Sharpness sets how fast it goes to 0 or 1 on either side.
    // The gap at the poles comes last, so that it thins even closed clouds.
    return std::clamp((density - middle) * Sharpness + 0.5, 0.0, 1.0) * place.part;
}

double CloudySphere::GetSwelling(const Place& place) const {
    const double repeats = GetRepeats()[SwellingLayer];
    return std::sqrt(2 * std::abs(relief.At(place.u * repeats, place.v * repeats) - 0.5));
}
