#pragma once

#include "engine/script/handle.h"

class LiveObject;
class Ship;

// What scripts hear of ships: a table with "type" and "ship", to be completed and posted.
N5cHandle MakeShipEvent(const char* type, const Ship& ship);

// "attacker", when there is one that scripts can know.
void AddAttacker(const N5cHandle& event, const LiveObject* attacker);
