#pragma once

#include "interiors/trade.h"
#include "interiors/ware_picture.h"
#include "windows/menu_builder.h"

#include <optional>

class RunningGame;
struct dmWeaponInfo;

// The player, his ship and the room that he is in. Empty when one of them is missing.
std::optional<Trade::Side> FindTradeSides(const RunningGame& game);

// The shop of a room: what it sells at the left, what the player has at the right, and between them what is
// selected. It also repairs, refuels and reloads the ship.
class ShopWindow {
public:
    enum Command : std::intptr_t {
        Exit = 0x10000010,
        SellSelected = 0x10000011,
        BuySelected = 0x10000012,
        FirstCategory = 0x10000013, // and the next ones
        SelectStock = 0x10000020,
        SelectOwned = 0x10000021,
        RepairShip = 0x10000022,
    };

    ShopWindow(RunningGame& game, MenuKit& kit);

    void Open();
    void Close(); // the ship takes its new weapons
    bool IsOpen() const { return frame->IsVisible(); }
    void Update();                         // before it is drawn
    bool OnCommand(std::intptr_t command); // false: not one of its own

private:
    // A list and what its rows stand for. What is gone keeps its row as long as the player deals: whoever
    // clicks on the next thing gets that one.
    struct Shelf {
        N5wListBox* list;
        std::vector<Trade::Row> rows;

        void Fill(const std::vector<Trade::Row>& there); // nothing is selected then
        void Select(const N5String& name);
        const Trade::Row* GetSelected() const; // null when there is none
    };

    std::optional<Trade> FindTrade() const;
    std::uint32_t& GetCash() const;
    float GetMendingCosts() const;
    float GetFuelCosts() const;
    std::uint32_t GetRepairPrice() const; // of both
    void ShowCategory(Trade::Category newCategory);
    void FillShelves(const Trade& trade);
    void ShowSelection();
    void ShowServicePrice(std::uint32_t ammunition) const;
    std::string DescribeWeapon(const dmEquipmentInfo& type) const; // nothing for other things
    std::string DescribeOwn(const dmWeaponInfo& other) const;
    std::string DescribePrice(const dmEquipmentInfo& type, bool isOwned, int count) const;
    void Deal(bool buys);
    std::string FindQuestion(bool buys) const;
    void ChangeShip(Trade& trade, int row);
    void Repair();

    RunningGame& game;
    N5wExpertWindow* const frame; // belongs to the menu's page
    MenuBuilder build;
    std::vector<N5wRadioButton*> categories;
    Shelf stock, owned;
    WarePicture picture;
    N5wText *description, *message, *cash;
    N5wButtonWithText *purchase, *sale;
    N5wButtonWithText* repair = nullptr; // some layouts have none
    Trade::Category category = Trade::Weapons;
};
