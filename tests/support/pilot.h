/*
 * Feeds a running game the input of a player in flight. An action number becomes the key bound to
 * it, and input is injected between frames, with waits through the Player so that the program sees
 * a press before its release. Begin has to run before any flying, since it returns only once a new
 * game has its ship in the scene.
 */
#pragma once

#include "game/input/action_bindings.h"
#include "mainmenu/menu.h"
#include "player/ship_tarn.h"
#include "tests/mainmenu/find_control.h"
#include "tests/support/player.h"

#include <string>

// What a player does in flight.

// Presses and holds what an action is bound to.
class Hands {
public:
    explicit Hands(Player& player)
        : player(player) {}

    void Press(int action) { player.Press(GetKey(action)); }
    // The last wait gives the release a frame of its own, so that the next input can't fall
    // together with it.
    void Hold(int action, int frames) {
        InjectInput(InputKind::Keyboard, GetKey(action), InputPressed);
        player.Wait(frames);
        InjectInput(InputKind::Keyboard, GetKey(action), 0);
        player.Wait();
    }
    // Both axes go in before the one wait, so a slanting movement arrives as one. Negative
    // distances pass through the unsigned type.
    void MoveMouse(int right, int down) {
        InjectInput(InputKind::Mouse, 0, static_cast<std::uint32_t>(right));
        InjectInput(InputKind::Mouse, 4, static_cast<std::uint32_t>(down));
        player.Wait();
    }
    void HoldButton(int frames) {
        InjectInput(InputKind::Mouse, 12, InputPressed);
        player.Wait(frames);
        InjectInput(InputKind::Mouse, 12, 0);
        player.Wait();
    }

private:
    static std::uint32_t GetKey(int action) {
        const int key = GameApp::Get()->actionBindings->FindKeyForAction(action);
        EXPECT_GE(key, 0) << "no key for action " << action;
        return static_cast<std::uint32_t>(key);
    }

    Player& player;
};

// From the menu into a new game.
inline void Begin(Player& player) {
    GameApp& game = *GameApp::Get();
    player.WaitUntil([&] { return game.menu != nullptr; });
    game.menu->Open(Menu::Page::Main);
    player.Wait(2);
    player.Click(*FindButton(game.menu->GetSystem(), "New game"));
    // Sixty seconds instead of the usual twenty. The ship is tested for null before it is asked,
    // because this runs again after each frame while the game is still being set up.
    player.WaitUntil([&] { return game.inGame && game.playerShip && game.playerShip->IsInScene(); }, 60);
    player.Wait(20);
}
