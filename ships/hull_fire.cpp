#include "ships/hull_fire.h"

#include <algorithm>

void HullFire::Update(float time) {
    if (!present)
        return;
    constexpr float duration = 30, fade = 3; // seconds
    if (fake <= 0.0001f)
        burning = std::max(burning - time / duration, 0.0f);
    const float target = fake > 0.0001f ? fake : burning;
    intensity = std::clamp(target, intensity - time / fade, intensity + time / fade);
}
