#include "content/make/detail_levels.h"
#include "content/make/model_writer.h"
#include "content/make/pictures.h"
#include "content/make/shapes.h"
#include "content/make/skeleton.h"
#include "content/make/steps.h"

#include <algorithm>
#include <array>
#include <cmath>

// The people of the game. Each surface has one colour and hangs on one bone.

using namespace skeleton;

namespace {

constexpr float EyeSize = 0.0155f;

struct Look {
    const char* name;
    ModelColour skin, hair, jacket, trousers, lips, iris;
    float width; // of the body, times the usual one
    enum Hair { Long, Bald, Short } cut;
    bool bearded;
    ModelColour drink{}; // in his hand; none without colour
};
constexpr Look Looks[] = {
    {"Mara",
     {222, 172, 140, 40},
     {92, 44, 26, 40},
     {40, 92, 104, 40},
     {44, 46, 56, 40},
     {170, 76, 74, 40},
     {62, 104, 74, 220},
     0.9f,
     Look::Long,
     false,
     {150, 40, 60, 230}},
    {"Tovi",
     {196, 140, 108, 40},
     {120, 116, 112, 40},
     {178, 104, 38, 40},
     {70, 62, 54, 40},
     {142, 84, 72, 40},
     {72, 104, 138, 220},
     1.12f,
     Look::Bald,
     true},
    {"Ilan",
     {140, 94, 66, 40},
     {26, 22, 22, 40},
     {112, 40, 60, 40},
     {36, 34, 44, 40},
     {112, 58, 52, 40},
     {86, 50, 26, 220},
     1,
     Look::Short,
     false,
     {184, 120, 40, 230}},
    {"Odo",
     {236, 196, 172, 40},
     {150, 60, 30, 40},
     {64, 92, 46, 40},
     {52, 44, 40, 40},
     {168, 92, 84, 40},
     {92, 128, 140, 220},
     1.2f,
     Look::Short,
     true},
    {"Vera",
     {206, 156, 128, 40},
     {150, 150, 154, 40},
     {32, 46, 88, 40},
     {26, 30, 46, 40},
     {156, 82, 78, 40},
     {74, 92, 120, 220},
     0.94f,
     Look::Long,
     false},
    {"Hanne",
     {176, 122, 96, 40},
     {196, 192, 186, 40},
     {96, 52, 36, 40},
     {38, 34, 34, 40},
     {140, 74, 68, 40},
     {88, 70, 48, 220},
     1.04f,
     Look::Long,
     false},
    {"Bea",
     {232, 188, 160, 40},
     {214, 168, 84, 40},
     {150, 52, 74, 40},
     {58, 56, 70, 40},
     {186, 84, 88, 40},
     {84, 120, 150, 220},
     0.88f,
     Look::Long,
     false,
     {206, 60, 84, 230}},
    {"Gus",
     {214, 160, 130, 40},
     {70, 66, 62, 40},
     {86, 92, 98, 40},
     {64, 54, 44, 40},
     {150, 84, 74, 40},
     {74, 92, 70, 220},
     1.22f,
     Look::Bald,
     true,
     {212, 140, 30, 230}},
    {"Ida",
     {118, 78, 56, 40},
     {20, 18, 20, 40},
     {196, 150, 48, 40},
     {46, 58, 78, 40},
     {120, 56, 56, 40},
     {70, 44, 28, 220},
     0.96f,
     Look::Short,
     false,
     {96, 176, 92, 230}},
    {"Lou",
     {200, 150, 118, 40},
     {58, 38, 26, 40},
     {52, 110, 76, 40},
     {40, 40, 46, 40},
     {150, 82, 74, 40},
     {92, 70, 48, 220},
     1.02f,
     Look::Short,
     true,
     {206, 132, 26, 230}},
    {"Pim",
     {240, 204, 182, 40},
     {200, 96, 40, 40},
     {70, 84, 150, 40},
     {90, 78, 60, 40},
     {180, 96, 88, 40},
     {92, 140, 120, 220},
     0.92f,
     Look::Short,
     false,
     {70, 140, 206, 230}},
    {"Una",
     {168, 120, 92, 40},
     {168, 164, 160, 40},
     {112, 78, 128, 40},
     {52, 46, 52, 40},
     {148, 76, 80, 40},
     {66, 84, 60, 220},
     1,
     Look::Long,
     false,
     {122, 24, 44, 230}},
    {"Nell",
     {190, 138, 108, 40},
     {136, 52, 40, 40},
     {38, 40, 44, 40},
     {96, 84, 66, 40},
     {166, 76, 76, 40},
     {78, 104, 84, 220},
     1.06f,
     Look::Long,
     false},
    {"Hob",
     {150, 104, 78, 40},
     {110, 104, 98, 40},
     {120, 96, 60, 40},
     {50, 60, 72, 40},
     {122, 66, 60, 40},
     {64, 60, 50, 220},
     1.16f,
     Look::Short,
     true,
     {198, 124, 26, 230}},
    {"Unknown", // whoever calls without a picture
     {96, 104, 112, 40},
     {60, 66, 74, 40},
     {48, 54, 62, 40},
     {44, 46, 56, 40},
     {88, 96, 104, 40},
     {60, 66, 74, 220},
     1,
     Look::Short,
     false},
};

// ---- Shapes

// Shapes are made for ships: what is smaller than a millimetre is left out there.
constexpr float Enlarged = 20;

Shape Turn(std::vector<Turning> profile, int sides) {
    for (auto& [z, radius] : profile)
        z *= Enlarged, radius *= Enlarged;
    return Lathe(profile, sides, Enlarged)
        .Placed(N5mMatrix().Scaling(1 / Enlarged, 1 / Enlarged, 1 / Enlarged));
}

Shape Ball(const N5mVector& centre, const N5mVector& radii, int sides = 14) {
    std::vector<Turning> profile;
    for (int i = 0; i <= sides / 2; ++i) {
        const float angle = (static_cast<float>(i) / static_cast<float>(sides / 2) - 0.5f) * 3.14159265f;
        profile.push_back({std::sin(angle), std::max(std::cos(angle), 0.01f)});
    }
    N5mMatrix place;
    place.Scaling(radii.x, radii.y, radii.z);
    place.t = centre;
    return Turn(profile, sides).Placed(place);
}

// From one place to another, with round ends.
Shape Limb(const N5mVector& from, const N5mVector& to, float thick, float thin, int sides = 10) {
    const N5mVector way = to - from;
    const float length = way.Length();
    std::vector<Turning> profile;
    for (const float part : {-0.95f, -0.55f})
        profile.push_back({part * thick, thick * std::sqrt(1 - part * part)});
    profile.push_back({0, thick});
    profile.push_back({length, thin});
    for (const float part : {0.55f, 0.95f})
        profile.push_back({length + part * thin, thin * std::sqrt(1 - part * part)});
    N5mMatrix lean;
    lean.z = way * (1 / length);
    const bool isLevel = std::abs(lean.z.z) < 0.5f;
    N5mVector::Normalize(lean.x,
                         isLevel ? N5mVector{-lean.z.y, lean.z.x, 0} : N5mVector{1, 0, -lean.z.x / lean.z.z});
    lean.z.Cross(lean.y, lean.x);
    lean.t = from;
    return Turn(profile, sides).Placed(lean);
}

struct Piece {
    Bone bone;
    Shape shape;
};
struct Surface {
    ModelColour colour; // the alpha is the gloss
    std::vector<Piece> pieces;
};

struct Finger {
    N5mVector root, joint, tip;
    float thick;
};

// Bent a little, as of somebody who holds nothing, below a palm that looks at the thigh.
std::vector<Finger> HangFingers(float side) {
    const auto at = [side](float in, float ahead, float up) {
        return N5mVector{side * (0.24f - in), 0.054f + ahead, 0.85f + up};
    };
    std::vector<Finger> fingers;
    for (int i = 0; i < 4; ++i) {
        const float ahead = 0.026f - 0.0175f * static_cast<float>(i), length = i == 3   ? 0.8f
                                                                               : i == 1 ? 1.1f
                                                                                        : 1;
        fingers.push_back({at(0, ahead, -0.06f), at(0.006f, ahead * 1.08f, -0.062f - 0.038f * length),
                           at(0.024f, ahead * 1.05f, -0.062f - 0.064f * length), 0.0092f});
    }
    fingers.push_back(
        {at(0.004f, 0.024f, -0.012f), at(0.016f, 0.046f, -0.038f), at(0.024f, 0.048f, -0.066f), 0.0105f});
    return fingers;
}

constexpr float GlassWidth = 0.031f; // half of it

// From a glass, z up and the palm at its x, into the right hand of the whole body, whose arm hangs.
N5mMatrix PlaceInHand() {
    N5mMatrix place;
    place.z = {-0.052f, 0.9986f, -0.01f}; // upright as soon as the arm is held as in Holding
    N5mVector::Normalize(place.x, N5mVector{1, 0, 0} - place.z * place.z.x);
    place.z.Cross(place.y, place.x);
    place.t = {0.1945f, 0.054f, 0.812f};
    return place;
}

std::vector<Finger> GraspGlass() {
    const N5mMatrix glass = PlaceInHand();
    const auto at = [&](float degrees, float up) {
        constexpr float away = GlassWidth + 0.0075f;
        const float angle = degrees * 3.14159265f / 180;
        N5mVector place{away * std::cos(angle), away * std::sin(angle), up};
        return place.TransformPointSelf(glass);
    };
    std::vector<Finger> fingers{{at(-25, 0.02f), at(-70, 0.028f), at(-120, 0.024f), 0.0105f}};
    for (const float up : {0.026f, 0.0085f, -0.009f, -0.0265f})
        fingers.push_back({at(30, up), at(80, up), at(140, up), 0.0092f});
    return fingers;
}

std::vector<Shape> MakeHand(float side, const std::vector<Finger>& fingers) {
    std::vector<Shape> hand{Ball({side * 0.24f, 0.054f, 0.82f}, {0.0145f, 0.037f, 0.05f}, 12)};
    for (const auto& [root, joint, tip, thick] : fingers) {
        hand.push_back(Limb(root, joint, thick, thick * 0.92f, 8));
        hand.push_back(Limb(joint, tip, thick * 0.92f, thick * 0.75f, 8));
    }
    return hand;
}

// Nearly full. Nothing of a body can be seen through: the drink is as wide as its glass.
void AddGlass(Surface& drink, Surface& glass) {
    constexpr float w = GlassWidth, middle = 0.001f, bottom = -0.05f, foot = -0.043f, level = 0.045f,
                    rim = 0.08f;
    const auto add = [](Surface& surface, const std::vector<Turning>& profile) {
        surface.pieces.push_back({ForearmR, Turn(profile, 16).Placed(PlaceInHand())});
    };
    add(drink, {{foot, middle}, {foot, 0.9f * w}, {level, 0.97f * w}, {level, middle}});
    add(glass, {{bottom, middle}, {bottom, 0.88f * w}, {foot, 0.9f * w}, {foot, middle}});
    add(glass, {{level, 0.98f * w}, {rim, w}, {rim, 0.93f * w}, {level, 0.9f * w}});
}

// Half a ball that looks up, leaning back by so many degrees: a lid.
Shape Lid(const N5mVector& centre, float radius, float leaning) {
    std::vector<Turning> profile{{0, 0.001f}};
    for (int i = 0; i <= 6; ++i) {
        const float angle = static_cast<float>(i) * 3.14159265f / 12;
        profile.push_back({radius * std::sin(angle), std::max(radius * std::cos(angle), 0.0002f)});
    }
    return Turn(profile, 18).Turned('x', static_cast<double>(leaning)).Moved(centre.x, centre.y, centre.z);
}

// Lids leave free what a calm look shows. A dark line under the upper one are the lashes.
void AddEye(float side, Surface& skin, Surface& hair, Surface& white, Surface& iris, Surface& black) {
    const Bone eye = side < 0 ? EyeL : EyeR;
    const N5mVector centre = Bones[eye].place;
    const auto disc = [&](float over, float width) {
        const float radius = EyeSize + over;
        std::vector<Turning> profile{{0, 0.0002f}};
        for (const float part : {1.0f, 0.7f, 0.35f, 0.02f})
            profile.push_back({std::sqrt(radius * radius - width * part * width * part), width * part});
        return Turn(profile, 18).Turned('x', -90).Moved(centre.x, centre.y, centre.z);
    };
    white.pieces.push_back({eye, Ball(centre, {EyeSize, EyeSize, EyeSize}, 20)});
    iris.pieces.push_back({eye, disc(0.0003f, 0.0068f)});
    black.pieces.push_back({eye, disc(0.0006f, 0.003f)});
    skin.pieces.push_back({Lids, Lid(centre, EyeSize + 0.0017f, 30)});
    black.pieces.push_back({Lids, Lid(centre, EyeSize + 0.0009f, 25)});
    skin.pieces.push_back({Head, Lid(centre, EyeSize + 0.0012f, 180 - 30)});
    // The brow goes down outwards, in two pieces.
    const auto brow = [&](float x, float y, float z) { return N5mVector{side * x, y, z}; };
    hair.pieces.push_back(
        {Head, Limb(brow(0.032f, 0.0865f, 1.6625f), brow(0.0165f, 0.091f, 1.661f), 0.0034f, 0.0032f, 8)});
    hair.pieces.push_back(
        {Head, Limb(brow(0.032f, 0.0865f, 1.6625f), brow(0.048f, 0.077f, 1.658f), 0.0034f, 0.0018f, 8)});
}

// Nobody here is unfriendly: the corners are a little higher than the middle.
Shape Smile(Shape mouth, float higher) {
    for (Triangle& triangle : mouth.triangles)
        for (Corner& corner : triangle)
            corner.position.z += higher * std::pow(corner.position.x / Lips.x, 2.0f);
    return mouth;
}

// What is dark between the lips: a line until they open. It lies on them, bent as they are.
Shape MakeMouthInside() {
    constexpr float over = 0.0007f;
    const N5mVector size = Lips - LipEdge;
    Shape inside = Turn({{0, 1}, {0.01f, 0.75f}, {0.02f, 0.45f}, {0.03f, 0.01f}}, 20).Turned('x', -90);
    for (Triangle& triangle : inside.triangles)
        for (auto& [place, u, v] : triangle) {
            const float x = place.x * size.x / Lips.x;
            place = Bones[MouthInside].place +
                    N5mVector{place.x * size.x, over + Lips.y * std::sqrt(1 - x * x), place.z * size.z};
        }
    return Smile(inside, 0.00026f); // it grows six times as much as the lips when they open
}

std::vector<Surface> MakeBody(const Look& look) {
    const float w = look.width;
    Surface hair{look.hair, {}}, skin{look.skin, {}}, jacket{look.jacket, {}}, trousers{look.trousers, {}},
        boots{{30, 28, 30, 130}, {}}, white{{236, 234, 228, 200}, {}}, iris{look.iris, {}},
        lips{look.lips, {}}, inside{{14, 5, 6, 0}, {}}, drink{look.drink, {}},
        glass{{172, 194, 202, 240}, {}};

    // Halves of widths from the hips to the neck, and how far the body goes forward and back there.
    jacket.pieces.push_back({Chest, Body({{0.9f, 0.165f * w, 0.105f * w, 0.11f * w},
                                          {1.05f, 0.15f * w, 0.1f * w, 0.09f * w},
                                          {1.25f, 0.185f * w, 0.125f * w, 0.105f * w},
                                          {1.39f, 0.206f * w, 0.1f * w, 0.1f * w},
                                          {1.435f, 0.188f * w, 0.085f * w, 0.09f * w},
                                          {1.466f, 0.12f * w, 0.066f, 0.078f},
                                          {1.49f, 0.062f, 0.055f, 0.065f}},
                                         1, 18, 3)});
    trousers.pieces.push_back({Hips, Ball({0, 0, 0.89f}, {0.158f * w, 0.1f * w, 0.1f})});
    for (const float side : {-1.0f, 1.0f}) {
        const Bone arm = side < 0 ? ArmL : ArmR, forearm = side < 0 ? ForearmL : ForearmR,
                   thigh = side < 0 ? ThighL : ThighR, shin = side < 0 ? ShinL : ShinR;
        const N5mVector shoulder = Bones[arm].place, elbow = Bones[forearm].place,
                        wrist{side * 0.24f, 0.05f, 0.88f};
        jacket.pieces.push_back({arm, Limb(shoulder, elbow, 0.06f * w, 0.045f * w)});
        jacket.pieces.push_back({forearm, Limb(elbow, wrist, 0.046f * w, 0.035f)});
        const N5mVector hip = Bones[thigh].place, knee = Bones[shin].place;
        trousers.pieces.push_back({thigh, Limb(hip, knee, 0.085f * w, 0.058f)});
        trousers.pieces.push_back({shin, Limb(knee, {side * 0.1f, 0, 0.14f}, 0.06f, 0.048f)});
        boots.pieces.push_back({shin, Ball({side * 0.1f, 0.045f, 0.05f}, {0.052f, 0.135f, 0.05f})});
        boots.pieces.push_back(
            {shin, Limb({side * 0.1f, 0, 0.25f}, {side * 0.1f, 0, 0.07f}, 0.058f, 0.052f)});

        AddEye(side, skin, hair, white, iris, boots);
        const bool holdsGlass = side > 0 && look.drink.a > 0;
        for (Shape& part : MakeHand(side, holdsGlass ? GraspGlass() : HangFingers(side)))
            skin.pieces.push_back({forearm, std::move(part)});
    }
    if (look.drink.a > 0)
        AddGlass(drink, glass);
    lips.pieces.push_back({Mouth, Smile(Ball(Bones[Mouth].place, Lips, 12), 0.0016f)});
    inside.pieces.push_back({MouthInside, MakeMouthInside()});

    if (look.cut != Look::Bald)
        hair.pieces.push_back({Head, Ball({0, -0.034f, 1.695f}, {0.086f, 0.1185f, 0.085f}, 30)});
    if (look.cut == Look::Long) {
        for (const float side : {-1.0f, 1.0f})
            hair.pieces.push_back({Head, Ball({side * 0.072f, 0.0f, 1.6f}, {0.018f, 0.045f, 0.105f}, 12)});
        hair.pieces.push_back({Head, Ball({0, -0.055f, 1.6f}, {0.082f, 0.062f, 0.13f})});
    }
    if (look.bearded) {
        hair.pieces.push_back({Head, Ball({0, 0.062f, 1.518f}, {0.046f, 0.038f, 0.028f})});
        for (const float side : {-1.0f, 1.0f}) // the moustache
            hair.pieces.push_back({Head, Limb({side * 0.004f, 0.096f, 1.5775f},
                                              {side * 0.027f, 0.087f, 1.5705f}, 0.0062f, 0.0035f, 8)});
    }
    return {hair, skin, jacket, trousers, boots, white,
            iris, lips, inside, drink,    glass}; // the hair comes first
}

// Where a piece lies in the picture of the face: no two places of it may lie on each other.
struct Patch {
    Shape shape;
    float left, bottom, width, height;
};

std::vector<Patch> MakeFace() {
    const Shape head = Body({{1.508f, 0.026f, 0.082f, -0.02f},
                             {1.525f, 0.045f, 0.092f, 0.02f},
                             {1.57f, 0.062f, 0.093f, 0.07f},
                             {1.63f, 0.073f, 0.087f, 0.092f},
                             {1.69f, 0.074f, 0.082f, 0.094f},
                             {1.73f, 0.058f, 0.06f, 0.072f},
                             {1.748f, 0.03f, 0.03f, 0.04f}},
                            1, 22, 3);
    const Shape neck = Limb({0, -0.012f, 1.44f}, {0, -0.005f, 1.56f}, 0.05f, 0.048f);
    const Shape bridge = Limb({0, 0.083f, 1.65f}, {0, 0.1f, 1.604f}, 0.0062f, 0.009f, 14);
    const Shape tip = Ball({0, 0.1f, 1.6f}, {0.0115f, 0.0125f, 0.0105f});
    const auto nostril = [](float x) { return Ball({x, 0.093f, 1.597f}, {0.0068f, 0.01f, 0.0068f}, 10); };
    const auto ear = [](float x) { return Ball({x, -0.005f, 1.625f}, {0.01f, 0.018f, 0.028f}, 10); };
    return {{head, 0.01f, 0.26f, 0.72f, 0.73f},
            {neck, 0.01f, 0.01f, 0.72f, 0.23f},
            {bridge, 0.75f, 0.01f, 0.24f, 0.13f},
            {tip, 0.75f, 0.15f, 0.24f, 0.09f},
            {nostril(-0.0085f), 0.75f, 0.25f, 0.115f, 0.07f},
            {nostril(0.0085f), 0.875f, 0.25f, 0.115f, 0.07f},
            {ear(-0.076f), 0.75f, 0.34f, 0.24f, 0.31f},
            {ear(0.076f), 0.75f, 0.67f, 0.24f, 0.31f}};
}

// Rolled off round the upright through its middle, and cut at the back. What reaches over the cut goes on
// behind it.
Shape Unroll(const Patch& patch) {
    N5mVector low{9, 9, 9}, high{-9, -9, -9};
    for (const Triangle& triangle : patch.shape.triangles)
        for (const Corner& corner : triangle) {
            const N5mVector& p = corner.position;
            low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }
    constexpr float turn = 2 * 3.14159265f, room = 1.15f; // for what goes on
    Shape unrolled = patch.shape;
    for (Triangle& triangle : unrolled.triangles) {
        for (Corner& corner : triangle) {
            const N5mVector p = corner.position - (low + high) * 0.5f;
            corner.u = 0.5f + std::atan2(p.x, p.y) / turn;
            corner.v = patch.bottom + patch.height * (corner.position.z - low.z) / (high.z - low.z);
        }
        const auto [first, last] = std::ranges::minmax(triangle, {}, &Corner::u);
        const bool isCut = last.u - first.u > 0.5f;
        for (Corner& corner : triangle)
            corner.u = patch.left + patch.width * (isCut && corner.u < 0.5f ? corner.u + 1 : corner.u) / room;
    }
    return unrolled;
}

// ---- The model file

// All colours of a body side by side, the first on the left.
constexpr int TintCount = 16, TintWidth = 16; // there is room for some more

std::string PaintTints(const std::vector<Surface>& body) {
    std::vector<Colour> pixels;
    for (int i = 0; i < TintWidth * TintCount * TintWidth; ++i) {
        const auto tint = static_cast<std::size_t>(i / TintWidth % TintCount);
        const ModelColour c = tint < body.size() ? body[tint].colour : ModelColour{};
        const auto part = [](std::uint8_t value) { return static_cast<float>(value) / 255; };
        pixels.push_back({part(c.r), part(c.g), part(c.b), part(c.a)});
    }
    return TgaFile(TintWidth * TintCount, TintWidth, pixels);
}

// The skin, a little warmer where the cheeks are.
std::string PaintFace(const ModelColour& skin) {
    constexpr int size = 128;
    std::vector<Colour> pixels;
    for (int i = 0; i < size * size; ++i) {
        const float u = (static_cast<float>(i % size) + 0.5f) / size,
                    v = (static_cast<float>(i / size) + 0.5f) / size;
        float blush = 0;
        for (const float cheek : {0.25f, 0.4f})
            blush += std::exp(-(std::pow((u - cheek) / 0.04f, 2.0f) + std::pow((v - 0.55f) / 0.07f, 2.0f)));
        const auto part = [](std::uint8_t value) { return static_cast<float>(value) / 255; };
        pixels.push_back({part(skin.r), part(skin.g) * (1 - 0.14f * blush),
                          part(skin.b) * (1 - 0.16f * blush), part(skin.a)});
    }
    return TgaFile(size, size, pixels);
}

struct PersonMesh : LevelledMesh {
    PersonMesh()
        : LevelledMesh{
              {}, {Levels.cells.size() + 1, MeshTriangles()}, Levels.nearDistance, Levels.farDistance} {}

    std::vector<Bone> bones; // of the vertices

    // The game measures from the sphere round all of him: he is so many metres farther away.
    static constexpr float InSphere = 0.7f;
    static inline const LevelSteps Levels{0.5f, 8};
};

// With tangents, which the shadows of faces need.
void WriteMesh(ModelWriter& file, const char* name, const std::string& texture, const PersonMesh& mesh) {
    constexpr int flags = 0x1 | 0x4 | 0x80; // diffuse, ambient, a vertex declaration
    constexpr int triangleList = 4;
    constexpr ModelColour plain{255, 255, 255, 255};
    constexpr std::tuple<const char*, const char*, int> elements[] = {
        {"FLOAT3", "POSITION", 12},   {"FLOAT3", "NORMAL", 12},   {"FLOAT2", "TEXCOORD", 8},
        {"FLOAT3", "TANGENT", 12},    {"FLOAT3", "BINORMAL", 12}, {"FLOAT3", "BLENDWEIGHT", 12},
        {"UBYTE4", "BLENDINDICES", 4}};
    file.Open(ChunkOf(mesh), name, N5mVector{0, 0, 0.9f}, 1.0f, "SKINDF_S1", flags, plain, plain);
    file.Add(1, texture, static_cast<int>(std::size(elements)));
    std::int16_t offset = 0;
    for (const auto& [type, usage, size] : elements) {
        file.Add(std::int16_t(0), offset, type, "DEFAULT", usage, std::uint8_t(0));
        offset = static_cast<std::int16_t>(offset + size);
    }
    file.Add(static_cast<int>(mesh.vertices.size()), CountIndices(mesh), triangleList);
    for (std::size_t i = 0; i < mesh.vertices.size(); ++i) {
        const MeshVertex& v = mesh.vertices[i];
        file.Add(v.position, v.normal, v.u, v.v, v.tangent, v.binormal, N5mVector{1, 0, 0},
                 static_cast<int>(mesh.bones[i]));
    }
    WriteLevels(file, mesh);
    file.Close();
}

MeshShape MakePiece(const Shape& shape) {
    MeshShape mesh = MakeMesh(shape.Placed(N5mMatrix().Scaling(Enlarged, Enlarged, Enlarged)), 80);
    for (MeshVertex& vertex : mesh.vertices)
        vertex.position *= 1 / Enlarged;
    return mesh;
}

// Pieces stay apart: each hangs on a bone.
void AddPiece(const MeshShape& piece, Bone bone, PersonMesh& mesh) {
    const std::size_t first = mesh.vertices.size();
    const auto add = [&](MeshTriangles& level, const MeshTriangles& triangles) {
        for (const auto& [a, b, c] : triangles)
            level.push_back({static_cast<std::uint16_t>(first + a), static_cast<std::uint16_t>(first + b),
                             static_cast<std::uint16_t>(first + c)});
    };
    add(mesh.levels[0], piece.triangles);
    for (std::size_t i = 0; i < PersonMesh::Levels.cells.size(); ++i) {
        const float pixel = PersonMesh::Levels.cells[i] + LevelSteps::CellAt(PersonMesh::InSphere);
        const bool isStretched = bone == Mouth || bone == MouthInside; // thin at rest, but seen when it opens
        add(mesh.levels[i + 1], isStretched ? piece.triangles : Simplified(piece, pixel / 2));
    }
    mesh.vertices.insert(mesh.vertices.end(), piece.vertices.begin(), piece.vertices.end());
    mesh.bones.resize(mesh.vertices.size(), bone);
}

void WriteFace(ModelWriter& file, const std::string& texture) {
    PersonMesh mesh;
    for (const Patch& patch : MakeFace())
        AddPiece(MakePiece(Unroll(patch)), Head, mesh);
    WriteMesh(file, "face", texture, mesh);
}

// Surfaces from one to another as one mesh.
void WriteMesh(ModelWriter& file, const char* name, const std::string& texture,
               const std::vector<Surface>& body, std::size_t first, std::size_t end) {
    PersonMesh mesh;
    for (std::size_t tint = first; tint < end; ++tint)
        for (const auto& [bone, shape] : body[tint].pieces) {
            MeshShape piece = MakePiece(shape);
            for (MeshVertex& vertex : piece.vertices) {
                vertex.u = (static_cast<float>(tint) + 0.5f) / TintCount;
                vertex.v = 0.5f;
            }
            AddPiece(piece, bone, mesh);
        }
    WriteMesh(file, name, texture, mesh);
}

void WriteBone(ModelWriter& file, int bone) {
    N5mMatrix place;
    place.t = PlaceInParent(bone);
    file.Open("BONE", Bones[bone].name, place, 1, "body", bone);
    for (int child = bone + 1; child < BoneCount; ++child)
        if (Bones[child].parent == bone)
            WriteBone(file, child);
    file.Close();
}

std::string WritePerson(const Look& look, const std::vector<Surface>& body) {
    ModelWriter file(ModelWriter::Binary);
    const N5mVector middle{0, 0, 0.9f};
    file.Open("MDLS", look.name, middle, 1.0f, 0);
    file.Open("GANI", "body", middle, 1.0f, N5mMatrix(), +BoneCount);
    for (int i = 0; i < BoneCount; ++i)
        file.Add(N5mMatrix());
    const std::string texture = std::string(look.name) + ".tga";
    WriteMesh(file, "hair", texture, body, 0, 1);
    WriteMesh(file, "skin", texture, body, 1, body.size());
    WriteFace(file, std::string(look.name) + "Face.tga");
    file.Close();
    // Of talking heads. Its light goes the way from it to the feet.
    N5mMatrix lamp;
    lamp.t = {-1, 2, 1.4f};
    file.Open("GROP", "Lamp", middle, 1.0f, lamp).Close().Close();
    WriteBone(file, Hips);
    // From where a talking head is seen.
    N5mMatrix camera;
    N5mMatrix::LookAt(camera, {0.12f, 0.75f, 1.66f}, {0, 0, 1.615f}, {0, 0, 1});
    file.Open("VIEW", "face", camera, 0.47f, 1.0f, 0.1f, 10.0f).Close();
    return file.Finish();
}

} // namespace

void MakePeople(const Path& game) {
    for (const Look& look : Looks) {
        const std::vector<Surface> body = MakeBody(look);
        const std::string name = look.name;
        WriteBytes(game / "Models" / "People" / (name + ".n5t"), WritePerson(look, body));
        WriteBytes(game / "Models" / "People" / (name + ".tga"), PaintTints(body));
        WriteBytes(game / "Models" / "People" / (name + "Face.tga"), PaintFace(look.skin));
    }
}
