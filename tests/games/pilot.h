#pragma once

#include "game/input/action_bindings.h"
#include "mainmenu/menu.h"
#include "platform/files.h"
#include "platform/system.h"
#include "player/ship_tarn.h"
#include "tests/mainmenu/find_control.h"
#include "tests/support/player.h"

// Somebody who comes through the menu into a ship.
class Pilot {
public:
    explicit Pilot(Player& player)
        : player(player) {
        player.WaitUntil([] { return GameApp::Get()->menu != nullptr; }, 120);
    }

    static GameApp& Game() { return *GameApp::Get(); }
    static ShipTarn& Ship() { return *Game().playerShip; }
    static std::string SaveNamed(const std::string& name) { // as a whole file, once it has been saved
        Game().WaitForSaves();
        return Game().profile.GetFolder() + name + ".n5c";
    }

    void StartNewGame() {
        Game().menu->Open(Menu::Page::Main);
        player.Wait(2);
        player.Click(*FindButton(Game().menu->GetSystem(), "New game"));
        WaitForGame();
    }
    void Load(const std::string& save) { // as the menu does, and in flight the key for it
        Game().requests.startScript = save;
        Game().requests.startWorld = true;
        (Game().menu ? Game().requests.leaveMenu : Game().requests.returnToMenu) = true;
        player.Wait();
        player.WaitUntil([] { return !Game().requests.startWorld; });
    }
    void WaitForGame() {
        player.WaitUntil([] { return Game().inGame && Game().playerShip && !Game().menu; }, 120);
    }

private:
    Player& player;
};

inline GameApp& Game() { return Pilot::Game(); }
inline ShipTarn& MyShip() { return Pilot::Ship(); }

// What message boxes say while it lives.
class Boxes {
public:
    Boxes()
        : before(SetMessageBoxHook([this](const std::string& text, const std::string&, std::uint32_t) {
            said += text + "\n";
            return int(IDOK);
        })) {}
    ~Boxes() { SetMessageBoxHook(before); }

    std::string said;

private:
    MessageBoxHook before;
};
