/*
 * Keeps the ground round the camera as square grids that lie inside one another, each with cells
 * twice as large as the next finer one's. They are laid out in metres on a plane that touches the
 * planet at one point, and bent onto the globe from there. Follow chooses which grids are needed,
 * moves and rebuilds those that the camera has left behind, and then connects them, so that each
 * leaves a hole for the finer one. Samples of the map stay with a grid when it moves, so that only
 * new points are looked up.
 */
#include "planets/land_lattice.h"

#include "planets/globe_colours.h"
#include "planets/land_shader.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace {

constexpr int Cells = LandLattice::Cells, Points = LandLattice::Points;
// One more on each side than is drawn, for the slopes at the edge.
constexpr int Row = Points + 2;  // of a grid's samples
constexpr double FinestCell = 8; // metres
// From 8 m up to 8 * 2^13 = 65536 m for a cell.
constexpr int GridCount = 14;
constexpr int Blend = 12; // cells at the edge in which a grid becomes like the next one

// Halves go up: 4.9 becomes 4 and 5 becomes 6. Grids have even middles so that every second point
// falls on a point of the next grid, which needs an even Cells / 2 too.
int RoundToEven(double value) { return 2 * static_cast<int>(std::floor(value / 2 + 0.5)); }

// The sea's own ground dips a little beside a beach: so the waves, which are drawn over it, end where the
// beach does and not at the corners of cells. Far away, where depths are too coarse for that, the beach is
// lifted out of them.
double GetDrawnHeight(const GroundMap::Surface& ground, double cell) {
    constexpr double deepest = 5, end = 30; // metres, as the beach would go on
    // No lift at cells of 8 m, about 1.1 m at 128 m, and never more than 1.2 m.
    const double lift = std::min((cell - FinestCell) / 110, 1.2), coast = ground.coast + lift;
    if (ground.coast >= 0)
        return std::max({ground.height, std::min(ground.height + lift, deepest), 0.0});
    if (coast >= 0)
        return coast;
    // The bottom follows the beach down to 5 m and then comes up again: a coast of -3 gives -3, -5
    // gives -5, -20 gives -2, and from -30 on it is 0.
    return std::max(coast, std::min((-coast - end) * deepest / (end - deepest), 0.0));
}

} // namespace

LandLattice::LandLattice(const Kind& kind, const GroundMap& map, double radius,
                         const TVector<double>& touches, const LandLattice* before)
    : kind(kind)
    , map(map)
    , radius(radius)
    , up(touches)
    , origin(touches * radius)
    , onMap(GroundMap::PlaceOf(touches))
    , isPolar(kind.hasRelief && GroundMap::GetPolarPart(onMap) > 0.5) {
    const TVector<double> north = std::abs(up.y) < 0.99 ? TVector<double>{0, 1, 0} : TVector<double>{1, 0, 0};
    north.Cross(right, up);
    if (before) {
        // A lattice that takes over from another goes on with its pattern and its axes, so that
        // the ground's pictures neither jump nor turn. The remainder keeps the numbers small
        // enough for floats. The former lattice isn't needed after this.
        const Spot begin = before->Find(up);
        pattern = {std::fmod(before->pattern.x + begin.x, kind.patternLength),
                   std::fmod(before->pattern.y + begin.y, kind.patternLength)};
        // The former axis without its part along the new upward direction lies in the new plane,
        // but is shorter than one until it is normalized.
        right = before->right - up * before->right.DotWith(up);
    }
    right.Normalize();
    up.Cross(ahead, right);
    for (int i = 0; i < GridCount; ++i) {
        grids.push_back(std::make_unique<Grid>());
        grids.back()->cell = FinestCell * (1 << i);
    }
}

// Gives metres along the ground, not along the plane: the sideways part of a unit vector is the
// sine of the angle, and its arc times the radius is the way. This holds for the half of the globe
// round the touching point; beyond it the sine falls again and places would seem nearer.
LandLattice::Spot LandLattice::Find(const TVector<double>& towards) const {
    const double across = towards.DotWith(right), along = towards.DotWith(ahead),
                 aside = std::hypot(across, along);
    const double stretch = aside > 0 ? std::asin(std::min(aside, 1.0)) / aside * radius : 0;
    return {across * stretch, along * stretch};
}

double LandLattice::GetDistance(const TVector<double>& towards) const {
    // Unlike the sine in Find, this holds all round the globe. Rounding may push the product a
    // little past 1, where acos has no answer.
    return std::acos(std::clamp(towards.DotWith(up), -1.0, 1.0)) * radius;
}

// The way back from the other Find: x and y in metres become a direction from the planet's centre,
// and what the map says there is stored with it. The heights are left to FindShape, which asks for
// them when it needs them.
void LandLattice::Find(Sample& sample, double x, double y) const {
    const double distance = std::hypot(x, y), angle = distance / radius;
    const double aside = distance > 0 ? std::sin(angle) / distance : 0;
    sample.up = up * std::cos(angle) + right * (x * aside) + ahead * (y * aside);
    sample.onMap = GroundMap::PlaceOf(sample.up);
    if (kind.hasRelief) {
        sample.green = static_cast<float>(map.CoverAt(sample.onMap));
        sample.winter = static_cast<float>(map.WinterAt(sample.onMap));
    }
    if (kind.colours)
        sample.colour = kind.colours->At(sample.onMap);
}

// Only a sea covers what is lower.
N5mVector LandLattice::PlaceAt(const TVector<double>& direction, const GroundMap::Surface& ground,
                               double cell) const {
    const double height = kind.hasSea ? GetDrawnHeight(ground, cell) : ground.height;
    // The origin is taken away while these are still doubles: at 6,000,000 m from the centre,
    // neighbouring floats are half a metre apart.
    return (direction * (radius + height) - origin).ToFloat();
}

// Brings the grids to the place below the camera. At most as many as the budget says are rebuilt
// in one call; the others wait for the next ones, and Connect leaves out those that don't fit
// meanwhile.
void LandLattice::Follow(const TVector<double>& towards, double height, int budget) {
    // Above the sea's bottom it is the height over the water that counts.
    overGround = height - std::max(map.HeightAt(GroundMap::PlaceOf(towards)), 0.0);
    const std::size_t before[] = {first, end};
    ChooseGrids(height);
    // Another choice of grids needs new connections even if none of them is rebuilt.
    bool changed = before[0] != first || before[1] != end;
    const auto [x, y] = Find(towards);
    // The coarsest first: a finer one must lie inside of it.
    for (std::size_t i = end; i-- > first && budget > 0;) {
        Grid& grid = *grids[i];
        const int column = RoundToEven(x / grid.cell), row = RoundToEven(y / grid.cell);
        // Both middles are even, so a grid stays while it is two cells off and moves when it is
        // four off. Without this slack a camera that sways over a border would have it rebuilt
        // again and again.
        if (grid.built && std::abs(column - grid.x) < 4 && std::abs(row - grid.y) < 4)
            continue;
        Move(grid, column, row);
        Build(grid);
        changed = true;
        --budget;
    }
    if (changed)
        Connect();
}

void LandLattice::ChooseGrids(double height) {
    // From high up nobody sees small cells, where hills have no outlines least of all, and the horizon is
    // farther away. Software renderers take long for small triangles.
    const double smallest = std::max({overGround / 50, (overGround - 2500) / 25, FinestCell});
    // The way to the horizon over a smooth ball, with some more for mountains that rise behind it.
    const double horizon = std::sqrt(2 * radius * std::max(height, 0.0)) * 1.05 + 40000;
    std::size_t newFirst = 0;
    // At 1000 m over the ground the smallest useful cell is 20 m, so the grid with 16 m comes
    // first. At least five grids always stay available from there on.
    while (newFirst + 5 < grids.size() && grids[newFirst + 1]->cell <= smallest)
        ++newFirst;
    std::size_t newEnd = newFirst + 1;
    // Counts a little less than half a grid's width, as the camera needn't be right over its
    // middle.
    while (newEnd < grids.size() && grids[newEnd - 1]->cell * (Cells / 2 - 2) < horizon)
        ++newEnd;
    if (newFirst == first && newEnd == end)
        return;
    for (std::size_t i = 0; i < grids.size(); ++i)
        if (i < newFirst || i >= newEnd) {
            // Unused grids lose their samples but keep their vertex buffers. Follow builds them
            // anew when they are chosen again.
            grids[i]->built = false;
            grids[i]->samples = {};
        }
    first = newFirst;
    end = newEnd;
}

// Shifts the samples so that they stay at their places on the ground. If the middle goes four
// cells to the right, column 0 takes what column 4 had, and the last four columns become empty
// samples for FindShape to fill. What is kept stays right, since a sample depends on its place and
// on the grid's cell, not on its column.
void LandLattice::Move(Grid& grid, int middleX, int middleY) {
    std::vector<Sample> moved(Row * Row);
    const int right = middleX - grid.x, up = middleY - grid.y;
    if (!grid.samples.empty() && std::max(std::abs(right), std::abs(up)) < Row)
        for (int y = std::max(-up, 0); y < std::min(Row - up, Row); ++y)
            for (int x = std::max(-right, 0); x < std::min(Row - right, Row); ++x)
                moved[std::size_t(y * Row + x)] = grid.samples[std::size_t((y + up) * Row + x + right)];
    grid.samples = std::move(moved);
    grid.x = middleX;
    grid.y = middleY;
}

// A grid as it is drawn, with one more point on each side.
struct LandLattice::Shape {
    std::vector<GroundMap::Surface> ground = std::vector<GroundMap::Surface>(Row * Row);
    std::vector<N5mVector> places = std::vector<N5mVector>(Row * Row); // from the origin

    // The same order as in a grid's samples; x and y go from -1 to Points.
    static std::size_t Index(int x, int y) { return static_cast<std::size_t>((y + 1) * Row + x + 1); }
    const GroundMap::Surface& GroundAt(int x, int y) const { return ground[Index(x, y)]; }
    const N5mVector& PlaceOf(int x, int y) const { return places[Index(x, y)]; }
    float GetShadedHeight(int x, int y) const;

private:
    bool IsAtSea(int x, int y) const;
};

// The order matters: FindShape fills the samples that MakeVertices reads, and SplitMap finds the
// corners of their own that the squares need. Afterwards Connect has to make the indices.
void LandLattice::Build(Grid& grid) {
    const Shape shape = FindShape(grid);
    std::vector<LandVertex> vertices = MakeVertices(grid, shape);
    SplitMap(grid, vertices);
    if (!grid.vertices) {
        grid.vertices = MakeVertexBuffer(vertices);
    } else {
        // The old buffer can be filled again because SplitMap always brings the vertices to the
        // same number.
        void* data = nullptr;
        DevLockBuffer(grid.vertices.get(), data);
        std::memcpy(data, vertices.data(), vertices.size() * sizeof(LandVertex));
        DevUnlockBuffer(grid.vertices.get());
    }
    DescribeBlocks(grid, shape, vertices);
    grid.coasts = FindCoasts(shape);
    grid.squares = LandSquares(vertices, grid.cell, grid.ownCorners);
    grid.coarse = LandSquares(grid.ownCorners);
    // Without indices Connect can't take the grid for unchanged, even if its hole is where it was.
    grid.indices.reset();
    grid.built = true;
}

// In cells; negative outside.
static int GetWayToEdge(int x, int y) { return std::min(std::min(x, y), std::min(Cells - x, Cells - y)); }

// Towards its edge the grid takes the heights of the next one, which knows every second point.
LandLattice::Shape LandLattice::FindShape(Grid& grid) const {
    const int left = grid.x - Cells / 2, low = grid.y - Cells / 2;
    const auto sampleAt = [&](int x, int y) -> Sample& {
        Sample& sample = grid.samples[Shape::Index(x, y)];
        // A real direction has the length one, so zeros mark a sample that nobody has looked up
        // yet.
        if (sample.up == TVector<double>())
            Find(sample, (left + x) * grid.cell, (low + y) * grid.cell);
        return sample;
    };
    const auto fineAt = [&](int x, int y) {
        Sample& sample = sampleAt(x, y);
        if (!sample.ground)
            sample.ground = map.SurfaceAt(sample.onMap, grid.cell);
        return *sample.ground;
    };
    const auto coarseAt = [&](int x, int y) {
        Sample& sample = sampleAt(x, y);
        // The next grid has cells twice as large, so this is the very surface that it takes at the
        // same point.
        if (!sample.coarse)
            sample.coarse = map.SurfaceAt(sample.onMap, grid.cell * 2);
        return *sample.coarse;
    };
    const auto blend = [](GroundMap::Surface& ground, const GroundMap::Surface& a,
                          const GroundMap::Surface& b, int inside) {
        // At the edge nothing of the grid's own height is left, and from 12 cells inside on all of
        // it is. With 6 cells, an own height of 20 and neighbours of 10 and 14 it becomes 16.
        const double own = static_cast<double>(inside) / Blend;
        ground.height = std::lerp((a.height + b.height) / 2, ground.height, own);
        ground.coast = std::lerp((a.coast + b.coast) / 2, ground.coast, own);
    };

    Shape shape;
    for (int y = -1; y <= Points; ++y)
        for (int x = -1; x <= Points; ++x) {
            const int inside = GetWayToEdge(x, y);
            GroundMap::Surface& ground = shape.ground[Shape::Index(x, y)];
            ground = inside < 0 ? coarseAt(x, y) : fineAt(x, y);
            // Points that the next grid has too go towards its height there. They must be finished
            // before the points between them are, which take their mean.
            if (inside >= 0 && inside < Blend && x % 2 == 0 && y % 2 == 0)
                blend(ground, coarseAt(x, y), coarseAt(x, y), inside);
        }
    // The next grid has no points here, but a straight line between two of its own. At the very
    // edge these points come to lie on that line, so that no gaps open. Where both numbers are
    // odd, the line is the diagonal of the larger cell.
    for (int y = 0; y <= Cells; ++y)
        for (int x = 0; x <= Cells; ++x)
            if (const int inside = GetWayToEdge(x, y); inside < Blend && (x % 2 || y % 2))
                blend(shape.ground[Shape::Index(x, y)], shape.GroundAt(x - x % 2, y - y % 2),
                      shape.GroundAt(x + x % 2, y + y % 2), inside);
    for (int y = -1; y <= Points; ++y)
        for (int x = -1; x <= Points; ++x) {
            // The size of the cells goes over to the next grid's as well, since the beach's lift
            // depends on it: else the edges would differ there in spite of equal heights.
            const double own = std::clamp(static_cast<double>(GetWayToEdge(x, y)) / Blend, 0.0, 1.0);
            const std::size_t i = Shape::Index(x, y);
            shape.places[i] = PlaceAt(grid.samples[i].up, shape.ground[i], grid.cell * (2 - own));
        }
    return shape;
}

// Between land and sea the beach alone counts, however large cells are: else the coast would have teeth.
// At its edge a grid has the next one's cells, which are twice as large.
bool LandLattice::Shape::IsAtSea(int x, int y) const {
    // At the edge the change to the neighbour is doubled to reach the next grid's point: a coast
    // of 3 here and 1 beside it gives -1 there, and so the sea. It asks the points on all sides,
    // so it can't be used for the outermost ring.
    const double next = GetWayToEdge(x, y) == 0 ? 2 : 1, here = GroundAt(x, y).coast;
    for (const auto& [right, ahead] : {std::pair{1, 0}, {0, 1}, {1, 1}, {-1, 0}, {0, -1}, {-1, -1}})
        if (here + next * (GroundAt(x + right, y + ahead).coast - here) < 0)
            return true;
    return false;
}

// What shaders take for the height: the beach goes on for some way, so that the coast stays where it is in
// cells that are larger than it.
float LandLattice::Shape::GetShadedHeight(int x, int y) const {
    constexpr double inland = 40; // metres
    const GroundMap::Surface& here = GroundAt(x, y);
    // With a coast of 10 and a height of 20 a quarter of the difference is added, which gives
    // 12.5. From 40 on it is the height itself.
    return static_cast<float>(
        IsAtSea(x, y) ? here.coast
                      : std::lerp(here.coast, here.height, std::clamp(here.coast / inland, 0.0, 1.0)));
}

// Makes one vertex for each point that is drawn, row by row, so that a point's index is y * Points
// + x. FindShape must have been there before: the samples' surfaces are read without asking
// whether they exist.
std::vector<LandVertex> LandLattice::MakeVertices(const Grid& grid, const Shape& shape) const {
    const int left = grid.x - Cells / 2, low = grid.y - Cells / 2;
    const GroundMap::Place start = GetReliefStart();
    std::vector<LandVertex> vertices;
    vertices.reserve(MostPoints);
    for (int y = 0; y <= Cells; ++y)
        for (int x = 0; x <= Cells; ++x) {
            const Sample& sample = grid.samples[Shape::Index(x, y)];
            N5mVector normal;
            (shape.PlaceOf(x, y + 1) - shape.PlaceOf(x, y - 1))
                .Cross(normal, shape.PlaceOf(x + 1, y) - shape.PlaceOf(x - 1, y));
            NormalizeFloatVector(normal, normal);
            // The cross product may point into the planet, depending on how the axes lie.
            if (Widen(normal).DotWith(sample.up) < 0)
                normal = -normal;
            const GroundMap::Place& on = sample.onMap;
            // Takes the turn that is nearest to the touching point: if that is at 0.02, a place at
            // 0.98 becomes -0.02.
            const double u = on.u - std::round(on.u - onMap.u); // without a jump where the map begins anew
            vertices.push_back({shape.PlaceOf(x, y), normal, static_cast<float>(u), static_cast<float>(on.v),
                                static_cast<float>((left + x) * grid.cell + pattern.x),
                                static_cast<float>((low + y) * grid.cell + pattern.y),
                                shape.GetShadedHeight(x, y)});
            LandVertex& vertex = vertices.back();
            vertex.colour = sample.colour;
            const GroundMap::Place place = OnRelief({u, on.v, on.around});
            // Measured from a start near by, so that floats have enough digits left for it.
            vertex.reliefU = static_cast<float>(place.u - start.u);
            vertex.reliefV = static_cast<float>(place.v - start.v);
            if (!kind.hasRelief)
                continue;
            // Hills that don't lie as this relief does are lit by their own slopes.
            const double polar = GroundMap::GetPolarPart(on), others = isPolar ? 1 - polar : polar;
            vertex.rough = static_cast<float>(sample.ground->rough * (1 - others));
            vertex.green = sample.green;
            vertex.winter = sample.winter;
            // Whichever is greater takes the slant away: the ground's own share, or that of the
            // other relief.
            vertex.unslanted = static_cast<float>(1 - std::max(sample.ground->own, others));
            // Circles round the planet's axis get smaller towards the poles: at 60 degrees a step
            // to the east is half as long as at the equator.
            const double narrow = isPolar ? 1 : std::hypot(sample.up.x, sample.up.z);
            vertex.leaning = static_cast<float>(GroundMap::GetLean(place) * narrow);
        }
    return vertices;
}

// Finer pictures may have them a cell farther away.
std::vector<bool> LandLattice::FindCoasts(const Shape& shape) {
    std::vector<bool> coasts(Cells * Cells);
    for (int y = -1; y < Points; ++y)
        for (int x = -1; x < Points; ++x) {
            const double coast = shape.GroundAt(x, y).coast, // and how it rises from one point to the next
                rise = std::max(std::abs(shape.GroundAt(x + 1, y).coast - coast),
                                std::abs(shape.GroundAt(x, y + 1).coast - coast));
            // The beach is near if it could be reached within about two points at this slope. With
            // a rise of 10, coasts below 21 count; on level ground those below 1 do.
            if (std::abs(coast) >= 2 * rise + 1)
                continue;
            // Marks two cells on each side of the point, as far as they lie in the grid.
            for (int row = std::max(y - 2, 0); row < std::min(y + 2, Cells); ++row)
                for (int column = std::max(x - 2, 0); column < std::min(x + 2, Cells); ++column)
                    coasts[std::size_t(row * Cells + column)] = true;
        }
    return coasts;
}

// Finds for each block a ball that holds its points, how much winter there is, and whether it has
// land, sea or both. Points on a border belong to the blocks on both sides, so that none of them
// misses a part of its own cells.
void LandLattice::DescribeBlocks(Grid& grid, const Shape& shape, std::span<const LandVertex> vertices) {
    constexpr int side = Cells / BlocksAcross;
    for (int i = 0; i < BlocksAcross * BlocksAcross; ++i) {
        const int column = i % BlocksAcross * side, row = i / BlocksAcross * side;
        Grid::Block& block = grid.blocks[static_cast<std::size_t>(i)];
        block.middle = shape.PlaceOf(column + side / 2, row + side / 2);
        block.radius = 0;
        // These two begin the wrong way round, so that the first vertex sets both as long as
        // winter lies between -1 and 1.
        block.leastWinter = 1;
        block.mostWinter = -1;
        float lowest = 1e9f, highest = -1e9f;
        for (int y = row; y <= row + side; ++y)
            for (int x = column; x <= column + side; ++x) {
                block.radius = std::max(block.radius, (shape.PlaceOf(x, y) - block.middle).Length());
                const LandVertex& vertex = vertices[std::size_t(y * Points + x)];
                block.leastWinter = std::min(block.leastWinter, vertex.winter);
                block.mostWinter = std::max(block.mostWinter, vertex.winter);
                lowest = std::min(lowest, vertex.height);
                // A single rough vertex keeps the block from being taken for mere sea, however low
                // it lies.
                highest = std::max(highest, vertex.rough > 0 ? 1e9f : vertex.height);
            }
        constexpr float wet = 0.13f, dry = 0.47f; // metres, see "psh\\land.psh"
        // Land needs even the lowest point to be dry, and sea even the highest one to be wet.
        // Heights from 0.2 to 3 make a shore.
        block.cover = lowest >= dry ? Cover::Land : highest <= wet ? Cover::Sea : Cover::Shore;
    }
}

// Where the next finer grid begins in this one, in cells of this one.
LandLattice::Corner LandLattice::FindCorner(const Grid& grid, const Grid& finer) {
    // Numbers of the finer grid are halved to become this one's. If both have their middle at the
    // same place, the hole begins at Cells / 4.
    return {(finer.x - Cells / 2) / 2 - (grid.x - Cells / 2),
            (finer.y - Cells / 2) / 2 - (grid.y - Cells / 2)};
}

static std::array<std::uint16_t, 4> CornersOf(int x, int y) {
    const auto& at = LandSquares::CornerAt;
    return {at(x, y), at(x + 1, y), at(x + 1, y + 1), at(x, y + 1)};
}

// Behind a pole the map begins anew. Cells there have corners of their own: else all of it would be squeezed
// into them.
void LandLattice::SplitMap(Grid& grid, std::vector<LandVertex>& vertices) const {
    grid.ownCorners.clear();
    // It ends when there is no room for four more; cells after that keep the corners they share.
    for (int cell = 0; cell < Cells * Cells && vertices.size() + 4 <= MostPoints; ++cell) {
        const auto corners = CornersOf(cell % Cells, cell / Cells);
        const float u = vertices[corners[0]].u;
        if (std::ranges::none_of(corners,
                                 [&](int i) { return std::abs(vertices[std::size_t(i)].u - u) > 0.5f; }))
            continue;
        grid.ownCorners[cell] = static_cast<std::uint16_t>(vertices.size());
        for (const std::uint16_t corner : corners) {
            LandVertex own = vertices[corner];
            // Brings each corner to within half a turn of the first one: beside 0.45, a corner at
            // -0.48 becomes 0.52. The relief goes round with the map unless it is a polar one, so
            // it gets the same turns.
            const float turns = std::round(own.u - u);
            own.u -= turns;
            if (!isPolar)
                own.reliefU -= turns;
            vertices.push_back(own);
        }
    }
    // What is filled up here belongs to no cell; it keeps the buffer's size the same for each
    // build.
    vertices.resize(MostPoints);
}

// Goes from the coarsest grid to finer ones and stops at the first that isn't built or doesn't
// fit. What it would have covered is then drawn by the grid around it, which gets no hole.
void LandLattice::Connect() {
    // Behind a fast camera the finest grids may be left so far that they don't fit into the next ones.
    drawn = end;
    while (drawn > first && grids[drawn - 1]->built) {
        if (drawn < end) {
            const auto [left, low] = FindCorner(*grids[drawn], *grids[drawn - 1]);
            // The hole must stay clear of the rim where the outer grid blends into its own
            // successor: there its heights are no longer those that the finer one's edge has
            // taken.
            if (std::min(left, low) < Blend || std::max(left, low) + Cells / 2 > Cells - Blend)
                break;
        }
        --drawn;
    }
    for (std::size_t i = drawn; i < end; ++i)
        Connect(*grids[i], i > drawn ? grids[i - 1].get() : nullptr);
}

// Puts three lists of triangles into one index buffer, each sorted by blocks, and notes in every
// block where its parts begin and how many triangles they have. Thus a block can be drawn on its
// own.
void LandLattice::Connect(Grid& grid, const Grid* finer) {
    constexpr int side = Cells / BlocksAcross;
    // A corner at Cells lies beyond the last cell, so nothing is left out.
    const Corner hole = finer ? FindCorner(grid, *finer) : Corner{Cells, Cells};
    if (grid.indices && grid.hole == hole)
        return;
    grid.hole = hole;
    std::vector<std::uint16_t> indices;
    const auto addPart = [&](Grid::Part Grid::Block::*part, const LandSquares& squares,
                             const std::vector<bool>* cells = nullptr) {
        for (int i = 0; i < BlocksAcross * BlocksAcross; ++i) {
            const auto begin = static_cast<UINT>(indices.size());
            squares.AddTriangles(i % BlocksAcross * side, i / BlocksAcross * side, side, indices, cells);
            Grid::Block& block = grid.blocks[static_cast<std::size_t>(i)];
            block.*part = {begin, (static_cast<UINT>(indices.size()) - begin) / 3};
        }
    };
    grid.squares.LeaveOut(hole.left, hole.low);
    addPart(&Grid::Block::all, grid.squares);
    addPart(&Grid::Block::coasts, grid.squares, &grid.coasts);
    if (finer) {
        // The same hole as for the small cells, so that neither list covers the finer grid's
        // place.
        grid.coarse.LeaveOut(hole.left, hole.low);
        addPart(&Grid::Block::coarse, grid.coarse);
    } else { // cameras on the ground would be below them
        for (Grid::Block& block : grid.blocks)
            block.coarse = block.all;
    }
    grid.indices = MakeIndexBuffer(indices);
}
