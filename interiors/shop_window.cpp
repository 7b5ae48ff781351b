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
#include "world/interior.h"
#include "world/ship.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int CategoryCount = 5; // one of them stands for nothing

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
    stock = build.AddList<N5wListBox>("List_box_dealer_", SelectStock);
    owned = build.AddList<N5wListBox>("List_box_player_", SelectOwned);
    description = build.AddText("list_box_text_field_", "", MenuWhite);
    message = build.AddText("text_box_", "", MenuWhite);
    cash = build.AddText("text_player_", "", MenuWhite);
    const auto addButton = [this](const char* prefix, Command command, const char* captionKey) {
        N5wButtonWithText* const button = build.AddButton(prefix, {static_cast<int>(command)});
        button->SetText(Localise(build.layout.GetText(captionKey)));
        return button;
    };
    addButton("Button_purchase_", BuySelected, "text_Button_purchase");
    addButton("Button_sell_", SellSelected, "text_Button_sell_text");
    build.AddButton("Button_close_window_", {Exit});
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
    if (!room || !type || !game.scenario || !game.scenario->GetMission() || !game.world)
        return std::nullopt;
    return Trade::Side{*game.world, *room, *ship, type->ports,
                       game.scenario->GetMission()->characters->GetPlayer().persona.cash};
}

std::optional<Trade> ShopWindow::FindTrade() const {
    const std::optional<Trade::Side> sides = FindTradeSides(game);
    return sides ? std::optional<Trade>(*sides) : std::nullopt;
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
    if (game.playerShip)
        game.playerShip->ReloadWeapons();
}

bool ShopWindow::OnCommand(std::intptr_t command) {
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
        (command == SelectStock ? owned : stock)->SetSelection(-1);
        askedAbout = "";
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

void ShopWindow::ShowCategory(Trade::Category newCategory) {
    category = newCategory;
    askedAbout = "";
    for (N5wRadioButton* button : categories)
        button->SetStateBit(N5wgWindow::Pressed, button->command == FirstCategory + category - 1);
    const std::optional<Trade> trade = FindTrade();
    if (!trade)
        return;
    FillLists(*trade);
    stock->SetSelection(stock->GetCount() > 0 ? 0 : -1);
    owned->SetSelection(stock->GetCount() == 0 && owned->GetCount() > 0 ? 0 : -1);
    message->SetText(stock->GetCount() == 0 ? Localise("hud_shop_nothing") : "");
    ShowSelection();
}

// Nothing is selected then.
void ShopWindow::FillLists(const Trade& trade) {
    const auto fill = [](N5wListBox& list, const std::vector<Trade::Row>& rows) {
        list.Clear();
        for (const Trade::Row& row : rows)
            list.AddItem(row.text);
    };
    fill(*stock, trade.ListStock(category));
    fill(*owned, trade.ListOwned(category));
}

void ShopWindow::ShowSelection() {
    const std::optional<Trade> trade = FindTrade();
    if (!trade)
        return;
    cash->SetText(FillIn(Localise("hud_shop_cash"),
                         std::to_string(game.scenario->GetMission()->characters->GetPlayer().persona.cash)));
    ShowRepairPrice(GetRepairPrice() + trade->GetReloadPrice());

    const bool isOwned = owned->GetSelection() >= 0;
    const int row = isOwned ? owned->GetSelection() : stock->GetSelection();
    const std::vector<Trade::Row> rows = isOwned ? trade->ListOwned(category) : trade->ListStock(category);
    const dmEquipmentInfo* const type =
        row >= 0 && static_cast<std::size_t>(row) < rows.size()
            ? game.world->FindEquipment(rows[static_cast<std::size_t>(row)].name)
            : nullptr;
    picture.Show(type);
    if (!type)
        return description->SetText("");
    description->SetText(game.actionBindings->NameInputs(std::string(type->Description)) + "\n \n" +
                         DescribePrice(*type, isOwned));
}

void ShopWindow::ShowRepairPrice(std::uint32_t price) const {
    if (!repair)
        return;
    repair->SetText(price > 0 ? FillIn(Localise("hud_shop_repair_price"), std::to_string(price))
                              : Localise("hud_shop_repair"));
    repair->SetStateBit(N5wgWindow::Disabled, price == 0);
}

// Who buys a ship gives his own for it.
std::string ShopWindow::DescribePrice(const dmEquipmentInfo& type, bool isOwned) const {
    const dmEquipmentInfo* const own = game.playerShip->GetShipRecord()->typeRecord;
    if (category == Trade::Ships && !isOwned && own) {
        const std::int64_t price = Trade::GetPrice(type), earned = Trade::GetSalePrice(*own);
        return FillIn(Localise(price < earned ? "hud_shop_ship_change" : "hud_shop_ship_price"),
                      std::to_string(std::abs(price - earned)));
    }
    const std::uint32_t value = isOwned ? Trade::GetSalePrice(type) : Trade::GetPrice(type);
    return std::string(Localise("hud_interior_cash")) + ": " + std::to_string(value) + " " +
           Localise("hud_interior_money");
}

// ---- Deals

void ShopWindow::Deal(bool buys) {
    std::optional<Trade> trade = FindTrade();
    if (!trade)
        return;
    const int row = (buys ? stock : owned)->GetSelection();
    const std::vector<Trade::Row> rows = buys ? trade->ListStock(category) : trade->ListOwned(category);
    if (row >= static_cast<int>(rows.size())) // a script has taken it meanwhile
        return ShowCategory(category);
    if (row >= 0 && AsksFirst(rows[static_cast<std::size_t>(row)].name, buys))
        return;
    if (buys && category == Trade::Ships)
        return ChangeShip(*trade, row);
    const Trade::Answer answer = buys ? trade->Buy(category, row) : trade->Sell(category, row);
    message->SetText(answer == Trade::NoMoney   ? Localise("hud_shop_no_money")
                     : answer == Trade::NoPort  ? Localise("hud_shop_no_port")
                     : answer == Trade::LastGun ? Localise("hud_shop_last_gun")
                                                : "");
    if (answer != Trade::Done)
        return;
    const N5String name = rows[static_cast<std::size_t>(row)].name;
    game.playerShip->ReloadWeapons();
    if (buys && category == Trade::ForDeposits) {
        const N5cHandle event = N5cHandle::New<N5cTable>();
        event.Member("type").Set("Buy");
        event.Member("name").Set(name);
        game.vm->PostEvent(event);
    }
    ShowCategory(category);
    SelectOnly(*(buys ? stock : owned), buys ? trade->ListStock(category) : trade->ListOwned(category), name);
}

// Somebody may be waiting for what the shop pays nothing for, and who changes his ship pays twice to have the
// old one back. Whoever wants to go on all the same clicks once more.
bool ShopWindow::AsksFirst(const N5String& name, bool buys) {
    const dmEquipmentInfo* const type = game.world->FindEquipment(name);
    const dmEquipmentInfo* const own = game.playerShip->GetShipRecord()->typeRecord;
    std::string question;
    if (type && own && buys && category == Trade::Ships) {
        const std::int64_t wayBack = std::int64_t(Trade::GetPrice(*own)) - Trade::GetSalePrice(*type);
        question = FillIn(Localise("hud_shop_ship_asks"), std::to_string(std::max<std::int64_t>(wayBack, 0)));
    } else if (type && !buys && Trade::GetSalePrice(*type) == 0) {
        question = Localise("hud_shop_earns_nothing");
    }
    if (question.empty() || std::exchange(askedAbout, name) == name) {
        askedAbout = "";
        return false;
    }
    message->SetText(question);
    return true;
}

// Whoever clicks twice wants two of the same, and nothing else when there was only one.
void ShopWindow::SelectOnly(N5wListBox& list, const std::vector<Trade::Row>& rows, const N5String& name) {
    const auto row = std::ranges::find(rows, name, &Trade::Row::name);
    stock->SetSelection(-1);
    owned->SetSelection(-1);
    if (row != rows.end())
        list.SetSelection(static_cast<int>(row - rows.begin()));
    ShowSelection();
}

void ShopWindow::ChangeShip(Trade& trade, int row) {
    ShipWeapons weapons;
    const Trade::Answer answer = trade.ChangeShip(row, weapons);
    message->SetText(answer == Trade::NoMoney ? Localise("hud_shop_no_money") : "");
    if (answer != Trade::Done)
        return;
    game.RecreatePlayerShip();
    if (std::optional<Trade> withNewPorts = FindTrade())
        withNewPorts->Rearm(weapons);
    game.playerShip->ReloadWeapons();
    ShowCategory(category);
}

// ---- The ship itself

std::uint32_t ShopWindow::GetRepairPrice() const {
    constexpr float wholeHull = 2000, armour = 200, fullTank = 300;
    if (!game.playerShip)
        return 0;
    const ShipTarn& ship = *game.playerShip;
    const Ship::Prototype* const type = ship.GetType();
    const int end = FirstWeaponSlot + (type ? static_cast<int>(type->ports.size()) : 0);
    float worn = 0; // a system or a gun may be broken in a hull that is whole
    for (int system = EnergySystem; system < end; ++system)
        worn = std::max(worn, ship.GetSystemArmourDamage(system));
    return static_cast<std::uint32_t>(std::ceil(std::min(ship.GetDamageRatio(), 1.f) * wholeHull +
                                                std::min(worn, 1.f) * armour +
                                                (1 - ship.GetFuel()) * fullTank));
}

// Whoever can't pay is repaired all the same: nobody has to stay here for ever. Ammunition is never given
// away.
void ShopWindow::Repair() {
    std::optional<Trade> trade = FindTrade();
    if (!trade)
        return;
    std::uint32_t& purse = game.scenario->GetMission()->characters->GetPlayer().persona.cash;
    purse -= std::min(purse, GetRepairPrice());
    game.playerShip->Repair();
    game.playerShip->Refuel();
    trade->Reload();
    const int stockRow = stock->GetSelection(), ownedRow = owned->GetSelection();
    FillLists(*trade); // they count the missiles
    stock->SetSelection(stockRow);
    owned->SetSelection(ownedRow);
    message->SetText(trade->GetReloadPrice() > 0 ? Localise("hud_shop_no_money") : "");
    ShowSelection();
}
