/*
 * Arms ships with weapons described in the tests and checks when pilots and turrets fire and where
 * bombs and torpedoes come down. Arm builds a ship around one weapon, and ArmGunship uses it to
 * mount a Cannon, which counts its shots, on a turret. The tests then change hostility, speed or
 * the tower's switch and fly on to see the reaction.
 */
#include "tests/ai/space.h"
#include "weaponry/laser.h"
#include "weaponry/weapon_kinds.h"
#include "weaponry/weapons.h"
#include "world/weapon_info.h"

// Pilots and gunners with what they fire.

namespace {

// shots grows with each call of Fire that the base class accepts, and firing keeps the last answer
// until StopFiring hands it back and clears it.
struct Cannon : Weapon {
    bool Fire(const ShotTarget& target) override {
        firing = Weapon::Fire(target);
        shots += firing;
        return true;
    }
    bool StopFiring() override { return std::exchange(firing, false); }
    void Draw(DWORD, DrawExtra) override {}
    float GetRange() const override { return 1000; }
    int GetAmmo() const override { return 1; }
    int shots = 0;
    bool firing = false;
};

class Guns : public PilotsSpace {
protected:
    // The order matters: the weapon is added to the world and the type is made before the record
    // that names them, and AddShip comes last, so that the ship is created with its loaded slot,
    // its side and its optional task.
    Ship& Arm(const char* name, const char* kind, const std::string& description, int side,
              const TVector<double>& position, const char* task = nullptr) {
        auto weapon = std::make_unique<dmWeaponInfo>();
        weapon->Name = kind;
        weapon->SubType = kind;
        weapon->DamageFactor = 5;
        weapon->AreaDamageMaxRadius = 60;
        weapon->ReloadTime = 1;
        weapon->Speed = 300;
        weapon->MaxLength = 9000;
        world.AddEquipment(std::move(weapon));
        AddPilot("anybody", At(0, 90000, 0)); // brings the engines of their type
        dmShipInfo& type =
            AddType(name, "[Ship]\nDimentionsX=16\nDimentionsY=6\nDimentionsZ=20\n" + description);
        type.AITable = fighter->AITable;
        dmShip& record = AddRecord(type, name);
        ShipWeapon& slot = record.Weapons.Add();
        slot.WeaponName = kind;
        slot.PortNumber = 0;
        slot.MissilesLeft = 2;
        record.Hostility = side;
        if (task) {
            record.AI.Add({task, N5cHandle::New<N5cTable>()});
            record.AI[0].Parameters.Member("MultipleTargets").Set(1);
        }
        Ship& ship = AddShip(record);
        ship.SetPosition(position);
        ship.SetOrientation({});
        return ship;
    }

    // With a turret.
    Ship& ArmGunship(const char* task = nullptr) {
        // A static initialiser runs once in the process, so the kind is registered a single time
        // however many gunships are built.
        static const bool registered = [] {
            RegisterWeaponKind(
                {"TowerGun", []() -> std::unique_ptr<Weapon> { return std::make_unique<Cannon>(); }});
            return true;
        }();
        EXPECT_TRUE(registered);
        return Arm("gunship", "TowerGun",
                   "[WeaponPorts]\nPort1Type=Special\nPort1SpecialIndex=0\n[Cannons]\nCannonName1="
                   "barrel\nMaxX1=360\nMaxZ1=90\n",
                   Friend, At(0, 0, 0), task);
    }
};

} // namespace

TEST_F(Guns, BombWhatTheyAreToldUntilNothingIsLeft) {
    const double height = 6'001'500;
    AddPilot("bunker", At(0, 0, 20000, 6'000'003));
    Ship& bomber =
        Arm("bomber", "Bombs", "[WeaponPorts]\nPort1Type=Secondary\n", Friend, At(0, 0, 0, height));
    // No ship here is called nobody, so the pilot has to get past a missing first target.
    Order(bomber, "'Bombing', {'Targets' => {'nobody', 'bunker'}}");
    TakeEvents();
    FlyAt(20, 900, [&] { return bomber.GetAI().GetTaskCount() > 0; });
    // Arm loads two missiles, hence two shots before the task ends for want of ammunition.
    EXPECT_EQ(TakeEvents("reason"), "SecondaryFired SecondaryFired Bombing:NoAmo ");
}

TEST_F(Guns, KnowWhereBombsAndTorpedoesComeDown) {
    for (const char* kind : {"Bombs", "Torpedo"})
        for (const int framesASecond : {20, 200}) {
            SCOPED_TRACE(kind + std::to_string(framesASecond));
            Ship& ship = Arm((kind + std::to_string(framesASecond)).c_str(), kind,
                             "[WeaponPorts]\nPort1Type=Secondary\n", Friend, At(0, 0, 0, 6'001'000));
            FlyAt(framesASecond, 1.1); // until it is loaded
            ship.SetOrientation(N5mQuaternion().SetAxisAngle({1, 0, 0}, 0.5));
            ship.SetVelocity(ToWorld(ship.GetOrientation(), {0, 0, 150}));
            Weapon& weapon = ship.GetWeapons()[0];
            // Asked before firing, while the ship still has the pose and speed of the release.
            const auto fall = weapon.FindFall();
            ASSERT_TRUE(fall);
            weapon.Fire({});
            weapon.StopFiring();
            TVector<double> place;
            float size = 0;
            FlyAt(framesASecond, 30,
                  [&] { return weapon.GetRocketPose(0, place, size) && place.Length() > Ground; });
            // At 20 frames a second 400 / 20 + 20 allows 40 metres, at 200 frames 22.
            EXPECT_LT((place - *fall).Length(), 400.0 / framesASecond + 20) << "but for its last frame";
        }
}

// Whatever else they have chosen.
TEST_F(Guns, TakeThePowerFromWhoeverFliesAwayFast) {
    Ship& ship = Arm("hunter", "AntiPhoton", "[WeaponPorts]\nPort1Type=Primary\n", Friend, At(0, 0, 0),
                     "DiscreteAttack");
    // The pilot has not selected the weapon, and the last check of the test wants it still
    // unselected after firing.
    ship.GetWeapons()[0].SetActivated(false);
    Ship& other = AddPilot("other", At(0, 0, 1000));
    other.GetDescription()->Hostility = Enemy;
    for (const bool fast : {false, true}) {
        bool fired = false;
        FlyAt(60, 3, [&] {
            ShipEngine& engine = other.GetEngine(FwdOrbital);
            // Set anew in each frame, so that the target keeps its speed; a tenth of the engine's
            // maximum already counts as fast.
            engine.current = fast ? engine.maximum / 10 : 0;
            fired |= ship.GetWeapons()[0].GetState() == Laser::Shining;
            return !fired;
        });
        EXPECT_EQ(fired, fast);
    }
    EXPECT_FALSE(ship.GetWeapons()[0].IsActivated());
}

TEST_F(Guns, TurnToEnemiesAndFireWhenTheyAimAtThem) {
    Ship& ship = ArmGunship();
    ASSERT_TRUE(ship.GetCannon(0));
    const auto& gun = dynamic_cast<const Cannon&>(ship.GetWeapons()[0]);
    Ship& other = AddPilot("other", At(400, 0, 50));
    ship.EnableTowerAI(true);
    FlyAt(60, 6);
    EXPECT_EQ(gun.shots, 0) << "it is nobody's enemy";
    other.GetDescription()->Hostility = Enemy;
    // The target lies about 83 degrees to the side, too far for the turret to turn in a tenth of a
    // second.
    FlyAt(60, 0.1);
    EXPECT_EQ(gun.shots, 0) << "the barrel looks ahead";
    FlyAt(60, 6);
    EXPECT_GT(gun.shots, 0);
    ship.GetShipRecord()->TowerAIEnabled = 0; // as scripts do it
    FlyAt(60, 0.1);
    EXPECT_FALSE(gun.firing);
    ship.GetShipRecord()->TowerAIEnabled = 1;
    FlyAt(60, 6);
    EXPECT_TRUE(gun.firing);
    // Peace is tried from both sides: first the target turns neutral, then the gunship, and each
    // gets its old side back before the next try.
    for (dmLocationObject* const record : {other.GetDescription(), ship.GetDescription()}) {
        const int side = std::exchange(record->Hostility, Neutral);
        FlyAt(60, 0.1);
        EXPECT_FALSE(gun.firing) << "there is peace";
        record->Hostility = side;
        FlyAt(60, 1);
        EXPECT_TRUE(gun.firing);
    }
    ship.EnableTowerAI(false);
    const int before = gun.shots;
    FlyAt(60, 20);
    EXPECT_EQ(gun.shots, before);
    EXPECT_LT(std::abs(ship.GetCannon(0)->GetTowerAngle()), 0.1f) << "back to rest";
}

TEST_F(Guns, HelpAPilotWhoseOrdersAreOlderThanHisShip) {
    Ship& ship = ArmGunship("DiscreteAttack");
    AddPilot("other", At(400, 0, 50)).GetDescription()->Hostility = Enemy;
    // This test doesn't call EnableTowerAI, so the attack order in the ship's record must be
    // enough to set the turret to work.
    FlyAt(60, 12);
    EXPECT_GT(dynamic_cast<const Cannon&>(ship.GetWeapons()[0]).shots, 0);
}
