/*
 * Trims the figure with narrow rings at the sleeves, the trouser ends or boot tops, the soles and
 * the hem. For each ring, rays go out from a point on the axis to find how far the figure reaches
 * on that side, and a fixed profile is set at that radius and joined to the next one. All rings go
 * into one mesh, so each counts its indices from the vertices already there.
 */
#include "content/make/figure.h"

#include <algorithm>
#include <cmath>

// Where cloth ends, and the soles of shoes: rings that lie over the edge, which is too fine for the surface
// below.

namespace {

// The ring begins at out and turns towards ahead, which it reaches after a quarter; start lies on
// the axis, level with the edge itself.
struct Edge {
    N5mVector start, along, out, ahead; // along: towards the edge, from a place on the axis
    int sides;
};

// Walks outwards until Measure is no longer negative, then narrows down the last step. The middle
// must lie inside the figure, since the first 15 mm count as inside without being measured. A gap
// thinner than a step can be passed over.
float FindRadius(const Figure& figure, const N5mVector& middle, const N5mVector& way) {
    constexpr float step = 0.008f, widest = 0.35f;
    float inside = 0.015f;
    while (inside < widest && figure.Measure(middle + way * (inside + step)) < 0)
        inside += step;
    float outside = inside + step;
    // Eight halvings bring the 8 mm step down to about 0.03 mm.
    for (int i = 0; i < 8; ++i) {
        const float between = (inside + outside) / 2;
        (figure.Measure(middle + way * between) < 0 ? inside : outside) = between;
    }
    return inside;
}

void AddRing(const Figure& figure, const Edge& edge, MeshShape& mesh) {
    // The profile starts 4 mm under the measured radius, rises to 5 mm over it, goes round the
    // edge and ends 10 mm under it, so both of its open ends are sunk.
    constexpr struct {
        float before, over; // the edge and the cloth
        float lean, away;   // of the normal: along and away from the axis
    } profile[] = {{0.0235f, -0.004f, -0.6f, 1}, {0.02f, 0.004f, -0.3f, 1}, {0.003f, 0.005f, 0.1f, 1},
                   {0, 0.003f, 0.8f, 1},         {0, -0.003f, 1, -0.1f},    {0.012f, -0.01f, 0.5f, -1}};
    // Indices have 16 bits: with a hem, the rings have 156 sides of 6 vertices, 936 in all.
    const auto first = mesh.vertices.size();
    const int rows = static_cast<int>(std::size(profile));
    for (int side = 0; side < edge.sides; ++side) {
        const float angle = 2 * 3.14159265f * static_cast<float>(side) / static_cast<float>(edge.sides);
        const N5mVector way = edge.out * std::cos(angle) + edge.ahead * std::sin(angle);
        float radius = 0;
        for (const float before : {0.04f, 0.022f}) // bodies may widen towards it
            radius = std::max(radius, FindRadius(figure, edge.start - edge.along * before, way));
        for (const auto& [before, over, lean, away] : profile)
            mesh.vertices.push_back({edge.start - edge.along * before + way * (radius + over),
                                     Unit(edge.along * lean + way * away),
                                     0,
                                     0,
                                     {},
                                     {}});
    }
    const N5mVector turn = N5mVector::Dot(edge.ahead, {0, 1, 0}) > 0 ? edge.out : -edge.out;
    N5mVector axis;
    turn.Cross(axis, {0, 1, 0});
    // Mirroring a limb or turning along round changes which way the triangles wind, so the order
    // of their corners is chosen for each ring.
    const bool runsAlong = axis.DotWith(edge.along) > 0;
    for (int side = 0; side < edge.sides; ++side)
        for (int row = 0; row + 1 < rows; ++row) {
            // The remainder joins the last side to the first: with 14 sides, side 14 is side 0
            // again.
            const auto at = [&](int i, int j) {
                return static_cast<std::uint16_t>(first +
                                                  static_cast<std::size_t>(i % edge.sides * rows + j));
            };
            std::array a{at(side, row), at(side + 1, row), at(side + 1, row + 1), at(side, row + 1)};
            if (runsAlong)
                std::ranges::reverse(a);
            mesh.triangles.push_back({a[0], a[1], a[2]});
            mesh.triangles.push_back({a[0], a[2], a[3]});
        }
}

} // namespace

MeshShape MakeHems(const Figure& figure, const Outfit& outfit) {
    MeshShape hems;
    const N5mVector ahead{0, 1, 0};
    for (const float side : {-1.0f, 1.0f}) {
        const auto turned = [side](N5mVector v) { return N5mVector{side * v.x, v.y, v.z}; };
        // With way at -1 the edge faces the limb's start, as a boot's top does, and the ring lies
        // further down the limb.
        const auto add = [&](const LimbFrame& limb, float along, float way) {
            AddRing(figure,
                    {turned(limb.start + limb.along * along), turned(limb.along) * way, turned(limb.out),
                     ahead, 14},
                    hems);
        };
        add(Figure::Arm, outfit.sleeve, 1);
        if (outfit.tall)
            add(Figure::Leg, Figure::BootTop, -1);
        else
            add(Figure::Leg, Figure::TrouserEnd, 1);
        constexpr float middle = 0.045f; // of a shoe, ahead of the leg
        const LimbFrame& leg = Figure::Leg;
        AddRing(figure,
                {turned(leg.start + leg.along * Figure::Sole) + ahead * middle, turned(leg.along),
                 turned(leg.out), ahead, 36},
                hems);
    }
    if (outfit.cut != Outfit::Overall)
        AddRing(figure, {{0, -0.01f, outfit.hem}, {0, 0, -1}, {1, 0, 0}, ahead, 28}, hems);
    return hems;
}
