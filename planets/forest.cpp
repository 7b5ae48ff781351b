/*
 * Keeps groves planted in the cells round a low camera and drops those left behind. When the
 * camera enters another cell, Follow lists the cells there without a grove; each call then plants
 * a few of them through Plant and hands what is left of its budget to MakeDetails. A change of the
 * share of trees throws the groves away, while a change of the clearings plants anew just the
 * groves they touch. The camera comes in kilometres, but lengths are metres from there on.
 */
#include "planets/forest.h"

#include "engine/core/random.h"
#include "engine/render/texture_loading.h"
#include "planets/globe.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <utility>

namespace {

constexpr double PlotSize = Plot::Size;
constexpr double HighestOverTrees = 4000; // metres: from higher up no tree is seen
constexpr double AllSeenTo = 170;         // metres: from there on there are fewer and fewer

ForestFile ReadForest(const std::string& folder) {
    return ReadPlanetNumber(folder, "forest", 0) != 0 ? ForestFile::Read(folder + "forest\\forest.ftd")
                                                      : ForestFile();
}

// An empty path gives an empty holder, which DrawLayer tests before it draws.
TextureHolder LoadTrees(const std::string& path) {
    return TextureHolder(path.empty() ? nullptr : LoadTextureFileAs(path.c_str(), ImageARGB32, 0));
}

// Firs stand in the hills, and in some woods below. From -1 to 1 and more.
double FirsAt(const GroundMap::Place& place, double height) {
    constexpr double perWood = 40000; // radians over half the globe: two kilometres or so
    const double x = place.u * perWood, y = place.v * perWood;
    // The inner sines bend the rows of the outer ones, so that woods don't lie in a chequerboard.
    // The height adds -1 at sea level, 0 at 400 metres and 1 at 800.
    return std::sin(x + 2.3 * std::sin(0.43 * y)) * std::sin(y + 2.1 * std::sin(0.57 * x)) +
           (height - 400) / 400;
}

} // namespace

// The parameter hides the member of the same name, which is why the cells get this->radius: that
// one is in metres. The file must be read before the textures, whose paths it holds; the order of
// the members in the class sees to that.
Forest::Forest(const std::string& folder, const GroundMap& map, double radius)
    : map(map)
    , radius(radius * 1000)
    , cells(PlotSize, this->radius)
    , file(ReadForest(folder))
    , trees(LoadTrees(file.trees))
    , sprites(LoadTrees(file.sprites))
    , treeShaders(
          ShaderPair::FromFiles("vsh\\land_forest_tree.vsh", "psh\\land_forest.psh", Grove::VertexLayout))
    , billboardShaders(ShaderPair::FromFiles("vsh\\land_forest_billboard.vsh", "psh\\land_forest.psh",
                                             Grove::VertexLayout))
    , shadowShaders(ShaderPair::FromFiles("vsh\\land_forest_shadow.vsh", "psh\\land_forest_shadow.psh",
                                          Grove::VertexLayout)) {}

// Bushes and young trees stand at the edge of a wood.
std::size_t Forest::ChooseType(const Plot::Spot& spot, const GroundMap::Place& place, double chance) const {
    // Types run from the edge of a wood to the hills, so a larger product means a later type. With
    // density 0.5, chance 0.5 and FirsAt 0, inside is 0.8 and firs 0.5: 0.8 * 0.64 * 10 types =
    // 5.12, which is type 5.
    const double inside = std::clamp(spot.density * 2.2 - 0.3 + 0.4 * (chance - 0.5), 0.0, 1.0),
                 firs = std::clamp(0.5 + 0.5 * FirsAt(place, spot.height) + 0.5 * (chance - 0.5), 0.0, 1.0);
    const std::size_t count = file.types.size();
    // The product can be the full count, hence the limit. There must be at least one type, or
    // count - 1 would wrap round; Follow plants nothing without types.
    return std::min(static_cast<std::size_t>(inside * (0.28 + 0.72 * firs) * static_cast<double>(count)),
                    count - 1);
}

// Each has a square of its own, somewhere in which it stands.
Grove Forest::Plant(const GlobeCells::Cell& cell) const {
    constexpr int rows = 16;
    const Plot plot(map, cells, cell);
    Grove grove;
    // The origin lies at the sea's height, not on the ground. SetClearings relies on that.
    grove.origin = plot.WayTo(0.5, 0.5) * radius;
    Random random(GlobeCells::SeedOf(cell));
    const auto chance = [&] { return static_cast<double>(random.Next()) / (Random::Max + 1); };
    for (int square = 0; square < rows * rows && !plot.IsBare(); ++square) {
        // Nine numbers are drawn for a square before anything can skip it. So a tree left out for
        // a clearing or a smaller share doesn't change those in the squares after it.
        const double toNorth = (square / rows + chance()) / rows, toEast = (square % rows + chance()) / rows;
        const double room = chance(), size = chance(), turn = chance(), light = chance(), sort = chance(),
                     seen = chance(), rim = chance();
        const Plot::Spot spot = plot.SpotAt(toNorth, toEast);
        // Room is compared with the share, so a larger share adds trees and keeps those that stood
        // before. This test needs no place on the map and spares most of the work where little
        // grows.
        if (room >= spot.density * part)
            continue;
        const TVector<double> way = plot.WayTo(toNorth, toEast), foot = way * (radius + spot.height);
        const GroundMap::Place place = GroundMap::PlaceOf(way);
        if (room >= spot.density * part * (1 - map.PictureAt(place)))
            continue;
        if (std::ranges::any_of(clearings, [&](const Clearing& each) { return each.Touches(foot, 0); }))
            continue;
        Tree tree;
        tree.foot = (foot - grove.origin).ToFloat();
        tree.ground = spot.normal;
        tree.size = static_cast<float>(0.7 + 0.4 * size);
        tree.turn = static_cast<float>(turn * 2 * std::numbers::pi);
        tree.light = static_cast<float>(0.75 + 0.25 * light);
        tree.shade = static_cast<float>(0.55 * spot.density);
        // About 170 / d of the trees are still seen at d metres: seen = 0.5 gives 339 metres.
        // Small values would reach much too far, so rim sets a limit between 720 and 1600 metres,
        // different for each tree lest they end in one line.
        tree.range = static_cast<float>(std::min(AllSeenTo / (seen + 0.001), Farthest * (0.45 + 0.55 * rim)));
        tree.type = ChooseType(spot, place, sort);
        grove.trees.push_back(tree);
    }
    // The farthest seen come first: FindSeen takes the range of the first tree for that of the
    // grove and stops at the first one that is too short. This must precede Make, as DrawLayer
    // finds a tree's corners by its index.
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
    // The old list stays when nothing has changed enough, so slow movement adds up against it
    // until it reaches two metres.
    if (changed.empty())
        return;
    clearings = list;
    for (Clearing& each : changed) // groves are known by their places at the sea's height
        each.middle *= radius / each.middle.Length();
    // Replanting drops the details too; MakeDetails makes them again.
    for (auto& [cell, grove] : groves)
        if (std::ranges::any_of(changed,
                                [&](const Clearing& each) { return each.Touches(grove.origin, PlotSize); }))
            grove = Plant(cell);
}

void Forest::Clear() {
    groves.clear();
    // Without a known cell the next Follow lists the bare ones anew.
    below.reset();
}

void Forest::SetPart(double share) {
    if (std::exchange(part, share) != share)
        Clear();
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
    const double above = camera.Length() * 1000 - radius - map.HeightAt(GroundMap::PlaceOf(camera));
    if (file.types.empty() || above > HighestOverTrees) {
        Clear();
        return;
    }
    const TVector<double> foot = camera * (radius / camera.Length());
    // From above they don't hide each other.
    stretch = static_cast<float>(std::clamp(above / 150, 1.0, 2.2));
    std::erase_if(groves, [&](const auto& entry) {
        return (entry.second.origin - foot).Length() > Farthest + 2 * PlotSize;
    });
    if (const GlobeCells::Cell here = cells.Find(foot); here != below) {
        constexpr int reach = static_cast<int>(Farthest / PlotSize) + 2; // from corner to corner
        below = here;
        bare = cells.FindRound(cells.WayTo(here, 0.5, 0.5), reach);
        // Reversed, the nearest are at the end, where they can be taken off cheaply.
        std::erase_if(bare, [&](const GlobeCells::Cell& cell) { return groves.contains(cell); });
        std::ranges::reverse(bare);
    }
    for (; budget > 0 && !bare.empty(); --budget) {
        groves.emplace(bare.back(), Plant(bare.back()));
        bare.pop_back();
    }
    // At least one grove may get details even when planting has used up the budget.
    MakeDetails(foot, std::max(budget, 1));
}

// Only near trees have them.
void Forest::MakeDetails(const TVector<double>& camera, int budget) {
    // Details go one plot farther away than they come, so that a camera moving to and fro at the
    // limit doesn't make them again and again.
    constexpr double from = Grove::DetailRange + 2 * PlotSize, until = from + PlotSize;
    for (auto& [cell, grove] : groves) {
        const double distance = (grove.origin - camera).Length();
        if (distance > until)
            grove.layers[Grove::Details] = {};
        // The budget is counted last, so groves that need nothing don't use it up.
        if (distance > from || !grove.layers[Grove::Details].empty() || grove.trees.empty() || budget-- <= 0)
            continue;
        grove.Make(Grove::Details, file);
    }
}
