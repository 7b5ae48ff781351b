#pragma once

#include "engine/script/handle.h"
#include "world/ship_weapon.h"

// Adds the weapons of a script list. Only ships say which of them are masked.
void ReadWeapons(const N5cHandle& list, ShipWeapons& weapons, bool withMasks = false);
