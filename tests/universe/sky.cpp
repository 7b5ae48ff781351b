/*
 * Draws deep space, the sun and its flares without a star system round them. The first test has no
 * expectations and saves four pictures to be looked at. The second gives the sun a two-coloured
 * texture and checks one pixel on either side of the centre, so a sun drawn upside down fails.
 */
#include "universe/sky.h"

#include "planets/global_texture.h"
#include "tests/universe/stage.h"

#include <algorithm>

class Sky : public Stage {};

TEST_F(Sky, ShowsStarsAndSun) {
    auto space = MakeDeepSpace();
    auto sun = MakeSun();
    auto flares = MakeFlareManager("./tarn.ini", "STARSFLARES", "STARS");
    space->LoadTextures();
    const N5mMatrix projection = Lens(1, 1000);
    const N5mVector ways[] = {{0.2f, 0.1f, 1}, {1, 0, 0.2f}, {-1, 0.3f, 0.2f}, {0.1f, 0.9f, 0.3f}};
    sun->SetDirection({0.45f, 0.3f, 1});
    for (int i = 0; i < 4; ++i) {
        const N5mMatrix view = LookTo(ways[i]);
        // Five steps of 0.3 s let the brightness settle; the picture saved is that of the last
        // frame.
        for (int frame = 0; frame < 5; ++frame) {
            game->N5aApplication::Tick(0);
            DevBeginScene();
            DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
            space->Render(view, projection, 1);
            sun->Render(view, projection);
            flares->SetCamera(view, projection);
            sun->UpdateOcclusion();
            flares->Accumulate(projection);
            sun->RenderGlare(1);
            flares->Render(view, projection, 1);
            DevEndScene();
        }
        Save("sky" + std::to_string(i) + ".png");
    }
}

TEST_F(Sky, HasASunThatStandsUpright) {
    constexpr int side = 16;
    std::vector<std::uint32_t> pixels(side * side, 0xFF0000FF); // blue below
    // Elements 128 to 255, which are rows 8 to 15, turn red and are expected on top.
    std::fill(pixels.begin() + side * side / 2, pixels.end(), 0xFFFF0000);
    const std::string settings = (start / "sun.ini").string(), picture = (start / "sun.tga").string();
    WriteTga(picture, side, side, pixels);
    WriteProfileString(settings, "SUN", "TEXTURE", picture);
    WriteProfileString(settings, "SUN", "SIZE", "40");
    const auto sun = MakeSun(settings);
    sun->SetDirection({0, 0, 1});
    DevBeginScene();
    sun->Render(LookTo({0, 0, 1}), Lens(1, 1000));
    DevEndScene();
    // Rows count downwards, so row 384 - 50 = 334 lies above the centre.
    EXPECT_EQ(Read().At(Width / 2, Height / 2 - 50), 0xFF0000u);
    EXPECT_EQ(Read().At(Width / 2, Height / 2 + 50), 0x0000FFu);
}
