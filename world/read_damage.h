#pragma once

#include "engine/core/arrays.h"
#include "engine/script/handle.h"
#include "world/damage_node.h"

// Element i goes into node i, which is added when it isn't there.
void ReadDamageNodes(const N5cHandle& list, TArray<DamageNode>& nodes);
