/*
 * Takes a test from the main menu into space and on into a room. StartGame comes first, since the
 * current interior, which WaitForRoom asks for anew at each check, may be null until a station is
 * entered.
 */
#pragma once

#include "engine/script/vm.h"
#include "interiors/interior.h"
#include "interiors/interior_menu.h"
#include "interiors/room.h"
#include "mainmenu/menu.h"
#include "player/ship_tarn.h"
#include "stations/station_kinds.h"
#include "tests/interiors/enterable.h"
#include "tests/mainmenu/find_control.h"
#include "tests/support/player.h"
#include "world/interior.h"
#include "world/world.h"

inline GameApp& TheGame() { return *GameApp::Get(); }

// From the menu into space.
inline void StartGame(Player& player, const std::string& script = "Missions/Saves/NewSingleGame.n5c") {
    player.WaitUntil([] { return TheGame().menu != nullptr; });
    TheGame().requests.startScript = script;
    TheGame().requests.leaveMenu = TheGame().requests.startWorld = true;
    // The request is carried out over several frames, so the ship may exist while the menu is
    // still closing; all three conditions must hold together.
    player.WaitUntil([] { return TheGame().inGame && TheGame().playerShip && !TheGame().menu; }, 60);
    player.Wait(5);
}

inline void WaitForRoom(Player& player, const std::string& name) {
    player.WaitUntil([&] {
        const Interior* place = TheGame().GetCurrentInterior();
        return place && place->GetCurrentRoom() && place->GetCurrentRoom()->name == name;
    });
    player.Wait(8); // until the loading screen has gone
}
