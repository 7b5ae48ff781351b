/*
 * Looks at the sky from the landing planet and measures the brightness and colour of what was
 * drawn. The fixture takes the direction of the sun from the game's light; the tests choose a
 * camera, set up and the light to suit it, draw through the stage and read the pixels back.
 * Distances are in kilometres from the planet's centre, with the ground near 6000. Several tests
 * also check that their scene contains what it is meant to test, so that an empty sky cannot pass.
 */
#include "effects/aurora.h"
#include "engine/core/ini_cache.h"
#include "planets/clouds.h"
#include "tests/universe/system_stage.h"

#include <algorithm>
#include <array>
#include <tuple>

// What somebody who stands on the landing planet sees above him.

namespace {

// Keeps the unit vector towards the sun, which the tests use as the place where it is noon.
class DaySky : public SystemStage {
protected:
    void SetUp() override {
        SystemStage::SetUp();
        // Has to come before the light is read. Its direction runs away from the sun, hence the
        // minus sign.
        game->UpdateLight();
        sun = Widen(-game->light.sunDirection);
        sun.Normalize();
    }
    // The sum of red, green and blue, from 0 to 765; limits for brightness in these tests are on
    // this scale unless divided by 3.
    static int Light(std::uint32_t pixel) {
        return static_cast<int>((pixel >> 16 & 255) + (pixel >> 8 & 255) + (pixel & 255));
    }

    TVector<double> sun;
};

} // namespace

TEST_F(DaySky, HidesTheDarkSideOfAMoon) {
    game->details.SetEnabled(Details::Clouds, false);
    TVector<double> moon = Widen(game->world->FindLocation("Pebble")->Origin);
    moon.Normalize();
    // Halfway between sun and moon, so both stand equally high above the horizon.
    up = (sun + moon).ToFloat();
    NormalizeFloatVector(up, up);
    const TVector<double> camera = Widen(up) * 6003;
    Shoot("day_moon.png", camera, Widen(game->world->FindLocation("Pebble")->Origin));
    const Picture picture = Read();
    // 765 is pure white, the highest sum there is.
    int darkest = 765;
    for (UINT y = Height / 2 - 12; y < Height / 2 + 12; ++y)
        for (UINT x = Width / 2 - 12; x < Width / 2 + 12; ++x)
            darkest = std::min(darkest, Light(picture.At(x, y)));
    // The darkest of the 24 by 24 pixels on the moon against the open sky beside it: with a sky of
    // 400 it must be above 300. A moon without air in front would show black there.
    EXPECT_GT(darkest, Light(picture.At(Width / 2 + 150, Height / 2)) * 3 / 4);
}

TEST_F(DaySky, HasTheColourThatItsPlanetSays) {
    dmPlanet& terna = *game->world->FindPlanet("Terna");
    terna.Color1 = {255, 120, 60};
    // The colour is set before the system is built anew. The old one is released first, since with
    // the assignment alone it would still exist while the new one is made.
    game->starSystem.reset();
    game->starSystem = MakeStarSystem(*game, *terna.system);
    game->details.SetEnabled(Details::Clouds, false);
    const TVector<double> here = sun * 6002.5, aside{-sun.y, sun.x, 0};
    up = sun.ToFloat();
    // Looks a little above the horizon, 2 up for 10 to the side.
    Shoot("red_sky.png", here, here + aside * 10 + sun * 2);
    const std::uint32_t sky = Read().At(Width / 2, Height / 2);
    EXPECT_GT(sky >> 16 & 255, sky & 255);
}

TEST_F(DaySky, HasTheSameCloudsAtEachVisit) {
    up = sun.ToFloat();
    const TVector<double> here = sun * 6002.5,
                          ahead = here + TVector<double>{-sun.y, sun.x, 0} * 10 + sun * 2;
    TVector<double> aside;
    sun.Cross(aside, {0, 1, 0}).Normalize();
    const auto visit = [&](const char* name) {
        Shoot(name, here, ahead);
        return Read();
    };
    const Picture first = visit("clouds_first.png");
    const auto countOthers = [&](const Picture& now) {
        int others = 0;
        // Every third pixel is enough. A difference up to 24 of 765 does not count.
        for (std::size_t i = 0; i < now.pixels.size(); i += 3)
            others += std::abs(Light(now.pixels[i]) - Light(first.pixels[i])) > 24;
        return others;
    };
    for (int visits = 0; visits < 2; ++visits) {
        // The first trip goes about 60 km aside at 20 km height. The second goes far round the
        // globe and also higher, as the sum is longer than 1: 6020 * 1.047 is about 6303.
        const TVector<double> elsewhere = (sun + aside * (0.01 + 0.3 * visits)) * 6020;
        Draw(elsewhere, {0, 0, 0});
        // Proves that the view did change in between; otherwise the return would test nothing.
        EXPECT_GT(countOthers(Read()), 10000);
        EXPECT_LT(countOthers(visit("clouds_again.png")), 500);
    }
    game->starSystem = MakeStarSystem(*game, *game->world->FindLocationSystem("Alba")); // as after a load
    EXPECT_LT(countOthers(visit("clouds_loaded.png")), 500);
}

// They are drawn in other ways from below, from near by and from space.
TEST_F(DaySky, KeepsItsCloudsWhileSomebodyClimbsThroughIt) {
    game->clock.fixedStep = 1e-4f;
    TVector<double> place{0.1710, 0.2079, 0.9631}, overSea{0.9361, 0.0872, 0.3407};
    place.Normalize();
    overSea.Normalize();
    // The direction, the height of the border in kilometres, and how far the view points up or, if
    // negative, down.
    const std::tuple<TVector<double>, double, double> borders[] = {{overSea, 3, 0.1}, {place, 30, -0.35}};
    for (const auto& [way, height, steepness] : borders) {
        // The axis of the planet without its part along the vertical, which leaves a level
        // direction.
        TVector<double> north = TVector<double>{0, 1, 0} - way * way.y;
        north.Normalize();
        up = way.ToFloat();
        // The light falls down and southwards, so the sun stands ahead of a camera that looks
        // north.
        game->world->FindLocationSystem("Alba")->SunDirection = (way * -0.6 - north * 0.3).ToFloat();
        Picture pictures[2];
        game->starSystem->PrepareSurfaceAt(way * (6000 + height));
        for (const int above : {0, 1}) {
            // One metre below the border and one above it.
            const TVector<double> camera = way * (6000 + height + (above - 0.5) * 0.002);
            // Only the last of the eight frames is saved and compared.
            for (int frame = 0; frame < 8; ++frame)
                Draw(camera, camera + north + way * steepness);
            pictures[above] =
                Save("clouds" + std::to_string(int(height)) + (above ? "above.png" : "below.png"));
        }
        std::size_t changed = 0;
        for (std::size_t i = 0; i < pictures[0].pixels.size(); ++i)
            changed += std::abs(Light(pictures[0].pixels[i]) - Light(pictures[1].pixels[i])) > 24;
        // At most 2 percent of the pixels may change visibly.
        EXPECT_LT(changed, pictures[0].pixels.size() / 50) << height;
    }
}

// Magnus would be seen through them.
TEST_F(DaySky, IsHiddenByClosedCloudsAlsoFromCloseBelowAndFromInside) {
    const TVector<double> place{-0.120024, -0.496619, 0.859630};
    up = place.ToFloat();
    // The light falls straight down, so the sun is overhead.
    game->world->FindLocationSystem("Alba")->SunDirection = -up;
    const TVector<double> magnus = Widen(game->world->FindLocation("Magnus")->Origin);
    // Kilometres below 7, where the clouds begin here; the negative ones are inside them, up to
    // 200 metres deep.
    for (const double below : {0.3, 0.1, 0.02, -0.06, -0.2}) {
        const TVector<double> camera = place * (6007 - below);
        for (int frame = 0; frame < 2; ++frame)
            Draw(camera, magnus);
        const Picture picture = Save("closed_clouds.png");
        const auto [darkest, lightest] = std::ranges::minmax(picture.pixels, {}, Light);
        // The whole picture has to be nearly even; a planet or a gap would spread the values.
        EXPECT_LT(Light(lightest) - Light(darkest), 75) << below;
    }
    // The view now runs along the vertical, and an up vector parallel to it would leave the
    // sideways axis undefined.
    up = {0, 1, 0};
    for (int frame = 0; frame < 12; ++frame)
        Draw(place * 6003, place * 6013);
    const Picture picture = Save("sun_behind_clouds.png");
    // The sun is in the middle of the picture, so it must hardly outshine a point a quarter of the
    // way in.
    EXPECT_LT(Light(picture.At(Width / 2, Height / 2)) - Light(picture.At(Width / 4, Height / 4)), 75);
}

// They cover the sky by half only, but nobody sees bright bodies through them.
TEST_F(DaySky, ShowsNoPlanetThroughThinClouds) {
    const std::string terna = "Universe\\Alba\\Terna\\";
    const GroundMap map(terna, 6000, GroundMap::Ground);
    const Clouds clouds(terna, map, 6000);
    const TVector<double> magnus = Widen(game->world->FindLocation("Magnus")->Origin);
    const double distance = magnus.Length();
    TVector<double> aside, ahead;
    // Two level axes across the direction to Magnus, used both to search for a camera and to
    // sample around the planet.
    magnus.Cross(aside, {0, 1, 0}).Normalize();
    aside.Cross(ahead, magnus).Normalize();
    // From where they cover all of it by about as much.
    const auto isThin = [&](const TVector<double>& camera) {
        constexpr std::array places{-0.12, -0.06, 0.0, 0.06, 0.12};
        return std::ranges::all_of(places, [&](double x) {
            return std::ranges::all_of(places, [&](double y) {
                // Tries 25 directions around Magnus. All need a cover above 0.55, and the five in
                // the middle column also below 0.8, which is thin enough for a planet to show.
                TVector<double> way = magnus * (1 / distance) + aside * x + ahead * y;
                const double cover = clouds.GetCover(camera * 1000, way.Normalize());
                return cover > 0.55 && (cover < 0.8 || x != 0);
            });
        });
    };
    TVector<double> camera;
    // Walks a grid of 450 columns, using integer division for the row: i = 1000 gives column 100
    // and row 2, so offsets of -0.25 and -0.446.
    for (int i = 0; i < 200000 && !isThin(camera); ++i) {
        TVector<double> way =
            magnus * (1 / distance) + aside * (i % 450 * 0.002 - 0.45) + ahead * (i / 450 * 0.002 - 0.45);
        camera = way.Normalize() * 6000.6;
    }
    // The search also ends when nothing was found, so the place is tested once more.
    ASSERT_TRUE(isThin(camera));
    // The camera is only 600 metres above the radius and must not be inside a hill.
    ASSERT_LT(map.HeightAt(GroundMap::PlaceOf(camera)), 300);
    up = camera.ToFloat();
    // The sun stands well to the side of Magnus, about 63 degrees away, so its glare stays out of
    // the middle.
    game->world->FindLocationSystem("Alba")->SunDirection = (magnus * (-0.5 / distance) - aside).ToFloat();
    for (int frame = 0; frame < 2; ++frame)
        Draw(camera, magnus);
    const Picture picture = Save("behind_thin_clouds.png");
    int sharpest = 0; // clouds have no edges
    // Compares pixels four apart in a square of 280 around Magnus. The edge of a planet would make
    // a jump, while clouds change slowly.
    for (UINT y = Height / 2 - 140; y < Height / 2 + 140; ++y)
        for (UINT x = Width / 2 - 140; x < Width / 2 + 140; ++x)
            sharpest = std::max(sharpest, std::abs(Light(picture.At(x, y)) - Light(picture.At(x + 4, y))));
    EXPECT_LT(sharpest, 50);
}

// Two kilometres a second, 20 pictures of it.
TEST_F(DaySky, DoesNotFlashForWhoeverFliesThroughHeapsOfClouds) {
    const TVector<double> below = SphericalPosition{0.21, 1.397, 1}.ToPoint();
    TVector<double> east;
    TVector<double>{0, 1, 0}.Cross(east, below).Normalize();
    up = below.ToFloat();
    game->clock.fixedStepMode = true;
    game->clock.fixedStep = 0.05f;
    const auto at = [&](double kilometres) { return below * 6003.8 + east * kilometres; };
    // The surface is prepared where the first frame is, as 14 * 0.1 = 1.4.
    game->starSystem->PrepareSurfaceAt(at(1.4));
    std::vector<double> light;
    for (int frame = 14; frame < 32; ++frame) {
        Draw(at(0.1 * frame), at(0.1 * frame + 30));
        const Picture picture = Read();
        double sum = 0;
        for (const std::uint32_t pixel : picture.pixels)
            sum += Light(pixel);
        // The mean of a single channel, from 0 to 255.
        light.push_back(sum / 3 / double(picture.pixels.size()));
    }
    // The flight must cross a real change of light. As no step may exceed 18, a change of more
    // than 25 takes at least two frames.
    EXPECT_GT(std::ranges::max(light) - std::ranges::min(light), 25) << "there is no heap";
    for (std::size_t i = 1; i < light.size(); ++i)
        EXPECT_NEAR(light[i], light[i - 1], 18) << i;
}

TEST_F(DaySky, HasPolarLightOnlyAtNight) {
    game->details.SetEnabled(Details::Clouds, false);
    const auto measure = [&](const TVector<double>& place) { // how much greener the sky is with it
        TVector<double> aside;
        place.Cross(aside, {0, 1, 0}).Normalize();
        up = place.ToFloat();
        Aurora& aurora = *game->FindTask<Aurora>();
        aurora.position = (place + aside * 0.15) * 6400;
        game->starSystem->PrepareSurfaceAt(place * 6003);
        // An extra frame comes before the two that are measured, so both start from a scene
        // already drawn at this place.
        Draw(place * 6003, aurora.position);
        double green[2]{};
        // The same view without and with the aurora; false and true serve as the indices 0 and 1.
        for (const bool visible : {false, true}) {
            aurora.visible = visible;
            Draw(place * 6003, aurora.position);
            for (const std::uint32_t pixel : Read().pixels)
                green[visible] += pixel >> 8 & 255;
        }
        return (green[1] - green[0]) / (Width * Height);
    };
    // Under the sun the sky may gain almost no green; on the far side, at midnight, it has to gain
    // more than 3 per pixel.
    EXPECT_LT(measure(sun), 1);
    static_cast<dmPlanet&>(*game->world->FindLocation("Terna")).GroundTurn = 1; // the ground turns below it
    EXPECT_GT(measure(sun * -1), 3);

    testing::internal::CaptureStderr();
    // Comes after the drawing, when the settings have been used. If the section of the aurora were
    // named in the output, some of its settings would not have been read.
    IniNoteUnread("Universe\\Alba\\Terna");
    EXPECT_EQ(testing::internal::GetCapturedStderr().find("[AURORA]"), std::string::npos);
}
