/*
 * Builds the shapes around the pilot: window frame, pad with rim, walls and floor, and two hanging
 * ornaments. Most of it comes from Loft, which draws an outline through a row of stations,
 * matrices whose x and y axes carry the outline; Hood hands the same stations on to the rim and to
 * Tub. Loft turns its triangles towards the origin, where the pilot's eyes are, so stations must
 * be given in cockpit space. The results are shapes paired with surfaces, which Join merges by
 * texture.
 */
#include "content/make/cabin_parts.h"

#include "content/make/models.h"
#include "engine/core/cross.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace surfaces;

namespace {

constexpr float tile = 0.35f;

// Seen by the pilot, whatever the order of its corners.
void AddSeen(Shape& shape, Triangle triangle) {
    // The sum of the corners is three times the triangle's middle, so it points from the eyes to
    // the triangle, and the sign tells which way it faces. Corners are swapped whole, so texture
    // places go with them.
    const N5mVector &a = triangle[0].position, &b = triangle[1].position, &c = triangle[2].position;
    if (Cross(c - a, b - a).DotWith(a + b + c) > 0)
        std::swap(triangle[1], triangle[2]);
    shape.triangles.push_back(triangle);
}

} // namespace

Shape Loft(const std::vector<N5mMatrix>& stations, const Outline& outline, float tile) {
    Shape surface;
    const auto at = [&](std::size_t station, std::size_t point, float u, float v) {
        const N5mMatrix& stand = stations[station];
        const auto& [x, y] = outline[point];
        return Corner{stand.t + stand.x * x + stand.y * y, u, v};
    };
    float u = 0;
    for (std::size_t i = 0; i + 1 < stations.size(); ++i) {
        // Texture places grow with real length: stations 0.7 apart at a tile of 0.35 are 2 repeats
        // apart. v starts again at each station, so the outline's points keep their rows along the
        // path. Fewer than two stations or points give an empty shape.
        const float nextU = u + (stations[i + 1].t - stations[i].t).Length() / tile;
        float v = 0;
        for (std::size_t j = 0; j + 1 < outline.size(); ++j) {
            const float nextV = v + std::hypot(outline[j + 1].first - outline[j].first,
                                               outline[j + 1].second - outline[j].second) /
                                        tile;
            const Corner a = at(i, j, u, v), b = at(i + 1, j, nextU, v), c = at(i + 1, j + 1, nextU, nextV),
                         d = at(i, j + 1, u, nextV);
            AddSeen(surface, {a, b, c});
            AddSeen(surface, {a, c, d});
            v = nextV;
        }
        u = nextU;
    }
    return surface;
}

// A strip between two sides.
static Shape Strip(const std::vector<N5mMatrix>& stations, const Outline& sides, const FrameRows& rows) {
    Shape strip = Loft(stations, sides, tile);
    // Loft's v runs from 0 to this width, so their quotient goes from 0 to 1 across the strip and
    // picks a row between rows.top and rows.top + rows.count. It is taken from 1 because the
    // pictures are written upside down.
    const float width = std::hypot(sides[1].first - sides[0].first, sides[1].second - sides[0].second) / tile;
    for (Triangle& triangle : strip.triangles)
        for (Corner& corner : triangle)
            corner.v = 1 - (rows.top + corner.v / width * rows.count) / FrameRows::PictureSize;
    return strip;
}

std::vector<ModelPart::Covered> MakeBeam(const Line& path, float width, const FrameRows& rows, bool isRing) {
    std::vector<N5mMatrix> stations;
    const std::size_t count = path.size();
    for (std::size_t i = 0; i < count + (isRing ? 1 : 0); ++i) {
        // A ring gets one more station, which repeats the first point with the same neighbours and
        // closes it. An open path uses its end points as their own neighbours; the max keeps the
        // unsigned index from wrapping below zero.
        const std::size_t before = isRing ? (i + count - 1) % count : std::max<std::size_t>(i, 1) - 1,
                          after = isRing ? (i + 1) % count : std::min(i + 1, count - 1);
        const N5mVector& here = path[i % count];
        N5mMatrix station;
        // At right angles to both path and line of sight, so the strip is turned flat towards the
        // pilot. Neighbours in one line with the eyes would leave no direction.
        station.x = Normalized(Cross(path[after] - path[before], here));
        station.y = Normalized(here); // away from him
        station.t = here;
        stations.push_back(station);
    }
    return {{cabinFrames, Strip(stations, {{-width / 2, 0}, {width / 2, 0}}, rows)}};
}

void Join(std::vector<ModelPart::Covered>& shell, const std::vector<ModelPart::Covered>& more) {
    for (const ModelPart::Covered& next : more) {
        // Textures alone decide. Any other settings of the surface are those of the first one in
        // the shell.
        const auto same = std::ranges::find_if(shell, [&](const ModelPart::Covered& covered) {
            return covered.surface.textures == next.surface.textures;
        });
        if (same == shell.end())
            shell.push_back(next);
        else
            same->shape.Add(next.shape);
    }
}

// Up beside the window, and over it.
std::vector<ModelPart::Covered> Canopy() {
    Line bow;
    constexpr float away = 1.05f, halfWidth = 0.584f, halfHeight = 0.4285f, pi = std::numbers::pi_v<float>;
    constexpr int steps = 36;
    // A signed root makes the arch squarer than an ellipse: at 45 degrees it gives 0.84 instead of
    // 0.71. The first sine, of pi in floats, can come out just below zero, and without abs its
    // root would be no number.
    const auto bulge = [](float value) { return std::copysign(std::sqrt(std::abs(value)), value); };
    bow.push_back(N5mVector{-1.03f * halfWidth, -0.32f, 1} * away);
    for (int i = 0; i <= steps; ++i) {
        const float angle = pi * (1 - static_cast<float>(i) / steps);
        bow.push_back(N5mVector{halfWidth * bulge(std::cos(angle)), halfHeight * bulge(std::sin(angle)), 1} *
                      away);
    }
    bow.push_back(N5mVector{1.03f * halfWidth, -0.32f, 1} * away);
    return MakeBeam(bow, 0.0475f, windowRows);
}

// Walls below the pad beside him, and a floor: he sees them when he turns his head. Nothing of them lies
// before his eyes when he looks ahead, where it would take time in every picture.
static Shape Tub(const std::vector<N5mMatrix>& pad) {
    constexpr float large = 1.6f, deep = 0.65f, halfWidth = 1.2f, ahead = 2, behindBoard = 0.55f;
    Shape tub;
    for (const bool isRight : {false, true}) {
        const auto at = [&](std::size_t i) { return pad[isRight ? pad.size() - 1 - i : i]; };
        N5mMatrix end = at(2);
        // The wall goes on for 0.55 of the way to the next station, so it ends behind the board.
        // `at` counts from either end of the pad, so both sides share this code.
        end.t += (at(3).t - end.t) * behindBoard;
        tub.Add(Loft({at(0), at(1), at(2), end}, {{0.02f, -0.02f}, {0.02f, -deep}}, large));
    }
    const float floor = pad.front().t.y - deep;
    // Here the outline's first number runs along z and the stations stand at the left and right:
    // one sheet, at the height where the walls end.
    N5mMatrix left{{0, 0, 1}, {0, 1, 0}, {1, 0, 0}, {-halfWidth, floor, 0}}, right = left;
    right.t.x = halfWidth;
    return tub.Add(Loft({left, right}, {{ahead, 0}, {pad.front().t.z, 0}}, large));
}

std::vector<ModelPart::Covered> Hood(float top, float away) {
    // From the left to the right: it follows the board's facets.
    constexpr float wing = 0.45f, cosine = 0.866f, sine = 0.5f, half = 0.35f;
    constexpr float beside = 0.84f, behind = -0.6f;
    const Line path{{-beside, top, behind},
                    {-beside, top, 0.5f},
                    {-half - wing * cosine, top, away - wing * sine},
                    {-half - 0.06f, top, away - 0.035f},
                    {-half + 0.06f, top, away},
                    {half - 0.06f, top, away},
                    {half + 0.06f, top, away - 0.035f},
                    {half + wing * cosine, top, away - wing * sine},
                    {beside, top, 0.5f},
                    {beside, top, behind}};
    // One for each point of the path, in the same order: the direction away from the pilot, along
    // which the outline's first number is measured. Around each corner of the board two points
    // share the turn, so the pad bends gradually.
    const N5mVector backwards[] = {
        {-1, 0, 0},        {-0.97f, 0, 0.24f}, {-sine, 0, cosine}, {-0.26f, 0, 0.966f}, {-0.1f, 0, 0.995f},
        {0.1f, 0, 0.995f}, {0.26f, 0, 0.966f}, {sine, 0, cosine},  {0.97f, 0, 0.24f},   {1, 0, 0}};
    std::vector<N5mMatrix> stations;
    for (std::size_t i = 0; i < path.size(); ++i)
        stations.push_back({backwards[i], {0, 1, 0}, {1, 0, 0}, path[i]});
    const Shape pad =
        Loft(stations, {{0.012f, -0.022f}, {0, -0.008f}, {0.012f, 0.006f}, {0.05f, 0.012f}, {0.30f, -0.010f}},
             0.22f);
    return {{cabinLeather, pad},
            {cabinFrames, Strip(stations, {{0.004f, -0.028f}, {0.012f, -0.019f}}, rimRows)},
            {cabinPaint, Tub(stations)}};
}

// ---- What hangs there. Both hang down from the origins of their own spaces.

static Shape Cord() { return ::Box(0.003f, 0.11f, 0.003f, tile).Moved(0, -0.055f, 0); }

static ModelPart Tree(const N5mMatrix& place) {
    Shape tree;
    for (int layer = 0; layer < 3; ++layer) {
        // The layers measure 0.016, 0.023 and 0.030 across the radius and 1.5 times that in
        // height. They are 0.019 apart, less than the smallest height of 0.024, so they overlap.
        const float size = 0.016f + 0.007f * static_cast<float>(layer);
        tree.Add(Lathe({{0, 0.001f}, {size * 1.5f, size}}, 8, 0.3f)
                     .Turned('x', 90)
                     .Moved(0, -0.11f - 0.019f * static_cast<float>(layer), 0));
    }
    return {"Shnur+Elka", {{machinery, Cord().Placed(place)}, {teal, tree.Placed(place)}}, {}, {}, place};
}

// He grins.
static ModelPart Skull(const N5mMatrix& place) {
    std::vector<Turning> ball;
    for (int i = 0; i <= 8; ++i) {
        // From -90 to 90 degrees in steps of 22.5. The added 0.001 keeps the radius above zero at
        // both ends.
        const float angle = (static_cast<float>(i) / 8 - 0.5f) * std::numbers::pi_v<float>;
        ball.push_back({0.023f * std::sin(angle), 0.001f + 0.021f * std::cos(angle)});
    }
    const Surface bone{"COVERING", {"sand.txb"}, 60}, hollow{"COVERING", {"black.tga"}};
    Shape skull = Lathe(ball, 12, 0.3f).Moved(0, -0.128f, 0);
    skull.Add(::Box(0.024f, 0.018f, 0.024f, 0.3f, 0.004f).Moved(0, -0.150f, -0.006f));
    // Nothing is cut out: these are black boxes that stand out a little. The jaw's front is at z =
    // -0.018 and that of the teeth's gaps at -0.019, nearer to the pilot.
    Shape holes;
    for (const float side : {-1.0f, 1.0f})
        holes.Add(::Box(0.011f, 0.011f, 0.006f, 0.3f, 0.003f).Moved(side * 0.008f, -0.132f, -0.020f));
    holes.Add(::Box(0.004f, 0.006f, 0.004f, 0.3f).Moved(0, -0.142f, -0.021f));
    for (const float tooth : {-0.006f, 0.0f, 0.006f})
        holes.Add(::Box(0.0015f, 0.009f, 0.002f, 0.3f).Moved(tooth, -0.153f, -0.018f));
    return {"Shnur+Cherep",
            {{machinery, Cord().Placed(place)}, {bone, skull.Placed(place)}, {hollow, holes.Placed(place)}},
            {},
            {},
            place};
}

std::vector<ModelPart> Ornaments() {
    // At z = 0.98 he sees up to about 0.42, so the upper ends at 0.50 are out of sight, while the
    // cords' lower ends at 0.39 are in view.
    return {Tree(At(-0.47f, 0.50f, 0.98f)), Skull(At(0.47f, 0.50f, 0.98f))};
}
