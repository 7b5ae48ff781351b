#pragma once

#include "engine/core/vector.h"

#include <algorithm>

class N5cHandle;
class Storage;

// The meteors that stream past the player, as missions want them. Saved games keep them.
struct MeteorShower {
    static constexpr float Most = 400;

    float density = 0; // 0 to 1, of the most that there can be
    float speed = 90;  // metres per second
    N5mVector direction{0, 0, 1};
    float damage = 2.1f;      // of each to the player's ship
    bool maserDamage = false; // it is energy, which shields hold off

    void SetDensity(float value) { density = std::clamp(value, 0.0f, 1.0f); }
    bool operator==(const MeteorShower&) const = default;
    void Write(Storage& storage) const; // as a script, when it isn't the usual one
    void Read(const N5cHandle& table);  // which others may have written into a saved game instead
};
