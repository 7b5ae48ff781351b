/*
 * Shows the phone in flight: the list of whom to call, or the answers while a talk is on. Refresh
 * takes the state of the line from the phone, picks the list and closes the window after a talk.
 * The key for the phone first tries the helper named by the mission and opens the window only if
 * that fails. The chosen row goes back to the phone by its index, so rows has to match the list on
 * the screen.
 */
#include "hudmenus/phone_window.h"

#include "ai/ai_ship.h"
#include "engine/core/string_table.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "hudmenus/flight_menu.h"
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "people/phone.h"
#include "player/ship_tarn.h"
#include "ships/ship_docking.h"

PhoneWindow::PhoneWindow(FlightMenu& menu)
    : MenuWindow(menu, "phone_communication_menu") {
    MenuBuilder::Outline(*frame);
    build.AddWindowPanels();
    title = build.AddText("text_panel_name_", "", MenuWhite);
    book = build.AddList<N5wListBox>("List_box0_", 0);
    answers = build.AddList<N5wListBox>("List_box1_", 0);
    MenuBuilder::Tighten(*book);
    MenuBuilder::Tighten(*answers);
    call = build.AddButton("Button_set_", {HudCommand::Call, &build.kit.sounds.ok});
    close = build.AddButton("Button_close_window_", {HudCommand::ClosePhone, &build.kit.sounds.cancel});
}

void PhoneWindow::Refresh(float seconds) {
    const PlayerClient& phone = *game.phone;
    const bool talks = phone.GetLine() == Client::Line::Connected;
    N5wListBox& list = ShowList(talks);
    list.scrollBar->speed = seconds;
    const bool isFree = phone.GetLine() == Client::Line::Idle && !phone.IsBusy();
    // The exchange stands first so that talked is brought up to date in each refresh. A talk that
    // was on last time and has left the line free closes the window.
    if ((std::exchange(talked, talks) && isFree) || game.IsInRoom()) // there the key means something else
        return menu.Close();
    const bool listens = talks && phone.GetAnswers().empty();
    title->SetText(listens ? FillIn(Localise("hud_phone_listens"), phone.GetPartnerName())
                           : Localise(talks ? "hud_phone_answers" : "hud_phone_book"));
    call->SetText(Localise(talks ? "hud_call_answer" : "hud_service_call"));
    if (!close->GetText().empty()) // in some layouts it is too small for words
        close->SetText(Localise(isFree ? "hud_close" : "hud_call_hang_up"));
    // Filled again only when the rows have changed, so the list isn't rebuilt for each picture.
    if (const auto& wanted = talks ? phone.GetAnswers() : phone.GetPhoneBook(); wanted != rows) {
        rows = wanted;
        list.Clear();
        for (const N5String& row : rows)
            list.AddWrappedText(row.View());
    }
    call->SetStateBit(N5wgWindow::Disabled, list.GetSelection() < 0); // nobody is chosen, or nothing to say
}

N5wListBox& PhoneWindow::ShowList(bool talks) {
    N5wListBox &shown = talks ? *answers : *book, &other = talks ? *book : *answers;
    // The hidden list is emptied each time, so no old rows or selection come back with it.
    other.Clear();
    other.Hide();
    shown.Show();
    return shown;
}

void PhoneWindow::TakeRow() {
    const int selected = (answers->IsVisible() ? answers : book)->GetSelection();
    // No selection gives a negative number, and the upper bound keeps the index within rows.
    if (selected < 0 || static_cast<std::size_t>(selected) >= rows.size())
        return;
    const auto row = static_cast<std::size_t>(selected);
    if (game.phone->GetLine() == Client::Line::Connected)
        game.phone->SelectAnswer(row);
    else
        game.phone->Call(rows[row].View());
}

bool PhoneWindow::CallForHelp() {
    const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
    const Character* const helper =
        mission && !mission->sosCharacter.IsEmpty() && game.phone->GetLine() == Client::Line::Idle
            ? mission->characters->FindByPhone(mission->sosCharacter.View())
            : nullptr;
    // A helper is found only with a mission, so mission can be used here without another test.
    // After false the caller opens the window instead.
    if (!helper || mission->characters->IsConferencePlaying())
        return false;
    game.phone->Call(helper->GetPhoneName());
    return true;
}

// Low over the ground nobody holds the ship while he talks: an order that is over at once leaves it in a
// flight that needs nobody.
void PhoneWindow::SecureFlight() const {
    constexpr float high = 3000; // metres
    ShipTarn& ship = *game.playerShip;
    // The order is given only when the pilot has no task, so it doesn't disturb one that is
    // running. At 2999 metres it is given, at 3000 no longer.
    if (ship.nearSurface && ship.altitude < high && !ship.GetCollidable() && !ship.GetDocking().HoldsShip() &&
        ship.GetAI().GetTaskCount() == 0)
        ship.GetAI().FlyToPoint(ship.GetPosition());
}

bool PhoneWindow::OnCommand(int command) {
    switch (command) {
    case HudCommand::OpenPhone:
        // CallForHelp stands last because it uses the phone and may place a call: it must not run
        // while the menu is locked or another one is open.
        if (!menu.IsLocked() && !menu.IsMenuActive() && game.playerShip && game.phone && !CallForHelp()) {
            // Closing by command during a talk leaves this true. The first refresh would then take
            // the free line for the end of a talk and close the window again.
            talked = false;
            menu.Open(*this, FlightMenu::GoesOn);
            SecureFlight();
        }
        return true;
    case HudCommand::Call:
        if (menu.IsOpen(*this))
            TakeRow();
        return true;
    case HudCommand::ClosePhone:
        // Hangs up even when the window isn't open, which also ends a call made by CallForHelp.
        if (game.phone)
            game.phone->HangUp();
        if (menu.IsOpen(*this))
            menu.Close();
        return true;
    default:
        return false;
    }
}
