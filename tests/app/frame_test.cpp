/*
 * Checks what the running game shows in a frame: which ships a pass draws, how near and far it
 * sees, where the eye is, what the HUD learns, and how the end of the game and cut scenes cover
 * the picture. The middle tests change the ship, run Tick and read the result from the device, the
 * camera or the HUD. The last two drive their screen objects by hand instead, and read pixels
 * back.
 */
#include "app/wide_screen.h"
#include "game/end_game_screen.h"
#include "tests/app/running_game.h"

namespace {

constexpr double Pi = 3.14159265358979323846;

// How far a projection with perspective reaches, from its third row.
std::pair<double, double> ClipPlanes(const N5mMatrix& projection) {
    // With z.z = far / (far - near) and t.z = -near * z.z, both distances can be solved for. Near
    // 1 and far 11 give 1.1 and -1.1, from which follow 1.1 / 1.1 = 1 and -1.1 / -0.1 = 11.
    const double scale = projection.z.z, shift = projection.t.z;
    return {-shift / scale, shift / (1 - scale)};
}

std::string Describe(const Scenario::ShipFilter& filter) {
    // The filter's numbers are used as indices, so the order of both tables has to match the
    // values of its range and height.
    const char* ranges[] = {"", "near", "far", "between"};
    const char* heights[] = {"", "", "low", "middle", "high"};
    return std::string(ranges[filter.range]) + " " + heights[filter.height];
}

} // namespace

TEST_F(WholeGame, SharesOutShipsAmongThePasses) {
    // At 500 the second pass takes just the high ships and the third the low and middle ones; at
    // 1100 the middle ones have moved to the second. With effects, the first pass asks for a range
    // between two distances instead of a near one.
    const struct {
        float altitude;
        int pass;
        bool withEffects;
        Log drawn;
    } cases[] = {
        {500, 1, true, {"between low", "between middle", "between high"}},
        {500, 1, false, {"near low", "near middle", "near high"}},
        {500, 2, false, {"far high"}},
        {500, 3, false, {"far low", "far middle"}},
        {1100, 2, false, {"far middle", "far high"}},
        {1100, 3, false, {"far low"}},
        {5000, 2, false, {"far middle", "far high"}},
    };
    const ShipView tenMetresBehind{{0, 0, -10}, {}, {}};
    for (const auto& [altitude, pass, withEffects, drawn] : cases) {
        ship->altitude = altitude;
        Mission().drawn.clear();
        game->RenderShipsForPass(pass, tenMetresBehind, withEffects, 0, {});
        Log found;
        for (const Scenario::ShipFilter& filter : Mission().drawn)
            found.push_back(Describe(filter));
        EXPECT_EQ(found, drawn) << altitude << " pass " << pass;
    }
    // The list still holds the last case, seen from 10 metres away: 6 * 10 + 250 = 310.
    EXPECT_EQ(Mission().drawn[0].near, 310); // a range in metres, six times the distance and 250
}

TEST_F(WholeGame, LooksAsFarAsTheHeightAllows) {
    // At 1050 a pause adds 15 to the near distance and 15000 to the far one.
    const struct {
        const char* name;
        float altitude;
        bool paused;
        double nearest, farthest;
        int view = ShipTarn::OutsideView;
    } cases[] = {
        {"low", 500, false, 11, 16000},
        {"low, from the cockpit: smoke and ground cover what is near", 500, false, 11, 16000,
         ShipTarn::CockpitView},
        {"half way", 1050, false, 6, 11000},
        {"paused", 1050, true, 21, 26000},
    };
    for (const auto& now : cases) {
        ship->altitude = now.altitude;
        ship->viewMode = now.view;
        game->SetPause(now.paused);
        Tick();
        N5mMatrix projection;
        DevGetTransform(TransformProjection, projection);
        const auto [nearest, farthest] = ClipPlanes(projection);
        EXPECT_NEAR(nearest, now.nearest, 0.01) << now.name;
        // The far distance gets a tolerance of one percent, because it is divided by 1 - z.z, a
        // tiny difference in which floats lose digits.
        EXPECT_NEAR(farthest, now.farthest, now.farthest * 0.01) << now.name;
    }
}

TEST_F(WholeGame, KnowsWhereTheEyeIs) {
    ship->viewMode = ShipTarn::CockpitView;
    ship->SetPosition({1000, 2000, 3000});
    ship->SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, Pi / 2)); // its nose points along +X
    ship->zoom = 0.25f;
    Tick();
    EXPECT_EQ(game->camera.worldPosition, (TVector<double>{1000, 2000, 3000}));
    // One unit of the system is 1000 of the world.
    EXPECT_EQ(game->camera.systemPosition, (TVector<double>{1, 2, 3}));
    // The zoom is added to a field of view of 60 degrees, both in radians.
    EXPECT_NEAR(Location().lastView.fieldOfView, Pi / 3 + 0.25, 1e-6);
    N5mVector ahead;
    // The nose points along world +X, so this direction has to come out as straight ahead, +Z, for
    // the eye.
    N5mVector{1, 0, 0}.TransformDirection(ahead, game->camera.eyeTransform);
    EXPECT_NEAR(ahead.z, 1, 1e-5);
}

TEST_F(WholeGame, TellsTheHudHowTheMouseSteers) {
    game->hud = std::make_unique<PlainHud>();
    ship->cursor = {70, 40, 10};
    Tick();
    EXPECT_EQ(game->hud->cursorX, 70);
    EXPECT_EQ(game->hud->cursorY, 40);
    EXPECT_EQ(game->hud->cursorZ, 10);
}

TEST_F(WholeGame, FadesToBlackAfterItsEnd) {
    SetEffectFolder(GAME_FOLDER "/FX/N5DI/");
    game->endGameScreen = std::make_unique<EndGameScreenTask>(*game);
    EndGameScreenTask& screen = *game->endGameScreen;
    const auto brightness = [&] {
        DevBeginScene();
        DevClear(ClearTarget, 0xFFFFFFFF);
        screen.Render();
        DevEndScene();
        // The lowest byte is enough to measure, since the white that was cleared only darkens
        // through grey to black.
        return Read().At(1, 60) & 0xFF;
    };
    screen.Tick(6);
    EXPECT_EQ(brightness(), 255u); // nothing has ended yet

    screen.Start();
    // Half of a fade of about 13 seconds, so about half of 255 is left. The next step makes it
    // 13.1 and passes the end.
    screen.Tick(6.5f);
    EXPECT_NEAR(brightness(), 127, 2);
    EXPECT_FALSE(game->requests.returnToMenu);
    screen.Tick(6.6f);
    EXPECT_TRUE(game->requests.returnToMenu);
    EXPECT_EQ(brightness(), 0u);
    screen.Reset();
    EXPECT_EQ(brightness(), 255u);
}

TEST_F(WholeGame, SlidesBarsInForCutScenes) {
    SetEffectFolder(GAME_FOLDER "/FX/N5DI/");
    game->wideScreen = std::make_unique<WideScreen>();
    const auto rowsCovered = [&] { // above and below
        DevBeginScene();
        DevClear(ClearTarget, 0xFFFFFFFF);
        game->wideScreen->Draw();
        DevEndScene();
        const Picture picture = Read();
        // Counts black rows inwards from both edges. The limit of 64 keeps an entirely black
        // picture from being read outside its rows.
        UINT above = 0, below = 0;
        while (above < 64 && picture.At(32, above) == 0)
            ++above;
        while (below < 64 && picture.At(32, 63 - below) == 0)
            ++below;
        return std::pair(above, below);
    };
    game->ShowLetterbox();
    EXPECT_FALSE(game->CanSave());
    // Half a second brings the bars half way, to 4 rows. Two more seconds are longer than the
    // slide needs, and the bars must stop at 8.
    game->wideScreen->Update(0.5f);
    EXPECT_EQ(rowsCovered(), std::pair(4u, 4u));
    game->wideScreen->Update(2);
    EXPECT_EQ(rowsCovered(), std::pair(8u, 8u)); // a quarter of each half
    game->HideLetterbox();
    game->wideScreen->Update(2);
    EXPECT_EQ(rowsCovered(), std::pair(0u, 0u));
    EXPECT_TRUE(game->CanSave());
}
