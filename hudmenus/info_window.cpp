#include "hudmenus/info_window.h"

#include "app/game_app.h"
#include "engine/core/string_table.h"
#include "engine/script/vm.h"
#include "hudmenus/flight_menu.h"
#include "hudmenus/menu_commands.h"
#include "hudmenus/mission_texts.h"
#include "interiors/characters.h"
#include "mission/mission.h"
#include "mission/scenario.h"
#include "player/ship_tarn.h"
#include "world/equipment.h"
#include "world/ship.h"

namespace {

constexpr int DetailCount = 12;
constexpr int LeftKey = 203, RightKey = 205;

std::string GetCount(N5cVM& vm, const char* name) {
    const N5cHandle globals = vm.GetGlobalTable();
    const double value = globals.HasMember(name) ? globals.Member(name).GetNumber() : 0;
    return std::to_string(static_cast<int>(value));
}

// "Mission 3 (The Storm)" is called The Storm.
std::string GetShortTitle(const N5String& title) {
    const std::string whole(title);
    const std::size_t from = whole.find('('), to = whole.find(')', from);
    return from == whole.npos || to == whole.npos ? whole : whole.substr(from + 1, to - from - 1);
}

} // namespace

InfoWindow::InfoWindow(FlightMenu& menu)
    : MenuWindow(menu, "Player_Menu") {
    MenuBuilder::Outline(*frame);
    for (int i = 0; i < PageCount; ++i)
        pages.push_back(build.AddRadioButton(Numbered("Button%d_", i), HudCommand::FirstInfoPage + i));
    tasks = new MissionTexts(build.layout.GetPlace("windou_"), build.font);
    frame->AddChild(tasks);
    for (int i = 0; i < DetailCount; ++i)
        details.push_back(build.AddText(Numbered("text%d_", i), Numbered("text%d_text", i),
                                        i % 2 == 0 ? MenuTextColour : MenuWhite));
    list = build.AddList<N5wListBox>("List_box_", 0);
    TightenList(*list);
    nothing = build.AddText("nothing_", "nothing_text");
    build.AddButton("Button_close_window_", {HudCommand::CloseInfo, &build.kit.sounds.cancel});
}

void InfoWindow::ShowPage(int newPage) {
    page = newPage;
    for (int i = 0; i < PageCount; ++i)
        pages[static_cast<std::size_t>(i)]->SetStateBit(N5wgWindow::Pressed, i == page);
    const auto show = [](N5wWindow& window, bool on) { on ? window.Show() : window.Hide(); };
    show(*tasks, page == Tasks);
    show(*list, page == Log || page == Messages);
    for (N5wText* detail : details)
        show(*detail, page == Pilot);
    list->Clear();
    messagesShown = 0;
}

void InfoWindow::Refresh(float seconds) {
    list->scrollBar->speed = seconds;
    bool isEmpty = false;
    if (page == Tasks) {
        ShowTasks();
        isEmpty = tasks->tasks.empty();
    } else if (page == Pilot) {
        ShowPilot();
    } else {
        ShowMessages();
        isEmpty = list->GetCount() == 0;
    }
    isEmpty ? nothing->Show() : nothing->Hide();
}

void InfoWindow::ShowTasks() {
    static constexpr struct {
        const char* text;
        DWORD colour;
    } states[] = {{"", DevMakeColor(255, 255, 0, 255)},
                  {"hud_mission_complete", DevMakeColor(0, 255, 0, 255)},
                  {"hud_mission_failed", DevMakeColor(255, 60, 40, 255)}};
    tasks->tasks.clear();
    const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
    if (!mission)
        return;
    for (const MissionTask& goal : mission->goals)
        if (goal.visible)
            tasks->tasks.push_back({std::string(goal.text), Localise(states[goal.state].text), goal.primary,
                                    states[goal.state].colour});
}

void InfoWindow::ShowPilot() {
    const dmShip* const ship = game.playerShip->GetShipRecord();
    const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
    const std::string values[] = {
        game.playerName.empty() ? game.profileName : game.playerName,
        GetShortTitle(game.scenario ? game.scenario->GetMissionTitle() : N5String()),
        ship && ship->typeRecord ? std::string(ship->typeRecord->Name) : "",
        GetCount(*game.vm, "NumberPlayerDestroyedEnemy"),
        GetCount(*game.vm, "NumberPlayerDestroyedBigEnemy"),
        mission ? std::to_string(mission->characters->GetPlayer().persona.cash) + " " +
                      Localise("hud_interior_money")
                : "",
    };
    for (std::size_t i = 0; i < std::size(values); ++i)
        details[2 * i + 1]->SetText(values[i]);
}

// The newest first.
void InfoWindow::ShowMessages() {
    if (!game.scenario)
        return;
    const auto& told = game.scenario->pager.GetHistory();
    if (page == Log) {
        const Mission* const mission = game.scenario->GetMission();
        if (list->GetCount() > 0 || !mission)
            return;
        for (auto text = mission->log.rbegin(); text != mission->log.rend(); ++text)
            list->AddWrappedText(text->View());
        if (!mission->description.IsEmpty())
            list->AddWrappedText(mission->description.View());
        return;
    }
    if (told.size() == messagesShown)
        return;
    messagesShown = told.size();
    list->Clear();
    for (auto text = told.rbegin(); text != told.rend(); ++text)
        list->AddWrappedText(*text);
}

bool InfoWindow::OnCommand(int command) {
    if (const int chosen = command - HudCommand::FirstInfoPage; chosen >= 0 && chosen < PageCount) {
        ShowPage(chosen);
        return true;
    }
    if (command == HudCommand::OpenInfo) {
        if (!menu.IsLocked() && !menu.IsMenuActive())
            menu.ShowMissionTasks();
        return true;
    }
    if (command != HudCommand::CloseInfo)
        return false;
    if (menu.IsOpen(*this))
        menu.Close();
    return true;
}

bool InfoWindow::OnKey(int scanCode) {
    if (scanCode != LeftKey && scanCode != RightKey)
        return false;
    ShowPage((page + (scanCode == RightKey ? 1 : PageCount - 1)) % PageCount);
    return true;
}
