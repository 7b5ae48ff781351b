/*
 * Adds one to two script globals when the player's own object has destroyed an enemy: one named
 * after the kind of the loss, and one with "ThisMission" before that name.
 */
#include "objects/victories.h"

#include "engine/script/table.h"
#include "engine/script/values.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/live_object.h"
#include "world/location_object.h"

#include <string>

static const char* GetCounter(const dmLocationObject& lost) {
    switch (lost.kind) {
    case ObjectKind::Ship:
        return "NumberPlayerDestroyedEnemy";
    case ObjectKind::Station:
        return "NumberPlayerDestroyedBigEnemy";
    // Whatever is neither ship nor station is told apart by OnGround alone.
    default:
        return lost.OnGround ? "NumberPlayerDestroyedOnGround" : "NumberPlayerDestroyedOrbital";
    }
}

void CountVictory(const dmLocationObject& lost, const LiveObject* destroyer) {
    const dmLocationObject* const victor = destroyer ? destroyer->GetDescription() : nullptr;
    if (!victor || victor->Name != destroyer->game.playerObjectName || lost.Hostility != Enemy)
        return;
    const N5cHandle globals = destroyer->game.vm->GetGlobalTable();
    for (const char* span : {"", "ThisMission"}) {
        const std::string name = std::string(span) + GetCounter(lost);
        // A global that isn't there yet counts from 0, so the first victory sets it to 1.
        const double before = globals.HasMember(name.c_str()) ? globals.Member(name.c_str()).GetNumber() : 0;
        globals.Member(name.c_str()).Set(before + 1);
        globals.As<N5cTable>()->SetPairFlag(*N5cHandle::New<N5cString>(name), true); // saved games keep it
    }
}
