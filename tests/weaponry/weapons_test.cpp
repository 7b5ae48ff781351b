/*
 * Checks how a ship's record becomes mounted guns, and how those are chosen, fired, timed and
 * supplied with energy. The fixture registers a gun of its own and two equipment types; Arm writes
 * slots into a ship's record and builds the ship from it. The tests then drive the guns through
 * the ship's Weapons and look at the record too, because the port taken, the mask and the missiles
 * left are kept there.
 */
#include "tests/ships/fleet.h"
#include "weaponry/weapon_kinds.h"
#include "weaponry/weapons.h"

namespace {

// Keeps the base class's answer to Fire in `firing`, which the tests read; StopFiring clears it
// and reports whether it was set.
struct TestGun : Weapon {
    bool Fire(const ShotTarget& target) override { return firing = Weapon::Fire(target); }
    bool StopFiring() override { return std::exchange(firing, false); }
    void Draw(DWORD, DrawExtra) override {}
    float GetRange() const override { return 1000; }
    using Weapon::DrainEnergy, Weapon::HasEnergy, Weapon::OnFired;
    bool firing = false;
};

class WeaponSet : public Fleet {
protected:
    WeaponSet() {
        // Each test gets a new fixture but the registered kinds stay, so the static makes the
        // registration happen once.
        static const bool registered = [] {
            RegisterWeaponKind(
                {"TestGun", []() -> std::unique_ptr<Weapon> { return std::make_unique<TestGun>(); }});
            return true;
        }();
        EXPECT_TRUE(registered);
        // The kind is 'testgun' while 'TestGun' was registered, so the lookup has to ignore case.
        // 'toy' names a kind that isn't registered and yields no weapon.
        for (const auto& [name, kind, use] :
             {std::tuple{"gun", "testgun", 10.0f}, {"toy", "NoSuchKind", 1.0f}}) {
            auto type = std::make_unique<dmWeaponInfo>();
            type->Name = name;
            type->SubType = kind;
            type->EnergyUse = use;
            type->DamageFactor = 5;
            world.AddEquipment(std::move(type));
        }
    }

    Ship& Arm(const std::string& ports, const std::vector<std::pair<int, const char*>>& slots) {
        dmShip& record = AddRecord(AddType("armed", "[WeaponPorts]\n" + ports));
        // The slots must be in the record before AddShip, which makes the weapons from them.
        for (const auto& [port, name] : slots) {
            ShipWeapon& slot = record.Weapons.Add();
            slot.PortNumber = port;
            slot.WeaponName = name;
        }
        return AddShip(record);
    }
    // The index counts the weapons that were made, not the record's slots, of which there can be
    // more.
    static TestGun& Gun(Ship& ship, int index) { return dynamic_cast<TestGun&>(ship.GetWeapons()[index]); }
};

// These names count ports from 1 and records count them from 0, so Port4Type describes port 3.
// Ports 2 and 4 are both secondary, but in different groups.
const char* const FivePorts = "Port1Type=Primary\nPort2Type=primary\nPort3Type=Secondary\nPort4Type=special\n"
                              "Port4SpecialIndex=3\nPort5Type=secondary\nPort3Group=1\nPort5Group=2\n";

} // namespace

TEST_F(WeaponSet, TakesFreePortsOfTheRightKind) {
    // -3 asks for any primary port and -1 for a special one. The primary ports are 0 and 1; slot 1
    // names port 0, so slot 0 gets port 1 and slot 2 goes without.
    Ship& ship = Arm(FivePorts, {{-3, "gun"}, {0, "gun"}, {-3, "gun"}, {-1, "gun"}, {2, "toy"}, {9, "gun"}});
    const ShipWeapons& slots = ship.GetShipRecord()->Weapons;
    EXPECT_EQ(slots[0].PortNumber, 1) << "port 0 is asked for by name";
    EXPECT_EQ(slots[2].PortNumber, -3) << "no port is left";
    EXPECT_EQ(slots[3].PortNumber, 3);
    ASSERT_EQ(ship.GetWeapons().Count(), 3) << "unknown kinds and ports are left out";
    EXPECT_EQ(Gun(ship, 2).specialIndex, 3);
    EXPECT_EQ(Gun(ship, 0).GetDamageFactor(), 5);
}

TEST_F(WeaponSet, FiresByKindAndChoice) {
    Ship& ship = Arm(FivePorts, {{0, "gun"}, {2, "gun"}, {3, "gun"}, {4, "gun"}});
    Weapons& weapons = ship.GetWeapons();
    // Gives one digit per gun and then stops them, so that the next check starts with silent guns.
    const auto firing = [&] {
        std::string guns;
        for (int i = 0; i < weapons.Count(); ++i)
            guns += Gun(ship, i).firing ? '1' : '0';
        weapons.StopAll();
        return guns;
    };
    const ShotTarget target(TVector<double>{});
    weapons.Fire(target, Weapon::Special, 2);
    EXPECT_EQ(firing(), "0000");
    weapons.Fire(target, Weapon::Special, 3);
    EXPECT_EQ(firing(), "0010");
    weapons.ActivateGroupByMask(dmWeaponInfo::Ground, Weapon::Secondary);
    weapons.Fire(target, Weapon::Secondary);
    const std::string chosen = firing();
    // One of the two secondary groups gets chosen, and either will do.
    EXPECT_TRUE(chosen == "0100" || chosen == "0001") << chosen;
    weapons.ActivateGroupByMask(0, Weapon::Secondary);
    weapons.Fire(target, Weapon::Secondary);
    EXPECT_EQ(firing(), "0000");
    EXPECT_FALSE(ship.GetShipRecord()->Weapons[1].Masked) << "the record knows";

    // With fireAllPrimary a primary gun fires even when it isn't activated, as the last check
    // shows.
    Gun(ship, 0).SetActivated(false);
    weapons.fireAllPrimary = true;
    weapons.Fire(target, Weapon::Primary);
    ship.SetSystemDamaged(FirstWeaponSlot, true);
    EXPECT_EQ(firing(), "0000") << "broken while it fired";
    weapons.Fire(target, Weapon::Primary);
    EXPECT_EQ(firing(), "0000");
    ship.SetSystemDamaged(FirstWeaponSlot, false);
    weapons.Fire(target, Weapon::Primary);
    EXPECT_EQ(firing(), "1000");
}

TEST_F(WeaponSet, ReturnsFromTimedStates) {
    Ship& ship = Arm(FivePorts, {{0, "gun"}});
    TestGun& gun = Gun(ship, 0);
    game.clock.frameTime = 0.5f;
    // Five frames of half a second make 2.5 seconds: past a time of 2, far short of 100.
    const auto wait = [&] {
        for (int i = 0; i < 5; ++i)
            gun.Update();
        return gun.GetState();
    };
    gun.SetState(1);
    gun.SetStateFor(5, 2);
    // State 1 is where the gun returns anyway, so asking for it doesn't cut the timed state short.
    gun.SetState(1);
    EXPECT_EQ(gun.GetState(), 5) << "it goes there by itself";
    gun.SetStateFor(6, 100);
    EXPECT_EQ(gun.GetState(), 6);
    EXPECT_EQ(wait(), 1) << "the first time counts";
    gun.SetStateFor(5, 2);
    gun.SetState(3);
    EXPECT_EQ(wait(), 3) << "another state ends the timed one";
}

TEST_F(WeaponSet, LivesOnTheShipsEnergy) {
    struct Warned : Ship {
        using Ship::Ship;
        void OnPowerSystemFlat() override { ++warnings; }
        int warnings = 0;
    };
    dmShip& record = AddRecord(AddType("powered", std::string("[WeaponPorts]\n") + FivePorts));
    ShipWeapon& slot = record.Weapons.Add();
    slot.WeaponName = "gun";
    slot.PortNumber = 2;
    slot.MissilesLeft = 1;
    record.Energy = 0.5f;
    Warned& ship = AddShip<Warned>(record);
    TestGun& gun = Gun(ship, 0);
    // The results fit a cost of amount times EnergyUse, which is 10: 0.1 comes to 1 and exceeds
    // the 0.5 on board, while 0.04 comes to 0.4.
    EXPECT_FALSE(gun.HasEnergy(0.1f));
    EXPECT_TRUE(gun.HasEnergy(0.04f));
    gun.DrainEnergy(0.04f);
    EXPECT_EQ(ship.warnings, 0);
    gun.DrainEnergy(0.006f);
    // Asks for far more than is left: the energy stops at 0, and this drain and the one before it
    // give one warning together.
    gun.DrainEnergy(1);
    EXPECT_EQ(ship.warnings, 1);
    EXPECT_EQ(ship.GetWeaponEnergyRatio(), 0);

    // Drops what was sent so far, so that the events below are those of the two shots.
    TakeEvents();
    gun.OnFired();
    gun.OnFired();
    // The second shot finds no missile left; the count stays at 0 and its event is sent all the
    // same.
    EXPECT_EQ(slot.MissilesLeft, 0);
    EXPECT_EQ(TakeEvents("weapon"), "SecondaryFired:gun SecondaryFired:gun ");
}
