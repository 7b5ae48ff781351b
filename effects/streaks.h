#pragma once

#include "effects/drawing.h"

#include <vector>

// Short lines of light, each as broad as it is, whatever side it is seen from.
struct Streak {
    N5mVector start, way; // metres, in the space of the world matrix
    float width = 0;
    float brightness = 1; // 0 to 1
};

class StreakPen {
public:
    explicit StreakPen(const char* texture);

    void Draw(const std::vector<Streak>& streaks, const D3DXVECTOR4& colour) const;

private:
    const EffectHolder effect;
    IDirect3DTexture9* const texture;
};
