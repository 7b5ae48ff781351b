#pragma once

#include "engine/script/handle.h"

class LiveObject;
class Ship;

// What scripts hear of ships: a table with "type" and "ship", to be completed and posted.
N5cHandle MakeShipEvent(const char* type, const Ship& ship);

// "site": where it has arrived. A player whose target that was has none any more, or the autopilot and the
// arrows would lead him back from wherever he goes next.
void AddSite(const N5cHandle& event, const Ship& ship, const LiveObject& site);

// "attacker", when there is one that scripts can know.
void AddAttacker(const N5cHandle& event, const LiveObject* attacker);
