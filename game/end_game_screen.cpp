/*
 * Draws a black quad whose opacity, fade, grows from 0 to 1 during 13 seconds of Tick, and then
 * asks the game for the main menu. Nothing moves before Start, and Reset takes the black away.
 */
#include "game/end_game_screen.h"

#include "engine/render/device.h"
#include "game/running_game.h"

namespace {
constexpr float FadeTime = 13; // seconds
constexpr float Corners[4][3] = {{-1, -1, 0}, {-1, 1, 0}, {1, -1, 0}, {1, 1, 0}};
} // namespace

EndGameScreenTask::EndGameScreenTask(RunningGame& game)
    : game(game)
    , effect(LoadEffect("EndGameScreenTask"))
    , quad(DevMakeVertexBuffer(Corners, sizeof Corners, VertexPosition)) {}

EndGameScreenTask::~EndGameScreenTask() { DevReleaseBuffer(quad); }

void EndGameScreenTask::Tick(float frameTime) {
    if (!active)
        return;
    fade += frameTime / FadeTime;
    if (fade <= 1)
        return;
    fade = 1;
    // Cleared before the request, so it is made once; Render goes on drawing, as fade stays above
    // 0.
    active = false;
    game.RequestReturnToMainMenu();
}

void EndGameScreenTask::Render() {
    if (!effect || !quad || fade <= 0)
        return;
    DevSetVertexStream(quad, sizeof Corners[0], VertexPosition);
    effect->SetColor("Color", {0, 0, 0, fade});
    effect->ForEachPass([&] { DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2); });
}
