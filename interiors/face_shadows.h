#pragma once

#include "engine/render/material.h"
#include "engine/render/node.h"
#include "engine/render/render_targets.h"

#include <array>

class N5tScene;

// Faces on which nose, brows and chin throw soft shadows. A model that can have them has a bone
// "BoneMasseter", in the middle of the head, and a node "face" of its own, with a material "SKINDF" whose
// texture coordinates lie nowhere on each other.
class FaceShadows {
public:
    FaceShadows();
    ~FaceShadows();
    FaceShadows(const FaceShadows&) = delete;
    FaceShadows& operator=(const FaceShadows&) = delete;

    // For the next draws of this model, at its place. False when it can't have them.
    bool Prepare(N5tScene& person);
    // As DrawCallback says; false when the node is no such face.
    bool Draw(N5tNode& node, int code, int pass, int& result);

private:
    static constexpr float Radius = 0.17f; // metres, of the ball in which shadows are thrown

    RenderTargetSet* const targets;
    std::array<N5tMaterial, 9> skins; // by the number in the name of the model's own material
};
