#include "app/game_app.h"
#include "app/loading_screen.h"
#include "app/wide_screen.h"
#include "engine/gui/system.h"
#include "engine/sound/sound_buffer.h"
#include "engine/sound/sound_system.h"
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "interiors/interior.h"
#include "interiors/interior_menu.h"
#include "interiors/room.h"
#include "objects/location.h"
#include "objects/physics/collidable.h"
#include "player/ship_tarn.h"
#include "stations/station_kinds.h"

// What scripts, menus and rooms do with the game while it runs.

void GameApp::SetPause(bool on) {
    paused = on;
    N5sSystem* sounds = N5sSystem::Get();
    if (!on) {
        sounds->ResumeCategories({SOUND_SPEECH, SOUND_EFFECTS});
        clock.fixedStepMode = film.active;
        return;
    }
    camera.cut = true;
    ReleaseHeldActions();
    if (playerShip)
        playerShip->SilenceAlarms(); // nobody can do anything about them now
    if (IsInRoom())
        sounds->PauseCategories({SOUND_SPEECH, SOUND_EFFECTS});
}

void GameApp::ReleaseHeldActions() {
    actionBindings->ReleaseAll();
    if (playerShip)
        playerShip->StopWeapons();
    if (playerShip && !paused && !menu) // it flies on, and nobody hears the mouse that is pushed aside
        playerShip->sight.Centre();
    if (interiorMenu)
        interiorMenu->LetGo();
}

void GameApp::SetMousePosition(float x, float y) {
    if (!playerShip)
        return;
    if (!playerShip->GetCollidable())
        playerShip->SetPointerPosition(x, y);
    else if (N5wSystem* active = N5wGetActiveSystem())
        active->SetCursorPosition(x, y);
}

namespace {

// Whoever listens to the devices gets it, as if the button had been pressed and let go.
void Click(N5InputSystem& input, std::uint32_t button) {
    const InputEventHandler handler = input.GetEventCallback();
    if (!handler.callback)
        return;
    handler.callback(button + MousePressed, 0, 0, handler.context);
    handler.callback(button, 0, 0, handler.context);
}

} // namespace

void GameApp::SimulateLeftClick() { Click(*inputSystem, 0); }
void GameApp::SimulateRightClick() { Click(*inputSystem, 1); }

// ---- Interiors

Interior* GameApp::GetCurrentInterior() const {
    if (!playerShip)
        return nullptr;
    if (auto* interior = dynamic_cast<Interior*>(innerObject))
        return interior;
    // On a port's deck he is there, on a station's hull he isn't.
    return dynamic_cast<Interior*>(dynamic_cast<PortBase*>(playerShip->GetCollidable()));
}

bool GameApp::IsInRoom() const {
    const Interior* const interior = GetCurrentInterior();
    return interior && interior->IsRoomActive();
}

// ---- Calls

void GameApp::OnCallEnded() {
    if (playerShip)
        playerShip->OnCallEnded();
}

// ---- Cut scenes

void GameApp::ShowLetterbox() {
    cutScene = true;
    if (wideScreen)
        wideScreen->Show();
}

void GameApp::HideLetterbox() {
    cutScene = false;
    if (wideScreen)
        wideScreen->Hide();
}

void GameApp::FadeToBlack() {
    if (loadingScreen)
        loadingScreen->Resume(LoadingScreen::FadeToBlack);
}

bool GameApp::IsInFilm() const {
    const Interior* const interior = GetCurrentInterior();
    const InteriorRoom* const room = interior ? interior->GetCurrentRoom() : nullptr;
    return cutScene || (room && room->film.WillEnd());
}

// Who is saved in a gate would stand behind it, and still on this side.
bool GameApp::CanSave() const {
    return !IsInFilm() && requests.gate.empty() && !(playerShip && playerShip->destroyed);
}

void GameApp::PlayRefusal() {
    if (!N5sSystem::Get())
        return;
    if (!refusal)
        refusal =
            std::make_unique<N5sSoundBuffer>(SoundParameters{"Sound\\CannotSave.ogg", SOUND_EFFECTS, 0});
    if (refusal->IsPlaying())
        return;
    refusal->Rewind();
    refusal->Play();
}

// ---- The view into the ground has as many levels as the location shows at the camera.

void GameApp::SetNextViewMode() {
    const int last = starSystem ? starSystem->DetailLevel(camera.worldPosition) : 3;
    groundView.mode = (groundView.mode == last ? 0 : groundView.mode + 1) & 3;
    groundView.changed = true;
}

void GameApp::SetPreviousViewMode() {
    const int last = starSystem ? starSystem->DetailLevel(camera.worldPosition) : 3;
    groundView.mode = (groundView.mode == 0 ? last : groundView.mode - 1) & 3;
    groundView.changed = true;
}
