#include "planets/forest.h"

#include "engine/core/random.h"
#include "engine/render/texture_loading.h"
#include "planets/globe.h"
#include "platform/files.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>

namespace {

constexpr double CellSize = 150;       // metres
constexpr double HighestCamera = 4000; // above the sea: from higher up no tree is seen
constexpr double TreeLine = 2300;
constexpr double AllSeenTo = 170;   // metres: from there on there are fewer and fewer
constexpr double WinterFrom = 30.6; // degrees to the north, where a planet has winter

ForestFile ReadForest(const std::string& folder) {
    return ReadPlanetNumber(folder, "forest", 0) != 0 ? ForestFile::Read(folder + "forest\\forest.ftd")
                                                      : ForestFile();
}

TextureHolder LoadPicture(const std::string& path) {
    return TextureHolder(path.empty() ? nullptr : LoadTextureFileAs(path.c_str(), ImageARGB32, 0));
}

// Firs stand in the hills, and in some woods below. From -1 to 1 and more.
double FirsAt(const GroundMap::Place& place, double height) {
    constexpr double perWood = 40000; // radians over half the globe: two kilometres or so
    const double x = place.u * perWood, y = place.v * perWood;
    return std::sin(x + 2.3 * std::sin(0.43 * y)) * std::sin(y + 2.1 * std::sin(0.57 * x)) +
           (height - 400) / 400;
}

// Evenly spread, also for cells that lie side by side.
std::uint32_t SeedOf(int ring, int column) {
    std::uint32_t bits =
        static_cast<std::uint32_t>(ring) * 73856093u ^ static_cast<std::uint32_t>(column) * 19349663u;
    bits = (bits ^ bits >> 13) * 1274126177u;
    return bits ^ bits >> 16;
}

} // namespace

Forest::Forest(const std::string& folder, const GroundMap& map, double radius)
    : map(map)
    , radius(radius * 1000)
    , hasWinter(FileExists(folder + "tert_winter.tga"))
    , file(ReadForest(folder))
    , trees(LoadPicture(file.trees))
    , sprites(LoadPicture(file.sprites))
    , treeShaders(
          ShaderPair::FromFiles("vsh\\land_forest_tree.vsh", "psh\\land_forest.psh", Grove::VertexLayout))
    , billboardShaders(ShaderPair::FromFiles("vsh\\land_forest_billboard.vsh", "psh\\land_forest.psh",
                                             Grove::VertexLayout))
    , shadowShaders(ShaderPair::FromFiles("vsh\\land_forest_shadow.vsh", "psh\\land_forest_shadow.psh",
                                          Grove::VertexLayout)) {}

int Forest::ColumnsOf(int ring) const {
    const double latitude = (ring + 0.5) * CellSize / radius - std::numbers::pi / 2;
    return std::max(static_cast<int>(2 * std::numbers::pi * radius * std::cos(latitude) / CellSize), 1);
}

// How many of the trees that have room stand at a place, 0 to 1: none on beaches and high hills, where the
// ground is steep, and where winter lasts.
double Forest::BuildForestDensity(const GroundMap::Place& place, double height, double flatness) const {
    constexpr double shore = 5; // metres above the sea
    if (height < shore || (hasWinter && (place.v - 0.5) * 180 > WinterFrom))
        return 0;
    return map.ForestAt(place) * std::clamp((TreeLine - height) / 400, 0.0, 1.0) *
           std::min(2 * flatness * flatness, 1.0);
}

Grove Forest::Plant(const Cell& cell) const {
    constexpr int rows = 16, points = 14; // of trees, and of places where the ground is looked at
    const auto [ring, column] = cell;
    const int columns = ColumnsOf(ring);
    const auto way = [&](double north, double east) { // 0 to 1 in the cell
        const double latitude = (ring + north) * CellSize / radius - std::numbers::pi / 2,
                     longitude = (column + east) / columns * 2 * std::numbers::pi;
        return TVector<double>{std::cos(latitude) * std::cos(longitude), std::sin(latitude),
                               std::cos(latitude) * std::sin(longitude)};
    };
    Grove grove;
    const TVector<double> up = way(0.5, 0.5);
    grove.origin = up * radius;
    TVector<double> east, north;
    up.Cross(east, TVector<double>{0, 1, 0}).Normalize();
    if (east.DotWith(way(0.5, 1) - up) < 0)
        east = -east;
    north = TVector<double>{0, 1, 0} - up * up.y;
    north.Normalize();

    struct Spot {
        double height, density;
    } spots[points][points];
    constexpr double apart = 1.0 / (points - 1);
    for (int j = 0; j < points; ++j)
        for (int i = 0; i < points; ++i)
            spots[j][i].height = map.HeightAt(GroundMap::PlaceOf(way(j * apart, i * apart)));
    const double wide = 2 * std::numbers::pi * radius * std::hypot(up.x, up.z) / columns;
    const auto slopeAt = [&](int j, int i) { // metres a metre, to the east and to the north
        const int left = std::max(i - 1, 0), right = std::min(i + 1, points - 1), low = std::max(j - 1, 0),
                  high = std::min(j + 1, points - 1);
        return std::pair{(spots[j][right].height - spots[j][left].height) / ((right - left) * apart * wide),
                         (spots[high][i].height - spots[low][i].height) / ((high - low) * apart * CellSize)};
    };
    bool isBare = true;
    for (int j = 0; j < points; ++j)
        for (int i = 0; i < points; ++i) {
            const auto [x, y] = slopeAt(j, i);
            const double flatness =
                std::pow(1 + x * x + y * y, -9); // the upward part of the normal, to the 18th
            spots[j][i].density = BuildForestDensity(GroundMap::PlaceOf(way(j * apart, i * apart)),
                                                     spots[j][i].height, flatness);
            isBare = isBare && spots[j][i].density <= 0;
        }
    if (isBare)
        return grove;

    Random random(SeedOf(ring, column));
    const auto chance = [&] { return static_cast<double>(random.Next()) / (Random::Max + 1); };
    for (int row = 0; row < rows; ++row)
        for (int line = 0; line < rows; ++line) {
            const double y = (row + chance()) / rows, x = (line + chance()) / rows;
            const double room = chance(), size = chance(), turn = chance(), light = chance(), sort = chance(),
                         seen = chance(), rim = chance();
            const int j = static_cast<int>(y / apart), i = static_cast<int>(x / apart);
            const double v = y / apart - j, u = x / apart - i;
            const auto between = [&](auto value) {
                return std::lerp(std::lerp(value(spots[j][i]), value(spots[j][i + 1]), u),
                                 std::lerp(value(spots[j + 1][i]), value(spots[j + 1][i + 1]), u), v);
            };
            const double density = between([](const Spot& spot) { return spot.density; });
            if (room >= density)
                continue;
            const double height = between([](const Spot& spot) { return spot.height; });
            const TVector<double> direction = way(y, x), foot = direction * (radius + height);
            if (std::ranges::any_of(clearings, [&](const Clearing& each) { return each.Touches(foot, 0); }))
                continue;
            // Bushes and young trees stand at the edge of a wood.
            const double inside = std::clamp(density * 2.2 - 0.3 + 0.4 * (sort - 0.5), 0.0, 1.0);
            const double firs = std::clamp(
                0.5 + 0.5 * FirsAt(GroundMap::PlaceOf(direction), height) + 0.5 * (sort - 0.5), 0.0, 1.0);
            const double type = inside * (0.28 + 0.72 * firs) * static_cast<double>(file.types.size());
            const auto [slopeEast, slopeNorth] = slopeAt(j, i);
            Tree tree;
            tree.foot = (foot - grove.origin).ToFloat();
            NormalizeFloatVector(tree.ground, (up - east * slopeEast - north * slopeNorth).ToFloat());
            tree.size = static_cast<float>(0.7 + 0.4 * size);
            tree.turn = static_cast<float>(turn * 2 * std::numbers::pi);
            tree.light = static_cast<float>(0.75 + 0.25 * light);
            tree.shade = static_cast<float>(0.55 * density);
            tree.range =
                static_cast<float>(std::min(AllSeenTo / (seen + 0.001), Farthest * (0.6 + 0.4 * rim)));
            tree.type = std::min(static_cast<std::size_t>(type), file.types.size() - 1);
            grove.trees.push_back(tree);
        }
    std::ranges::sort(grove.trees, std::ranges::greater(), &Tree::range);
    grove.Make(Grove::Trunks, file);
    grove.Make(Grove::Crowns, file);
    return grove;
}

// Those that have hardly moved stay where they were: what stands on turning ground is never quite still.
void Forest::SetClearings(const std::vector<Clearing>& list) {
    constexpr double same = 2; // metres
    const auto isIn = [](const std::vector<Clearing>& others, const Clearing& clearing) {
        return std::ranges::any_of(others, [&](const Clearing& each) {
            return (each.middle - clearing.middle).Length() + std::abs(each.radius - clearing.radius) < same;
        });
    };
    std::vector<Clearing> changed;
    std::ranges::copy_if(list, std::back_inserter(changed),
                         [&](const Clearing& each) { return !isIn(clearings, each); });
    std::ranges::copy_if(clearings, std::back_inserter(changed),
                         [&](const Clearing& each) { return !isIn(list, each); });
    if (changed.empty())
        return;
    clearings = list;
    for (auto& [cell, grove] : groves)
        if (std::ranges::any_of(changed,
                                [&](const Clearing& each) { return each.Touches(grove.origin, CellSize); }))
            grove = Plant(cell);
}

bool Forest::HasTreeAt(const Clearing& place) const {
    return std::ranges::any_of(groves, [&](const auto& entry) {
        return std::ranges::any_of(entry.second.trees, [&](const Tree& tree) {
            return place.Touches(entry.second.origin + Widen(tree.foot), 0);
        });
    });
}

std::size_t Forest::GetTreeCount() const {
    std::size_t count = 0;
    for (const auto& [cell, grove] : groves)
        count += grove.trees.size();
    return count;
}

void Forest::Follow(const TVector<double>& camera, int budget) {
    if (file.types.empty() || camera.Length() * 1000 - radius > HighestCamera) {
        groves.clear();
        return;
    }
    const TVector<double> foot = camera * (radius / camera.Length());
    // From above they don't hide each other.
    const double above = camera.Length() * 1000 - radius - map.HeightAt(GroundMap::PlaceOf(camera));
    stretch = static_cast<float>(std::clamp(above / 150, 1.0, 2.2));
    std::erase_if(groves, [&](const auto& entry) {
        return (entry.second.origin - foot).Length() > Farthest + 2 * CellSize;
    });
    const double latitude = std::asin(std::clamp(foot.y / radius, -1.0, 1.0)),
                 longitude = std::atan2(foot.z, foot.x);
    const int middle = static_cast<int>((latitude + std::numbers::pi / 2) * radius / CellSize),
              reach = static_cast<int>(Farthest / CellSize) + 1;
    std::vector<std::pair<int, Cell>> missing; // by their distance, in cells
    for (int ring = middle - reach; ring <= middle + reach; ++ring) {
        const int columns = ColumnsOf(ring),
                  here = static_cast<int>(std::floor(longitude / 2 / std::numbers::pi * columns));
        for (int column = here - reach; column <= here + reach; ++column) {
            const int away = (ring - middle) * (ring - middle) + (column - here) * (column - here);
            const Cell cell{ring, (column % columns + columns) % columns};
            if (away <= reach * reach && !groves.contains(cell))
                missing.emplace_back(away, cell);
        }
    }
    std::ranges::sort(missing);
    for (const auto& [away, cell] : missing)
        if (budget-- > 0)
            groves.emplace(cell, Plant(cell));
    MakeDetails(foot, std::max(budget, 1));
}

// Only near trees have them.
void Forest::MakeDetails(const TVector<double>& camera, int budget) {
    constexpr double from = Grove::DetailRange + 2 * CellSize, until = from + CellSize;
    for (auto& [cell, grove] : groves) {
        const double distance = (grove.origin - camera).Length();
        if (distance > until)
            grove.layers[Grove::Details].reset();
        if (distance > from || grove.layers[Grove::Details] || grove.trees.empty() || budget-- <= 0)
            continue;
        grove.Make(Grove::Details, file);
    }
}
