/*
 * Reads a planet's pictures once, in the constructor, into square grids of numbers, and then
 * answers questions about heights, hills, woods and winter by sampling them smoothly. Bumps are
 * loaded first there, since missing hills are copied from them and the variety and winter grids
 * are painted with them. A height query blends the special areas with the planet's own ground,
 * which is rock, clouds or land with coasts, and asks for hills only where that land is rough.
 */
#include "planets/ground_map.h"

#include "engine/render/texture_loading.h"
#include "planets/globe.h"
#include "planets/info_map.h"
#include "planets/planet_constructor.h"
#include "planets/smooth_weights.h"
#include "platform/files.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace {

// The coasts' bumps are those of the globe's pixel shader, in parts of its heights. A map has twice as many.
constexpr double CoastRepeats = 32, CoastBumps = 0.30, GlobeSlope = 2;
constexpr double CoastSlope = 10000; // metres, of the beach from the sea to where the globe's heights end

// Their heights are parts of the amplitude.
struct Octave {
    double repeats, height;
};
// Ridges of mountains, then what one sees when standing there.
constexpr Octave OwnHills[] = {{211, 0.40}, {1747, 0.040}};
// The second octave adds no height, and HillsAt() skips it, but its repeats still count:
// PatchesAt() takes its fine patches from them.
constexpr Octave NoiseHills[] = {{128, 0.125}, {1747, 0}}; // of a planet without a picture of hills
constexpr Octave Billows[] = {{1747, 0.6}, {12229, 0.05}}; // of a giant's clouds
// Hills and craters that are smaller than the cells of the ground that is drawn wouldn't be where one sees
// them.
constexpr double SmallestHills = 55; // metres
constexpr std::uint32_t LargestPicture = 4096;

// How rows of repeats sway, in parts of the map. Nothing is moved round the landing site: people have built
// on what lies there.
constexpr double Sways = 47, SwayWidth = 0.0025, StillAt = 102 / 180.0;

// It is 0 at StillAt, 12 degrees north, and runs to 1 over each 47th of the map. At 0 both the
// shift and the lean vanish.
double GetSwayPhase(const GroundMap::Place& place) {
    const double phase = (place.v - StillAt) * Sways;
    return phase - std::floor(phase);
}

// Of what is repeated.
template <class Sample>
double SampleUnstretched(const GroundMap::Place& place, const Sample& sample) {
    // The weights add up to 1, and a sample whose weight is 0 is not taken: only the belt where
    // both views blend costs two.
    const double polar = GroundMap::GetPolarPart(place);
    return (polar < 1 ? (1 - polar) * sample(place) : 0) +
           (polar > 0 ? polar * sample(GroundMap::SeenFromAbove(place)) : 0);
}

double ReadTreeLine(const std::string& folder) {
    constexpr float none = 100000; // metres
    return std::clamp<double>(ReadPlanetNumber(folder, "TreeLine", none), GroundMap::LowestTreeLine, none);
}

} // namespace

GroundMap::GroundMap(const std::string& folder, double radius, Kind kind, int number)
    : kind(kind)
    , halfRound(std::numbers::pi * radius)
    , areas(folder) {
    const PlanetConstructor constructor(kind == Rock ? std::string() : folder, number);
    amplitude = constructor.GetAmplitude();
    // As a part of the amplitude it can be compared with the map's colours: water at 2000 m of
    // 8000 m gives 0.25.
    shore = constructor.GetWaterLevel() / amplitude;
    dry = shore <= 0;
    treeLine = ReadTreeLine(folder);
    if (kind == Rock) {
        constexpr double landHeight = 0.01; // radii
        mountains.emplace(folder, halfRound);
        amplitude = radius * landHeight;
        dry = true;
    }

    const auto read = [](const TextureImage& image, auto value) { // pulled into a square
        // The nearest pixel is taken, so 1024 x 512 becomes 1024 x 1024 with each row twice. An
        // image without pixels gives size 0, which later code tests for.
        const std::uint32_t size = std::min(std::max(image.width, image.height), LargestPicture);
        Picture picture;
        picture.size = static_cast<int>(size);
        picture.values.reserve(std::size_t{size} * size);
        for (std::size_t y = 0; y < size; ++y)
            for (std::size_t x = 0; x < size; ++x)
                picture.values.push_back(value(
                    &image.pixels[(y * image.height / size * image.width + x * image.width / size) * 4]));
        return picture;
    };
    const auto load = [&](const char* key, auto value) {
        TextureImage image;
        const std::string path = ReadPlanetText(folder, key);
        if (path.empty() || !LoadPixels(path.c_str(), image))
            image.Clear();
        return read(image, value);
    };
    // Alpha refines red: 200 with an alpha of 128 is 200.5 / 255 = 0.786. The greatest value is a
    // little above 1.
    const auto getFineHeight = [](const std::uint8_t* pixel) { return (pixel[2] + pixel[3] / 256.0f) / 255; };
    const auto getChannel = [](int channel) { // blue, green, red, alpha
        return [channel](const std::uint8_t* pixel) { return pixel[channel] / 255.0f; };
    };
    if (kind != Clouds) {
        const TextureImage info = LoadInfoMap(folder, constructor, kind == Rock);
        if (kind == Rock) {
            map = read(info, getFineHeight);
        } else {
            map = read(info, getChannel(2));
            shores = read(info, getChannel(1));
            forests = read(info, [](const std::uint8_t* pixel) { return pixel[0] > 127 ? 1.0f : 0.0f; });
        }
    }
    if (mountains) {
        JoinAtPoles();
        bumps.push_back(load("GlobalHeightMap", getFineHeight));
    } else
        bumps.push_back(load("NoiseTex", getChannel(kind == Clouds ? 3 : 0)));
    // Bumps of 0.5 are neutral, as coasts and rock use the distance from 0.5. With size 0
    // OwnSurfaceWith() would give no ground at all.
    const bool isFlat = kind != Clouds && bumps[0].size == 0; // there is still land
    if (isFlat)
        bumps[0] = {8, std::vector<float>(64, 0.5f)};
    AddLevels(bumps);
    relief.push_back(load("LocalHeightMap", getFineHeight));
    // Has to be noted before an empty relief is filled. Hills are added without taking 0.5 off, so
    // level ground is 0 there. The filling comes before AddLevels(), so that it gets coarser
    // levels, too.
    hasOwnHills = relief[0].size > 0;
    if (kind == Ground && !hasOwnHills)
        relief[0] = isFlat ? Picture{8, std::vector<float>(64, 0.0f)} : bumps[0];
    AddLevels(relief);
    if (kind == Ground && bumps[0].size > 0)
        PaintVariety();
    // Without this file the winter grid stays empty and WinterAt() answers summer everywhere. The
    // folder has to end with its separator, as the name is put directly behind it.
    if (kind == Ground && FileExists(folder + "tert_winter.tga"))
        PaintWinter();

    const auto findMost = [](const Picture& picture) {
        return picture.size ? *std::ranges::max_element(picture.values) : 0;
    };
    if (mountains) {
        highest = amplitude * findMost(map) + mountains->GetHeight();
        return;
    }
    // 0.30 / 2 / 2 = 0.075 is the most that a bump adds to the rise. The greatest level and the
    // greatest rise may lie in different places, so their product errs upwards.
    const double rise = std::clamp(findMost(shores) - shore + CoastBumps / 2 / GlobeSlope, 0.0, 1.0);
    highest = std::max(amplitude * findMost(map) * rise + GetHills()[0].height + GetHills()[1].height,
                       areas.GetHighest());
}

// Needs a first picture in the list. A size of 512 gives seven levels, down to 8; an empty picture
// stays the only one.
void GroundMap::AddLevels(Levels& levels) {
    while (levels.back().size > 8)
        levels.push_back(levels.back().Halved());
}

std::array<GroundMap::Hills, 2> GroundMap::GetHills() const {
    const auto& octaves = hasOwnHills ? OwnHills : NoiseHills;
    return {{{octaves[0].repeats, octaves[0].height * amplitude},
             {octaves[1].repeats, octaves[1].height * amplitude}}};
}

double GroundMap::GetMiddle() const {
    // The last level of the bumps has at most 8 x 8 values and nearly the mean of the first. The
    // map's mean is summed over all its pixels at every call.
    return mountains ? amplitude * map.GetMean() + mountains->GetHeight() * bumps.back().GetMean() : 0;
}

double GroundMap::Picture::GetMean() const {
    return std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
}

GroundMap::Picture GroundMap::Picture::Halved() const {
    Picture half;
    half.size = size / 2;
    for (int y = 0; y + 1 < size; y += 2)
        for (int x = 0; x + 1 < size; x += 2)
            half.values.push_back((At(x, y) + At(x + 1, y) + At(x, y + 1) + At(x + 1, y + 1)) / 4);
    return half;
}

double GroundMap::Picture::Sample(double u, double v) const {
    // A pixel's value belongs to its middle, so half a pixel is taken off. With a size of 8, u = 0
    // gives x = -0.5 and column -1; the four columns are then 6, 7, 0 and 1.
    const double x = u * size - 0.5, y = v * size - 0.5;
    const double column = std::floor(x), row = std::floor(y);
    double across[4], down[4], sum = 0;
    GetSmoothWeights(x - column, across);
    GetSmoothWeights(y - row, down);
    // Nearly all of the time that the ground takes is spent here: no more divisions than needed.
    const auto wrap = [this](double first, std::size_t(&places)[4]) {
        int place = static_cast<int>(first) % size;
        place += place < 0 ? size : 0;
        for (std::size_t& each : places) {
            each = static_cast<std::size_t>(place);
            place = place + 1 < size ? place + 1 : 0;
        }
    };
    std::size_t columns[4], rows[4];
    wrap(column - 1, columns);
    wrap(row - 1, rows);
    for (int j = 0; j < 4; ++j) {
        const float* line = &values[rows[j] * static_cast<std::size_t>(size)];
        sum += down[j] * (across[0] * line[columns[0]] + across[1] * line[columns[1]] +
                          across[2] * line[columns[2]] + across[3] * line[columns[3]]);
    }
    return sum;
}

GroundMap::Place GroundMap::PlaceOf(const TVector<double>& direction) {
    const double length = direction.Length();
    if (length == 0)
        return {0, 0, 0};
    // Opposite longitudes share u: -0.25 and 0.75 both give 0.75, and only around tells them
    // apart. The clamp keeps rounding from leaving the range of asin.
    const double half = std::atan2(direction.z, direction.x) / std::numbers::pi;
    return {half - std::floor(half),
            0.5 + std::asin(std::clamp(direction.y / length, -1.0, 1.0)) / std::numbers::pi, half};
}

// The map is stretched to twice its width there.
double GroundMap::GetPolarPart(const Place& place) {
    // The cosine of the latitude. The view from above begins at about 58 degrees and is alone from
    // about 65 on; at 60 degrees it has (0.28 - 0.25) / 0.1 = 0.3.
    const double narrow = std::cos((place.v - 0.5) * std::numbers::pi);
    return std::clamp((0.28 - narrow * narrow) / 0.1, 0.0, 1.0);
}

GroundMap::Place GroundMap::Sway(const Place& place) {
    const double phase = GetSwayPhase(place), part = 4 * phase * (1 - phase);
    return {place.u + SwayWidth * part * part, place.v, place.around};
}

double GroundMap::GetLean(const Place& place) {
    const double phase = GetSwayPhase(place);
    // The derivative of Sway()'s shift by v: whoever changes one must change the other. It is
    // greatest, about 0.36, at a phase of 0.21.
    return 32 * SwayWidth * Sways * phase * (1 - phase) * (1 - 2 * phase);
}

GroundMap::Place GroundMap::SeenFromAbove(const Place& place) {
    const MountainRelief::Place on = MountainRelief::Find(place.u, place.v, place.around);
    return {on.fromAboveU, on.fromAboveV, 0};
}

double GroundMap::Sample(const Levels& levels, const Place& place, double repeats, double finest) const {
    // How many pixels of the repeated picture the wanted distance spans. With half a round of
    // 10,000 km, 128 repeats, 512 pixels and 1000 m it is 6.55; log2 gives 2.7, cut to level 2. A
    // distance of 0 gives level 0. The first level must not be empty, as wrapping divides by its
    // size.
    const double finer = finest * repeats * levels[0].size / halfRound;
    const auto level = static_cast<std::size_t>(std::log2(std::max(finer, 1.0)));
    return levels[std::min(level, levels.size() - 1)].Sample(place.u * repeats, place.v * repeats);
}

SpecialAreas::Shape GroundMap::AreaAt(const Place& place) const {
    // In degrees. Areas lie once on the globe, so around is used and not u, which would show them
    // on the other half as well.
    return areas.GetAreas().empty() ? SpecialAreas::Shape()
                                    : areas.ShapeAt((place.v - 0.5) * 180, place.around * 180);
}

double GroundMap::PictureAt(const Place& place) const {
    return areas.GetAreas().empty() ? 0 : areas.CoverAt((place.v - 0.5) * 180, place.around * 180);
}

// Hills come as a function, so that they are worked out only where no area covers the place wholly
// and the ground is rough.
template <class FindHills>
GroundMap::Surface GroundMap::SurfaceWith(const Place& place, double finest, const FindHills& hills) const {
    const SpecialAreas::Shape area = AreaAt(place);
    if (area.part >= 1)
        return {area.height, 0, 1};
    const Surface ground = OwnSurfaceWith(place, finest, hills);
    return {std::lerp(ground.height, area.height, area.part), ground.rough * (1 - area.part), area.part,
            std::lerp(ground.coast, area.height, area.part)};
}

GroundMap::Surface GroundMap::SurfaceAt(const Place& place, double finest,
                                        const TVector<double>* fromSpace) const {
    return SurfaceWith(place, finest, [&] {
        return fromSpace ? HillsFromSpace(*fromSpace, finest) : HillsAt(place, finest);
    });
}

GroundMap::Surface GroundMap::LandAt(const Place& place, double finest) const {
    return SurfaceWith(place, finest, [] { return 0.0; });
}

// All longitudes meet there: ground that is not level would stand in spikes.
void GroundMap::JoinAtPoles() {
    // With 512 rows level is 6 and slope 9: the outer seven rows get their mean, the next eight
    // return to their own heights in ninths, and the rest is left.
    const int level = map.size / 128 + 2, slope = map.size / 64 + 1; // rows
    for (int y = 0; y < map.size; ++y) {
        const int away = std::min(y, map.size - 1 - y) - level;
        if (away >= slope)
            continue;
        const auto row = map.values.begin() + std::ptrdiff_t{y} * map.size;
        const float middle = std::accumulate(row, row + map.size, 0.0f) / static_cast<float>(map.size),
                    part = static_cast<float>(std::max(away, 0)) / static_cast<float>(slope);
        std::for_each(row, row + map.size, [&](float& height) { height = std::lerp(middle, height, part); });
    }
}

double GroundMap::RockHeightAt(const Place& place, double finest) const {
    finest = std::max(finest, SmallestHills);
    const MountainRelief::Place on = MountainRelief::Find(place.u, place.v, place.around);
    // Sampling wraps, so v is kept off the edges: with 512 rows 0.004 reads rows 0 to 3, none from
    // the other pole.
    double height = amplitude * map.Sample(place.u, std::clamp(place.v, 0.004, 0.996));
    // A layer gives half its height plus its bumps' distance from 0.5. Where GetPart() is 0 only
    // that half is left, whichever of the two places was sampled.
    for (const MountainRelief::Layer& layer : mountains->layers) {
        const Place where = on.sine > layer.border ? Place{on.fromAboveU, on.fromAboveV, 0} : place;
        height += layer.height *
                  (0.5 + MountainRelief::GetPart(on, layer) * (Bump(where, layer.repeats, finest) - 0.5));
    }
    return height;
}

// A turned copy of the bumps. Whole numbers turn it: so it goes on round the globe, too.
double GroundMap::SampleTurned(const Place& place, int across, int along, double finest) const {
    // Turning by whole numbers also scales: 29 and 13 give some 32 copies. A step of 1 in u moves
    // by whole pictures, so no seam shows. finest is scaled likewise, as Bump() is told of one
    // repeat only.
    const Place turned{place.u * across - place.v * along, place.u * along + place.v * across, 0};
    return Bump(turned, 1, finest * std::hypot(across, along));
}

// Hills and woods are repeated; how high and how dense they are isn't.
void GroundMap::PaintVariety() {
    variety.size = 512;
    variety.values.reserve(std::size_t(variety.size) * std::size_t(variety.size));
    for (int y = 0; y < variety.size; ++y)
        for (int x = 0; x < variety.size; ++x) {
            const Place place{(x + 0.5) / variety.size, (y + 0.5) / variety.size, 0};
            const double finest = halfRound / variety.size, sum = 0.55 * SampleTurned(place, 29, 13, finest) +
                                                                  0.45 * SampleTurned(place, -23, 41, finest);
            // Stretches 0.32 to 0.62 over the whole range with soft ends: a middling sum of 0.5
            // gives 0.6 and then 0.648.
            const double much = std::clamp((sum - 0.32) / 0.3, 0.0, 1.0);
            variety.values.push_back(static_cast<float>(much * much * (3 - 2 * much)));
        }
    // Woods keep 0.4 to 1 of their density. They are changed in place, so a second call would thin
    // them again.
    for (int i = 0; i < forests.size * forests.size; ++i) {
        const double u = (i % forests.size + 0.5) / forests.size, v = (i / forests.size + 0.5) / forests.size;
        forests.values[std::size_t(i)] *= static_cast<float>(std::lerp(0.4, 1.0, variety.Sample(u, v)));
    }
}

// It lies round the north pole.
void GroundMap::PaintWinter() {
    constexpr double begin = 0.67, byHeight = 0.13, byChance = 0.06;
    constexpr int size = 512;
    winter.size = size;
    winter.values.reserve(std::size_t(size) * size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const Place place{(x + 0.5) / size, (y + 0.5) / size, 0};
            // Chance moves the border by up to about 0.03, some 5 degrees. land comes from shores,
            // not from the heights in map: 0.4 above the sea counts as 0.2.
            const double chance = HasBumps() ? SampleTurned(place, 17, -7, halfRound / size) - 0.5 : 0,
                         land = std::max(shores.Sample(place.u, place.v) - shore, 0.0) / 2;
            // Above 0 is winter, which begins at 30.6 degrees north if nothing moves it. At v =
            // 0.65 a land of 0.2 makes it -0.02 + 0.026 = 0.006: already winter.
            winter.values.push_back(
                static_cast<float>(place.v - begin + byHeight * land + byChance * chance));
        }
}

// In parts of the amplitude and for full roughness: OwnSurfaceWith() multiplies by both.
double GroundMap::HillsAt(const Place& place, double finest) const {
    return SampleUnstretched(place, [&](const Place& on) {
        const Place swayed = Sway(on);
        double height = 0;
        for (const Octave& octave : hasOwnHills ? OwnHills : NoiseHills)
            if (octave.height > 0)
                height +=
                    octave.height * Sample(relief, swayed, octave.repeats, std::max(finest, SmallestHills));
        return height;
    });
}

// They are laid on from three sides, so that they are not stretched towards the poles either.
double GroundMap::HillsFromSpace(const TVector<double>& direction, double finest) const {
    constexpr Octave ranges[] = {{101, 0.64}, {311, 0.36}};
    double height = 0, whole = 0;
    const auto add = [&](double facing, double x, double y) {
        // The direction must have length 1. Its squares then add up to 1, so whole is at least 1 -
        // 3 x 0.25 = 0.25 and never 0 in the division below. A side turned away by 60 degrees or
        // more adds nothing.
        const double part = facing * facing - 0.25;
        if (part <= 0)
            return;
        whole += part;
        for (const Octave& range : ranges)
            height += part * range.height *
                      Sample(relief, {x / std::numbers::pi, y / std::numbers::pi, 0}, range.repeats, finest);
    };
    add(direction.x, direction.y, direction.z);
    add(direction.y, direction.z, direction.x);
    add(direction.z, direction.x, direction.y);
    const double highestHills = hasOwnHills ? OwnHills[0].height + OwnHills[1].height : NoiseHills[0].height;
    return highestHills * height / whole;
}

template <class FindHills>
GroundMap::Surface GroundMap::OwnSurfaceWith(const Place& place, double finest,
                                             const FindHills& hills) const {
    if (bumps[0].size == 0 || (map.size == 0 && kind != Clouds))
        return {};
    if (mountains)
        return {RockHeightAt(place, finest), 0, 1};
    const double narrow = std::cos((place.v - 0.5) * std::numbers::pi); // towards the poles
    const double squeezed = narrow * narrow;
    if (kind == Clouds) {
        double height = 0;
        // The bump's term swings from -1 to 1, so billows rise and sink round the middle. squeezed
        // takes them to 0 at the poles, where all longitudes meet.
        for (const Octave& octave : Billows)
            height += squeezed * octave.height * (2 * Bump(place, octave.repeats, finest) - 1);
        return {amplitude * height};
    }
    // The map's own formula. How far its coasts lie inland or at sea is how much of a height is left; bumps
    // make them finer, but leave what is farther away as it was painted.
    const double row = std::clamp(place.v, 0.004, 0.996), level = map.Sample(place.u, row);
    double rise = shores.Sample(place.u, row) - shore;
    constexpr double bumpy = CoastBumps / 2 / GlobeSlope, plain = 0.2;
    // bumpy is 0.075, the farthest that bumps can move a rise. Up to there part is 1, at 0.1 it is
    // 0.8 and from 0.2 on 0. So land or sea painted beyond 0.075 keeps its side of the coast.
    if (const double part = std::clamp((plain - std::abs(rise)) / (plain - bumpy), 0.0, 1.0); part > 0) {
        const double bump =
            SampleUnstretched(place, [&](const Place& on) { return Bump(on, CoastRepeats, finest); });
        rise += part * CoastBumps / GlobeSlope * squeezed * (bump - 0.5);
    }
    rise = std::clamp(rise, -1.0, 1.0);
    // Without a sea coast is 10000 m throughout, so the branch for the sea is not taken. Otherwise
    // a rise of 0.1 gives a coast of 2000 m.
    const double land = GlobeSlope * rise,
                 coast = dry ? CoastSlope : CoastSlope * std::clamp(land, -1.0, 1.0);
    double height = amplitude * level * rise;
    // The beach is steep, and as steep under the sea: where cells are large, too, the coast runs through them
    // smoothly. Behind it no land is so low that waves could cover it.
    constexpr double beach = 5; // metres
    // At sea the ground lies at least as deep as the coast is far, up to 5 m. The last line does
    // the same upwards on land, so height and coast agree in sign.
    if (coast <= 0)
        return {std::min(height, -std::min(-coast, beach)), 0, 0, coast};
    const double rough = GetRoughness(place, level, rise);
    if (rough > 0)
        height += amplitude * rough * hills();
    return {std::max(height, std::min(coast, beach)), rough, 0, coast};
}

// Own hills stand inland, where the land is high, and not everywhere alike.
double GroundMap::GetRoughness(const Place& place, double level, double rise) const {
    if (!hasOwnHills)
        return rise * std::clamp(32 * (level - shore), 0.0, 1.0);
    // At a rise of 0.1 land is 0.2: the first factor is 0.6 and the second 0.35, together 0.21
    // before variety, which leaves 0.3 to 1 of it. Both are whole from a land of 0.7 on.
    const double land = GlobeSlope * rise, inland = std::clamp((land - 0.25) / 0.45, 0.0, 1.0);
    return std::min(land * 3, 1.0) * std::lerp(0.35, 1.0, inland * inland * (3 - 2 * inland)) *
           std::lerp(0.3, 1.0,
                     SampleUnstretched(place, [&](const Place& on) { return variety.Sample(on.u, on.v); }));
}

double GroundMap::WinterAt(const Place& place) const {
    constexpr double half = 0.003; // of its border
    return winter.size
               ? std::clamp(winter.Sample(place.u, std::clamp(place.v, 0.004, 0.996)) / half, -1.0, 1.0)
               : -1;
}

double GroundMap::CoverAt(const Place& place) const {
    return forests.size == 0 ? 0 : forests.Sample(place.u, place.v);
}

GroundMap::Patches GroundMap::PatchesAt(const Place& place, double finest) const {
    if (bumps[0].size == 0)
        return {};
    // From far away many repeats are seen at once: there two other copies, turned, take their place.
    const double afar = std::clamp((finest - 700) / 2500, 0.0, 1.0),
                 nearBy = std::clamp((1500 - finest) / 1200, 0.0, 1.0);
    // Up to 700 m only these swayed repeats make the coarse patches, from 3200 m only the turned
    // copies. The fine ones fade from 300 m and are gone at 1500 m, where fine keeps its middle,
    // 0.5.
    const auto bump = [&](double repeats) {
        return SampleUnstretched(place, [&](const Place& on) { return Bump(Sway(on), repeats, finest); });
    };
    Patches patches;
    if (nearBy > 0)
        patches.fine = std::lerp(0.5, bump(GetHills()[1].repeats), nearBy);
    if (afar < 1)
        patches.coarse = bump(GetHills()[0].repeats);
    if (afar > 0) {
        // Two copies of middling bumps add up to 1. 0.7 is about 1 / sqrt(2), which gives the sum
        // of two unrelated copies the spread of one. The result can leave 0 to 1 a little.
        const double other = SampleTurned(place, 97, 61, finest) + SampleTurned(place, -67, 131, finest);
        patches.coarse = std::lerp(patches.coarse, 0.5 + 0.7 * (other - 1), afar);
    }
    return patches;
}

double GroundMap::ForestAt(const Place& place, double finest) const {
    if (forests.size == 0 || bumps[0].size == 0)
        return 0;
    // Woods and clearings, of some kilometres and of some hundred metres. The ground's pixel shader paints
    // them by the same rule.
    const auto [coarse, fine] = PatchesAt(place, finest);
    // Middling patches give 0.5 + 0.35 - 0.87, just below 0: a clearing. With 0.6 and 0.5 it is
    // 0.08 x 5 = 0.4. Woods end at the border of winter and are whole where WinterAt() is -0.5 or
    // less.
    return CoverAt(place) * std::clamp((coarse + 0.7 * fine - 0.87) * 5, 0.0, 1.0) *
           std::clamp(-2 * WinterAt(place), 0.0, 1.0) * (1 - AreaAt(place).part);
}
