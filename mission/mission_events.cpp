/*
 * Makes the events by which scripts learn that the player has changed place or that a ship is
 * lost, and posts them to the script machine. The second half looks through the posted events:
 * while one whose type ends in "Destroyed" waits there, TellOfDestruction keeps updating the
 * machine, up to its limit.
 */
#include "mission/mission_events.h"

#include "engine/script/vm.h"
#include "objects/object_value.h"
#include "ships/ship.h"

#include <algorithm>

// The event gets no "destroyer" member when there is no attacker or it has no description.
static void AddDestroyer(const N5cHandle& event, const Ship& ship) {
    const LiveObject* const attacker = ship.GetAttacker();
    if (attacker && attacker->GetDescription())
        event.Member("destroyer").Set(MakeObjectValue(attacker->GetDescription()));
}

void PostWorldChange(N5cVM& vm, const char* location) {
    const N5cHandle event = MakeEvent("WorldChange");
    event.Member("to").Set(location);
    vm.PostEvent(event);
}

void PostShipDestroyed(const Ship& ship) {
    const N5cHandle event = MakeEvent("ShipDestroyed");
    event.Member("ship").Set(MakeObjectValue(ship.GetDescription()));
    AddDestroyer(event, ship);
    N5cVM::Instance()->PostEvent(event);
}

void PostPlayerShipDestroyed(const Ship* ship) {
    const N5cHandle event = MakeEvent("PlayerShipDestroyed");
    if (ship)
        AddDestroyer(event, *ship);
    N5cVM::Instance()->PostEvent(event);
}

bool IsDestructionUntold(N5cVM& vm) {
    // Held only for the search: it is released on return, before TellOfDestruction calls Update.
    const std::lock_guard lock(vm.Mutex());
    return std::ranges::any_of(vm.PostedEvents(), [](const N5cHandle& event) {
        return event.HasMember("type") && event.Member("type").GetString().View().ends_with("Destroyed");
    });
}

void TellOfDestruction(N5cVM& vm) {
    constexpr int longest = 100; // whoever hears of it may destroy more, for ever
    for (int round = 0; round < longest && IsDestructionUntold(vm); ++round)
        vm.Update();
}
