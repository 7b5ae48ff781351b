/*
 * Fills the window with the player's tasks, his own record and what he was told, on four pages of
 * which one shows at a time. ShowPage switches the widgets and empties the list; Refresh then
 * fills the open page from the mission, the scenario and script globals, so changes there appear
 * by themselves. Commands and the arrow keys lead to ShowPage. How news of tasks arrives is kept
 * in game.hud->taskNews, taken from a script variable on construction and written out by
 * WriteSave.
 */
#include "hudmenus/info_window.h"

#include "engine/core/string_table.h"
#include "engine/script/globals.h"
#include "engine/script/storage.h"
#include "game/input/action_bindings.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "hudmenus/flight_menu.h"
#include "hudmenus/mission_texts.h"
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "player/ship_tarn.h"
#include "world/equipment.h"
#include "world/ship.h"

#include <algorithm>

namespace {

// Six names with their values: even numbers are names, odd ones the values that ShowPilot writes.
constexpr int DetailCount = 12;
constexpr const char* NewsVariable = "OpenMissionTasks"; // in saved games

std::string GetCount(N5cVM& vm, const char* name) {
    const N5cHandle globals = vm.GetGlobalTable();
    const double value = globals.HasMember(name) ? globals.Member(name).GetNumber() : 0;
    return std::to_string(static_cast<int>(value));
}

// "Mission 3 (The Storm)" is called The Storm.
std::string GetShortTitle(const N5String& title) {
    const std::string whole(title);
    // In the example from is 10 and to is 20, so nine characters from 11 on are taken. Without an
    // opening bracket from is npos, the second search finds nothing either, and the whole title is
    // kept.
    const std::size_t from = whole.find('('), to = whole.find(')', from);
    return from == whole.npos || to == whole.npos ? whole : whole.substr(from + 1, to - from - 1);
}

} // namespace

InfoWindow::InfoWindow(FlightMenu& menu)
    : MenuWindow(menu, "Player_Menu") {
    MenuBuilder::Outline(*frame);
    build.AddWindowPanels();
    build.AddText("text_panel_name_", "text_panel_name_text", MenuWhite);
    tasks = new MissionTexts(build.layout.GetPlace("windou_"), build.font);
    frame->AddChild(tasks);
    newsTitle = build.AddText("news_", "news_text");
    photo = build.AddPanel("Photo", "photo_");
    for (int i = 0; i < DetailCount; ++i)
        details.push_back(build.AddText(Numbered("text%d_", i), Numbered("text%d_text", i),
                                        i % 2 == 0 ? MenuTextColour : MenuWhite));
    list = build.AddList<N5wListBox>("List_box_", 0);
    MenuBuilder::Tighten(*list);
    nothing = build.AddText("nothing_", "nothing_text");
    for (int i = 0; i < PageCount; ++i)
        pages.push_back(build.AddRowRadioButton(i, HudCommand::FirstInfoPage + i));
    // Their rows follow those of the pages: 4, 5 and 6.
    for (int i = 0; i < NewsCount; ++i)
        newsChoice.push_back(build.AddRowRadioButton(PageCount + i, HudCommand::FirstTaskNews + i));
    build.AddButton("Button_close_window_", {HudCommand::CloseInfo, &build.kit.sounds.cancel});
    // The number comes from a script and may lie outside News; the clamp keeps it from 0 to 2.
    game.hud->taskNews = std::clamp(TakeGlobalNumber(*game.vm, NewsVariable, GetNews()), 0, NewsCount - 1);
}

int InfoWindow::GetNews() const { return game.hud->taskNews; }

void InfoWindow::WriteSave(Storage& storage) const {
    storage.Printf("var %s = %i;\n", NewsVariable, GetNews());
}

// Time runs on only with InFlight. With OnPager the window stops it just as with InPause.
void InfoWindow::Open(int firstPage) {
    ShowPage(firstPage);
    menu.Open(*this, GetNews() == InFlight ? FlightMenu::GoesOn : FlightMenu::Stops);
}

void InfoWindow::ShowPage(int newPage) {
    page = newPage;
    const auto show = [](N5wWindow& window, bool on) { on ? window.Show() : window.Hide(); };
    show(*tasks, page == Tasks);
    show(*newsTitle, page == Tasks);
    for (N5wRadioButton* choice : newsChoice)
        show(*choice, page == Tasks);
    show(*photo, page == Pilot);
    show(*list, page == Log || page == Messages);
    for (N5wText* detail : details)
        show(*detail, page == Pilot);
    list->Clear();
    list->scrollBar->position = 0;
    // ShowMessages fills the list only when its texts differ from shown. If these stayed, choosing
    // the same page again would leave the cleared list empty.
    shown.clear();
}

void InfoWindow::Refresh(float seconds) {
    list->scrollBar->speed = seconds;
    // Each choice lets go of the other's button, too.
    for (int i = 0; i < PageCount; ++i)
        pages[static_cast<std::size_t>(i)]->SetStateBit(N5wgWindow::Pressed, i == page);
    for (int i = 0; i < NewsCount; ++i)
        newsChoice[static_cast<std::size_t>(i)]->SetStateBit(N5wgWindow::Pressed, i == GetNews());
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
    // goal.state is the index here, so the rows must keep the order of its values: neither
    // complete nor failed, complete, failed.
    static constexpr struct {
        const char* text;
        DWORD colour;
    } states[] = {{"", DevMakeColor(255, 255, 0, 255)},
                  {"hud_mission_complete", DevMakeColor(0, 255, 0, 255)},
                  {"hud_mission_failed", DevMakeColor(255, 0, 0, 255)}};
    tasks->tasks.clear();
    const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
    if (!mission)
        return;
    for (const MissionTask& goal : mission->goals)
        if (goal.visible)
            tasks->tasks.push_back({game.actionBindings->NameInputs(goal.text.CharPtr()),
                                    Localise(states[goal.state].text), goal.primary,
                                    states[goal.state].colour});
}

void InfoWindow::WriteTasksOnPager() const {
    const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
    // This runs over a copy of the goals, or over an empty list when there is no mission. Inside
    // the loop there is a mission, and so a scenario, too.
    for (const MissionTask& goal : mission ? mission->goals : std::vector<MissionTask>()) {
        if (!goal.IsOpen())
            continue;
        // The test doesn't count on the mission or this loop still being there: it holds a weak
        // reference and its own copy of the text. It finds the task by that text, so of two tasks
        // with the same words one still open is enough.
        const auto isOpen = [mission = WeakReference<const Mission>(mission), text = goal.text] {
            return mission && std::ranges::any_of(mission->goals, [&](const MissionTask& task) {
                       return task.IsOpen() && task.text == text;
                   });
        };
        game.scenario->pager.Add(
            game.actionBindings->NameInputs(FillIn(Localise("pager_mission_task"), goal.text.View())),
            Pager::Speech, isOpen);
    }
}

void InfoWindow::ShowPilot() {
    const dmShip* const ship = game.playerShip->GetShipRecord();
    const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
    // The order is that of the rows: the first value goes to text1_, the second to text3_, the
    // last to text11_. Without a mission or a ship's record the text stays empty.
    const std::string values[] = {
        game.multiplayer.playerName.empty() ? game.profile.name : game.multiplayer.playerName,
        mission ? std::to_string(mission->characters->GetPlayer().persona.cash) : "",
        GetCount(*game.vm, "NumberPlayerDestroyedEnemy"),
        GetShortTitle(game.scenario ? game.scenario->GetMissionTitle() : N5String()),
        ship && ship->typeRecord ? std::string(ship->typeRecord->ShortName) : "",
        GetCount(*game.vm, "NumberPlayerDestroyedBigEnemy"),
    };
    for (std::size_t i = 0; i < std::size(values); ++i)
        details[2 * i + 1]->SetText(values[i]);
}

// The newest first. What a mission tells is long: a free row stands between two texts.
void InfoWindow::ShowMessages() {
    std::vector<std::string> told;
    const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
    // Without a scenario there is no mission either, so Messages never falls through to the log.
    if (page == Messages && game.scenario) {
        const auto& history = game.scenario->pager.GetHistory();
        told.assign(history.rbegin(), history.rend());
    } else if (mission) {
        for (auto text = mission->log.rbegin(); text != mission->log.rend(); ++text)
            told.emplace_back(*text);
        if (!mission->description.IsEmpty())
            told.emplace_back(mission->description);
    }
    // Refresh asks on each call, but the list is built anew only when the texts have changed.
    if (told == shown)
        return;
    shown = std::move(told);
    list->Clear();
    for (const std::string& text : shown) {
        if (page == Log && list->GetCount() > 0)
            list->AddItem(" ");
        list->AddWrappedText(text);
    }
}

bool InfoWindow::OnCommand(int command) {
    if (const int chosen = command - HudCommand::FirstInfoPage; chosen >= 0 && chosen < PageCount) {
        ShowPage(chosen);
        return true;
    }
    if (const int chosen = command - HudCommand::FirstTaskNews; chosen >= 0 && chosen < NewsCount) {
        game.hud->taskNews = chosen;
        return true;
    }
    // The command counts as handled even when the keys are shown or a menu is active; it just
    // opens nothing then.
    if (command == HudCommand::OpenInfo) {
        if (!menu.IsLocked() && !menu.IsMenuActive())
            menu.ShowMissionTasks();
        return true;
    }
    if (command != HudCommand::CloseInfo)
        return false;
    // Close acts on whichever window is open, so another one must not be closed from here.
    if (menu.IsOpen(*this))
        menu.Close();
    return true;
}

bool InfoWindow::OnKey(int scanCode) {
    if (scanCode != LeftKey && scanCode != RightKey)
        return false;
    // Adding PageCount - 1 steps back without a negative number: from page 0 the left key gives (0
    // + 3) % 4 = 3, the last page.
    ShowPage((page + (scanCode == RightKey ? 1 : PageCount - 1)) % PageCount);
    return true;
}
