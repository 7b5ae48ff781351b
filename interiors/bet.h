#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// A bet on a race, as the betting office keeps it.
struct Bet {
    enum State { Open = 0, Won = 8, Lost = 9 };

    void Settle(std::string_view winner);

    std::string racer;
    std::uint32_t stake = 0;
    State state = Open;
};

// All that was ever won, and the 500 that every player has from the start.
std::int32_t GetWinnings();
