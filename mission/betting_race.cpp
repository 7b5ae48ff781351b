/*
 * Runs a bet on a race as a timed task of the mission. Start checks the bet, takes the stake from
 * the player's cash and inserts the task; Update counts the time down, reports a leader at half
 * time and draws the winner at the end. Settle then pays out or returns the stake. The race itself
 * is nothing but this clock and two independent draws.
 */
#include "mission/betting_race.h"

#include "engine/core/random.h"
#include "engine/core/string_table.h"
#include "engine/script/storage.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/characters.h"

#include <algorithm>
#include <limits>
#include <string>

static bool HasBookmaker(const Mission& mission) {
    return mission.characters->Find("Totalizator") != nullptr;
}

// Scripts write the racers' names in capitals.
static std::string InPlainLetters(std::string name) {
    // Setting bit 32 makes an ASCII capital small: 65 for A becomes 97 for a. The first letter
    // stays as it is, so ABC becomes Abc. The name must not be empty.
    std::transform(name.begin() + 1, name.end(), name.begin() + 1,
                   [](char letter) { return char(letter | 32); });
    return name;
}

bool Racing::Start(Mission& mission, const Bet& bet) {
    unsigned& cash = mission.characters->GetPlayer().persona.cash;
    const bool isKnown = std::ranges::any_of(Racers, [&](const char* name) { return bet.racer == name; });
    const bool isOn = mission.tasks.Find<Racing>([](const Racing&) { return true; }) != nullptr;
    // A refused bet leaves the cash untouched. Comparing the stake with the cash also keeps the
    // unsigned subtraction below from wrapping.
    if (!isKnown || isOn || !HasBookmaker(mission) || bet.stake == 0 || bet.stake > cash)
        return false;
    cash -= bet.stake;
    mission.tasks.Insert(std::make_unique<Racing>(mission, bet, Duration));
    return true;
}

Racing::Racing(Mission& mission, Bet bet, float left)
    : mission(mission)
    , bet(std::move(bet))
    , left(left) {}

static std::string_view ChooseRacer() {
    // Dividing by Max + 1 keeps the index below the size even for the highest number. If Max were
    // 9, three racers would give 9 * 3 / 10 = 2, the last one.
    return Racing::Racers[static_cast<std::size_t>(RandomNumber()) * Racing::Racers.size() /
                          (Random::Max + 1)];
}

void Racing::Update(float time) {
    constexpr float half = Duration / 2;
    // Read before the time is taken off, so the report comes once, in the step that crosses the
    // middle. A race that is created with less than half its time left doesn't repeat it.
    const bool isSecondHalf = left <= half;
    left -= time;
    if (left <= 0) {
        // Settle still uses the bet after this call, so Finish must leave the object alive.
        Finish();
        Settle(ChooseRacer());
    } else if (left <= half && !isSecondHalf && mission.game.scenario) {
        mission.game.scenario->pager.Add(
            FillIn(Localise("pager_bet_leads"), InPlainLetters(std::string(ChooseRacer()))), Pager::Speech);
    }
}

void Racing::Settle(std::string_view winner) {
    unsigned& cash = mission.characters->GetPlayer().persona.cash;
    if (!HasBookmaker(mission)) { // he has gone meanwhile
        cash += bet.stake;
        return;
    }
    // Has to run before the state is read, since it sets it.
    const unsigned payout = bet.Settle(winner);
    const bool hasWon = bet.state == Bet::Won;
    // Adds no more than fits: with room for 10, a payout of 50 raises the cash by 10 instead of
    // wrapping to a small sum.
    cash += std::min(payout, std::numeric_limits<unsigned>::max() - cash);
    const std::string news =
        FillIn(Localise(hasWon ? "pager_bet_won" : "pager_bet_lost"), InPlainLetters(std::string(winner)));
    if (mission.game.scenario)
        mission.game.scenario->pager.Add(hasWon ? FillIn(news, std::to_string(payout)) : news, Pager::Speech);
}

// Written as a script call. No winner is stored, because none is drawn before the end. Nine digits
// bring a float back exactly, and time that has run below zero is written as 0.
void Racing::Store(Storage& storage) const {
    storage.WriteText("scenario.bet(").WriteQuoted(bet.racer, '"', true);
    storage.Printf(", %u, %.9g);\n", bet.stake, static_cast<double>(std::max(left, 0.0f)));
}
