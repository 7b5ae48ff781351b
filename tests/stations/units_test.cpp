/*
 * Runs mines, guns, towers, vehicles and chimneys in a simulated game and checks what they do as
 * time passes. A test first gives the world a record with its type, then has the live object made
 * from that record by name, lets time run with Wait and looks at positions, targets, damage or the
 * events that came in. What the record says has to be set before the object is brought. Saving is
 * tried by writing the live object's state to its record, removing it from the game and bringing
 * it again under the same name, after which the old pointer is out of date.
 */
#include "objects/physics/body_frame.h"
#include "stations/cruiser.h"
#include "stations/ground_materiel.h"
#include "stations/smoking_object.h"
#include "stations/space_mine.h"
#include "stations/weapon_tower.h"
#include "tests/stations/site.h"
#include "weaponry/rocket_proxy.h"
#include "weaponry/turret.h"
#include "world/deposit.h"
#include "world/ground_materiel.h"
#include "world/smoke_info.h"
#include "world/space_mine.h"
#include "world/station.h"
#include "world/tower_info.h"

#include <cmath>
#include <sstream>

namespace {

class MineField : public Site {
protected:
    // The numbers set the pace of the tests below: nobody farther off than 900 is a target, and 5
    // seconds pass between finding one and taking off. The name in besides has to belong to
    // something the world already holds, since the mine's record is placed next to it.
    void AddMine(const char* besides) {
        auto type = std::make_unique<dmSpaceMineInfo>();
        type->Armor = 100;
        // ExpectHit looks for this same number, so change both together.
        type->Damage = 900;
        type->Velocity = 60;
        type->Acceleration = 2;
        type->EffectiveDistance = 900;
        type->ResponseTime = 5;
        type->DetonationDistance = 10;
        AddRecord<dmSpaceMine>("Mine", std::move(type), besides);
    }
    Cruiser& BringCruiser() {
        auto& cruiser = Bring<Cruiser>("Resolute");
        GetRecord(cruiser).WeaponsActive = 0; // its towers would shoot it down
        return cruiser;
    }
    // The cast is to a reference, so a cruiser whose description is no dmStation throws and fails
    // the test instead of going on with a null pointer.
    static dmStation& GetRecord(const Cruiser& cruiser) {
        return dynamic_cast<dmStation&>(*cruiser.GetDescription());
    }
    // One hit uses up the mine, so its record has to be gone from the world. Armour in a damage
    // node counts the damage taken, from 0 on a whole cruiser, and the sum is compared because the
    // blast may be spread over several nodes.
    void ExpectHit(const Cruiser& cruiser) const {
        EXPECT_FALSE(game->world->FindObject("Mine"));
        float damage = 0;
        for (const DamageNode& node : GetRecord(cruiser).DamageNodes)
            damage += node.Armour;
        EXPECT_FLOAT_EQ(damage, 900);
    }
};

} // namespace

TEST_F(MineField, HurtsCruisersThatStayNear) {
    Cruiser& cruiser = BringCruiser();
    AddMine("Resolute");
    auto& mine = Bring<SpaceMine>("Mine");
    // That is about 632 away (the root of 600² + 200²), well within the mine's 900.
    mine.SetPosition(Beside(cruiser, {600, 200, 0}));
    // After 4 seconds it has its target but still waits, as ResponseTime is 5. The next 2 seconds
    // bring it to 6, and by then it must be flying.
    Wait(4);
    EXPECT_EQ(mine.GetTarget(), &cruiser);
    EXPECT_FALSE(mine.IsFlying());
    Wait(2);
    EXPECT_TRUE(mine.IsFlying());
    Wait(12);
    ExpectHit(cruiser);
}

// Also when it is made while the player is elsewhere.
TEST_F(MineField, SparesCruisersWhenThereIsPeace) {
    Cruiser& cruiser = BringCruiser();
    AddMine("Resolute");
    auto* mine = &Bring<SpaceMine>("Mine");
    mine->SetPosition(Beside(cruiser, {600, 200, 0}));
    // The first round keeps the same mine throughout. The second replaces it by one made from its
    // saved record, which must not go on with the attack either.
    for (const bool isElsewhere : {false, true}) {
        // As Friend the cruiser is a target, as Enemy it is spared. The change comes after 2
        // seconds, before the 5 seconds of ResponseTime are over, so the mine is caught while it
        // still waits.
        cruiser.GetDescription()->Hostility = Friend;
        Wait(2);
        EXPECT_EQ(mine->GetTarget(), &cruiser);
        cruiser.GetDescription()->Hostility = Enemy;
        if (isElsewhere) {
            // The state has to be written before the task is removed, for the new mine knows only
            // what the record holds. The pointer is then set to the new object.
            mine->SaveState(*mine->GetDescription());
            game->RemoveTask(mine);
            mine = &Bring<SpaceMine>("Mine");
        }
        // With the 2 seconds before, this makes 18, the time in which HurtsCruisersThatStayNear
        // sees its cruiser hit.
        Wait(16);
        EXPECT_TRUE(game->world->FindObject("Mine"));
        for (const DamageNode& node : GetRecord(cruiser).DamageNodes)
            EXPECT_EQ(node.Armour, 0);
    }
}

TEST_F(MineField, TakesWhomItsRecordNames) {
    Cruiser& cruiser = BringCruiser();
    // A neutral cruiser makes sure that it is the name in the record that marks it as the target,
    // and not its side.
    cruiser.GetDescription()->Hostility = Neutral;
    AddMine("Resolute");
    // The name goes into the record between AddMine and Bring, so the mine has it from the start.
    dynamic_cast<dmSpaceMine&>(*game->world->FindObject("Mine")).TargetName = "Resolute";
    Bring<SpaceMine>("Mine").SetPosition(Beside(cruiser, {600, 200, 0}));
    Wait(18);
    ExpectHit(cruiser);
}

// Also when it was saved on its way.
TEST_F(MineField, RisesFromTheGround) {
    Cruiser& cruiser = BringCruiser();
    AddMine("Mine Guard");
    auto* mine = &Bring<SpaceMine>("Mine");
    const TVector<double> ground = mine->GetPosition();
    // Positions count from the planet's centre, so making the vector longer lifts the cruiser
    // straight up by 700. If ground were 7000 long, the factor would be 1.1 and the cruiser would
    // be at 7700.
    cruiser.SetPosition(ground * (1 + 700 / ground.Length()));
    // 5 of the 8 seconds go by in waiting, and the rest must take the mine more than 100 up. So it
    // is saved in flight, and the new one has to appear within 1 of that place and still reach the
    // cruiser.
    Wait(8);
    const TVector<double> way = mine->GetPosition();
    EXPECT_GT(way.Length() - ground.Length(), 100);
    mine->SaveState(*mine->GetDescription());
    game->RemoveTask(mine);
    mine = &Bring<SpaceMine>("Mine");
    EXPECT_LT((mine->GetPosition() - way).Length(), 1);
    Wait(12);
    ExpectHit(cruiser);
}

// Borrows the guns and their ports from the tower type Scarecrow, which the world has to hold.
// Velocity is left alone, so what comes of it is a gun that stays in place. Tests that want a
// vehicle set Velocity on the returned type before they hand it to AddRecord.
static std::unique_ptr<dmGroundMaterielInfo> MakeArmedType(const dmWorld& world) {
    auto type = std::make_unique<dmGroundMaterielInfo>();
    type->Armor = 100;
    type->EffectiveDistance = 2000;
    const auto* tower = dynamic_cast<const dmWeaponTowerInfo*>(world.FindEquipment("Scarecrow"));
    type->WeaponPorts = tower->WeaponPorts;
    type->Weapons = tower->Weapons;
    return type;
}

TEST_F(Site, GunsWithoutWheelsStayWhereTheyStand) {
    // The altitude is set in the record before the gun is made, and it must still be exactly 30
    // after the gun has found a target and had a second to move.
    AddRecord<dmGroundMateriel>("Gun", MakeArmedType(*game->world), "Mine Guard").Altitude = 30;
    auto& gun = Bring<GroundMateriel>("Gun");
    const Ship& ship = BringShip("Guard", Beside(gun, {300, -700, 400}), Friend);
    Wait(1);
    EXPECT_EQ(gun.GetTarget(), &ship);
    EXPECT_EQ(gun.place.altitude, 30);
}

TEST_F(Site, GunsReachALittleBeyondWhereTheyTurn) {
    auto type = MakeArmedType(*game->world);
    type->MinRotationLimit = {0, 0, -1};
    type->MaxRotationLimit = {0, 1.5f, 1};
    AddRecord<dmGroundMateriel>("Gun", std::move(type), "Mine Guard");
    const auto& gun = Bring<GroundMateriel>("Gun");
    // The angle is counted from the negative y axis, and the z limits end at 1 to either side. So
    // 1.1 is 0.1 beyond: the ship is at about x 356, y -181, and must be hit all the same.
    for (const float angle : {1.1f, -1.1f}) {
        SCOPED_TRACE(angle);
        const TVector<double> place = Beside(gun, {400 * std::sin(angle), -400 * std::cos(angle), 100});
        Ship& ship = BringShip("Guard", place, Friend);
        const float before = GetDamage(ship);
        // 160 steps of 0.05 make 8 seconds. The ship is put back after each step, or it could
        // drift to an angle that proves nothing.
        for (int step = 0; step < 160; ++step) {
            Wait(0.05f);
            ship.SetPosition(place);
        }
        EXPECT_GT(GetDamage(ship), before);
        // The next round brings its own ship called Guard, so this one has to go first.
        game->RemoveTask(&ship);
    }
}

TEST_F(Site, TowersMayFallByTheirOwnRockets) {
    auto& record = dynamic_cast<dmDepositObject&>(*game->world->FindObject("Mine Guard"));
    // The launchers are changed in the record before the tower is brought, as it is armed from
    // there.
    for (ShipWeapon& launcher : record.Weapons) {
        launcher.WeaponName = "Wasp";
        launcher.MissilesLeft = 9;
    }
    // So little armour and no shield, so that a blast close by is enough. The enemy is held about
    // 31 away (30 to the side and 8 up) to have the rockets go off near the tower.
    record.Armor = 5;
    record.Shield = 0;
    const LiveObject& tower = Bring("Mine Guard");
    const TVector<double> near = Beside(tower, {0, -30, 8});
    Ship& enemy = BringShip("Guard", near, Enemy);
    // Gives the tower 400 steps, or 20 seconds, and stops as soon as its record is gone. From then
    // on only the name may be used to ask for it, not the reference.
    for (int step = 0; step < 400 && game->world->FindObject("Mine Guard"); ++step) {
        Wait(0.05f);
        enemy.SetPosition(near);
    }
    EXPECT_FALSE(game->world->FindObject("Mine Guard"));
}

TEST_F(Site, VehiclesDriveAndFight) {
    auto type = MakeArmedType(*game->world);
    type->Velocity = 20;
    type->Acceleration = 2;
    AddRecord<dmGroundMateriel>("Tank", std::move(type), "Mine Guard");
    auto& tank = Bring<GroundMateriel>("Tank");
    const LiveObject& rig = Bring("Mine Rig"); // both go round with the planet
    // Gives the way to the goal in the tank's own axes, where y is ahead. The goal is worked out
    // anew from the rig on each call, because it moves along with the planet.
    const auto findWay = [&] {
        return ToBody(tank.GetOrientation(), (Beside(rig, {150, 80, 0}) - tank.GetPosition()).ToFloat());
    };
    tank.GetDescription()->Hostility = Neutral;
    const float whole = findWay().Length();
    tank.SetOrder(Beside(rig, {150, 80, 0}), true);
    Wait(2);
    EXPECT_NEAR(findWay().Length(), whole, 1) << "it fights nobody, and doesn't set out to";
    // The second order differs in the side and in the flag, which is now false, and this time the
    // tank has to drive.
    tank.GetDescription()->Hostility = Enemy;
    tank.SetOrder(Beside(rig, {150, 80, 0}), false);
    Wait(4);
    // Driving must not lift it off the ground or sink it in. The check after it allows its front
    // to be some 18 degrees off the way to the goal.
    EXPECT_NEAR(game->starSystem->SurfaceDistance(tank.GetPosition(), nullptr), 0, 0.1) << "on its way";
    EXPECT_GT(Normalized(findWay()).y, 0.95f) << "its front is ahead";
    Wait(16);
    EXPECT_EQ(tank.GetOrder(), GroundMateriel::Wait);
    tank.UpdatePlacement(true);
    EXPECT_LT((tank.GetPosition() - Beside(rig, {150, 80, 0})).Length(), 40) << "but for hills";

    const TVector<double> place = Beside(tank, {300, -700, 400});
    Ship& ship = BringShip("Guard", place, Friend);
    // Tells how much damage the ship takes in so many steps of 0.05 seconds, so 160 are 8 seconds
    // and 40 are 2. The ship is held in place, about 860 from where the tank stood, to stay within
    // the guns' 2000.
    const auto takeDamage = [&](int steps) {
        const float before = GetDamage(ship);
        for (int step = 0; step < steps; ++step) {
            Wait(0.05f);
            ship.SetPosition(place);
        }
        return GetDamage(ship) - before;
    };
    EXPECT_GT(takeDamage(160), 0);
    EXPECT_EQ(tank.GetTarget(), &ship);
    // The goal is so far off that the tank can't arrive during the check: in 3 seconds at 20 it
    // gets 60 ahead at most.
    tank.SetOrder(Beside(rig, {150, 2000, 0}), false);
    takeDamage(20); // by shots that were under way
    EXPECT_EQ(takeDamage(40), 0) << "it was told to drive, not to fight";
    // Throws away the events of the fight, so that the next call returns just what the shots at
    // the tank bring about.
    TakeEvents();
    Weapon& gun = ship.GetWeapons()[0];
    // The type has an armour of 100, so the number of shots is 100 divided by the damage of one,
    // rounded up. With a factor of 30 that would be 4.
    EXPECT_EQ(Shoot(tank, gun, ship, tank.GetPosition(), 100), std::ceil(100 / gun.GetDamageFactor()));
    EXPECT_EQ(TakeEvents(), "ObjectDestroyed ");
    Wait(3);
    Look("blast.png", rig, {700, -500, 200}, {150, 80, 60}, 0.4);
}

TEST_F(Site, VehiclesStandStillBelowWhoeverHovers) {
    auto type = MakeArmedType(*game->world);
    type->Velocity = 20;
    AddRecord<dmGroundMateriel>("Tank", std::move(type), "Mine Guard");
    auto& tank = Bring<GroundMateriel>("Tank");
    const TVector<double> place = Beside(tank, {0, 100, 300});
    Ship& ship = BringShip("Guard", place, Friend);
    // The ship has to last through 15 seconds of fire at close range.
    ship.GetShipRecord()->GodsMode = 1;
    const auto hover = [&](float seconds) {
        for (float time = 0; time < seconds; time += 0.05f) { // never quite in one place
            ship.SetPosition(place + TVector<double>{3 * std::sin(time), 3 * std::cos(time), 0});
            Wait(0.05f);
        }
    };
    hover(12);
    const TVector<double> stand = tank.GetPosition();
    // Compares the ship's place with the point 300 above the tank. They were 100 apart at first,
    // so the tank must have come at least 40 nearer.
    EXPECT_LT((Beside(tank, {0, 0, 300}) - place).Length(), 60) << "it has come";
    hover(3);
    // Exactly 0 is meant: the ship goes on circling by 3, and the tank must not creep after it.
    EXPECT_EQ((tank.GetPosition() - stand).Length(), 0);
}

TEST_F(Site, VehiclesThatFollowOneShipKeepApart) {
    for (const bool isSeen : {true, false}) { // else they have no size yet
        GroundMateriel* tanks[2];
        for (const int i : {0, 1}) {
            auto type = MakeArmedType(*game->world);
            type->Velocity = 20;
            // The two rounds use different names, so that each Bring or Put finds the record of
            // its own round.
            const std::string name = (isSeen ? "Tank" : "Far tank") + std::to_string(i);
            auto& record = AddRecord<dmGroundMateriel>(name.c_str(), std::move(type), "Mine Guard");
            record.Latitude += i * 0.00001; // 60 metres
            tanks[i] = &dynamic_cast<GroundMateriel&>(isSeen ? Bring(name.c_str()) : Put(name.c_str()));
        }
        const TVector<double> place = Beside(*tanks[0], {200, 100, 300});
        Ship& ship = BringShip("Guard", place, Friend);
        ship.GetShipRecord()->GodsMode = 1;
        // 600 steps are 30 seconds, plenty for the 224 or so that the first tank is away from
        // below the ship at the start.
        for (int i = 0; i < 600; ++i) {
            ship.SetPosition(place);
            Wait(0.05f);
        }
        EXPECT_LT((Beside(*tanks[0], {0, 0, 300}) - place).Length(), 100) << "they have come";
        // They begin 60 apart and go for the same spot, yet must keep more than half of that
        // between them.
        EXPECT_GT((tanks[0]->GetPosition() - tanks[1]->GetPosition()).Length(), 30);
        for (GroundMateriel* const tank : tanks)
            game->RemoveTask(tank);
        game->RemoveTask(&ship);
    }
}

// Each wants to go where the other one comes from, and a third one stands between them.
TEST_F(Site, VehiclesPassEachOther) {
    GroundMateriel* tanks[3];
    for (const int i : {0, 1, 2}) {
        auto type = MakeArmedType(*game->world);
        type->Velocity = 20;
        const std::string name = "Tank" + std::to_string(i);
        auto& record = AddRecord<dmGroundMateriel>(name.c_str(), std::move(type), "Mine Guard");
        record.Latitude += i * 0.00002; // 120 metres
        tanks[i] = &Bring<GroundMateriel>(name.c_str());
    }
    // Both ends are noted before anybody moves, as each tank is sent to the other's first place.
    const TVector<double> ends[] = {tanks[0]->GetPosition(), tanks[2]->GetPosition()};
    tanks[0]->SetOrder(ends[1], false);
    tanks[2]->SetOrder(ends[0], false);
    double nearest = 1000;
    // 40 seconds, while the 240 metres take about 12 at full speed. The rest is for going round
    // each other and the one in the middle.
    for (int i = 0; i < 800; ++i) {
        Wait(0.05f);
        // The remainder by 3 closes the ring, so the pairs are 0 and 1, 1 and 2, 2 and 0.
        for (const int one : {0, 1, 2})
            nearest =
                std::min(nearest, (tanks[one]->GetPosition() - tanks[(one + 1) % 3]->GetPosition()).Length());
    }
    EXPECT_GT(nearest, tanks[0]->GetRadius());
    const double apart = (ends[1] - ends[0]).Length();
    // Having changed ends, the two should be as far apart as before, with 20 to spare either way.
    EXPECT_NEAR((tanks[0]->GetPosition() - tanks[2]->GetPosition()).Length(), apart, 20);
    EXPECT_LT((Beside(*tanks[1], {0, 0, 0}) - tanks[2]->GetPosition()).Length(), apart);
    for (const GroundMateriel* tank : tanks)
        EXPECT_EQ(tank->GetOrder(), GroundMateriel::Wait);
}

TEST_F(Site, VehiclesDriveRoundBuildings) {
    auto type = MakeArmedType(*game->world);
    type->Velocity = 20;
    AddRecord<dmGroundMateriel>("Tank", std::move(type), "Mine Guard");
    auto& tank = Bring<GroundMateriel>("Tank");
    const LiveObject& rig = Bring("Mine Rig");
    // Mirrors the tank's place at the rig, so that the rig is right in the way. With the tank at 0
    // and the rig at 100 along a line, the goal is at 200.
    tank.SetOrder(rig.GetPosition() * 2 - tank.GetPosition(), false);
    double nearest = 1000;
    // Ends early when the order is no longer Move, and after 30 seconds at the latest. The nearest
    // distance is taken at each step, since a look at the end would miss a drive through the
    // building.
    for (int i = 0; i < 600 && tank.GetOrder() == GroundMateriel::Move; ++i) {
        Wait(0.05f);
        nearest = std::min(nearest, (tank.GetPosition() - rig.GetPosition()).Length());
    }
    EXPECT_EQ(tank.GetOrder(), GroundMateriel::Wait) << "it has come";
    EXPECT_GT(nearest, rig.GetRadius());
}

TEST_F(Site, ManyVehiclesStandRoundTheirGoalInTheEnd) {
    std::vector<GroundMateriel*> tanks;
    for (int i = 0; i < 40; ++i) {
        auto type = std::make_unique<dmGroundMaterielInfo>();
        type->Velocity = 14;
        type->Model = "Models/Crawler/Crawler.n5t";
        const std::string name = "Tank" + std::to_string(i);
        auto& record = AddRecord<dmGroundMateriel>(name.c_str(), std::move(type), "Mine Guard");
        // The division is between whole numbers and comes first, which gives 5 rows of 8. Tank 17
        // is in row 2, column 1.
        record.Latitude += i / 8 * 0.000012; // 70 metres
        record.Longitude += i % 8 * 0.000012;
        tanks.push_back(&Bring<GroundMateriel>(name.c_str()));
    }
    // The goal is as far beyond the first tank as the last one is behind it, so the whole block
    // has to move out of its place.
    const TVector<double> corner = tanks.front()->GetPosition(),
                          goal = corner + (corner - tanks.back()->GetPosition());
    // They share one goal and only one can stand on it. The others have to settle for a place near
    // it and still end their order, instead of pushing on for ever.
    for (GroundMateriel* tank : tanks)
        tank->SetOrder(goal, false);
    Wait(350);
    for (const GroundMateriel* tank : tanks) {
        EXPECT_EQ(tank->GetOrder(), GroundMateriel::Wait);
        for (const GroundMateriel* other : tanks)
            EXPECT_TRUE(other == tank ||
                        (tank->GetPosition() - other->GetPosition()).Length() > tank->GetRadius());
    }
}

TEST_F(Site, VehiclesShootAtEachOther) {
    for (const auto& [name, side] : {std::pair{"Tank", Enemy}, {"Rival", Friend}}) {
        auto type = MakeArmedType(*game->world);
        type->OnGroundTargets = true;
        // They get opposite sides, as they would not fight otherwise, and the type above has to
        // allow targets on the ground.
        auto& record = AddRecord<dmGroundMateriel>(name, std::move(type), "Mine Guard");
        record.Hostility = side;
        record.Latitude += side == Friend ? 0.00005 : 0; // 300 metres
        Bring(name);
    }
    TakeEvents();
    Wait(15);
    // Exactly one event: either may win, but once one is gone the other has nobody left to shoot
    // at.
    EXPECT_EQ(TakeEvents(), "ObjectDestroyed ");
}

TEST_F(Site, VehiclesLaunchTheirPhotoRocketWhenItIsLoaded) {
    auto type = MakeArmedType(*game->world);
    const auto* crawler = dynamic_cast<const dmGroundMaterielInfo*>(game->world->FindEquipment("Crawler"));
    type->WeaponPorts = crawler->WeaponPorts;
    type->Weapons = crawler->Weapons;
    type->Model = crawler->Model;
    AddRecord<dmGroundMateriel>("Tank", std::move(type), "Mine Guard");
    auto& tank = Bring<GroundMateriel>("Tank");
    Look("crawler.png", tank, {140, -300, 120}, {0, 0, 8}, 0.1);
    tank.LaunchPhotoRocket();
    // TakeEvents empties the list each time, so the launch must be the only event in its step to
    // be seen here. The clock ends the loop if no launch comes.
    while (TakeEvents() != "RocketFired " && game->clock.gameTime < 10)
        Wait(0.05f);
    // The rocket needs a moment to get away from the tank, as its direction is read from where it
    // is.
    Wait(0.3f);
    int rockets = 0;
    for (const LiveObject* object : AllCollection<LiveObject>::Array)
        if (dynamic_cast<const RocketProxy*>(object)) {
            const N5mVector way =
                ToBody(tank.GetOrientation(), (object->GetPosition() - tank.GetPosition()).ToFloat());
            // In the tank's own axes z is up, and 0.8 allows about 37 degrees off it.
            EXPECT_GT(Normalized(way).z, 0.8f) << "straight up";
            ++rockets;
        }
    EXPECT_EQ(rockets, 1);
}

// Also when frames are slow. Towers and vehicles do.
TEST_F(Site, GunsOnTheGroundHitWhoeverCirclesThem) {
    AddRecord<dmGroundMateriel>("Gun", MakeArmedType(*game->world), "Mine Guard").Hostility = Friend;
    constexpr float radius = 500, height = 250, speed = 150, frame = 0.05f;
    for (const char* const name : {"Mine Guard", "Gun"}) {
        SCOPED_TRACE(name);
        LiveObject& gun = Bring(name);
        Ship& enemy = BringShip("Guard", Beside(gun, {radius, 0, height}), Enemy);
        enemy.GetShipRecord()->GodsMode = 1; // so that he stays
        TakeEvents();
        for (float time = 0; time < 20; time += frame) {
            // The angle grows by 150 / 500 = 0.3 a second, so 20 seconds give 6 radians, almost a
            // full circle.
            const float angle = time * speed / radius, x = std::cos(angle), y = std::sin(angle);
            N5mVector velocity;
            enemy.SetPosition(Beside(gun, {radius * x, radius * y, height}));
            // The velocity has to fit the circle, for guns that aim ahead of a moving target would
            // miss otherwise. At time 0 the ship is at x 500, and its velocity is 150 along y,
            // turned from the gun's axes to those of the world.
            enemy.SetVelocity(gun.GetOrientation().RotateVector(velocity, {-speed * y, speed * x, 0}));
            Wait(frame / 2, frame);
        }
        int hits = 0;
        // The events come as words with spaces between them, so they are read one by one and only
        // the hits on the ship are counted.
        std::istringstream events(TakeEvents());
        for (std::string event; events >> event;)
            hits += event == "ShipHit";
        EXPECT_GT(hits, 15);
        // Both have to leave before the next round, which tries the other gun alone with a ship of
        // the same name.
        game->RemoveTask(&enemy);
        game->RemoveTask(&gun);
        Wait(0.2f);
    }
}

TEST_F(Site, GunsOnTheGroundCeaseFireWhenThereIsPeace) {
    AddRecord<dmGroundMateriel>("Gun", MakeArmedType(*game->world), "Mine Guard").Hostility = Friend;
    const auto& tower = Bring<WeaponTower>("Mine Guard");
    const auto& gun = Bring<GroundMateriel>("Gun");
    const Ship& ship = BringShip("Guard", Beside(gun, {300, -700, 400}), Enemy);
    Wait(0.2f);
    EXPECT_EQ(tower.GetTarget(), &ship);
    EXPECT_EQ(gun.GetTarget(), &ship);
    // Only the ship's side changes, not its place, so nothing but peace can make them let go of
    // it.
    ship.GetDescription()->Hostility = Friend;
    Wait(0.1f);
    EXPECT_EQ(tower.GetTarget(), nullptr);
    EXPECT_EQ(gun.GetTarget(), nullptr);
}

TEST_F(Site, GunsFireFromTheEndsOfTheirBarrels) {
    LiveObject& tower = Bring("Mine Guard");
    Weapons weapons(tower);
    weapons.LoadTowerWeapons(dynamic_cast<dmDepositObject&>(*tower.GetDescription()));
    // The weapons have to hang on the node that the turret turns, or the mount would not follow
    // the barrel.
    for (int i = 0; i < weapons.Count(); ++i)
        weapons[i].nodeName = Turret::MountNode;
    Turret turret(tower, weapons);
    const Ship& target = BringShip("Guard", Beside(tower, {400, 300, 600}), Enemy);
    // 10 seconds of turning, so that the barrel has time to come round to the target.
    for (int i = 0; i < 200; ++i) {
        turret.Attack(target);
        turret.Turn(0.05f);
    }
    // The mount is read between Pose and Unpose, while the model stands as the turret is turned.
    turret.Pose(*tower.GetModelNode());
    const Weapon::Mount mount = weapons[0].GetMount();
    turret.Unpose();
    constexpr N5mVector pivot{0, 0, 13};
    EXPECT_GT(mount.direction.DotWith(turret.GetBarrel()), 0.99f);
    // Not just the direction but also the muzzle has to be right: seen from the pivot, it must be
    // out along the barrel, within some 11 degrees.
    EXPECT_GT(Normalized(mount.origin - pivot).DotWith(turret.GetBarrel()), 0.98f);
    // The target is 600 up and 500 away on the level, so a barrel that points at it has a z of
    // about 0.76.
    EXPECT_GT(turret.GetBarrel().z, 0.5f);
}

TEST_F(Site, VehiclesGoOnWithTheirOrdersInASavedGame) {
    auto type = MakeArmedType(*game->world);
    type->Velocity = 20;
    AddRecord<dmGroundMateriel>("Tank", std::move(type), "Mine Guard");
    auto* tank = &Bring<GroundMateriel>("Tank");
    const LiveObject &rig = Bring("Mine Rig"), &mine = Bring("Old Mine"), &beacon = Bring("Landing Beacon");
    // Takes tank by reference and sets it to the new object, so the lines after a call work with
    // the loaded one.
    const auto saveAndLoad = [&] {
        tank->SaveState(*tank->GetDescription());
        game->RemoveTask(tank);
        tank = &Bring<GroundMateriel>("Tank");
    };
    const TVector<double> goal = Beside(rig, {150, 80, 0});
    tank->SetOrder(goal, false);
    saveAndLoad();
    const double before = (tank->GetPosition() - goal).Length();
    Wait(3);
    // At 20 the tank can do 60 in 3 seconds. Half of that is asked for, which it can't reach if
    // the order was lost in saving.
    EXPECT_LT((tank->GetPosition() - goal).Length(), before - 30);

    TArray<dmLocationObject*> list;
    list.Add(rig.GetDescription());
    list.Add(mine.GetDescription());
    list.Add(beacon.GetDescription());
    // Going back and forth between the two makes each load follow a change of target, so one left
    // over from the save before would show.
    for (const LiveObject* chosen : {&rig, &mine, &rig, &mine, &rig, &mine}) {
        // ChooseTarget is called again and again until it comes to the wanted one, which has to be
        // in the list or this would not end.
        while (tank->GetTarget() != chosen)
            tank->ChooseTarget(list);
        saveAndLoad();
        Wait(0.1f);
        EXPECT_EQ(tank->GetOrder(), GroundMateriel::Attack);
        EXPECT_EQ(tank->GetTarget(), chosen);
    }
}

TEST_F(Site, SmokeFromTheirChimneys) {
    auto type = std::make_unique<dmSmokingObjectInfo>();
    dmSmokingObjectInfo::SmokeElement smoke;
    smoke.LifeTime = 30;
    smoke.Velocity = 12;
    smoke.Size = 20;
    smoke.Radius = 3;
    smoke.Angle = 10;
    smoke.Freq = 0.5f;
    smoke.Texture = "Resources\\geyser00.tga";
    smoke.Axis = smoke.Normal = {0, 0, 1};
    smoke.Position = {0, 0, 12};
    type->Smokes.Add(smoke);
    smoke.Freq = 0; // never ends, never begins
    type->Smokes.Add(smoke);
    AddRecord<dmSmokingObject>("Chimney", std::move(type), "Mine Guard");
    auto& chimney = Bring<SmokingObject>("Chimney");
    // Takes a picture and counts the pixels whose red is above 110. The shift comes before the
    // mask, so 0xFF804020 gives 0x80, which is 128 and counts.
    const auto countSmoke = [&](const char* picture) {
        Look(picture, chimney, {400, -800, 250}, {0, 0, 120}, 0.35);
        return std::ranges::count_if(Read().pixels, [](D3DCOLOR pixel) { return (pixel >> 16 & 255) > 110; });
    };
    const auto atOnce = countSmoke("smoke_at_once.png");
    Wait(20);
    // The first picture was taken before any waiting, and it must already show more than half as
    // much smoke as the one 20 seconds later.
    EXPECT_GT(atOnce, countSmoke("smoke.png") / 2) << "it has smoked for long";
    // The sun's direction is set to the way from the planet's centre up to the chimney, which
    // makes it night there. The smoke must then be dark too, so few pixels may have a green above
    // 100.
    game->world->FindLocationSystem("Alba")->SunDirection = Normalized(chimney.GetPosition().ToFloat());
    Look("smoke_at_night.png", chimney, {400, -800, 250}, {0, 0, 120}, 0.35);
    int bright = 0;
    for (const D3DCOLOR pixel : Read().pixels)
        bright += (pixel >> 8 & 255) > 100;
    EXPECT_LT(bright, 2000) << "only the chimney itself is lit here";
}
