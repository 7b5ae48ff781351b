#include "interiors/bet.h"

#include "engine/core/random.h"

namespace {
std::int32_t winnings = 500;
}

std::int32_t GetWinnings() { return winnings; }

// The office pays ten times the stake, but hardly ever: twice in 32768 races.
void Bet::Settle(std::string_view winner) {
    state = winner == racer ? Won : Lost;
    if (state == Won && RandomNumber() >= Random::Max - 1)
        winnings += static_cast<std::int32_t>(stake * 10);
}
