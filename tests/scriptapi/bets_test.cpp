/*
 * Places bets through scripts and checks which are taken, what they cost and how races end, also
 * when the game is saved in the middle of one.
 */
#include "mission/betting_race.h"
#include "tests/scriptapi/small_world.h"

// Who bets on all three in turn wins a third of his races, also through a saved game.
TEST_F(SmallWorld, BetsAreSettledAfterTwelveSeconds) {
    EXPECT_EQ(Get("scenario.bet('TASSO', 100)"), "0") << "nobody takes it";
    Run("scenario.addCharacter('Totalizator'); scenario.Player.cash = 1000;");
    EXPECT_EQ(Get("scenario.bet('tasso', 100)"), "0");
    EXPECT_EQ(Get("scenario.bet('TASSO', 1001)"), "0");
    EXPECT_EQ(Get("scenario.bet('TASSO', 100)"), "1");
    EXPECT_EQ(Get("scenario.bet('TASSO', 100)"), "0") << "one race at a time";
    EXPECT_EQ(Get("scenario.Player.cash"), "900");
    Pass(11.5);
    const auto isOn = [this] { return mission->tasks.Find<Racing>([](const Racing&) { return true; }); };
    const std::string saved = Save();
    End();
    Begin(saved);
    EXPECT_EQ(Save(), saved);
    EXPECT_TRUE(isOn());
    // With the 11.5 seconds before the save this makes 12.5, so the time that had passed must have
    // been saved too, or the race would still be on.
    Pass(1);
    EXPECT_FALSE(isOn());

    SeedRandom(5);
    int won = 0;
    for (int race = 0; race < 90; ++race) {
        Run("scenario.Player.cash = 100;");
        ASSERT_EQ(Get("scenario.bet('" + std::string(race % 2 ? "MORVEN" : "GRENDIK") + "', 100)"), "1");
        Pass(12.5, 0.5f);
        const std::string cash = Get("scenario.Player.cash");
        // The stake takes all of the 100, so cash is 0 after a loss and anything else has been
        // won.
        won += cash != "0";
        EXPECT_TRUE(cash == "0" || (std::stoi(cash) >= 100 && std::stoi(cash) <= 1000)) << cash;
    }
    // A third of 90 is 30, and 12 either way leaves room for chance.
    EXPECT_NEAR(won, 30, 12);
}
