/*
 * Grows hair, beard and moustache as separate meshes over a head's surface. A cut picks roots on
 * the skin and gives each a comb, a function that says which way hair wants to go at a place; Grow
 * walks from the root along it, and AddLock turns the walked path into a tube with a simpler form
 * for far away. All of them append to one list and draw from one random sequence, so an extra draw
 * or a changed order alters the locks that come later. Lengths are in metres, z is up and y points
 * to the face.
 */
#include "content/make/head_mesh.h"

#include "content/make/distance_field.h"

#include <algorithm>
#include <cmath>
#include <random>

// Locks that grow on a head. Each is a flat tube that ends in a tip.

using namespace skeleton;

namespace {

// Path and out belong together, one direction for each point, and there must be at least two
// points, as AddLock divides by their count less one.
struct Lock {
    std::vector<N5mVector> path, out; // and away from the head
    float width;
    float roundness = 0.45f; // 0 for a flat one
    float fullness = 2.2f;   // how long it stays wide
    bool isOneSided = false; // nobody sees what is below it
    Hold hold{{Head}};
};

struct Growth {
    float length, lift, width; // metres; the lift is over the skin
    // Gives one point more than this; it must be at least 1.
    int steps;
    bool lies = true; // on the head, as far as that goes down
    float fullness = 2.2f;
    bool isOneSided = false;
    Hold hold{{Head}};
};

// Works once: the list isn't emptied, so a second Cut would add to the first. It keeps references
// to the head, which has to outlive it.
class Barber {
public:
    explicit Barber(const HeadShape& head)
        : head(head)
        , style(head.face.hair) {}

    // Bald and cropped heads get no locks here but may still have a beard and a moustache.
    std::vector<HeadPart> Cut() {
        switch (style.cut) {
        case HairStyle::Bald:
        case HairStyle::Crop:
            break;
        case HairStyle::Short:
            CutShort();
            break;
        case HairStyle::Curls:
            CutCurls();
            break;
        case HairStyle::Bob:
        case HairStyle::Long:
            LetFall();
            break;
        case HairStyle::Bun:
            TieBack();
        }
        GrowBeard();
        FillBeard();
        GrowMoustache();
        return made;
    }

private:
    float Random(float from, float to) {
        // Reaches from, but stops a ten-thousandth of the way before to.
        return std::lerp(from, to, static_cast<float>(random() % 10000) / 10000);
    }
    // The body, about, on which long hair lies.
    float FromSkin(const N5mVector& at) const {
        // The smaller of two distances is that to both bodies together: the head and a flattened
        // ball for the shoulders, over which long hair then falls instead of through them.
        return std::min(head.DistanceOf(at), FromBall(at, {0, -0.005f, 1.31f}, {0.225f, 0.115f, 0.165f}));
    }

    using Comb = std::function<N5mVector(const N5mVector& at, float part)>;
    // Along the head as long as it lies on it; it hangs where it is let go.
    void Grow(const N5mVector& root, const Comb& comb, const Growth& growth) {
        // At each point the lock is first set to its height over the skin, then recorded, then
        // turned and moved on. Recording before the correction would leave points inside the head.
        const auto& [length, lift, width, steps, lies, fullness, isOneSided, hold] = growth;
        Lock lock{{}, {}, width, lies ? 0.2f : 0.3f, fullness, isOneSided, hold};
        N5mVector at = root, way = comb(root, 0);
        const float step = length / static_cast<float>(steps);
        for (int i = 0; i <= steps; ++i) {
            const float part = static_cast<float>(i) / static_cast<float>(steps);
            const N5mVector out = head.NormalAt(at);
            // With a lift of 5 mm the root is 0.5 mm under the skin; the full lift is reached
            // after 22 hundredths of the length.
            const float high = lift * std::min(-0.1f + 5 * part, 1.0f), // its root isn't seen
                distance = FromSkin(at);
            const bool isOnHead = lies && at.z > 1.615f;
            // Hair that is too deep is pushed out anywhere, but only hair lying on the head is
            // also drawn back to it. At most 2 cm a step, so that it doesn't kink.
            if (distance < high || isOnHead)
                at += out * std::clamp(high - distance, -0.02f, 0.02f);
            lock.path.push_back(at);
            lock.out.push_back(out);
            // Keeps nearly half of the old direction, so a comb that changes suddenly, as at the
            // parting or below the head, still gives a curve.
            way = Unit(way * 0.45f + Unit(comb(at, part)) * 0.55f);
            if (isOnHead)
                way = Unit(way - out * way.DotWith(out));
            at += way * step;
        }
        AddLock(lock);
    }

    // Lays four vertices round each point, in the order left edge, top, right edge, below. All the
    // triangles count on that order.
    void AddLock(const Lock& lock) {
        // One of eight strips that lie side by side in the picture of locks.
        const int shade = static_cast<int>(random() % 8);
        const std::size_t count = lock.path.size();
        HeadPart& part = made.emplace_back();
        if (lock.isOneSided && made.size() % 2 == 0) // what is painted below looks alike from there
            part.endLevel = FarLevel;
        // These refer into the list of parts and hold until the next part is added, which may move
        // them all.
        auto& [shape, holds] = static_cast<HangingMesh&>(part);
        for (std::size_t i = 0; i < count; ++i) {
            // Half the width: 15 hundredths at the root, full from about 0.29 of the way, then
            // narrowing to the tip. A width of 14 mm with fullness 2.2 gives about 6 mm at the
            // middle. The last 0.2 mm keep the tip from shrinking to a point without area.
            const float part = static_cast<float>(i) / static_cast<float>(count - 1),
                        wide = lock.width *
                                   std::pow(std::max(1 - std::pow(part, lock.fullness), 0.0f), 0.7f) *
                                   (0.15f + 0.85f * std::min(part * 3.5f, 1.0f)) / 2 +
                               0.0002f;
            // From the point before to the one after; at both ends the point itself stands in for
            // the missing neighbour.
            const N5mVector along =
                Unit(lock.path[std::min(i + 1, count - 1)] - lock.path[i > 0 ? i - 1 : 0]);
            N5mVector right;
            along.Cross(right, lock.out[i]);
            right = Unit(right);
            // The recorded direction needn't stand square to the path, so it is made anew from the
            // other two.
            N5mVector out;
            right.Cross(out, along);
            const float thick = 0.5f * lock.roundness * wide;
            const auto add = [&](const N5mVector& away, const N5mVector& normal, float across) {
                // Leaves 6 hundredths of a strip free on both sides, so that the neighbouring
                // lock's colour doesn't come in. The middle of strip 2 is at 2.5 / 8. Roots are at
                // 0.98 and tips at 0.02.
                const N5mVector picture = head_picture::Locks.At(
                    (static_cast<float>(shade) + 0.06f + 0.88f * across) / 8, 0.98f - 0.96f * part);
                shape.vertices.push_back(
                    {lock.path[i] + away, Unit(normal), picture.x, picture.y, right, along});
                holds.push_back(lock.hold);
            };
            // The edges' normals lean outwards by the roundness, so a flat tube is shaded as if it
            // were round.
            add(right * -wide, right * -lock.roundness + out, 0);
            add(out * thick, out, 0.5f);
            add(right * wide, right * lock.roundness + out, 1);
            add(out * (-thick * 0.6f), out, 0.5f); // light goes through hair
        }
        const auto add = [](MeshTriangles& triangles, std::size_t a, std::size_t b, std::size_t c,
                            std::size_t d) {
            // Indices have 16 bits, so a part may not have more than 65536 vertices.
            const auto at = [](std::size_t i) { return static_cast<std::uint16_t>(i); };
            triangles.push_back({at(a), at(b), at(c)});
            triangles.push_back({at(a), at(c), at(d)});
        };
        // A one-sided lock gets the two upper faces only. Its lower vertices stay, because the
        // steps of four depend on them.
        for (std::size_t i = 0; i + 1 < count; ++i)
            for (std::size_t side = 0; side < (lock.isOneSided ? 2u : 4u); ++side) {
                // Leads from the fourth side back to the first.
                const std::size_t next = (side + 1) % 4;
                add(shape.triangles, 4 * i + side, 4 * (i + 1) + side, 4 * (i + 1) + next, 4 * i + next);
            }
        // From far away it is flat, without its root, and has two pieces at most.
        const std::size_t last = 4 * (count - 1), half = count > 4 ? 4 * (count / 2) : last;
        // Joins left and right edges directly, starting at the second point. Nine points give
        // pieces from 1 to 4 and from 4 to 8; four points give a single one from 1 to 3. A lock
        // seen from both sides gets the same piece again, wound the other way.
        for (std::size_t from = 4, to = half; from < last; from = to, to = last) {
            add(part.coarse, from, to, to + 2, from + 2);
            if (!lock.isOneSided)
                add(part.coarse, from + 2, to + 2, to, from);
        }
    }

    N5mVector OnHead(float side, float up) const { // up as an angle from the middle of the skull
        const N5mVector way{std::sin(side) * std::cos(up), std::cos(side) * std::cos(up), std::sin(up)};
        // Starts 15 cm out, beyond the skin, and comes in along the ray by nine tenths of the
        // remaining distance each time, so it nears the surface without a jump through it. A side
        // of 0 is the face, and positive ones go towards positive x.
        N5mVector at = N5mVector{0, -0.01f, 1.66f} + way * 0.15f;
        for (int i = 0; i < 12; ++i)
            at -= way * (0.9f * head.DistanceOf(at));
        return at;
    }

    // To the sides from the parting, and a little ahead at the front.
    void CutShort() {
        for (int row = 0; row < 7; ++row)
            for (int i = 0; i < 13; ++i) {
                // A net of 7 by 13 seen from above, each root shifted within its cell so that no
                // rows show.
                const float y = std::lerp(0.072f, -0.085f, (static_cast<float>(row) + Random(0, 0.6f)) / 7),
                            x = std::lerp(-0.062f, 0.062f, (static_cast<float>(i) + Random(0, 0.8f)) / 13);
                // The skull's middle is at y = -0.01, hence the 0.01. A root straight above it
                // gets a right angle, one 9.2 cm away gets 0. Corners can lie about 10 cm away,
                // where acos would have no answer without the limit.
                const N5mVector at = OnHead(std::atan2(x, y + 0.01f),
                                            std::acos(std::min(std::hypot(x, y + 0.01f) / 0.092f, 1.0f)));
                if (head.AboveHairline(at) < 0.004f)
                    continue;
                const float side = at.x > style.parting ? 1.0f : -1.0f;
                const Comb comb = [&, side](const N5mVector& place, float part) {
                    // In front hair is combed forward, the more so the larger the fringe; further
                    // back it goes backwards.
                    const float ahead = place.y > 0.02f ? 0.55f * (0.3f + style.fringe) : -0.5f;
                    return N5mVector{side * 0.8f, ahead, -0.15f - 0.8f * part * style.fringe};
                };
                Grow(at, comb,
                     {.length = style.length * Random(0.75f, 1.25f),
                      .lift = 0.0035f * Random(0.6f, 1.6f),
                      .width = 0.014f * Random(0.8f, 1.2f),
                      .steps = 4,
                      .isOneSided = true});
            }
    }

    // Little rings; in long ones the hair falls down in waves.
    void CutCurls() {
        const bool isLong = style.length > 0.034f;
        for (int i = 0; i < 150; ++i) {
            // The sine is drawn evenly, not the angle; that spreads roots evenly over a ball
            // instead of crowding them at the crown. The lowest are about 20 degrees below the
            // middle.
            const float up = std::asin(Random(-0.35f, 1)), side = Random(-Pi, Pi);
            const N5mVector at = OnHead(side, up);
            if (head.AboveHairline(at) < (isLong && at.y > 0.05f ? 0.025f : 0.003f))
                continue;
            // Where on the ring it begins, and how far it turns in radians: less than one full
            // round, to either side.
            const float turn = Random(0, 2 * Pi), round = Random(4, 6) * (random() % 2 ? 1.0f : -1.0f);
            // Lies across the normal. At the crown the first two numbers vanish, and the 0.01
            // leaves something to bring to unit length.
            const N5mVector out = head.NormalAt(at), right = Unit({out.y, -out.x, 0.01f});
            N5mVector over;
            out.Cross(over, right);
            // The offset swings from side to side in long hair while it falls; short hair goes
            // round in the plane of the skin and a little away from it.
            const Comb comb = [=](const N5mVector&, float part) {
                const float angle = turn + round * part;
                return isLong ? right * (1.1f * std::sin(1.5f * angle)) +
                                    N5mVector{0.5f * out.x, 0.5f * out.y, -1}
                              : right * std::cos(angle) + over * std::sin(angle) + out * 0.25f;
            };
            Grow(at, comb,
                 {.length = style.length * Random(0.8f, 1.2f),
                  .lift = 0.005f,
                  .width = isLong ? 0.016f : 0.011f,
                  .steps = isLong ? 6 : 5,
                  .isOneSided = true});
        }
    }

    // Down on both sides of the parting.
    void LetFall() {
        const bool isBob = style.cut == HairStyle::Bob;
        for (int layer = 0; layer < 3; ++layer)
            for (int i = 0; i < 34; ++i) {
                // Goes once round the head from the back, with the face at the middle, where side
                // is 0.
                const float part = (static_cast<float>(i) + Random(0, 0.9f)) / 34, side = (part * 2 - 1) * Pi;
                const float up = 0.35f + 0.42f * static_cast<float>(layer) + Random(-0.1f, 0.1f);
                const bool isParted = style.peak < 0; // it frames the forehead
                // Keeps the forehead free: the lowest layer never starts there, the upper ones
                // only with a full fringe. Hair that is parted to frame the face is let through.
                if (std::abs(side) < 0.5f && (layer == 0 || style.fringe < 0.5f) && !isParted)
                    continue;
                const N5mVector at = OnHead(side, up);
                if (head.AboveHairline(at) < 0.002f)
                    continue;
                const bool isFringe = std::abs(side) < 0.75f;
                const float beside = at.x > style.parting ? 1.0f : -1.0f;
                const Comb comb = [=, this](const N5mVector& place, float) {
                    if (isFringe && style.fringe > 0.5f)
                        return N5mVector{beside * 0.12f, 0.5f, -0.8f};
                    // Above 1.6 m it goes away from the parting and back over the head; below that
                    // it hangs almost straight, a little inwards.
                    return N5mVector{beside * (place.z > 1.6f ? 0.9f : -0.05f),
                                     place.z < 1.6f ? 0.0f
                                     : isBob        ? -0.1f
                                                    : -0.45f,
                                     -1};
                };
                // The height to fall: a fringe ends near z = 1.656, the rest at 1.66 less the
                // style's length. A root at 1.75 with a length of 0.3 has 0.39 to go.
                const float end =
                    isFringe && style.fringe > 0.5f ? at.z - 1.668f + 0.012f : at.z - (1.66f - style.length);
                // The way round the head is longer than the fall, hence 1.15. A root below its end
                // would give a negative length, so 3 cm are the least. Higher layers get more lift
                // and so lie over the lower ones, and a bob stays wide almost to its tips.
                Grow(at, comb,
                     {.length = std::max(end, 0.03f) * 1.15f * Random(0.9f, 1.08f),
                      .lift = (isBob ? 0.006f : 0.003f) + 0.0025f * static_cast<float>(layer),
                      .width = 0.021f * Random(0.8f, 1.2f),
                      .steps = isBob ? 7 : 9,
                      .fullness = isBob && !isFringe ? 6 : 2.2f});
            }
    }

    // Back to one place.
    void TieBack() {
        const N5mVector knot = OnHead(Pi, 0.35f) + N5mVector{0, -0.004f, 0};
        for (int layer = 0; layer < 2; ++layer)
            for (int i = 0; i < 36; ++i) {
                const float side = ((static_cast<float>(i) + Random(0, 0.8f)) / 36 * 2 - 1) * Pi * 0.99f;
                // Climbs from below until it is past the hairline, or gives up at 1.2. The second
                // layer starts 2 cm further in and covers what the first leaves open.
                N5mVector at = OnHead(side, -1);
                for (float up = -1;
                     up < 1.2f && head.AboveHairline(at) < 0.003f + 0.02f * static_cast<float>(layer);
                     up += 0.04f)
                    at = OnHead(side, up);
                const Comb comb = [&](const N5mVector& place, float) { // over the head, not round it
                    // From the face it goes back and outwards, and upwards while it is low; aiming
                    // at the knot straight away would lead through the head. Behind the middle it
                    // does aim there.
                    return place.y > 0 ? N5mVector{2 * place.x, -0.8f, place.z < 1.72f ? 0.5f : 0.0f}
                                       : knot - place;
                };
                Grow(at, comb,
                     {.length = (knot - at).Length() * 1.22f,
                      .lift = Random(0.0018f, 0.0045f),
                      .width = 0.026f,
                      .steps = 8,
                      .fullness = 8,
                      .isOneSided = true});
            }
        AddKnot(knot + N5mVector{0, -0.02f, 0.006f});
        if (style.fringe > 0)
            SweepFringe();
    }

    // What is too short for the knot: from the parting over the forehead, and before the ears.
    void SweepFringe() {
        // Away from the parting, to the side where there is more forehead.
        const float beside = style.parting > 0 ? -1.0f : 1.0f;
        const auto add = [&](float side, float over, float length, float width, const Comb& comb) {
            N5mVector at = OnHead(side, -0.5f);
            // The same climb as for the tied locks, with its own margin over the hairline.
            for (float up = -0.5f; up < 1.3f && head.AboveHairline(at) < over; up += 0.03f)
                at = OnHead(side, up);
            Grow(at, comb,
                 {.length = length * Random(0.85f, 1.15f), .lift = 0.005f, .width = width, .steps = 8});
        };
        // Roots go from 0.5 on the parting's side to 0.06 beyond the middle, so the sweep has no
        // gap at the centre.
        for (int i = 0; i < 9; ++i)
            add(-beside * (0.5f - 0.07f * static_cast<float>(i)), 0.01f, 0.2f * style.fringe, 0.014f,
                [=](const N5mVector&, float part) {
                    return N5mVector{beside, 0.3f - part, -0.3f - 0.5f * part};
                });
        // Two thin locks on each side, roughly 64 and 70 degrees from the front.
        for (const float side : {-1.22f, -1.12f, 1.12f, 1.22f})
            add(side, 0.004f, 0.17f * style.fringe, 0.006f, [=](const N5mVector&, float part) {
                return N5mVector{0.2f * side, 0.25f - 0.4f * part, -1};
            });
    }

    // A ball with locks round it.
    void AddKnot(const N5mVector& middle) {
        constexpr int columns = 12, rows = 7;
        HeadPart& part = made.emplace_back();
        auto& [shape, holds] = static_cast<HangingMesh&>(part);
        // There is one column more than there are faces: the last lies on the first but has the
        // picture's other end, without which the whole picture would be squeezed backwards into
        // one face.
        for (int row = 0; row <= rows; ++row)
            for (int column = 0; column <= columns; ++column) {
                // Stops a little short of both poles, so the outermost rings keep some width and
                // their triangles an area.
                const float up = (static_cast<float>(row) / rows - 0.5f) * Pi * 0.98f,
                            turn = 2 * Pi * static_cast<float>(column) / columns;
                const N5mVector way{std::cos(up) * std::sin(turn), std::sin(up),
                                    std::cos(up) * std::cos(turn)};
                const N5mVector picture =
                    head_picture::Locks.At(0.01f + 0.98f * static_cast<float>(column) / columns,
                                           0.2f + 0.5f * static_cast<float>(row) / rows);
                shape.vertices.push_back({middle + N5mVector{way.x * 0.028f, way.y * 0.021f, way.z * 0.026f},
                                          way,
                                          picture.x,
                                          picture.y,
                                          {1, 0, 0},
                                          {0, 0, 1}});
                holds.push_back({{Head}});
            }
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column) {
                const auto at = [&](int i, int j) {
                    // Counts rows of 13 vertices; it must match the order in which they were
                    // added.
                    return static_cast<std::uint16_t>((row + j) * (columns + 1) + column + i);
                };
                shape.triangles.push_back({at(0, 0), at(0, 1), at(1, 1)});
                shape.triangles.push_back({at(0, 0), at(1, 1), at(1, 0)});
            }
        // The ball has to be finished by now: AddLock adds parts to the same list, after which the
        // references above may no longer hold.
        for (int i = 0; i < 16; ++i) {
            const float turn = 2 * Pi * static_cast<float>(i) / 16 + Random(-0.2f, 0.2f),
                        lean = 0.75f * (0.4f + Random(0, 0.9f));
            Lock lock{{}, {}, 0.02f};
            for (int step = 0; step <= 7; ++step) {
                // Seven steps of 0.42 wind a lock almost half round the ball.
                const float angle = turn + 0.42f * static_cast<float>(step);
                const N5mVector way =
                    Unit({std::cos(angle), -lean - 0.25f * std::sin(angle * 2), std::sin(angle)});
                // About 2 to 3 mm outside the ball's own radii, so the locks lie on it and don't
                // sink in.
                lock.path.push_back(middle + N5mVector{way.x * 0.03f, way.y * 0.024f, way.z * 0.028f});
                lock.out.push_back(way);
            }
            AddLock(lock);
        }
    }

    void GrowBeard() {
        if (style.beard <= 0)
            return;
        for (int row = 0; row < 10; ++row)
            for (int i = 0; i < 24; ++i) {
                // Ten rows, 8.5 mm apart from z = 1.597 down, from one cheek to the other. The
                // shifts hide the rows.
                const float side = std::lerp(-1.5f, 1.5f, (static_cast<float>(i) + Random(0, 1)) / 24),
                            z = 1.597f - 0.0085f * static_cast<float>(row) + Random(-0.003f, 0.003f);
                // The head is asked just for the row at this height; the side is already known.
                const HeadPlace place{side,
                                      head.PlaceOf({0.08f * std::sin(side), 0.08f * std::cos(side), z}).row};
                const N5mVector at = head.Find(place);
                // Leaves out skin without a beard, the lips, and the area round the mouth, 5.4 cm
                // wide, that would otherwise be hung over.
                if (head.BeardAt(at) < 0.5f || head.LipsAt(at + N5mVector{0, 0, 0.002f}) > 0 ||
                    (std::abs(at.x) < 0.027f && at.z > 1.551f))
                    continue;
                const float ahead = std::cos(side);
                const Comb comb = [=](const N5mVector& p, float) {
                    return N5mVector{p.x * 2, 0.3f * ahead, -1};
                };
                // Longest at the chin and short at the cheeks: a beard of 3 cm gives 4.1 cm in
                // front and about 1.7 at a side of 1.5, before chance. It is held by the skin at
                // its root, not by the head alone, so it goes along when that skin moves.
                Grow(at, comb,
                     {.length = (style.beard * (0.35f + 0.65f * ahead) + 0.005f + 0.006f * ahead) *
                                Random(0.8f, 1.2f),
                      .lift = 0.0025f,
                      .width = 0.0085f,
                      .steps = 3,
                      .lies = false,
                      .isOneSided = true,
                      .hold = HoldSkin(at, false)});
            }
    }

    // From far away it has few locks, between which one would see the neck.
    void FillBeard() {
        constexpr float longEnough = 0.02f; // metres
        constexpr int count = 9;
        // Nine broad locks behind the others, without any chance in their places. A beard of 2 cm
        // or less gets none.
        for (int i = 0; i < count && style.beard > longEnough; ++i) {
            const float side = std::lerp(-1.1f, 1.1f, static_cast<float>(i) / (count - 1)),
                        ahead = std::cos(side);
            const N5mVector at =
                head.Find({side, head.PlaceOf({0.08f * std::sin(side), 0.08f * std::cos(side), 1.545f}).row});
            const Comb comb = [=](const N5mVector& p, float) { return N5mVector{p.x * 2, 0.3f * ahead, -1}; };
            Grow(at, comb,
                 {.length = style.beard * (0.3f + 0.6f * ahead),
                  .lift = 0.001f,
                  .width = 0.03f,
                  .steps = 3,
                  .lies = false,
                  .fullness = 5,
                  .hold = HoldSkin(at, false)});
            // Grow adds exactly one part, so the last one is the lock just made. It begins at the
            // level where AddLock lets half of the one-sided locks end.
            made.back().firstLevel = FarLevel;
        }
    }

    void GrowMoustache() {
        if (style.moustache <= 0)
            return;
        for (const float side : {-1.0f, 1.0f})
            for (int i = 0; i < 9; ++i) {
                // From 0 beside the middle to 1 at the corner. The roots go from 2 to 23 mm out
                // and sink by 5.5 mm, and the hair turns more sideways on the way.
                const float part = static_cast<float>(i) / 8;
                const N5mVector at =
                    head.Front({side * std::lerp(0.002f, 0.023f, part), 0, std::lerp(1.58f, 1.5745f, part)});
                const Comb comb = [=](const N5mVector&, float) {
                    return N5mVector{side * std::lerp(0.35f, 0.75f, part), 0.12f, -0.65f};
                };
                Grow(at, comb,
                     {.length = style.moustache * Random(0.85f, 1.15f),
                      .lift = 0.0028f,
                      .width = 0.0085f,
                      .steps = 3,
                      .lies = false,
                      .isOneSided = true,
                      .hold = HoldSkin(at, true)});
            }
    }

    const HeadShape& head;
    const HairStyle& style;
    // A fixed seed, so a head gets the same hair each time it is made.
    std::minstd_rand random{7};
    std::vector<HeadPart> made;
};

} // namespace

std::vector<HeadPart> MakeHair(const HeadShape& head) { return Barber(head).Cut(); }
