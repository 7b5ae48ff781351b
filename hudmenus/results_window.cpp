#include "hudmenus/results_window.h"

#include "engine/core/string_table.h"
#include "engine/script/vm.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "hudmenus/flight_menu.h"
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "player/ship_tarn.h"
#include "world/item.h"
#include "world/ship.h"

namespace {

constexpr const char* Counters[] = {"NumberPlayerDestroyedEnemy", "NumberPlayerDestroyedBigEnemy",
                                    "NumberPlayerDestroyedOnGround", "NumberPlayerDestroyedOrbital"};
constexpr const char* Cash = "ThisMissionCash";

int ReadCounter(N5cVM& vm, const std::string& name) {
    const N5cHandle globals = vm.GetGlobalTable();
    return globals.HasMember(name.c_str()) ? static_cast<int>(globals.Member(name.c_str()).GetNumber()) : 0;
}

} // namespace

ResultsWindow::ResultsWindow(FlightMenu& menu)
    : MenuWindow(menu, "end_mission_Menu") {
    MenuBuilder::Outline(*frame);
    build.AddText("text_panel_name_", "text_panel_name_text", MenuWhite);
    build.AddLabels(6); // two columns and four rows
    for (int i = 0; i < static_cast<int>(std::size(Counters)); ++i) {
        inMission.push_back(build.AddText(Numbered("left%d_", i), "", MenuWhite));
        inAll.push_back(build.AddText(Numbered("right%d_", i), "", MenuWhite));
    }
    cashName = build.AddText("cash_name_", "cash_name_text");
    cash = build.AddText("cash_", "", MenuWhite);
    build.AddText("money_name_", "money_name_text");
    money = build.AddText("money_", "", MenuWhite);
    build.AddText("items_", "items_text");
    items = build.AddList<N5wListBox>("List_box0_", 0);
    MenuBuilder::Tighten(*items);
    build.AddButton("Button_close_window_", {HudCommand::CloseResults, &build.kit.sounds.ok});
}

void ResultsWindow::ShowResults() {
    N5cVM& vm = *game.vm;
    const auto take = [&](const std::string& name) {
        const int count = ReadCounter(vm, name);
        vm.GetGlobalTable().Member(name.c_str()).Set(0);
        return count;
    };
    for (std::size_t i = 0; i < std::size(Counters); ++i) {
        inMission[i]->SetText(std::to_string(take("ThisMission" + std::string(Counters[i]))));
        inAll[i]->SetText(std::to_string(ReadCounter(vm, Counters[i])));
    }
    const auto show = [](N5wText& text, int amount) {
        text.SetText(std::to_string(amount) + " " + Localise("hud_interior_money"));
    };
    const int earned = take(Cash);
    show(*cash, earned);
    for (N5wText* text : {cashName, cash})
        earned ? text->Show() : text->Hide();
    const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
    show(*money, mission ? static_cast<int>(mission->characters->GetPlayer().persona.cash) : 0);
    items->Clear();
    if (const dmShip* const ship = game.playerShip->GetShipRecord())
        for (const dmItem& item : ship->Upgrades)
            items->AddItem(item.Name);
    menu.Open(*this, FlightMenu::Stops);
}

bool ResultsWindow::OnCommand(int command) {
    if (command != HudCommand::CloseResults)
        return false;
    if (menu.IsOpen(*this))
        menu.Close();
    return true;
}
