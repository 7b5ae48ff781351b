#include "mission/bet.h"

#include "engine/core/random.h"

#include <algorithm>
#include <cmath>
#include <limits>

// At least the stake, and up to ten times as much, which is rare: of three racers one wins, and over many
// races the office keeps a little.
std::uint32_t Bet::Settle(std::string_view winner) {
    state = winner == racer ? Won : Lost;
    if (state == Lost)
        return 0;
    constexpr double most = 10;
    constexpr std::uint32_t limit = std::numeric_limits<std::uint32_t>::max();
    return static_cast<std::uint32_t>(
        std::min(stake * std::max(most * std::pow(double(RandomFraction()), 3.0), 1.0), double(limit)));
}
