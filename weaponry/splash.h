#pragma once

#include "engine/core/vector.h"

#include <functional>

class Collidable;
class Weapon;

// Damage to all that is near an explosion: whole within the weapon's inner radius, none at the outer one.
void SplashDamage(Weapon& weapon, const TVector<double>& centre,
                  const std::function<bool(const Collidable&)>& spares);
