#include "ai/ai_ship.h"
#include "app/game_app.h"
#include "engine/gui/console.h"
#include "engine/gui/system.h"
#include "engine/render/device.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "game/input/mouse_settings.h"
#include "interiors/interior.h"
#include "interiors/interior_menu.h"
#include "mainmenu/menu.h"
#include "people/phone.h"
#include "platform/window.h"
#include "player/gun_post.h"
#include "player/ship_tarn.h"
#include "ships/ship_docking.h"

#include <algorithm>

// Who gets what the player does. The menus come first, then the rooms, then the ship.

namespace {

bool IsHudWindowOpen(const GameApp& game) { return game.hudMenu && game.hudMenu->IsMenuActive(); }

N5wSystem* GetHudSystem(const GameApp& game) { return game.hudMenu ? game.hudMenu->GetSystem() : nullptr; }

// The list of rooms is there before the player enters the first one.
bool IsInside(const GameApp& game) {
    const Interior* interior = game.GetCurrentInterior();
    return interior && (interior->IsInside() || interior->IsRoomActive());
}

// The mouse steers, or turns the eye.
bool HasShipInput(const GameApp& game) {
    const ShipTarn* const ship = game.playerShip;
    return !ship || ship->UsesMouseSteering();
}

N5wSystem* ChooseGuiSystem(const GameApp& game) {
    if (game.menu)
        return game.menu->GetSystem();
    const bool windowOpen = IsHudWindowOpen(game);
    if (game.interiorMenu && game.GetCurrentInterior() && !windowOpen)
        return game.interiorMenu->GetSystem();
    return HasShipInput(game) && !windowOpen ? nullptr : GetHudSystem(game);
}

struct InputEvent {
    std::uint32_t type;
    std::int32_t index;
    float value;

    // Windows count in per cent of the screen, but a hand's way is as long upwards as it is sideways.
    int GiveTo(N5wSystem* system) const {
        UINT width = 0, height = 0;
        if (type == MouseY)
            DevGetBackBufferSize(width, height);
        const float way = height > 0 ? value * static_cast<float>(width) / static_cast<float>(height) : value;
        return system ? system->inputCallback(type, index, way, system) : 0;
    }
    int GiveTo(ActionBindings& bindings) const {
        return bindings.GetDispatchFunction()(type, index, value, &bindings);
    }
    // The bindings get what the windows had no use for.
    int GiveTo(N5wSystem* system, ActionBindings& bindings) const {
        const int passedOn = GiveTo(system);
        return passedOn ? GiveTo(bindings) : passedOn;
    }
};

// Whoever is on the phone offers answers. The digits that do nothing else choose them, and the last one hangs
// up.
bool GoesToPhone(const GameApp& game, const InputEvent& event) {
    if (!game.phone || event.type != KeyDown)
        return false;
    const std::vector<int> digits = game.actionBindings->FindFreeDigits();
    const auto digit = std::ranges::find(digits, event.index);
    if (digit == digits.end())
        return false;
    const bool hangsUp = digit + 1 == digits.end();
    return game.phone->TakeDigit(hangsUp ? 0 : static_cast<int>(digit - digits.begin()) + 1);
}

// Whoever pushes the menu's cursor over the edge of its window is on his way to the desktop.
void LetMouseOut(const GameApp& game, const InputEvent& event) {
    const N5wPoint at = N5wGetCursorPos();
    const N5wRectangle area = N5wGetCursorRect();
    const float left = event.type == MouseX ? at.x - area.left : at.y - area.top;
    const float right = event.type == MouseX ? area.right - at.x : area.bottom - at.y;
    if ((event.value < 0 && left <= 0) || (event.value > 0 && right <= 0))
        game.inputSystem->LetMouseOut(at.x, at.y);
}

// Whether what the player holds down is meant for the world.
bool HoldsForWorld(const GameApp& game) {
    const bool typesText = game.console && game.console->IsOpen();
    const bool isHeard =
        game.window && game.window->IsActive(); // else nobody would hear how a stick is let go
    return isHeard && !game.menu && !typesText;
}

int Route(const GameApp& game, const InputEvent& event) {
    if (game.menu) {
        const int answer = event.GiveTo(game.menu->GetSystem());
        if (event.type == MouseX || event.type == MouseY)
            LetMouseOut(game, event);
        return answer;
    }
    const bool windowOpen = IsHudWindowOpen(game),
               isInRoom = IsInside(game) && game.GetCurrentInterior()->IsRoomActive();
    if (!isInRoom && (!windowOpen || !game.IsPaused()) && GoesToPhone(game, event))
        return 0;
    if (game.interiorMenu && IsInside(game) && !windowOpen)
        return event.GiveTo(game.interiorMenu->GetSystem());
    if ((HasShipInput(game) && !windowOpen) || !GetHudSystem(game))
        return event.GiveTo(*game.actionBindings);
    return event.GiveTo(GetHudSystem(game), *game.actionBindings);
}

} // namespace

int GameApp::OnInputEvent(std::uint32_t type, std::int32_t index, float value, void* game) {
    if (type == MouseWheel) // a notch is the same step, however far the mouse goes
        value *= MouseSettings().sensitivity / mouseSettings.sensitivity;
    return Route(*static_cast<GameApp*>(game), {type, index, value});
}

bool GameApp::KeysFlyShip() const {
    const bool isFlying = playerShip && !playerShip->GetDocking().HoldsShip() && !GetCurrentInterior() &&
                          !playerShip->GetAI().FindAutoLanding(); // a key would end it
    const bool isGunner = playerShip && FindGunPost(innerObject);
    return HoldsForWorld(*this) && (isFlying || isGunner) && !IsPaused() && !IsCutScene();
}

bool GameApp::KeysTurnRoom() const {
    return HoldsForWorld(*this) && !IsHudWindowOpen(*this) &&
           !(interiorMenu && interiorMenu->HasOpenWindow());
}

N5wSystem* GameApp::SelectActiveGuiSystem() {
    N5wSystem* chosen = ChooseGuiSystem(*this);
    if (!chosen || chosen != N5wGetActiveSystem())
        N5wSetActiveSystem(chosen);
    return chosen;
}
