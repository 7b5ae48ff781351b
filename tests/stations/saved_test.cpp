/*
 * Takes objects of several kinds through damage, saving, removal and revival, and checks that they
 * come back in the same state. Each case has an action that brings the state about and a predicate
 * that recognises it, which must be false before the action and true for the revived object. The
 * world is saved again after the revival, and both texts must agree, so merely loading an object
 * may not alter its record.
 */
#include "engine/script/storage.h"
#include "stations/cruiser.h"
#include "stations/domna.h"
#include "stations/gates.h"
#include "stations/weapon_tower.h"
#include "tests/stations/site.h"
#include "world/deposit.h"
#include "world/domna.h"
#include "world/gate.h"

// Each is damaged, saved, and brought to life again from its record.
TEST_F(Site, ComesBackAsItWasSaved) {
    Ship& attacker = BringShip("Guard", {0, 0, 7'000'000}, Enemy);
    Weapon& gun = attacker.GetWeapons()[0];
    // Shots are given one at a time so that the object is hurt but not destroyed. The limit of
    // 1000 ends the loop for one that can't be hurt, and the predicate then fails.
    const auto shootUntil = [&](ArtificialObject& object, const std::function<bool()>& isEnough) {
        for (int shot = 0; shot < 1000 && !isEnough(); ++shot)
            Shoot(dynamic_cast<Collidable&>(object), gun, attacker, object.GetPosition(), 1);
    };
    const auto hullOf = [](ArtificialObject& gate) {
        return dynamic_cast<dmGate&>(*gate.GetDescription()).Hull;
    };
    const auto isHurt = [](ArtificialObject& tower) {
        const auto& record = dynamic_cast<dmDepositObject&>(*tower.GetDescription());
        return record.Shield == 0 && record.Armor < 300;
    };
    // An immortal gate outlasts the shots, so the flag is cleared in the record before the gate is
    // made from it.
    dynamic_cast<dmGate&>(*game->world->FindObject("Ember Gate")).Immortal = false;
    const struct {
        const char* name;
        std::function<void(ArtificialObject&)> happens;
        std::function<bool(ArtificialObject&)> isSo;
    } cases[] = {
        {"Resolute",
         [](ArtificialObject& object) {
             auto& cruiser = dynamic_cast<Cruiser&>(object);
             // The number is damage taken, not armour left: 600 is enough to destroy point 5. Its
             // neighbour 6 must stay whole, which shows that the damage came back to the right
             // node.
             cruiser.SetNodeArmour(3, 5000); // the force field's
             cruiser.SetNodeArmour(5, 600);  // of the first turret
             cruiser.SetThrust(1.5f);
         },
         [](ArtificialObject& object) {
             auto& cruiser = dynamic_cast<Cruiser&>(object);
             return !cruiser.IsForceFieldOn() && !cruiser.IsSystemWorking(CruiserSystem::ForceField) &&
                    cruiser.GetTargetPoint(5).destroyed && !cruiser.GetTargetPoint(6).destroyed &&
                    cruiser.GetThrust() == 1.5f;
         }},
        {"Ember Gate", [&](ArtificialObject& gate) { shootUntil(gate, [&] { return hullOf(gate) < 2400; }); },
         [&](ArtificialObject& gate) { return hullOf(gate) < 2400; }},
        {"Old Mine",
         [&](ArtificialObject& mine) {
             shootUntil(mine, [&] { return !dynamic_cast<Deposit&>(mine).IsShieldActive(); });
         },
         [](ArtificialObject& mine) { return !dynamic_cast<Deposit&>(mine).IsShieldActive(); }},
        {"Mine Guard",
         [&](ArtificialObject& tower) {
             shootUntil(tower, [&] { return isHurt(tower); });
             dynamic_cast<WeaponTower&>(tower).SetActive(false);
         },
         [&](ArtificialObject& tower) {
             return isHurt(tower) && !dynamic_cast<WeaponTower&>(tower).IsActive();
         }},
        {"Greenhouse", [](ArtificialObject& dome) { dynamic_cast<Domna&>(dome).OpenRoof(); },
         [](ArtificialObject& dome) { return dynamic_cast<Domna&>(dome).GetState() == Domna::Open; }},
    };
    for (const auto& [name, happens, isSo] : cases) {
        SCOPED_TRACE(name);
        ArtificialObject& object = Bring(name);
        EXPECT_FALSE(isSo(object));
        happens(object);
        Storage saved, again;
        game->world->Save(saved);
        // Read before the removal, after which the object is no longer touched.
        const N5mVector place = object.GetPosition().ToFloat();
        game->RemoveTask(&object);
        // Drops the events of the shooting, so that the next question hears what the revival alone
        // has posted.
        TakeEvents();
        ArtificialObject& back = Bring(name);
        EXPECT_TRUE(isSo(back));
        EXPECT_EQ(TakeEvents(), "") << "old damage is no news";
        // Both places are cut to floats, which step by half a metre between about 4.2 and 8.4
        // million, so they are not compared exactly.
        EXPECT_LT((back.GetPosition().ToFloat() - place).Length(), 2);
        game->world->Save(again);
        EXPECT_TRUE(saved.Text() == again.Text());
        game->RemoveTask(&back);
    }
}
