#include "mission/betting_race.h"
#include "mission/mission.h"
#include "scriptapi/scenario_functions.h"

// A racer and the stake. Saved games add the seconds that are left of a race that has been paid for.
N5cHandle PlaceBet(Mission& mission, const CallArguments& arguments) {
    const Bet bet{std::string(arguments.NeedText(0, "scenario.bet")),
                  static_cast<unsigned>(std::max(arguments.Integer(1), 0))};
    if (!arguments.Has(2))
        return ScriptNumber(Racing::Start(mission, bet));
    mission.tasks.Insert(std::make_unique<Racing>(mission, bet, arguments.Float(2)));
    return ScriptNumber(1);
}
