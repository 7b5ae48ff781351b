#pragma once

#include "engine/render/nodes.h"

#include <vector>

// A bone of a skeleton: an animation moves its pose, which moves the palettes of the skins that it drives.
class N5skBone : public N5tNode {
public:
    struct DrivenSkin {
        N5tAnimation* skin = nullptr; // null when the model has none of the name
        int paletteIndex = 0;         // in range when there is a skin
        N5mMatrix meshBind;
        N5mMatrix meshBindInverse;
    };

    N5skBone(const N5String& name, const N5mMatrix& local, const std::vector<int>& paletteIndices)
        : N5tNode(NodeKind("BONE"), name, {}, 0)
        , local(local)
        , pose(local) {
        for (const int index : paletteIndices)
            skins.push_back({nullptr, index, {}, {}});
    }

    void Draw(DWORD = 0, DrawExtra = {}) override {}

    N5mMatrix& GetPoseMatrix() { return pose; }

    const N5mMatrix local; // as the model has it
    N5mMatrix pose;        // as the animation wants it
    N5mMatrix inverseBind;
    std::vector<DrivenSkin> skins;
};
