/*
 * Runs the usual drawing code inside an UnseenPicture, so that the cost of a first draw falls into
 * the loading time. DrawUnseen opens the picture, has PrepareDrawing set light, device state and
 * transforms, draws, and sleeps briefly once the picture is closed. The live objects and the
 * player's cabin go through it. The listed draws take another way: PrepareNextDraw is called until
 * it reports that nothing is left.
 */
#include "app/unseen_surroundings.h"

#include "app/game_app.h"
#include "app/loading_screen.h"
#include "effects/environment_cube_map.h"
#include "effects/screen_effect.h"
#include "engine/render/device.h"
#include "engine/render/node.h"
#include "engine/render/scene_lights.h"
#include "game/hud.h"
#include "mainmenu/loading_indicator.h"
#include "objects/live_object.h"
#include "objects/scene_light.h"
#include "planets/unseen_picture.h"
#include "platform/clock.h"
#include "platform/draws.h"
#include "platform/window.h"
#include "player/ship_tarn.h"
#include "ships/ship.h"
#include "ships/ship_parts.h"
#include "universe/sky.h"

namespace {

// As in a picture of the place.
void PrepareDrawing(GameApp& game) {
    game.UpdateLight();
    game.light.SetColours();
    game.light.SetDirections({});
    if (game.sun)
        game.sun->EnableLight();
    SetEnvironmentTexture(game.environmentMap ? game.environmentMap->GetTexture() : nullptr);
    DevApplyStagePreset(0);
    DevSetDepthTest(1);
    DevSetTransform(TransformWorld, {});
    // The view can stay the identity because RenderAt is told the camera's place itself.
    // DrawCabin, which has no such argument, sets a view of its own after this.
    DevSetTransform(TransformView, {});
    N5mMatrix projection;
    DevSetTransform(TransformProjection, N5mMatrix::PerspectiveFov(projection, 1, 4. / 3, 1, 200000), 1);
}

void DrawBody(GameApp& game, const TVector<double>& camera, LiveObject& object) {
    if (game.hud)
        game.hud->BeginStencilMark();
    object.RenderAt(camera, DrawUnculled, {});
    if (game.hud)
        game.hud->EndStencilMark();
}

void DrawFrom(GameApp& game, const TVector<double>& camera, LiveObject& object) {
    DrawBody(game, camera, object);
    if (!game.screenEffect || !game.details.IsEnabled(Details::Effects))
        return;
    // Lasts to the end of the function, so the effects are drawn inside it and the body, drawn
    // before, is not.
    const DistortionScope scope(*game.screenEffect);
    object.RenderEffectsAt(camera);
}

template <class Draw>
void DrawUnseen(GameApp& game, Draw draw, bool isFinished = false) {
    {
        // The inner block closes the picture before the sleep below, so the thread doesn't pause
        // with it still open.
        const UnseenPicture picture(game, isFinished);
        PrepareDrawing(game);
        draw();
        if (game.flares) {
            game.flares->ResetFlares();
            game.flares->ShowAllGroups(false);
        }
    }
    SleepMilliseconds(1); // the loading screen goes on meanwhile
}

void DrawCabin(const ShipTarn& ship) {
    const N5mVector& eyes = ship.GetCockpitPlace();
    // Moves the pilot's eyes to the origin: with eyes at (0, 2, 5), a point at (0, 2, 6) comes to
    // (0, 0, 1).
    DevSetTransform(TransformView, N5mMatrix().TranslationXYZ(-eyes.x, -eyes.y, -eyes.z));
    ship.GetCabin()->Draw();
}

} // namespace

void DrawSurroundingsUnseen(GameApp& game) {
    // The count is asked anew in each round, so a collection that changes while drawing isn't read
    // past its end.
    for (std::uint32_t i = 0; i < AllCollection<LiveObject>::Array.Count(); ++i) {
        LiveObject& object = *AllCollection<LiveObject>::Array[i];
        if (!object.IsInScene() || !object.GetModelNode())
            continue;
        // Both cameras stand straight before the object on the third axis. For a radius of 50 they
        // are 100 and 700 away.
        const TVector<double> near = object.GetPosition() -
                                     TVector<double>{0, 0, 2 * double(object.GetRadius())},
                              far = near - TVector<double>{0, 0, 600}; // ships have a simple model there
        const auto draw = [&] {
            DrawUnseen(game, [&] {
                DrawFrom(game, near, object);
                DrawFrom(game, far, object);
            });
        };
        const auto besideThePlayers = [&] { DrawBody(game, near, object); };
        if (auto* const ship = dynamic_cast<Ship*>(&object))
            ship->GetParts().flames.ShowFullPower([&] {
                // These callbacks hold the object and both camera places by reference, so they
                // have to run before this round of the loop ends.
                draw();
                DrawUnseen(game, besideThePlayers, true);
            });
        else
            draw();
    }
    if (game.playerShip && game.playerShip->GetCabin())
        DrawUnseen(game, [&] { DrawCabin(*game.playerShip); });
}

void DrawListedUnseen(GameApp& game) {
    while (const std::size_t left = PrepareNextDraw(*DevGetDevice())) {
        if (game.loadingIndicator)
            game.loadingIndicator->CountDown(left);
        if (!AnswerDesktop())
            return; // nobody will see any of it
        SleepMilliseconds(1);
    }
}

void DrawMenuUnseen(GameApp& game) {
    // This first call is also the test: with nothing to do it returns 0 and no loading screen
    // appears. Otherwise both the loading screen and its indicator must exist, as they are used
    // unchecked from here on.
    if (!PrepareNextDraw(*DevGetDevice()))
        return;
    game.loadingScreen->ShowProgress();
    game.loadingIndicator->SkipSteps();
    DrawListedUnseen(game);
    game.loadingScreen->Suspend();
    game.loadingIndicator->Release();
}
