#pragma once

#include "engine/core/matrix.h"
#include "universe/sky.h"

#include <array>
#include <memory>
#include <vector>

using Register = std::array<float, 4>; // a vertex shader's constant

constexpr int EffectCapacity = 20; // that the settings may describe

// The position, and the effect's number together with a tenth of the size.
Register PackLight(const FlareManager::LightPoint& point);
// The columns of a way from anywhere through the eye onto the screen.
std::array<Register, 4> PackClipMatrix(const N5mMatrix& toEye, const N5mMatrix& projection);

// Points of light that move together. Those that are on come first.
class FlareManager::LightGroup {
public:
    LightHandle* Add(const LightPoint& point, bool enabled);
    void Set(const LightHandle& light, const LightPoint& point) { points[light.index] = PackLight(point); }
    bool Enable(const LightHandle& light, bool on);

    const std::vector<Register>& Points() const { return points; }
    bool IsShown() const { return visible && active > 0; }

    unsigned active = 0;
    std::array<Register, 4> matrix{};
    Register fade{};
    N5mMatrix toEye;
    enum : int { Shown = 1, Accumulated = 2 }; // since it was last shown
    int visible = 0;

private:
    void Swap(unsigned a, unsigned b);

    std::vector<Register> points;
    std::vector<std::unique_ptr<LightHandle>> handles; // in the same order
};
