/*
 * Builds surfaces of triangles, mostly from rings of points, and turns them into meshes with
 * shared vertices. Functions such as Lathe, Box and Wing only place points on rings; Join lays
 * quads between neighbouring rings, closes the ends where there are any and turns the whole
 * surface outwards. Add changes the shape it is called on, while Placed and what builds on it
 * return changed copies. MakeMesh comes last, because it computes normals and tangents from the
 * finished positions and texture coordinates.
 */
#include "content/make/shapes.h"

#include "engine/core/cross.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>
#include <numbers>
#include <stdexcept>

namespace {

constexpr double pi = std::numbers::pi;

// Twice the area long, to the side from which the corners run counter-clockwise.
N5mVector FaceNormal(const Triangle& t) {
    return Cross(t[2].position - t[0].position, t[1].position - t[0].position);
}

N5mVector Middle(const Line& line) {
    N5mVector sum;
    for (const N5mVector& point : line)
        sum += point;
    return sum * (1 / static_cast<float>(line.size()));
}

float Around(const Line& ring) {
    float length = 0;
    for (std::size_t i = 0; i < ring.size(); ++i)
        length += (ring[(i + 1) % ring.size()] - ring[i]).Length();
    return length;
}

void AddQuad(Shape& shape, const Corner& a, const Corner& b, const Corner& c, const Corner& d) {
    // Where a ring has shrunk to a point, corners of the quad coincide and a triangle has no area.
    // The limit is for the square of the doubled area, so at most half a square millimetre is left
    // out.
    for (const Triangle& triangle : {Triangle{a, b, c}, Triangle{a, c, d}})
        if (FaceNormal(triangle).LengthSquared() > 1e-12f)
            shape.triangles.push_back(triangle);
}

void AddEnd(Shape& shape, const Line& ring, float tile, bool turnedRound) {
    const N5mVector middle = Middle(ring);
    const auto corner = [&](const N5mVector& p) {
        const N5mVector from = p - middle;
        // The ends made here lie across z or, for a wing, across x. One of the two is constant
        // there, so the sum runs along the other.
        return Corner{p, (from.x + from.z) / tile, from.y / tile};
    };
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const Corner a = corner(ring[i]), b = corner(ring[(i + 1) % ring.size()]);
        // The ends look in opposite directions, so one is wound the other way to agree with the
        // skin; TurnOutside can only turn all triangles or none.
        const Triangle triangle =
            turnedRound ? Triangle{corner(middle), b, a} : Triangle{corner(middle), a, b};
        if (FaceNormal(triangle).LengthSquared() > 1e-12f)
            shape.triangles.push_back(triangle);
    }
}

void TurnOutside(Shape& shape) {
    // Sums six times the signed volume between each triangle and the origin. On a closed surface
    // the parts outside cancel, so the sum is negative when the triangles face inwards, wherever
    // the shape stands. Callers may therefore list rings in either direction.
    double volume = 0;
    for (const Triangle& t : shape.triangles)
        volume += t[0].position.DotWith(FaceNormal(t));
    if (volume < 0)
        for (Triangle& triangle : shape.triangles)
            std::swap(triangle[1], triangle[2]);
}

// Rings joined to each other; the last to the first when the skin has no ends.
Shape Join(const std::vector<Line>& rings, float tile, bool hasEnds) {
    float widest = 0;
    for (const Line& ring : rings)
        widest = std::max(widest, Around(ring));
    // A whole number of repeats, so that the texture meets itself where the ring closes. With 3.1
    // metres around and a tile of 2, 1.55 becomes 2; a thin shape still gets 1.
    const float tilesAround = std::max(1.0f, std::round(widest / tile));
    // Every ring needs as many points as the first, because points with the same number are
    // joined.
    const auto sides = rings[0].size();
    Shape shape;
    float u = 0;
    for (std::size_t i = 0; i + (hasEnds ? 1 : 0) < rings.size(); ++i) {
        const Line &from = rings[i], &to = rings[(i + 1) % rings.size()];
        float step = 0;
        for (std::size_t j = 0; j < sides; ++j)
            step += (to[j] - from[j]).Length() / static_cast<float>(sides);
        const float next = u + step / tile;
        for (std::size_t j = 0; j < sides; ++j) {
            const std::size_t k = (j + 1) % sides;
            const float v = tilesAround * static_cast<float>(j) / static_cast<float>(sides);
            // Counted from j + 1 and not from k, which is 0 again at the last side: v must go on
            // to tilesAround there instead of running back.
            const float nextV = tilesAround * static_cast<float>(j + 1) / static_cast<float>(sides);
            AddQuad(shape, {from[j], u, v}, {to[j], next, v}, {to[k], next, nextV}, {from[k], u, nextV});
        }
        u = next;
    }
    if (hasEnds) {
        AddEnd(shape, rings.front(), tile, false);
        AddEnd(shape, rings.back(), tile, true);
    }
    TurnOutside(shape);
    return shape;
}

// Through all given values, without corners.
float Smoothed(float before, float from, float to, float after, float t) {
    // A Catmull-Rom curve: t = 0 gives from, t = 1 gives to. It may swing beyond its values: 0, 1,
    // 1, 0 gives 1.125 halfway between the ones.
    const float a = 2 * from, b = to - before, c = 2 * before - 5 * from + 4 * to - after;
    const float d = 3 * from - before - 3 * to + after;
    return 0.5f * (a + (b + (c + d * t) * t) * t);
}

Line SliceRing(const Slice& slice, int sides) {
    Line ring;
    for (int i = 0; i < sides; ++i) {
        // A roundness of 2 makes the power 1, an ellipse. With 4 it is 0.5, and the point at 45
        // degrees moves from 0.71 to 0.84 of the half width.
        const double angle = 2 * pi * i / sides, power = 2 / slice.roundness;
        const auto bent = [&](double value) {
            // The sign is put back afterwards, since pow gives no number for a negative base with
            // a fractional power.
            return std::copysign(std::pow(std::abs(value), power), value);
        };
        const double x = bent(std::cos(angle)) * slice.halfWidth, y = bent(std::sin(angle));
        ring.push_back({static_cast<float>(x),
                        slice.y + static_cast<float>(y * (y > 0 ? slice.top : slice.bottom)), slice.z});
    }
    return ring;
}

} // namespace

N5mVector Unit(const N5mVector& vector) {
    N5mVector out;
    return NormalizeFloatVector(out, vector);
}

// ---- Shapes from others

Shape& Shape::Add(const Shape& other) {
    triangles.insert(triangles.end(), other.triangles.begin(), other.triangles.end());
    return *this;
}

Shape Shape::Placed(const N5mMatrix& matrix) const {
    Shape placed = *this;
    for (Triangle& triangle : placed.triangles)
        for (Corner& corner : triangle)
            corner.position.TransformPointSelf(matrix);
    return placed;
}

Shape Shape::Moved(float x, float y, float z) const {
    N5mMatrix matrix;
    return Placed(matrix.TranslationXYZ(x, y, z));
}

Shape Shape::Turned(char axis, double degrees) const {
    N5mMatrix matrix;
    const double angle = degrees * pi / 180;
    return Placed(axis == 'x'   ? matrix.RotationX(angle)
                  : axis == 'y' ? matrix.RotationY(angle)
                                : matrix.RotationZ(angle));
}

Shape Shape::Mirrored() const {
    Shape mirrored = *this;
    for (Triangle& triangle : mirrored.triangles) {
        for (Corner& corner : triangle)
            corner.position.x = -corner.position.x;
        // Negating x reverses the way the corners run; exchanging two of them keeps the outside
        // outside.
        std::swap(triangle[1], triangle[2]);
    }
    return mirrored;
}

// ---- Shapes from lines

Shape Skin(const std::vector<Line>& rings, float tile) { return Join(rings, tile, true); }

Shape Lathe(const std::vector<Turning>& profile, int sides, float tile) {
    std::vector<Line> rings;
    for (const auto& [z, radius] : profile) {
        Line& ring = rings.emplace_back();
        for (int i = 0; i < sides; ++i) {
            // The half step turns 4 sides into an upright box, with corners at 45, 135, 225 and
            // 315 degrees. The radius reaches to the corners: 1 puts the flat sides at 0.71.
            const double angle = 2 * pi * (i + 0.5) / sides;
            ring.push_back({static_cast<float>(radius * std::cos(angle)),
                            static_cast<float>(radius * std::sin(angle)), z});
        }
    }
    return Skin(rings, tile);
}

Shape Ring(float radius, float width, float depth, int sides, float tile) {
    // A width of 0.2 and a depth of 0.1 give a cut of 0.02. The radius runs to the middle of the
    // section and must exceed half the width, or the inside would cross the axis.
    const float w = width / 2, d = depth / 2, cut = std::min(w, d) * 0.4f;
    const float section[8][2] = {{w, d - cut},  {w - cut, d},  {cut - w, d},  {-w, d - cut},
                                 {-w, cut - d}, {cut - w, -d}, {w - cut, -d}, {w, cut - d}};
    std::vector<Line> rings;
    for (int i = 0; i < sides; ++i) {
        const double angle = 2 * pi * i / sides;
        Line& ring = rings.emplace_back();
        for (const auto& [out, z] : section)
            ring.push_back({static_cast<float>((radius + out) * std::cos(angle)),
                            static_cast<float>((radius + out) * std::sin(angle)), z});
    }
    return Join(rings, tile, false);
}

Shape Box(float width, float height, float depth, float tile, float cutEdge) {
    const float w = width / 2, h = height / 2, d = depth / 2;
    // The end rings are drawn in by the cut, which slants the edges there too. The cut may be at
    // most a quarter of width and height and half of the depth; beyond that, points would pass
    // each other.
    const auto ring = [&](float inset, float z) {
        const float x = w - inset, y = h - inset, c = cutEdge;
        if (c == 0)
            return Line{{x, y, z}, {-x, y, z}, {-x, -y, z}, {x, -y, z}};
        return Line{{x, y - c, z},  {x - c, y, z},  {c - x, y, z},  {-x, y - c, z},
                    {-x, c - y, z}, {c - x, -y, z}, {x - c, -y, z}, {x, c - y, z}};
    };
    if (cutEdge == 0)
        return Skin({ring(0, -d), ring(0, d)}, tile);
    return Skin({ring(cutEdge, -d), ring(0, cutEdge - d), ring(0, d - cutEdge), ring(cutEdge, d)}, tile);
}

Shape Sheet(const N5mVector& middle, const N5mVector& right, const N5mVector& up) {
    // Its triangles face along Cross(right, up) only; exchanging the two directions turns the
    // sheet round.
    const Corner a{middle - right - up, 0, 0}, b{middle + right - up, 1, 0}, c{middle + right + up, 1, 1},
        d{middle - right + up, 0, 1};
    return {{{a, c, b}, {a, d, c}}};
}

Shape RoundIt(const Shape& shape, int count, double start) {
    Shape all;
    for (int i = 0; i < count; ++i)
        all.Add(shape.Turned('z', start + 360.0 * i / count));
    return all;
}

Shape Body(const std::vector<Slice>& slices, float tile, int sides, int steps) {
    std::vector<Line> rings;
    // The curve needs a neighbour on each side, so past the end the last slice is repeated, as the
    // first is before the beginning.
    const auto at = [&](std::size_t i) -> const Slice& { return slices[std::min(i, slices.size() - 1)]; };
    for (std::size_t i = 0; i + 1 < slices.size(); ++i)
        for (int step = 0; step < steps; ++step) {
            const float t = static_cast<float>(step) / static_cast<float>(steps);
            const auto smooth = [&](float Slice::*part) {
                return Smoothed(at(i ? i - 1 : 0).*part, at(i).*part, at(i + 1).*part, at(i + 2).*part, t);
            };
            rings.push_back(SliceRing({smooth(&Slice::z), smooth(&Slice::halfWidth), smooth(&Slice::top),
                                       smooth(&Slice::bottom), smooth(&Slice::y), smooth(&Slice::roundness)},
                                      sides));
        }
    // The steps stop short of t = 1, so the last slice is added by itself. Three slices with 5
    // steps make 11 rings.
    rings.push_back(SliceRing(slices.back(), sides));
    return Skin(rings, tile);
}

Shape Wing(const std::vector<WingSlice>& slices, float tile) {
    // How far back, and how thick.
    constexpr float section[][2] = {{0, 0},    {0.04f, 0.4f}, {0.15f, 0.8f},
                                    {0.4f, 1}, {0.75f, 0.6f}, {1, 0.06f}};
    std::vector<Line> rings;
    for (const WingSlice& slice : slices) {
        const auto point = [&](const float(&part)[2], float side) {
            return N5mVector{slice.x, slice.y + side * part[1] * slice.thickness / 2,
                             slice.front + part[0] * (slice.back - slice.front)};
        };
        Line& ring = rings.emplace_back();
        for (const auto& part : section)
            ring.push_back(point(part, 1));
        // Back along the underside without the nose, which has no thickness and is in the ring
        // already. That makes 11 points; the 5 must follow the section's size.
        for (int i = 5; i > 0; --i)
            ring.push_back(point(section[i], -1));
    }
    return Skin(rings, tile);
}

// ---- Meshes

namespace {

using Place = std::array<long, 3>; // millimetres

Place PlaceOf(const N5mVector& p) {
    // Corners reached by different sums may differ in their last digits: 0.12004 and 0.11996 both
    // become 120 and so meet.
    const auto part = [](float value) { return std::lround(value * 1000); };
    return {part(p.x), part(p.y), part(p.z)};
}

struct Face {
    N5mVector normal; // twice the area long, as the next two
    N5mVector unit;
    N5mVector along, across; // where u and v grow

    explicit Face(const Triangle& t)
        : normal(FaceNormal(t))
        , unit(Unit(normal)) {
        const N5mVector side1 = t[1].position - t[0].position, side2 = t[2].position - t[0].position;
        const float u1 = t[1].u - t[0].u, v1 = t[1].v - t[0].v, u2 = t[2].u - t[0].u, v2 = t[2].v - t[0].v;
        // The sign of the texture's area makes the directions right for a mirrored texture too.
        // Dividing by the area itself would fail where it is 0, and would take away the greater
        // weight of larger faces.
        const float turn = u1 * v2 - u2 * v1 < 0 ? -1.0f : 1.0f;
        along = (side1 * v2 - side2 * v1) * turn;
        across = (side2 * u1 - side1 * u2) * turn;
    }
};

// Points into the faces and the shape's triangles, so neither may grow while it is used.
struct Meeting { // of a face with others in one of its corners
    const Face* face;
    const Corner* corner;
};

// Faces share their texture's directions only where the texture goes on.
MeshVertex MakeVertex(const Corner& corner, const Face& face, const std::vector<Meeting>& others,
                      float leastCosine) {
    N5mVector normal, along, across;
    for (const auto& [other, same] : others) {
        if (other->unit.DotWith(face.unit) < leastCosine)
            continue;
        normal += other->normal;
        // Faces at a texture seam still share their normal, so light shows no edge there. Around a
        // skin, v is 0 on one side of the seam and tilesAround on the other.
        if (std::abs(same->u - corner.u) + std::abs(same->v - corner.v) > 0.001f)
            continue;
        along += other->along;
        across += other->across;
    }
    normal = Unit(normal);
    // Taking out the part along the normal leaves the tangent at a right angle to it. The cross
    // product gives the binormal's line, and across decides which way along it v grows.
    const N5mVector tangent = Unit(along - normal * normal.DotWith(along)), upright = Cross(normal, tangent);
    return {corner.position, normal,  corner.u,
            corner.v,        tangent, upright * (upright.DotWith(across) < 0 ? -1.0f : 1.0f)};
}

} // namespace

MeshShape MakeMesh(const Shape& shape, double crease) {
    const std::vector<Face> faces(shape.triangles.begin(), shape.triangles.end());
    std::map<Place, std::vector<Meeting>> meetings;
    for (std::size_t i = 0; i < faces.size(); ++i)
        for (const Corner& corner : shape.triangles[i])
            meetings[PlaceOf(corner.position)].push_back({&faces[i], &corner});

    const auto leastCosine = static_cast<float>(std::cos(crease * pi / 180));
    // The key is the whole MeshVertex, so corners share a vertex only if position, normal, texture
    // and both directions agree after rounding.
    std::map<std::array<float, 14>, std::uint16_t> known;
    MeshShape mesh;
    for (std::size_t i = 0; i < faces.size(); ++i) {
        auto& indices = mesh.triangles.emplace_back();
        for (std::size_t j = 0; j < 3; ++j) {
            const Corner& corner = shape.triangles[i][j];
            auto values = std::bit_cast<std::array<float, 14>>(
                MakeVertex(corner, faces[i], meetings[PlaceOf(corner.position)], leastCosine));
            for (float& value : values) // a millimetre is fine enough, and short to write
                value = std::round(value * 1000) / 1000 + 0.0f;
            const auto [place, isNew] =
                known.try_emplace(values, static_cast<std::uint16_t>(mesh.vertices.size()));
            if (isNew)
                mesh.vertices.push_back(std::bit_cast<MeshVertex>(values));
            // Indices have 16 bits, and checking after each corner stops the work before a number
            // can wrap round.
            if (mesh.vertices.size() > 65535)
                throw std::runtime_error("a mesh has too many vertices: make two of it");
            indices[j] = place->second;
        }
    }
    return mesh;
}
