#include "content/make/people.h"
#include "content/make/pictures.h"

#include <algorithm>
#include <cmath>

// Heads: the face, what moves in it, hair and beards.

using namespace skeleton;

namespace {

constexpr float EyeSize = 0.0155f;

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

// Where a piece lies in the picture of the face: no two places of it may lie on each other.
struct Patch {
    Shape shape;
    float left, bottom, width, height;
};

std::vector<Patch> MakePatches() {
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

} // namespace

std::vector<Shape> MakeFace() {
    std::vector<Shape> face;
    for (const Patch& patch : MakePatches())
        face.push_back(Unroll(patch));
    return face;
}

void AddHead(const Look& look, PersonSurfaces& person) {
    Surface& hair = person.hair;
    for (const float side : {-1.0f, 1.0f})
        AddEye(side, person.skin, hair, person.white, person.iris, person.boots);
    person.lips.pieces.push_back({Mouth, Smile(Ball(Bones[Mouth].place, Lips, 12), 0.0016f)});
    person.inside.pieces.push_back({MouthInside, MakeMouthInside()});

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
