#pragma once

#include "scriptapi/record_members.h"
#include "scriptapi/world_object.h"
#include "world/ship.h"

class Ship;

// A ship as scripts hold it: an object of the world that flies.
class ShipMetatable final : public ObjectMetatable {
public:
    explicit ShipMetatable(dmShip* record);
    N5cHandle Clone() override;
};

// What a table of ships hands on.
inline dmShip& AsShip(dmLocationObject& record) { return static_cast<dmShip&>(record); }

Ship* FindShip(const dmLocationObject& record); // the live one, or null

// One that is through with loading, for what is written into the record: the loader reads it. Null for one
// whose next ship is on its way.
Ship* FindLoadedShip(const dmLocationObject& record);

// `ship.ai`, `ship.engines` ...
N5cHandle MakePilotValue(dmLocationObject& record);
N5cHandle MakeEnginesValue(dmLocationObject& record);
N5cHandle MakeSystemsValue(dmLocationObject& record);
N5cHandle MakeUpgradesValue(dmLocationObject& record);
N5cHandle MakeCargoValue(dmLocationObject& record);
N5cHandle MakeEmblemsValue(dmLocationObject& record);
N5cHandle MakeWeaponsValue(dmLocationObject& record);

void LeaveForGood(dmShip& record); // flies away and goes; at once when nobody can see it
