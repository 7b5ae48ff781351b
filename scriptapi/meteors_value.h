#pragma once

#include "engine/script/handle.h"

class Mission;

// The meteors around the player, for missions: density, speed, direction, damage and maserDamage.
N5cHandle MakeMeteorsValue(Mission& mission);
