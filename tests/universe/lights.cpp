/*
 * Draws the sun, stars and lamps and reads pixels back to see that the lights shine and that what
 * stands before them hides or dims them. Many tests set up lights and call Shine, which runs
 * several frames through DrawLights and returns the last picture; others drive the flare manager
 * by hand to vary the order of its calls. The light group, the cover's edges and the smoke are
 * shared between a test and DrawLights.
 */
#include "effects/smoke_veil.h"
#include "effects/sprite_batch.h"
#include "engine/render/device_objects.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/render_targets.h"
#include "planets/global_texture.h"
#include "stations/approach_lights.h"
#include "tests/universe/stage.h"
#include "universe/light_drawing.h"
#include "universe/light_groups.h"

#include <fstream>
#include <limits>
#include <stdexcept>

// Points of light, and what hides them.

class Lights : public Stage {
protected:
    // Puts both lights at the height of the picture's middle. Seen through the lens the lamp lies
    // at -100 / 500 = -0.2 and the sun at 0.3, so with 1024 columns they appear at about 335 and
    // 777, the columns that the tests read.
    void LightSunAndLamp() {
        game->sun = MakeSun();
        game->flares = MakeFlareManager("./tarn.ini", "STARSFLARES", "STARS");
        game->sun->SetDirection({0.3f, 0, 1});
        group = game->flares->CreateLightGroup(1, true);
        game->flares->AddLight(group, {{-100, 0, 500}, 1, 6}, true);
    }
    // The sun, the stars and a lamp 500 metres ahead, over a black picture.
    void DrawLights(bool covered, int width, int height) {
        // Cover and smoke come before UpdateOcclusion and Accumulate, since these have to find
        // them in the picture; glare and flares come last, on top of it.
        const N5mMatrix view = LookTo({0, 0, 1}), lens = Lens(1, 1000);
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
        game->sun->Render(view, lens);
        game->flares->SetCamera(view, lens);
        game->flares->ShowGroup(group, true);
        game->flares->SetGroupMatrix(group, view, lens);
        if (covered) {
            DevSetTexture(nullptr, 0);
            DrawRectangle(0, top * height, width, bottom * height, 0xFF000000);
        }
        if (!smoke.empty()) {
            DevSetTransform(TransformView, view);
            DevSetTransform(TransformProjection, lens, 1);
            SpriteBatch().Draw(smoke, LoadEffectTexture("Resources\\land_smoke.tga"), view);
        }
        game->sun->UpdateOcclusion();
        game->flares->Accumulate(lens);
        game->sun->RenderGlare(1);
        game->flares->Render(view, lens, 1);
    }
    Picture Shine(bool covered, int frames = 12) {
        for (int frame = 0; frame < frames; ++frame) {
            const SmokeVeil veil;
            // The qualified name calls the base class's Tick, past any override in the game.
            game->N5aApplication::Tick(0);
            DevBeginScene();
            DrawLights(covered, 1024, 768);
            DevEndScene();
            if (frame < 12)
                Read(); // in the game, too, no picture is further ahead than one
        }
        return Read();
    }
    FlareManager::LightGroup* group = nullptr;
    float top = 0, bottom = 1; // of what covers them, in parts of the picture
    std::vector<SpriteBatch::Sprite> smoke;
};

TEST_F(Lights, AreHiddenByWhatStandsBeforeThem) {
    LightSunAndLamp();

    const auto bright = [](const Picture& picture, int x, int y) { return picture.At(x, y) & 0xFF; };
    const Picture open = Shine(false);
    EXPECT_GT(bright(open, 777, 384), 200u) << "the sun";
    EXPECT_GT(bright(open, 777, 340), 20u) << "its glow";
    EXPECT_GT(bright(open, 335, 384), 100u) << "the lamp";
    ReleaseAllDeviceObjects();
    RestoreAllDeviceObjects();
    EXPECT_GT(bright(Shine(false), 777, 340), 20u) << "after a reset of the device, too";
    const Picture covered = Shine(true);
    int lit = 0;
    for (int y = 0; y < 768; ++y)
        for (int x = 0; x < 1024; ++x)
            lit += (covered.At(x, y) & 0xFFFFFF) != 0;
    EXPECT_EQ(lit, 0);
}

// Of this sun only the upper half shines.
TEST_F(Lights, GoWithTheShiningPartOfTheSun) {
    std::vector<std::uint32_t> pixels(64 * 64, 0); // the lowest row first
    std::fill(pixels.begin() + 32 * 64, pixels.end(), 0xFFFFFFFF);
    const std::string picture = (start / "half_sun.tga").string(),
                      settings = (start / "half_sun.ini").string();
    ASSERT_TRUE(WriteTga(picture, 64, 64, pixels));
    // The stream is a temporary and closes at the end of this statement, so the settings are
    // complete on disk before MakeSun reads them.
    std::ofstream(settings) << "[SUN]\nSIZE=3\nTEXTURE=" << picture
                            << "\n[FLARE]\nSIZE=100\nTEXTURE=Resources\\SunFlares\\reflections.tga\n"
                               "sec1=0 0 60 0 0 0 0.5 1 1\n";
    LightSunAndLamp();
    game->sun = MakeSun(settings);
    game->sun->SetDirection({0.3f, 0, 1});
    for (const bool isUpperHidden : {true, false}) {
        top = isUpperHidden ? 0 : 0.5f;
        bottom = top + 0.5f;
        // Reads the glow in the half left open. With the upper half hidden the cover takes rows 0
        // to 383, and row 428 must stay dark, because only the dark half of the sun is free. The
        // other way round row 340 must glow.
        const std::uint32_t glow = Shine(true).At(777, isUpperHidden ? 340 : 428) & 0xFF;
        EXPECT_EQ(glow > 8, !isUpperHidden) << glow;
    }
}

// Ships beside the player's are drawn when the tests seemed to be over.
TEST_F(Lights, AreHiddenByWhatComesLast) {
    game->flares = MakeFlareManager("./tarn.ini", "STARSFLARES", "STARS");
    group = game->flares->CreateLightGroup(1, true);
    game->flares->AddLight(group, {{0, 0, 500}, 1, 6}, true);
    const N5mMatrix view = LookTo({0, 0, 1}), lens = Lens(1, 1000);
    const auto shine = [&](bool covered) {
        for (int frame = 0; frame < 25; ++frame) {
            DevBeginScene();
            DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
            game->flares->SetCamera(view, lens);
            game->flares->Accumulate(lens);
            game->flares->ShowGroup(group, true);
            game->flares->SetGroupMatrix(group, view, lens);
            game->flares->Finish(lens);
            DevSetTexture(nullptr, 0);
            if (covered)
                DrawRectangle(0, 0, 1024, 768, 0xFF000000);
            // The cover came after the first Finish, so this second one has to notice what was
            // drawn in between.
            game->flares->Finish(lens);
            game->flares->Render(view, lens, 1);
            DevEndScene();
        }
        return Read().At(512, 384) & 0xFF;
    };
    EXPECT_GT(shine(false), 100u);
    EXPECT_EQ(shine(true), 0u);
}

// That of a saved game is drawn between two frames, and only a corner of the depths is its own.
TEST_F(Lights, AreHiddenInASmallPictureAsInTheFrame) {
    LightSunAndLamp();
    constexpr int size = 128;
    RenderTargetSet* const small = AcquireRenderTargets(size, size, TextureA8R8G8B8, 1, 0);
    for (const bool covered : {false, true}) {
        Shine(covered);
        DevBeginScene();
        DevClear(ClearDepth, 0); // what is near by has depths of its own, which a frame ends with
        {
            const RenderTargetScope scope(*small->Own(0));
            DrawLights(covered, size, size);
        }
        DevEndScene();
        const Picture picture = ReadPicture(DevGetDevice(), small->Own(0));
        // Looks for one bright pixel in the columns beginning with from and ending before to. At
        // an eighth of the usual width the lamp falls near column 42 and the sun near 97, one in
        // each half.
        const auto isLit = [&](int from, int to) {
            for (int i = 0; i < size * size; ++i)
                if (i % size >= from && i % size < to && (picture.At(i % size, i / size) & 0xFF) > 100)
                    return true;
            return false;
        };
        EXPECT_EQ(isLit(0, size / 2), !covered) << "the lamp";
        EXPECT_EQ(isLit(size / 2, size), !covered) << "the sun";
    }
    ReleaseRenderTargets(small);
}

// However far away the depths begin.
TEST_F(Lights, FlashBeforeWhatIsBehindThem) {
    game->flares = MakeFlareManager("./tarn.ini", "STARSFLARES", "STARS");
    const N5mMatrix view = LookTo({0, 0, 1}), lens = Lens(1, 1000);
    // The lens for looking begins at 1 and ends at 1000, but the wall's depths are reckoned with
    // these two; Accumulate and Finish are given the same.
    constexpr float nearest = 5, farthest = 20000;
    constexpr struct {
        float wall;
        bool isForgotten; // what is near has depths of its own
    } cases[] = {{300, false}, {700, false}, {300, true}, {700, true}};
    for (const auto& [wall, isForgotten] : cases) {
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
        game->flares->SetCamera(view, lens);
        DevSetDepthTest(1);
        DevSetTexture(nullptr, 0);
        DevGetDevice()->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
        // The depth that a perspective lens gives to this distance. A wall at 300 gets about
        // 0.9836 and one at 700 about 0.9931; the flare at 500 would have 0.9902, between them.
        const float z = farthest / (farthest - nearest) * (1 - nearest / wall);
        Draw<ScreenVertex>(ScreenVertex::format, {{0, 0, z, 1, 0xFF000000, 0, 0},
                                                  {1024, 0, z, 1, 0xFF000000, 1, 0},
                                                  {0, 768, z, 1, 0xFF000000, 0, 1},
                                                  {1024, 768, z, 1, 0xFF000000, 1, 1}});
        game->flares->AddFlare({{0, 0, 500}, 1, 4});
        if (isForgotten) {
            // The wall's depths must be taken into account before the clear wipes them out; when
            // Finish comes they are gone.
            game->flares->Accumulate(Lens(nearest, farthest));
            DevClear(ClearDepth, 0);
        }
        game->flares->Finish(Lens(nearest, farthest));
        game->flares->Render(view, lens, 1);
        game->flares->ResetFlares();
        DevEndScene();
        EXPECT_EQ((Read().At(512, 384) & 0xFF) > 100, wall > 500) << wall << isForgotten;
    }
}

// As surroundings show them.
TEST_F(Lights, OfStarsAloneAreSeenWhereNothingStandsBeforeThem) {
    game->flares = MakeFlareManager("./tarn.ini", "STARSFLARES", "STARS");
    const N5mMatrix view = LookTo({0.261f, 0.034f, 0.965f}), lens = Lens(1, 1000); // to one of them
    // First index: whether the left half is covered. Second: left or right of the middle column
    // 512.
    int lit[2][2] = {};
    for (const bool covered : {false, true}) {
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
        if (covered)
            DrawRectangle(0, 0, 512, 768, 0xFF000000);
        // Drawn after the cover, so the stars themselves must keep off it.
        game->flares->RenderStars(view, lens, 1);
        DevEndScene();
        const Picture picture = Save(covered ? "stars_covered.png" : "stars.png");
        for (int y = 340; y < 428; ++y)
            for (int x = 468; x < 556; ++x)
                lit[covered][x >= 512] += (picture.At(x, y) & 0xFFFFFF) != 0;
    }
    EXPECT_GT(lit[false][0], 10);
    EXPECT_EQ(lit[true][0], 0);
    EXPECT_GT(lit[true][1], 10);
    EXPECT_EQ(lit[true][1], lit[false][1]);
}

// The sun's reflections lie on the other side of the picture, where there is no smoke.
TEST_F(Lights, ComeDimlyThroughSmoke) {
    LightSunAndLamp();
    // Nine puffs on the line to the lamp: at 100 they lie at x -20, at 600 at x -120 and thus 100
    // further away than the lamp.
    const auto seeLamp = [&](float distance) { // of smoke on its way
        smoke.assign(9, {{-0.2f * distance, 0, distance}, 30, 30, 0xFF000000, 0, 0});
        return Shine(false).At(335, 384) & 0xFF;
    };
    EXPECT_LT(seeLamp(100) + 60, seeLamp(600)) << "behind the lamp it hides nothing";
    // Puffs at x 30 and depth 100 lie at 0.3, right before the sun; 20 aside makes it 0.5, which
    // clears the sun. The lamp at column 335 is within the part that is summed, so its light
    // belongs to each result.
    const auto seeReflections = [&](std::size_t puffs, float aside) {
        smoke.assign(puffs, {{30 + aside, 0, 100}, 30, 30, 0xFF000000, 0, 0});
        const Picture picture = Shine(false);
        double light = 0;
        for (int y = 284; y < 484; ++y)
            for (int x = 0; x < 500; ++x)
                light += picture.At(x, y) & 0xFF;
        return light;
    };
    const double open = seeReflections(0, 0);
    EXPECT_GT(open, 10000);
    EXPECT_LT(seeReflections(9, 0), open / 20);
    EXPECT_NEAR(seeReflections(9, 20), open, open / 20) << "it is beside the sun";
}

TEST(LightDrawing, GetsPastALampThatIsNowhere) {
    std::vector<unsigned> counts;
    const auto draw = [&](unsigned, unsigned count) {
        counts.push_back(count);
        // NaN differs even from itself, so a search for equal neighbours may find a run of none
        // and not move on. Throwing ends the test instead of letting it hang.
        if (count == 0)
            throw std::logic_error("it would go on for ever");
    };
    ForEachAlike({1, 1, std::numeric_limits<float>::quiet_NaN(), 0.5f}, draw);
    EXPECT_EQ(counts, (std::vector<unsigned>{2, 1, 1}));
}

// When the sun comes out there is white light round it, until the eye is used to it. The far sky stays a sky.
TEST_F(Lights, DazzleOnlyForAMomentHoweverShortFramesAre) {
    game->sun = MakeSun();
    game->flares = MakeFlareManager("./tarn.ini", "STARSFLARES", "STARS");
    game->sun->SetDirection({0.3f, 0, 1});
    // No lamp is added, but DrawLights shows the group in any case, so it must exist.
    group = game->flares->CreateLightGroup(1, true);
    const auto seeSky = [&](bool covered, int frames) {
        const Picture picture = Shine(covered, frames);
        return std::pair(picture.At(777, 600) & 0xFF,
                         picture.At(10, 700) & 0xFF); // below the sun, far from it
    };
    // Three covered frames with long steps let the eye forget the sun. Then four steps of 0.005
    // make 0.02, when it is still dazzled; 300 more add 1.5, by which time the light must be gone.
    game->clock.fixedStep = 1;
    seeSky(true, 3);
    game->clock.fixedStep = 0.005f;
    const auto [near, far] = seeSky(false, 4);
    EXPECT_GT(near, 30u);
    EXPECT_LT(far, near / 3);
    EXPECT_LT(seeSky(false, 300).first, 6u);
}

TEST_F(Lights, KeepTheirHandlesWhenOthersGoOut) {
    FlareManager::LightGroup lamps;
    FlareManager::LightHandle* handles[5];
    for (int i = 0; i < 5; ++i)
        handles[i] = lamps.Add({{static_cast<float>(i), 0, 0}, 1, 0}, true);
    // The expected answers fit the state before the call: lamp 1 was lit, then it was dark
    // already, and it was still dark when it is switched on again.
    EXPECT_TRUE(lamps.Enable(*handles[1], false));
    EXPECT_FALSE(lamps.Enable(*handles[1], false));
    EXPECT_TRUE(lamps.Enable(*handles[4], false));
    EXPECT_FALSE(lamps.Enable(*handles[1], true));
    EXPECT_EQ(lamps.active, 4u);
    for (int i = 0; i < 5; ++i) {
        // Each lamp's x is its number, so a handle that points to another's place is found out at
        // once.
        EXPECT_EQ(lamps.Points()[handles[i]->index][0], static_cast<float>(i));
        // Lit lamps fill the places below active; the dark one lies behind them.
        EXPECT_EQ(handles[i]->index < lamps.active, i != 4) << i;
    }
    lamps.Set(*handles[0], {{}, 1, 1000}); // a typing error in a model's description
    EXPECT_LT(lamps.Points()[handles[0]->index][3], EffectCapacity);
}

TEST_F(Lights, RunAlongTheirRow) {
    std::ofstream("lights_test.ini")
        << "[Lines]\nLine0Count=30\nLine0Speed=4\nLine0EndX=0\nLine0EndY=0\nLine0EndZ=290\n"
           "Line0StartX=0\nLine0StartY=0\nLine0StartZ=0\nLine1Count=3\nLine1Speed=-2\nLine1Offset=-7\n";
    game->settingsPath = "lights_test.ini"; // where nothing says how many are lit
    const auto lit = [](const ApproachLights& row, int count) {
        std::string text;
        for (int i = 0; i < count; ++i)
            text += row.IsLit(i) ? '*' : '.';
        return text;
    };
    ApproachLights row(*game, "lights_test.ini", "Lines", "Line0", 31);
    EXPECT_EQ(lit(row, 30), ".*.........*.........*........");
    // Speed 4 for 0.6 is 2.4 places, and for 0.2 another 0.8. Together that is 3.2, so the first
    // lit lamp moves from 1 to 4; a row that dropped the fraction after each step would get no
    // further than 3.
    row.Advance(0.6f);
    row.Advance(0.2f);
    EXPECT_EQ(lit(row, 30), "....*.........*.........*.....");
    ApproachLights still(*game, "lights_test.ini", "Lines", "Line1", 0),
        none(*game, "lights_test.ini", "Lines", "Line2", 9);
    const std::string before = lit(still, 3);
    still.Advance(100);
    EXPECT_EQ(lit(still, 3), before) << "a speed below 0 stands still";
    none.Advance(1);
    std::filesystem::remove("lights_test.ini");
}
