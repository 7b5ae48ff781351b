/*
 * Describes a clothed body as a distance: Measure is below 0 inside, 0 on the surface and above 0
 * outside, in metres. It joins trunk, arm, leg and shoe, each measured on the right side only and
 * mirrored. The body is modelled with arms and legs spread; JointOf tells which two bones a point
 * follows and Fold moves it from there into the pose of the skeleton. In these coordinates x goes
 * sideways, y ahead and z up, while a limb's own frame has x along the limb.
 */
#include "content/make/figure.h"

#include "content/make/noise.h"
#include "content/make/painter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

using namespace skeleton;

namespace {

// Sines and cosines of how far they are spread.
constexpr float ArmSpread = 0.6427876f, ArmHeight = 0.7660444f, LegSpread = 0.1736482f,
                LegHeight = 0.9848078f;

// A cross-section made of two half ellipses, which share their width but may differ in depth ahead
// and behind.
struct Girth {
    float at, out, front, back; // how far the surface is from the middle
};

// Smooth between the rows.
Girth GirthAt(std::span<const Girth> rows, float at) {
    // Rows must be at least two and rise in at, since the search stops at the first one that isn't
    // below. Two equal rows would divide by zero. Beyond the ends the nearest pair is used.
    std::size_t next = 1;
    while (next + 1 < rows.size() && rows[next].at < at)
        ++next;
    const Girth &a = rows[next - 1], &b = rows[next];
    // Half smooth, half straight: a purely smooth step would flatten the shape at every row, a
    // straight one would leave a crease.
    const float part = Ramp(a.at, b.at, at), straight = std::clamp((at - a.at) / (b.at - a.at), 0.0f, 1.0f),
                mixed = 0.5f * (part + straight);
    return {at, std::lerp(a.out, b.out, mixed), std::lerp(a.front, b.front, mixed),
            std::lerp(a.back, b.back, mixed)};
}

// From the outline of a girth, in a plane across it.
float FromOutline(float out, float ahead, const Girth& girth) {
    const float deep = ahead > 0 ? girth.front : girth.back;
    const float x = out / girth.out, y = ahead / deep, steepX = x / girth.out, steepY = y / deep;
    // Dividing by the slope turns the ellipse's own measure into about metres. For a circle of 0.1
    // and a point at 0.2, length is 2 and slope 20, so 2 * 1 / 20 = 0.1, which is exact. In the
    // very middle the slope is 0 and the nearer side counts.
    const float length = std::sqrt(x * x + y * y), slope = std::sqrt(steepX * steepX + steepY * steepY);
    return slope > 0 ? length * (length - 1) / slope : -std::min(girth.out, deep);
}

// It is 1 at the middle and about 0.37 one width away on either side.
float Bump(float at, float middle, float width) {
    const float part = (at - middle) / width;
    return std::exp(-part * part);
}

// Forgets the side, so callers that must tell left from right look at the original point.
N5mVector OnRight(const N5mVector& at) { return {std::abs(at.x), at.y, at.z}; }

// Turns the one direction into the other, of length 1 both.
N5mVector Swing(const N5mVector& what, const N5mVector& from, const N5mVector& to) {
    const N5mVector axis{from.y * to.z - from.z * to.y, from.z * to.x - from.x * to.z,
                         from.x * to.y - from.y * to.x};
    // The axis is as long as the sine of the angle, so dividing by 1 + cosine replaces making it
    // length 1. Equal directions therefore work and change nothing, but opposite ones would divide
    // by zero.
    const float cosine = from.x * to.x + from.y * to.y + from.z * to.z,
                along = (axis.x * what.x + axis.y * what.y + axis.z * what.z) / (1 + cosine);
    const N5mVector across{axis.y * what.z - axis.z * what.y, axis.z * what.x - axis.x * what.z,
                           axis.x * what.y - axis.y * what.x};
    return what * cosine + across + axis * along;
}

} // namespace

float ClothHeight(const N5mVector& at) {
    // Below the top, height is counted as the way from the neck over the shoulder, so it also
    // falls going outwards. At x 0.12 and z 1.448 that way is hypot(0.03, 0.04) = 0.05, giving
    // 1.428.
    constexpr float top = 1.478f, neck = 0.08f;
    return at.z > top ? at.z : top - std::hypot(top - at.z, std::max(std::abs(at.x) - neck, 0.0f));
}

// Arms are spread by 40 degrees from straight down and legs by 10. The third vector has to stay
// square to the second, or distances in the frame would be wrong.
const LimbFrame Figure::Arm{Bones[ArmR].place, {ArmSpread, 0, -ArmHeight}, {ArmHeight, 0, ArmSpread}};
const LimbFrame Figure::Leg{Bones[ThighR].place, {LegSpread, 0, -LegHeight}, {LegHeight, 0, LegSpread}};

float Figure::MeasureTrunk(const N5mVector& at, float wider) const {
    const Stature& s = outfit.stature;
    // Widening goes through the build: 0.009 adds 0.06 to w, which at a half width of 0.15 is
    // again 0.009. The last two rows ignore w, so the neck end is the same for everybody.
    const float w = s.width + wider / 0.15f, chest = w * s.shoulders, belly = 0.05f * s.belly,
                bust = 0.022f * s.bust;
    const std::array<Girth, 10> rows{
        {{0.8f, 0.08f * w, 0.05f * w, 0.07f * w},
         {0.9f, 0.166f * w * s.hips, 0.096f * w + 0.3f * belly, 0.118f * w},
         {0.99f, 0.158f * w * s.hips, 0.1f * w + 0.9f * belly, 0.1f * w},
         {1.09f, 0.143f * w * s.waist, 0.1f * w + belly, 0.082f * w},
         {1.2f, 0.152f * chest, 0.106f * w + 0.5f * belly + 0.4f * bust, 0.094f * w},
         {1.285f, 0.163f * chest, 0.11f * w + 0.1f * belly + bust, 0.106f * w},
         {1.37f, 0.15f * chest, 0.094f * w + 0.2f * bust, 0.104f * w},
         {1.425f, 0.105f * chest, 0.062f * w, 0.088f * w},
         {1.46f, 0.06f, 0.033f, 0.068f},
         {1.495f, 0.04f, 0.015f, 0.05f}}};
    const float hollow = -0.012f * Ramp(1.38f, 1.48f, at.z); // necks begin further back
    const float side = FromOutline(at.x, at.y - hollow, GirthAt(rows, at.z)),
                yoke = FromLimb(at, {0, -0.018f, 1.44f}, {0.15f * s.shoulders, -0.008f, 1.378f}, 0.042f,
                                0.042f) -
                       wider;
    // A funnel that widens upwards: up to 0.049 from the neck's axis the trunk ends at z 1.434,
    // and at 0.069 it ends at 1.474. The factor 0.45 is about 1 / sqrt(5), which makes its steep
    // slope a distance again.
    const float away = std::hypot(at.x, at.y + 0.018f),
                opening = (at.z - 1.434f - 2 * std::max(away - 0.049f, 0.0f)) * 0.45f; // for the neck
    // The largest value keeps only what is inside all three: the body, below the funnel and above
    // z 0.79.
    return std::max({Blend(side, yoke, 0.03f), opening, 0.79f - at.z});
}

float Figure::MeasureArm(const N5mVector& at) const {
    // A build of 1 leaves the rows as they are and 1.2 gives 1.09. The last two rows aren't
    // scaled, so all arms end in the same wrist.
    const float w = outfit.stature.width, fat = 0.55f + 0.45f * w, cuff = outfit.sleeve;
    N5mVector q = Arm.Measure(at);
    // Moving the point outwards moves the surface inwards, by up to 1 cm at the top of the arm.
    q.y += 0.01f * (1 - Ramp(-0.02f, 0.13f, q.x)); // a shoulder slopes
    const std::array<Girth, 8> rows{{{0, 0.04f * fat, 0.053f * fat, 0.053f * fat},
                                     {0.06f, 0.049f * fat, 0.056f * fat, 0.056f * fat},
                                     {0.13f, 0.051f * fat, 0.051f * fat, 0.051f * fat},
                                     {0.22f, 0.045f * fat, 0.046f * fat, 0.047f * fat},
                                     {0.29f, 0.045f * fat, 0.045f * fat, 0.047f * fat},
                                     {0.35f, 0.044f * fat, 0.044f * fat, 0.044f * fat},
                                     {0.44f, 0.034f, 0.038f, 0.038f},
                                     {0.52f, 0.0265f, 0.033f, 0.033f}}};
    // Above the shoulder the first row is kept, so that the ball below begins with the same
    // section and leaves no step.
    Girth girth = GirthAt(rows, std::max(q.x, 0.0f));
    // Sleeves gather at the elbow and above the cuff.
    const float gather = 0.004f * Bump(q.x, Elbow, 0.05f) + 0.003f * Bump(q.x, cuff - 0.07f, 0.04f);
    // The noise changes about four times as fast along the arm as across it, which makes folds
    // that run around the sleeve.
    const float more =
        gather * Noise({q.x * 62 + 14 * q.z, q.y * 16, q.z * 16}) + 0.003f * Bump(q.x, cuff - 0.015f, 0.02f);
    girth = {girth.at, girth.out + more, girth.front + more, girth.back + more};
    if (q.x < 0)
        return FromBall(q, {}, {0.04f * fat, girth.out, girth.front});
    return std::max(FromOutline(q.y, q.z, girth),
                    q.x - cuff + 0.004f); // what comes out is made with the hand
}

float Figure::MeasureLeg(const N5mVector& at) const {
    const Stature& s = outfit.stature;
    const float fat = 0.5f + 0.5f * s.width, thigh = fat * (0.7f + 0.3f * s.hips);
    const N5mVector q = Leg.Measure(at);
    // Without tall boots, 0.9 is merely beyond the leg, so the gathers below settle at 0.78 - 0.05
    // = 0.73.
    const float boot = outfit.tall ? BootTop : 0.9f;
    const std::array<Girth, 9> rows{{{0, 0.082f * thigh, 0.088f * thigh, 0.1f * thigh},
                                     {0.1f, 0.082f * thigh, 0.088f * thigh, 0.09f * thigh},
                                     {0.24f, 0.07f * thigh, 0.076f * thigh, 0.074f * thigh},
                                     {0.36f, 0.06f * fat, 0.064f * fat, 0.06f * fat},
                                     {0.42f, 0.057f * fat, 0.058f * fat, 0.062f * fat},
                                     {0.5f, 0.057f * fat, 0.054f * fat, 0.068f * fat},
                                     {0.64f, 0.051f, 0.05f, 0.056f},
                                     {0.75f, 0.05f, 0.054f, 0.053f},
                                     {0.82f, 0.052f, 0.063f, 0.056f}}};
    Girth girth = GirthAt(rows, std::max(q.x, 0.0f));
    const float gather =
        0.005f * Bump(q.x, Knee + 0.01f, 0.06f) + 0.006f * Bump(q.x, std::min(boot, 0.78f) - 0.05f, 0.05f);
    const float more =
        gather * Noise({q.x * 45 - 9 * q.z, q.y * 12, q.z * 12}) +
        (outfit.tall ? 0.006f * Bump(q.x, boot + 0.015f, 0.02f) : 0.004f * Ramp(0.5f, 0.78f, q.x));
    girth = {girth.at, girth.out + more, girth.front + more, girth.back + more};
    if (q.x < 0)
        return FromBall(q, {}, {girth.front, girth.out, q.z > 0 ? girth.front : girth.back});
    // Only the inner half gets wider. Where the halves meet q.y is 0 and the width has no effect,
    // so there is no step.
    if (q.y < 0) // thighs nearly touch each other
        girth.out += 0.013f * thigh * Bump(q.x, 0.07f, 0.12f);
    return std::max(FromOutline(q.y, q.z, girth), q.x - (outfit.tall ? 0.8f : TrouserEnd + 0.002f));
}

// Its sole is level when the leg is upright.
float Figure::MeasureShoe(const N5mVector& at) const {
    // Turns the leg's frame into one that stands on the sole: x outwards, y towards the toes, z up
    // from the ground.
    const N5mVector q = Leg.Measure(at), place{q.y, q.z, Sole - q.x};
    const float toe = FromBall(place, {0, 0.105f, 0.03f}, {0.046f, 0.072f, 0.036f}),
                heel = FromBall(place, {0, -0.018f, 0.036f}, {0.04f, 0.05f, 0.05f}),
                vamp = FromLimb(place, {0, 0.0f, 0.07f}, {0, 0.1f, 0.032f}, 0.037f, 0.031f);
    const float upper = Blend(Blend(toe, heel, 0.05f), vamp, 0.03f);
    // Toe and heel reach below 0 and are cut flat 1 mm above it.
    return std::max(upper, 0.001f - place.z);
}

// The nearer of the two surfaces decides, the same ones that Measure blends here.
bool Figure::IsShoe(const N5mVector& wherever) const {
    const N5mVector at = OnRight(wherever);
    return at.z < 0.2f && MeasureShoe(at) < MeasureLeg(at);
}

float Figure::Measure(const N5mVector& wherever) const {
    const N5mVector at = OnRight(wherever);
    // 9 means too far away to matter. It is replaced at every height: by the trunk above 0.7, by
    // the leg below.
    float body = 9;
    const float arm = at.x > 0.1f && at.z > 1.0f ? MeasureArm(at) : 9;
    if (at.z > 0.7f) {
        // Cloth hangs from the chest and gathers over the hem.
        const float folds = 0.0045f * Bump(at.z, outfit.hem + 0.07f, 0.06f) *
                                Noise({wherever.x * 9, wherever.y * 9, at.z * 34 + wherever.x * 6}) +
                            0.003f * Noise({wherever.x * 14, wherever.y * 14, at.z * 7});
        // How much cloth hangs here, from 0 to 1. An overall fades in over the waist, as it goes
        // on into the trousers, while other cuts begin abruptly at the hem. The folds above use
        // the unmirrored point, so left and right differ.
        const float cloth = outfit.cut == Outfit::Overall
                                ? Ramp(0.88f, 1.08f, at.z)
                                : Ramp(outfit.hem + 0.006f, outfit.hem + 0.03f, at.z);
        body = MeasureTrunk(at, 0.009f * cloth) - folds * cloth;
    }
    // Without this test the blend would still be harmless far away, but the arm would be measured
    // for nothing.
    if (arm < 9)
        body = Blend(body, arm, 0.045f);
    if (at.z < 1) {
        const float leg = MeasureLeg(at);
        body = at.z > 0.7f ? Blend(body, leg, 0.03f) : leg;
        if (at.z < 0.25f)
            body = Blend(body, MeasureShoe(at), 0.008f);
    }
    return body;
}

float Figure::ArmPart(const N5mVector& wherever) const {
    const N5mVector at = OnRight(wherever);
    if (at.x < 0.1f || at.z < 0.95f)
        return 0;
    constexpr float width = 0.07f;
    // It is half where trunk and arm are equally near, and whole once the arm is nearer by 0.035.
    // With the trunk at 0.02 and the arm at -0.008 it is 0.5 + 0.028 / 0.07 = 0.9.
    return std::clamp(0.5f + (MeasureTrunk(at, 0.009f) - MeasureArm(at)) / width, 0.0f, 1.0f);
}

float Figure::LegPart(const N5mVector& wherever) {
    const N5mVector at = OnRight(wherever);
    // The second factor falls to 0 in the middle of the body, so the two legs don't tear the cloth
    // between them apart.
    return Ramp(-0.06f, 0.09f, Leg.Measure(at).x) * Ramp(0, 0.05f, at.x);
}

Joint Figure::JointOf(const N5mVector& at) const {
    const bool isLeft = at.x < 0;
    if (const float arm = ArmPart(at); arm > 0) {
        const Bone upper = isLeft ? ArmL : ArmR, lower = isLeft ? ForearmL : ForearmR;
        const float along = Arm.Measure(OnRight(at)).x;
        // A point follows two bones at most, so the pair changes halfway down the upper arm. There
        // the elbow's ramp is still 0 and the upper arm has it all, provided ArmPart has reached 1
        // by then.
        return along > Elbow / 2 ? Joint{lower, upper, Ramp(Elbow - 0.045f, Elbow + 0.045f, along)}
                                 : Joint{upper, Chest, arm};
    }
    if (at.z < 0.97f) {
        const Bone upper = isLeft ? ThighL : ThighR, lower = isLeft ? ShinL : ShinR;
        const float along = Leg.Measure(OnRight(at)).x;
        return along > Knee / 2 ? Joint{lower, upper, Ramp(Knee - 0.05f, Knee + 0.05f, along)}
                                : Joint{upper, Hips, LegPart(at)};
    }
    // The chest has no part below 1.0, so at the border of 0.97 the hips hold the trunk on both
    // sides.
    return {Chest, Hips, Ramp(1.0f, 1.24f, at.z)};
}

// Works on the right side and mirrors the result back. The side comes from the joint, not from x.
// Directions are turned but not moved, and a blend of two of them may be shorter than 1.
N5mVector Figure::Fold(const N5mVector& wherever, const Joint& joint, bool isDirection) {
    const float side =
        joint.first == ArmL || joint.first == ForearmL || joint.first == ThighL || joint.first == ShinL
            ? -1.0f
            : 1.0f;
    const N5mVector at{side * wherever.x, wherever.y, wherever.z};
    const auto follow = [&](Bone bone) {
        const auto swing = [&](const LimbFrame& frame, float along, const N5mVector& begin,
                               const N5mVector& end) {
            // Each bone swings about its joint in the spread pose and is then set down at the
            // skeleton's joint. Elbow and knee hold together only if the bones' places lie as far
            // apart as Elbow and Knee say.
            const N5mVector pivot = frame.start + frame.along * along, way = end - begin;
            const N5mVector turned =
                Swing(isDirection ? at : at - pivot, frame.along,
                      way * (1 / std::sqrt(way.x * way.x + way.y * way.y + way.z * way.z)));
            return isDirection ? turned : turned + begin;
        };
        switch (bone) {
        case ArmL:
        case ArmR:
            return swing(Arm, 0, Bones[ArmR].place, Bones[ForearmR].place);
        case ForearmL:
        case ForearmR:
            return swing(Arm, Elbow, Bones[ForearmR].place, {0.24f, 0.05f, 0.88f});
        case ThighL:
        case ThighR:
            return swing(Leg, 0, Bones[ThighR].place, Bones[ShinR].place);
        case ShinL:
        case ShinR:
            // The end only gives a direction: shins hang straight down.
            return swing(Leg, Knee, Bones[ShinR].place, Bones[ShinR].place - N5mVector{0, 0, 1});
        default:
            return at;
        }
    };
    const N5mVector folded = follow(joint.first) * joint.part + follow(joint.second) * (1 - joint.part);
    return {side * folded.x, folded.y, folded.z};
}
