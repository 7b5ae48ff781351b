/*
 * Covers a grid with as few squares as its shape allows and turns them into triangles without
 * gaps. A constructor settles through Join how large a square may be at each place, which holds
 * wherever the hole lies. LeaveOut then cuts out the finer grid's hole and fills sizes and
 * corners, and AddTriangles reads both, so it has to come after LeaveOut. Gaps are avoided because
 * a square takes in every kept corner on its rim, also those of smaller neighbours.
 */
#include "planets/land_squares.h"

#include "planets/land_shader.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// What is seen of a corner.
struct CornerLook {
    static constexpr float Wet = 0.13f, Dry = 0.47f; // metres, see "psh\\land.psh"

    explicit CornerLook(const LandVertex& vertex)
        : position(vertex.position)
        , height(vertex.height) {
        constexpr float halfRound = 1.9e7f; // metres
        lengths = {vertex.reliefU * halfRound, vertex.reliefV * halfRound, std::max(height, Wet)};
        const N5mVector slope = vertex.normal * (1 - vertex.unslanted);
        constexpr float step = 0.03f;
        // Divided by step, so that a difference of 0.03 becomes 1, the bound in IsBetween. A
        // colour channel may be off by 7 of 255, which gives 0.92, but not by 8, which gives 1.05.
        rest = {slope.x / step,      slope.y / step,       slope.z / step,          vertex.rough / step,
                vertex.green / step, vertex.winter / step, vertex.unslanted / step, vertex.leaning / step};
        for (std::size_t i = 0; i < 3; ++i)
            rest[8 + i] = static_cast<float>(vertex.colour >> 8 * i & 255) / (255 * step);
    }

    // Whether it looks as the middle of two others would, where lengths of so many metres aren't seen.
    bool IsBetween(const CornerLook& a, const CornerLook& b, float unseen) const {
        // The negated comparison makes a NaN count as not near, so such squares aren't joined.
        const auto isNear = [](const auto& x, const auto& y, const auto& here, float most) {
            for (std::size_t i = 0; i < here.size(); ++i)
                if (!(std::abs((x[i] + y[i]) / 2 - here[i]) <= most))
                    return false;
            return true;
        };
        return ((a.position + b.position) * 0.5f - position).Length() <= unseen &&
               isNear(a.lengths, b.lengths, lengths, unseen) && isNear(a.rest, b.rest, rest, 1);
    }

    N5mVector position;
    float height;

private:
    std::array<float, 3> lengths;
    std::array<float, 11> rest; // in steps that are hardly seen
};

} // namespace

LandSquares::LandSquares(OwnCorners own)
    : ownCorners(std::move(own)) {
    Join([](int, int, int) { return true; });
}

LandSquares::LandSquares(std::span<const LandVertex> vertices, double cell, OwnCorners own)
    : ownCorners(std::move(own)) {
    constexpr int aside = 4;         // cells that the camera may be beside the middle
    constexpr int nearest = 4;       // times its own size a square is away at least
    constexpr double unseen = 0.001; // as an angle
    const std::vector<CornerLook> looks(vertices.begin(), vertices.begin() + Points * Points);
    Join([&](int x, int y, int size) {
        const auto at = [&](int right, int ahead) -> const CornerLook& {
            return looks[std::size_t((y + ahead * size / 2) * Points + x + right * size / 2)];
        };
        // Cells between the square and the middle along one axis, negative if the square reaches
        // across it. For size 2 and a gap of 12, distance is 8, just enough; with cells of 10
        // metres, lengths up to 0.08 metres then go unseen.
        const auto away = [size](int place) { return std::max(place - Cells / 2, Cells / 2 - size - place); };
        const int distance = std::max(away(x), away(y)) - aside;
        if (distance < nearest * size)
            return false;
        // Coasts stay where they are.
        float lowest = at(1, 1).height, highest = lowest;
        for (int i = 0; i < 9; ++i) {
            lowest = std::min(lowest, at(i % 3, i / 3).height);
            highest = std::max(highest, at(i % 3, i / 3).height);
        }
        // Squares pass only if all nine heights are at least Dry or all are at most Wet.
        if (lowest < CornerLook::Dry && highest > CornerLook::Wet)
            return false;
        const auto length = static_cast<float>(distance * cell * unseen);
        // The middles of the four sides, then the centre, which is compared along the one diagonal
        // that AddSquare draws in a plain square.
        return at(1, 0).IsBetween(at(0, 0), at(2, 0), length) &&
               at(0, 1).IsBetween(at(0, 0), at(0, 2), length) &&
               at(2, 1).IsBetween(at(2, 0), at(2, 2), length) &&
               at(1, 2).IsBetween(at(0, 2), at(2, 2), length) &&
               at(1, 1).IsBetween(at(0, 0), at(2, 2), length);
    });
}

// Four squares at a time, where the larger one may be.
template <class MayBe>
void LandSquares::Join(MayBe mayBe) {
    most.fill(1);
    // Zero never equals half, so a cell with corners of its own stays single, and so does each
    // larger square round it stay divided.
    for (const auto& [place, first] : ownCorners)
        MostAt(place % Cells, place / Cells) = 0;
    for (int size = 2; size <= Largest; size *= 2)
        for (int y = 0; y < Cells; y += size)
            for (int x = 0; x < Cells; x += size) {
                const int half = size / 2;
                const bool areWhole = std::ranges::all_of(std::array{0, 1, 2, 3}, [&](int i) {
                    return MostAt(x + i % 2 * half, y + i / 2 * half) == half;
                });
                // Marking every second cell is enough: larger squares begin at even places, and
                // only those are asked for from here on.
                if (areWhole && mayBe(x, y, size))
                    for (int i = 0; i < half * half; ++i)
                        MostAt(x + i % half * 2, y + i / half * 2) = static_cast<std::uint8_t>(size);
            }
}

// The next grid has only every second corner along the outer sides, so odd ones slide back to the
// even one before: (5, 0) becomes (4, 0).
std::uint16_t LandSquares::CornerAt(int x, int y) {
    if (y == 0 || y == Cells)
        x -= x % 2;
    if (x == 0 || x == Cells)
        y -= y % 2;
    return static_cast<std::uint16_t>(y * Points + x);
}

void LandSquares::LeaveOut(int left, int low) {
    sizes.fill(0);
    corners.reset();
    // Both grids have the same corners where they meet.
    const auto keep = [&](int x, int y) {
        if (std::max(x, y) <= Cells)
            corners.set(CornerAt(x, y));
    };
    constexpr int half = Cells / 2;
    // Steps of 2 keep what the coarser grid has along the outer sides. The hole is half as wide as
    // the grid, and the finer grid's rim has a corner at each cell here, hence steps of 1.
    for (int i = 0; i <= half; ++i)
        for (const auto& [x, y, step] : {std::array{0, 0, 2}, {left, low, 1}}) {
            const int along = i * step, side = half * step;
            keep(x + along, y);
            keep(x + along, y + side);
            keep(x, y + along);
            keep(x + side, y + along);
        }
    for (int y = 0; y < Cells; y += Largest)
        for (int x = 0; x < Cells; x += Largest)
            Divide(x, y, Largest, left, low);
}

void LandSquares::Divide(int x, int y, int size, int left, int low) {
    constexpr int half = Cells / 2;
    // Squares wholly in the hole keep size 0 and aren't drawn; those that only reach into it are
    // divided further.
    if (std::min(x - left, y - low) >= 0 && std::max(x - left, y - low) + size <= half)
        return;
    const bool reachesIn = std::min(x - left, y - low) + size > 0 && std::max(x - left, y - low) < half;
    // The first cell speaks for the whole square, since squares lie at multiples of their size.
    // One that was divided because of the hole may be smaller than its place allows.
    if (size > 1 && (reachesIn || size > MostAt(x, y))) {
        for (const int i : {0, 1, 2, 3})
            Divide(x + i % 2 * size / 2, y + i / 2 * size / 2, size / 2, left, low);
        return;
    }
    sizes[std::size_t(y * Cells + x)] = static_cast<std::uint8_t>(size);
    // Larger neighbours find these corners on their sides later, so all dividing must be done
    // before the first AddSquare.
    for (const int i : {0, 1, 2, 3})
        corners.set(CornerAt(x + i % 2 * size, y + i / 2 * size));
}

// Row by row: drivers work out a corner once for triangles that are near each other in the list.
void LandSquares::AddTriangles(int left, int low, int width, std::vector<std::uint16_t>& indices,
                               const std::vector<bool>* cells) const {
    const auto hasOne = [&](int x, int y, int size) {
        for (int i = 0; i < size * size; ++i)
            if ((*cells)[std::size_t((y + i / size) * Cells + x + i % size)])
                return true;
        return false;
    };
    // A square belongs to the part that holds its first cell, even if it reaches beyond it, so
    // parts side by side don't draw it twice.
    for (int y = low; y < low + width; ++y)
        for (int x = left; x < left + width; ++x)
            if (const int size = sizes[std::size_t(y * Cells + x)]; size && (!cells || hasOne(x, y, size)))
                AddSquare(x, y, size, indices);
}

void LandSquares::AddSquare(int x, int y, int size, std::vector<std::uint16_t>& indices) const {
    std::array<std::uint16_t, 4 * Largest> round;
    std::size_t count = 0;
    const auto add = [&](int right, int ahead) {
        const std::uint16_t corner = CornerAt(x + right, y + ahead);
        // Corners that slid together count once. At the lower side, cell 4 becomes a triangle and
        // cell 5 takes in the side from 4 to 6; the cell at the grid's corner is left with two
        // corners and adds nothing.
        if (corners[corner] && (count == 0 || (round[count - 1] != corner && round[0] != corner)))
            round[count++] = corner;
    };
    // Such a cell has size 1, and its four vertices stand in a row, in order round it.
    if (const auto own = ownCorners.find(y * Cells + x); own != ownCorners.end()) {
        for (; count < 4; ++count)
            round[count] = static_cast<std::uint16_t>(own->second + count);
    } else {
        for (int i = 0; i < size; ++i)
            add(i, 0);
        for (int i = 0; i < size; ++i)
            add(size, i);
        for (int i = size; i > 0; --i)
            add(i, size);
        for (int i = size; i > 0; --i)
            add(0, i);
    }
    // Up to four corners make a fan from the first one, so four give two triangles. With more, a
    // fan round the centre meets each corner on the rim: one small neighbour's corner on a side
    // makes five triangles.
    const bool isPlain = count <= 4;
    const std::uint16_t middle = isPlain ? round[0] : CornerAt(x + size / 2, y + size / 2);
    for (std::size_t i = isPlain ? 1 : 0; i < (isPlain ? count - 1 : count); ++i)
        indices.insert(indices.end(), {middle, round[i], round[(i + 1) % count]});
}
