/*
 * Describes a head as a function that tells how far a point is from the skin: positive outside,
 * negative within. DistanceOf joins skull, relief and hair, and nothing is stored, so each
 * question is worked out anew from the features. Find walks along a line of sight until that
 * distance vanishes and so turns a side and a row into a point; PlaceOf goes the other way. The
 * remaining functions give curves for lids and lips, and masks for hair, beard and lips that
 * shaping and painting share, so that colour and form agree.
 */
#include "content/make/head_shape.h"

#include "content/make/distance_field.h"
#include "content/make/noise.h"

#include <algorithm>
#include <cmath>
#include <iterator>

using namespace skeleton;

namespace {

// From where a row looks, and how steeply up in degrees, ahead and to the sides. The nearer it is to the
// face, the better it sees the sides of the nose.
struct Row {
    float row, up, upBeside, fromZ, fromY;
};
// Sorted by the first number, with no value twice, since LookFrom searches in this order and
// divides by the difference of neighbours.
constexpr Row Rows[] = {{0, 0, 0, 1.425f, -0.01f},         {0.05f, -8, -5, 1.485f, -0.008f},
                        {0.08f, -35, -9, 1.535f, 0},       {0.11f, -62, -13, 1.56f, 0.02f},
                        {0.19f, -42, -11, 1.567f, 0.043f}, {0.32f, -14, -7, 1.574f, 0.05f},
                        {0.52f, -4, -2, 1.605f, 0.05f},    {0.7f, 6, 2, 1.637f, 0.042f},
                        {0.84f, 32, 20, 1.664f, 0.015f},   {1, 90, 90, 1.664f, -0.012f}};

struct Sight {
    N5mVector from;
    float up; // in radians
};
Sight LookFrom(const HeadPlace& place) {
    const Row* next = std::ranges::find_if(Rows, [&](const Row& row) { return row.row >= place.row; });
    // Keeps one entry before and one at next, even for row 0 or a row past the end. For row 0.61
    // the neighbours are 0.52 and 0.7, the part is 0.5, and straight ahead the view rises by 1
    // degree from a height of 1.621.
    next = std::clamp(next, std::begin(Rows) + 1, std::end(Rows) - 1);
    const Row& before = next[-1];
    // Beside is 0 straight ahead, 0.63 at an angle of 0.95 and nearly 1 at the back.
    const float part = (place.row - before.row) / (next->row - before.row),
                beside = 1 - std::exp(-std::pow(place.side / 0.95f, 2.0f));
    const auto mix = [&](float Row::*member) { return std::lerp(before.*member, next->*member, part); };
    return {{0, std::lerp(mix(&Row::fromY), -0.01f, beside), mix(&Row::fromZ)},
            std::lerp(mix(&Row::up), mix(&Row::upBeside), beside) * Pi / 180};
}

} // namespace

float Step(float from, float to, float value) {
    // From may be larger than to, which gives a falling step: Step(1.25, 0.45, 0.85) is (-0.4) /
    // (-0.8), so 0.5. Equal limits would divide by zero.
    const float part = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return part * part * (3 - 2 * part);
}

float Bump(float x, float z, float width, float height) {
    const float part = x * x / (width * width) + z * z / (height * height);
    // At one width from the middle 0.37 is left. Beyond three widths it is cut to 0, where the
    // curve is down to about 0.0001, which saves the exponential for most points.
    return part < 9 ? std::exp(-part) : 0;
}

// The features come from the look's name, so the same name leads to the same call of FaceOf. f is
// taken from face, which therefore has to be built before it.
HeadShape::HeadShape(const Look& look)
    : look(look)
    , face(FaceOf(look.name))
    , f(face.features) {}

// Not a point: x is a factor for the nose's width, y and z are where its tip lies. Callers unpack
// it as wide, tipY and tipZ.
N5mVector HeadShape::NoseTip() const {
    const float soft = f.isMan ? 0.0f : 1.0f;
    return {1 - 0.2f * soft + 0.25f * f.noseWidth, 0.1025f - 0.0025f * soft + 0.005f * f.noseLength,
            1.593f + 0.0015f * soft - 0.004f * f.noseLength + 0.0035f * f.noseTip};
}

// Bones and flesh, right and left alike.
float HeadShape::SkullOf(const N5mVector& place) const {
    // Folding x to one side means that each part is placed once, at a positive x, and appears on
    // both.
    const N5mVector at{std::abs(place.x), place.y, place.z};
    const float heavy = f.weight, soft = f.isMan ? 0.0f : 1.0f;
    float head = FromBall(at, {0, -0.014f, 1.672f}, {0.0725f + 0.0035f * f.skull, 0.094f, 0.079f});
    // The last number of Blend is how softly two parts run into each other: wide for the large
    // masses, and smaller for details such as the nose, which would otherwise melt away.
    head = Blend(head,
                 FromBall(at, {0, 0.014f, 1.609f},
                          {0.0545f - 0.0045f * soft + 0.002f * f.skull + 0.0045f * heavy, 0.069f,
                           0.086f - 0.004f * soft + 0.002f * f.chin}),
                 0.03f);
    // The lower jaw, from its corner to the chin
    const N5mVector corner{0.0405f - 0.006f * soft + 0.0065f * f.jaw + 0.003f * heavy, 0.01f,
                           1.56f + 0.004f * soft - 0.003f * f.jaw},
        chin{0.0115f - 0.005f * soft + 0.005f * f.jaw, 0.07f + 0.005f * f.chin,
             1.5305f + 0.003f * soft - 0.003f * f.chin};
    head = Blend(head, FromLimb(at, corner, chin, 0.0135f - 0.001f * soft + 0.002f * heavy, 0.0125f), 0.038f);
    head = Blend(head,
                 FromBall(at, {0, 0.0775f - 0.001f * soft + 0.005f * f.chin, 1.53f + 0.003f * soft},
                          {0.0165f - 0.0035f * soft + 0.003f * f.jaw, 0.0125f, 0.013f}),
                 0.02f);
    // Cheeks with their bones
    head = Blend(head,
                 FromBall(at, {0.0415f + 0.0035f * f.skull, 0.0465f, 1.6085f},
                          {0.0195f + 0.002f * f.cheekbones, 0.022f, 0.0145f}),
                 0.028f);
    head = Blend(head, FromBall(at, {0.028f, 0.053f, 1.576f}, {0.0245f - 0.0025f * soft, 0.024f, 0.026f}),
                 0.028f);
    // The ridge over the eyes
    head = Blend(head,
                 FromLimb(at, {0.012f, 0.0765f - 0.003f * soft + 0.003f * f.browRidge, 1.658f},
                          {0.043f, 0.0635f - 0.0015f * soft + 0.002f * f.browRidge, 1.66f}, 0.0085f, 0.0075f),
                 0.016f);
    // Carving affects only what has been joined so far. The flesh below the eyes and the lids come
    // afterwards, so the sockets do not cut into them.
    head = Carve(head, FromBall(at, {0.0305f, 0.096f, 1.638f}, {0.0205f, 0.0175f, 0.0105f}), 0.015f);
    head = Blend(head, FromBall(at, {0, 0.068f, 1.566f}, {0.034f, 0.022f, 0.025f}), 0.026f); // over the teeth
    head = Blend(head, FromBall(at, {0.031f, 0.0655f, 1.615f}, {0.017f, 0.013f, 0.01f}),
                 0.014f); // below the eyes

    // The nose: its back, its tip and its wings
    const auto [wide, tipY, tipZ] = NoseTip();
    // The nose is joined from its own parts first, with a tight radius, and only then to the face.
    const float back = Blend(
        FromLimb(at, {0, 0.0765f, 1.654f}, {0, tipY - 0.001f, tipZ + 0.0065f}, 0.0062f * wide,
                 0.0064f * wide),
        FromBall(at, {0, 0.092f + 0.004f * f.noseHump, 1.623f}, {0.0055f * wide, 0.005f, 0.012f}), 0.006f);
    head = Blend(head, back, 0.015f);
    const float tip = Blend(FromBall(at, {0, tipY, tipZ}, {0.0086f * wide, 0.0075f, 0.0075f}),
                            FromBall(at, {0.0112f * wide, 0.0885f, tipZ - 0.0025f},
                                     {0.0068f - 0.0008f * soft, 0.0098f, 0.0068f - 0.0008f * soft}),
                            0.007f);
    head = Blend(head, tip, 0.0075f);
    // Its base is level, or it would be dark below each lamp.
    head = Carve(head, FromBall(at, {0, tipY - 0.002f, tipZ - 0.0175f}, {0.026f * wide, 0.013f, 0.0092f}),
                 0.0025f);

    // Closed lids, whose opening has edges of its own
    const N5mVector eye = Eye;
    // The ball is 0.0021 larger than the eye, 0.0009 more than the moving lid of AddUpperLid,
    // which can so slide beneath it.
    head = Blend(head, FromBall(at, eye, {EyeSize + 0.0021f, EyeSize + 0.0021f, EyeSize + 0.0021f}), 0.0085f);

    // What hangs below the chin
    constexpr float chinsFrom = 0.3f; // of the weight
    // The height grows from 0.009 at a weight of 0.3 to 0.0181 at a weight of 1.
    if (heavy > chinsFrom)
        head = Blend(head,
                     FromBall(at, {0, 0.045f, 1.521f},
                              {0.036f - 0.006f * soft, 0.03f, 0.009f + 0.013f * (heavy - chinsFrom)}),
                     0.02f);
    return Blend(head, NeckOf(at), 0.02f);
}

// With its two cords.
float HeadShape::NeckOf(const N5mVector& at) const {
    const float wide = (f.isMan ? 0.0465f : 0.039f) + 0.006f * f.weight + 0.003f * f.jaw;
    float neck = FromLimb(at, {0, -0.02f, 1.41f}, {0, -0.012f, 1.58f}, wide + 0.006f, wide);
    // Only the cord at positive x is given, so the point must come with x already folded, as
    // SkullOf passes it.
    neck = Blend(neck, FromLimb(at, {0.014f, 0.036f, 1.43f}, {0.9f * wide, -0.008f, 1.57f}, 0.0075f, 0.009f),
                 0.012f);
    if (f.isMan)
        neck = Blend(neck, FromBall(at, {0, 0.036f, 1.482f}, {0.0075f, 0.0075f, 0.0095f}), 0.01f);
    return neck;
}

// How much higher the lips meet than in the middle between them. Nobody here is unfriendly.
static float LipLineAt(float toCorner) {
    // In the middle the line lies 0.0006 lower, at the corners 0.0019 higher, which is the trace
    // of a smile.
    return 0.0019f * std::pow(std::abs(toCorner), 4.0f) -
           0.0006f * std::exp(-std::pow(toCorner / 0.2f, 2.0f));
}

float HeadShape::FromLipLine(const N5mVector& at) const {
    // The fourth power grows quickly outside the mouth: three widths out it would give 0.15. Past
    // 1.3 widths the line therefore stays level.
    return at.z - Bones[Mouth].place.z - LipLineAt(std::min(std::abs(at.x) / MouthWidth(), 1.3f));
}

float HeadShape::FromFold(const N5mVector& at) {
    const float down = 1.589f - at.z;
    // Zero on the fold, positive towards the ear. At a height of 1.579 down is 0.01, and the fold
    // lies at 0.0178 + 0.0062 - 0.0007 = 0.0233 from the middle.
    return std::abs(at.x) - 0.0178f - 0.62f * down + 7 * down * std::abs(down);
}

// Small things of the skin, outwards.
float HeadShape::ReliefOf(const N5mVector& at) const {
    constexpr float ends = 0.015f, full = 0.045f; // towards the ears
    // The quick way out for the sides, the back and the neck. It leaves no edge at y, because the
    // step at the end has also fallen to 0 there.
    if (at.y < ends || at.z < 1.5f)
        return 0;
    const float x = std::abs(at.x), z = at.z, old = std::max(f.age - 0.25f, 0.0f);
    const float up = FromLipLine(at), thick = 1 + 0.35f * f.lips, soft = f.isMan ? 0.0f : 1.0f;
    // Positive values push the skin outwards, as DistanceOf subtracts them.
    float out = 0;
    // Lips: the upper one has a bow
    const float across = std::clamp(1 - std::pow(x / 0.0265f, 2.0f), 0.0f, 1.0f),
                lip = thick * across * (1.8f - 0.8f * across);
    out += 0.0029f * lip * Bump(0, up - 0.0036f * thick, 1, 0.0036f * thick);
    out += 0.0035f * lip * Bump(0, up + 0.0046f * thick, 1, 0.0042f * thick);
    out -= 0.0022f * Bump(x, up, 0.0165f, 0.0014f);
    out -= 0.0008f * Bump(x - 0.0275f, up, 0.005f, 0.006f); // corners
    out -= 0.0012f * Bump(x, up - 0.0165f, 0.003f, 0.007f); // below the nose
    out -= 0.002f * Bump(x, up + 0.0155f, 0.015f, 0.0045f); // above the chin
    // From the nose to the corners of the mouth
    const float beside = FromFold(at);
    out -= (0.0003f + 0.0019f * old + 0.0006f * std::max(f.weight, 0.0f)) *
           Bump(beside, z - 1.576f, 0.0036f, 0.0125f);
    out += (0.0008f + 0.0018f * old) * Bump(beside - 0.0085f, z - 1.58f, 0.008f, 0.012f);
    // Hollow or round cheeks
    out += (0.0018f * soft + 0.004f * f.weight - 0.0025f * f.hollow) *
           Bump(x - 0.047f, z - 1.576f, 0.016f, 0.022f);
    out -= 0.0018f * old * Bump(x - 0.022f, z - 1.6185f, 0.011f, 0.0022f); // below the eyes
    return out * Step(ends, full, at.y);
}

// Subtracting bumps makes this only nearly a distance, so the searches below take somewhat less
// than the full step.
float HeadShape::DistanceOf(const N5mVector& at) const { return SkullOf(at) - ReliefOf(at) - HairAt(at); }

N5mVector HeadShape::NormalAt(const N5mVector& at) const {
    // Differences over 0.0007 to each side show where the distance grows fastest, which is
    // outwards. Details much smaller than this are smoothed over. Unit makes dividing by the step
    // needless.
    constexpr float step = 0.0007f;
    const auto along = [&](const N5mVector& way) { return DistanceOf(at + way) - DistanceOf(at - way); };
    return Unit({along({step, 0, 0}), along({0, step, 0}), along({0, 0, step})});
}

N5mVector HeadShape::Find(const HeadPlace& place) const {
    const auto [from, up] = LookFrom(place);
    const N5mVector way{std::sin(place.side) * std::cos(up), std::cos(place.side) * std::cos(up),
                        std::sin(up)};
    // The walk begins 0.17 out, and the distance carries it inwards while it is positive and back
    // outwards if it went too deep.
    float away = 0.17f;
    constexpr int steps = 60; // more where it looks along the surface
    for (int i = 0; i < steps; ++i) {
        const float distance = DistanceOf(from + way * away);
        away -= distance * 0.9f;
        if (std::abs(distance) < 0.00001f)
            break;
    }
    // Where the walk has not settled after all its steps, the clamp still gives a point within
    // reasonable reach.
    return from + way * std::clamp(away, 0.01f, 0.2f);
}

HeadPlace HeadShape::PlaceOf(const N5mVector& at) const {
    // Side and row depend on each other, because the point one looks from moves with both. So each
    // round seeks the row for the present side and then corrects the side.
    HeadPlace place{std::atan2(at.x, at.y), 0.5f};
    constexpr int rounds = 8, halvings = 16;
    for (int round = 0; round < rounds; ++round) {
        // Up to 0.99 only, as the view is vertical at row 1 and its tangent has no useful value.
        // Rows outside these limits are never returned. Sixteen halvings narrow the range to about
        // 0.00001.
        float low = 0.1f, high = 0.99f;
        for (int i = 0; i < halvings; ++i) {
            place.row = (low + high) / 2;
            const auto [from, up] = LookFrom(place);
            (from.z + std::hypot(at.x, at.y - from.y) * std::tan(up) < at.z ? low : high) = place.row;
        }
        place.side = std::atan2(at.x, at.y - LookFrom(place).from.y);
    }
    return place;
}

// Comes from before the face straight back, keeping x and z; the y passed in is not used. x and z
// have to lie on the face, since arrival is not checked.
N5mVector HeadShape::Front(const N5mVector& at) const {
    N5mVector place{at.x, 0.125f, at.z};
    constexpr int steps = 30;
    for (int i = 0; i < steps; ++i)
        place.y -= 0.8f * DistanceOf(place);
    return place;
}

float HeadShape::OpennessOf(const N5mVector& at, const N5mVector& normal) const {
    float hidden = 0, weight = 1, sum = 0;
    for (const float away : {0.002f, 0.005f, 0.011f, 0.022f}) {
        // Over open, flat skin the distance equals the way gone, so nothing is hidden. Something
        // near makes it shorter. If only the nearest of the four is fully covered, hidden is 1 /
        // 2.952 and the result about 0.66.
        hidden += weight * std::clamp(1 - DistanceOf(at + normal * away) / away, 0.0f, 1.0f);
        sum += weight;
        weight *= 0.8f;
    }
    return 1 - hidden / sum;
}

float HeadShape::AboveHairline(const N5mVector& at) const {
    constexpr struct {
        float side, height;
    } line[] = {{0, 1.7f},       {0.45f, 1.702f}, {0.8f, 1.69f},       {1, 1.665f},
                {1.25f, 1.635f}, {1.38f, 1.625f}, {1.52f, 1.655f},     {1.85f, 1.65f},
                {2.05f, 1.61f},  {2.4f, 1.565f},  {Pi + 0.01f, 1.545f}};
    const HairStyle& style = face.hair;
    const float side = std::abs(std::atan2(at.x, at.y - 0.005f));
    // The search leaves out the first and the last knot, so next[-1] exists, and if nothing is
    // found the last knot is used. That one lies just past Pi to take in the very back. For a side
    // of 0.9 the height is halfway between 1.69 and 1.665, so 1.6775.
    const auto* next = std::ranges::find_if(std::begin(line) + 1, std::end(line) - 1,
                                            [&](const auto& knot) { return knot.side >= side; });
    float height =
        std::lerp(next[-1].height, next->height, (side - next[-1].side) / (next->side - next[-1].side));
    // Hair goes first at the temples, then on top.
    height += style.receding *
              (0.022f * std::exp(-std::pow((side - 0.55f) / 0.3f, 2.0f)) + 0.01f * std::exp(-side * side));
    const float fromParting = std::atan2(at.x - style.parting, at.y - 0.005f);
    // Lowers the hairline in a point, measured round the parting instead of the middle.
    height -= style.peak * std::exp(-std::pow(fromParting / 0.25f, 2.0f));
    float above = at.z - height;
    // Hair now also ends above: at 1.672 over the ears and 1.692 at the back. In front this end
    // drops to about 1.64, below the hairline, so that no hair remains there.
    if (style.cut == HairStyle::Bald) // a ring of it is left
        above = std::min(above, (1.672f - 0.02f * std::cos(side) - at.z) * (side > 1 ? 1.0f : 4.0f) -
                                    (side < 1 ? 0.05f : 0));
    return above;
}

float HeadShape::HairAt(const N5mVector& at) const {
    const HairStyle& style = face.hair;
    // No hair on the neck or before the brow, whatever the hairline says; this also spares the
    // search in AboveHairline.
    if (at.z < 1.53f || (at.y > 0.05f && at.z < 1.66f))
        return 0;
    const float above = AboveHairline(at), rise = Step(-0.001f, 0.02f, above);
    return rise <= 0
               ? 0
               : style.volume * rise *
                     (1 + (style.cut == HairStyle::Curls ? 0.3f * Noise(at * 70) : 0.12f * Noise(at * 60)));
}

float HeadShape::BeardAt(const N5mVector& at) const {
    if (at.y < -0.01f)
        return 0;
    // The upper end is 1.581 in the middle and 1.59 at x = 0.05, and then climbs to 1.602 at x =
    // 0.065, towards the ears.
    const float x = std::abs(at.x), z = at.z,
                cheek = 1.59f - 0.2f * std::max(0.045f - x, 0.0f) +
                        1.2f * std::max(x - 0.055f, 0.0f); // its upper end
    float on = Step(cheek + 0.005f, cheek - 0.006f, z) * Step(1.488f, 1.51f, z);
    // The lips are left out by the same mask that paints them, so the two meet without a gap.
    on *= Step(-0.01f, 0.012f, at.y) * (1 - LipsAt(at));
    on *= 1 - Bump(x, z - 1.5765f, 0.0035f, 0.008f) * 0.4f; // below the nose
    on *= 1 - 0.8f * Step(0.02f, 0.028f, x) * Bump(x - 0.034f, z - 1.587f, 0.01f, 0.011f);
    return on;
}

// ---- Eyes and mouth

N5mVector HeadShape::LidEdge(float angle, float over) const {
    constexpr float half = 1.12f; // how far to the corners, as an angle of the ball
    // The angle runs round the opening: 0 and Pi are the corners, and a positive sine is the upper
    // lid. Negative heights are turned positive for the power and back again, as a fractional
    // power needs a positive base.
    const float side = half * std::cos(angle), height = std::sin(angle),
                open = height > 0 ? 0.5f + 0.1f * f.eyes : 0.39f + 0.06f * f.eyes,
                up = (height > 0 ? std::pow(height, 0.85f) : -std::pow(-height, 0.9f)) * open +
                     0.05f * f.eyeTilt * std::cos(angle);
    const float radius = EyeSize + over;
    const N5mVector way{std::sin(side), std::cos(side) * std::cos(up), std::cos(side) * std::sin(up)};
    return Eye + way * radius;
}

// Of the border of the lips.
float HeadShape::LipHeight(float angle) const {
    const float full = 1 + 0.35f * f.lips, c = std::cos(angle), s = std::sin(angle);
    // The upper lip dips to 0.72 in the middle and has its two peaks of about 1.09 a quarter of
    // the way to the corners.
    const float bow = 1 - 0.28f * std::exp(-std::pow(c / 0.13f, 2.0f)) +
                      0.1f * std::exp(-std::pow((std::abs(c) - 0.25f) / 0.12f, 2.0f));
    const float up = s > 0 ? 0.0072f * full * bow * std::pow(s, 1.25f) : -0.0088f * full * std::pow(-s, 1.1f);
    return Bones[Mouth].place.z + up + LipLineAt(c);
}

N5mVector HeadShape::LipBorder(float angle) const {
    // Uses the angle in the same way as LipLine, so equal angles give points that belong together.
    return Front({MouthWidth() * std::cos(angle), 0, LipHeight(angle)});
}

N5mVector HeadShape::LipLine(float angle) const {
    // Lips overlap a little: corners of both in one place would be taken for one, which no mouth could open.
    const float toCorner = std::cos(angle), over = 0.00015f * std::sin(angle);
    // The upper lip, with a positive sine, reaches 0.00015 down and the lower one as much up, an
    // overlap of 0.0003 in the middle.
    return Front({MouthWidth() * toCorner, 0, Bones[Mouth].place.z + LipLineAt(toCorner) - over});
}

float HeadShape::LipsAt(const N5mVector& at) const {
    const float c = at.x / MouthWidth();
    // Also keeps c within what acos accepts, and the back of the head, which has the same x and z,
    // out.
    if (at.y < 0.07f || std::abs(c) >= 1 || std::abs(at.z - Bones[Mouth].place.z) > 0.02f)
        return 0;
    // The arc cosine lies between 0 and Pi, where the sine is not negative, so angle gives the
    // upper border and -angle the lower one.
    const float angle = std::acos(c), upper = LipHeight(angle), lower = LipHeight(-angle);
    // The nearer border counts. The mask begins 0.0006 outside it and is full 0.0007 inside.
    return Step(-0.0006f, 0.0007f, std::min(upper - at.z, at.z - lower));
}
