#pragma once

#include "engine/core/vector.h"

#include <iterator>

// The bones on which the game's people hang, in metres: they stand on the ground and look along y, z up.
namespace skeleton {

enum Bone : int {
    Hips,
    Chest,
    Head,
    Mouth,
    ArmL,
    ForearmL,
    ArmR,
    ForearmR,
    Jaw,
    EyeL,
    EyeR,
    Lids,     // the upper ones, which turn about the middle of both eyes
    LowerLip, // with the chin
    ThighL,
    ShinL,
    ThighR,
    ShinR,
    BoneCount
};
inline constexpr N5mVector Eye{0.031f, 0.0685f, 1.634f}; // the right one
inline constexpr struct {
    const char* name;
    int parent;
    N5mVector place; // in the whole body
} Bones[] = {
    {"Hips", -1, {0, 0, 0.95f}},
    {"Chest", Hips, {0, 0, 1.12f}},
    {"Head", Chest, {0, 0.005f, 1.5f}},
    {"Mouth", Head, {0, 0.094f, 1.563f}},
    {"ArmL", Chest, {-0.178f, 0, 1.39f}},
    {"ForearmL", ArmL, {-0.235f, 0, 1.13f}},
    {"ArmR", Chest, {0.178f, 0, 1.39f}},
    {"ForearmR", ArmR, {0.235f, 0, 1.13f}},
    {"BoneMasseter", Head, {0, 0.03f, 1.61f}},
    {"EyeL", Head, {-Eye.x, Eye.y, Eye.z}},
    {"EyeR", Head, Eye},
    {"Lids", Head, {0, Eye.y, Eye.z}},
    {"LowerLip", Head, {0, 0.094f, 1.563f}},
    {"ThighL", Hips, {-0.09f, 0, 0.86f}},
    {"ShinL", ThighL, {-0.1f, 0.01f, 0.48f}},
    {"ThighR", Hips, {0.09f, 0, 0.86f}},
    {"ShinR", ThighR, {0.1f, 0.01f, 0.48f}},
};
static_assert(std::size(Bones) == BoneCount);

inline N5mVector PlaceInParent(int bone) {
    return Bones[bone].parent < 0 ? Bones[bone].place : Bones[bone].place - Bones[Bones[bone].parent].place;
}

} // namespace skeleton
