/*
 * Renders the star system from chosen places and checks pixels, log output or the state of its
 * records; some tests just save pictures to be looked at. Places are in kilometres, while object
 * positions and distances to the surface come in metres and are scaled by 0.001. A test that goes
 * to another body uses MoveTo or makes the star system again, so that it is made for where the
 * player is then. The fixture's up direction outlasts a shot and has to suit each new place. Shoot
 * prepares the surface and saves the last of several frames, Draw renders a single one.
 */
#include "engine/core/ini_cache.h"
#include "planets/ground_map.h"
#include "tests/universe/system_stage.h"

#include <algorithm>

// What the player sees of it.
class System : public SystemStage {};

TEST_F(System, IsSeenFromTheHarbour) {
    const dmLocationObject* harbour = game->world->FindObject("Harbour");
    ASSERT_TRUE(harbour);
    const TVector<double> place = harbour->CentrePosition() * 0.001;
    const TVector<double> magnus{-150000, 30000, 270000}, pebble{26000, 5000, 31000};
    Shoot("view0.png", place, magnus);
    Shoot("view1.png", place, pebble);
    Shoot("view2.png", place, {0, 0, 0});
    // The light's direction points away from the sun, so its negative leads there. It is the value
    // left by the frames of the earlier shots. A million kilometres make the offset of the harbour
    // negligible.
    Shoot("view3.png", place, Widen(-game->light.sunDirection) * 1e6);
    Shoot("view4.png", place, {6000, -1500, 3000});
}

// Without them a moon is grey and a belt has no rocks, and whoever makes one looks for his mistake everywhere
// else.
TEST_F(System, NamesSettingsThatAreMissing) {
    testing::internal::CaptureStderr();
    for (const char* place : {"Pebble", "Shards"})
        game->world->FindLocation(place)->ResourcePath = (std::string("Nowhere/") + place).c_str();
    // The settings are looked for while the star system is made, so the capture and the changed
    // paths have to come first.
    game->starSystem = MakeStarSystem(*game, *game->world->FindLocationSystem("Alba"));
    const std::string log = testing::internal::GetCapturedStderr();
    EXPECT_NE(log.find("Nowhere/Pebble\\planet.ini"), std::string::npos) << log;
    EXPECT_NE(log.find("Nowhere/Shards\\asteroid.cfg"), std::string::npos) << log;
}

// The log names misspelled keys: it would hide those of whoever makes a planet.
TEST_F(System, HasNoKeyThatNothingReads) {
    testing::internal::CaptureStderr();
    // Making a star system reads the settings of its locations. Keys can be told to be unread only
    // after that, so the check follows inside the loop. Anything else written to stderr meanwhile
    // fails the test, too.
    for (dmLocationSystem& system : game->world->systems) {
        game->starSystem = MakeStarSystem(*game, system);
        for (const dmLocation& location : system.locations)
            IniNoteUnread(location.ResourcePath.View());
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST_F(System, ShowsAsteroids) {
    // The field is a location of its own: the player's record moves there.
    dmLocation& shards = *game->world->FindLocation("Shards");
    dmLocationObject* gate = shards.FindObject("Shards Gate");
    ASSERT_TRUE(gate);
    // The name has to be set before the star system is made, as it tells where the player is.
    game->playerObjectName = "Shards Gate";
    game->starSystem.reset();
    game->starSystem = MakeStarSystem(*game, *shards.system);
    const TVector<double> place = gate->CentrePosition() * 0.001;
    Shoot("shards0.png", place, {0, 0, 0});
    // The offset puts the camera 7 km from the gate: 36 + 4 + 9 is 49.
    Shoot("shards1.png", place + TVector<double>{6, 2, -3}, {300, 50, -20});
}

TEST_F(System, IsSeenOnTheWayDown) {
    // To the landing site, looking ahead and a little down.
    const dmLocation::BasePoint& site = *game->world->FindLocation("Terna")->GetBasePoint(0);
    // A unit vector from the planet's centre through the site; multiplied by a distance from the
    // centre it gives a place above it.
    const TVector<double> place = SphericalPosition{site.Latitude, site.Longitude, 1}.ToPoint();
    up = place.ToFloat();
    TVector<double> ahead{0.8, 0.35, -0.2};
    // Taking away the part along the vertical leaves a horizontal direction. It gets shorter by
    // this and is normalised again.
    ahead = ahead - place * ahead.DotWith(place);
    ahead.Normalize();
    const double heights[] = {400, 90, 58, 30, 12, 4, 1.2, 0.3, 0.02};
    for (int i = 0; i < 9; ++i) {
        // The distance is measured from 6100 km above the centre, in metres, and subtracted. If it
        // were 99000, the ground would lie at 6001 km.
        const double ground = 6100 - game->starSystem->SurfaceDistance(place * 6100000, nullptr) * 0.001;
        // The view drops by 4.5 km on 10 km from higher up, about 24 degrees, and by 1.2 km, about
        // 7 degrees, from the last three heights. Near the ground a steep view would lose the
        // horizon.
        const double height = ground + heights[i], down = heights[i] > 3 ? 0.45 : 0.12;
        Shoot("down" + std::to_string(i) + ".png", place * height,
              place * height + ahead * 10 - place * (down * 10));
    }
}

TEST_F(System, ShowsItsMoonAndItsRing) {
    Shoot("aurora.png", {-900, 6500, -1700}, {300, 6050, 300});
    MoveTo("Pebble");
    TVector<double> place = SphericalToDirection({1.2, 5.9});
    up = place.ToFloat();
    TVector<double> ahead = SphericalToDirection({1.25, 6.8});
    ahead = ahead - place * ahead.DotWith(place);
    const double heights[] = {200, 48, 15, 2, 0.1};
    for (int i = 0; i < 5; ++i) {
        // As on the way down to Terna, but measured from 1000 km, which has to be outside the
        // moon.
        const double height =
            1000 - game->starSystem->SurfaceDistance(place * 1000000, nullptr) * 0.001 + heights[i];
        // The target lies 50 km and two fifths of the height below the camera, so the view gets
        // flatter on the way down: 130 km below it from a height of 200, about 50 from the last
        // one.
        Shoot("moon" + std::to_string(i) + ".png", place * height,
              place * (height - heights[i] * 0.4 - 50) + ahead * 500);
    }
    MoveTo("Magnus");
    // The shots of the moon left its local vertical here, which would tilt the ring.
    up = {0, 1, 0};
    Shoot("ring0.png", {70000, 11, 30000}, {0, 300, 90000});
    Shoot("ring1.png", {70000, 3000, 30000}, {0, -9000, 60000});
}

TEST_F(System, HidesTheCloudsOfAGiantFromWhoeverIsAmongThem) {
    MoveTo("Magnus");
    dmPlanet& magnus = *game->world->FindPlanet("Magnus");
    // Without rotation the direction looked up in the cloud map is also the one the camera is
    // placed in.
    magnus.AngleRotationAroundAxis = 0;
    const GroundMap clouds("Universe\\Alba\\Magnus\\", magnus.GetRadius(), GroundMap::Clouds);
    const TVector<double> place = // a hill
        SphericalPosition{-9 * RadiansPerDegree, 263.2 * RadiansPerDegree, 1}.ToPoint();
    TVector<double> ahead;
    // The product with the axis is horizontal and runs along the parallel. It would vanish at a
    // pole.
    place.Cross(ahead, {0, 1, 0}).Normalize();
    up = place.ToFloat();
    // This direction is the one light travels in, so the negative vertical puts the sun overhead.
    game->world->FindLocationSystem("Alba")->SunDirection = -up;
    // Once at the very top of the clouds and once 20 m below it.
    for (const double depth : {0.0, 0.02}) {
        const double height = magnus.Radius + clouds.HeightAt(GroundMap::PlaceOf(place)) * 0.001 - depth;
        Shoot("among_clouds.png", place * height, place * height + ahead);
        const Picture picture = Read();
        const auto light = [](std::uint32_t pixel) { return int(pixel >> 8 & 255); };
        // Green stands for brightness. Among clouds the picture has to be almost uniform, so even
        // a single pixel that shows the clouds' surface from within would widen the range.
        const auto [darkest, lightest] = std::ranges::minmax(picture.pixels, {}, light);
        EXPECT_LT(light(lightest) - light(darkest), 10) << depth;
    }
}

// As the records of the universe give it.
TEST_F(System, ShowsTheColourOfAGiantsAir) {
    MoveTo("Magnus");
    dmPlanet& magnus = *game->world->FindPlanet("Magnus");
    // Looks at the horizon under an overhead sun and returns blue divided by red, summed over the
    // picture, so that a change of brightness alone doesn't count.
    const auto measureBlue = [&](double height) { // against red
        const TVector<double> place = SphericalToDirection({1.2, 0.9}) * (magnus.Radius + height);
        up = place.ToFloat();
        game->world->FindLocationSystem("Alba")->SunDirection = -up;
        // The sine of the angle between straight down and the line that touches the globe. At a
        // height of a twelfth of the radius it is 12/13 and the cosine 5/13, which weigh ahead and
        // down in the target.
        const double down = magnus.Radius / place.Length(); // a sine
        TVector<double> ahead;
        place.Cross(ahead, {0, 1, 0}).Normalize();
        Shoot("giants_air" + std::to_string(int(height)) + ".png", place,
              place + ahead * down - place * (std::sqrt(1 - down * down) / place.Length()));
        double red = 0, blue = 0;
        for (const std::uint32_t pixel : Read().pixels) {
            red += pixel >> 16 & 255;
            blue += pixel & 255;
        }
        return blue / red;
    };
    const double before = measureBlue(30);
    // The colours are changed in the record without making the star system again, so drawing has
    // to take them up from there.
    magnus.Color1 = {90, 160, 255};
    EXPECT_GT(measureBlue(30), 2 * before);
    // Measured after the first colour has changed, so that the next comparison shows the effect of
    // the second alone.
    const double fromAbove = measureBlue(5000);
    magnus.Color0 = {90, 160, 255};
    EXPECT_GT(measureBlue(5000), 1.1 * fromAbove);
}

TEST_F(System, ShowsAStarThatBursts) {
    dmLocation& ember = *game->world->FindLocation("Ember");
    dmPlanet& star = static_cast<dmPlanet&>(ember);
    game->playerObjectName = "nobody";
    game->starSystem.reset();
    ember.system->RenderSpecialStar = 1;
    ember.system->SpecialStarName = "Ember"; // which is a member, too
    game->starSystem = MakeStarSystem(*game, *ember.system);
    // Smaller steps, because the loop below can overshoot a wanted time by as much as one step and
    // the flash changes quickly.
    game->clock.fixedStep = 0.05f;
    game->starSystem->ExplodeStar();
    // Set after the explosion is started. Ten frames of 0.05 s bring it from -0.5 to 0, which is
    // what the expectation below allows for.
    star.GrowthTime = -0.5; // it waits for a while
    const TVector<double> from{0, 0, -4.0 * star.Radius};
    const std::pair<double, float> times[] = {{1, 0},       {3.15, 0.25f}, {3.3, 1},  {3.7, 0.0099f},
                                              {4.6, 0.03f}, {6, 0.23f},    {8, 0.25f}};
    // The target is twice as far out as the camera, so the star is behind the player all the
    // while.
    for (int frame = 0; frame < 10; ++frame)
        Draw(from, from * 2);
    EXPECT_NEAR(star.GrowthTime, 0, 0.06) << "it doesn't wait until somebody looks";
    EXPECT_NEAR(star.GrowthFactor, 1, 0.01);
    int number = 0;
    for (const auto& [time, level] : times) {
        // Time only goes forward here, so the times have to be listed in ascending order.
        while (star.GrowthTime < time)
            Draw(from, {});
        Save("burst" + std::to_string(number++) + ".png");
        EXPECT_NEAR(game->starSystem->StarFlashLevel(), level, 0.03f) << time;
    }

    // At last he is in its gas: its threads fly past him, away from the light.
    star.GrowthTime = 30;
    int lightest[2];
    for (const bool away : {false, true}) {
        Draw(from, away ? from * 2 : TVector<double>());
        const Picture picture = Save(away ? "gas_behind.png" : "gas_ahead.png");
        const auto green = [](std::uint32_t pixel) { return static_cast<int>(pixel >> 8 & 255); };
        std::vector<int> light;
        std::ranges::transform(picture.pixels, std::back_inserter(light), green);
        std::ranges::sort(light);
        // The value that nine tenths of the pixels don't exceed, so a few bright dots don't
        // decide. Index 0 is the view towards the star, 1 the view away from it.
        lightest[away] = light[light.size() * 9 / 10];
        EXPECT_GT(lightest[away], light[light.size() / 10] + 20) << "it isn't flat";
    }
    EXPECT_GT(lightest[0], lightest[1] + 60);
}

TEST_F(System, IsLitByItsStar) {
    const dmLocation &star = *game->world->FindLocation("Ember"), &lit = *game->world->FindLocation("Cinder");
    // Both vectors lead away from the star. A product of 0.99 leaves them about 8 degrees apart at
    // most.
    N5mVector fromStar = lit.Origin - star.Origin, light = star.system->SunDirection;
    NormalizeFloatVector(fromStar, fromStar);
    EXPECT_GT(NormalizeFloatVector(light, light).DotWith(fromStar), 0.99f);
}

// Then nobody draws one.
TEST_F(System, KnowsWhenItHidesTheSky) {
    // A colour the scene isn't expected to have: where it is left after drawing, nothing has
    // covered the background.
    constexpr D3DCOLOR sky = 0xFF00FF;
    for (const char* name : {"Terna", "Pebble"}) {
        MoveTo(name);
        // Taken after MoveTo, which replaces the star system; an earlier reference would dangle.
        TarnLocation& system = *game->starSystem;
        const TVector<double> place = SphericalToDirection({1.2, 5.9});
        for (const double height : {250.0, 60.0, 0.05}) {
            const double ground =
                system.Radius() + 50 -
                system.SurfaceDistance(place * ((system.Radius() + 50) * 1000), nullptr) * 0.001;
            const TVector<double> camera = place * (ground + height);
            system.PrepareSurfaceAt(camera);
            bool hid = false;
            for (double tilt = 0; tilt < 1.6; tilt += 0.1) { // radians, from straight down
                const TVector<double> ahead = place * -std::cos(tilt) + TVector<double>{0, std::sin(tilt), 0};
                const TarnLocation::View view{camera, LookTo(ahead.ToFloat(), {0, 0, 1}), 1.0472, 4. / 3, {},
                                              true};
                DevBeginScene();
                DevClear(ClearTarget | ClearDepth | ClearStencil, DevMakeColor(255, 0, 255, 255));
                // Called directly instead of through Draw, because the answer about the sky has to
                // hold once this step is done, and a drawn sky would cover the gaps that are
                // looked for.
                system.PreRender(view);
                DevEndScene();
                // Saying no is allowed for any view, as the sky is then simply drawn. That it says
                // yes for at least one tilt is checked after the loop, or a constant no would
                // pass.
                if (!system.HidesSky())
                    continue;
                hid = true;
                const Picture picture = Read();
                EXPECT_EQ(std::ranges::count_if(picture.pixels,
                                                [](D3DCOLOR pixel) { return (pixel & 0xFFFFFF) == sky; }),
                          0)
                    << name << " from " << height << " km, tilted by " << tilt;
            }
            EXPECT_TRUE(hid) << name << " from " << height << " km";
        }
    }
}

TEST_F(System, HasCloudsOnlyForThoseWhoWantThem) {
    const TVector<double> place{0.9956, 0.0349, 0.0871}; // thick clouds over a coast
    // Sums red over 224 by 168 pixels round the centre of the picture, where the camera looks
    // straight down.
    const auto measureRed = [&](double distance) {
        game->starSystem->PrepareSurfaceAt(place * distance);
        Draw(place * distance, {});
        const Picture picture = Read();
        double sum = 0;
        for (UINT y = 300; y < 468; ++y)
            for (UINT x = 400; x < 624; ++x)
                sum += picture.At(x, y) >> 16;
        return sum;
    };
    for (const double distance : {9000.0, 6040.0, 6007.0}) { // the last one lies in them
        // The setting is switched on the running star system, and both measurements are made from
        // the same place, so the clouds are what differs.
        game->details.SetEnabled(Details::Clouds, true);
        const double withClouds = measureRed(distance);
        game->details.SetEnabled(Details::Clouds, false);
        EXPECT_LT(measureRed(distance) * 1.5, withClouds) << distance;
    }
}

// Depths are coarse for whoever stands on another body's ground.
TEST_F(System, ShowsAPlanetThatKeepsStillInTheSkyOfItsMoon) {
    MoveTo("Pebble");
    TVector<double> way{-26, -5, -31}, aside; // to Terna
    way.Normalize();
    // Perpendicular to the view and almost of unit length, as the way to the planet is nearly
    // horizontal in these axes.
    TVector<double>{0, 1, 0}.Cross(aside, way);
    const double ground = 910 - game->starSystem->SurfaceDistance(way * 910000, nullptr) * 0.001;
    TVector<double> camera = way * (ground + 0.3);
    Shoot("planet_from_moon.png", camera, camera + way);
    // From here on frames follow each other as in play. One is drawn at the new step before the
    // first comparison.
    game->clock.fixedStep = 1 / 60.f;
    Draw(camera, camera + way);
    Picture before = Read();
    for (int frame = 0; frame < 12; ++frame) {
        // A sideways step of about 0.7 m, far too little to move a distant planet visibly. Pixels
        // that change are therefore flickering, which is what coarse depths would cause.
        camera = camera + aside * 0.0007;
        Draw(camera, camera + way);
        Picture picture = Read();
        int changed = 0;
        for (std::size_t i = 0; i < picture.pixels.size(); ++i)
            changed += std::abs(int(picture.pixels[i] >> 8 & 255) - int(before.pixels[i] >> 8 & 255)) > 8;
        EXPECT_LT(changed, 100) << frame;
        before = std::move(picture);
    }
}

// All longitudes meet there, and with them the edges of the map.
TEST_F(System, HasNoSeamsRoundAPole) {
    // The light is given relative to the planet and turned with its orientation, with the result
    // written to the record. Its large negative y sends it down onto the pole, so the ice is lit.
    TVector<double>{-0.2, -0.9, 0.3}.ToFloat().TransformDirection(
        game->world->FindLocationSystem("Alba")->SunDirection, game->starSystem->GetOrientation());
    // Off the axis by 0.0009 radians, which is between 5 and 6 km on this planet.
    TVector<double> place{0.0008, 1, 0.0004};
    place.Normalize();
    up = place.ToFloat();
    const double height = 6100.5 - game->starSystem->SurfaceDistance(place * 6100000, nullptr) * 0.001;
    Shoot("pole.png", place * height, place * height + TVector<double>{-2, 0, -1} * 10 - place * 4);
    const Picture picture = Read();
    int others = 0; // than those in the same row
    for (UINT y = Height / 3; y < Height; ++y) {
        std::vector<int> row;
        for (UINT x = 0; x < Width; ++x)
            row.push_back(static_cast<int>(picture.At(x, y) >> 16 & 255));
        // The median of the row, at index 512, is the reference. It stays right while fewer than
        // half of the pixels are wrong, and comparing within a row allows for shading that changes
        // with distance.
        std::vector<int> sorted = row;
        std::sort(sorted.begin(), sorted.end());
        others += static_cast<int>(
            std::ranges::count_if(row, [&](int red) { return std::abs(red - sorted[Width / 2]) > 20; }));
    }
    EXPECT_LT(others, 50) << "the ice shows other parts of the map";
}

// Its globe is left for its ground, craters and all, and nobody sees when.
TEST_F(System, LooksTheSameWhenTheGroundOfAMoonTakesOver) {
    MoveTo("Pebble");
    const TVector<double> place = SphericalToDirection({1.2, 0.3});
    up = place.ToFloat();
    // Every call prepares the surface for its own height and draws enough frames for what is built
    // in steps to be finished.
    const auto look = [&](double height) {
        const TVector<double> camera = place * (900 + height);
        game->starSystem->PrepareSurfaceAt(camera);
        for (int frame = 0; frame < 12; ++frame) // the ground is built meanwhile
            Draw(camera, camera + TVector<double>{-place.z, -0.4, place.x} - place * 0.5);
        return Read();
    };
    // The heights are 2 m apart, on either side of the 54 km at which the ground takes over. The
    // view itself hardly changes, so a difference comes from the way the moon is drawn.
    const Picture globe = look(54.001), ground = look(53.999);
    double difference = 0;
    for (UINT y = 0; y < Height; ++y)
        for (UINT x = 0; x < Width; ++x)
            difference += std::abs(int(globe.At(x, y) >> 8 & 255) - int(ground.At(x, y) >> 8 & 255));
    // The mean difference per pixel, in steps of 255.
    EXPECT_LT(difference / (Width * Height), 4);
}
