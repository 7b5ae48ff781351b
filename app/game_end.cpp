#include "app/game_app.h"
#include "app/net/game_session.h"
#include "engine/gui/console.h"
#include "engine/script/print.h"
#include "engine/script/vm.h"
#include "mainmenu/menu.h"
#include "mission/scenario_music.h"
#include "objects/object_loading.h"

// From a running game back to the menu. Nothing of the game is left but the HUD and the font.

void GameApp::ReturnToMainMenu() {
    requests.returnToMenu = false;
    if (!inGame)
        return;
    WaitForModels();
    if (console)
        console->Deactivate();
    SetPrintConsole(PrintMode::Nowhere);
    HideLetterbox();
    requests.save = {};
    StopFilmRecording();
    playerObjectName = "PlayerShip";
    multiplayer.mode = MultiplayerState::NoSession;
    multiplayer.playerName.clear();

    playerShip = nullptr;
    innerObject = nullptr;
    multiplayer.followedObject = nullptr;
    DeleteAllTasks();
    if (!menu || !menu->IsMultiplayerMenuShown())
        DeleteSession();
    DeleteGame();
    vm->Clear();
    RegisterScriptLibraries();
    inGame = false;
    clock.gameTime = savedAt = 0;

    // Whoever loads another game at once doesn't read it, nor at the end of that one.
    const std::string message = std::exchange(multiplayer.menuMessage, {});
    if (!requests.quit && !menu && !requests.startWorld) {
        menu =
            message.empty() ? MakeMenu(*this, MenuMain) : MakeMenu(*this, MenuMultiplayer, message.c_str());
        SelectActiveGuiSystem();
    }
    if (menu && music)
        music->StartTrack("Menu", 3);
}

void GameApp::WaitForModels() {
    const N5cVM::LetOthersIn loaders;
    WaitForObjectLoads();
    WaitForObjectInstantiations();
}
