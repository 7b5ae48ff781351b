/*
 * Asks a star system about places at various heights and checks air, weight, sunlight, collisions,
 * clip planes and what is drawn there. Most tests put the ship or the viewer somewhere, through
 * SetPosition or Draw, and then question Here(); two let time advance instead. Places are counted
 * from the centre of the current location, in metres for the ship's position and in kilometres for
 * Draw. Several tests exchange game->starSystem for another one.
 */
#include "tests/universe/system_stage.h"

#include "objects/artificial_object_list.h"
#include "objects/physics_settings.h"
#include "objects/scenario.h"
#include "universe/star_system.h"
#include "world/ground_materiel.h"
#include "world/physics_flags.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>
#include <vector>

// What a star system answers, and how the player comes from one location to the next.

class Places : public SystemStage {
protected:
    // Fetched anew at each call, because tests put other star systems in place of the first and a
    // kept reference would dangle.
    TarnLocation& Here() const { return *game->starSystem; }
    // A point over the ground radius of 6000 kilometres, in metres: Above(9) is {0, 0, -6009000}.
    static TVector<double> Above(double kilometres) { return {0, 0, -(6000 + kilometres) * 1000}; }
};

TEST_F(Places, GetThinnerWithTheHeight) {
    // The gravity rows fit 9.8 * (90 - height) / 60, held between 0 and 9.8: at 40 kilometres that
    // is 9.8 * 50 / 60 = 8.1667. From 9 to 60 kilometres the space factor rises by 0.004 a
    // kilometre. It passes zero at 20 and is meant to be negative below that, so it must not be
    // cut off there.
    struct {
        double height; // kilometres
        float air, space, gravity;
        int detail;
    } const rows[] = {{9, 1, -0.044f, 9.8f, 3}, {20, 1, 0, 9.8f, 2},
                      {30, 1, 0.04f, 9.8f, 2},  {40, 0.5f, 0.08f, 8.1667f, 2},
                      {60, 0, 0.16f, 4.9f, 1},  {85, 0, 0.6f, 0.8167f, 1},
                      {120, 0, 1, 0, 0}};
    for (const auto& row : rows) {
        const TVector<double> place = Above(row.height);
        EXPECT_NEAR(Here().AtmosphereFactor(place), row.air, 1e-4) << row.height;
        EXPECT_NEAR(Here().SpaceFactor(place), row.space, 1e-3) << row.height;
        const N5mVector pull = Here().Gravity(place);
        // The place lies on the negative z axis, so a pull to the centre points along positive z.
        EXPECT_NEAR(pull.z, row.gravity, 1e-3) << row.height;
        EXPECT_NEAR(pull.x, 0, 1e-6);
        EXPECT_EQ(Here().DetailLevel(place), row.detail) << row.height;
    }
}

TEST_F(Places, LieInTheirShadows) {
    TarnLocation::Light light;
    Here().GetSunLight(light);
    game->light.sunDirection = light.direction;
    N5mVector away, aside;
    // Sunlight travels along away, so the shadow lies on that side of the planet; aside is at
    // right angles to it and measures the distance from the axis.
    NormalizeFloatVector(away, light.direction);
    away.Cross(aside, {0, 1, 0});
    NormalizeFloatVector(aside, aside);
    // Kilometres from the shadow's axis, and how much of the sun is seen there.
    for (const auto& [distance, part] :
         {std::pair{5980.0, 0.0}, {5995.0, 0.25}, {6000.0, 0.5}, {6020.0, 1.0}}) {
        ship->SetPosition((Widen(away) * 9000 + Widen(aside) * distance) * 1000);
        Here().GetSunLight(light);
        EXPECT_NEAR(light.colour & 0xFF, 255 * part, 2) << distance;
    }
    ship->SetPosition(Widen(away) * -9000000);
    Here().GetSunLight(light);
    EXPECT_EQ(light.colour & 0xFF, 255u) << "on the day side";
}

TEST_F(Places, TurnWithWhatStandsOnThemWhileNobodyIsThere) {
    dmPlanet& terna = *game->world->FindPlanet("Terna");
    const dmLocationObject& dome = *game->world->FindObject("Greenhouse");
    const double place = dome.Longitude;
    const N5mQuaternion before = dome.Orientation;
    // Beside each other, though only one of them stands on the ground; and what hangs high above.
    const dmLocationObject &works = *game->world->FindObject("Ice Works"),
                           &gate = *game->world->FindObject("Winter Gate"),
                           &harbour = *game->world->FindObject("Harbour");
    const double apart = (works.CentrePosition() - gate.CentrePosition()).Length(),
                 harbourPlace = harbour.Longitude;
    auto& guest = static_cast<dmShip&>(*terna.AddObject(std::make_unique<dmShip>()));
    guest.StandsOn = works.Name;
    guest.Longitude = works.Longitude;
    guest.Latitude = works.Latitude;
    guest.Altitude = works.CentrePosition().Length() + 130'000; // as if on a very high mast
    const double above = (guest.CentrePosition() - works.CentrePosition()).Length();
    auto* const vehicle =
        static_cast<dmGroundMateriel*>(terna.AddObject(std::make_unique<dmGroundMateriel>()));
    vehicle->OnGround = 1;
    // The order points to where the vehicle already is. If only the vehicle were turned, its goal
    // would be left behind by up to 60 kilometres.
    vehicle->OrderPoint = vehicle->CentrePosition();
    game->starSystem = MakeDistantStarSystem(*game, *terna.system, *game->world->FindLocation("Magnus"));
    SetGlobalPhysicsFlags(TurnWithPlanets);
    for (int frame = 0; frame < 1000; ++frame)
        game->starSystem->Advance(0.1f);
    SetGlobalPhysicsFlags(ComputerControlledFlags);
    // A thousand steps of 0.1 turn the ground by -0.01, and the dome's longitude grows by as much,
    // so that their sum stays what it was.
    EXPECT_NEAR(terna.GroundTurn, -0.01, 1e-6);
    EXPECT_NEAR(dome.Longitude + terna.GroundTurn, place, 1e-12);
    EXPECT_NEAR((works.CentrePosition() - gate.CentrePosition()).Length(), apart, 1);
    EXPECT_NEAR((guest.CentrePosition() - works.CentrePosition()).Length(), above, 1);
    EXPECT_EQ(harbour.Longitude, harbourPlace);
    EXPECT_LT((vehicle->OrderPoint - vehicle->CentrePosition()).Length(), 1) << "the way that it was sent";
    N5mVector ahead, aheadBefore, expected;
    before.RotateVector(aheadBefore, {1, 0, 0});
    aheadBefore.TransformDirection(expected, N5mMatrix().RotationY(-0.01));
    EXPECT_LT((dome.Orientation.RotateVector(ahead, {1, 0, 0}) - expected).Length(), 1e-4f);
}

TEST_F(Places, AreLeftForTheirNeighbours) {
    const dmLocation &terna = *game->world->FindLocation("Terna"),
                     &pebble = *game->world->FindLocation("Pebble");
    const TVector<double> moon = Widen(pebble.Origin);
    // The record of the player's ship comes along.
    game->playerObjectName = "Guard";
    // The old system is gone before the next is made; a mere assignment would build the new one
    // while the old still lived.
    game->starSystem.reset();
    game->starSystem = MakeStarSystem(*game, *terna.system);
    ship->SetVelocity({10, 20, 30});

    // As far from the planet's ground as from the moon's, and a little nearer to one of them.
    const double between = (moon.Length() - 6000 - 900) / 2 + 6000;
    // Drawing from a place is what makes the location change. The planet's radius counts as 6000
    // and the moon's as 900, so between lies in the middle of the gap, and one kilometre to either
    // side decides.
    const auto stand = [&](double distance) {
        const TVector<double> place = moon * (distance / moon.Length());
        Draw(place, moon);
        return place;
    };
    stand(between - 1);
    EXPECT_EQ(Here().GetDescription(), &terna);
    const TVector<double> place = stand(between + 1);
    EXPECT_EQ(Here().GetDescription(), &pebble);
    EXPECT_TRUE(pebble.FindObject("Guard"));
    EXPECT_FALSE(terna.FindObject("Guard"));
    EXPECT_NEAR((Here().PointToSystem(ship->GetPosition() * 0.001) - place).Length(), 0, 0.001)
        << "the ship is where it was";
    // 100 + 400 + 900 = 1400: the speed survives the change, while its direction is left
    // unchecked.
    EXPECT_NEAR(ship->GetVelocity().Length(), std::sqrt(1400.0), 0.01);
}

TEST_F(Places, SeeTheirStarBurstFromEverywhere) {
    const dmLocation& cinder = *game->world->FindLocation("Cinder");
    game->starSystem = MakeDistantStarSystem(*game, *cinder.system, cinder);
    Here().ExplodeStar();
    Here().Advance(3.1f);
    EXPECT_TRUE(Here().IsStarFlashing());
    EXPECT_EQ(Here().StarFlashLevel(), 0.25f);
}

// All places count from zero: asteroids stand in the way only where they are.
TEST_F(Places, AreFreeOfAsteroidsOfOthers) {
    // Both a ray and a ball of radius 400 must get through from 100 to 900 kilometres of height.
    // The same numbers are asked at both locations, so an asteroid that answered away from its
    // home would fail the first check.
    const auto isFree = [] {
        const TVector<double> start = Above(100), end = Above(900);
        RayHit ray;
        Collidable::SweepHit ball;
        return !Collidable::RayCastAll(start, end, ray, nullptr, AllCollisionKinds) &&
               !Collidable::SphereCastAll({start, end, nullptr, 400}, ball);
    };
    EXPECT_TRUE(isFree());
    MoveTo("Shards");
    EXPECT_FALSE(isFree());
}

namespace {

struct Fleet : Scenario { // far away, at all heights
    std::vector<ShipFilter::Height> seen;

    void Update() override {}
    void RemoveObject(dmLocationObject&, bool) override {}
    void RenderShips(const ShipView&, const ShipFilter& filter, bool, DWORD, DrawExtra) override {
        if (filter.range == ShipFilter::Far)
            seen.push_back(filter.height);
    }
    void RenderPointSiluettes(const ShipView&, const ShipFilter&, SilhouetteMarker&,
                              SilhouettePoints&) override {}
};

} // namespace

TEST_F(Places, ShowFarShipsAtAllHeightsOnce) {
    auto made = std::make_unique<Fleet>();
    Fleet& fleet = *made;
    game->scenario = std::move(made);
    for (const float height : {100.0f, 1050.0f, 50000.0f}) {
        ship->altitude = height;
        fleet.seen.clear();
        Draw({0, 0, -9000}, {});
        // The order of drawing does not matter, but once sorted the list must hold each height
        // exactly once; a pass left out or repeated makes it differ.
        std::ranges::sort(fleet.seen);
        using Height = Scenario::ShipFilter;
        EXPECT_EQ(fleet.seen, (std::vector{Height::Low, Height::Middle, Height::High})) << height;
    }
}

TEST_F(Places, ShowThingsInFilmsAsFarAsThoseWant) {
    const auto look = [&] {
        Draw({0, 0, -9000}, {});
        return Here().GetViewClipPlanes().farPlane;
    };
    const double usual = look();
    ship->views.BeginFilm();
    ship->views.film.farPlane = 4000;
    EXPECT_EQ(look(), 4000);
    ship->views.film.farPlane = 0; // else it would show nothing
    EXPECT_EQ(look(), usual);
    ship->views.EndFilm();
    EXPECT_EQ(look(), usual);
}

TEST_F(Places, ShowWhatIsNextToAFilmsCameraHighAboveTheGround) {
    Draw({0, 0, -6040}, {});
    EXPECT_NEAR(Here().GetViewClipPlanes().nearPlane, 200, 1) << "suits the ground";
    ship->views.BeginFilm();
    Draw({0, 0, -6040}, {});
    // The camera is where it was. Being in a film must by itself bring the near plane in, or a
    // thing beside the camera would be cut off.
    EXPECT_LE(Here().GetViewClipPlanes().nearPlane, 10);
    ship->views.EndFilm();
}

// A ship touches the ground that is seen: a sheet just above it covers it, one just below is covered.
TEST_F(Places, AreSeenWhereTheyAreTouched) {
    const dmLocation::BasePoint& site = *game->world->FindLocation("Terna")->GetBasePoint(0);
    constexpr unsigned landscape = 11;
    game->details.SetLevel(landscape, 0); // trees would cover it
    int hills = 0;
    for (int i = 0; i < 12; ++i) {
        const TVector<double> way =
            SphericalPosition{site.Latitude + i * 0.0031, site.Longitude + i * 0.0017, 1}.ToPoint();
        const double ground = 6010000 - Here().SurfaceDistance(way * 6010000, nullptr), above = 1500;
        hills += ground > 6000100;
        up = {0, 1, 0};
        game->starSystem->PrepareSurfaceAt(way * ((ground + above) * 0.001));
        Draw(way * ((ground + above) * 0.001), {});
        const TarnLocation::ClipPlanes planes = Here().GetViewClipPlanes();
        // The depth that a perspective lens gives to a distance: 0 at the near plane, 1 at the far
        // one. The viewer looks straight down at the centre, so height above the ground and
        // distance along the view are the same.
        const auto depth = [&](double distance) {
            return static_cast<float>(planes.farPlane / (planes.farPlane - planes.nearPlane) *
                                      (1 - planes.nearPlane / distance));
        };
        // Draws a magenta square of 8 by 8 pixels round the middle at this depth and sees whether
        // it shows. Depth writing is off, so that the first sheet does not change the depths that
        // the second is tested against.
        const auto isCovered = [&](double distance) {
            DevBeginScene();
            DevSetDepthTest(1);
            DevGetDevice()->SetRenderState(D3DRS_ZWRITEENABLE, 0);
            DevGetDevice()->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
            DevSetTexture(nullptr, 0);
            const float z = depth(distance);
            Stage::Draw<ScreenVertex>(ScreenVertex::format, {{508, 380, z, 1, 0xFFFF00FF, 0, 0},
                                                             {516, 380, z, 1, 0xFFFF00FF, 1, 0},
                                                             {508, 388, z, 1, 0xFFFF00FF, 0, 1},
                                                             {516, 388, z, 1, 0xFFFF00FF, 1, 1}});
            DevEndScene();
            return Read().At(512, 384) != 0xFF00FFu;
        };
        EXPECT_TRUE(isCovered(above + 4)) << i;
        EXPECT_FALSE(isCovered(above - 4)) << i;
    }
    EXPECT_GT(hills, 3) << "flat ground proves little";
}
