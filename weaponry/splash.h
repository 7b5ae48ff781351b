#pragma once

#include "engine/core/vector.h"

class Collidable;
class Weapon;

// Damage to all that is near an explosion: whole within the weapon's inner radius, none at the outer one.
void SplashDamage(Weapon& weapon, const TVector<double>& centre, const Collidable* spared = nullptr);
