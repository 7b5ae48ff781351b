#include "player/speaking_ship.h"

#include "ai/ai_ship.h"
#include "app/game_app.h"
#include "engine/core/string_table.h"
#include "mission/scenario.h"

#include <string_view>

void SpeakingShip::Say(Message message) const {
    if (app.onBoardComputer)
        app.onBoardComputer->Say(message);
}

bool SpeakingShip::CanSay(Message message) const {
    return app.onBoardComputer && app.onBoardComputer->CanSay(message);
}

void SpeakingShip::ShowOnPager(const char* textId) const {
    if (app.scenario)
        app.scenario->pager.Add(Localise(textId));
}

// A reflex, and getting out of the way, are over before anybody could say so.
void SpeakingShip::OnAutopilotEngaged() {
    const AIShipTask* task = GetAI().GetTask(0);
    if (!task || (!task->IsRefusable() && std::string_view(task->GetTypeName()) != "BreakUp"))
        Say(OnBoardComputer::AutopilotOn);
    Ship::OnAutopilotEngaged();
}

void SpeakingShip::OnAutopilotReleased() {
    Ship::OnAutopilotReleased();
    Say(OnBoardComputer::AutopilotOff);
}
