/*
 * Makes the clothed body of one person: a mesh bound to bones, in several levels of detail, and
 * the picture that covers it. A fine mesh is taken once from the figure's distance field, with
 * arms and legs spread, and every level of the cloth picks its triangles from it. Their corners
 * are unrolled into areas of the picture and folded out of the spread pose, and all levels share
 * one list of vertices. Hands, glass, collar and bow are appended to levels that must already
 * exist. The picture is painted from the fine mesh, so it does not depend on how far the levels
 * were simplified.
 */
#include "content/make/bodies.h"

#include "content/make/clothes.h"
#include "content/make/collars.h"
#include "content/make/painter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

using namespace skeleton;

namespace {

constexpr float Cell = 0.0145f, Finest = 0.0022f; // metres
constexpr int PictureWidth = 1024, PictureHeight = 512;

// Where the trunk and the limbs lie in the picture. Each is rolled off, and what reaches over its cut goes on
// behind it.
enum Part { Trunk, LeftArm, RightArm, LeftLeg, RightLeg, PartCount };
// In fractions of the whole picture, so 0.5 is 512 pixels across but 256 pixels up.
struct Area {
    float left, bottom, width, height;
};
// In the order of Part, which is used as the index. FillArea paints 4 pixels beyond an area, so
// neighbours need that distance: the bow is painted up to row 105 and the collar starts at row
// 106.
constexpr Area Areas[PartCount] = {{0.002f, 0.47f, 0.556f, 0.526f},
                                   {0.562f, 0.47f, 0.216f, 0.526f},
                                   {0.782f, 0.47f, 0.216f, 0.526f},
                                   {0.002f, 0.004f, 0.3f, 0.46f},
                                   {0.306f, 0.004f, 0.3f, 0.46f}},
               CollarArea{0.616f, 0.215f, 0.38f, 0.244f}, SkinArea{0.64f, 0.03f, 0.18f, 0.16f},
               BowArea{0.86f, 0.11f, 0.125f, 0.09f},
               GlassAreas[]{{0.86f, 0.02f, 0.05f, 0.07f}, {0.93f, 0.02f, 0.05f, 0.07f}};
// A full turn takes only 1 / 1.15 of an area's width. For the trunk that is 495 of 569 pixels; the
// other 74 repeat the start of the turn, for triangles that reach over the cut.
constexpr float Room = 1.15f;     // for what goes on
constexpr float TrunkEnd = 0.78f; // where it ends below

// Around and up are places within a part's area, before Room is taken off. The directions belong
// to the spread pose and need not be at right angles to the surface; VertexAt sees to that.
struct Unrolled {
    float around, up;        // from 0 to 1
    N5mVector across, along; // their directions in space
};

// The trunk is unrolled around an upright axis and by the height in the cloth instead of plain z.
// Its cut is where x is 0 and y lies below the axis; the middle of the area is on the opposite
// side.
Unrolled Unroll(Part part, const N5mVector& at) {
    constexpr float turn = 2 * 3.14159265f;
    if (part == Trunk) {
        const float y = at.y + 0.01f;
        constexpr float step = 0.001f;
        // ClothHeight is no straight measure, so the direction in which it grows is found by going
        // a millimetre aside and a millimetre up and taking the differences.
        const float up = ClothHeight(at), aside = ClothHeight(at + N5mVector{step, 0, 0}) - up;
        return {0.5f + std::atan2(at.x, y) / turn, (up - TrunkEnd) / (1.51f - TrunkEnd), Unit({y, -at.x, 0}),
                Unit({aside, 0, ClothHeight(at + N5mVector{0, 0, step}) - up})};
    }
    // Left limbs are mirrored to the right side, so one frame serves both and both are laid out
    // alike in their areas. The two directions are mirrored back afterwards, or they would point
    // to the wrong side of the body.
    const bool isArm = part == LeftArm || part == RightArm, isLeft = part == LeftArm || part == LeftLeg;
    const LimbFrame& frame = isArm ? Figure::Arm : Figure::Leg;
    const N5mVector q = frame.Measure({isLeft ? -at.x : at.x, at.y, at.z});
    const float first = isArm ? -0.08f : -0.06f, last = isArm ? 0.525f : Figure::Sole + 0.002f;
    N5mVector across = Unit(N5mVector{0, q.y, 0} - frame.out * q.z), along = -frame.along;
    if (isLeft)
        across.x *= -1, along.x *= -1;
    // Up falls as q.x grows. On an arm, q.x = 0 gives 0.525 / 0.605 = 0.87, and the far end at
    // 0.525 gives 0.
    return {0.5f + std::atan2(q.z, q.y) / turn, (last - q.x) / (last - first), across, along};
}

// Serves for one body: the constructor makes the fine mesh, and Make may be called once, as it
// moves the result out. Two pairs of lists must keep the same length and order: fine.vertices with
// arms, and made.vertices with made.holds. Indices have 16 bits, so neither list of vertices may
// outgrow them.
class BodyMaker {
public:
    BodyMaker(const Look& look, const Outfit& outfit)
        : look(look)
        , outfit(outfit)
        , figure(outfit) {
        // A caller is only meshed from a height of 1.3 upwards and gets no hems and no hands.
        constexpr FieldBox whole{{-0.66f, -0.22f, -0.015f}, {0.66f, 0.26f, 1.5f}},
            shoulders{{-0.27f, -0.22f, 1.3f}, {0.27f, 0.26f, 1.5f}};
        fine = MeshField([this](const N5mVector& at) { return figure.Measure(at); },
                         look.isCaller ? shoulders : whole, Cell);
        for (const MeshVertex& vertex : fine.vertices)
            arms.push_back(figure.ArmPart(vertex.position));
        // Must be taken before the hems are appended. From here on vertices belong to hems, and as
        // no triangle mixes the two, looking at its first corner is enough to tell them apart.
        firstOfHems = fine.vertices.size();
        if (!look.isCaller)
            AddHems();
    }

    // Gives one level more than there are errors: the first is made with Finest, and level n
    // belongs to errors[n - 1]. AddStiff counts on this.
    DressedBody Make(std::span<const float> errors) {
        MeshTriangles cloth, hems;
        for (const auto& triangle : fine.triangles)
            (triangle[0] < firstOfHems ? cloth : hems).push_back(triangle);
        // Each level goes on from the triangles the last one left, not from the fine mesh. The
        // errors are therefore expected to grow.
        const auto addLevel = [&](float error) {
            MeshTriangles& level = made.levels.emplace_back();
            cloth = Simplified({fine.vertices, cloth}, error);
            AddTriangles(cloth, level);
            // Coarser levels go without hems. With the sum below, that begins at errors above
            // 0.0035, since 0.0035 * 2 + 0.001 = 0.008.
            constexpr float far = 0.008f;
            if (error > far)
                return;
            hems = Simplified({fine.vertices, hems}, error / 4); // they are thin
            AddTriangles(hems, level);
        };
        addLevel(Finest);
        for (const float error : errors)
            addLevel(error * 2 + 0.001f);
        // From here on shapes are added to all levels at once, so every level must have been made
        // before.
        for (const bool isLeft : {true, false})
            if (!look.isCaller)
                AddHand(isLeft, errors);
        if (look.drink.a > 0)
            AddGlass(errors);
        AddCollar(errors);
        PaintPicture();
        return std::move(made);
    }

private:
    void AddHems() {
        const MeshShape hems = MakeHems(figure, outfit);
        // The hems count their vertices from 0. The offset has to be read before theirs are
        // appended.
        const auto first = fine.vertices.size();
        for (const auto& [a, b, c] : hems.triangles)
            fine.triangles.push_back({static_cast<std::uint16_t>(first + a),
                                      static_cast<std::uint16_t>(first + b),
                                      static_cast<std::uint16_t>(first + c)});
        for (const MeshVertex& vertex : hems.vertices) {
            fine.vertices.push_back(vertex);
            arms.push_back(figure.ArmPart(vertex.position));
        }
    }

    // A triangle belongs to one part as a whole, by the mean of its corners: arm values of 1, 1
    // and 0 give 0.67 and make it an arm, 1, 0 and 0 do not. The sum of x decides the side.
    Part PartOf(const std::array<std::uint16_t, 3>& triangle) const {
        float arm = 0, leg = 0, x = 0, lowest = 9;
        for (const std::uint16_t corner : triangle) {
            const N5mVector& at = fine.vertices[corner].position;
            arm += arms[corner] / 3;
            leg += Figure::LegPart(at) / 3;
            x += at.x;
            lowest = std::min(lowest, at.z);
        }
        // Arms are asked first, so that an arm reaching below TrunkEnd does not count as a leg.
        return arm > 0.5f                        ? (x < 0 ? LeftArm : RightArm)
               : leg > 0.5f || lowest < TrunkEnd ? (x < 0 ? LeftLeg : RightLeg)
                                                 : Trunk;
    }

    void AddTriangles(const MeshTriangles& triangles, MeshTriangles& level) {
        for (const auto& triangle : triangles) {
            const Part part = PartOf(triangle);
            std::array<float, 3> around;
            std::ranges::transform(triangle, around.begin(), [&](std::uint16_t corner) {
                return Unroll(part, fine.vertices[corner].position).around;
            });
            // No triangle is as wide as half a turn, so a greater spread means that it crosses the
            // cut. With 0.95, 0.98 and 0.03 the last corner is placed at 1.03, beside the others,
            // instead of stretching the triangle back over the whole area.
            const bool isCut = std::ranges::max(around) - std::ranges::min(around) > 0.5f;
            auto& corners = level.emplace_back();
            for (std::size_t i = 0; i < 3; ++i)
                corners[i] = VertexAt(triangle[i], part, isCut && around[i] < 0.5f);
        }
    }

    // One corner of the fine mesh can become several vertices, as its texture coordinates differ
    // by part and by side of the cut. Since known is kept between levels, a coarser level finds
    // the vertices of the finer ones again and adds only what is new.
    std::uint16_t VertexAt(std::uint16_t corner, Part part, bool isBehindCut) {
        const auto [entry, isNew] =
            known.try_emplace({corner, part, isBehindCut}, static_cast<std::uint16_t>(made.vertices.size()));
        if (isNew) {
            const auto& [at, normal, u, v, tangent, binormal] = fine.vertices[corner];
            const auto [around, up, across, along] = Unroll(part, at);
            const auto& area = Areas[part];
            const Joint joint = figure.JointOf(at);
            // Directions are folded with the same joint as the place, but by the other mode of
            // Fold, and brought back to length 1.
            const auto turn = [&](const N5mVector& way) { return Unit(Figure::Fold(way, joint, true)); };
            // Across and along lose their share along the normal before folding, so that they lie
            // in the surface.
            made.vertices.push_back({Figure::Fold(at, joint, false), turn(normal),
                                     area.left + area.width * (around + (isBehindCut ? 1.0f : 0.0f)) / Room,
                                     area.bottom + area.height * up,
                                     turn(across - normal * normal.DotWith(across)),
                                     turn(along - normal * normal.DotWith(along))});
            // One for each vertex just added: two bones whose weights sum to 1.
            made.holds.push_back(
                {{static_cast<std::uint8_t>(joint.first), static_cast<std::uint8_t>(joint.second)},
                 {joint.part, 1 - joint.part, 0}});
        }
        return entry->second;
    }

    void AddHand(bool isLeft, std::span<const float> errors) {
        constexpr float rolledUp = 0.4f;
        // Only the right hand can hold a glass, by the same test on the drink that lets Make add
        // one. A forearm is asked for where the sleeve is below 0.4.
        const MeshShape& hand = HandOf({isLeft, !isLeft && look.drink.a > 0, outfit.sleeve < rolledUp});
        AddStiff(PaintedFrom(SkinArea, hand), isLeft ? ForearmL : ForearmR, errors);
    }

    void AddCollar(std::span<const float> errors) {
        MeshShape collar = MakeCollar(figure, outfit);
        // The collar comes in measures of cloth and is brought to 0 to 1 for PaintedFrom.
        // PaintPicture multiplies by the same factors before it asks the tailor, so both places
        // must change together.
        for (MeshVertex& vertex : collar.vertices) {
            vertex.u /= CollarCloth::Around;
            vertex.v /= CollarCloth::Layers * CollarCloth::Across;
        }
        AddStiff(PaintedFrom(CollarArea, collar), Chest, errors);
        if (outfit.bow)
            AddStiff(PaintedFrom(BowArea, MakeBow()), Chest, errors);
    }

    // Texture coordinates from 0 to 1 become places in an area of the picture.
    static MeshShape PaintedFrom(const Area& area, MeshShape shape) {
        // The shape was taken by value: HandOf lends its shape to others, which must not be
        // changed here.
        for (MeshVertex& vertex : shape.vertices) {
            vertex.u = area.left + area.width * vertex.u;
            vertex.v = area.bottom + area.height * vertex.v;
            // Level and at right angles to the normal. The small z keeps it from being zero where
            // the normal points straight up or down.
            vertex.tangent = Unit({vertex.normal.y, -vertex.normal.x, 0.001f});
            vertex.normal.Cross(vertex.binormal, vertex.tangent);
        }
        return shape;
    }

    void AddGlass(std::span<const float> errors) {
        std::vector<MeshShape> shapes = MakeGlass();
        // The order of the shapes picks the area, and the drink comes first in both. There must
        // not be more shapes than GlassAreas. All vertices of a shape get the middle of its area,
        // so each has a single colour.
        for (std::size_t i = 0; i < shapes.size(); ++i) {
            const auto& [left, bottom, width, height] = GlassAreas[i];
            for (MeshVertex& vertex : shapes[i].vertices) {
                vertex.u = left + width / 2;
                vertex.v = bottom + height / 2;
            }
            AddStiff(shapes[i], ForearmR, errors);
        }
    }

    // What hangs on one bone.
    void AddStiff(const MeshShape& shape, Bone bone, std::span<const float> errors) {
        // Appends to vertices and holds alike, with the same hold for all of the shape. The shape
        // is already in its final place, so nothing is folded.
        const auto first = made.vertices.size();
        made.vertices.insert(made.vertices.end(), shape.vertices.begin(), shape.vertices.end());
        made.holds.resize(made.vertices.size(), {{static_cast<std::uint8_t>(bone)}});
        MeshTriangles triangles = shape.triangles;
        for (std::size_t level = 0; level < made.levels.size(); ++level) {
            // The first level takes the shape as it is; later ones simplify what the last one
            // left. An error of 0.005 becomes 0.007 here, but 0.011 for the cloth.
            if (level > 0)
                triangles = Simplified({shape.vertices, triangles}, errors[level - 1] * 1.4f);
            for (const auto& [a, b, c] : triangles)
                made.levels[level].push_back({static_cast<std::uint16_t>(first + a),
                                              static_cast<std::uint16_t>(first + b),
                                              static_cast<std::uint16_t>(first + c)});
        }
    }

    // ---- The picture

    struct Texel {
        // Place and normal of the cloth in the spread pose, mixed from the corners of a triangle.
        N5mVector at, normal;
        float open = -1; // less than 0: nothing lies here
    };

    // Works in an order that matters: first the fine mesh is laid into texels, then the tailor
    // colours them, light is added, colours grow over the edges, and last the small areas are
    // painted over whatever is there.
    void PaintPicture() {
        std::vector<float> open;
        for (const auto& vertex : fine.vertices) {
            // Looks outwards at three distances for other surfaces. If 0.04 away the nearest one
            // is only 0.02 off, that step counts 0.5; open cloth counts 1 at each, a deep fold
            // close to 0.
            float sum = 0;
            for (const float away : {0.015f, 0.04f, 0.09f})
                sum += std::clamp(figure.Measure(vertex.position + vertex.normal * away) / away, 0.0f, 1.0f);
            open.push_back(sum / 3);
        }
        // FillTriangle overwrites, so what is borrowed from neighbours is laid first and what is a
        // part's own comes last. The borrowed rim is needed because a simplified triangle can fall
        // to another part than the fine ones it replaced.
        texels.assign(PictureWidth * PictureHeight, {});
        // Parts go on a little beyond their edges, under what is their own.
        for (const bool isOwn : {false, true})
            for (const auto& triangle : fine.triangles) {
                const Part own = PartOf(triangle);
                const N5mVector &at = fine.vertices[triangle[0]].position,
                                &normal = fine.vertices[triangle[0]].normal;
                // Leaves out the inner wall of the neck: high up, with a normal that points
                // towards the axis. Otherwise it would cover the outside, which is unrolled to the
                // same place.
                if (at.z > 1.43f && normal.x * at.x + normal.y * (at.y + 0.018f) < 0)
                    continue; // the opening for the neck looks as what is round it
                if (triangle[0] >= firstOfHems)
                    continue; // they look as what is below them
                if (isOwn) {
                    FillTriangle(triangle, own, open);
                    continue;
                }
                const float arm = arms[triangle[0]], leg = Figure::LegPart(at);
                if (own != Trunk && std::max(arm, leg) < 0.98f)
                    FillTriangle(triangle, Trunk, open);
                if (own == Trunk && arm > 0.02f)
                    FillTriangle(triangle, at.x < 0 ? LeftArm : RightArm, open);
                if (own == Trunk && leg > 0.02f)
                    FillTriangle(triangle, at.x < 0 ? LeftLeg : RightLeg, open);
            }
        const auto colourOf = [](const ModelColour& colour) {
            const auto part = [](std::uint8_t value) { return static_cast<float>(value) / 255; };
            return Colour{part(colour.r), part(colour.g), part(colour.b), part(colour.a)};
        };
        const Colour skin = colourOf(look.skin);
        const Tailor tailor(figure, outfit, skin);
        std::vector<Colour> colours(texels.size(), outfit.trousers * 0.6f); // between the legs, too
        std::vector<float> heights(texels.size(), 0);
        for (std::size_t i = 0; i < texels.size(); ++i)
            if (texels[i].open >= 0) {
                const Cloth cloth = tailor.Paint(texels[i].at, texels[i].normal, texels[i].open);
                colours[i] = cloth.colour;
                heights[i] = cloth.height;
            }
        // Light needs real places on both sides of a texel, so it comes before GrowOver, which
        // marks texels as filled without giving them a place. This way the grown colours are lit
        // as well.
        LightHeights(heights, colours);
        GrowOver(colours);
        // The hand's texture coordinates are not places but values, so this area is a table of
        // skin colours by light and redness.
        FillArea(SkinArea, colours, [&](float u, float v) { return PaintHand(skin, u, v); });
        FillArea(CollarArea, colours, [&](float u, float v) {
            return tailor.PaintCollar(u * CollarCloth::Around, v * CollarCloth::Layers * CollarCloth::Across);
        });
        FillArea(BowArea, colours, [&](float u, float v) { return tailor.PaintBow(u, v); });
        FillArea(GlassAreas[0], colours, [&](float, float) { return colourOf(look.drink); });
        FillArea(GlassAreas[1], colours, [](float, float) { return Colour{0.67f, 0.76f, 0.79f, 0.94f}; });
        made.picture = TxbFile(TgaFile(PictureWidth, PictureHeight, colours), look.isCaller ? 1 : 0);
    }

    // Draws one triangle of the fine mesh into the area of a part, which need not be its own.
    void FillTriangle(const std::array<std::uint16_t, 3>& triangle, Part part,
                      const std::vector<float>& open) {
        const auto& area = Areas[part];
        std::array<N5mVector, 3> places;
        for (std::size_t i = 0; i < 3; ++i) {
            const Unrolled unrolled = Unroll(part, fine.vertices[triangle[i]].position);
            places[i] = {unrolled.around, unrolled.up, 0};
        }
        const auto [first, last] = std::ranges::minmax(places, {}, &N5mVector::x);
        if (last.x - first.x > 0.5f)
            for (N5mVector& place : places)
                place.x += place.x < 0.5f ? 1 : 0;
        // Drawn again a whole turn to either side, to fill the part behind the cut: what lies at
        // 0.1 appears at 1.1 too, and a triangle moved to 1.02 also at 0.02. Copies outside the
        // area are dropped.
        for (const float again : {0.0f, 1.0f, -1.0f}) {
            std::array<N5mVector, 3> p;
            for (std::size_t i = 0; i < 3; ++i)
                p[i] = {(area.left + area.width * (places[i].x + again) / Room) * PictureWidth,
                        (area.bottom + area.height * places[i].y) * PictureHeight, 0};
            const float left = area.left * PictureWidth - 1,
                        right = (area.left + area.width) * PictureWidth + 1;
            const auto [lowX, highX] = std::minmax({p[0].x, p[1].x, p[2].x});
            const auto [lowY, highY] = std::minmax({p[0].y, p[1].y, p[2].y});
            if (highX < left || lowX > right)
                continue;
            // Twice the area, with a sign that cancels out below, so either winding works.
            // Triangles seen edge on are left out, as they would divide by almost 0.
            const float whole = (p[1].x - p[0].x) * (p[2].y - p[0].y) - (p[2].x - p[0].x) * (p[1].y - p[0].y);
            if (std::abs(whole) < 1e-6f)
                continue;
            const int fromX = std::max(static_cast<int>(std::max(lowX, left)), 0),
                      toX = std::min(static_cast<int>(std::min(highX, right)) + 1, PictureWidth - 1),
                      fromY = std::max(static_cast<int>(lowY), 0),
                      toY = std::min(static_cast<int>(highY) + 1, PictureHeight - 1);
            for (int y = fromY; y <= toY; ++y)
                for (int x = fromX; x <= toX; ++x) {
                    const float px = static_cast<float>(x) + 0.5f, py = static_cast<float>(y) + 0.5f;
                    const float b = ((px - p[0].x) * (p[2].y - p[0].y) - (p[2].x - p[0].x) * (py - p[0].y)) /
                                    whole,
                                c = ((p[1].x - p[0].x) * (py - p[0].y) - (px - p[0].x) * (p[1].y - p[0].y)) /
                                    whole,
                                a = 1 - b - c;
                    // A little beyond the edges, so that no pixels stay empty between neighbours.
                    constexpr float edge = -0.02f;
                    if (a < edge || b < edge || c < edge)
                        continue;
                    const auto mix = [&](auto&& of) {
                        return of(triangle[0]) * a + of(triangle[1]) * b + of(triangle[2]) * c;
                    };
                    // Beyond an edge the mix can fall below 0, which would mean that nothing lies
                    // here, so open is held at 0 or more.
                    texels[static_cast<std::size_t>(y * PictureWidth + x)] = {
                        mix([&](std::uint16_t i) { return fine.vertices[i].position; }),
                        mix([&](std::uint16_t i) { return fine.vertices[i].normal; }),
                        std::max(mix([&](std::uint16_t i) { return open[i]; }), 0.0f)};
                }
        }
    }

    // Light from above falls on folds and seams. It is painted: bumps would cost a room more than all else of
    // him.
    void LightHeights(const std::vector<float>& heights, std::vector<Colour>& colours) const {
        // Height per metre of cloth. Neighbours in the picture may be far apart on the body or in
        // the same place; such pairs count as flat.
        const auto slope = [&](std::size_t before, std::size_t after) {
            if (texels[before].open < 0 || texels[after].open < 0)
                return 0.0f;
            const float way = (texels[after].at - texels[before].at).Length();
            return way > 0.0005f && way < 0.02f
                       ? std::clamp((heights[after] - heights[before]) / way, -0.8f, 0.8f)
                       : 0.0f;
        };
        // Leaves out the first and last row, which lack a neighbour. What rises towards the top
        // faces down and gets darker: a slope of 0.8 leaves 0.4 of the colour, one of -0.8 makes
        // it 1.6.
        for (std::size_t i = PictureWidth; i + PictureWidth < texels.size(); ++i) {
            const float light =
                1 - 0.75f * slope(i - PictureWidth, i + PictureWidth) - 0.25f * slope(i - 1, i + 1);
            colours[i] = colours[i] * light;
        }
    }

    // Smaller pictures mix what lies side by side.
    void GrowOver(std::vector<Colour>& colours) {
        // Each round adds one pixel, so colours reach 6 pixels beyond the cloth. New texels are
        // gathered first and filled afterwards, or a single round would run on along the row.
        for (int round = 0; round < 6; ++round) {
            std::vector<std::pair<std::size_t, std::size_t>> grown;
            for (std::size_t i = PictureWidth; i + PictureWidth < texels.size(); ++i)
                if (texels[i].open < 0)
                    for (const std::size_t beside : {i - 1, i + 1, i - PictureWidth, i + PictureWidth})
                        if (texels[beside].open >= 0) {
                            grown.emplace_back(i, beside);
                            break;
                        }
            for (const auto& [to, from] : grown) {
                colours[to] = colours[from];
                texels[to].open = 0;
            }
        }
    }

    // With places from 0 to 1, a little beyond the edges too.
    template <class Paint>
    static void FillArea(const Area& area, std::vector<Colour>& colours, Paint paint) {
        // Paint is therefore also asked for places slightly below 0 and above 1 and has to cope
        // with them. An area must begin at least 4 pixels from the left side, as left is not
        // clamped.
        constexpr int beyond = 4; // pixels
        const int left = static_cast<int>(area.left * PictureWidth) - beyond,
                  right = static_cast<int>((area.left + area.width) * PictureWidth) + beyond,
                  bottom = static_cast<int>(area.bottom * PictureHeight) - beyond,
                  top = static_cast<int>((area.bottom + area.height) * PictureHeight) + beyond;
        for (int y = std::max(bottom, 0); y < std::min(top, PictureHeight); ++y)
            for (int x = left; x < std::min(right, PictureWidth); ++x)
                colours[static_cast<std::size_t>(y * PictureWidth + x)] =
                    paint(((static_cast<float>(x) + 0.5f) / PictureWidth - area.left) / area.width,
                          ((static_cast<float>(y) + 0.5f) / PictureHeight - area.bottom) / area.height);
    }

    // Open: how much light comes there.
    static Colour PaintHand(const Colour& skin, float open, float redness) {
        // Redness serves twice: up to 0.75 the skin reddens, which takes 14% of green and 16% of
        // blue, and between 0.8 and 0.95 it turns into nail, where alpha rises from 0.12 to 0.42.
        const float light = 0.5f + 0.5f * std::clamp(open, 0.0f, 1.0f),
                    red = std::clamp(redness / 0.75f, 0.0f, 1.0f), nail = Ramp(0.8f, 0.95f, redness);
        Colour colour = skin * light;
        colour.g *= 1 - 0.14f * red;
        colour.b *= 1 - 0.16f * red;
        colour = Mix(colour, {std::min(skin.r * 1.12f, 1.0f), skin.g * 1.02f, skin.b * 1.04f, 1}, nail);
        colour.a = 0.12f + 0.3f * nail;
        return colour;
    }

    // Both are only referred to and must outlive the maker.
    const Look& look;
    const Outfit& outfit;
    const Figure figure;
    MeshShape fine;          // with spread arms and legs
    std::vector<float> arms; // how much its vertices belong to one
    std::size_t firstOfHems;
    // From a fine corner, its part and its side of the cut to the index in made.vertices.
    std::map<std::tuple<std::uint16_t, Part, bool>, std::uint16_t> known;
    std::vector<Texel> texels;
    DressedBody made;
};

} // namespace

// Kept in one expression: should OutfitOf return a temporary, it lives until Make is done.
DressedBody DressBody(const Look& look, std::span<const float> errors) {
    return BodyMaker(look, OutfitOf(look.name)).Make(errors);
}
