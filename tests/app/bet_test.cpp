#include "engine/core/random.h"
#include "interiors/bet.h"

#include <gtest/gtest.h>

TEST(Bet, PaysOnceInAVeryLongTime) {
    Bet bet{"Swift", 100};
    bet.Settle("swift");
    EXPECT_EQ(bet.state, Bet::Lost);

    const std::int32_t before = GetWinnings();
    int wins = 0;
    for (std::uint32_t seed = 1; GetWinnings() == before && seed < 100000; ++seed) {
        SeedRandom(seed * 7919);
        bet.Settle("Swift");
        ++wins;
    }
    EXPECT_EQ(bet.state, Bet::Won);
    EXPECT_EQ(GetWinnings(), before + 1000);
    EXPECT_GT(wins, 100);
}
