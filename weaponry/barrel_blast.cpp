/*
 * Draws two pictures as lines of light from the muzzle along the barrel.
 */
#include "weaponry/barrel_blast.h"

#include "effects/drawing.h"
#include "weaponry/light_quads.h"

void BarrelBlast::Load(const std::string& name) {
    fire = LoadEffectTexture((name + "1.tga").c_str());
    glow = LoadEffectTexture((name + "2.tga").c_str());
}

void BarrelBlast::Draw(const Weapon::Mount& barrel, float length, float width, float time) const {
    LightQuads light;
    const auto draw = [&](IDirect3DTexture9* picture, float reach, float strength) {
        light.AddLine(barrel.origin, barrel.origin + barrel.direction * (length * reach), width, strength);
        light.Draw(picture);
    };
    // At time 0.5 the fire reaches 0.75 of the length at half strength.
    draw(fire, 0.5f + 0.5f * time, 1 - time);
    // A parabola: nothing at 0 and 1, full strength at 0.5.
    draw(glow, 1, 4 * time * (1 - time));
}
