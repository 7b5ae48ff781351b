/*
 * Damages a ship through hits, collisions and fires and compares the result with numbers worked
 * out by hand. Damage is counted per node in the ship's record, and failed systems, hull damage
 * and the explosion follow from those counters. A second ship made from the same record plays the
 * part of a loaded game. The ship's callbacks gather in a string and the events for scripts come
 * from TakeEvents, so tests empty both before a step whose news matters.
 */
#include "objects/physics/body_frame.h"
#include "ships/ship_fires.h"
#include "tests/ships/fleet.h"
#include "weaponry/weapons.h"

#include <fstream>

namespace {

// Node 0 is full at 30 in its energy layer and 40 in its armour, node 1 at 10 and 20. What exceeds
// the armour counts against Hull=100, so 20 too many give a ratio of 0.2.
const std::string Armoured = "[Ship]\nDimentionsX=10\nDimentionsY=4\nDimentionsZ=20\n"
                             "[WeaponPorts]\nPort1Type=primary\n"
                             "[Damage]\nHull=100\nCompositeFire=0\n"
                             "Node0PositionX=0\nNode0PositionY=0\nNode0PositionZ=5\n"
                             "Node0EnergyArmour=30\nNode0Armour=40\nNode0Effect=life\n"
                             "Node1PositionX=0\nNode1PositionY=0\nNode1PositionZ=-5\n"
                             "Node1EnergyArmour=10\nNode1Armour=20\nNode1Effect=orbitalengines weaponslot\n"
                             "Node1Effectweaponslot=0\n"
                             "Node2PositionX=0\nNode2PositionY=0\nNode2PositionZ=0\n"; // without armour

struct Sitting : Ship {
    using Ship::Ship;
    void OnSystemDamaged(int system) override { heard += std::string(SystemIdToKey(system)) + " "; }
    void OnShieldHit() override { heard += "shield "; }
    void OnDamagePassed40() override { heard += "40 "; }
    void OnHeavyHit() override { heard += "half "; }
    void OnDamagePassed80() override { heard += "80 "; }
    void OnPowerSystemLoaded() override { heard += "loaded "; }
    std::string heard;
};

class Armour : public Fleet {
protected:
    // These are initialised in this order, and each needs the one before it.
    dmShipInfo& type = AddType("armoured", Armoured);
    dmShip& record = AddRecord(type);
    Sitting& ship = AddShip<Sitting>(record);
};

} // namespace

TEST_F(Armour, TakesEnergyAndForceInLayers) {
    // The share is energy, the rest force. Energy fills its own layer first and passes on the
    // surplus, so 50 becomes 30 and 20. Force counts in full against both layers: 20 at half share
    // gives 10 + 10 in the energy layer and 10 in the armour. The energy counter stops at 30 while
    // the armour counter runs on, and at 60 it is 20 over its limit of 40, which the hull takes.
    const struct {
        const char* what;
        float damage, share;
        float energyBefore, armourBefore; // damage
        float energy, armour, hull;       // afterwards
    } cases[] = {
        {"energy stays in its layer", 20, 1, 0, 0, 20, 0, 0},
        {"and goes on when that is full", 50, 1, 0, 0, 30, 20, 0},
        {"force wears both", 25, 0, 0, 0, 25, 25, 0},
        {"force goes through", 60, 0, 30, 0, 30, 60, 20},
        {"half and half", 20, 0.5f, 0, 0, 20, 10, 0},
        {"energy goes through both", 30, 1, 30, 30, 30, 60, 20},
    };
    for (const auto& [what, damage, share, energyBefore, armourBefore, energy, armour, hull] : cases) {
        // Overwrites what the last case left. The expected hull falls from 20 back to 0 on the
        // way, so the ratio must come from the nodes and not from a running sum.
        record.DamageNodes[0] = {energyBefore, armourBefore};
        ship.ApplyHitDamage(0, {}, damage, share);
        EXPECT_EQ(record.DamageNodes[0].EnergyArmour, energy) << what;
        EXPECT_EQ(record.DamageNodes[0].Armour, armour) << what;
        EXPECT_FLOAT_EQ(ship.GetDamageRatio(), hull / 100) << what;
    }
}

TEST_F(Armour, FailsBySystemsUntilTheShipExplodes) {
    Fly(Frame);
    TakeEvents();
    ship.ApplyHitDamage(1, {}, 19, 0);
    EXPECT_EQ(ship.heard + TakeEvents(), "");
    // Reaching the limit is enough: 19 of 20 is silent, and one more point fails both systems of
    // the node. Scripts hear of both, the ship's callback only of the engines.
    ship.ApplyHitDamage(1, {}, 1, 0);
    EXPECT_EQ(TakeEvents("system"), "ShipSystemDamaged:OrbitalEngines ShipSystemDamaged:WeaponSlot ");
    EXPECT_EQ(ship.heard, "OrbitalEngines ");
    EXPECT_FALSE(ship.IsSystemWorking(OrbitalEngines));
    EXPECT_FALSE(ship.IsSystemWorking(FirstWeaponSlot));
    Fly(1);
    EXPECT_LT(ship.GetEngine(FwdOrbital).maximum, 1);
    ship.ApplyHitDamage(1, {}, 1, 0);
    EXPECT_EQ(TakeEvents(), "ShipBurn ") << "that went through";

    ship.SetNodeArmourDamage(1, -10); // a mission may give it more armour than it has
    EXPECT_TRUE(ship.IsSystemWorking(OrbitalEngines));
    ship.ApplyHitDamage(1, {}, 25, 0);
    EXPECT_TRUE(ship.IsSystemWorking(OrbitalEngines));
    ship.SetNodeArmourDamage(1, 0);
    ship.heard.clear();
    TakeEvents();
    // Node 0 climbs to 40, 80, 90, 120, 139 and 140. Its armour takes the first 40, so the hull
    // stands at 0, 40, 50, 80, 99 and 100, and each threshold is announced once, by the hit that
    // reaches it. The loop asks before each hit, so the explosion at 100 shows after it.
    const struct {
        float damage;
        const char* heard;
        const char* told;
    } hits[] = {{40, "LifeSystem ", "ShipSystemDamaged "},
                {40, "40 ", ""},
                {10, "half ", ""},
                {30, "80 ", ""},
                {19, "", ""},
                {1, "", ""}};
    for (const auto& [damage, heard, told] : hits) {
        EXPECT_FALSE(ship.IsExploded());
        ship.heard.clear();
        ship.ApplyHitDamage(0, {}, damage, 0);
        EXPECT_EQ(ship.heard, heard) << damage;
        EXPECT_EQ(TakeEvents(), told) << damage;
    }
    EXPECT_TRUE(ship.IsExploded());
    EXPECT_FALSE(ship.IsPhysicsEnabled());
    ship.ApplyHitDamage(0, {}, 1000, 0);
    EXPECT_EQ(record.DamageNodes[0].Armour, 140) << "nothing hurts a wreck";

    ship.Repair();
    EXPECT_FALSE(ship.IsExploded());
    EXPECT_TRUE(ship.IsSystemWorking(LifeSystem));
    EXPECT_EQ(ship.GetDamageRatio(), 0);
}

TEST_F(Armour, BreaksSlotsThatNoShipHas) {
    std::string odd = Armoured;
    // Adding any base to the largest int would overflow. Scripts are told slot 1000 instead, and
    // the first slot keeps working.
    odd.replace(odd.find("Effectweaponslot=0"), 18, "Effectweaponslot=2147483647");
    Sitting& other = AddShip<Sitting>(AddRecord(AddType("odd", odd), "Odd"));
    TakeEvents();
    other.SetNodeArmourDamage(1, 30);
    EXPECT_EQ(TakeEvents("slot"), "ShipSystemDamaged ShipSystemDamaged:1000 ");
    EXPECT_TRUE(other.IsSystemWorking(FirstWeaponSlot));
}

TEST_F(Armour, IsRepairedWithoutAWord) {
    for (const int node : {0, 1})
        ship.SetNodeArmourDamage(node, 300);
    ASSERT_TRUE(ship.IsExploded());
    ship.heard.clear();
    TakeEvents();
    ship.Repair();
    EXPECT_FALSE(ship.IsExploded());
    EXPECT_EQ(ship.heard + TakeEvents(), "");
}

TEST_F(Armour, IsSavedWithItsDamage) {
    // This is 25 over the limit of node 1, hence the ratio of 0.25 after loading.
    ship.ApplyHitDamage(1, {}, 45, 0);
    ship.SetSystemSwitchedOff(NavigationSystem, true);
    ship.SaveToDescription();
    game.RemoveTask(&ship);
    TakeEvents();
    Sitting& again = AddShip<Sitting>(record);
    EXPECT_FALSE(again.IsSystemWorking(OrbitalEngines));
    EXPECT_FALSE(again.IsSystemWorking(NavigationSystem));
    EXPECT_TRUE(again.IsSystemWorking(LifeSystem));
    EXPECT_FLOAT_EQ(again.GetDamageRatio(), 0.25f);
    EXPECT_EQ(again.heard + TakeEvents(), "") << "old damage is no news";
}

TEST_F(Armour, StaysWhereScriptsHoldItAfterASave) {
    // Setting up reads this flag and saving writes it back from the ship, so a held ship stays
    // held and a released one is not loaded as held.
    record.Physics = false;
    ship.InitFromDescription(&record);
    EXPECT_FALSE(ship.IsPhysicsEnabled());
    ship.SaveToDescription();
    EXPECT_FALSE(record.Physics);
    ship.SetPhysicsEnabled(true); // as the end of a film does
    ship.SaveToDescription();
    EXPECT_TRUE(record.Physics);
}

TEST_F(Armour, IsProtectedByShieldsAndGods) {
    ship.SetShieldOn(true);
    EXPECT_FALSE(ship.IsShieldOn()) << "the type has none";
    type.DefenceShield = true;
    record.DefenceShield = true;
    // The ship takes up its shield when it is set up, so a change to type and record needs this
    // second call.
    ship.InitFromDescription(&record);
    ASSERT_TRUE(ship.IsShieldOn());
    // The shield swallows the energy share whole, here all 100. Of the next 20 it stops 10, and
    // the 10 of force reach the armour.
    ship.ApplyHitDamage(0, {0, 0, 1}, 100, 1);
    EXPECT_EQ(ship.heard, "shield ");
    EXPECT_EQ(record.DamageNodes[0].EnergyArmour, 0);
    ship.ApplyHitDamage(0, {0, 0, 1}, 20, 0.5f);
    EXPECT_EQ(record.DamageNodes[0].Armour, 10) << "force goes through";

    record.GodsMode = 1;
    ship.InitFromDescription(&record);
    ship.DamageAtPoint({0, 0, 5}, 1000, 0);
    EXPECT_EQ(record.DamageNodes[0].Armour, 10);
}

TEST_F(Armour, BreaksWithWhatItRamsUnlessThatIsProtected) {
    // A protected rammer saves both ships, while a protected target saves only itself. GodsMode is
    // set before AddShip because the ship is set up from the record there.
    for (const auto& [what, isProtected, isOtherProtected] : {std::tuple{"neither", false, false},
                                                              {"the one that rams", true, false},
                                                              {"the other", false, true}}) {
        const auto add = [&](bool god) -> Ship& {
            dmShip& added = AddRecord(type, what);
            added.GodsMode = god;
            return AddShip(added);
        };
        Ship &rammer = add(isProtected), &other = add(isOtherProtected);
        RayHit hit;
        hit.collidable = &other;
        EXPECT_EQ(rammer.OnCollision({0, 0, 60}, hit), isProtected) << what;
        EXPECT_EQ(rammer.IsExploded(), !isProtected) << what;
        EXPECT_EQ(other.IsExploded(), !isProtected && !isOtherProtected) << what;
        EXPECT_EQ(other.IsEnabled(), !other.IsExploded()) << what;
    }
}

TEST_F(Armour, TakesAPushAsOneCrashAtAnyFrameRate) {
    // Pushes a new ship for one second, at 45 in the first frame and 30 in later ones. At one
    // frame a second only the 45 happens, so the further contacts at 20 or 200 frames must add
    // nothing. The sum over the nodes makes it irrelevant which of them was hit.
    const auto push = [&](int framesASecond) {
        dmShip& record = AddRecord(type, "pushed");
        Ship& ship = AddShip(record);
        for (int frame = 0; frame < framesASecond; ++frame) {
            game.clock.gameTime += 1.0 / framesASecond;
            RayHit hit;
            hit.point = ship.GetPosition();
            ship.OnCollision({0, 0, frame == 0 ? 45.0f : 30.0f}, hit);
        }
        float damage = 0;
        for (const DamageNode& node : record.DamageNodes)
            damage += node.Armour;
        game.clock.gameTime += 10;
        return damage;
    };
    const float once = push(1);
    EXPECT_GT(once, 0);
    EXPECT_FLOAT_EQ(push(20), once);
    EXPECT_FLOAT_EQ(push(200), once);
}

TEST_F(Armour, BurnsForHalfAMinuteWithoutFlamesToo) { // others in a session see the player's
    ship.GetParts().hullFire.Ignite();
    Fly(28);
    EXPECT_TRUE(ship.GetParts().hullFire.IsBurning());
    ship.SaveToDescription();
    EXPECT_TRUE(record.Burning);
    Fly(4);
    EXPECT_FALSE(ship.GetParts().hullFire.IsBurning());
    ship.SaveToDescription();
    EXPECT_FALSE(record.Burning) << "or each saved game would set it on fire again";
}

// Not by the first shots after a station has filled it.
TEST_F(Armour, SaysThatItsStoreIsFullWhenItWasLow) {
    Sitting& charged =
        AddShip<Sitting>(AddRecord(AddType("charged", "[Ship]\nEnergyFillRate=30\n"), "Charged"));
    float& energy = charged.GetParts().power.energy;
    energy = 5;
    Fly(3);
    EXPECT_EQ(std::exchange(charged.heard, ""), "loaded ");
    energy = 5;
    // Gives the ship two frames to notice the low energy before the store is filled from outside.
    // The later drop to 90 per cent plays the first shots, and making up for them must not be
    // announced as a recovery from 5.
    Fly(0.1);
    charged.FillWeaponEnergy();
    Fly(0.1);
    energy *= 0.9f;
    Fly(1);
    EXPECT_EQ(charged.heard, "");
}

static const std::string Inflammable =
    "[Damage]\nCompositeFire=0\nNode0PositionX=0\nNode0PositionY=0\nNode0PositionZ=0\n"
    "Node0Armour=100\nNode0EnergyArmour=0\nNode0Damage0=0.5\nNode0Damage0Effect=smokefire\n";

TEST_F(Armour, BurnsOnInASavedGame) {
    struct Mine : Ship {
        using Ship::Ship;
        bool IsPlayer() const override { return true; }
    };
    dmShip& record = AddRecord(AddType("mine", Inflammable), "Mine");
    Mine* ship = &AddShip<Mine>(record);
    const auto saveAndLoad = [&] {
        ship->SaveToDescription();
        game.RemoveTask(ship);
        ship = &AddShip<Mine>(record);
        return ship->HasBurningFire();
    };
    ship->SetNodeArmourDamage(0, 50);
    EXPECT_TRUE(saveAndLoad());
    // The saved node still has the 50 that lit the fire, so the record must also tell that it was
    // put out.
    ship->PutOutFires();
    EXPECT_FALSE(saveAndLoad());
}

TEST_F(Armour, BurnsAwayUntilSomebodyPutsItOut) {
    Ship& burning = AddShip(AddRecord(AddType("burning", Inflammable), "Burning"));
    const float& taken = burning.GetShipRecord()->DamageNodes[0].Armour;
    burning.SetNodeArmourDamage(0, 50);
    EXPECT_TRUE(burning.HasBurningFire());
    // A fire costs about one point a second. Here the ship ends it after the first; with
    // NavigationSystem switched off it burns on, and three seconds cost three points.
    Fly(3);
    EXPECT_NEAR(taken, 51, 0.2) << "the ship has put it out";

    // Goes back below the level at 0.5 so that the next 50 lights a new fire.
    burning.SetNodeArmourDamage(0, 0);
    burning.SetSystemSwitchedOff(NavigationSystem, true);
    burning.SetNodeArmourDamage(0, 50);
    Fly(3);
    EXPECT_NEAR(taken, 53, 0.2);
    burning.PutOutFires();
    Fly(3);
    EXPECT_NEAR(taken, 53, 0.2);
}

TEST_F(Armour, SmokesForAsManySecondsAsItsSpeedSays) {
    struct Smoke : DamageParticles {
        using DamageParticles::look;
    } smoke;
    // The temporary stream closes the file at the end of this statement, before Read opens it.
    std::ofstream("smoke.ini") << "[Damage]\nsmokeSpeed=3\nsmokeFalloff=1\nsmokeRate=5\n";
    smoke.Read("smoke.ini", "Damage", "smoke");
    FireEmitter emitter;
    emitter.Setup(smoke.look);
    const auto wait = [&](float seconds) {
        for (float time = 0; time < seconds; time += 0.05f)
            emitter.Update(0.05f);
        return emitter.HasParticles();
    };
    wait(1);
    // No new particles from here on. Some are left after 1.8 seconds and none after 3.3, which
    // brackets the lifetime of 3.
    emitter.SetEnabled(false);
    EXPECT_TRUE(wait(1.8f));
    EXPECT_FALSE(wait(1.5f));
}

TEST_F(Armour, BumpsIntoNothingWithAWingThatHasBrokenOff) {
    struct Wall : Collidable { // on the left
        bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                         CollisionKinds) override {
            // Lets through what ends right of x = -5 or does not cross z = 0 forwards. With
            // start.z <= 0 < end.z the divisor below is never zero: from -1 to 3 the factor is -1
            // / -4 = 0.25, which lands on z = 0.
            if (end.x > -5 || start.z > 0 || end.z <= 0)
                return false;
            hit.collidable = this;
            hit.point = start + (end - start) * (start.z / (start.z - end.z));
            hit.normal = {0, 0, -1};
            return true;
        }
    } wall;
    solver.AddCollidable(&wall);
    // The nose point at x = 0 passes the wall, the wing point at x = -8 strikes it and turns the
    // ship. That point is 2 from node 1, within its radius of 3, so it goes when the node breaks
    // at 20.
    dmShip& winged = AddRecord(
        AddType("winged", "[Ship]\nDimentionsX=16\nDimentionsY=4\nDimentionsZ=20\n"
                          "Point0X=0\nPoint0Y=0\nPoint0Z=10\nPoint1X=-8\nPoint1Y=0\nPoint1Z=0\n"
                          "[Damage]\nHull=1000\nNode0PositionX=0\nNode0PositionY=0\nNode0PositionZ=0\n"
                          "Node0Radius=3\nNode0Armour=100\n"
                          "Node1PositionX=-6\nNode1PositionY=0\nNode1PositionZ=0\n"
                          "Node1Radius=3\nNode1Armour=20\nNode1Effect=part\n"));
    Ship* flier = &AddShip(winged);
    const auto isTurned = [&] {
        flier->SetPosition({0, Height, -100});
        Fly(2); // until it is still again
        flier->SetPosition({0, Height, -0.5});
        flier->SetOrientation({});
        for (int frame = 0; frame < 20; ++frame) {
            flier->GetEngine(FwdPlanetary).current = 1;
            Fly(Frame);
        }
        return std::abs(ToWorld(flier->GetOrientation(), {0, 0, 1}).x) > 0.01f;
    };
    EXPECT_TRUE(isTurned());
    flier->SetNodeArmourDamage(1, 30);
    EXPECT_FALSE(isTurned());
    flier->Repair();
    EXPECT_TRUE(isTurned());
    // Damage goes straight into the record: nothing is saved before the ship is replaced, yet the
    // new one lacks its wing too.
    flier->SetNodeArmourDamage(1, 30);
    game.RemoveTask(flier);
    flier = &AddShip(winged); // as from a saved game
    EXPECT_FALSE(isTurned());
    // The wall is a local variable, and the solver outlives it.
    solver.RemoveCollidable(&wall);
}
