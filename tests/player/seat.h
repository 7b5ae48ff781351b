/*
 * Provides the fixture for tests that need a player's ship, along with a gun that draws nothing
 * and a round ground with adjustable air. The constructor registers the gun, adds two weapon types
 * and a ship type with seven ports, and makes the ship's record. Sit then fills six ports, builds
 * the ship from that record, makes it the player's and flies one frame.
 */
#pragma once

#include "objects/location.h"
#include "player/ship_tarn.h"
#include "tests/ships/fleet.h"
#include "weaponry/weapon_kinds.h"
#include "world/world.h"

#include <memory>
#include <string>
#include <utility>

struct SilentGun : Weapon {
    // The assignment keeps the base class's answer, so tests can read from firing whether the last
    // shot came off.
    bool Fire(const ShotTarget& target) override { return firing = Weapon::Fire(target); }
    bool StopFiring() override { return std::exchange(firing, false); }
    void Draw(DWORD, DrawExtra) override {}
    float GetRange() const override { return range; }
    bool firing = false;
    float range = 1000;
};

struct RoundGround : TarnLocation {
    float Radius() const override { return 6000; }
    float SurfaceDistance(const TVector<double>& position, Collidable**) override {
        // Subtracting in double before the cast keeps small heights exact; a float near 6000000
        // has steps of half a metre.
        return static_cast<float>(position.Length() - 6000000);
    }
    N5mVector AtmosphereDensity(const TVector<double>& position) const override {
        // The air ends 20000 above the ground, whatever its density below.
        return {position.Length() < 6020000 ? air : 0, 0, 0};
    }
    float air = 0;
};

// The player in his seat, alone in space, with four guns and two launchers. There is room for one more, in a
// turret.
class Seat : public Fleet {
protected:
    Seat() {
        // A static local runs this once per process, though the fixture is built anew for each
        // test.
        static const bool registered = [] {
            RegisterWeaponKind(
                {"SilentGun", []() -> std::unique_ptr<Weapon> { return std::make_unique<SilentGun>(); }});
            return true;
        }();
        EXPECT_TRUE(registered);
        for (const char* name : {"gun", "hidden"}) {
            auto type = std::make_unique<dmWeaponInfo>();
            type->Name = name;
            type->SubType = "SilentGun";
            type->HudIgnore = std::string_view(name) == "hidden";
            world.AddEquipment(std::move(type));
        }
        const std::string ports = "[WeaponPorts]\nPort1Type=primary\nPort2Type=primary\nPort3Type=primary\n"
                                  "Port4Type=primary\nPort5Type=secondary\nPort6Type=secondary\n"
                                  "Port7Type=special\nPort7SpecialIndex=0\n"
                                  "[Cannons]\nCannonName1=barrel\nMaxX1=360\nMaxZ1=90\n";
        record = &AddRecord(AddType("seat", ports), "PlayerShip");
        record->Hostility = Friend;
    }
    ~Seat() override { game.playerShip = nullptr; }

    // Changes only the record, so call it before Sit builds the ship. Port numbers count from 0: 6
    // means Port7.
    void ArmTurret() {
        ShipWeapon& slot = record->Weapons.Add();
        slot.PortNumber = 6;
        slot.WeaponName = "gun";
    }

    // Appends to the record's weapons at each call. To build the ship a second time, use AddShip
    // with the same record, or it gets six more slots.
    ShipTarn& Sit(const char* const (&weapons)[6] = {"gun", "gun", "gun", "gun", "gun", "gun"}) {
        for (int port = 0; port < 6; ++port) {
            ShipWeapon& slot = record->Weapons.Add();
            slot.PortNumber = port;
            slot.WeaponName = weapons[port];
        }
        ShipTarn& ship = AddShip<ShipTarn>(*record);
        game.playerShip = &ship;
        Fly(Frame);
        return ship;
    }

    dmShip* record = nullptr;
};
