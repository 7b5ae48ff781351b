#pragma once

#include "weaponry/weapon.h"

#include <string>

struct IDirect3DTexture9;

// What leaves the barrel of a large gun with its shot: fire, and the glow that is left of it.
class BarrelBlast {
public:
    void Load(const std::string& name); // of its two pictures, without their number
    // Metres; the time runs from 0 to 1.
    void Draw(const Weapon::Mount& barrel, float length, float width, float time) const;

private:
    IDirect3DTexture9 *fire = nullptr, *glow = nullptr; // of the texture cache
};
