/*
 * Builds meshes of hands, empty or round a glass, and of the glass itself. A pose is five chains
 * of joints; MeasureHand turns it into a distance to the skin, from which MakeHand makes a mesh
 * with shading values in u and v, and HandOf keeps finished hands for later calls. Only right
 * hands are modelled, left ones are mirrored from them. GraspGlass and PutInHand both go through
 * PlaceInHand, so fingers and glass stay together when it is changed.
 */
#include "content/make/bodies.h"
#include "content/make/distance_field.h"

#include <array>
#include <cmath>
#include <map>
#include <mutex>

// Right hands in the pose in which the bones hold them, below an arm that hangs: the palm looks at the thigh.

using namespace skeleton;

namespace {

constexpr float GlassWidth = 0.031f; // half of it

// From a glass, z up and the palm at its x, into the right hand of the whole body.
N5mMatrix PlaceInHand() {
    N5mMatrix place;
    place.z = {-0.052f, 0.9986f, -0.01f}; // upright as soon as the arm is held as in Holding
    // Takes out of the x axis what it shares with z, so that both are at right angles. As z
    // already has length 1, within rounding, y needs no scaling.
    N5mVector::Normalize(place.x, N5mVector{1, 0, 0} - place.z * place.z.x);
    place.z.Cross(place.y, place.x);
    place.t = {0.1945f, 0.054f, 0.812f};
    return place;
}

struct Finger {
    std::array<N5mVector, 4> joints; // from the knuckle to the tip
    float thick;
};

using Fingers = std::array<Finger, 5>; // the thumb comes last

// Bent a little, as of somebody who holds nothing.
Fingers HangFingers() {
    Fingers fingers;
    constexpr std::array longer{1.0f, 1.08f, 1.02f, 0.82f}, ahead{0.0265f, 0.0088f, -0.0088f, -0.0255f},
        knuckle{0.79f, 0.7875f, 0.79f, 0.797f}, curled{6.0f, 9.0f, 13.0f, 18.0f};
    for (std::size_t i = 0; i < longer.size(); ++i) {
        N5mVector at{0.2405f, 0.053f + ahead[i], knuckle[i]};
        fingers[i] = {{at}, i == 3 ? 0.0081f : 0.0091f};
        float angle = curled[i];
        for (std::size_t joint = 1; joint < 4; ++joint) {
            constexpr std::array lengths{0.0f, 0.043f, 0.026f, 0.019f};
            const float radians = angle * 3.14159265f / 180;
            // Angles count from straight down and bend towards the thigh, to lower x: the first
            // finger's pieces stand at 6, 23 and 40 degrees. The y part spreads the fingers, the
            // more the farther a knuckle is from the middle.
            at += N5mVector{-std::sin(radians), 0.06f * ahead[i] / 0.026f, -std::cos(radians)} *
                  (lengths[joint] * longer[i]);
            fingers[i].joints[joint] = at;
            angle += 17;
        }
    }
    fingers[4] = {{{{0.232f, 0.073f, 0.862f},
                    {0.226f, 0.092f, 0.832f},
                    {0.221f, 0.097f, 0.801f},
                    {0.216f, 0.094f, 0.779f}}},
                  0.0108f};
    return fingers;
}

Fingers GraspGlass() {
    const N5mMatrix glass = PlaceInHand();
    // Degrees go round the glass, up runs along its axis, and away is from its wall to the middle
    // of a joint; a finger thicker than that sinks in. At the first finger's tip, 0.0078 against
    // 0.8 * 0.0091 = 0.0073 leaves half a millimetre.
    const auto at = [&](float degrees, float up, float away) {
        const float angle = degrees * 3.14159265f / 180;
        N5mVector place{(GlassWidth + away) * std::cos(angle), (GlassWidth + away) * std::sin(angle), up};
        return place.TransformPointSelf(glass);
    };
    Fingers fingers;
    constexpr std::array ups{0.026f, 0.0085f, -0.009f, -0.0262f};
    for (std::size_t i = 0; i < ups.size(); ++i) {
        const float up = ups[i], less = i == 3 ? 12.0f : 0.0f;
        fingers[i] = {{at(22, up, 0.0135f), at(78 - less, up, 0.0105f), at(116 - 1.5f * less, up, 0.009f),
                       at(146 - 2 * less, up, 0.0078f)},
                      i == 3 ? 0.0081f : 0.0091f};
    }
    fingers[4] = {{N5mVector{0.23f, 0.072f, 0.862f}, at(-52, 0.032f, 0.0125f), at(-92, 0.034f, 0.0105f),
                   at(-124, 0.031f, 0.0085f)},
                  0.0108f};
    return fingers;
}

// From the wrist up into the sleeve.
float MeasureForearm(const N5mVector& at, bool isBare) {
    const auto strand = [&](float side) {
        const auto along = [&](float ahead, float height) {
            return N5mVector{0.2397f - 0.02f * (height - 0.866f), ahead + side, height};
        };
        const float wrist = FromLimb(at, along(0.039f, 0.925f), along(0.05f, 0.866f), 0.0163f, 0.0175f);
        // Limbs that meet share a point and a radius, such as 0.0163 at height 0.925, so there is
        // no step between them.
        if (!isBare)
            return Blend(wrist, FromLimb(at, along(0.029f, 0.972f), along(0.039f, 0.925f), 0.018f, 0.0163f),
                         0.01f);
        const float narrow = FromLimb(at, along(0.024f, 0.99f), along(0.039f, 0.925f), 0.0265f, 0.0163f),
                    wide = FromLimb(at, along(0.003f, 1.105f), along(0.024f, 0.99f), 0.03f, 0.0265f);
        return Blend(wrist, Blend(narrow, wide, 0.006f), 0.006f);
    };
    return Blend(strand(-0.009f), strand(0.009f), 0.01f);
}

float MeasureHand(const N5mVector& at, const Fingers& fingers, bool hasForearm) {
    float palm = MeasureForearm(at, hasForearm), all = 9;
    palm =
        Blend(palm, FromBall(at, {0.231f, 0.07f, 0.845f}, {0.0145f, 0.017f, 0.03f}), 0.015f); // of the thumb
    for (std::size_t i = 0; i < fingers.size(); ++i) {
        const auto& [joints, thick] = fingers[i];
        const bool isThumb = i == 4;
        if (!isThumb) {
            // At the wrist these lie half as far apart as the knuckles, so the palm narrows
            // towards it.
            const N5mVector start{0.2395f, 0.05f + (joints[0].y - 0.053f) * 0.5f, 0.872f};
            palm = Blend(palm, FromLimb(at, start, joints[0], 0.0135f, 0.0118f), 0.012f);
        }
        // Knuckles and joints are wider than what lies between them.
        float finger = FromLimb(at, joints[0], joints[1], thick * 1.1f, thick * 0.98f);
        finger = Blend(finger, FromLimb(at, joints[1], joints[2], thick, thick * 0.93f), 0.002f);
        finger = Blend(finger, FromLimb(at, joints[2], joints[3], thick * 0.95f, thick * 0.8f), 0.002f);
        // The nearest finger counts, without a blend, since blended neighbours would grow
        // together.
        all = std::min(all, finger);
    }
    return Blend(palm, all, 0.007f);
}

// How much a place is a nail: at the back of a tip.
float FindNail(const N5mVector& at, const N5mVector& normal, const Fingers& fingers) {
    float nail = 0;
    for (const auto& [joints, thick] : fingers) {
        // The last piece of a bent finger turns towards the palm, so the piece before it minus the
        // last one points to the back. The small x keeps a straight finger from giving a vector
        // without length.
        const N5mVector way = Unit(joints[3] - joints[2]), bend = Unit(joints[2] - joints[1]),
                        back = Unit(bend - way + N5mVector{0.0001f, 0, 0});
        const float away = (at - joints[3] - way * (thick * 0.1f)).Length() / thick;
        if (away < 1.15f && normal.DotWith(back) > 0.45f)
            nail = 1;
    }
    return nail;
}

MeshShape MakeHand(const Fingers& fingers, bool hasForearm) {
    const DistanceField field = [&](const N5mVector& at) { return MeasureHand(at, fingers, hasForearm); };
    // The box has to hold the whole surface, or the mesh is cut off. The long arm reaches 1.105 +
    // 0.03 = 1.135, the short one 0.972 + 0.018 = 0.99.
    const float top = hasForearm ? 1.15f : 1;
    const MeshShape fine = MeshField(field, {{0.13f, -0.05f, 0.68f}, {0.28f, 0.14f, top}}, 0.004f);
    MeshShape hand{fine.vertices, Simplified(fine, 0.001f)};
    for (MeshVertex& vertex : hand.vertices) {
        const auto& at = vertex.position;
        float open = 0;
        // Steps off the skin twice and asks how much room is there. On open skin the distance
        // grows with the step and u nears 1; between fingers, 3 mm of room after a step of 6 give
        // half of that step's share.
        for (const float away : {0.006f, 0.014f})
            open += std::clamp(field(at + vertex.normal * away) / away, 0.0f, 1.0f) / 2;
        float joint = 0;
        // One thickness away from a joint this adds exp(-1 / 3.2) = 0.73, which makes v 0.55.
        // Joints end at 0.75, so that 1 means a nail.
        for (const auto& [joints, thick] : fingers)
            for (std::size_t i = 0; i < 3; ++i)
                joint += std::exp(-(at - joints[i]).LengthSquared() / (3.2f * thick * thick));
        vertex.u = std::clamp(open, 0.0f, 1.0f);
        vertex.v = FindNail(at, vertex.normal, fingers) > 0 ? 1 : 0.75f * std::clamp(joint, 0.0f, 1.0f);
    }
    return hand;
}

MeshShape Mirrored(MeshShape shape) {
    for (MeshVertex& vertex : shape.vertices)
        vertex.position.x *= -1, vertex.normal.x *= -1;
    // Mirroring turns triangles inside out; the swap turns them back.
    for (auto& triangle : shape.triangles)
        std::swap(triangle[1], triangle[2]);
    return shape;
}

// Shapes are made for ships: what is smaller than a millimetre is left out there.
constexpr float Enlarged = 20;

// PutInHand has to undo this scale, so the two go together.
Shape Turn(std::vector<Turning> profile) {
    for (auto& [z, radius] : profile)
        z *= Enlarged, radius *= Enlarged;
    return Lathe(profile, 16, Enlarged);
}

MeshShape PutInHand(const Shape& shape) {
    MeshShape mesh = MakeMesh(shape, 80);
    const N5mMatrix place = PlaceInHand();
    for (MeshVertex& vertex : mesh.vertices) {
        (vertex.position *= 1 / Enlarged).TransformPointSelf(place);
        for (N5mVector* way : {&vertex.normal, &vertex.tangent, &vertex.binormal})
            way->TransformDirection(*way, place);
    }
    return mesh;
}

} // namespace

const MeshShape& HandOf(const HandKind& kind) {
    static std::mutex lock;
    static std::map<HandKind, MeshShape> hands;
    // Held while a hand is made too, so a second caller waits instead of making it again.
    // References given out stay valid, as a map doesn't move its elements when others are added.
    const std::lock_guard guard(lock);
    if (const auto known = hands.find(kind); known != hands.end())
        return known->second;
    const MeshShape right = MakeHand(kind.holdsGlass ? GraspGlass() : HangFingers(), kind.hasForearm);
    return hands[kind] = kind.isLeft ? Mirrored(right) : right;
}

// Nearly full. Nothing of a body can be seen through: the drink is as wide as its glass.
std::vector<MeshShape> MakeGlass() {
    constexpr float w = GlassWidth, middle = 0.001f, bottom = -0.05f, foot = -0.043f, level = 0.045f,
                    rim = 0.08f;
    // Fills the gap that the glass leaves between foot and level. It comes first in the result.
    const Shape drink = Turn({{foot, middle},
                              {foot, 0.9f * w},
                              {level, 0.97f * w},
                              {level + 0.001f, 0.88f * w},
                              {level + 0.001f, middle}});
    Shape glass = Turn({{bottom, middle}, {bottom, 0.88f * w}, {foot, 0.9f * w}, {foot, middle}});
    glass.Add(Turn({{level, 0.98f * w}, {rim, w}, {rim, 0.93f * w}, {level, 0.9f * w}}));
    return {PutInHand(drink), PutInHand(glass)};
}
