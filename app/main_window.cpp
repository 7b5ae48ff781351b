#include "app/main_window.h"

#include "app/game_app.h"
#include "app/loading_screen.h"
#include "engine/gui/console.h"
#include "engine/gui/window.h"
#include "engine/render/device.h"
#include "engine/sound/sound_system.h"
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "mainmenu/menu.h"
#include "objects/object_loading.h"
#include "platform/clock.h"
#include "platform/window.h"

#include <utility>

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
    N5wReleaseCapture(); // a slider would follow the mouse when that comes back
    N5sSystem::Get()->SetSoundEnabled(false);
}

bool closes = false; // the player wants it, since the last frame

} // namespace

bool MainWindowProc(const Message& message) {
    if (message.code == WM_CLOSE && message.first == 1 && GameApp::Get() && GameApp::Get()->inGame)
        return closes = true;
    if (message.code == WM_DESTROY) {
        closes = false;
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

void AnswerClosing(GameApp& game) {
    constexpr double doubleClick = 0.5; // seconds: its second half is no answer
    static double last = 0;
    if (!closes || game.loadingScreen->IsRunning())
        return;
    closes = false;
    const double now = ClockSeconds();
    if (now - std::exchange(last, now) < doubleClick)
        return;
    if (game.console)
        game.console->Deactivate(); // it has the keys
    if (game.inGame && !game.menu)
        game.Act(Action::MainMenu);
    if (game.menu && game.menu->IsOverGame())
        game.menu->ClickExit();
    else
        game.requests.quit = true;
}
