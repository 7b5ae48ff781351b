#include "app/main_window.h"

#include "app/game_app.h"
#include "app/loading_screen.h"
#include "engine/render/device.h"
#include "engine/sound/sound_system.h"
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "mainmenu/commands.h"
#include "mainmenu/menu.h"
#include "objects/object_loading.h"
#include "platform/window.h"

namespace {

void ComeToFront(GameApp& game) {
    game.inputSystem->Acquire();
    N5sSystem::Get()->SetSoundEnabled(true);
    // After a loss it is the reset of the device that lets the loader go on.
    if (DevCheckDevice() == DeviceUsable)
        SuspendObjectThreads(false);
}

// Nobody hears how keys are released now, so everything that they hold ends here.
void GoToBackground(GameApp& game, const Window& window) {
    game.inputSystem->Unacquire();
    if (window.IsFullscreen())
        SuspendObjectThreads(true);
    game.ReleaseHeldActions();
    N5sSystem::Get()->SetSoundEnabled(false);
}

// In a game that is as "Exit" in the menu, which says first what would be lost.
bool AsksFirst(GameApp& game) {
    if (!game.inGame || game.requests.quit || (game.loadingScreen && game.loadingScreen->IsRunning()))
        return false;
    if (!game.menu)
        game.Act(Action::MainMenu);
    if (!game.menu || !game.menu->IsOverGame())
        return false;
    if (game.menu->GetOpenPage() != Menu::Page::Escape)
        game.menu->Open(Menu::Page::Escape);
    game.menu->Send(MenuCommand::ExitFromGame);
    return true;
}

} // namespace

bool MainWindowProc(const Message& message) {
    if (message.code == WM_CLOSE)
        return message.first == 1 && GameApp::Get() && AsksFirst(*GameApp::Get());
    if (message.code == WM_DESTROY) {
        PostQuitMessage(0);
        return true;
    }
    if (message.code != WM_ACTIVATE)
        return false;
    const bool active = message.first & 0xFFFF, minimised = message.first >> 16 & 0xFFFF;
    if (GameApp* game = GameApp::Get()) {
        if (active && !minimised)
            ComeToFront(*game);
        else
            GoToBackground(*game, *message.window);
    }
    return true;
}
