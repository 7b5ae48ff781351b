#pragma once

#include "engine/render/nodes.h"

#include <vector>

// A bone of a skeleton: an animation moves its pose, which moves the palettes of the skins that it drives.
class N5skBone : public N5tNode {
public:
    struct DrivenSkin {
        N5tAnimation* skin = nullptr; // null when the model has none of the name
        int paletteIndex = 0;         // in range when there is a skin
        N5mMatrix meshBind;           // from the skin at rest into the bone at rest
        N5mMatrix meshBindInverse;    // from the model into the skin at rest
    };

    N5skBone(const N5String& name, const N5mMatrix& local, const std::vector<int>& paletteIndices)
        : N5tNode(NodeKind("BONE"), name, {}, 0)
        , local(local)
        , pose(local) {
        for (const int index : paletteIndices)
            skins.push_back({nullptr, index, {}, {}});
    }

    void Draw(DWORD = 0, DrawExtra = {}) override {}

    // Where the bone is now, in its parent's space: for those who move it or place things on it.
    N5mMatrix& GetPoseMatrix() { return pose; }

    // Takes the skins of this bone and of those below it to be at rest as they stand. Scenes do so when they
    // load a model, before anything moves.
    void PrepareBindPose();
    // Writes the palettes for the poses of this bone and of those below it. The parent's matrix leads into
    // the model.
    void UpdatePose(const N5mMatrix& parentMatrix = {});

    const N5mMatrix local; // as the model has it
    N5mMatrix pose;        // as the animation wants it
    N5mMatrix inverseBind; // from the model into the bone at rest
    std::vector<DrivenSkin> skins;
};
