#include "engine/core/random.h"
#include "engine/script/vm.h"
#include "tests/games/beginner.h"
#include "tests/support/settings.h"
#include "world/ship.h"

// With the keys and the mouse, from "New game" on. Each mission is saved and loaded in its middle; whoever
// loses his ship loads it again. TARN_SEED and TARN_STEP (seconds of a frame) play it differently,
// TARN_BEGIN=LastFight and TARN_FIRST=6 begin it later, TARN_MISSIONS=3 ends it earlier, TARN_WATCH=1 tells
// of it. TARN_DIFFICULTY=2 is the hardest level, TARN_SKILLED=1 gives him a steady hand, and
// TARN_SHIP=Goshawk another ship.
TEST(Missions, AreWonByABeginner) {
    const Boxes boxes;
    const auto seed = GetTestSetting("TARN_SEED", 1u);
    SeedRandom(seed);
    const int last = GetTestSetting("TARN_MISSIONS", 8), first = GetTestSetting("TARN_FIRST", 1);
    int won = 0;
    PlayTarn([&](Player& player) {
        Pilot pilot(player);
        WriteProfileString(Game().profile.GetSettingsPath(), "Game", "Difficulty",
                           GetTestSetting("TARN_DIFFICULTY", "0"));
        pilot.StartNewGame();
        const Hands hands = GetTestSetting("TARN_SKILLED", 0) > 0 ? Hands{0.6f, 0.1} : Hands();
        Beginner beginner(player, GetTestSetting("TARN_STEP", 0.07f), seed, hands);
        player.WaitUntil([&] { return !beginner.GetTitle().empty() && pilot.Ship().IsLoaded(); });
        if (const char* const name = std::getenv("TARN_SHIP")) {
            const std::string type = "Ship " + std::string(name);
            Game().vm->RunString("scenario.jump('Terna', scenario.playerShip.position, false, 0, 0, 0, '" +
                                 type + "');");
            player.WaitUntil([&] { return pilot.Ship().GetShipRecord()->Model == type; }, 120);
            player.WaitUntil([&] { return pilot.Ship().IsLoaded(); }, 120);
        }
        if (const char* const file = std::getenv("TARN_BEGIN"))
            Game().vm->RunString("scenario.findObject('Intruder').delete();"
                                 "nextMission('Missions/" +
                                 std::string(file) + ".n5c', 0);");
        for (int number = first; number <= last; ++number) {
            const std::string mission = "Mission " + std::to_string(number);
            player.WaitUntil([&] { return beginner.GetTitle().starts_with(mission); });
            SCOPED_TRACE(mission);
            ASSERT_TRUE(beginner.GetTitle().starts_with(mission)) << beginner.GetTitle();
            beginner.Play(25);
            beginner.SaveAndLoad();
            ASSERT_TRUE(beginner.GetTitle().starts_with(mission)) << beginner.GetTitle();
            beginner.Play(600);
            for (int tries = 1; beginner.GetTitle().starts_with(mission) && tries < 4; ++tries) {
                std::printf("%s: %s, he loads the game\n", mission.c_str(),
                            beginner.HasLost() ? Game().scenario->pager.GetHistory().back().c_str()
                                               : "it takes too long");
                beginner.Load();
                beginner.Play(600);
            }
            ASSERT_FALSE(beginner.HasLost());
            ASSERT_FALSE(beginner.GetTitle().starts_with(mission)) << "takes too long";
            ++won;
        }
    });
    EXPECT_EQ(won, last - first + 1);
    EXPECT_EQ(boxes.said, "");
}
