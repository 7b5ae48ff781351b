/*
 * Draws pictures from a second thread while the main thread is busy. Resume chooses the mode and
 * opens the way, Run then draws one picture after another, and Suspend or Finish ends that. The
 * mode, the times and the running flag are set under the game's loading lock, which Run also holds
 * for each picture, so a change falls between two pictures. Finish draws a last one itself, on the
 * caller's thread.
 */
#include "app/loading_screen.h"

#include "app/game_app.h"
#include "effects/screen_effect.h"
#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "mainmenu/loading_indicator.h"
#include "platform/clock.h"
#include "universe/hyperjump_tunnel.h"

#include <algorithm>
#include <cmath>

// The thread begins suspended, so nothing is drawn before the first Resume.
LoadingScreen::LoadingScreen(GameApp& game)
    : game(game)
    , thread([this] { Run(); }, Thread::Suspended) {}

LoadingScreen::~LoadingScreen() {
    Suspend();
    ending = true;
}

void LoadingScreen::ShowProgress() {
    const DeviceScope scope("Splash_Screen");
    game.loadingIndicator->Setup(LoadTextureFile("Resources\\start_splash_00.tga"));
    // The bar is set up and moved on before Resume, as the thread may draw it at once.
    game.loadingIndicator->NextStep();
    Resume(Progress);
}

void LoadingScreen::Resume(Mode newMode, double newShortest) {
    if (running)
        return;
    const std::lock_guard lock(game.loadingLock);
    mode = newMode;
    // The fade counts its steps from startTime, so both start afresh; an old lastStep would hold
    // back the first layers.
    lastStep = 0;
    startTime = TickCount();
    shortest = newShortest;
    running = true;
    thread.Resume();
}

void LoadingScreen::Suspend() {
    if (!running)
        return;
    // With the lock no picture is half drawn. If the thread is waiting for the lock just now, it
    // finds running false afterwards and draws nothing.
    const std::lock_guard lock(game.loadingLock);
    running = false;
    thread.Suspend();
}

void LoadingScreen::Finish() {
    if (running && mode == Progress) {
        // The block ends this lock before Suspend takes it for itself.
        const std::lock_guard lock(game.loadingLock);
        game.loadingIndicator->NextStep();
        DrawPicture();
    }
    Suspend();
}

void LoadingScreen::Run() {
    constexpr std::uint32_t pause = 50, tunnelPause = 15; // milliseconds; the tunnel must run smoothly
    while (!ending) {
        {
            const std::lock_guard lock(game.loadingLock);
            if (running) // it may have been suspended on its way here
                DrawPicture();
        }
        // Sleeps without the lock, which gives the main thread its chance to take it. 50
        // milliseconds allow at most 20 pictures a second, 15 about 66.
        SleepMilliseconds(mode == Hyperjump ? tunnelPause : pause);
        Thread::PassGate();
    }
}

// Unsigned subtraction survives the wrap of the counter: from 0xFFFFFF00 to 0x100 gives 0x200, or
// 512 milliseconds.
std::uint32_t LoadingScreen::Elapsed() const { return TickCount() - startTime; }

void LoadingScreen::DrawPicture() {
    switch (mode) {
    case Progress:
        return DrawProgress();
    case Hyperjump:
        return DrawHyperjump();
    case FadeToBlack:
        return DrawFade();
    case RotatingFade:
        return DrawRotation();
    }
}

void LoadingScreen::DrawProgress() {
    DevBeginScene();
    DevClear(ClearTarget | ClearDepth, 0);
    if (game.loadingIndicator)
        game.loadingIndicator->Draw();
    DevEndScene();
    DevPresent();
}

void LoadingScreen::DrawHyperjump() {
    DevBeginScene();
    DevClear(ClearTarget | ClearDepth, 0);
    if (game.hyperjumpTunnel) {
        game.hyperjumpTunnel->Update();
        game.hyperjumpTunnel->Draw();
    }
    DevEndScene();
    DevPresent();
}

// Each tenth of a second lays a nearly transparent black over the last picture.
void LoadingScreen::DrawFade() {
    constexpr float layer = 11 / 255.0f;
    // At 250 milliseconds the step is 2. A late thread that goes from step 2 to 5 lays one layer,
    // not three.
    const int step = static_cast<int>(Elapsed() / 100);
    if (step <= lastStep)
        return;
    lastStep = step;
    DevBeginScene();
    if (game.screenEffect)
        game.screenEffect->begin();
    DevClear(ClearTarget | ClearDepth, 0);
    if (game.screenEffect)
        game.screenEffect->end(layer, false);
    DevEndScene();
    DevPresent();
}

// The last picture is drawn into a whirl that grows for a second and keeps turning.
void LoadingScreen::DrawRotation() {
    DevBeginScene();
    if (game.screenEffect) {
        const float time = static_cast<float>(Elapsed()) * 0.001f, strength = std::min(time, 1.0f);
        if (game.hyperjumpTunnel)
            game.screenEffect->DrawToSceneTexture(game.hyperjumpTunnel->GetDistortion());
        // A rotation by one radian a second, scaled by the strength. After half a second the
        // strength is 0.5, across about 0.44 and along about -0.24.
        const float across = std::cos(-time) * strength, along = std::sin(-time) * strength;
        game.screenEffect->SetEmbmParams({across, along, -along, across});
        game.screenEffect->Recompose(1, true);
    }
    DevEndScene();
    DevPresent();
}
