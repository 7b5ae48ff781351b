#pragma once

#include "engine/core/vector.h"

#include <cmath>

class N5xEffect;

// The haze in which effects stand outside. To be set before a location's effects are drawn, as is
// nearFarSplit.
struct EffectHaze {
    N5mVector colour;         // 0 to 1
    float density = 0;        // of a metre; 0 for none
    N5mVector light{1, 1, 1}; // of the day, for what doesn't shine by itself
};
inline EffectHaze effectHaze;
// Of light so many metres away.
inline float GetClearPart(float distance) { return std::exp(-effectHaze.density * distance); }

void ApplyHaze(const EffectHaze& haze, float unit = 1); // until the device's fog is switched off; metres

// What is drawn while it lives fades into the haze, if there is any. Only for pictures that hide what is
// behind them: light that is added would bring the haze's own along.
class HazeScope {
public:
    HazeScope();
    ~HazeScope();
    HazeScope(const HazeScope&) = delete;
    HazeScope& operator=(const HazeScope&) = delete;

private:
    const bool on;
};

// For pictures that have their alpha in their colours: their effects work it out by themselves.
void SetHaze(N5xEffect& effect);
