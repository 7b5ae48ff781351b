#include "universe/location.h"

#include "engine/script/vm.h"
#include "objects/physics/physics_solver.h"
#include "planets/spherical.h"
#include "player/ship_tarn.h"
#include "tests/universe/stage.h"
#include "universe/sky.h"
#include "world/location.h"
#include "world/location_object.h"
#include "world/location_system.h"
#include "world/position.h"
#include "world/world.h"

#include <cmath>

// The game's own star system, as the player sees it.
class System : public Stage {
protected:
    void SetUp() override {
        Stage::SetUp();
        game->fieldOfView = 1.0472;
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
    void TearDown() override {
        game->playerShip = nullptr;
        ship.reset();
        game->starSystem.reset();
        Stage::TearDown();
    }

    // A frame's view of space from a place, in kilometres.
    void Draw(const TVector<double>& camera, const TVector<double>& target) {
        GameApp& app = *game;
        const N5mMatrix view = LookTo((target - camera).ToFloat(), up);
        app.N5aApplication::Tick(0);
        app.playerShip->SetPosition(camera * 1000);
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
        app.UpdateSunFlare();
        N5mVector sun = -app.sunDirection;
        app.sun->SetDirection(sun);
        const TarnLocation::View everything{camera, view, app.fieldOfView, 4. / 3, {}, true};
        app.starSystem->PreRender(everything);
        const float night = static_cast<float>(std::clamp((camera.Length() - 6000) / 300, 0.0, 1.0));
        app.deepSpace->Render(view, Lens(1, 1000), night);
        app.sun->Render(view, Lens(1, 1000));
        app.flares->SetCamera(view, Lens(1, 1000));
        app.starSystem->Render(everything);
        app.sun->RenderGlare(1);
        app.flares->Render(view, Lens(1, 1000), night);
        DevEndScene();
    }
    void Shoot(const std::string& name, const TVector<double>& camera, const TVector<double>& target) {
        for (int frame = 0; frame < 5; ++frame)
            Draw(camera, target);
        Save(name);
    }

    std::unique_ptr<ShipTarn> ship;
    N5mVector up{0, 1, 0};
};

TEST_F(System, IsSeenFromTheHarbour) {
    const dmLocationObject* harbour = game->world->FindObject("Harbour");
    ASSERT_TRUE(harbour);
    const TVector<double> place = harbour->CentrePosition() * 0.001;
    const TVector<double> magnus{-150000, 30000, 270000}, pebble{26000, 5000, 31000};
    Shoot("view0.png", place, magnus);
    Shoot("view1.png", place, pebble);
    Shoot("view2.png", place, {0, 0, 0});
    Shoot("view3.png", place, Widen(-game->sunDirection) * 1e6);
    Shoot("view4.png", place, {6000, -1500, 3000});
}

TEST_F(System, ShowsAsteroids) {
    // The field is a location of its own: the player's record moves there.
    dmLocation& shards = *game->world->FindLocation("Shards");
    dmLocationObject* gate = shards.FindObject("Shards Gate");
    ASSERT_TRUE(gate);
    game->playerObjectName = "Shards Gate";
    game->starSystem.reset();
    game->starSystem = MakeStarSystem(*game, *shards.system);
    const TVector<double> place = gate->CentrePosition() * 0.001;
    Shoot("shards0.png", place, {0, 0, 0});
    Shoot("shards1.png", place + TVector<double>{6, 2, -3}, {300, 50, -20});
}

TEST_F(System, IsSeenOnTheWayDown) {
    // To the landing site, looking ahead and a little down.
    const dmLocation::BasePoint& site = *game->world->FindLocation("Terna")->GetBasePoint(0);
    const TVector<double> place = SphericalPosition{site.Latitude, site.Longitude, 1}.ToPoint();
    up = place.ToFloat();
    TVector<double> ahead{0.8, 0.35, -0.2};
    ahead = ahead - place * ahead.DotWith(place);
    ahead.Normalize();
    const double heights[] = {400, 90, 58, 30, 12, 4, 1.2, 0.3, 0.02};
    for (int i = 0; i < 9; ++i) {
        const double ground = 6100 - game->starSystem->SurfaceDistance(place * 6100000, nullptr) * 0.001;
        const double height = ground + heights[i], down = heights[i] > 3 ? 0.45 : 0.12;
        Shoot("down" + std::to_string(i) + ".png", place * height,
              place * height + ahead * 10 - place * (down * 10));
    }
}
