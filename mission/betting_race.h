#pragma once

#include "mission/bet.h"
#include "objects/scenario_tasks.h"

#include <array>
#include <string_view>

class Mission;

// A race that nobody sees: three fly for twelve seconds, one of them wins by chance. The player bets on it
// with the character "Totalizator", who pays him up to ten times his stake.
class Racing final : public ScenarioTask {
public:
    static constexpr std::array Racers{"MORVEN", "TASSO", "GRENDIK"};
    static constexpr float Duration = 12; // seconds

    // Takes the stake and starts the race. False for a racer whom nobody knows, without the bookmaker or the
    // money, and while another race is on.
    static bool Start(Mission& mission, const Bet& bet);

    // One that goes on, with a stake that has been paid.
    Racing(Mission& mission, Bet bet, float left);

    void Update(float time) override;
    void Store(Storage& storage) const override;

private:
    void Settle(std::string_view winner);

    Mission& mission; // owns the task
    Bet bet;
    float left; // seconds
};
