#pragma once

#include "interiors/trade.h"

// The deals of the pages of rooms (room_menus.h), whose rules are their own: what is on offer stays there,
// and things are worth all that they cost. Rows count from 0; what can't be done changes nothing.
class RoomDeals {
public:
    explicit RoomDeals(const Trade::Side& sides)
        : at(sides) {}

    // The hold, what is built in, then the weapons: two of a kind side by side share a row.
    std::vector<N5String> ListOwned() const;

    bool Load(int offer);    // into the hold: whatever isn't made for ships
    bool Install(int offer); // upgrades, and weapons on a free port
    bool Sell(int row);      // of those above

    // Another ship, for nothing. What was on board lies in its hold.
    bool ChangeShip(int offer);

    std::uint32_t GetMetal() const; // whole tons in the hold
    void SellMetal();               // for one coin a ton

private:
    struct Owned {
        enum Place { InHold, BuiltIn, OnPort } place;
        std::uint32_t index; // in its list
        N5String text;
    };
    std::vector<Owned> FindOwned() const;
    std::vector<std::vector<int>> FindMounts() const; // ports side by side
    int FindWeaponOn(int port) const;                 // in the ship's list; -1: the port is free
    int FindFreePort(const dmEquipmentInfo& weapon) const;
    dmItem* FindOffer(int offer) const;
    bool Pay(const dmEquipmentInfo& type);

    Trade::Side at;
};
