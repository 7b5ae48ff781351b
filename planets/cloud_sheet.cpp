/*
 * Keeps a lattice of points over a planet's cloud layer and lays it anew as the camera moves.
 * Follow decides whether the old lattice will still do; if not, Anchor may choose new axes and Lay
 * computes the points, smooths their relief and copies all into the buffers that Draw uses. Near
 * by, the middle jumps in whole steps along those axes, while from space the lattice is anchored
 * right below the camera. Lay also keeps the heights of the relief, from which GetSurface answers
 * how high the clouds are at a place, so its answers belong to the last Follow.
 */
#include "planets/cloud_sheet.h"

#include "engine/render/device.h"
#include "planets/land_shader.h"
#include "planets/smooth_weights.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <utility>

namespace {

constexpr double Cell = 400; // metres, where there is a relief
// The relief reaches 28 * 400 = 11200 m from the middle. That is beyond ReliefEnd even when the
// camera is half a step off the middle. NearHalf must be greater than ReliefCells, because
// smoothing reads one point past the relief.
constexpr int ReliefCells = 28, NearHalf = 50, FarHalf = 24, SpaceHalf = 16; // from the middle to an edge
constexpr double ReliefFrom = 22000;                                         // metres of height
constexpr double FarthestAnchor = 60000;                                     // metres
// The near lattice has 101 * 101 = 10201 points; the rest is for the doubled corners that Lay adds
// at the seam. Indices have 16 bits, so this must stay below 65536.
constexpr std::size_t MostPoints = 14000;

} // namespace

CloudSheet::CloudSheet(const CloudySphere& sphere, const GroundMap& map, double radius)
    : sphere(sphere)
    , map(map)
    , radius(radius) {
    // Without a sphere there are no buffers. Lay doesn't check for them, so Follow needs a sphere
    // that tests true.
    if (!sphere)
        return;
    vertices = MakeVertexBuffer(std::vector<LandVertex>(MostPoints));
    indices = MakeIndexBuffer(std::vector<std::uint16_t>(std::size_t{6} * 4 * NearHalf * NearHalf));
}

double CloudSheet::GetReliefPart(double height) {
    // Rises between 7000 and 7700 m and falls between 22000 and 30000 m, so the relief is flat
    // whenever Follow changes between lattices with and without it.
    return PartOfWay(height, LayerHeight, LayerHeight + Thickness) *
           (1 - PartOfWay(height, ReliefFrom, NoRelief));
}

void CloudSheet::Anchor(const TVector<double>& towards) {
    up = towards;
    (std::abs(up.y) < 0.99 ? TVector<double>{0, 1, 0} : TVector<double>{1, 0, 0}).Cross(right, up);
    // The helper axis is swapped near the Y axis, where the cross product would be almost zero and
    // its direction unsteady. The third axis needs no normalizing, as the first two are
    // perpendicular and of unit length.
    right.Normalize();
    up.Cross(ahead, right);
    anchorU = sphere.Find(up).u;
    // Middles are measured along these axes, so after a change the old lattice can't be kept.
    isLaid = isFromSpace = false;
}

void CloudSheet::Follow(const TVector<double>& camera) {
    const double height = camera.Length() - radius;
    TVector<double> towards;
    TVector<double>::GetNormalized(towards, camera);
    const double lowest = radius + LayerHeight;
    const auto horizon = [&](double from) {
        // The angle from the camera to its horizon and on to where the layer sinks behind it. With
        // a radius of 6371 km and 30 km of height that is about 0.047 + 0.097, or 916 km. The
        // limit of 1 m keeps the cosine at or below 1 for a camera under the sea's level.
        return std::acos(radius / lowest) + std::acos(radius / (radius + std::max(from, 1.0)));
    };
    if (height >= NoRelief) {
        constexpr double unseen = 0.0005; // of the way down: nobody sees that the lattice hasn't moved along
        // At a height of 100 km the camera may move 50 m before all is laid anew.
        if (isFromSpace && (camera - seenFrom).Length() < unseen * height)
            return;
        Anchor(towards);
        // Fine below the camera, until all of it is far away: on the way up nobody sees them move.
        const double growth = std::lerp(1.7, 1.1, PartOfWay(height, NoRelief, 1000000));
        Lay({SpaceHalf, 0, horizon(height), growth}, 0, 0);
        // Set after Anchor, which clears it. As isLaid stays false, coming down below NoRelief
        // lays a near lattice.
        isFromSpace = true;
        seenFrom = camera;
        return;
    }
    if (vertexCount == 0 || up.DotWith(towards) < std::cos(FarthestAnchor / radius))
        Anchor(towards);
    // Points stay where they are while the camera flies on: else the relief would creep along with it. From
    // below there is none.
    const bool hasRelief = height > LayerHeight - Thickness;
    // The relief is laid from 6300 m on, before any of it shows at 7000 m. With it a camera 1130 m
    // along an axis has its middle at 1200 m; without it steps are 8000 m and the middle stays at
    // 0.
    const double step = hasRelief ? Cell : 20 * Cell;
    const double x = std::round(towards.DotWith(right) * radius / step) * step,
                 y = std::round(towards.DotWith(ahead) * radius / step) * step;
    if (isLaid && hasRelief == isSwollen && x == middleX && y == middleY)
        return;
    // The horizon is that of NoRelief whatever the real height is, so climbing alone doesn't
    // require a new lattice.
    Lay(hasRelief ? Spread{NearHalf, ReliefCells * Cell, horizon(NoRelief)}
                  : Spread{FarHalf, 0, horizon(NoRelief)},
        x, y);
    isLaid = true;
    isFromSpace = false;
    isSwollen = hasRelief;
}

// Metres from the middle.
double CloudSheet::Offset(const Spread& spread, int point, double radius) {
    // With a relief, cells are even up to 11200 m and then grow by a constant factor. If the edge
    // is 916 km away, point 39 of 50 is halfway through the growth, at the root of 11200 * 916000,
    // about 101 km. Both formulas meet at point 28.
    const double farthest = spread.farthest * radius;
    const int away = std::abs(point);
    double offset = 0;
    if (spread.relief == 0)
        offset = farthest * std::pow(static_cast<double>(away) / spread.half, spread.growth);
    else if (away <= ReliefCells)
        offset = away * Cell;
    else
        offset = spread.relief * std::pow(farthest / spread.relief, static_cast<double>(away - ReliefCells) /
                                                                        (spread.half - ReliefCells));
    return std::copysign(offset, point);
}

double CloudSheet::GetTop(const CloudySphere::Place& place) const {
    // Even without swelling, full density reaches 0.3 * 700 = 210 m.
    return Thickness * sphere.GetDensity(place) * (0.3 + 0.7 * sphere.GetSwelling(place));
}

// Far away it makes no difference.
double CloudSheet::GetFreePart(const TVector<double>& way, double away) const {
    constexpr double farthest = 60000, touches = 100, clear = 900, fineness = 400; // metres
    if (away > farthest || map.GetHighest() < LayerHeight - clear)
        return 1;
    // Ground up to 6100 m leaves the clouds whole, and from 6900 m on nothing remains of them.
    // When even the highest ground is below 6100 m, the test above spares looking up each height.
    return PartOfWay(LayerHeight - map.HeightAt(GroundMap::PlaceOf(way), fineness), touches, clear);
}

LandVertex CloudSheet::PointAt(double x, double y, double fromX, double fromY, const Spread& spread) const {
    // Beyond the horizon all points lie on it.
    const double farthest = spread.farthest * radius, away = std::hypot(x, y),
                 nearer = away > farthest ? farthest / away : 1;
    // Seen from the anchor these are lengths of arc, which become an angle and a direction. At the
    // anchor itself there is no direction, hence the test for a length of 0.
    const double east = fromX + x * nearer, north = fromY + y * nearer;
    const double length = std::hypot(east, north), angle = length / radius;
    const TVector<double> way =
        length > 0 ? up * std::cos(angle) + (right * east + ahead * north) * (std::sin(angle) / length) : up;
    const CloudySphere::Place place = sphere.Find(way);
    const double relief = away < spread.relief ? GetTop(place) : 0;
    const double edge = 1 - PartOfWay(away, 0.95 * farthest, farthest);
    const auto narrow = [](double value) { return static_cast<float>(value); };
    // The subtraction is done in doubles before narrowing: floats counted from the planet's centre
    // would be too coarse. The u is moved by whole periods next to the anchor's, so neighbours
    // seldom straddle the picture's seam.
    return {(way * (radius + LayerHeight) - up * radius).ToFloat(),
            way.ToFloat(),
            narrow(place.u - std::round((place.u - anchorU) / sphere.GetPeriod()) * sphere.GetPeriod()),
            narrow(place.v),
            narrow(place.part * edge * GetFreePart(way, away)),
            narrow(relief),
            narrow(LayerHeight)};
}

void CloudSheet::Lay(const Spread& spread, double x, double y) {
    middleX = x;
    middleY = y;
    const int half = spread.half, side = 2 * half + 1;
    std::vector<double> offsets;
    for (int i = -half; i <= half; ++i)
        offsets.push_back(Offset(spread, i, radius));
    std::vector<LandVertex> points;
    points.reserve(MostPoints);
    for (const double north : offsets)
        for (const double east : offsets)
            points.push_back(PointAt(east, north, x, y, spread));

    relief.clear();
    if (spread.relief > 0) {
        // Normals come from the smoothed heights, so the order matters. The copy is made after
        // both and holds 57 * 57 heights, the same as those drawn.
        SmoothRelief(points, side);
        LeanOn(points, side);
        for (int row = half - ReliefCells; row <= half + ReliefCells; ++row)
            for (int column = half - ReliefCells; column <= half + ReliefCells; ++column)
                relief.push_back(points[static_cast<std::size_t>(row * side + column)].y);
    }

    // Those behind first: one cloud is seen through another.
    std::vector<std::uint16_t> corners;
    corners.reserve(std::size_t{6} * 4 * static_cast<std::size_t>(half * half));
    const double period = sphere.GetPeriod();
    const auto addCell = [&](int column, int row) {
        const int first = row * side + column;
        std::array<std::size_t, 4> at;
        for (std::size_t i = 0; const int corner : {first, first + 1, first + side + 1, first + side})
            at[i++] = static_cast<std::size_t>(corner);
        const float u = points[at[0]].u;
        // Beyond a pole the picture begins anew: such a cell has corners of its own.
        if (std::ranges::any_of(at, [&](std::size_t i) { return std::abs(points[i].u - u) > period / 2; })) {
            // With the vertex buffer full the cell is left out rather than written past its end.
            if (points.size() + 4 > MostPoints)
                return;
            for (std::size_t& i : at) {
                points.push_back(points[i]);
                // With a period of 1, a corner at 0.05 beside a first one at 0.95 becomes 1.05, so
                // the picture runs on across the cell instead of backwards.
                points.back().u -= static_cast<float>(std::round((points[i].u - u) / period) * period);
                i = points.size() - 1;
            }
        }
        for (const std::size_t corner : {0, 1, 2, 0, 2, 3})
            corners.push_back(static_cast<std::uint16_t>(at[corner]));
    };
    // Squares of cells from the edge inwards: the innermost has 4, the next 12, in all 4 * half *
    // half. The second loop skips the corners that the first has added.
    for (int ring = half; ring > 0; --ring) {
        const int low = half - ring, high = half + ring - 1;
        for (int i = low; i <= high; ++i) {
            addCell(i, low);
            addCell(i, high);
        }
        for (int i = low + 1; i < high; ++i) {
            addCell(low, i);
            addCell(high, i);
        }
    }
    vertexCount = static_cast<UINT>(points.size());
    triangleCount = static_cast<UINT>(corners.size() / 3);
    void* data = nullptr;
    DevLockBuffer(vertices.get(), data);
    // Both copies fit as long as half is at most NearHalf, for which the buffers were made. What
    // an earlier, larger lattice left behind them is not drawn, as the counts limit it.
    std::memcpy(data, points.data(), points.size() * sizeof(LandVertex));
    DevUnlockBuffer(vertices.get());
    DevLockBuffer(indices.get(), data);
    std::memcpy(data, corners.data(), corners.size() * sizeof corners[0]);
    DevUnlockBuffer(indices.get());
}

// Between its points there are puffs that it can't show: they would only make it ragged.
void CloudSheet::SmoothRelief(std::vector<LandVertex>& points, int side) {
    const int first = side / 2 - ReliefCells, last = side / 2 + ReliefCells;
    // Twice along the rows and twice along the columns. One pass turns 0, 400, 0 into 100, 200,
    // 100.
    for (const int step : {1, side, 1, side})
        for (int line = first; line <= last; ++line) {
            const int across = step == 1 ? side : 1;
            float before = points[static_cast<std::size_t>(line * across + (first - 1) * step)].y;
            for (int i = first; i <= last; ++i) {
                float& height = points[static_cast<std::size_t>(line * across + i * step)].y;
                const float next = points[static_cast<std::size_t>(line * across + (i + 1) * step)].y;
                // The old height is kept for the next point, which would otherwise be mixed with a
                // neighbour already smoothed.
                before = std::exchange(height, (before + 2 * height + next) / 4);
            }
        }
}

// The normals of the relief.
void CloudSheet::LeanOn(std::vector<LandVertex>& points, int side) const {
    const int first = side / 2 - ReliefCells, last = side / 2 + ReliefCells;
    const auto heightAt = [&](int x, int y) { return points[static_cast<std::size_t>(y * side + x)].y; };
    for (int y = first; y <= last; ++y)
        for (int x = first; x <= last; ++x) {
            N5mVector& normal = points[static_cast<std::size_t>(y * side + x)].normal;
            const float east = heightAt(x + 1, y) - heightAt(x - 1, y),
                        north = heightAt(x, y + 1) - heightAt(x, y - 1);
            // Expects the normal to be still the plain direction upwards, as PointAt gives it.
            // Heights that rise by 400 m over the two cells lean it by about 27 degrees.
            NormalizeFloatVector(normal, normal * static_cast<float>(2 * Cell) - right.ToFloat() * east -
                                             ahead.ToFloat() * north);
        }
}

// As the vertex shader has it: cells of two triangles.
CloudSheet::Surface CloudSheet::GetSurface(const TVector<double>& way, const TVector<double>& camera) const {
    constexpr int side = 2 * ReliefCells + 1;
    const double eye = camera.Length() - radius;
    const double x = (way.DotWith(right) * radius - middleX) / Cell + ReliefCells,
                 y = (way.DotWith(ahead) * radius - middleY) / Cell + ReliefCells;
    // Rounding down, not towards 0: -0.5 must become -1 to count as outside. The last line of
    // points is excluded too, as a cell needs the one after it.
    const int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
    if (relief.empty() || std::min(column, row) < 0 || std::max(column, row) >= side - 1)
        return {LayerHeight, 1};
    const auto at = [&](int i, int j) -> Surface {
        const double east = (column + i - ReliefCells) * Cell + middleX - camera.DotWith(right),
                     north = (row + j - ReliefCells) * Cell + middleY - camera.DotWith(ahead),
                     square = east * east + north * north;
        const double height =
            LayerHeight + relief[static_cast<std::size_t>((row + j) * side + column + i)] *
                              (1 - PartOfWay(square, ReliefFull * ReliefFull, ReliefEnd * ReliefEnd)) *
                              GetReliefPart(eye);
        // A point 45 m beside and 60 m below the camera is 75 m away and half visible; from 150 m
        // on it is whole.
        return {height, std::min(std::hypot(std::sqrt(square), eye - height) / FadesBefore, 1.0)};
    };
    const double east = x - column, north = y - row;
    // The cell is split from its first to its last corner, as Lay orders the indices. At 0.75 east
    // and 0.25 north the eastern corner weighs 0.5 and the other two 0.25 each. Another split
    // would give heights that differ from the drawn surface.
    const Surface first = at(0, 0), last = at(1, 1), between = east > north ? at(1, 0) : at(0, 1);
    const double far = std::min(east, north), near = 1 - std::max(east, north);
    const auto mix = [&](double Surface::*value) {
        return first.*value * near + last.*value * far + between.*value * (1 - near - far);
    };
    return {mix(&Surface::height), mix(&Surface::visible)};
}

void CloudSheet::Draw() const {
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(LandVertex));
    DevSetIndexBuffer(indices.get());
    DevDrawIndexed(D3DPT_TRIANGLELIST, 0, vertexCount, 0, triangleCount);
    // Unbound again, so that later drawing doesn't go on with these indices.
    DevSetIndexBuffer(nullptr);
}
