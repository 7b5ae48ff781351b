/*
 * Sets up a small trading world for tests: a price list, a shop, a ship of type Barge, three
 * weapon mounts and 1000 in cash. A test fills the shop with Stock, makes its deals, and compares
 * cash and CountThings before and after. Fixtures that need more goods or other mounts derive from
 * this one and add them in their constructor.
 */
#pragma once

#include "engine/script/vm.h"
#include "interiors/trade.h"
#include "weaponry/weapons.h"
#include "world/interior.h"
#include "world/location.h"
#include "world/ship.h"
#include "world/ship_info.h"
#include "world/station_info.h"
#include "world/weapon_info.h"
#include "world/world.h"

#include <gtest/gtest.h>

#include <map>

template <class Type>
void AddType(dmWorld& world, const char* name, const char* installation, double price,
             const char* port = "") {
    auto type = std::make_unique<Type>();
    type->Name = name;
    type->Instalation = installation;
    type->ProducerPrice = price;
    // For other types this branch is discarded at compile time, so they need neither a port type
    // nor a number of missiles.
    if constexpr (std::is_same_v<Type, dmWeaponInfo>) {
        type->PortType = port;
        type->NumberMissiles = 8;
    }
    world.AddEquipment(std::move(type));
}

inline WeaponPort MakePort(Weapon::Kind kind) {
    WeaponPort port;
    port.kind = kind;
    return port;
}

// A shop, a ship in front of it, and the price of everything.
struct Market : testing::Test {
    Market() {
        AddType<dmWeaponInfo>(world, "Gun", "Ship", 101, "Primary");
        AddType<dmWeaponInfo>(world, "Rocket", "Ship", 400, "Secondary");
        AddType<dmWeaponInfo>(world, "Mortar", "Deposit", 70, "Primary");
        // The fraction shows how prices are cut: 250.9 is listed as $250.
        AddType<dmUpgradeInfo>(world, "Radar", "Ship", 250.9);
        AddType<dmDrillInfo>(world, "Drill", "Deposit", 90);
        AddType<dmShipInfo>(world, "Barge", "", 700);
        AddType<dmShipInfo>(world, "Dart", "", 1500);
        // The lookup works by name, so it has to follow the AddType calls above.
        ship.typeRecord = world.FindEquipment("Barge");
    }
    void Stock(const char* name, int count = 1) {
        for (int i = 0; i < count; ++i) {
            dmItem& item = shop.items.Add();
            item.Name = name;
            item.typeRecord = world.FindEquipment(name);
        }
    }
    // Everything there is, wherever it is.
    std::map<std::string, int> CountThings() const {
        std::map<std::string, int> things;
        for (const RecordList<dmItem>* list : {&shop.items, &ship.Cargo, &ship.Upgrades})
            for (const dmItem& item : *list)
                ++things[std::string(item.Name)];
        for (const ShipWeapon& weapon : ship.Weapons)
            ++things[std::string(weapon.WeaponName)];
        // The ship counts under the name of its type, so a change of ship shows in the tally as
        // well.
        ++things[std::string(ship.typeRecord->Name)];
        return things;
    }

    N5cVM vm{N5cVM::Visibility::ThisThread};
    dmWorld world{vm};
    dmRoom type;
    dmInteriorRoom shop{type};
    dmShip ship;
    std::vector<WeaponPort> ports{MakePort(Weapon::Primary), MakePort(Weapon::Secondary),
                                  MakePort(Weapon::Primary)};
    std::uint32_t cash = 1000;
    // Members are initialised in the order of their declaration, so this one has to stay below the
    // five it is built from.
    Trade trade{{world, shop, ship, ports, cash}};
};
