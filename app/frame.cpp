#include "app/frame.h"

#include "app/wide_screen.h"
#include "effects/environment_cube_map.h"
#include "effects/explosion_billboards.h"
#include "effects/screen_effect.h"
#include "engine/core/string_table.h"
#include "engine/gui/console.h"
#include "engine/gui/system.h"
#include "engine/render/scene_lights.h"
#include "engine/script/vm.h"
#include "engine/sound/sound_system.h"
#include "game/end_game_screen.h"
#include "interiors/interior.h"
#include "interiors/subtitles.h"
#include "objects/scenario.h"
#include "objects/scene_light.h"
#include "universe/sky.h"

#include <algorithm>
#include <cmath>

// The picture of a running game, from the sky to the texts in front of everything.

// ---- The whole picture's effect

namespace {

// Scripts set how much of each picture is new.
float GetBlur(Frame& frame) {
    if (!frame.inRoom && frame.location.IsStarFlashing())
        return frame.location.StarFlashLevel();
    const N5cHandle globals = frame.game.vm->GetGlobalTable();
    return globals.HasMember("blur") ? static_cast<float>(globals.Member("blur").GetNumber()) : 1;
}

// They say it for 60 pictures in a second. However quick the frames are, what was seen fades as fast.
float GetNewPart(Frame& frame) {
    const float part = GetBlur(frame);
    const float time = std::max(frame.game.clock.frameTime, 0.005f);
    return part < 1 ? 1 - std::pow(1 - std::max(part, 0.0f), 60 * time) : 1;
}

void EndCapture(Frame& frame, bool blooms = false) {
    if (!frame.hasEffect)
        return;
    frame.game.screenEffect->end(GetNewPart(frame), true, blooms);
}

} // namespace

void DrawBars(Frame& frame) {
    if (frame.game.wideScreen)
        frame.game.wideScreen->Draw();
}

void BeginCapture(Frame& frame) {
    if (!frame.hasEffect)
        return;
    frame.game.screenEffect->begin();
    frame.game.screenEffect->ClearCapture(ScreenEffect::NoDistortion);
}

void EndCaptureWithBloom(Frame& frame) {
    if (!frame.hasEffect)
        return;
    frame.game.screenEffect->strength = frame.game.bloom.strength;
    frame.game.screenEffect->kernel = static_cast<int>(frame.game.bloom.kernelSize);
    EndCapture(frame, frame.game.details.IsEnabled(Details::Bloom));
}

void ReflectSurroundings(Frame& frame) {
    SetEnvironmentTexture(frame.game.environmentMap ? frame.game.environmentMap->GetTexture() : nullptr);
}

void ClearPicture() { DevClear(ClearStencil | ClearTarget | ClearDepth, Black); }

namespace {

// ---- The start

void BeginPicture(Frame& frame) {
    GameApp& game = frame.game;
    SetProgressiveMeshDetailFactor(1.5f);
    SetNLMeshDetailFactor(game.details.modelFactor);
    if (game.wideScreen)
        game.wideScreen->Update(game.clock.frameTime);
    DevApplyStagePreset(0);
    DevBeginScene();
}

void LightScene(Frame& frame) {
    frame.game.UpdateLight();
    frame.game.light.SetColours();
    if (frame.game.sun)
        frame.game.sun->SetDirection(frame.game.light.TowardsSun());
}

void RefreshSurroundings(Frame& frame) {
    if (!frame.inRoom && std::exchange(frame.game.requests.environmentMap, false))
        frame.game.RenderEnvironment();
}

// Before the picture: a software renderer would wait in its middle until all of it is drawn.
void PaintCaller(Frame& frame) {
    if (frame.ship && !frame.game.film.active && !frame.game.IsPaused())
        frame.ship->caller.Render(frame.game.clock.frameTime);
}

// ---- Inside a room

void UpdateInside(Frame& frame) {
    auto* interior = dynamic_cast<Interior*>(frame.game.innerObject);
    if (interior && !frame.IsWindowOpen())
        interior->UpdateInside();
}

void DrawRoom(Frame& frame) {
    SetProgressiveMeshDetailFactor(0);
    // Few things bend the picture in here, and it seldom fades into the next one.
    const bool captures = GetBlur(frame) < 1 || frame.game.FindTask<MegaExplosionEmbmPart>();
    if (captures)
        BeginCapture(frame);
    ClearPicture();
    ReflectSurroundings(frame);
    frame.game.innerObject->Render();
    if (captures)
        EndCapture(frame);
    DrawBars(frame);

    if (frame.game.capturingSavePicture)
        return;
    UpdateInside(frame);
    if (frame.IsWindowOpen()) {
        frame.game.hudMenu->Draw();
        DevSetDepthTest(1);
    }
}

// ---- What lies over the space view. None of it is on a film.

// Before whoever draws how the mouse steers: an interior here, in flight the ship's overlay.
void PassCursorToHud(Frame& frame) {
    if (!frame.game.hud || !frame.ship)
        return;
    HUD& hud = *frame.game.hud;
    const N5mVector cursor = frame.ship->GetCursorPosition();
    hud.cursorX = cursor.x;
    hud.cursorY = cursor.y;
    hud.cursorZ = cursor.z;
}

void DrawInteriorOverSpace(Frame& frame) {
    auto* interior = dynamic_cast<Interior*>(frame.game.innerObject);
    if (!interior)
        return;
    if (frame.tower)
        DevClear(ClearDepth, Black);
    interior->Render();
    if (frame.game.capturingSavePicture)
        return;
    if (frame.game.hud && frame.ship) {
        frame.game.hud->Draw(HUD::Steering);
        if (frame.tower)
            frame.ship->DrawTowerHud();
    }
    UpdateInside(frame);
}

void DrawInstruments(Frame& frame) {
    if (frame.game.film.active)
        return;
    PassCursorToHud(frame);
    DrawInteriorOverSpace(frame);
    if (frame.game.capturingSavePicture) // which is too small for them
        return;
    HudMenu* const windows = frame.game.hudMenu.get();
    if (frame.ship && !frame.furtherMonitor && !(windows && windows->ShowsResults()))
        frame.ship->RenderOverlay();
    if (windows)
        windows->Draw(); // over all marks
}

// Lights are shown by those who draw them, frame by frame.
void ForgetLights(Frame& frame) {
    if (frame.game.flares) {
        frame.game.flares->ResetFlares();
        frame.game.flares->ShowAllGroups(false);
    }
    frame.location.PostRender();
}

// ---- The end

// Windows that stop the game by themselves say enough.
void DrawPause(const GameApp& game) {
    const N5wSystem* const windows = game.hudMenu ? game.hudMenu->GetSystem() : nullptr;
    if (game.IsPaused() && !(windows && windows->TakesKeys()) && game.scenario)
        game.scenario->pager.DrawNotice(Localise("pager_paused"));
}

void DrawTexts(Frame& frame) {
    GameApp& game = frame.game;
    if (game.capturingSavePicture)
        return;
    if (game.endGameScreen)
        game.endGameScreen->Render();
    if (frame.ship && !game.film.active)
        frame.ship->DrawPager();
    DrawPause(game);
    DevApplyStagePreset(0);
    if (game.subtitles)
        game.subtitles->Render();
    if (game.console)
        game.console->Draw();
}

// Nobody hears from a room what he can't see from there. Sounds wait for the first picture of a game.
void LetSoundsBeHeard(const Frame& frame) {
    N5sSystem& sounds = *N5sSystem::Get();
    sounds.SetOutsideHeard(!frame.inRoom);
    if (sounds.IsPaused() && !frame.game.capturingSavePicture)
        sounds.SetPaused(false);
}

void EndPicture(Frame& frame) {
    DevEndScene();
    if (!frame.game.capturingSavePicture)
        DevPresent();
    frame.game.newStarSystem = false;
    SetProgressiveMeshDetailFactor(1.5f);
}

} // namespace

void GameApp::Render() {
    if (screenEffect && !screenEffect->GetPicture())
        screenEffect.reset(); // the card has no room for it: the game goes on without
    Frame frame(*this);
    BeginPicture(frame);
    LightScene(frame);
    RefreshSurroundings(frame);
    PaintCaller(frame);
    if (frame.inRoom) {
        DrawRoom(frame);
    } else {
        DrawSpace(frame);
        DrawInstruments(frame);
        ForgetLights(frame);
    }
    DrawTexts(frame);
    LetSoundsBeHeard(frame);
    EndPicture(frame);
}
