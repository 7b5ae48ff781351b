/*
 * Lets the player trade weapons, ships and other equipment with the room he is in. Two shelves
 * show one category of the shop's stock and of his own things. Trade is built afresh from the
 * current room, ship and purse for each action, changes their records, and the shelves are then
 * filled again from it. Opening saves the ship's state to its record; closing and dealing load the
 * weapons back from there. ShowSelection brings the cash, the prices and the description up to
 * date and has to follow whatever changes them.
 */
#include "interiors/shop_window.h"

#include "engine/core/string_table.h"
#include "engine/script/vm.h"
#include "game/input/action_bindings.h"
#include "game/running_game.h"
#include "interiors/interior.h"
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "player/ship_tarn.h"
#include "ships/ship_systems.h"
#include "ships/ship_type.h"
#include "weaponry/weapon_kinds.h"
#include "world/interior.h"
#include "world/ship.h"
#include "world/weapon_info.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int CategoryCount = 5; // one of them stands for nothing

int FindRow(const std::vector<Trade::Row>& rows, const N5String& name) { // -1: none
    // Names identify rows, because places in a shelf and in a fresh list of the trade can differ.
    const auto row = std::ranges::find(rows, name, &Trade::Row::name);
    return row == rows.end() ? -1 : static_cast<int>(row - rows.begin());
}

const char* GetAnswerText(Trade::Answer answer) {
    switch (answer) {
    case Trade::NoMoney:
        return "hud_shop_no_money";
    case Trade::NoPort:
        return "hud_shop_no_port";
    case Trade::GunsFirst:
        return "hud_shop_guns_first";
    case Trade::RocketsFirst:
        return "hud_shop_rockets_first";
    case Trade::LastGun:
        return "hud_shop_last_gun";
    default:
        return nullptr;
    }
}

} // namespace

ShopWindow::ShopWindow(RunningGame& game, MenuKit& kit)
    : game(game)
    , frame(AddMenuFrame(kit, "Shop_Menu", InteriorMenuFile))
    , build(kit, MenuLayout("Shop_Menu", InteriorMenuFile), *frame)
    , picture(*frame, build.layout.GetPlace("model_field_")) {
    build.font = game.font.get();
    build.AddWindowPanels();
    build.AddText("text_panel_name_", "text_panel_name_text");
    build.AddText("text_name0_", "text_name0_text");
    build.AddText("text_name1_", "text_name1_text");
    stock.list = build.AddList<N5wListBox>("List_box_dealer_", SelectStock);
    owned.list = build.AddList<N5wListBox>("List_box_player_", SelectOwned);
    description = build.AddText("list_box_text_field_", "", MenuWhite);
    message = build.AddText("text_box_", "", MenuWhite);
    cash = build.AddText("text_player_", "", MenuWhite);
    const auto addButton = [this](const char* prefix, Command command, const char* captionKey) {
        N5wButtonWithText* const button = build.AddButton(prefix, {static_cast<int>(command)});
        button->SetText(Localise(build.layout.GetText(captionKey)));
        return button;
    };
    purchase = addButton("Button_purchase_", BuySelected, "text_Button_purchase");
    sale = addButton("Button_sell_", SellSelected, "text_Button_sell_text");
    // The questions are functions, so they are worked out from the selection and the purse as they
    // are when asked, not as they are now.
    purchase->question = {message, [this] { return FindQuestion(true); }};
    sale->question = {message, [this] { return FindQuestion(false); }};
    build.AddButton("Button_close_window_", {Exit});
    // Not every layout has this button, and ShowServicePrice does nothing without it.
    if (build.layout.HasElement("Button_repair_")) {
        repair = build.AddButton("Button_repair_", {RepairShip});
        build.AddHint(*repair, build.layout.GetText("Button_repair_hint"));
    }
    for (int i = 0; i < CategoryCount; ++i) // last, so that their hints lie over the lists
        if (build.layout.Has(Numbered("Button%d_Texture_out", i)))
            categories.push_back(build.AddRowRadioButton(i, static_cast<int>(FirstCategory) + i));
}

// ---- Who deals with whom

std::optional<Trade::Side> FindTradeSides(const RunningGame& game) {
    const Interior* const interior = game.GetCurrentInterior();
    dmInteriorRoom* const room = interior ? interior->GetCurrentRoomRecord() : nullptr;
    dmShip* const ship = game.playerShip ? game.playerShip->GetShipRecord() : nullptr;
    const Ship::Prototype* const type = ship ? game.playerShip->GetType() : nullptr;
    // A trade needs all of them: a room with a record, a ship with a type, a mission with its
    // people, and the world. Callers take an empty result as a sign to do nothing.
    if (!room || !type || !game.scenario || !game.scenario->GetMission() || !game.world)
        return std::nullopt;
    return Trade::Side{*game.world, *room, *ship, type->ports,
                       game.scenario->GetMission()->characters->GetPlayer().persona.cash};
}

std::optional<Trade> ShopWindow::FindTrade() const {
    const std::optional<Trade::Side> sides = FindTradeSides(game);
    return sides ? std::optional<Trade>(*sides) : std::nullopt;
}

std::uint32_t& ShopWindow::GetCash() const {
    // Nothing is checked here. Call it only after FindTrade has found a trade, which proves that
    // the scenario and its mission exist. It is the purse itself, not a copy.
    return game.scenario->GetMission()->characters->GetPlayer().persona.cash;
}

// ---- Opening and closing

void ShopWindow::Open() {
    if (!FindTrade())
        return;
    game.playerShip->SaveToDescription(); // missiles that were fired are gone
    message->SetText("");
    frame->Show();
    ShowCategory(Trade::Weapons);
}

void ShopWindow::Close() {
    if (!IsOpen())
        return;
    frame->Hide();
    picture.Show(nullptr);
    // The record may hold other weapons or missiles than the ship was flying with. The ship itself
    // may be gone by now.
    if (game.playerShip)
        game.playerShip->ReloadWeapons();
}

bool ShopWindow::OnCommand(std::intptr_t command) {
    // The buttons count from 0 and the categories from 1: FirstCategory + 2 shows category 3.
    if (const std::intptr_t index = command - FirstCategory; index >= 0 && index < CategoryCount) {
        ShowCategory(static_cast<Trade::Category>(index + 1));
        return true;
    }
    switch (command) {
    case Exit:
        Close();
        return true;
    case SellSelected:
    case BuySelected:
        Deal(command == BuySelected);
        return true;
    case SelectStock:
    case SelectOwned:
        message->SetText(""); // it told of something else
        (command == SelectStock ? owned : stock).list->SetSelection(-1);
        ShowSelection();
        return true;
    case RepairShip:
        Repair();
        return true;
    default:
        return false;
    }
}

void ShopWindow::Update() {
    if (IsOpen())
        picture.Draw();
}

// ---- The lists

void ShopWindow::Shelf::Fill(const std::vector<Trade::Row>& there) {
    // Rows keep their places, so that the list doesn't jump under the mouse. If A and B were shown
    // and the trade now lists B and C, the result is A marked as gone, B brought up to date, and C
    // at the end.
    std::vector<Trade::Row> left = there;
    for (Trade::Row& row : rows) {
        // The count becomes 0 here, so a row that went earlier isn't given its text a second time.
        // If the thing is still there, the whole row is overwritten below.
        if (std::exchange(row.count, 0) > 0)
            row.text = FillIn(Localise("hud_shop_gone"), row.name.View());
        if (const int found = FindRow(left, row.name); found >= 0) {
            row = left[static_cast<std::size_t>(found)];
            left.erase(left.begin() + found);
        }
    }
    rows.insert(rows.end(), left.begin(), left.end());
    list->Clear();
    for (const Trade::Row& row : rows)
        list->AddItem(row.text);
}

void ShopWindow::Shelf::Select(const N5String& name) {
    const int row = FindRow(rows, name);
    // A row that is gone stays visible but can't be selected this way.
    list->SetSelection(row >= 0 && rows[static_cast<std::size_t>(row)].count > 0 ? row : -1);
}

const Trade::Row* ShopWindow::Shelf::GetSelected() const {
    // No selection is -1, which becomes a huge number here and fails the comparison with the size.
    const auto row = static_cast<std::size_t>(list->GetSelection());
    return row < rows.size() && rows[row].count > 0 ? &rows[row] : nullptr;
}

void ShopWindow::ShowCategory(Trade::Category newCategory) {
    category = newCategory;
    // Set by hand, because the category also changes without a click on its button, as when the
    // window opens.
    for (N5wRadioButton* button : categories)
        button->SetStateBit(N5wgWindow::Pressed,
                            button->command == FirstCategory + std::intptr_t{category} - 1);
    const std::optional<Trade> trade = FindTrade();
    if (!trade)
        return;
    // Fill would keep the rows of the last category and mark them as gone. Coming back to a
    // category also clears away what was sold out.
    stock.rows.clear();
    owned.rows.clear();
    FillShelves(*trade);
    stock.list->SetSelection(stock.rows.empty() ? -1 : 0);
    // His own things are selected at first only if the shop has nothing to offer.
    owned.list->SetSelection(stock.rows.empty() && !owned.rows.empty() ? 0 : -1);
    message->SetText(stock.rows.empty() ? Localise("hud_shop_nothing") : "");
    ShowSelection();
}

void ShopWindow::FillShelves(const Trade& trade) {
    stock.Fill(trade.ListStock(category));
    owned.Fill(trade.ListOwned(category));
}

void ShopWindow::ShowSelection() {
    const std::optional<Trade> trade = FindTrade();
    if (!trade)
        return;
    cash->SetText(FillIn(Localise("hud_shop_cash"), std::to_string(GetCash())));
    ShowServicePrice(trade->GetReloadPrice());

    // At most one shelf should have a selection, since choosing in one clears the other; if both
    // had, his own would count. A row that is gone counts as none and leaves the description
    // empty.
    const Trade::Row* const row = (owned.GetSelected() ? owned : stock).GetSelected();
    const dmEquipmentInfo* const type = row ? game.world->FindEquipment(row->name) : nullptr;
    picture.Show(type);
    if (!type)
        return description->SetText("");
    description->SetText(game.actionBindings->NameInputs(std::string(type->Description)) + "\n \n" +
                         DescribeWeapon(*type) +
                         DescribePrice(*type, row == owned.GetSelected(), row->count));
}

// It says what for, unless there is more than one reason.
void ShopWindow::ShowServicePrice(std::uint32_t ammunition) const {
    if (!repair)
        return;
    const bool isWorn = GetMendingCosts() > 0, lacksFuel = GetFuelCosts() > 0, lacksMissiles = ammunition > 0;
    // Each reason adds one. For 400 of mending, 30 of fuel and 100 of ammunition there are three,
    // so the general text is taken, with 530 as the price.
    const int reasons = isWorn + lacksFuel + lacksMissiles;
    const char* const text = reasons > 1 ? "hud_shop_service_price"
                             : isWorn    ? "hud_shop_repair_price"
                             : lacksFuel ? "hud_shop_fuel_price"
                                         : "hud_shop_missiles_price";
    repair->SetText(reasons > 0 ? FillIn(Localise(text), std::to_string(GetRepairPrice() + ammunition))
                                : Localise("hud_shop_repair"));
    repair->SetStateBit(N5wgWindow::Disabled, reasons == 0);
}

// Guns are compared by what they do in a second, rockets are counted, and bombs fall.
std::string ShopWindow::DescribeWeapon(const dmEquipmentInfo& type) const {
    const auto* const weapon = dynamic_cast<const dmWeaponInfo*>(&type);
    // Other equipment, and weapons that do no damage, get no such lines.
    if (!weapon || weapon->DamageFactor <= 0)
        return "";
    const auto write = [](const char* text, float number) {
        return FillIn(Localise(text), std::to_string(std::lround(number))) + "\n";
    };
    return (weapon->PortType == "Primary" ? write("hud_shop_gun_damage", GetDamagePerSecond(*weapon))
                                          : write("hud_shop_rocket_damage", weapon->DamageFactor)) +
           (weapon->TargetType != dmWeaponInfo::Ground ? write("hud_shop_range", weapon->MaxLength) : "") +
           DescribeOwn(*weapon);
}

// The weakest gun on board is the first to go for another one.
std::string ShopWindow::DescribeOwn(const dmWeaponInfo& other) const {
    const dmWeaponInfo* weakest = nullptr;
    for (const ShipWeapon& carried : game.playerShip->GetShipRecord()->Weapons) {
        const auto* const own =
            dynamic_cast<const dmWeaponInfo*>(game.world->FindEquipment(carried.WeaponName));
        // Two things of different kinds can't be compared, so both have to be primary weapons. Of
        // guns with 40, 25 and 60 a second, the one with 25 is taken.
        if (own && own->DamageFactor > 0 && own->PortType == "Primary" && other.PortType == "Primary" &&
            (!weakest || GetDamagePerSecond(*own) < GetDamagePerSecond(*weakest)))
            weakest = own;
    }
    // When the weakest gun is the very kind that is being looked at, there is nothing to compare.
    if (!weakest || weakest == &other)
        return "";
    std::string text = FillIn(Localise("hud_shop_own_gun"), weakest->Name.View());
    text = FillIn(text, std::to_string(std::lround(GetDamagePerSecond(*weakest))));
    return FillIn(text, std::to_string(std::lround(weakest->MaxLength))) + "\n";
}

// Who buys a ship gives his own for it.
std::string ShopWindow::DescribePrice(const dmEquipmentInfo& type, bool isOwned, int count) const {
    const dmEquipmentInfo* const own = game.playerShip->GetShipRecord()->typeRecord;
    if (category == Trade::Ships && !isOwned && own) {
        // It can be negative, if his own ship is worth more. The text then says so and the number
        // is written without its sign.
        const std::int64_t price = Trade::GetPriceOfChange(*own, type);
        return FillIn(Localise(price < 0 ? "hud_shop_ship_change" : "hud_shop_ship_price"),
                      std::to_string(std::abs(price)));
    }
    const std::uint32_t value = isOwned ? Trade::GetSalePrice(type) : Trade::GetPrice(type);
    // With several of a kind, the price is for one of them.
    return std::string(Localise("hud_interior_cash")) + ": " + std::to_string(value) + " " +
           Localise(count > 1 ? "hud_shop_money_each" : "hud_interior_money");
}

// ---- Deals

void ShopWindow::Deal(bool buys) {
    std::optional<Trade> trade = FindTrade();
    const Trade::Row* const selected = (buys ? stock : owned).GetSelected();
    if (!trade || !selected)
        return;
    // A copy, because filling the shelves replaces the rows that the selection points into.
    const N5String name = selected->name;
    // The trade counts rows in its own list, which lacks those that are gone. If A is gone and B
    // stands below it, B is row 1 on the shelf but row 0 for the trade.
    const int row = FindRow(buys ? trade->ListStock(category) : trade->ListOwned(category), name);
    if (row < 0) // a script has taken it meanwhile
        return ShowCategory(category);
    // A ship takes another way: the player's ship has to be created anew and armed again.
    if (buys && category == Trade::Ships)
        return ChangeShip(*trade, row);
    // Signed and wider than the purse, as the difference may go either way: from 500 to 380 gives
    // -120, shown as 120.
    const std::int64_t before = GetCash();
    const Trade::Answer answer = buys ? trade->Buy(category, row) : trade->Sell(category, row);
    const char* const refusal = GetAnswerText(answer);
    message->SetText(refusal ? Localise(refusal) : "");
    if (answer != Trade::Done)
        return;
    const std::int64_t paid = std::abs(std::int64_t(GetCash()) - before);
    message->SetText(FillIn(Localise(buys ? "hud_shop_bought" : "hud_shop_sold"), std::to_string(paid)));
    // The deal has changed the record; the ship in flight learns of it here.
    game.playerShip->ReloadWeapons();
    // Scripts hear of purchases in this category alone, by the name of the thing.
    if (buys && category == Trade::ForDeposits) {
        const N5cHandle event = MakeEvent("Buy");
        event.Member("name").Set(name);
        game.vm->PostEvent(event);
    }
    FillShelves(*trade);
    (buys ? stock : owned).Select(name); // whoever clicks twice wants two of the same
    ShowSelection();
}

// Somebody may be waiting for what the shop pays nothing for, and who changes his ship pays twice to have the
// old one back.
std::string ShopWindow::FindQuestion(bool buys) const {
    const std::optional<Trade> trade = FindTrade();
    const Trade::Row* const selected = (buys ? stock : owned).GetSelected();
    // No question about something that has gone meanwhile: the deal won't take place either.
    if (!trade || !selected ||
        FindRow(buys ? trade->ListStock(category) : trade->ListOwned(category), selected->name) < 0)
        return "";
    const dmEquipmentInfo* const type = game.world->FindEquipment(selected->name);
    const dmEquipmentInfo* const own = game.playerShip->GetShipRecord()->typeRecord;
    // Only if he can pay, since otherwise the deal is refused anyway.
    if (type && own && buys && category == Trade::Ships &&
        Trade::CanPay(Trade::GetPriceOfChange(*own, *type), GetCash())) {
        const std::int64_t wayBack = Trade::GetPriceOfChange(*type, *own);
        // A way back that would bring him money is shown as 0.
        return FillIn(Localise("hud_shop_ship_asks"), std::to_string(std::max<std::int64_t>(wayBack, 0)));
    }
    // Selling is questioned only when it brings nothing.
    return type && !buys && Trade::GetSalePrice(*type) == 0 ? Localise("hud_shop_earns_nothing") : "";
}

void ShopWindow::ChangeShip(Trade& trade, int row) {
    ShipWeapons weapons;
    // The second argument receives the weapons that are to be put into the new ship below.
    const Trade::Answer answer = trade.ChangeShip(row, weapons);
    message->SetText(answer == Trade::NoMoney ? Localise("hud_shop_no_money") : "");
    if (answer != Trade::Done)
        return;
    // The new ship must exist before it is armed. The trade passed in was made with the ports of
    // the old type, so another one is needed to find places for the weapons; only then are they
    // loaded into the ship.
    game.RecreatePlayerShip();
    if (std::optional<Trade> withNewPorts = FindTrade())
        withNewPorts->Rearm(weapons);
    game.playerShip->ReloadWeapons();
    ShowCategory(category);
}

// ---- The ship itself

float ShopWindow::GetMendingCosts() const {
    constexpr float wholeHull = 2000, armour = 200;
    const ShipTarn& ship = *game.playerShip;
    const Ship::Prototype* const type = ship.GetType();
    // The guns come after the ship's systems, one slot for each port of the type.
    const int end = FirstWeaponSlot + (type ? static_cast<int>(type->ports.size()) : 0);
    float worn = 0; // a system or a gun may be broken in a hull that is whole
    for (int system = EnergySystem; system < end; ++system)
        worn = std::max(worn, ship.GetSystemArmourDamage(system));
    // A hull damaged by 0.25 and a worst system at 0.5 cost 500 + 100 = 600. Both shares are
    // capped at 1, so the sum is never above 2200.
    return std::min(ship.GetDamageRatio(), 1.f) * wholeHull + std::min(worn, 1.f) * armour;
}

float ShopWindow::GetFuelCosts() const {
    constexpr float fullTank = 300;
    // With 0.4 of the fuel left, it costs 180.
    return (1 - game.playerShip->GetFuel()) * fullTank;
}

std::uint32_t ShopWindow::GetRepairPrice() const {
    // Rounded up once, after adding: 600.2 becomes 601, and the slightest wear costs something.
    return game.playerShip ? static_cast<std::uint32_t>(std::ceil(GetMendingCosts() + GetFuelCosts())) : 0;
}

// Whoever can't pay is repaired all the same: nobody has to stay here for ever. Ammunition is never given
// away.
void ShopWindow::Repair() {
    std::optional<Trade> trade = FindTrade();
    if (!trade)
        return;
    std::uint32_t& purse = GetCash();
    // The price has to be taken before the repair, which removes the damage it is worked out from.
    // A purse of 50 against a price of 200 ends at 0, never below.
    purse -= std::min(purse, GetRepairPrice());
    game.playerShip->Repair();
    game.playerShip->Refuel();
    // After the repair is paid for, so missiles are bought with what is left. If some are still
    // missing then, the message below says that the money ran out.
    trade->Reload();
    // Filling clears the lists, but rows keep their places in them, so the old numbers still point
    // to the same things.
    const int stockRow = stock.list->GetSelection(), ownedRow = owned.list->GetSelection();
    FillShelves(*trade); // they count the missiles
    stock.list->SetSelection(stockRow);
    owned.list->SetSelection(ownedRow);
    message->SetText(trade->GetReloadPrice() > 0 ? Localise("hud_shop_no_money") : "");
    ShowSelection();
}
