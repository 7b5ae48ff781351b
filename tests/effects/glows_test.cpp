/*
 * Draws the glows around ships, the flashes of jumps and the aurora of a planet, mostly into
 * sheets to be looked at, with checks for what can be measured. Sheaths and the aurora change with
 * the steps of the stage, while a jump flash is given the time at which to draw itself. Models and
 * settings have to be loaded before anything is seen: a sheath needs Init with a prototype, an
 * aurora needs Read.
 */
#include "effects/aurora.h"
#include "effects/jump_flash.h"
#include "effects/sheath.h"
#include "engine/render/scene.h"
#include "tests/effects/stage.h"

#include <fstream>

namespace {

class Glows : public Stage {
protected:
    Glows()
        : Stage(320, 240) {}
};

} // namespace

TEST_F(Glows, SurroundShips) {
    const Picture empty = EmptyPicture();
    const Sheath::Prototype prototype(GAME_FOLDER "/Models/Kestrel/Kestrel.ini", "AtmosphereFire", "",
                                      "Models\\Kestrel\\");
    ASSERT_TRUE(prototype.scene);
    EXPECT_EQ(prototype.texture1, "Models\\AtmoFire\\aurorav.tga");
    AtmosphereFire fire;
    PullEffect pull;
    Sheet sheet(4);
    // The type is spelt out because the two pointers have different types and a plain list
    // couldn't be deduced.
    for (Sheath* sheath : std::initializer_list<Sheath*>{&fire, &pull}) {
        sheath->Init(prototype);
        const auto draw = [&](float intensity) {
            sheath->direction = {0, 0, -1}; // it flies ahead, which is to the right here
            sheath->intensity = intensity;
            Step(0.1f);
            BeginPicture();
            for (const float x : {-28.0f, 28.0f}) {
                // Turned by 1.2, nearly a right angle, so that the side of the ship is seen with
                // its front to the right.
                const WorldPlace place(N5mMatrix().RotationY(1.2) * TranslationMatrix({x, 0, 0}));
                sheath->Render();
            }
            return EndPicture();
        };
        EXPECT_EQ(draw(0.05f), empty);
        sheet.Add(draw(0.3f));
        sheet.Add(draw(0.6f));
        const Picture strong = draw(1);
        sheet.Add(strong);
        sheet.Add(draw(1));
        EXPECT_GT(At(strong, -25, 0, 2).Sum(), 100);
        if (sheath == &fire) {
            // Both places are 7 from the middle of the ship at -28, the first towards its front.
            EXPECT_GT(At(strong, -21, 0, 2).Sum(), At(strong, -35, 0, 2).Sum()) << "the front is hottest";
            // Intensity above 1 is cut to 1 and the field itself is changed.
            draw(3);
            EXPECT_EQ(fire.intensity, 1);
        }
    }
    sheet.Save("sheaths.png"); // to be looked at
}

TEST_F(Glows, AccompanyJumps) {
    N5tScene scene;
    N5tNode* model = scene.Open("Models\\Cruiser\\Cruiser.n5t", OpenMipMapped);
    ASSERT_TRUE(model);
    // Three radii away, so that the model fits into the picture whatever its size.
    view.t.z = 3 * model->radius;
    Sheet sheet(6);
    for (const auto kind : {JumpFlash::Departure, JumpFlash::Arrival}) {
        // It is const and gets the time with each call, so any moment can be drawn without those
        // before it.
        const JumpFlash flash(kind);
        // The times are closest where the picture changes fastest, between 3 and 4 seconds.
        for (const double seconds : {0.4, 1.2, 2.2, 2.7, 3.0, 3.15, 3.25, 3.4, 3.6, 3.75, 3.9, 4.0}) {
            BeginPicture();
            const WorldPlace place(N5mMatrix().RotationY(1.9));
            if (!flash.HidesShip(seconds))
                model->Draw(DrawUnculled);
            flash.Draw(seconds, *model);
            sheet.Add(EndPicture());
        }
    }
    sheet.Save("jumps.png"); // to be looked at
}

TEST_F(Glows, HangOverPlanets) {
    std::ofstream("planet.ini")
        << "[AURORA]\nScale=20\nHeight=1\nWidth=1\nHorizontalTiles=3\nVerticalTiles=1\n"
           "Divisions=100\nGlowOpacity=0.5\nDeformSpeed=0.5\n"
           "HorizontalTexture=Resources\\aurora_rays.tga\n"
           "VerticalTexture=Resources\\aurora_colours.tga\n";
    // The game gets the task; the pointer is used only while it runs there.
    auto* aurora = new Aurora;
    game->AddTask(aurora);
    const Picture empty = EmptyPicture();
    const auto draw = [&] {
        BeginPicture();
        aurora->Render({20, 0, 0}, true);
        return EndPicture();
    };
    EXPECT_EQ(draw(), empty) << "nobody has described it";
    aurora->Read("planet.ini", "AURORA", "");
    Sheet sheet(4);
    int sharpest = 0;
    for (int i = 0; i < 4; ++i) {
        Step(0.3f);
        const Picture picture = draw();
        sheet.Add(picture);
        // Finds the greatest jump in green between neighbours in a row. It starts at x = 1 because
        // it looks one to the left, and it converts to int because an unsigned difference would
        // wrap round.
        for (UINT y = 0; y < Height; ++y)
            for (UINT x = 1; x < Width / 2; ++x)
                sharpest = std::max(sharpest, std::abs(int(picture.At(x, y) >> 8 & 255) -
                                                       int(picture.At(x - 1, y) >> 8 & 255)));
    }
    EXPECT_LT(sharpest, 110) << "it fades where it turns back";
    sheet.Save("aurora.png"); // to be looked at
    const Seen sky = At(draw(), -25, 0, 20);
    EXPECT_GT(sky.g, sky.r + 5);
    EXPECT_GT(sky.g, 15);
}
