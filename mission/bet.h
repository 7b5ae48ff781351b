#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// A bet on a race, as the betting office keeps it.
struct Bet {
    enum State { Open = 0, Won = 8, Lost = 9 };

    std::uint32_t Settle(std::string_view winner); // gives what the office pays

    std::string racer;
    std::uint32_t stake = 0;
    State state = Open;
};
