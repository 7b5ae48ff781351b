#include "content/make/people.h"

#include <cmath>

// Bodies, their clothes and hands. Each piece hangs on one bone.

using namespace skeleton;

namespace {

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

} // namespace

void AddBody(const Look& look, PersonSurfaces& person) {
    auto& [hair, skin, jacket, trousers, boots, white, iris, lips, inside, drink, glass] = person;
    const float w = look.width;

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

        const bool holdsGlass = side > 0 && look.drink.a > 0;
        for (Shape& part : MakeHand(side, holdsGlass ? GraspGlass() : HangFingers(side)))
            skin.pieces.push_back({forearm, std::move(part)});
    }
    if (look.drink.a > 0)
        AddGlass(drink, glass);
}
