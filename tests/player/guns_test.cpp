/*
 * Tests what the triggers, the turrets, the rockets and the sight do for a pilot, without playing
 * the whole game. Sit puts him into a ship with the named weapons, Fly lets time pass, and then
 * the state of the weapons is read. Equipment and the ship's own type are prepared before Sit. The
 * arithmetic of the sight is tested apart, with plain numbers and no ship.
 */
#include "tests/player/seat.h"

#include "ai/ai_ship.h"
#include "engine/sound/sound_system.h"
#include "game/input/action_bindings.h"
#include "objects/physics/body_frame.h"
#include "tests/sound/fixtures.h"

#include <memory>
#include <utility>

// One digit for each weapon in the order of the list, so that a whole choice is compared at once:
// "110010" means that the first, second and fifth are on.
static std::string ListChosen(const ShipTarn& ship) {
    std::string guns;
    for (int i = 0; i < ship.GetWeapons().Count(); ++i)
        guns += ship.GetWeapons()[i].IsActivated() ? '1' : '0';
    return guns;
}

TEST_F(Seat, ChoosesWeapons) {
    // The names don't tell guns from launchers, but the expected strings do: 0 to 3 follow
    // ChoosePrimary, 4 and 5 follow ChooseSecondary. The hidden one is number 3, which comes on
    // together with number 2.
    ShipTarn& ship = Sit({"gun", "gun", "gun", "hidden", "gun", "gun"});
    const auto chosen = [&] { return ListChosen(ship); };
    EXPECT_EQ(chosen(), "110010") << "a pair and one launcher, whatever was on before";
    ship.triggers.ChoosePrimary(1);
    EXPECT_EQ(chosen(), "001110");
    ship.triggers.ChoosePrimary(1);
    EXPECT_EQ(chosen(), "110010") << "the hidden one is never chosen by itself";
    ship.triggers.ChooseSecondary(1);
    EXPECT_EQ(chosen(), "110001");
    ship.triggers.ChooseSecondary(-1);
    EXPECT_EQ(chosen(), "110010");
}

// The last decoy, or a gun that fired with all others, would take away what he has chosen.
TEST_F(Seat, ChoosesAnotherWeaponOnlyForAChosenOneThatRanDry) {
    auto type = std::make_unique<dmWeaponInfo>();
    type->Name = "decoy";
    type->SubType = "CounterMissiles";
    world.AddEquipment(std::move(type));
    ShipTarn& ship = Sit({"gun", "gun", "gun", "gun", "gun", "decoy"});
    // A single round, so that one shot empties it.
    ship.GetWeapons()[5].SetAmmo(1);
    Fly(1);
    EXPECT_TRUE(ship.triggers.FireCounterMissile());
    EXPECT_EQ(ship.GetWeapons()[5].GetAmmo(), 0);
    // Gun 2 isn't among the chosen "110010", so its report must change nothing. Gun 0 is, and its
    // report moves the choice on to the next pair. The choice is read a frame after each report.
    ship.OnWeaponEmptied(ship.GetWeapons()[2]);
    Fly(Frame);
    EXPECT_EQ(ListChosen(ship), "110010");
    ship.OnWeaponEmptied(ship.GetWeapons()[0]);
    Fly(Frame);
    EXPECT_EQ(ListChosen(ship), "001110");
}

// Which chooses for itself, and has no use for torpedoes against ships.
TEST_F(Seat, HasItsWeaponsAgainAfterAFightByAutopilot) {
    ShipTarn& ship = Sit();
    // The loop plays the autopilot's part and leaves "111100", all guns and no launcher. Clearing
    // the tasks must bring back what the pilot had before the task was added.
    ship.GetAI().AddTask("DiscreteAttack");
    for (int i = 0; i < ship.GetWeapons().Count(); ++i)
        ship.GetWeapons()[i].SetActivated(ship.GetWeapons()[i].kind == Weapon::Primary);
    ship.GetAI().ClearTasks();
    EXPECT_EQ(ListChosen(ship), "110010");
}

// Below the ship first. Then it flies where the nose has pointed.
TEST_F(Seat, DropsTorpedoesBeforeTheyBurn) {
    auto type = std::make_unique<dmWeaponInfo>();
    type->Name = "torpedo";
    type->SubType = "Torpedo";
    type->Speed = 500;
    type->MaxLength = 6000;
    world.AddEquipment(std::move(type));
    ShipTarn& ship = Sit({"gun", "gun", "gun", "gun", "torpedo", "gun"});
    Weapon& launcher = ship.GetWeapons()[4];
    // Two rounds, so that one shot can be told from a launcher that emptied itself.
    launcher.SetAmmo(2);
    Fly(1);
    ship.triggers.Hold(Weapon::Secondary, true);
    Fly(Frame);
    ship.triggers.Hold(Weapon::Secondary, false);
    EXPECT_EQ(launcher.GetAmmo(), 1);
    // Gives the place of the first rocket in the ship's own axes: y below zero is under the ship,
    // z is ahead of it. The difference is taken in doubles and only then cut to floats, which
    // keeps it exact far from the origin.
    const auto fly = [&](double seconds) {
        Fly(seconds);
        TVector<double> place;
        float size = 0;
        EXPECT_TRUE(launcher.GetRocketPose(0, place, size));
        return ToBody(ship.GetOrientation(), (place - ship.GetPosition()).ToFloat());
    };
    // The first flight ends before the second begins, so burning is measured about 3.9 seconds
    // after the shot. At a speed of 500, three seconds give at most 1500, and the bound of 1000
    // leaves room for the drop and the start.
    const N5mVector dropped = fly(0.9), burning = fly(3);
    EXPECT_LT(dropped.y, -5);
    EXPECT_NEAR(dropped.z, 0, 1);
    EXPECT_NEAR(burning.y, -9.5f, 1);
    EXPECT_GT(burning.z, 1000);
}

// A rocket under way must go on when its ship explodes, and again when the ship is repaired.
TEST_F(Seat, LeavesItsRocketsBehind) {
    auto type = std::make_unique<dmWeaponInfo>();
    type->Name = "rocket";
    type->SubType = "Rockets";
    type->Collidable = true;
    type->Speed = 300;
    type->MaxLength = 6000;
    world.AddEquipment(std::move(type));
    N5sSystem sounds(IDirectSound8::Pulled);
    ShipTarn& ship = Sit({"gun", "gun", "gun", "gun", "rocket", "gun"});
    Weapon& launcher = ship.GetWeapons()[4];
    launcher.SetAmmo(9);
    Fly(1);
    ship.triggers.Hold(Weapon::Secondary, true);
    Fly(Frame);
    const int left = launcher.GetAmmo();
    // Measures the way in world coordinates, so the ship's own movement doesn't count. At a speed
    // of 300 a rocket could go 900 in three seconds, of which 200 are asked for.
    const auto fly = [&](double seconds) {
        TVector<double> before, after;
        float size = 0;
        EXPECT_TRUE(launcher.GetRocketPose(0, before, size));
        Fly(seconds);
        EXPECT_TRUE(launcher.GetRocketPose(0, after, size));
        return (after - before).Length();
    };
    // The trigger is still held here, so unchanged ammunition means that a wreck doesn't fire, and
    // not that nobody asked it to.
    ship.Explode();
    EXPECT_GT(fly(3), 200);
    EXPECT_EQ(launcher.GetAmmo(), left) << "it fires no more";
    ship.triggers.LetGo();
    ship.Repair();
    EXPECT_GT(fly(3), 200);
    // The tasks and the computer go while the local sound system still exists. The fixture's game
    // outlives it.
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
}

TEST_F(Seat, FightsFromATurretUntilTheEnd) {
    N5sSystem sounds(IDirectSound8::Pulled);
    ArmTurret();
    ShipTarn& ship = Sit();
    EXPECT_EQ(ship.sight.FindPost().weapon->port, 0);
    ASSERT_TRUE(ship.views.NextTower());
    EXPECT_EQ(ship.sight.FindPost().weapon->port, 6);
    EXPECT_EQ(ship.triggers.ListWeapons().size(), 1u);

    // A cast to a reference throws if the weapon is of another type, so the test can't go on with
    // a wrong gun.
    const auto& gun = dynamic_cast<const SilentGun&>(*ship.GetWeapons().FindByDescription(6));
    // The gunner's own AI is off, so the firing seen below comes from the player's trigger alone.
    // It stays held when he leaves the turret.
    record->TowerAIEnabled = 0;
    ship.triggers.Hold(Weapon::Primary, true);
    Fly(Frame);
    EXPECT_TRUE(gun.firing);
    ship.views.Next();
    Fly(Frame);
    EXPECT_FALSE(gun.firing) << "nobody sits there any more";
    ASSERT_TRUE(ship.views.NextTower());
    ship.SetVelocity(ToWorld(ship.GetOrientation(), {0, 0, 500}));
    ship.views.FollowSpeed(1);
    ship.Explode();
    EXPECT_TRUE(ship.views.ShowsWreck());
    EXPECT_EQ(ship.GetOutsideZoom(), 0) << "space would be wider than what flies in it";
    EXPECT_EQ(ship.observerType, ShipTarn::FromShip) << "else he saw a still picture";
    // The product of two view directions is 1 if they are the same. Below 0.9 they are more than
    // about 25 degrees apart.
    const N5mMatrix view = ship.GetViewMatrix();
    GameApp::OnAction(Action::MouseX, ActionMouseMoved, 20, 0, &game);
    EXPECT_LT(ship.GetViewMatrix().z.DotWith(view.z), 0.9f) << "he looks round his wreck";
    // Taken after the mouse has turned the view, so that the second comparison can't pass on the
    // mouse's turn.
    const N5mMatrix byMouse = ship.GetViewMatrix();
    GameApp::OnAction(Action::CameraObserve_Right, ActionPressed, 0, 0, &game);
    ship.views.Look(1);
    EXPECT_LT(ship.GetViewMatrix().z.DotWith(byMouse.z), 0.9f) << "also by a controller's hat";
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
}

TEST_F(Seat, LeavesNobodyElseTheGunThatThePlayerHas) {
    record->typeRecord = &AddType("twin", "[WeaponPorts]\nPort1Type=special\nPort1SpecialIndex=0\n"
                                          "Port2Type=special\nPort2SpecialIndex=1\n"
                                          "[Cannons]\nCannonName1=left\nMaxX1=360\nMaxZ1=90\n"
                                          "CannonName2=right\nMaxX2=360\nMaxZ2=90\n");
    dynamic_cast<dmWeaponInfo&>(*world.FindEquipment("gun")).ShieldDamageFactor = 1; // no gunner uses toys
    ShipTarn& ship = Sit();
    ASSERT_TRUE(ship.views.NextTower());
    ship.triggers.Hold(Weapon::Primary, true);
    Fly(Frame);
    const auto isFiring = [&](int port) {
        return dynamic_cast<const SilentGun&>(*ship.GetWeapons().FindByDescription(port)).firing;
    };
    EXPECT_TRUE(isFiring(0)) << "the other gunner has no target";

    // The enemy comes only now, because the check before needs a sky without targets.
    dmShip& enemy = AddRecord(AddType("pirate", ""), "Pirate");
    enemy.Hostility = Enemy;
    AddShip(enemy).SetPosition(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), {400, 0, 50})));
    // Gives the turret an angle that a gunner who aims at the enemy would change. It must stay
    // exactly as it is, since the player sits there.
    ship.GetMannedCannon()->TurnTower(-0.1f);
    const float angle = ship.GetMannedCannon()->GetTowerAngle();
    // The gunner of gun 1 may fight in the first round and not in the second. After the pilot's
    // attack has ended, that gun must follow the record again: firing with 1, silent with 0.
    for (const int fights : {1, 0}) {
        record->TowerAIEnabled = fights;
        ship.EnableTowerAI(true); // as a pilot does who attacks
        Fly(6);
        EXPECT_EQ(ship.GetMannedCannon()->GetTowerAngle(), angle);
        ship.EnableTowerAI(false); // and at the end
        Fly(Frame);
        EXPECT_EQ(isFiring(1), fights == 1);
    }
    game.DeleteAllTasks();
}

TEST(Sight, AimsWhereShotAndTargetMeet) {
    // The way leads from the shooter to the target, the velocity is the target's and the speed the
    // shot's. At equal speeds the squares of the time cancel out, and the equation left gives 1
    // second for the target that comes and -1 for the one that flees, which is no hit.
    const struct {
        N5mVector way, velocity;
        float speed;
        bool meets;
    } cases[] = {
        {{0, 0, 1000}, {100, 0, 0}, 500, true},  // across
        {{0, 0, 1000}, {0, 0, -500}, 500, true}, // as fast as the shot, towards it
        {{0, 0, 1000}, {0, 0, 500}, 500, false}, // and away from it
        {{0, 0, 1000}, {0, 0, 600}, 500, false}, // faster
        {{300, 0, 0}, {0, -200, 40}, 500, true},
    };
    for (const auto& [way, velocity, speed, meets] : cases) {
        N5mVector place;
        ASSERT_EQ(PredictHit(way, velocity, speed, place), meets) << velocity.z;
        if (!meets)
            continue;
        // The target's path gives the time, and the shot must cover its own distance in the same
        // time. Across, for example, they meet after about 2.04 seconds near {204, 0, 1000}, some
        // 1021 away, which is 500 * 2.04.
        const float time = (place - way).Length() / velocity.Length();
        EXPECT_NEAR(place.Length(), speed * time, 0.5f);
    }
}

TEST(Sight, ShowsWhereToAimAtAnyFrameRate) {
    for (const int rate : {20, 60, 200}) {
        float lead = 0;
        // A fifth of a second at each rate, which is 4, 12 or 40 frames. A step that ignored the
        // length of a frame would give a different lead at each.
        for (int i = 0; i < rate / 5; ++i)
            lead = FadeLead(lead, true, 1.0f / static_cast<float>(rate));
        EXPECT_GT(lead, 0.95f) << rate;
    }
}

TEST_F(Seat, IsHurtAsTheDifficultySays) {
    ShipTarn& ship = Sit();
    // The damage of 10 is divided by the coefficient: 10 / 2 is 5, and 10 / 0.5 is 20. The hit
    // posts an event, and the last one posted is read.
    for (const auto& [armour, damage] : {std::pair{2.0f, 5.0}, {0.5f, 20.0}}) {
        ship.armourCoef = armour;
        Weapon& weapon = ship.GetWeapons()[0];
        weapon.SetDamageFactor(1);
        ship.OnHit({nullptr, &weapon, {}, 10, {}, weapon.GetInfo()});
        EXPECT_EQ(game.vm->PostedEvents().back().Member("damage").GetNumber(), damage);
    }
}
