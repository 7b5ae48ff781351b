/*
 * Builds the window for the end of a mission and fills it from the script machine's global table
 * and the player's records. The constructor lays out the rows once and keeps pointers to the texts
 * that change. ShowResults then writes the counters, the money and the ship's items into them and
 * opens the window. Reading the counts of the mission also sets them to zero, while the totals are
 * left as they are. OnCommand closes the window again.
 */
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

#include <utility>

namespace {

constexpr const char* Counters[] = {"NumberPlayerDestroyedEnemy", "NumberPlayerDestroyedBigEnemy",
                                    "NumberPlayerDestroyedOnGround", "NumberPlayerDestroyedOrbital"};
constexpr const char* Cash = "ThisMissionCash";

// A counter that the scripts have not set yet counts as zero.
int ReadCounter(N5cVM& vm, const std::string& name) {
    const N5cHandle globals = vm.GetGlobalTable();
    return globals.HasMember(name.c_str()) ? static_cast<int>(globals.Member(name.c_str()).GetNumber()) : 0;
}

} // namespace

ResultsWindow::ResultsWindow(FlightMenu& menu)
    : MenuWindow(menu, "end_mission_Menu") {
    MenuBuilder::Outline(*frame);
    build.AddWindowPanels();
    build.AddText("text_panel_name_", "text_panel_name_text", MenuWhite);
    // The rows of the layout are names and values by turns, after one for the heads of the two columns.
    const auto addRow = [&](int row, DWORD colour = MenuTextColour) {
        return build.AddText(Numbered("text%d_", row), Numbered("text%d_text", row), colour);
    };
    const N5wText* const heads = addRow(0);
    for (int i = 0; i < static_cast<int>(std::size(Counters)); ++i) {
        // For i = 1 the name is in row 3 and both values are in row 4. Four counters take rows 1
        // to 8, which is why the money below begins at 9: a fifth counter would run into it.
        addRow(2 * i + 1);
        inMission.push_back(addRow(2 * i + 2, MenuWhite));
        inAll.push_back(addRow(2 * i + 2, MenuWhite));
        // Both values are made in the same place. The second one gives up its left half: from 100
        // to 300 it becomes 200 to 300.
        N5wRectangle place = inAll.back()->GetRectangle();
        place.left += place.Width() / 2;
        inAll.back()->SetRectangle(place);
    }
    for (const auto& [column, caption] :
         {std::pair{inMission[0], "step0_text1"}, std::pair{inAll[0], "step1_text1"}}) {
        // A head takes its sides from the column below it, but its height from row 0. The columns
        // must have their final places by now.
        N5wText* const head = build.AddText("text0_", caption);
        head->SetRectangle({column->GetRectangle().left, column->GetRectangle().right,
                            heads->GetRectangle().top, heads->GetRectangle().bottom});
    }
    cashName = addRow(9);
    cash = addRow(10, MenuWhite);
    addRow(11);
    money = addRow(12, MenuWhite);
    itemsName = addRow(13);
    addRow(14);
    items = build.AddList<N5wListBox>("List_box0_", 0);
    MenuBuilder::Tighten(*items);
    build.AddButton("Button_close_window_", {HudCommand::CloseResults, &build.kit.sounds.ok});
}

void ResultsWindow::ShowResults() {
    N5cVM& vm = *game.vm;
    // Reading and clearing go together, so a second call of ShowResults without a mission between
    // them would show zeros.
    const auto take = [&](const std::string& name) {
        const int count = ReadCounter(vm, name);
        vm.GetGlobalTable().Member(name.c_str()).Set(0);
        return count;
    };
    for (std::size_t i = 0; i < std::size(Counters); ++i) {
        // The name for one mission is that of the total with a word in front, such as
        // ThisMissionNumberPlayerDestroyedEnemy.
        inMission[i]->SetText(std::to_string(take("ThisMission" + std::string(Counters[i]))));
        inAll[i]->SetText(std::to_string(ReadCounter(vm, Counters[i])));
    }
    const auto show = [](N5wText& text, int amount) {
        text.SetText(std::to_string(amount) + " " + Localise("hud_interior_money"));
    };
    // With nothing earned, the name and the amount are both hidden, rather than showing a zero.
    const int earned = take(Cash);
    show(*cash, earned);
    for (N5wText* text : {cashName, cash})
        earned ? text->Show() : text->Hide();
    const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
    show(*money, mission ? static_cast<int>(mission->characters->GetPlayer().persona.cash) : 0);
    // The window is used again for each result, so the items of the last one have to go first.
    // Without a ship record the list stays empty and is hidden together with its name.
    items->Clear();
    if (const dmShip* const ship = game.playerShip->GetShipRecord())
        for (const dmItem& item : ship->Upgrades)
            items->AddItem(item.Name);
    for (N5wWindow* window : std::initializer_list<N5wWindow*>{itemsName, items})
        items->GetCount() > 0 ? window->Show() : window->Hide();
    menu.Open(*this, FlightMenu::Stops);
}

bool ResultsWindow::OnCommand(int command) {
    if (command != HudCommand::CloseResults)
        return false;
    // Close doesn't say which window it means, so it is called only if this one is open. The
    // command counts as handled either way.
    if (menu.IsOpen(*this))
        menu.Close();
    return true;
}
