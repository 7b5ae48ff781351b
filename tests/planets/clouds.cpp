/*
 * Checks where clouds lie, what they hide and that their ways of being drawn agree. The first test
 * asks a CloudySphere, read from a folder written for it, for densities; the others draw Clouds
 * with Terna's own files and read back the screen or the smoke veil. Clouds can be drawn as layers
 * or from a painted picture kept by GetPlanes, where Finish completes the picture for a view and
 * Release drops it. Tests that compare the two need these calls in the right order around their
 * draws.
 */
#include "planets/clouds.h"

#include "effects/smoke_veil.h"
#include "engine/core/spherical.h"
#include "tests/universe/stage.h"

#include <fstream>
#include <numbers>

// What the folder of a planet says of its clouds.
class CloudFolder : public Stage {
protected:
    // Writes a new folder for each call, numbered by the counter, and reads the clouds from it.
    // This method hides Stage::Read, so tests that want the screen have to name the base class.
    CloudySphere Read(const std::string& settings, bool hasClouds = true) {
        const std::filesystem::path folder = start / ("clouds" + std::to_string(++folders));
        // An earlier run may have left a folder of the same number.
        std::filesystem::remove_all(folder);
        std::filesystem::create_directory(folder);
        // The stream is a temporary and closes at the end of this statement, so the settings are
        // on disk before CloudySphere reads them.
        std::ofstream(folder / "planet.ini") << "[COMMON]\n" << settings;
        if (hasClouds)
            std::filesystem::copy("Universe/Alba/Terna/clouds00.tga", folder / "clouds00.tga");
        return CloudySphere(folder.string() + "/", 6000);
    }
    // The polar angle counts from one pole, 0, to the other, 180; the equator is at 90.
    static double At(const CloudySphere& clouds, double polar, double azimuth) { // degrees
        constexpr double degree = std::numbers::pi / 180;
        return clouds.GetDensity(clouds.Find(SphericalToDirection({polar * degree, azimuth * degree})));
    }

    int folders = 0; // settings are read once
};

TEST_F(CloudFolder, SaysWhereTheyAre) {
    // Without the picture of the clouds the sphere tests as false.
    EXPECT_FALSE(Read("", false));
    const CloudySphere usual = Read(""), closed = Read("CloudsTiling=1\nCloudsPoleAngle=0\n");
    ASSERT_TRUE(usual);
    double middle = 0, poles = 0, closedPoles = 0, difference = 0;
    for (int azimuth = 0; azimuth < 360; azimuth += 5) {
        // All five lie within 45 degrees of a pole: 40 is 40 from the first, 140 is 40 from the
        // second.
        for (const int polar : {5, 20, 40, 140, 175}) {
            poles += At(usual, polar, azimuth);
            closedPoles += At(closed, polar, azimuth);
        }
        for (int polar = 60; polar < 120; polar += 10) {
            middle += At(usual, polar, azimuth);
            // Four repeats on 180 degrees make a period of 45, so both places should have the same
            // density. Angles past a full turn, such as 355 + 45, do no harm, as they become a
            // direction first.
            difference += std::abs(At(usual, polar, azimuth) - At(usual, polar, azimuth + 45));
        }
    }
    EXPECT_EQ(poles, 0) << "a quarter of the way from each pole is free";
    const auto partAt = [&](double latitude) {
        // Latitude becomes the angle from the pole: 38 gives 52, inside the belt, and -46 gives
        // 136, one degree past its border at 135. The azimuth here is 1 radian.
        return usual.Find(SphericalToDirection({(90 - latitude) * std::numbers::pi / 180, 1})).part;
    };
    EXPECT_EQ(partAt(38), 1) << "they reach up to there";
    EXPECT_EQ(partAt(-46), 0);
    // With a pole angle of 0 the same places near the poles do have clouds, so the zero above
    // comes from the setting.
    EXPECT_GT(closedPoles, 1);
    EXPECT_GT(middle, 1);
    EXPECT_LT(difference, 0.01 * middle) << "the picture is repeated four times on half the globe";
}

// Those of ships, too, that are just above or below.
TEST_F(CloudFolder, HidesLampsBeyondItsClouds) {
    const std::string terna = "Universe\\Alba\\Terna\\";
    const GroundMap map(terna, 6000, GroundMap::Ground);
    Clouds clouds(terna, map, 6000);
    // Both have a length of about 1, as they are multiplied by a distance from the centre. The
    // first lies under closed clouds, the second near the pole where there are none.
    const TVector<double> closed{-0.120024, -0.496619, 0.859630}, pole{0.1, 0.995, 0};
    const struct {
        TVector<double> place;
        double eye, lamp; // heights in kilometres
        float clear;
    } cases[] = {{closed, 8.5, 5, 0},  {closed, 8.5, 7.1, 0}, {closed, 8.5, 8.2, 1},   {closed, 5, 8.5, 0},
                 {closed, 5, 6.99, 1}, {closed, 5, 7.005, 0}, {closed, 7.1, 7.095, 1}, {closed, 7.1, 5, 0},
                 {pole, 7.1, 5, 1},    {pole, 8.5, 5, 1},     {pole, 5, 8.5, 1}};
    const auto look = [&](const TVector<double>& place, double eye, double lamp) {
        BodyView view;
        view.camera = place * (6000 + eye);
        // Looks straight at the lamp, so down if it is below the eye and up if it is above.
        view.toEye = LookTo((place * (lamp - eye)).ToFloat());
        view.projection = Lens(0.02, 3e6);
        view.towardsSun = place.ToFloat();
        DevBeginScene();
        clouds.Draw(view);
        DevEndScene();
    };
    // The lamp lies on the axis of the view, so only its distance in metres counts: from 8.5 to
    // 7.1 km it is 1400.
    const auto see = [](double eye, double lamp) {
        return SmokeVeil::GetClearBefore({0, 0, static_cast<float>(std::abs(lamp - eye) * 1000)});
    };
    for (const auto& [place, eye, lamp, clear] : cases) {
        // Made before the clouds are drawn and alive until the answer is read; each case starts
        // with a new one.
        const SmokeVeil veil;
        look(place, eye, lamp);
        EXPECT_NEAR(see(eye, lamp), clear, 0.05) << eye << ' ' << lamp;
    }
    // The sun has a direction but no distance: closed clouds hide it, and over the pole it is
    // clear.
    for (const auto& [place, clear] : {std::pair{closed, 0}, {TVector<double>{0, 1, 0}, 1}}) {
        const SmokeVeil veil;
        look(place, 5, 8.5);
        EXPECT_NEAR(SmokeVeil::GetClear({0, 0, 1}), clear, 0.05) << "the sun, straight above";
    }

    // At their surface it goes within a few metres, as the hull does that carries it.
    const SmokeVeil veil;
    // One drawing serves all 700 lamps below, which differ only in the distance asked for.
    look(closed, 8.5, 7);
    int shining = 0, faint = 0;
    for (int metres = 7000; metres < 7700; ++metres) {
        const float clear = see(8.5, metres * 0.001);
        shining += clear > 0.95f;
        faint += clear > 0.05f && clear < 0.95f;
    }
    // Some lamps must shine and more than ten must not, so the surface really lies within the
    // range. With one lamp per metre, at most five may be half hidden.
    EXPECT_GT(shining, 0);
    EXPECT_LT(shining, 690);
    EXPECT_LE(faint, 5);
}

// Whoever comes down onto them sees no ground through them before he is in their mist.
TEST_F(CloudFolder, StayClosedBelowAShip) {
    const std::string terna = "Universe\\Alba\\Terna\\";
    const GroundMap map(terna, TernaRadius, GroundMap::Ground);
    Clouds clouds(terna, map, TernaRadius);
    const TVector<double> closed{-0.120024, -0.496619, 0.859630};
    for (const double above : {400, 250, 150}) { // metres
        BodyView view;
        // The top and the distance above it are in metres, the radius in kilometres.
        view.camera = closed * (TernaRadius + 0.001 * (clouds.GetTopAt(closed) + above));
        view.toEye = LookTo(-closed.ToFloat());
        view.projection = Lens(0.02, 3e4);
        view.towardsSun = closed.ToFloat();
        DevBeginScene();
        // Red stands in for the ground. If a fifth of it came through grey clouds of 200, red
        // would be 211 and blue 160, which is more than the 30 allowed.
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0xFFFF0000);
        clouds.Draw(view);
        DevEndScene();
        const std::uint32_t seen = Stage::Read().At(Width / 2, Height / 2);
        EXPECT_NEAR(seen >> 16 & 255, seen & 255, 30) << above << ' ' << std::hex << seen;
    }
}

// Whoever is high above, or low below, sees them painted: as their layers would look, in any light.
TEST_F(CloudFolder, LookTheSameWhenTheyArePainted) {
    const std::string terna = "Universe\\Alba\\Terna\\";
    const GroundMap map(terna, TernaRadius, GroundMap::Ground);
    Clouds clouds(terna, map, TernaRadius), blurred(terna, map, TernaRadius, {1, 1, 1}, 32);
    // The product of aside and place is x * z - z * x = 0, so aside is level at that place.
    const TVector<double> place = SphericalToDirection({1.2, 1.05}), aside{place.z, 0, -place.x};
    // Heights are in kilometres; the second number is roughly the height of the sun in radians,
    // from 0.1 near the horizon to 1.2 high up.
    for (const auto& [height, sun] :
         {std::pair{1.0, 0.1}, {1.0, 1.0}, {60.0, 1.2}, {300.0, 0.1}, {300.0, 1.0}, {3000.0, 0.5}}) {
        BodyView view;
        view.camera = place * (TernaRadius + height);
        const bool isBelow = height < 7;
        // Looks up from below the clouds and down from above them, tilted a little to the side.
        view.toEye = LookTo((aside * 0.3 - place * (isBelow ? -1 : 1)).ToFloat());
        view.projection = Lens(isBelow ? 0.02f : 1, 3e4);
        NormalizeFloatVector(view.towardsSun, (place * std::sin(sun) - aside * std::cos(sun)).ToFloat());
        view.ambient = {0.2f, 0.2f, 0.2f, 1};
        const auto draw = [&](Clouds& drawn) {
            DevBeginScene();
            DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
            drawn.Draw(view);
            DevEndScene();
            return Stage::Read();
        };
        // The picture of the pass before has to go first, or it could be drawn here in place of
        // the layers.
        clouds.GetPlanes()->Release();
        const Picture layers = draw(clouds);
        clouds.GetPlanes()->Finish(view);
        const Picture painted = draw(clouds);
        double light = 0, difference = 0;
        for (std::size_t i = 0; i < layers.pixels.size(); ++i) {
            const auto green = [i](const Picture& picture) { return int(picture.pixels[i] >> 8 & 255); };
            light += green(layers);
            difference += std::abs(green(layers) - green(painted));
        }
        // The mean green must be above 10, as a nearly black picture would make the comparison
        // below say little.
        EXPECT_GT(light, 10. * double(layers.pixels.size())) << height << ' ' << sun;
        EXPECT_GT(difference, 0) << "these are the layers";
        // Relative to the light: with a mean green of 100, pixels may differ by less than 6 on
        // average.
        EXPECT_LT(difference, 0.06 * light) << height << ' ' << sun;
        blurred.GetPlanes()->Finish(view);
        // Too coarse a picture is not used, so these clouds must match the layers to the pixel.
        // That makes them the measure for the check below.
        EXPECT_EQ(draw(blurred), layers) << "pixels that are larger than the screen's";
        // The callback holds the view by reference and so draws from the new height, while the
        // painted picture is still that of the old one.
        view.camera = place * (TernaRadius + 3 * height);
        EXPECT_EQ(draw(clouds), draw(blurred)) << "painted for somebody far below";
    }
}

// Other shaders draw them there.
TEST_F(CloudFolder, KeepTheirLightWhenAShipComesLow) {
    const std::string terna = "Universe\\Alba\\Terna\\";
    const GroundMap map(terna, TernaRadius, GroundMap::Ground);
    Clouds clouds(terna, map, TernaRadius);
    // Three places around the globe, in radians.
    for (const double azimuth : {1.05, 2.0, 4.0}) {
        const TVector<double> place = SphericalToDirection({1.2, azimuth});
        const auto measure = [&](double height) {
            BodyView view;
            view.camera = place * (TernaRadius + height);
            view.toEye = LookTo(place.ToFloat());
            view.projection = Lens(0.02, 3e4);
            view.towardsSun = place.ToFloat();
            view.ambient = {0.2f, 0.2f, 0.2f, 1};
            DevBeginScene();
            DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
            clouds.Draw(view);
            DevEndScene();
            const Picture picture = Stage::Read();
            double light = 0;
            for (const std::uint32_t pixel : picture.pixels)
                light += pixel >> 8 & 255;
            return light / double(picture.pixels.size());
        };
        // The two heights are 2 metres apart, on either side of 3 km. The mean green of the whole
        // picture may change by less than 0.7 of 255.
        EXPECT_NEAR(measure(2.999), measure(3.001), 0.7) << azimuth;
    }
}

// Others see their layers, also while a picture for them comes.
TEST_F(CloudFolder, AreSeenPaintedOnlyFromWhereThatSuits) {
    const std::string terna = "Universe\\Alba\\Terna\\";
    const GroundMap map(terna, TernaRadius, GroundMap::Ground);
    // Finish is not called for the second one, which serves as the picture of pure layers.
    Clouds clouds(terna, map, TernaRadius), layers(terna, map, TernaRadius);
    const auto look = [](double height, double aside) { // kilometres
        // A distance becomes an angle by division through the radius. It is a turn around the
        // axis, so at this polar angle 100 means about 93 km, 100 * sin(1.2).
        const TVector<double> place = SphericalToDirection({1.2, 1.05 + aside / TernaRadius});
        BodyView view;
        view.camera = place * (TernaRadius + height);
        view.toEye = LookTo((place * (height < 7 ? 1 : -1)).ToFloat());
        view.projection = Lens(height < 7 ? 0.02f : 1, 3e4);
        view.towardsSun = place.ToFloat();
        view.ambient = {0.2f, 0.2f, 0.2f, 1};
        return view;
    };
    const auto compare = [&](const BodyView& view) {
        const auto draw = [&view](Clouds& drawn) {
            DevBeginScene();
            DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
            drawn.Draw(view);
            DevEndScene();
            return Stage::Read();
        };
        const Picture seen = draw(clouds), expected = draw(layers);
        double difference = 0;
        for (std::size_t i = 0; i < seen.pixels.size(); ++i)
            difference += std::abs(int(seen.pixels[i] >> 8 & 255) - int(expected.pixels[i] >> 8 & 255));
        // The mean difference in green per pixel; exactly 0 means that the layers were drawn.
        return difference / double(seen.pixels.size());
    };
    clouds.GetPlanes()->Finish(look(2, 0));
    EXPECT_EQ(compare(look(2, 100)), 0) << "far from its middle";
    clouds.GetPlanes()->Finish(look(24, 0));
    EXPECT_EQ(compare(look(34.5, 0)), 0) << "painted for somebody below";

    PlanetPlanes& planes = *clouds.GetPlanes();
    planes.Finish(look(28, 0));
    int mixed = 0;
    // Follows a viewer at 2 km in steps of 0.1 until the picture made for 28 gives way to one for
    // 22 or less. The limit of 2000 steps ends the loop if it does not.
    for (int i = 0; i < 2000 && planes.GetCameraHeight() > 22; ++i) {
        planes.Follow(look(2, 0), 0.1f);
        mixed += planes.IsChanging();
        EXPECT_LT(compare(look(2, 0)), 1) << planes.GetNewPart();
    }
    // The change must be spread over more than three steps; a sudden swap would pass the
    // comparison in the loop without testing any mixture.
    EXPECT_GT(mixed, 3);
}
