/*
 * Runs two drawers of the flight menu: one gives the autopilot its orders, the other offers
 * services of the ship. Their buttons send commands counted up from a first one, and OnCommand
 * turns these into acts. Refresh reads the state of the game anew and sets the buttons by it, so
 * they also follow what happens elsewhere. To blink, the service drawer puts a false state into
 * its buttons in Refresh and takes it back in OnDrawn, which therefore has to come after it.
 */
#include "hudmenus/order_windows.h"

#include "ai/ai_ship.h"
#include "engine/core/string_table.h"
#include "game/input/action_bindings.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "hudmenus/flight_menu.h"
#include "mission/mission.h"
#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"
#include "objects/location.h"
#include "objects/scenario.h"
#include "people/phone.h"
#include "player/installing.h"
#include "player/ship_tarn.h"
#include "stations/deposit.h"
#include "world/equipment.h"
#include "world/item.h"
#include "world/ship.h"

#include <algorithm>
#include <string_view>
#include <utility>

// ---- The autopilot

namespace {

// The index ties the drawer together: button i sends FirstOrder + i, OnCommand acts by entry i,
// and FindGivenOrder answers with the same numbers. Moving an entry means changing the table there
// as well.
constexpr int OrderActions[] = {Action::AutopilotFree, Action::AutopilotFlyToObject, Action::AutopilotFlyInto,
                                Action::AutopilotWing};
constexpr int OrderCount = std::size(OrderActions);

} // namespace

OrderWindow::OrderWindow(FlightMenu& menu)
    : MenuDrawer(menu, "automatic_pilot_menu", HudCommand::ToggleOrders) {
    for (int i = 0; i < OrderCount; ++i) {
        orders.push_back(build.AddRowRadioButton(i, HudCommand::FirstOrder + i));
        captions.push_back(orders.back()->GetText());
    }
}

bool OrderWindow::OnCommand(int command) {
    const int order = command - HudCommand::FirstOrder;
    if (order < 0 || order >= OrderCount)
        return MenuDrawer::OnCommand(command);
    game.Act(OrderActions[order]);
    return true;
}

// By what the autopilot does, also without an order from here.
int OrderWindow::FindGivenOrder() const {
    // The pilot's tasks are the outer loop, so his first task with a known name decides, not the
    // order of this table. With Dock before Fly the answer is 2. If no name is known it is 0, the
    // entry for AutopilotFree.
    static constexpr std::pair<std::string_view, int> tasks[] = {
        {"FlyToObject", 1}, {"Follow", 1},     {"Fly", 1},          {"Dock", 2},
        {"FlyIntoGate", 2}, {"LandOnPort", 2}, {"LandOnObject", 2}, {"WingMember", 3},
    };
    const AIShip& pilot = game.playerShip->GetAI();
    for (int i = 0; i < pilot.GetTaskCount(); ++i)
        for (const auto& [name, order] : tasks)
            if (name == pilot.GetTask(i)->GetTypeName())
                return order;
    return 0;
}

bool OrderWindow::IsChosen(int command) const { return command == HudCommand::FirstOrder + FindGivenOrder(); }

void OrderWindow::Refresh(float seconds) {
    MenuDrawer::Refresh(seconds);
    const int given = FindGivenOrder();
    for (int i = 0; i < OrderCount; ++i) {
        N5wRadioButton& order = *orders[static_cast<std::size_t>(i)];
        // Set in each refresh, so the buttons show the order in force and not just the last click.
        order.SetStateBit(N5wgWindow::Pressed, i == given);
        // Made from the stored caption each time, since the button's own text has the inputs
        // filled in already.
        order.SetText(game.actionBindings->NameInputsOnButton(captions[static_cast<std::size_t>(i)]));
    }
}

// ---- Services

namespace {

constexpr float BlinkTime = 15;

} // namespace

ServiceWindow::ServiceWindow(FlightMenu& menu)
    : MenuDrawer(menu, "service_menus_menu", HudCommand::ToggleServices)
    , frameUnfolded(frame->GetRectangle())
    , handleUnfolded(handle->GetRectangle()) {
    for (int i = 0; i < Count; ++i) {
        // The commands must run in the order of the Service enum, because service i sends
        // PutOutFires + i.
        N5wButtonWithText* const button = build.AddRowButton(i, {HudCommand::PutOutFires + i}, "Texture_lig");
        captions.push_back(button->GetText());
        // Disabled serves as the other look of a blinking button, so it needs a colour that can be
        // read.
        button->SetColor(N5wgWindow::Disabled, MenuWhite);
        button->Hide();
        places.push_back(button->GetRectangle());
        buttons.push_back(button);
    }
}

bool ServiceWindow::IsOfUse(int service) const {
    const ShipTarn& ship = *game.playerShip;
    if (service == PutOutFires)
        return ship.HasBurningFire();
    if (service == Install) {
        const dmShip* const record = ship.GetShipRecord();
        // One item that can be installed is enough. Without any, the mission can still ask for the
        // button.
        for (std::uint32_t i = 0; record && i < record->Cargo.Count(); ++i)
            if (CanBeInstalled(record->Cargo[i]))
                return true;
        const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
        return mission && mission->installEquipment;
    }
    if (service == Call) {
        const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
        return (game.phone && !game.phone->GetPhoneBook().empty()) ||
               (mission && !mission->sosCharacter.IsEmpty());
    }
    return service == Computer || service == Map || service == Tasks;
}

void ServiceWindow::Fold() const {
    // Worked out from the saved rectangles, so repeated calls don't add up. With a handle 4 high,
    // a frame that starts at 20 ends at 24. While the menu is locked the drawer is shown unfolded,
    // but folded keeps its value.
    N5wRectangle place = frameUnfolded, top = handleUnfolded;
    if (folded && !menu.IsLocked()) {
        place.bottom = place.top + top.Height();
        top = {top.left, top.right, 0, top.Height()};
    }
    frame->SetRectangle(place);
    handle->SetRectangle(top);
}

void ServiceWindow::Refresh(float seconds) {
    MenuDrawer::Refresh(seconds);
    Fold();
    // Places are given out from the last one upwards. If just Install, Computer, Map and Tasks are
    // there, Tasks gets place 5, Map 4, Computer 3 and Install 2, and the first two stay empty.
    std::size_t place = places.size();
    for (int i = Count - 1; i >= 0; --i) {
        const auto at = static_cast<std::size_t>(i);
        N5wButtonWithText& button = *buttons[at];
        const bool wasOfUse = std::exchange(isOfUse[at], IsOfUse(i));
        if (isOfUse[at] != wasOfUse) {
            // The services after Call are of use from the first refresh on, so their change from
            // false is no news and doesn't blink.
            blinking[at] = isOfUse[at] && i <= Call ? BlinkTime : 0;
            folded = folded && blinking[at] == 0; // there is something to see
        }
        const bool isThere = game.showsHudHelp || (isOfUse[at] && !folded);
        if (isThere != button.IsVisible())
            isThere ? button.Show() : button.Hide();
        if (isThere)
            button.SetRectangle(places[--place]);
        button.SetText(game.actionBindings->NameInputsOnButton(captions[at]));
        if (button.state != 0) // the player has seen it
            blinking[at] = 0;
        // Kept before the blink overwrites it, for OnDrawn to give back.
        states[at] = button.state;
        // The look changes every half second: with 14.9 seconds left the number is 29, odd, and
        // with 14.4 it is 28, even.
        if (!game.showsHudHelp && static_cast<int>(2 * blinking[at]) % 2 == 1)
            button.state = N5wgWindow::Disabled;
        blinking[at] = std::max(blinking[at] - seconds, 0.0f);
    }
}

void ServiceWindow::OnDrawn() {
    for (std::size_t i = 0; i < buttons.size(); ++i)
        buttons[i]->state = states[i];
}

// The first thing in the hold for which this is the place.
void ServiceWindow::InstallEquipment() {
    dmShip* const record = game.playerShip->GetShipRecord();
    Deposit* const deposit = FindNearestDeposit(game.starSystem ? game.starSystem->GetObjects() : nullptr,
                                                game.playerShip->GetPosition());
    for (std::uint32_t i = 0; record && i < record->Cargo.Count(); ++i) {
        dmItem& item = record->Cargo[i];
        // The deposit is tried only when the ship doesn't take the item, so one piece isn't used
        // twice.
        if (InstallObject(*game.playerShip, item) ||
            (deposit && InstallOnDeposit(*game.playerShip, *deposit, item))) {
            // After RemoveAt the reference is no longer good and the index no longer fits, so the
            // search ends with the first success.
            if (item.Quantity > 1)
                --item.Quantity;
            else
                record->Cargo.RemoveAt(i);
            return;
        }
    }
    // Comes up when nothing was installed, also with an empty hold or no record.
    if (game.scenario)
        game.scenario->pager.AddAtOnce(ExplainInstalling(*game.playerShip, deposit));
}

bool ServiceWindow::OnCommand(int command) {
    // Everything below needs a ship that still exists; otherwise the base class decides.
    if (!game.playerShip || game.playerShip->destroyed)
        return MenuDrawer::OnCommand(command);
    switch (command) {
    case HudCommand::ToggleServices:
        // A locked menu still reports its commands as handled, but they do nothing.
        if (!menu.IsLocked())
            folded = !folded;
        return true;
    case HudCommand::PutOutFires:
        if (!menu.IsLocked())
            game.playerShip->PutOutFires();
        return true;
    case HudCommand::InstallEquipment:
    case HudCommand::InstallEquipmentToo:
        if (!menu.IsLocked())
            InstallEquipment();
        return true;
    default:
        return MenuDrawer::OnCommand(command);
    }
}
