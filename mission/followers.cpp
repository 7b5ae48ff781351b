/*
 * Picks the ships near the player that fly in his wing or have him as "Target" or "Leader" in an
 * order, and puts their records behind the gate's exit.
 */
#include "mission/followers.h"

#include "ai/wing.h"
#include "engine/script/table.h"
#include "game/running_game.h"
#include "mission/live_objects.h"
#include "player/ship_tarn.h"
#include "ships/ship.h"
#include "world/ship.h"

#include <vector>

static bool IsAfterPlayer(const Ship& ship, const dmShip& record, const N5String& player) {
    // Record 0 of a wing counts as its leader. A ship in a wing led by someone else may still
    // qualify through its orders below.
    if (const Wing* wing = Wing::FindOf(ship);
        wing && wing->GetRecord(0) && wing->GetRecord(0)->Name == player)
        return true;
    for (std::uint32_t i = 0; i < record.AI.Count(); ++i)
        for (const char* whom : {"Target", "Leader"})
            if (const N5cHandle& order = record.AI[i].Parameters;
                order && order.HasMember(whom) && order.Member(whom).GetString() == player)
                return true;
    return false;
}

void LeadFollowersThrough(RunningGame& game, const dmLocationObject& exit) {
    constexpr double near = 4000, distance = 1000; // metres from the player, and then from the gate
    // Chosen before any is moved, so that each ship is judged by the same state of the location.
    std::vector<dmShip*> followers;
    for (DynamicShip* object : AllCollection<DynamicShip>::Array) {
        auto* const ship = dynamic_cast<Ship*>(object);
        dmShip* const record =
            ship && !ship->IsPlayer() && !ship->IsExploded() ? ship->GetShipRecord() : nullptr;
        // Ships of other machines stay out, as they move only as they are told.
        if (record && !IsForeign(*record) &&
            (ship->GetPosition() - game.playerShip->GetPosition()).Length() < near &&
            IsAfterPlayer(*ship, *record, game.playerObjectName))
            followers.push_back(record);
    }
    for (dmShip* record : followers) {
        PutAtGate(*record, exit, distance);
        record->events = nullptr; // the ship that shows it ends with the location
    }
}
