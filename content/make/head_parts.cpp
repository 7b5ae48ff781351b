/*
 * Builds the loose pieces of a head, its upper lids, eyeballs, teeth and ears, as vertices and
 * triangles in a Net. Each function lays its points out in loops, gives every point a place, a
 * normal, a spot in its own area of the head's picture and the bone it hangs on, and lets AddLines
 * join neighbouring loops. Those spots must agree with what HeadPainter paints there.
 * MakeEyesAndTeeth fills a Net of its own, while lids and ears go into the one their caller
 * brings.
 */
#include "content/make/head_net.h"

#include <cmath>

// Lids, ears, eyes and teeth.

using namespace skeleton;

// What closes when somebody blinks: a part of a ball, whose edge has lashes.
void AddUpperLid(Net& net, float side) {
    constexpr int columns = 14, rows = 7;
    // The lid's ball is 0.0012 larger than EyeSize. AddEyeball adds at most 0.0002 for the cornea,
    // so a gap of 0.001 remains and the eye does not poke through.
    constexpr float half = 1.3f, over = 0.0012f;
    const float lashes = net.head.face.features.isMan ? 0.0018f : 0.0045f;
    const PictureArea& area = head_picture::Lids[side > 0];
    N5mVector eye = Eye;
    eye.x *= side;
    std::vector<Loop> lines;
    // Row -1 holds the tips of the lashes, row 0 the lid's edge, and the rows above climb 1.5
    // radians over the ball.
    for (int row = -1; row <= rows; ++row) {
        Loop line;
        for (int column = 0; column <= columns; ++column) {
            // At the outermost columns turn is 1.3, beyond 1.25, so the root would be taken of a
            // negative number; max makes the arch 0 there. In the middle the arch is 1 and the
            // edge lies at 0.33 + 0.1 * eyes, which is 0.17 below the top of the opening in
            // LidEdge.
            const float across = 2 * static_cast<float>(column) / columns - 1, turn = half * across,
                        arch = std::sqrt(std::max(1 - std::pow(std::abs(turn) / 1.25f, 2.2f), 0.0f)),
                        edge = (0.37f + 0.1f * net.head.face.features.eyes) * arch -
                               0.04f, // to the side, as lids go
                up = edge + (row < 0 ? 0.09f * arch : 1.5f * static_cast<float>(row) / rows);
            const float radius = HeadShape::EyeSize + over + (row < 0 ? lashes * arch : 0);
            const N5mVector way{std::sin(turn), std::cos(turn) * std::cos(up), std::cos(turn) * std::sin(up)};
            // PaintLid paints the colour of lashes up to about 0.22 or 0.25. The edge, at 0.2, is
            // therefore still dark, and the next row, at about 0.31, is already skin.
            const float high = row < 0 ? 0.02f : 0.2f + 0.75f * static_cast<float>(row) / rows;
            line.push_back(net.Add(eye + way * radius, way, area.At((across + 1) / 2, high), {{Lids}}));
        }
        lines.push_back(line);
    }
    // The lashes are a strip of their own, but it shares the vertices of row 0 with the lid, so
    // both stay joined when the lid turns.
    net.AddLines({lines[0], lines[1]}, false); // lashes
    lines.erase(lines.begin());
    net.AddLines(lines, false);
}

void AddEyeball(Net& net, float side) {
    constexpr int rings = 9, sides = 20;
    const PictureArea& area = head_picture::Eyes[side > 0];
    const Bone bone = side < 0 ? EyeL : EyeR;
    const N5mVector eye = Bones[bone].place;
    std::vector<Loop> lines;
    for (int ring = 0; ring <= rings; ++ring) {
        // Angles are measured from straight ahead, so the rings cover nearly the front half of the
        // ball. Starting at 0.001 keeps the first ring from shrinking to a point.
        const float part = static_cast<float>(ring) / rings, angle = 0.001f + 1.5f * part;
        Loop line;
        for (int i = 0; i < sides; ++i) {
            const float turn = 2 * Pi * static_cast<float>(i) / sides;
            const N5mVector way{std::sin(angle) * std::cos(turn), std::cos(angle),
                                std::sin(angle) * std::sin(turn)};
            // The bulge is almost flat over the pupil and gone by about 0.7, a little outside the
            // iris that PaintEye ends at 0.51.
            const float cornea = 0.0002f * std::exp(-std::pow(angle / 0.45f, 4.0f));
            // The last ring lies at 0.47 of the area's size from its middle. PaintEye turns that
            // back into an angle with 0.94 and 1.5, so these numbers change together.
            line.push_back(
                net.Add(eye + way * (HeadShape::EyeSize + cornea), way,
                        area.At(0.5f + 0.47f * part * std::cos(turn), 0.5f + 0.47f * part * std::sin(turn)),
                        {{static_cast<std::uint8_t>(bone)}}));
        }
        lines.push_back(line);
    }
    net.AddLines(lines, true, true);
}

void AddTeeth(Net& net) {
    constexpr int columns = 10;
    for (const float up : {1.0f, -1.0f}) {
        std::vector<Loop> lines(2);
        for (int i = 0; i <= columns; ++i) {
            const float across = 2 * static_cast<float>(i) / columns - 1;
            const N5mVector at{0.0185f * across, 0.0865f - 0.012f * across * across,
                               Bones[Mouth].place.z + up * 0.0001f};
            // The upper row hangs on the head and the lower one on the lower lip, which parts them
            // when the mouth opens.
            const Hold hold{{static_cast<std::uint8_t>(up > 0 ? Head : LowerLip)}};
            const N5mVector normal = Unit({across * 0.7f, 1, 0});
            lines[0].push_back(net.Add(at - N5mVector{0, 0, up * (up > 0 ? 0.0045f : 0.001f)}, normal,
                                       head_picture::Teeth.At((across + 1) / 2, up > 0 ? 0.5f : 0.45f),
                                       hold));
            lines[1].push_back(net.Add(at + N5mVector{0, 0, up * 0.007f}, normal,
                                       head_picture::Teeth.At((across + 1) / 2, up > 0 ? 1 : 0.0f), hold));
        }
        // In the lower row the second line lies below the first instead of above it, so its
        // triangles have to be turned over.
        net.AddLines(lines, false, up < 0);
    }
}

// ---- Ears: a shell with a rim, a second fold and a hollow

void AddEar(Net& net, float side) {
    constexpr int sides = 26;
    // From the hollow in the middle outwards and round the rim to the back: how far out, how far from the
    // head.
    constexpr struct {
        float out, away;
    } profile[] = {{0.02f, 0.001f},  {0.28f, 0.0015f}, {0.42f, 0.0055f}, {0.58f, 0.0075f},
                   {0.72f, 0.0055f}, {0.86f, 0.0085f}, {0.96f, 0.0098f}, {1, 0.0075f},
                   {0.93f, 0.005f},  {0.6f, -0.001f},  {0.45f, -0.008f}};
    const PictureArea& area = head_picture::Ears[side > 0];
    const float size = (net.head.face.features.isMan ? 0.95f : 0.87f) + 0.12f * net.head.face.features.ears;
    // PlaceOf only supplies the row that belongs to the ear's height; Find then gives the spot on
    // the skin, a little behind the exact side.
    const N5mVector root = net.head.Find({side * (Pi / 2 + 0.02f), net.head.PlaceOf({0.07f, 0, 1.622f}).row});
    // Away from the head at the back
    const N5mVector ahead = Unit({-0.3f * side, 0.9f, 0.16f}), up = Unit({0.12f * side, -0.16f, 0.98f});
    N5mVector out;
    ahead.Cross(out, up);
    // The cross product points to the same side for both ears, so it is turned round where it
    // would lead into the head.
    out = out * (out.x * side > 0 ? 1.0f : -1.0f);
    std::vector<Loop> rings;
    for (const auto& [part, away] : profile) {
        Loop ring;
        for (int i = 0; i < sides; ++i) {
            const float angle = 2 * Pi * static_cast<float>(i) / sides, s = std::sin(angle),
                        c = std::cos(angle);
            // Wide above, a lobe below
            const float wide = 0.0165f * (1 + 0.28f * s) * (c > 0 ? 0.72f : 1.0f),
                        high = s > 0 ? 0.03f : 0.031f;
            const bool isFront = c > 0.55f; // there it goes into the cheek
            const float rise = isFront ? away * 0.35f : away * (s < -0.75f ? 0.7f : 1.0f);
            // The last ring has away -0.008, which with 0.005 added ends 0.003 behind the root, so
            // the shell's back edge is sunk.
            const N5mVector at =
                root + (ahead * (wide * part * c) + up * (high * part * s) + out * (rise + 0.005f)) * size;
            // rings.size() is the number of the present ring: 0 to 7 run outwards to the rim, and
            // the later ones keep the rim's colour.
            const float shown = rings.size() < 8 ? part : 1; // the back is plain
            ring.push_back(
                net.Add(at, out, area.At(0.5f + 0.48f * shown * c, 0.5f + 0.48f * shown * s), {{Head}}));
        }
        rings.push_back(ring);
    }
    net.AddLines(rings, true, side < 0);
    // Normals from its triangles
    auto& vertices = net.made.back().shape.vertices;
    // This starts afresh for all vertices of the Net's last part, not only those added here.
    for (MeshVertex& vertex : vertices)
        vertex.normal = {};
    for (const auto& [a, b, c] : net.made.back().shape.triangles) {
        // The product is not shortened to length 1, so large triangles count for more in the sum.
        // The final minus sign belongs to the winding chosen in AddLines; change both or neither.
        N5mVector normal;
        (vertices[b].position - vertices[a].position)
            .Cross(normal, vertices[c].position - vertices[a].position);
        for (const std::uint16_t corner : {a, b, c})
            vertices[corner].normal += normal;
    }
    for (MeshVertex& vertex : vertices)
        vertex.normal = Unit(vertex.normal) * -1;
}

std::vector<HeadPart> MakeEyesAndTeeth(const HeadShape& head) {
    Net net(head);
    // The teeth go in before the first BeginPart, so they come first in the result, then the left
    // eye and the right one, each as a part that can turn by itself.
    AddTeeth(net);
    for (const float side : {-1.0f, 1.0f}) {
        net.BeginPart();
        AddEyeball(net, side);
    }
    return net.made;
}
