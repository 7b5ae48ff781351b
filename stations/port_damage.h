#pragma once

#include "objects/damage_system.h"

// What damage does only to ports: guns break.
DamageSystem::EffectKind PortGunDamage();
