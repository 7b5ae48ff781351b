/*
 * Brings a new game into one of many situations and leads it back from there into flight. The
 * tests pick a Scene from the table by the number of their round and call its begin, which mostly
 * runs game scripts and waits until their effect can be seen. StepTowardsFlight goes the other
 * way: it looks at what is in the way now, does one thing about it and is called again after a
 * frame, until it returns false.
 */
#pragma once

#include "ai/ai_ship.h"
#include "engine/gui/console.h"
#include "engine/script/vm.h"
#include "game/hud.h"
#include "game/menu_commands.h"
#include "interiors/interior.h"
#include "interiors/interior_menu.h"
#include "interiors/room.h"
#include "mission/live_objects.h"
#include "objects/scenario.h"
#include "people/phone.h"
#include "player/gun_post.h"
#include "ships/ship_docking.h"
#include "stations/port.h"
#include "tests/games/gate_flight.h"
#include "tests/support/pilot.h"
#include "world/location_object.h"
#include "world/ship.h"

// Whatever a player can be in the middle of, and the way back into flight from there.

inline std::string GetRoom() {
    // Gives an empty name both in space and in an interior without a current room, so callers can
    // compare without asking first. The names carry their station, as in "Harbour_Bar".
    const Interior* const inside = Pilot::Game().GetCurrentInterior();
    const InteriorRoom* const room = inside ? inside->GetCurrentRoom() : nullptr;
    return room ? std::string(room->name) : "";
}

inline void Run(const std::string& script) { Pilot::Game().vm->RunString(script); }

inline void OpenWindow(Player& player, int command) {
    Pilot::Game().hudMenu->Send(command);
    player.Wait(2);
}

inline void Dock(Player& player, const char* room = nullptr) {
    Run("scenario.jump('Terna', scenario.playerShip.position, false, 0, 'Harbour');");
    player.WaitUntil([] { return Pilot::Game().GetCurrentInterior() != nullptr; }, 60);
    // Without a room the player stays wherever docking has put him.
    if (!room)
        return;
    Pilot::Game().GetCurrentInterior()->EnterRoomByName(room, true, false);
    player.WaitUntil([&] { return GetRoom() == std::string("Harbour_") + room; });
}

inline void ManPort(Player& player) {
    const auto isThere = [] {
        LiveObject* const port = Find("Free Port");
        return port && port->IsLoaded();
    };
    // The factor moves the ship away from the port's centre by a ten-thousandth of its distance
    // from the origin: 10 for a port that is 100000 away.
    Run("scenario.playerShip.position = scenario.findObject('Free Port').position * 1.0001;");
    player.WaitUntil(isThere, 60);
    auto& port = dynamic_cast<Port&>(*Find("Free Port"));
    // Sets by hand what ties the ship to the port. StepTowardsFlight later looks for the gun post
    // in innerObject, so without it the player wouldn't be taken for a gunner.
    Pilot::Ship().SetCollidable(&port);
    Pilot::Game().innerObject = &port;
    port.EnterRoomByName("Tower", true, true);
    player.WaitUntil([] { return GetRoom() == "Free Port_Tower"; });
}

// In the turret of a larger ship, while somebody comes near.
inline void ManTurret(Player& player) {
    GameApp& game = Pilot::Game();
    dmShip& record = *Pilot::Ship().GetShipRecord();
    // The type and the gun go into the record first, because the ship is then built anew from it.
    // The script below places the raider beside that new ship, so it has to be in the scene by
    // then.
    ChangeShipType(record, "Ship Pelican");
    ShipWeapon& gun = record.Weapons.Add();
    gun.PortNumber = 4;
    gun.WeaponName = "Talon";
    game.RecreatePlayerShip();
    player.WaitUntil([&] { return game.playerShip->IsInScene(); }, 60);
    Run("raider('Foe', 1, beside(scenario.playerShip, 300, 100, 900), scenario.playerShip);");
    player.Press(game.actionBindings->FindKeyForAction(Action::NextViewTowerMode));
    EXPECT_EQ(game.playerShip->observerType, ShipTarn::FromTower);
}

// As the menu does it: the world goes on in a pause then, and nothing can be saved.
inline void HostSession(Player& player) {
    GameApp& game = Pilot::Game();
    game.RequestReturnToMainMenu();
    player.WaitUntil([&] { return game.menu != nullptr; });
    constexpr int network = 1;
    // These settings have to be made in the menu, before the game loads, as the session comes into
    // being with it.
    game.multiplayer.mode = MultiplayerState::HostSession;
    game.multiplayer.serviceProvider = network;
    game.multiplayer.playerName = game.playerObjectName;
    Pilot pilot(player);
    pilot.Load("");
    pilot.WaitForGame();
    EXPECT_TRUE(game.multiplayer.session);
}

inline void Take(Player& player, const char* mission) {
    // A changed title is the sign that the new mission runs, so it must differ from the one
    // before, or the wait sees no change.
    const N5String before = Pilot::Game().scenario->GetMissionTitle();
    Run(std::string("nextMission('Missions/") + mission + ".n5c', 0);");
    player.WaitUntil([&] { return Pilot::Game().scenario->GetMissionTitle() != before; });
}

// With torpedoes, above the cruiser from which the raiders come.
inline void MeetCruiser(Player& player) {
    // The order matters: the event and the cruiser belong to this mission, so it has to run before
    // either is used.
    Take(player, "Cruiser");
    Run("trigger event {'type' => 'Dialog', 'name' => 'TorpedoesWanted'};");
    player.Wait(); // they are hung under the ship
    Run("scenario.jump('Cinder', beside(scenario.findObject('Obstinate'), 0, 900, 0));");
    player.WaitUntil([] { return Find("Obstinate") && Pilot::Ship().IsLoaded(); }, 60);
}

// The pointer takes no captures, so a scene gets what it needs from the player and from
// Pilot::Game().
struct Scene {
    const char* name;
    void (*begin)(Player&); // in a new game
};

// The order is part of what a round number means: rounds 4 and 28 both play the shop, as 28 % 24 =
// 4. A scene put in before it would shift that, and with it the usual first round of the purse
// test.
inline const Scene Scenes[] = {
    {"open space", [](Player&) {}},
    {"battle",
     [](Player&) {
         // The nine raiders stand in a row from -1600 to 1600 with the fifth in the middle, and i
         // mod 3 gives three of each kind. The four allies stand at 0, 300, 600 and 900.
         Run("var i = 0; for (i = 0; i < 9; i = i + 1) raider('Foe ' + i, i mod 3,"
             " beside(scenario.playerShip, 400 * i - 1600, 300, 1500), scenario.playerShip);"
             "for (i = 0; i < 4; i = i + 1) scenario.createShip('Ship Kestrel', 'Terna', 'friend', 2, 0,"
             " beside(scenario.playerShip, 300 * i, 200, 300), 'Ally ' + i).ai.setTask('Attack');");
     }},
    {"docked", [](Player& player) { Dock(player); }},
    {"talk in the bar",
     [](Player& player) {
         Dock(player, "Bar");
         Run("scenario.initiateDialog(scenario.Tovi);");
     }},
    {"shop",
     [](Player& player) {
         Run("scenario.Player.cash = 90000;");
         Dock(player, "Shop");
         Pilot::Game().interiorMenu->Show();
     }},
    {"map", [](Player& player) { OpenWindow(player, HudCommand::OpenMap); }},
    {"phone", [](Player& player) { OpenWindow(player, HudCommand::OpenPhone); }},
    {"ground",
     [](Player& player) {
         Run("scenario.jump('Terna', scenario.findObject('Landing Beacon').position + vector(200, 0, 0),"
             " true);");
         // The ship is tested before its altitude is read, since there may be none during the
         // jump.
         player.WaitUntil([] { return Pilot::Game().playerShip && Pilot::Ship().altitude < 100; }, 60);
     }},
    {"guns of a port", [](Player& player) { ManPort(player); }},
    {"jump", [](Player& player) { FlyThrough(player, "Ember Gate", {}); }},
    {"film",
     [](Player&) {
         // The handler comes before the film starts, so that a skip finds it from the first
         // picture on.
         Run("on event('type' => 'FilmSkip') { scenario.stopFilm(); } scenario.startFilm();"
             "filmFrom(beside(scenario.playerShip, 60, 20, 90), scenario.playerShip.position);");
     }},
    {"escape menu",
     [](Player& player) { player.Press(Pilot::Game().actionBindings->FindKeyForAction(Action::MainMenu)); }},
    {"after the story",
     [](Player& player) {
         Take(player, "OpenWorld");
         Run("var news = ''; foreach ({'RaceWanted', 'FreightWanted'} as news)"
             " trigger event {'type' => 'Dialog', 'name' => news};"
             "trigger event {'type' => 'Timeout', 'name' => 'SomebodyComes'};");
     }},
    {"race",
     [](Player& player) {
         Take(player, "OpenWorld");
         Run("scenario.playerShip.position = beside(scenario.findObject('Ring Road'), 0, 0, -900);"
             "trigger event {'type' => 'Dialog', 'name' => 'RaceWanted'};"
             "trigger event {'type' => 'PlayerAtStart'};");
     }},
    {"turret", ManTurret},
    {"console", [](Player& player) { player.Press(Pilot::Game().console->closeKey); }},
    {"session", HostSession},
    {"delivery", [](Player& player) { Take(player, "Delivery"); }},
    {"escort", [](Player& player) { Take(player, "Escort"); }},
    {"rig", [](Player& player) { Take(player, "Rig"); }},
    {"ground targets", [](Player& player) { Take(player, "Ground"); }},
    {"last fight", [](Player& player) { Take(player, "LastFight"); }},
    {"cruiser", MeetCruiser},
    {"last round", [](Player& player) { Take(player, "LastRound"); }},
};

// What a player does next who wants to fly, with his keys and the buttons that he sees. False when there is
// nothing left to do.
inline bool StepTowardsFlight(Player& player, int step) {
    // The branches go from what lies on top down to the ship itself, and the first that fits is
    // the one dealt with. Several of them use playerShip unasked, so callers test IsOver() before
    // each step.
    GameApp& game = Pilot::Game();
    const auto press = [&](int action) { player.Press(game.actionBindings->FindKeyForAction(action)); };
    const auto isHandle = [](N5wWindow& window) {
        return window.GetParent() && window.GetParent()->GetName() == "BottomPanel";
    };
    // Clicks the first caption that is found, in the order given, and returns false if there are
    // no windows or none of the buttons.
    const auto click = [&](N5wWindow* windows, std::initializer_list<const char*> captions) {
        for (const char* caption : captions)
            if (N5wButtonWithText* const button = windows ? FindButton(windows, caption) : nullptr) {
                // A button above the upper edge can't be hit. The handle is clicked in its place,
                // and a later step finds the button within reach.
                const bool isPushedAway = button->GetScreenPosition().y < 0; // with the list of rooms
                player.Click(isPushedAway ? *FindControl<N5wWindow>(windows, isHandle) : *button);
                return true;
            }
        return false;
    };
    if (game.menu) {
        // From the escape page one Escape leads out of the menu. While the menu waits for a key,
        // the page is left alone and Escape goes to that wait.
        if (!game.menu->IsWaitingForKey())
            game.menu->Open(Menu::Page::Escape);
        player.Press(Player::Escape);
    } else if (game.console->IsOpen()) {
        player.Press(game.console->closeKey);
    } else if (game.hudMenu->IsMenuActive()) {
        click(game.hudMenu->GetSystem(), {"Close", "Go on", "Hang up"});
    } else if (game.IsPaused()) {
        press(Action::Pause);
    } else if (game.IsCutScene() || game.playerShip->views.ShowsFilm()) {
        // Tries another key with each step, from 2 at step 0 to 10 at step 8 and then 2 again, so
        // a dialogue gets an answer that it accepts sooner or later.
        player.Press(2 + step % 9); // an answer
        press(Action::AutoMouseMode);
    } else if (Interior* const interior = game.interiorMenu->GetInterior()) {
        const InteriorRoom* const room = interior->GetCurrentRoom();
        const bool isGunner = FindGunPost(game.innerObject) && room && !room->IsFree(); // without a cursor
        // "Close" comes before "Take off", so an open window goes first and the ship leaves in a
        // later step. The key is pressed for a gunner or when neither button is there.
        if (isGunner || !click(game.interiorMenu->GetSystem(), {"Close", "Take off"}))
            press(Action::AutoMouseMode);
    } else if (game.playerShip->observerType == ShipTarn::FromTower) {
        press(Action::NextViewMode);
    } else if (game.playerShip->GetAI().GetTaskCount() > 0) {
        press(Action::AutopilotFree);
    } else if (game.playerShip->GetCollidable() && !game.playerShip->GetDocking().HoldsShip()) {
        // The ship still touches something without being held by a dock, so it is lifted off
        // before it counts as free.
        Hands(player).Hold(Action::Up, 20);
    } else {
        // Nothing is pressed here. True means that docking, loading or a transition is still going
        // on and the caller should wait; false means that the ship is free to fly.
        return game.playerShip->GetDocking().HoldsShip() || game.loadingScreen->IsRunning() ||
               game.requests.finishInteriorTransition;
    }
    return true;
}
