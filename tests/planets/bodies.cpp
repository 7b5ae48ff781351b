/*
 * Draws planets, a moon and a star from chosen places and saves the pictures. Shoot builds the
 * view, clears the screen, renders deep space and then hands the view to a callback that draws the
 * body in front of it. The first test holds no expectation of its own and yields pictures to look
 * at, while the second counts pixels of a globe made from damaged files. Places are in kilometres
 * from the centre of the body, whereas GroundMap takes its radius in metres.
 */
#include "planets/atmosphere.h"
#include "planets/global_texture.h"
#include "planets/globe_kinds.h"
#include "planets/ground_map.h"
#include "planets/mountain_surface.h"
#include "planets/rings.h"
#include "planets/star_disc.h"
#include "platform/files.h"
#include "tests/universe/stage.h"
#include "universe/sky.h"

#include <algorithm>

// Holds the deep space behind the bodies. It is made after the stage is set up and released before
// the stage is torn down.
class Bodies : public Stage {
protected:
    void SetUp() override {
        Stage::SetUp();
        space = MakeDeepSpace();
        space->LoadTextures();
    }
    void TearDown() override {
        space.reset();
        Stage::TearDown();
    }

    // From a place, looking somewhere, with the sun in a direction.
    template <class Draw>
    void Shoot(const std::string& name, const TVector<double>& camera, const TVector<double>& target,
               double radius, const N5mVector& sun, Draw draw) {
        BodyView view;
        view.camera = camera;
        // The difference is taken in double and only then cut to float, which keeps the direction
        // exact for places far from the centre.
        view.toEye = LookTo((target - camera).ToFloat());
        const double height = camera.Length() - radius;
        // The near plane moves with the height: 12 km above Terna it is at 4.8 km, and close to
        // the ground it stays at 0.02, since zero or less would make no usable projection.
        view.projection = Lens(std::max(height * 0.4, 0.02), 3e6);
        // Callers may pass a sun direction of any length but zero.
        NormalizeFloatVector(view.towardsSun, sun);
        view.sun = {1, 0.957f, 0.863f, 1};
        view.ambient = {0.03f, 0.035f, 0.045f, 0};
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
        // Space has a lens of its own, with a far plane of 1000, and comes first so that the body
        // covers it.
        space->Render(view.toEye, Lens(1, 1000), 1);
        draw(view);
        DevEndScene();
        Save(name);
    }

    std::unique_ptr<DeepSpace> space;
};

TEST_F(Bodies, ShowTheirDayAndNight) {
    const std::string alba = "Universe\\Alba\\";
    {
        const double radius = 6000;
        // Metres here, kilometres for the globe and the air, hence the factor.
        const GroundMap map(alba + "Terna\\", radius * 1000);
        const auto globe =
            MakeLandGlobe(alba + "Terna\\", radius, LoadGlobalTexture(alba + "Terna\\", map, radius));
        const Atmosphere air(alba + "Terna\\", radius);
        // The globe comes first, then the air over it.
        const auto draw = [&](const BodyView& view) {
            globe->Draw(view);
            air.Draw(view);
        };
        Shoot("terna0.png", {0, 2000, -17000}, {0, 0, 0}, radius, {0.5f, 0.35f, -0.8f}, draw);
        Shoot("terna1.png", {0, 1000, -6520}, {4500, 1600, -4700}, radius, {0.6f, 0.35f, -0.8f}, draw);
        Shoot("terna2.png", {0, 2000, -12000}, {2000, 0, 0}, radius, {0.9f, 0.2f, 0.45f}, draw);
        Shoot("terna3.png", {0, 1000, -6520}, {4300, 2100, -4700}, radius, {1, 0.25f, 0.2f}, draw);
        Shoot("terna4.png", {0, 0, -6012}, {600, 60, -6000}, radius, {0.5f, 0.1f, -0.5f}, draw);
        Shoot("terna5.png", {0, 0, -6060}, {1000, 0, -5990}, radius, {1, 0.05f, -0.05f}, draw);
    }
    {
        // In kilometres the rings reach from 50400 to 121800; the globe gets the same borders as
        // multiples of its radius, 1.2 and 2.9.
        const double radius = 42000, inner = 1.2 * radius, outer = 2.9 * radius;
        const auto globe = MakeGasGlobe(alba + "Magnus\\", radius);
        const Atmosphere air(alba + "Magnus\\", radius);
        const PlanetRings rings(alba + "Magnus\\", inner, outer, radius);
        const auto draw = [&](const BodyView& view) {
            // The look depends on the height of the camera, so it is set again for every picture
            // before the globe is drawn.
            globe->SetConstants(GetGasLook(view.camera.Length() - radius, radius, {1, 1, 1},
                                           {inner / radius, outer / radius}));
            globe->Draw(view);
            air.Draw(view);
            rings.Draw(view);
        };
        Shoot("magnus0.png", {60000, 50000, -260000}, {0, 0, 0}, radius, {0.8f, 0.3f, -0.6f}, draw);
        Shoot("magnus1.png", {-30000, 9000, -52000}, {60000, -4000, -20000}, radius, {0.6f, 0.35f, -0.8f},
              draw);
        // The sun of magnus0 with x and z turned round, which shows mostly the night side.
        Shoot("magnus2.png", {60000, 20000, -200000}, {0, 0, 0}, radius, {-0.8f, 0.3f, 0.6f}, draw);
    }
    {
        const double radius = 900;
        const GroundMap map(alba + "Pebble\\", radius * 1000, GroundMap::Rock);
        const MountainSurface surface(alba + "Pebble\\", map);
        const auto globe = MakeRockGlobe(alba + "Pebble\\", radius);
        const auto draw = [&](const BodyView& view) {
            // Declared first and alive to the end of the callback, so the states that the surface
            // binds cover the draw of the globe.
            StateScope states;
            surface.Bind(states);
            globe->SetConstants(surface.GetLook(view.camera.Length() - radius));
            globe->Draw(view);
        };
        Shoot("pebble0.png", {0, 200, -2600}, {0, 0, 0}, radius, {0.8f, 0.3f, -0.5f}, draw);
        Shoot("pebble1.png", {0, 0, -960}, {600, 100, -720}, radius, {0.8f, 0.3f, -0.3f}, draw);
    }
    {
        const StarDisc star("Universe\\Ember\\Ember\\", 40000);
        Shoot("ember0.png", {0, 0, -190000}, {20000, 0, 0}, 40000, {0, 0, 1},
              [&](const BodyView& view) { star.Draw(view, 1, 1, 3); });
    }
}

// Land and sea are seen whatever is damaged, where ships find them.
TEST_F(Bodies, AreNotBlackWhenTheirFilesAreDamaged) {
    const std::string folder = (start / "damaged").string() + '/';
    std::filesystem::create_directories(folder);
    // Each pass damages one of the two files.
    for (const char* name : {"GlobalInfoMap.tga", "planet.ini"}) {
        // Both files are written afresh, which undoes the damage of the pass before; then the one
        // whose turn it is gets overwritten.
        WriteWholeFile(folder + "GlobalInfoMap.tga",
                       *ReadWholeFile("Universe\\Alba\\Terna\\GlobalInfoMap.tga"));
        WriteWholeFile(folder + "planet.ini", "no settings");
        WriteWholeFile(folder + name, "cut off");
        const double radius = 6000;
        const GroundMap map(folder, radius * 1000);
        const auto globe = MakeLandGlobe(folder, radius, LoadGlobalTexture(folder, map, radius));
        // The sun stands behind the camera, so the whole visible disc is lit and darkness cannot
        // come from night.
        Shoot(std::string("damaged_") + name + ".png", {0, 0, -17000}, {0, 0, 0}, radius, {0, 0, -1},
              [&](const BodyView& view) { globe->Draw(view); });
        const Picture picture = Read();
        int land = 0, sea = 0;
        // Samples 54 by 54 points, 2916 in all, in the middle of a picture 1024 pixels wide; 200
        // of them are about 7 percent.
        for (int y = 250; y < 520; y += 5)
            for (int x = 380; x < 650; x += 5) {
                const std::uint32_t pixel = picture.pixels[std::size_t(y * 1024 + x)];
                // Green above 50 counts as land, blue more than 8 above red as sea. One pixel can
                // be both: 0x406080 has green 96, and blue 128 against red 64.
                land += (pixel >> 8 & 255) > 50;
                sea += (pixel & 255) > (pixel >> 16 & 255) + 8;
            }
        EXPECT_GT(land, 200) << name;
        EXPECT_GT(sea, 200) << name;
    }
}
