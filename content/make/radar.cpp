/*
 * Builds the model of the radar ball and paints the pictures it wears. RadarParts gives the globe,
 * a point and a stalk; RadarModel takes these, adds a flat plane through the middle and a sheet
 * for the shell, and joins them into one model. MakeRadarPictures writes the three textures under
 * the names that the parts ask for, so a name has to change on both sides at once.
 */
#include "content/make/models.h"
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <cmath>
#include <numbers>

// The ball of the radar: the space around a ship, with the ship in its middle.

namespace {

constexpr float pi = std::numbers::pi_v<float>;

Surface Light(const char* picture) { return {"DEFAULT", {picture}, 180}; }
const Surface plainLight{"DEFAULT", {}, 180};

// Its poles lie on Z. The picture goes round it once, the south pole below.
Shape Globe(float radius) {
    constexpr int rows = 12, columns = 2 * rows;
    const auto at = [&](int column, int row) {
        // Column 24 falls on the same place as column 0, but with u = 1 instead of 0. Were the two
        // shared, the last strip would run the picture backwards.
        const float u = static_cast<float>(column) / static_cast<float>(columns),
                    v = static_cast<float>(row) / static_cast<float>(rows);
        const float across = std::sin(v * pi), around = 2 * pi * u;
        return Corner{N5mVector{across * std::cos(around), across * std::sin(around), -std::cos(v * pi)} *
                          radius,
                      u, v};
    };
    Shape globe;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            const Corner a = at(column, row), b = at(column + 1, row), c = at(column + 1, row + 1),
                         d = at(column, row + 1);
            // In row 0 the corners a and b both lie on the south pole, so this triangle would have
            // no area; in the last row the same holds for c and d. That leaves 24 * 22 = 528
            // triangles.
            if (row > 0)
                globe.triangles.push_back({a, c, b});
            if (row < rows - 1)
                globe.triangles.push_back({a, d, c});
        }
    return globe;
}

// Looks like a ball from there. There is one for each ship of a battle.
Shape Disc(float radius, const N5mVector& eye) {
    N5mVector ahead, right, up;
    N5mVector::Normalize(ahead, eye);
    // Square to ahead, since ahead.x * ahead.z - ahead.z * ahead.x is 0. An eye straight along Y
    // would leave it without length, so the view must stand off that axis.
    N5mVector::Normalize(right, {ahead.z, 0, -ahead.x});
    ahead.Cross(up, right);
    constexpr int corners = 14;
    const auto at = [&](int corner) {
        const float angle = 2 * pi * static_cast<float>(corner) / corners;
        return Corner{(right * std::cos(angle) + up * std::sin(angle)) * radius, 0, 0};
    };
    Shape disc;
    for (int corner = 2; corner < corners; ++corner)
        disc.triangles.push_back({at(0), at(corner - 1), at(corner)});
    return disc;
}

} // namespace

// Each part stands by itself in its own space.
std::vector<ModelPart> RadarParts(const RadarNames& names, float radius, const N5mVector& eye) {
    // The thickness follows the radius, the length does not: a radius of 2 gives 0.036 by 0.01.
    const Shape stalk = Box(0.018f * radius, 0.01f, 0.018f * radius, 1).Moved(0, 0.005f, 0);
    return {{names.grid, {{Light("radar_grid.tga"), Globe(radius)}}, {}, {}, {}},
            {names.point, {{plainLight, Disc(0.055f * radius, eye)}}, {}, {}, {}},
            {names.stalk, {{plainLight, stalk}}, {}, {}, {}}};
}

ModelPart RadarModel(const ModelView& view, float radius) {
    std::vector<ModelPart> parts = RadarParts({"Sphere01", "tre", "vek"}, radius, view.eye - view.target);
    parts.push_back(
        {"radar", {{Light("radar_plane.tga"), Sheet({}, {radius, 0, 0}, {0, 0, radius})}}, {}, {}, {}});
    N5mVector back, right, up;
    N5mVector::Normalize(back, view.eye - view.target);
    // This suits a view whose eye and target have the same x: then back is square to right, and up
    // has a length of 1.
    right = {1, 0, 0};
    back.Cross(up, right);
    // A ball's outline is seen from the side that faces the eye, and looks larger than a disc through its
    // middle.
    const float away = (view.eye - view.target).Length(),
                seen = radius / std::sqrt(1 - radius * radius / (away * away));
    // With a radius of 1 and the eye 2 away, seen is 1 / sqrt(1 - 1 / 4), about 1.155. The eye
    // must be farther away than the radius, or the root fails.
    parts.push_back(
        {"Sphere02", {{Light("radar_shell.tga"), Sheet({}, right * seen, up * seen)}}, {}, {}, {}});
    return {"Radar", {}, parts, {}, {}};
}

void MakeRadarPictures(const Path& game) {
    const Path folder = game / "Models" / "Textures";
    constexpr Colour line{0.3f, 0.85f, 0.92f}, sky{0.15f, 0.55f, 0.75f}, ground{0.55f, 0.38f, 0.16f};
    constexpr float size = 256;

    Canvas grid(512, 256); // from above to below: from the north pole to the south pole
    grid.Fill(BoxRegion(-2, -2, 514, 128), Colour{sky.r, sky.g, sky.b, 0.10f});
    grid.Fill(BoxRegion(-2, 128, 514, 258), Colour{ground.r, ground.g, ground.b, 0.30f});
    // Thirteen lines for twelve steps of 30 degrees: the first and the last lie half on either
    // border and make one line where the picture closes. They stop 20 short of the poles, where
    // they would crowd together.
    for (int i = 0; i <= 12; ++i) {
        const float x = 512 * static_cast<float>(i) / 12;
        grid.Fill(LineRegion(x, 20, x, 236, 2), Colour{line.r, line.g, line.b, 0.22f});
    }
    // Multiples of 256 / 6, rounded: 30 degrees of latitude each. The equator at 128 gets its own,
    // thicker line.
    for (const float y : {43.0f, 85.0f, 171.0f, 213.0f})
        grid.Fill(LineRegion(-2, y, 514, y, 2), Colour{line.r, line.g, line.b, 0.22f});
    grid.Fill(LineRegion(-2, 128, 514, 128, 5), Colour{0.75f, 0.95f, 1, 0.75f});
    WriteBytes(folder / "radar_grid.tga", grid.TgaFile());

    Canvas plane{int(size), int(size)};
    constexpr float middle = size / 2;
    for (int y = 0; y < plane.height; ++y)
        for (int x = 0; x < plane.width; ++x)
            plane.At(x, y) = {line.r, line.g, line.b, 0};
    plane.Fill(CircleRegion(middle, middle, middle - 2), Colour{0.1f, 0.4f, 0.5f, 0.28f});
    for (const float radius : {middle - 2, middle / 2})
        plane.Fill(Edge(CircleRegion(middle, middle, radius), 3), Colour{line.r, line.g, line.b, 0.8f});
    for (const float side : {-1.0f, 1.0f}) // what lies ahead
        plane.Fill(LineRegion(middle, middle, middle + side * 60, 12, 2),
                   Colour{line.r, line.g, line.b, 0.45f});
    plane.Fill(PolygonRegion({{middle, middle - 18},
                              {middle + 12, middle + 12},
                              {middle, middle + 5},
                              {middle - 12, middle + 12}}),
               Colour{0.85f, 1, 1, 1}); // the ship
    WriteBytes(folder / "radar_plane.tga", plane.TgaFile());

    Canvas shell{int(size), int(size)};
    for (int y = 0; y < shell.height; ++y)
        for (int x = 0; x < shell.width; ++x) {
            const float r =
                std::hypot(static_cast<float>(x) - middle + 0.5f, static_cast<float>(y) - middle + 0.5f) /
                (middle - 1);
            // In the corners of the picture r reaches about 1.42, and its twelfth power would be
            // 67; hence the limit. Inside, the rim stays thin: r = 0.9 gives 0.28, and r = 0.5
            // almost nothing.
            const float rim = std::pow(std::min(r, 1.0f), 12.0f);
            Colour colour = Mix({0.01f, 0.05f, 0.08f}, {0.25f, 0.8f, 0.88f}, rim);
            colour.a = (0.5f + 0.4f * rim) * Ramp(1, 0.97f, r);
            shell.At(x, y) = colour;
        }
    WriteBytes(folder / "radar_shell.tga", shell.TgaFile());
}
