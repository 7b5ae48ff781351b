/*
 * Makes the skin of a head as a lattice over its surface, leaves three blocks of it free, and
 * fills these with rings that lead from the lattice to the edges of lids and lips. MakeHeadSkin
 * does so twice, with narrow and with wide lines for different levels of detail, and then adds
 * upper lids and ears. Corners are numbered within the net's newest part, so whatever uses a
 * lattice's numbers has to run before the next BeginPart. HoldSkin decides how far each corner
 * follows the head, the mouth, the lower lip or the chest.
 */
#include "content/make/head_net.h"

#include <algorithm>
#include <cmath>
#include <functional>

// The head as a net of columns and rows, with finer ones where the face is, and rings round eyes and mouth.

using namespace skeleton;

namespace {

// ---- Lines of the net

std::vector<float> MakeColumns(float wide) {
    std::vector<float> right;
    float side = 0;
    // Stops early, so that the gap before Pi is wider than 0.09 * wide and leaves no sliver at the
    // back.
    while (side < Pi - 0.09f * wide) {
        right.push_back(side);
        side += wide * (side < 0.3f ? 0.036f : side < 0.9f ? 0.045f : side < 1.5f ? 0.07f : 0.13f);
    }
    right.push_back(Pi);
    std::vector<float> columns;
    // Mirrors the right half without its column at 0, which would otherwise be there twice. -Pi
    // and Pi both stay: they are one line on the head, but opposite edges of the picture.
    for (std::size_t i = right.size() - 1; i > 0; --i)
        columns.push_back(-right[i]);
    columns.insert(columns.end(), right.begin(), right.end());
    return columns;
}

std::vector<float> MakeRows(float wide) {
    std::vector<float> rows;
    for (float row = 0; row < 1 - 0.015f * wide; row += wide * (row < 0.1f    ? 0.016f
                                                                : row < 0.18f ? 0.013f
                                                                : row < 0.72f ? 0.0105f
                                                                : row < 0.82f ? 0.015f
                                                                              : 0.026f))
        rows.push_back(row);
    rows.push_back(1); // where all columns meet
    return rows;
}

// ---- Putting it together

struct Block { // of columns and rows, left free for rings
    // Numbers of lines. The cells from left up to, but not including, right are free, while the
    // lines left and right themselves remain as the edge; rows likewise.
    std::size_t left, right, bottom, top;

    bool Holds(std::size_t column, std::size_t row) const {
        return column >= left && column < right && row >= bottom && row < top;
    }
};

class Lattice {
public:
    // Its lines are so much wider apart than where every small thing is seen.
    Lattice(Net& net, float wide)
        : columns(MakeColumns(wide))
        , rows(MakeRows(wide))
        , net(net) {
        // Row by row, as At counts on it. Corners have 16-bit numbers, so a part can hold 65536 at
        // most, which limits how small wide may be.
        for (const float row : rows)
            for (const float side : columns) {
                const HeadPlace place{side, row};
                const N5mVector at = net.head.Find(place);
                vertices.push_back(net.AddSkin(at, place, at.z > Bones[Mouth].place.z));
            }
    }

    Block FindBlock(const N5mVector& middle, float halfWidth, float halfHeight) const {
        const HeadPlace low = net.head.PlaceOf(middle - N5mVector{halfWidth, 0, halfHeight}),
                        high = net.head.PlaceOf(middle + N5mVector{halfWidth, 0, halfHeight});
        const auto nearest = [](const std::vector<float>& lines, float value) {
            return static_cast<std::size_t>(
                std::ranges::min_element(lines, {}, [&](float line) { return std::abs(line - value); }) -
                lines.begin());
        };
        return {nearest(columns, low.side), nearest(columns, high.side), nearest(rows, low.row),
                nearest(rows, high.row)};
    }
    void Fill(const std::vector<Block>& free) {
        for (std::size_t row = 0; row + 1 < rows.size(); ++row)
            for (std::size_t column = 0; column + 1 < columns.size(); ++column)
                if (std::ranges::none_of(free, [&](const Block& block) { return block.Holds(column, row); }))
                    net.AddQuad(At(column, row), At(column + 1, row), At(column + 1, row + 1),
                                At(column, row + 1));
    }
    Loop EdgeOf(const Block& block) const {
        // Clockwise from outside, as AddLoop wants it. Each side leaves its last corner to the
        // next one, so none comes twice: 6 columns by 8 rows give 28 corners. The count is always
        // even, which the back of the mouth relies on.
        Loop edge;
        for (std::size_t i = block.left; i < block.right; ++i)
            edge.push_back(At(i, block.bottom));
        for (std::size_t i = block.bottom; i < block.top; ++i)
            edge.push_back(At(block.right, i));
        for (std::size_t i = block.right; i > block.left; --i)
            edge.push_back(At(i, block.top));
        for (std::size_t i = block.top; i > block.bottom; --i)
            edge.push_back(At(block.left, i));
        return edge;
    }

private:
    std::uint16_t At(std::size_t column, std::size_t row) const {
        return vertices[row * columns.size() + column];
    }

    const std::vector<float> columns, rows;
    Net& net;
    Loop vertices;
};

// The angle at which each vertex is seen from the middle of its ring, as in an ellipse.
std::vector<float> AnglesOf(const Net& net, const Loop& ring, const N5mVector& middle) {
    // Dividing by the half width and half height spreads angles evenly over a flat ring. With
    // 0.031 and 0.0145, a corner at both limits is at 45 degrees, though its true angle is about
    // 25.
    float width = 0, height = 0;
    for (const std::uint16_t vertex : ring) {
        const N5mVector away = net.At(vertex).position - middle;
        width = std::max(width, std::abs(away.x));
        height = std::max(height, std::abs(away.z));
    }
    std::vector<float> angles;
    for (const std::uint16_t vertex : ring) {
        const N5mVector away = net.At(vertex).position - middle;
        angles.push_back(std::atan2(away.z / height, away.x / width));
    }
    return angles;
}

// Skin from a ring to a line inside it, over some rings more. Gives the last one before the line.
Loop AddSkinRings(Net& net, Loop ring, const std::vector<N5mVector>& line, const std::vector<float>& parts,
                  const std::vector<float>& angles) {
    const Loop outer = ring;
    for (const float part : parts) {
        Loop inner;
        // Ring, line and angles match by index, so they need the same length. Each part counts
        // from the outer ring, not from the previous one, so parts must grow. Blending side and
        // row instead of positions, and asking the head for the point, keeps the new ring on its
        // surface.
        for (std::size_t i = 0; i < ring.size(); ++i) {
            const HeadPlace place =
                net.head.PlaceOf(net.At(outer[i]).position) * (1 - part) + net.head.PlaceOf(line[i]) * part;
            inner.push_back(net.AddSkin(net.head.Find(place), place, angles[i] > 0));
        }
        net.AddLoop(ring, inner);
        ring = inner;
    }
    return ring;
}

// ---- Eyes

void AddLids(Net& net, const Loop& edge, float side) {
    N5mVector eye = Eye;
    eye.x *= side;
    const std::vector<float> angles = AnglesOf(net, edge, eye);
    const auto lineAt = [&](float over) {
        std::vector<N5mVector> line;
        for (const float angle : angles) {
            // LidEdge is asked as for the eye at side 1. For the other one the angle is mirrored
            // first and x afterwards: its angle 0, towards the nose, becomes Pi.
            N5mVector at = net.head.LidEdge(side < 0 ? Pi - angle : angle, over);
            at.x *= side;
            line.push_back(at);
        }
        return line;
    };
    const std::vector<N5mVector> outer = lineAt(0.0022f), inner = lineAt(0.0004f);
    Loop ring = AddSkinRings(net, edge, outer, {0.3f, 0.55f, 0.75f, 0.9f}, angles);
    Loop last, rim, wall; // the last one closes the corners behind the eye
    for (std::size_t i = 0; i < edge.size(); ++i) {
        const HeadPlace place = net.head.PlaceOf(outer[i]);
        last.push_back(net.Add(outer[i], Unit(outer[i] - eye), head_picture::SkinAt(place), {{Head}}));
        // Above, the rim goes 0.45 of the way to the inner line, below all the way. The wall
        // starts from the inner line in both cases, 8 mm farther back.
        const N5mVector under = angles[i] > 0 ? outer[i] + (inner[i] - outer[i]) * 0.45f : inner[i];
        rim.push_back(
            net.Add(under, Unit(outer[i] - eye), head_picture::SkinAt(net.head.PlaceOf(under)), {{Head}}));
        wall.push_back(net.Add(inner[i] - N5mVector{0, 0.008f, 0}, Unit(outer[i] - eye),
                               head_picture::SkinAt(net.head.PlaceOf(inner[i])), {{Head}}));
    }
    net.AddLoop(ring, last);
    net.AddLoop(last, rim);
    net.AddLoop(rim, wall);
}

// ---- The mouth

void AddMouth(Net& net, const Loop& edge) {
    const std::vector<float> angles = AnglesOf(net, edge, Bones[Mouth].place);
    std::vector<N5mVector> border, middle, line;
    for (const float angle : angles) {
        border.push_back(net.head.LipBorder(angle));
        line.push_back(net.head.LipLine(angle));
        middle.push_back(net.head.Front((border.back() + line.back()) * 0.5f));
    }
    Loop ring = AddSkinRings(net, edge, border, {0.35f, 0.7f, 0.9f}, angles);
    // Each call joins its line to the ring before and then takes its place, so lines have to come
    // from the outside in.
    const auto addLine = [&](const std::vector<N5mVector>& places) {
        Loop next;
        for (std::size_t i = 0; i < places.size(); ++i)
            next.push_back(net.AddSkin(places[i], net.head.PlaceOf(places[i]), angles[i] > 0));
        net.AddLoop(ring, next);
        ring = next;
    };
    addLine(border);
    addLine(middle);
    addLine(line);
    // Inside, it goes back and ends in the dark.
    net.BeginPart();
    // A new part can't use the corners of the lips, so the first ring, at depth 0, repeats their
    // line and is joined to nothing.
    Loop inside;
    for (const float depth : {0.0f, 0.006f, 0.022f}) {
        Loop next;
        for (std::size_t i = 0; i < line.size(); ++i) {
            const float angle = angles[i];
            const N5mVector at = line[i] - N5mVector{0, depth, 0};
            // Held as the lip in front of it, not by its own place, so that walls and lips move as
            // one. The picture's height falls from 0.95 over 0.71 to 0.07.
            next.push_back(net.Add(at, {0, 0.8f, angle > 0 ? -0.6f : 0.6f},
                                   head_picture::Mouth.At(0.5f + 0.45f * std::cos(angle), 0.95f - depth * 40),
                                   HoldSkin(line[i], angle > 0)));
        }
        if (depth > 0)
            net.AddLoop(inside, next);
        inside = next;
    }
    // Closes the back with strips between opposite corners: of 28, the first joins 0 and 1 with 26
    // and 27, the last 12 and 13 with 14 and 15.
    for (std::size_t i = 0; i + 1 < inside.size() / 2; ++i)
        net.AddQuad(inside[i], inside[i + 1], inside[inside.size() - 2 - i], inside[inside.size() - 1 - i]);
}

} // namespace

// ---- The picture

N5mVector head_picture::SkinAt(const HeadPlace& place) {
    // Gives the face more of the picture than the back of the head: a quarter of the way round,
    // 0.25 becomes 0.25 * (1.7 - 0.175) = 0.381.
    const float side = std::abs(place.side) / Pi, wide = side * (1.7f - 0.7f * side);
    constexpr float crown = 0.98f; // what lies beyond the picture's edge is seen from afar
    return Skin.At(0.5f + std::copysign(wide, place.side) / 2, std::min(place.row, crown));
}

HeadPlace head_picture::PlaceAt(float u, float v) {
    // Solves the square equation of SkinAt for side, so both have to change together: 0.38125
    // gives (1.7 - 1.35) / 1.4 = 0.25. The limit of 1 keeps the root real beyond the picture's
    // edge.
    const float across = 2 * (u - Skin.left) / Skin.width - 1, wide = std::min(std::abs(across), 1.0f),
                side = (1.7f - std::sqrt(2.89f - 2.8f * wide)) / 1.4f;
    return {std::copysign(side * Pi, across), (v - Skin.bottom) / Skin.height};
}

// Skin goes with the lower lip, less and less towards ears and throat. The corners go half the way. The neck
// ends on the chest.
Hold HoldSkin(const N5mVector& at, bool isUpper) {
    constexpr float throat = 1.493f;
    if (at.z < throat) {
        const float head = Step(1.45f, throat, at.z);
        return {{Head, Chest}, {head, 1 - head}};
    }
    const N5mVector away = at - Bones[Mouth].place;
    const float x = std::abs(away.x), corner = Step(0.012f, 0.0235f, x),
                ahead = Step(0.025f, 0.065f, at.y) * (1 - Step(0.024f, 0.058f, x));
    // On the line of the lips, place alone can't tell which lip is meant, hence isUpper. In its
    // middle, with ahead at 1, the upper lip gets 0 of LowerLip and the lower one 1, so the mouth
    // can open; at the corners both get 0.5 and stay together. Lower and wide never add up to more
    // than 1, so the head's share can't be negative.
    float lower, wide;
    if (isUpper) {
        lower = 0.5f * corner * (1 - Step(0, 0.022f, away.z));
        wide = 0.22f * (1 - Step(0.003f, 0.014f, away.z));
    } else {
        lower = std::lerp(1.0f, 0.5f, corner * (1 - Step(0, 0.03f, -away.z))) *
                std::lerp(1.0f, 0.45f, Step(0.01f, 0.03f, -away.z)) * Step(-0.07f, -0.048f, away.z);
        wide = 0;
    }
    lower *= ahead;
    wide *= ahead;
    return {{Head, Mouth, LowerLip}, {1 - lower - wide, wide, lower}};
}

static void AddSkin(Net& net, float wide) {
    Lattice lattice(net, wide);
    const Block right = lattice.FindBlock(Eye + N5mVector{0.001f, 0.01f, 0.001f}, 0.0205f, 0.0155f),
                left = lattice.FindBlock(N5mVector{-Eye.x - 0.001f, Eye.y + 0.01f, Eye.z + 0.001f}, 0.0205f,
                                         0.0155f),
                mouth = lattice.FindBlock(Bones[Mouth].place, 0.031f, 0.0145f);
    lattice.Fill({right, left, mouth});
    AddLids(net, lattice.EdgeOf(right), 1);
    AddLids(net, lattice.EdgeOf(left), -1);
    // The mouth comes last: it begins a new part, after which the lattice's numbers no longer fit.
    AddMouth(net, lattice.EdgeOf(mouth));
}

std::vector<HeadPart> MakeHeadSkin(const HeadShape& head) {
    Net net(head);
    AddSkin(net, 1);
    for (HeadPart& part : net.made)
        part.endLevel = FarLevel;
    // Taken before BeginPart, so it is the number of the first part with wide lines. The parts
    // before it end at the level at which the later ones begin, so the two skins take turns.
    const std::size_t far = net.made.size();
    net.BeginPart();
    AddSkin(net, 2.2f);
    for (std::size_t i = far; i < net.made.size(); ++i)
        net.made[i].firstLevel = FarLevel;
    // These keep the default levels and so go with both skins.
    for (const float side : {-1.0f, 1.0f})
        for (const auto add : {AddUpperLid, AddEar}) {
            net.BeginPart();
            add(net, side);
        }
    return net.made;
}
