/*
 * Checks that settling a bet pays nothing for another winner, and between one and ten times the
 * stake for the right one.
 */
#include "engine/core/random.h"
#include "mission/bet.h"

#include <gtest/gtest.h>

#include <algorithm>

TEST(Bet, PaysTheStakeAndUpToTenTimesAsMuch) {
    Bet bet{"Swift", 100};
    EXPECT_EQ(bet.Settle("swift"), 0);
    EXPECT_EQ(bet.state, Bet::Lost);

    SeedRandom(1);
    std::uint32_t least = 10000, most = 0;
    for (int race = 0; race < 1000; ++race) {
        const std::uint32_t paid = bet.Settle("Swift");
        least = std::min(least, paid);
        most = std::max(most, paid);
    }
    EXPECT_EQ(bet.state, Bet::Won);
    EXPECT_EQ(least, 100);
    EXPECT_GT(most, 950);
    EXPECT_LE(most, 1000);

    // Ten times this stake exceeds 4294967295, the most that 32 bits hold, so a wrapped product
    // could come out below it.
    bet.stake = 4'000'000'000;
    EXPECT_GE(bet.Settle("Swift"), bet.stake) << "nor does it wrap round";
}
