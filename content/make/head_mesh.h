#pragma once

#include "content/make/detail_levels.h"
#include "content/make/head_shape.h"

#include <array>

// From this level of detail on, the skin has wider meshes, and hair fewer locks.
inline constexpr std::size_t FarLevel = 3;

// Parts have no corners in common.
struct HeadPart : HangingMesh {
    MeshTriangles coarse{}; // what is enough from far away; none: what is left without small things
    std::size_t firstLevel = 0, endLevel = 99; // of detail, in which it is drawn
};

// Parts of the picture of a head.
struct PictureArea {
    float left, bottom, width, height;

    N5mVector At(float across, float up) const { return {left + width * across, bottom + height * up, 0}; }
};
namespace head_picture {
inline constexpr PictureArea Skin{0.001f, 0.252f, 0.998f, 0.746f},
    Eyes[]{{0, 0, 0.12f, 0.12f}, {0, 0.125f, 0.12f, 0.12f}},
    Ears[]{{0.125f, 0, 0.12f, 0.245f}, {0.25f, 0, 0.12f, 0.245f}},
    Lids[]{{0.375f, 0, 0.06f, 0.12f}, {0.375f, 0.125f, 0.06f, 0.12f}}, Mouth{0.44f, 0, 0.055f, 0.12f},
    Teeth{0.44f, 0.125f, 0.055f, 0.12f}, Locks{0.5f, 0, 0.5f, 0.25f};
N5mVector SkinAt(const HeadPlace& place); // u and v
HeadPlace PlaceAt(float u, float v);
} // namespace head_picture

std::vector<HeadPart> MakeHeadSkin(const HeadShape& head); // with lids, ears and the inside of the mouth
std::vector<HeadPart> MakeEyesAndTeeth(const HeadShape& head);
std::vector<HeadPart> MakeHair(const HeadShape& head); // its locks
std::string PaintHead(const HeadShape& head);
Hold HoldSkin(const N5mVector& at, bool isUpper);
