#pragma once

#include "engine/render/effect.h"
#include "engine/render/node.h"

// Draws parts of a model as light in the air, whatever their materials say: each mesh shows its first
// texture.
class LightPaint {
public:
    struct Look {
        D3DCOLORVALUE colour{1, 1, 1, 1};
        // Which of the cells of its picture, counted from the left upper corner. Cells are squares, so many
        // in a row.
        int cell = 0, cellsInARow = 1;
        float lines = 0, halo = 0; // how strong: 0 to 1
        bool covers = true;        // else it only adds its light
    };
    // What a mesh looks like; false: it isn't shown.
    using Choice = std::function<bool(const N5tNode& mesh, Look& look)>;

    explicit LightPaint(const char* effect)
        : effect(LoadEffect(effect)) {}

    void Draw(N5tNode& node, const Look& look) const;
    void Draw(N5tNode& node, const Choice& choose) const;

private:
    bool SetLook(N5tNode& mesh, const Look& look) const;

    const EffectHolder effect;
};
