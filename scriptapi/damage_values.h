#pragma once

#include "engine/script/handle.h"

#include <optional>

class dmLocationObject;

// `object.damages` of ships, stations and ports: two values for each node of their damage, 0 when intact.
// Nothing for other objects.
std::optional<N5cHandle> MakeDamagesValue(dmLocationObject& record);

void RepairAllNodes(dmLocationObject& record);
