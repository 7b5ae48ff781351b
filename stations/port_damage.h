#pragma once

#include "objects/damage_system.h"

#include <span>

// What damage can do to a port: what it does to all stations, and guns that break.
std::span<const DamageSystem::EffectKind> PortDamageKinds();
