/*
 * Builds the tables that scripts receive. Objects go in by their descriptions, not as live
 * objects.
 */
#include "ships/ship_events.h"

#include "engine/script/vm.h"
#include "objects/object_value.h"
#include "ships/ship.h"
#include "world/selection.h"

N5cHandle MakeShipEvent(const char* type, const Ship& ship) {
    const N5cHandle event = MakeEvent(type);
    event.Member("ship").Set(MakeObjectValue(ship.GetDescription()));
    return event;
}

void AddSite(const N5cHandle& event, const Ship& ship, const LiveObject& site) {
    event.Member("site").Set(MakeObjectValue(site.GetDescription()));
    // Without the test for null, a site with no description would count as selected whenever
    // nothing is.
    if (ship.IsPlayer() && site.GetDescription() && GetSelectedWorldObject() == site.GetDescription())
        SelectWorldObject(nullptr);
}

void AddAttacker(const N5cHandle& event, const LiveObject* attacker) {
    // Otherwise the event has no such member at all.
    if (attacker && attacker->GetDescription())
        event.Member("attacker").Set(MakeObjectValue(attacker->GetDescription()));
}
