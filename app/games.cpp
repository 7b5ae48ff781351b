#include "app/game_app.h"
#include "mainmenu/menu.h"
#include "platform/system.h"

// What this program can't do yet. Whoever asks for it hears so, and finds everything as it was.

void GameApp::StartWorld() {
    MessageBox("There is no world to fly in yet: this version ends at its menu.", "New game",
               MB_OK | MB_ICONINFORMATION);
    if (!menu)
        menu = MakeMenu(*this, MenuMain);
    SelectActiveGuiSystem();
}

void GameApp::SaveGame(bool, bool, const char*, const char*, SaveFormat) {
    MessageBox("This version can't save games yet.", "Save", MB_OK | MB_ICONINFORMATION);
}

// Neither has anything to do before a world can be started.
void GameApp::ReturnToMainMenu() { requests.returnToMenu = false; }
void GameApp::ChangeLocation() { pendingGate.clear(); }
