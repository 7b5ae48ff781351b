/*
 * Builds an endless asteroid field from a settings section and answers what a segment or a ball
 * meets in it. The constructor first pairs meshes with volumes into types, then places the
 * specials and makes the layouts, because rocks keep pointers to their types. Ordinary rocks
 * appear on demand: GetRocks copies a layout into a cell, leaves out what may not stand there and
 * keeps the result for a while. Queries go through cells and then try the specials, which belong
 * to no cell. A rock is known by cell and index, so a removal outlasts the kept cells.
 */
#include "universe/asteroid_field.h"

#include "engine/core/ini_cache.h"
#include "engine/core/random.h"
#include "engine/render/mesh.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <sstream>

namespace {

// Both decide which rock a cell and index mean. With another seed or count, a removal noted
// earlier would take away a different rock.
constexpr unsigned LayoutSeed = 747, LayoutCount = 200;
constexpr double EmptyMiddle = 1000; // metres round the origin
constexpr std::size_t MostCells = 4000;
// Nobody needs to know what stands farther away. Pilots look with a ball in each frame, round which there are
// many cells.
constexpr std::int64_t MostCellsOnRay = 120, MostCellsOfBall = 16;
constexpr double FarthestField = 200000; // metres

// A missing entry gives the default, and so does "inf" or "nan". Text that isn't a number becomes
// 0 in atof and is then clamped: FLD_FAR = 300000 gives 200000, while FLD_FAR = abc gives 0 and
// with it a field without rocks.
double ReadNumber(const std::string& path, const char* section, const char* key, double other, double least,
                  double most) {
    const std::string text = IniGetText(path, section, key, "");
    const double value = text.empty() ? other : std::atof(text.c_str());
    return std::isfinite(value) ? std::clamp(value, least, most) : other;
}

} // namespace

CGAsteroids::CGAsteroids(const std::string& path, const char* section, IsFree isFree)
    : isFree(std::move(isFree))
    , cellSize(ReadNumber(path, section, "FLD_FAR", 12000, 0, FarthestField)) {
    PrepareDrawing(IniGetText(path, section, "VISOR_TEX", ""));
    // The types point to nodes inside the scene, so the scenes are members and must live as long
    // as the types do.
    const auto load = [&](const char* key, N5tScene& scene, std::vector<Type>& found) {
        const std::string file = IniGetText(path, section, key, "");
        if (!file.empty() && scene.Open(file.c_str(), OpenMipMapped))
            FindTypes(scene, found);
    };
    load("BASE", model, types);
    load("BASEFX", specialModel, specialTypes);
    if (cellSize > 0) {
        ReadSpecials(path, section);
        MakeLayouts(path, section);
    }
    if (layouts.empty()) // the rest isn't misspelled
        IniExpect(path, section);
}

// The turn follows from the time alone. Nothing is stepped or stored, so asking again about an
// earlier moment gives the same attitude.
N5mMatrix CGAsteroids::Rock::GetTurn(double time) const {
    N5mMatrix x, y, z;
    return x.RotationX(spin.x * time) * y.RotationY(spin.y * time) * z.RotationZ(spin.z * time);
}

// A type is a collision volume with the mesh of the same name. Both are at the top of the file, or in a root.
void CGAsteroids::FindTypes(N5tScene& scene, std::vector<Type>& found) const {
    std::vector<N5tNode*> nodes;
    for (N5tNode* root = scene.firstRoot; root; root = root->next) {
        nodes.push_back(root);
        for (N5tNode* child = root->firstChild; child; child = child->next)
            nodes.push_back(child);
    }
    for (N5tNode* node : nodes)
        if (auto* volume = dynamic_cast<N5tDummy*>(node))
            for (N5tNode* other : nodes)
                if (auto* mesh = dynamic_cast<N5tObject*>(other);
                    mesh && IsSameWord(mesh->name, volume->name))
                    found.push_back({mesh, volume, std::max(volume->radius, mesh->radius)});
}

// The numbers must run on from 0, as the first missing one ends the list. An entry whose name fits
// no type places nothing but still uses up its number, which is why the rock keeps i instead of
// its position in the vector.
void CGAsteroids::ReadSpecials(const std::string& path, const char* section) {
    for (int i = 0;; ++i) {
        const std::string text = IniGetText(path, section, "SPECIAL" + std::to_string(i), "NONE");
        if (text == "NONE")
            break;
        TVector<double> place;
        double radius = 0;
        std::string name;
        std::istringstream words(text);
        words >> place.x >> place.y >> place.z >> radius >> name;
        // The radius in the text counts just here; other specials have that of their type. A deque
        // is needed because its elements stay where they are when it grows, and the rock holds a
        // pointer to one.
        if (name == "NULL" && radius > 0)
            specials.push_back({&spheres.emplace_back(nullptr, nullptr, radius), place, {}, i});
        for (const Type& type : specialTypes)
            if (IsSameWord(type.volume->name, name))
                specials.push_back({&type, place, {}, i});
    }
    // This copy isn't touched by RemoveAsteroid. It keeps ordinary rocks off a destroyed special's
    // spot and lets GetRemoved find out which specials are gone.
    clearings = specials;
}

N5mVector CGAsteroids::MakeSpin(Random& random, double radius, double fastest, double slowest) const {
    double smallest = std::numeric_limits<double>::infinity(), largest = 0;
    for (const Type& type : types) {
        smallest = std::min(smallest, type.radius);
        largest = std::max(largest, type.radius);
    }
    // The 0.01 keeps the divisor above zero when both speeds are equal, or when the slowest is set
    // above the fastest.
    const double bend = (fastest * smallest - largest * slowest) / (std::max(fastest - slowest, 0.0) + 0.01);
    // The rock's own radius stands only in the divisor, so a bigger rock gets a smaller limit.
    // Whether the result is negative doesn't matter, since the parts are spread evenly to both
    // sides of zero.
    const double speed = fastest * (smallest + bend) / (std::abs(bend) + radius);
    const auto part = [&] { return static_cast<float>((double(random.Next()) / Random::Max - 0.5) * speed); };
    N5mVector spin;
    spin.x = part();
    spin.y = part();
    spin.z = part();
    return spin;
}

// All random numbers come from one sequence with a fixed seed, so the same settings and types give
// the same layouts in each run. One more draw, or another order of them, would change every later
// rock.
void CGAsteroids::MakeLayouts(const std::string& path, const char* section) {
    const auto fits = [&](const Type& type) { return 2 * type.radius < cellSize; };
    if (std::none_of(types.begin(), types.end(), fits))
        return;
    constexpr double fastestSpin = 100, most = 2000;
    const double fastest = ReadNumber(path, section, "MAX_R_SPEED", 0.628, 0, fastestSpin),
                 slowest = ReadNumber(path, section, "MIN_R_SPEED", 0.314, 0, fastestSpin),
                 count = ReadNumber(path, section, "MAXIMUM_ASTEROIDS_IN_VOLUME", 200, 0, most),
                 tries = ReadNumber(path, section, "MAXIMUM_PASSES_FOR_VOLUME", 400, 0, most);
    Random random(LayoutSeed);
    layouts.resize(LayoutCount);
    // A failed try is used up too, so a crowded layout ends with fewer rocks than the settings ask
    // for.
    for (Rocks& layout : layouts)
        for (int i = 0; i < static_cast<int>(tries) && layout.size() < static_cast<std::size_t>(count); ++i) {
            const Type& type = types[static_cast<std::size_t>(random.Next()) % types.size()];
            // Keeps the whole rock inside its cell: with a cell of 12000 and a radius of 500 the
            // centre lies between 500 and 11500. TraceSegment relies on this when it stops at the
            // first cell with a hit.
            const auto part = [&] {
                return type.radius + double(random.Next()) / Random::Max * (cellSize - 2 * type.radius);
            };
            TVector<double> place;
            place.x = part();
            place.y = part();
            place.z = part();
            if (!fits(type) || std::any_of(layout.begin(), layout.end(), [&](const Rock& other) {
                    return (other.place - place).Length() < other.type->radius + type.radius;
                }))
                continue;
            const N5mVector spin = MakeSpin(random, type.radius, fastest, slowest);
            // The index is given before cells leave rocks out, so it means the same rock in
            // whichever cell the layout is used.
            layout.push_back({&type, place, spin, static_cast<int>(layout.size())});
        }
}

// ---- Cells

CGAsteroids::Cell CGAsteroids::CellOf(const TVector<double>& place) const {
    // Rounds down instead of towards zero: with cells of 12000, -100 belongs to cell -1. A plain
    // cast would put it into cell 0 and make that one twice as wide.
    const auto along = [&](double value) { return static_cast<int>(std::floor(value / cellSize)); };
    return {along(place.x), along(place.y), along(place.z)};
}

// Of a field that has any.
const CGAsteroids::Rocks& CGAsteroids::GetRocks(const Cell& cell) const {
    if (const auto known = cells.find(cell); known != cells.end())
        return known->second;
    // Everything is dropped at once, which ends the life of references and pointers to ordinary
    // rocks handed out before. The rocks come back equal when their cell is asked for again.
    if (cells.size() >= MostCells)
        cells.clear();
    // Unsigned numbers may wrap round, so negative and very distant cells give a defined seed as
    // well. Cell (1, 2, 3) gives 3 + 3 * 3 = 12.
    const auto x = static_cast<std::uint32_t>(cell[0]), y = static_cast<std::uint32_t>(cell[1]),
               z = static_cast<std::uint32_t>(cell[2]);
    Random random(x + y + z * (x + y));
    const TVector<double> corner{cell[0] * cellSize, cell[1] * cellSize, cell[2] * cellSize};
    Rocks& rocks = cells[cell];
    for (Rock rock : layouts[static_cast<std::size_t>(random.Next()) % layouts.size()]) {
        rock.place += corner;
        const double radius = rock.type->radius;
        const bool nearSpecial = std::any_of(clearings.begin(), clearings.end(), [&](const Rock& special) {
            return (special.place - rock.place).Length() < special.type->radius + radius;
        });
        // isFree is asked when the cell is filled, not at each query, so a changed answer shows
        // after the cell was dropped. Removed rocks are left out here because the layout still
        // contains them.
        if (!nearSpecial && rock.place.Length() >= radius + EmptyMiddle && isFree(rock.place, radius) &&
            !removed.contains({cell, rock.index}))
            rocks.push_back(rock);
    }
    return rocks;
}

CGAsteroids::Asteroid CGAsteroids::Describe(const Cell& cell, const Rock& rock) const {
    return {false, cell, rock.index, rock.place, rock.type->radius};
}

bool CGAsteroids::GetSpecial(int index, Asteroid& asteroid) const {
    for (const Rock& rock : specials)
        if (rock.index == index && rock.type->mesh) {
            asteroid = {true, {}, index, rock.place, rock.type->radius};
            return true;
        }
    return false;
}

// Special, cell and index are enough to name the rock; its place and radius aren't read. One that
// is already gone is ignored.
void CGAsteroids::RemoveAsteroid(const Asteroid& asteroid) {
    if (!FindRock(asteroid))
        return;
    const auto isIt = [&](const Rock& rock) { return rock.index == asteroid.index; };
    if (asteroid.special) {
        std::erase_if(specials, isIt);
        return;
    }
    // The set serves cells that are filled later. A cell that is kept now has to lose the rock
    // separately, as it won't be filled again until it is dropped.
    removed.insert({asteroid.cell, asteroid.index});
    if (const auto known = cells.find(asteroid.cell); known != cells.end())
        std::erase_if(known->second, isIt);
}

std::vector<CGAsteroids::Asteroid> CGAsteroids::GetRemoved() const {
    std::vector<Asteroid> gone;
    for (const auto& [cell, index] : removed)
        gone.push_back({false, cell, index});
    for (const Rock& rock : clearings)
        if (Asteroid special{true, {}, rock.index}; !FindRock(special))
            gone.push_back(special);
    return gone;
}

// ---- Tests

// The cells that a way leads through, in their order. Ends when the visitor says so.
template <class Visit>
void CGAsteroids::VisitCells(const TVector<double>& start, const TVector<double>& end, std::int64_t most,
                             Visit visit) const {
    const TVector<double> way = end - start;
    // Something that broke has no place any more.
    if (layouts.empty() || !std::isfinite(start.LengthSquared()) || !std::isfinite(way.LengthSquared()))
        return;
    Cell cell = CellOf(start);
    const Cell last = CellOf(end);
    const double from[3] = {start.x, start.y, start.z}, along[3] = {way.x, way.y, way.z};
    double next[3], step[3]; // parts of the way, until the next boundary and from one to the next
    std::int64_t count = 1;
    for (std::size_t axis = 0; axis < 3; ++axis) {
        // For a start at 3000, an end at 27000 and cells of 12000, the next boundary is at 12000:
        // next is 9000 / 24000 = 0.375, step is 0.5 and count becomes 3. Going down, the boundary
        // is the cell's lower one.
        const double boundary = (cell[axis] + (along[axis] > 0)) * cellSize;
        next[axis] = along[axis] != 0 ? (boundary - from[axis]) / along[axis]
                                      : std::numeric_limits<double>::infinity();
        step[axis] = along[axis] != 0 ? std::abs(cellSize / along[axis]) : 0;
        count += std::abs(std::int64_t{last[axis]} - cell[axis]);
    }
    // The boundaries were counted beforehand, so the walk ends even if rounding leads it past the
    // last cell. An axis without movement has its boundary at infinity and isn't chosen while
    // another still has one to cross.
    for (count = std::min(count, most); count > 0 && !visit(cell); --count) {
        const auto axis = static_cast<std::size_t>(std::min_element(next, next + 3) - next);
        cell[axis] += along[axis] > 0 ? 1 : -1;
        next[axis] += step[axis];
    }
}

// As far as the neighbouring ones.
std::vector<CGAsteroids::Cell> CGAsteroids::FindCellsAround(const TVector<double>& place,
                                                            double reach) const {
    std::vector<Cell> found;
    if (layouts.empty() || !std::isfinite(place.LengthSquared()))
        return found;
    // An infinite reach is allowed and means one cell size, so there are at most three cells along
    // an axis. Rocks in these cells are reported even if they stand beyond the reach; callers that
    // need a strict limit must measure.
    reach = std::min(reach, cellSize);
    const TVector<double> around{reach, reach, reach};
    const Cell first = CellOf(place - around), last = CellOf(place + around);
    for (int x = first[0]; x <= last[0]; ++x)
        for (int y = first[1]; y <= last[1]; ++y)
            for (int z = first[2]; z <= last[2]; ++z)
                found.push_back({x, y, z});
    return found;
}

bool CGAsteroids::TraceRock(const Rock& rock, const TVector<double>& start, const TVector<double>& end,
                            double time, Hit& hit) const {
    const TVector<double> way = end - start, middle = rock.place - start;
    const double square = way.LengthSquared(), radius = rock.type->radius;
    if (!rock.type->volume || square == 0)
        return false;
    const double nearest = middle.DotWith(way) / square; // a part of the way
    if ((middle - way * nearest).LengthSquared() > radius * radius)
        return false;
    // Only what is beside it: over a long way floats would miss it.
    const double around = radius / std::sqrt(square);
    // On a way of 10000 with a rock of radius 100 at 3000, nearest is 0.3 and the part from 0.29
    // to 0.31 remains. A rock behind the start or beyond the end leaves nothing, as enters is then
    // not below leaves.
    const double enters = std::max(nearest - around, 0.0), leaves = std::min(nearest + around, 1.0);
    if (enters >= leaves)
        return false;
    const N5mVector from = (way * enters - middle).ToFloat(), to = (way * leaves - middle).ToFloat();
    const N5mMatrix turn = rock.GetTurn(time);
    N5mMatrix back;
    // Turning the segment back is equal to turning the volume, which stays as it was loaded. The
    // volume's own coordinates don't have the rock's middle at zero, so the mesh's centre is added
    // before the test and taken off again after it.
    N5mMatrix::Inverse(back, turn);
    N5mVector a, b, point, normal;
    from.TransformPoint(a, back);
    to.TransformPoint(b, back);
    const N5mVector& centre = rock.type->mesh->centre;
    if (!rock.type->volume->CollideSegment(a + centre, b + centre, point, normal))
        return false;
    N5mVector there = point - centre;
    there.TransformPointSelf(turn);
    hit.point = rock.place + Widen(there);
    normal.TransformDirection(hit.normal, turn);
    NormalizeFloatVector(hit.normal, hit.normal);
    return true;
}

bool CGAsteroids::TraceSegment(const TVector<double>& start, const TVector<double>& end, double time,
                               Hit& hit) const {
    double nearest = std::numeric_limits<double>::infinity();
    const auto test = [&](const Rock& rock, const Asteroid& asteroid) {
        Hit met;
        if (!TraceRock(rock, start, end, time, met))
            return;
        const double distance = (met.point - start).LengthSquared();
        if (distance >= nearest)
            return;
        nearest = distance;
        hit = met;
        hit.asteroid = asteroid;
    };
    // Cells come in the order of the way and hold their rocks entirely, so no later cell can have
    // a nearer hit. Within the cell all rocks are compared.
    VisitCells(start, end, MostCellsOnRay, [&](const Cell& cell) {
        for (const Rock& rock : GetRocks(cell))
            test(rock, Describe(cell, rock));
        return nearest < std::numeric_limits<double>::infinity();
    });
    // These may stand anywhere, so they are tried even after a hit in a cell, and however far away
    // they are.
    for (const Rock& rock : specials)
        test(rock, {true, {}, rock.index, rock.place, rock.type->radius});
    return nearest < std::numeric_limits<double>::infinity();
}

// The pointer holds until the next call of GetRocks or a removal. Without layouts GetRocks would
// divide by zero, hence the early end.
const CGAsteroids::Rock* CGAsteroids::FindRock(const Asteroid& asteroid) const {
    if (!asteroid.special && layouts.empty())
        return nullptr;
    const Rocks& rocks = asteroid.special ? specials : GetRocks(asteroid.cell);
    for (const Rock& rock : rocks)
        if (rock.index == asteroid.index)
            return &rock;
    return nullptr;
}

bool CGAsteroids::TraceAsteroid(const Asteroid& asteroid, const TVector<double>& start,
                                const TVector<double>& end, double time, Hit& hit) const {
    const Rock* rock = FindRock(asteroid);
    return rock && TraceRock(*rock, start, end, time, hit);
}

// Undoes the turn at the first time and applies that at the second, which gives the movement in
// between.
N5mMatrix CGAsteroids::GetTurn(const Asteroid& asteroid, double from, double to) const {
    const Rock* rock = FindRock(asteroid);
    if (!rock)
        return {};
    N5mMatrix back;
    return N5mMatrix::Inverse(back, rock->GetTurn(from)) * rock->GetTurn(to);
}

// Measures to the bounding sphere, below zero inside it: a rock of radius 500 at 600 wins with 100
// over one of radius 50 at 300 with 250. The reach limits the cells, not the specials.
bool CGAsteroids::FindNearest(const TVector<double>& place, Asteroid& nearest, double reach) const {
    double best = std::numeric_limits<double>::infinity();
    const auto test = [&](const Asteroid& asteroid) {
        const double distance = (asteroid.centre - place).Length() - asteroid.radius;
        if (distance < best) {
            best = distance;
            nearest = asteroid;
        }
    };
    for (const Cell& cell : FindCellsAround(place, reach))
        for (const Rock& rock : GetRocks(cell))
            test(Describe(cell, rock));
    for (const Rock& rock : specials)
        if (rock.type->mesh)
            test({true, {}, rock.index, rock.place, rock.type->radius});
    return best < std::numeric_limits<double>::infinity();
}

bool CGAsteroids::SweepSphere(const TVector<double>& start, const TVector<double>& end, double ballRadius,
                              Asteroid& touched, TVector<double>& centre) const {
    const TVector<double> way = end - start;
    const double length = way.Length();
    if (length == 0)
        return false;
    const TVector<double> direction = way * (1 / length);
    double best = length;
    bool found = false;
    const auto test = [&](const Asteroid& asteroid) {
        const TVector<double> there = asteroid.centre - start;
        // The ball's radius is added to the rock's, so the ball can be treated as a point. With
        // the rock 1000 ahead and 30 aside and a reach of 50, the root is 40 and the touch comes
        // at 960.
        const double along = there.DotWith(direction), reach = asteroid.radius + ballRadius;
        const double aside = there.LengthSquared() - along * along;
        // A rock whose middle is behind the start is passed over even if the ball overlaps it, so
        // the ball can get away.
        if (aside >= reach * reach || along < 0)
            return;
        const double enters = std::max(along - std::sqrt(reach * reach - aside), 0.0);
        if (enters >= best)
            return;
        best = enters;
        touched = asteroid;
        found = true;
    };
    // The ball may touch what stands in the neighbouring cells.
    std::set<Cell> seen;
    VisitCells(start, end, MostCellsOfBall, [&](const Cell& cell) {
        const TVector<double> corner{cell[0] * cellSize, cell[1] * cellSize, cell[2] * cellSize};
        for (int x = -1; x <= 1; ++x)
            for (int y = -1; y <= 1; ++y)
                for (int z = -1; z <= 1; ++z) {
                    const Cell near{cell[0] + x, cell[1] + y, cell[2] + z};
                    if ((x || y || z) && ballRadius < 1)
                        continue;
                    if (!seen.insert(near).second)
                        continue;
                    for (const Rock& rock : GetRocks(near))
                        test(Describe(near, rock));
                }
        // A touched rock may stand in a cell ahead, so a later cell can still bring an earlier
        // touch. No point of a cell is farther than 1.74 cell sizes from its corner, so with 3 the
        // way is surely past the best touch.
        return found && (corner - start).Length() > best + 3 * cellSize;
    });
    for (const Rock& rock : specials)
        test({true, {}, rock.index, rock.place, rock.type->radius});
    // Without a touch best is still the whole length, and centre becomes the end of the way.
    centre = start + direction * best;
    return found;
}
