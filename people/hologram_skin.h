#pragma once

#include "engine/render/node.h"

class N5tMaterial;
class N5tScene;

// Skin and clothes of a head on the phone. The last digit in the name of a material says by which of the
// effects "GoloTV0" to "GoloTV8" it is seen. They are lit by the model's node "Lamp".
class HologramSkin {
public:
    explicit HologramSkin(const N5tScene& scene); // whose materials get their effects

    int Draw(N5tNode& node, int code, int pass) const; // a DrawCallback

private:
    void SetParameters(const N5tMaterial& material, const N5tNode& node) const;

    N5tNode* const lamp; // null without one
};
