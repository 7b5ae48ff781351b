#include "stations/hit_glows.h"

#include "weaponry/light_quads.h"

#include <algorithm>

void HitGlows::Add(const N5mVector& place) {
    constexpr float near = 50; // metres
    bool known = false;
    for (int i = 0; i < count; ++i)
        if (Glow& glow = glows[static_cast<std::size_t>(i)]; (glow.place - place).Length() < near) {
            glow = {place, 1};
            known = true;
        }
    if (known)
        return;
    glows[count < Most ? static_cast<std::size_t>(count++) : 0] = {place, 1};
}

void HitGlows::Update(float time) {
    constexpr float loss = 0.4f; // per second
    for (int i = 0; i < count;) {
        Glow& glow = glows[static_cast<std::size_t>(i)];
        glow.strength -= loss * time;
        if (glow.strength > 0)
            ++i;
        else
            glow = glows[static_cast<std::size_t>(--count)];
    }
}

void HitGlows::Render(float size) {
    if (count == 0)
        return;
    LightQuads light;
    for (int i = 0; i < count; ++i) {
        const Glow& glow = glows[static_cast<std::size_t>(i)];
        light.AddSpot(glow.place, size * (1.4f - 0.6f * glow.strength), glow.strength);
    }
    light.Draw(LoadEffectTexture("Models\\AtmoFire\\power_field.tga"));
}
