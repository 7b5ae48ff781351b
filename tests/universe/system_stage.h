/*
 * Puts the world, a star system, the sky and the player's ship into the empty game of Stage and
 * draws whole frames of them. Draw takes a camera in kilometres, moves the ship there, and runs
 * the steps of a frame in order: time, light, PreRender, sky, Render, glare. Shoot prepares the
 * surface first and saves the last of five such frames. MoveTo carries the player's object to
 * another location and makes the star system anew.
 */
#pragma once

#include "effects/smoke_veil.h"
#include "engine/core/spherical.h"
#include "engine/script/vm.h"
#include "objects/location.h"
#include "objects/physics/physics_solver.h"
#include "player/ship_tarn.h"
#include "tests/universe/stage.h"
#include "universe/sky.h"
#include "universe/star_system.h"
#include "world/location.h"
#include "world/location_object.h"
#include "world/location_system.h"
#include "world/position.h"
#include "world/world.h"

#include <cmath>

// The game's own star system, as the player sees it.
class SystemStage : public Stage {
protected:
    // The world comes before the star system, which is made from one of its records. The game gets
    // a plain pointer to the ship, which the fixture owns.
    void SetUp() override {
        Stage::SetUp();
        game->settingsPath = settingsPath;
        game->camera.fieldOfView = 1.0472;
        game->world = std::make_unique<dmWorld>(*game->vm);
        game->world->Load("World.n5c");
        game->physicsSolver = std::make_unique<ArcadeSolver>();
        game->deepSpace = MakeDeepSpace();
        game->deepSpace->LoadTextures();
        game->sun = MakeSun();
        game->flares = MakeFlareManager("./tarn.ini", "STARSFLARES", "STARS");
        game->starSystem = MakeStarSystem(*game, *game->world->FindLocationSystem("Alba"));
        ship = std::make_unique<ShipTarn>(*game);
        game->playerShip = ship.get();
    }
    // The game's pointer is cleared before the ship goes, and the star system goes before the game
    // and its world.
    void TearDown() override {
        game->playerShip = nullptr;
        ship.reset();
        game->starSystem.reset();
        Stage::TearDown();
    }

    // A frame's view of space from a place, in kilometres.
    void Draw(const TVector<double>& camera, const TVector<double>& target) {
        GameApp& app = *game;
        // Subtracted in double and only then rounded, since float is too coarse for metres at
        // planetary distances. The view has its eye at the origin, and the place is passed
        // separately.
        const N5mMatrix view = LookTo((target - camera).ToFloat(), up);
        app.N5aApplication::Tick(0);
        app.starSystem->Advance(app.clock.frameTime);
        app.playerShip->SetPosition(camera * 1000);
        app.playerShip->SetOrientation(playerTurn);
        N5mMatrix turn;
        app.camera.matrix = playerTurn.ToMatrix(turn) * view;
        const SmokeVeil veil;
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
        app.UpdateLight();
        N5mVector sun = -app.light.sunDirection;
        app.sun->SetDirection(sun);
        const TarnLocation::View everything{camera, view, app.camera.fieldOfView, 4. / 3, mode, true};
        app.starSystem->PreRender(everything);
        // The sine of the sun's height above the horizon, from -1 to 1.
        const double radius = app.starSystem->Radius(), day = Widen(sun).DotWith(camera) / camera.Length();
        // Fades out over 300 km of height and at dusk. At 150 km with the sun on the horizon it is
        // 0.5 * 0.8 = 0.4, which leaves a glare of 0.6.
        const double sky =
            std::clamp(1 - (camera.Length() - radius) / 300, 0.0, 1.0) * std::clamp(8 * day + 0.8, 0.0, 1.0);
        app.light.sunGlare = radius < 1000 ? 1 : 1 - sky; // a moon has no bright sky
        const float night = static_cast<float>(app.light.sunGlare);
        app.deepSpace->Render(view, Lens(1, 1000), night);
        app.sun->Render(view, Lens(1, 1000));
        app.flares->SetCamera(view, Lens(1, 1000));
        app.starSystem->Render(everything);
        app.sun->RenderGlare(1);
        app.flares->Render(view, Lens(1, 1000), night);
        DevEndScene();
        app.starSystem->FollowPlayer();
    }
    N5mQuaternion playerTurn; // which changes nothing in the picture

    // The player comes from the planet, or from where he was moved before.
    void MoveTo(const char* name) {
        dmLocation& to = *game->world->FindLocation(name);
        game->starSystem.reset();
        // If the object is at the destination already, or isn't found, nothing is moved. The loop
        // ends after a move, so the object isn't met again.
        for (dmLocation& from : to.system->locations)
            if (dmLocationObject* guard = from.FindObject("Guard"); guard && &from != &to) {
                to.AddObject(from.RemoveObject(guard));
                break;
            }
        game->playerObjectName = "Guard";
        game->starSystem = MakeStarSystem(*game, *to.system);
    }
    void Shoot(const std::string& name, const TVector<double>& camera, const TVector<double>& target) {
        game->starSystem->PrepareSurfaceAt(camera);
        // At the usual step these are 1.5 s, in which the brightness settles.
        for (int frame = 0; frame < 5; ++frame)
            Draw(camera, target);
        Save(name);
    }

    // With its folder: settings are remembered by their names, and other tests' folders have such a file,
    // too.
    std::string settingsPath = GAME_FOLDER "/tarn.ini";
    std::unique_ptr<ShipTarn> ship;
    N5mVector up{0, 1, 0};
    TarnLocation::View::Mode mode = TarnLocation::View::Everything;
};
