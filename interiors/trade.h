#pragma once

#include "engine/core/text.h"
#include "world/ship_weapon.h"

#include <cstdint>
#include <span>
#include <vector>

class dmShip;
class dmWorld;
struct dmEquipmentInfo;
struct dmInteriorRoom;
struct dmItem;
struct WeaponPort;

// Buying and selling in a shop. Things go to and fro between what the room has in stock and the record of the
// player's ship, and pay for themselves; whatever can't be done changes nothing.
class Trade {
public:
    // What a list shows. Drills and towers are for deposits: they go into the hold, as the ore
    // that comes out of them.
    enum Category { Weapons = 1, ForDeposits = 3, Upgrades = 4, Ships = 5 };

    struct Side {
        dmWorld& world;
        dmInteriorRoom& shop;
        dmShip& ship;
        std::span<const WeaponPort> ports; // of the ship
        std::uint32_t& cash;
    };
    explicit Trade(const Side& sides)
        : at(sides) {}

    struct Row {
        N5String text, name; // the name is that of the type
        int count = 1;
    };
    std::vector<Row> ListStock(Category category) const; // things of one type share a row
    std::vector<Row> ListOwned(Category category) const; // weapons do

    enum Answer { Done, NoMoney, NoPort, GunsFirst, RocketsFirst, NothingThere, LastGun };
    // Of the stock. Where all places are taken, guns or rockets have to go first.
    Answer Buy(Category category, int row);
    // Of what the ship has, for half its price. The last gun that needs no ammunition stays on board: whoever
    // has neither guns nor money would never earn any again.
    Answer Sell(Category category, int row);

    // Another ship for the one that the player has, which stays here for half its price. What he has on board
    // comes along, but for the weapons: they are taken off, and put on again when the new ship is there.
    Answer ChangeShip(int row, ShipWeapons& takenOff);
    void Rearm(ShipWeapons& takenOff); // sells those that find no port

    // Ammunition for all weapons: a full load costs a quarter of its weapon.
    std::uint32_t GetReloadPrice() const;
    void Reload(); // as far as the money goes

    static std::uint32_t GetPrice(const dmEquipmentInfo& type);
    static std::uint32_t GetSalePrice(const dmEquipmentInfo& type);
    static std::int64_t GetPriceOfChange(const dmEquipmentInfo& from, const dmEquipmentInfo& to) {
        return std::int64_t{GetPrice(to)} - GetSalePrice(from);
    }
    // The price must be below the cash. What costs nothing can be taken back by everybody.
    static bool CanPay(std::int64_t price, std::uint32_t cash) { return price <= 0 || price < cash; }
    static void Earn(std::uint32_t& cash, std::int64_t price); // as much as a purse holds

private:
    struct StockRow {
        std::uint32_t first; // of its items
        int count;
    };
    std::vector<StockRow> CountStock(Category category) const;
    static bool Belongs(const dmItem& item, Category category);
    int FindFreePort(const dmEquipmentInfo& weapon) const; // -1: none
    Answer ExplainNoPort(const dmEquipmentInfo& weapon) const;
    bool IsLastGun(const dmEquipmentInfo& weapon) const;
    Answer SellWeapon(int row);
    void TakeIntoStock(dmEquipmentInfo& type);

    Side at;
};
