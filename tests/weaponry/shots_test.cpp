/*
 * Fires weapons on a small battlefield and judges them by the events posted, the ammunition left
 * and the places of rockets. Tests add ships at places given by field->At, often without physics
 * so that they stay put, and let Fight run the clock. The function given to Fight runs as time
 * passes and ends the fight early by returning true. On a ship with three weapons, 0 and 1 are the
 * guns and 2 is the launcher.
 */
#include "engine/render/scene_lights.h"
#include "objects/location.h"
#include "ships/ship_parts.h"
#include "tests/ai/fights.h"
#include "weaponry/launcher.h"
#include "weaponry/splash.h"
#include "weaponry/weapon_kinds.h"
#include "weaponry/weapons.h"

// Guns and launchers of the game's own ships.

namespace {

// Lets one test use several fresh fields. The test framework calls SetUp and TearDown around a
// test, and ShootAtPassing calls them again inside it; isSetUp turns a repeated call into nothing,
// so a field is neither built nor taken down twice.
class Gunnery : public Fights {
protected:
    // Fires at what passes by, as somebody does who knows where it will be. Gives what that costs the target.
    double ShootAtPassing(const char* weapon, Weapon::Kind kind, double frames) {
        SetUp();
        // The length of a step is what the runs differ in: 20 frames give 0.05 seconds, 200 give
        // 0.005.
        field->game.clock.fixedStep = static_cast<float>(1 / frames);
        Ship& target = field->Add("Ship Mule", "Target", Enemy, field->At(0, 0, 900));
        // The weapon under test goes into both gun slots or into the launcher, and the rest is
        // filled with a fixed choice. So for a launcher, promised tells of the Stilet and not of
        // the launcher.
        const char* const gun = kind == Weapon::Primary ? weapon : "Stilet";
        Ship& shooter = field->Add("Ship Kestrel", "Shooter", Friend, field->At(0, 0, 0), "", 3,
                                   {gun, gun, kind == Weapon::Secondary ? weapon : "Hornet"});
        target.SetPhysicsEnabled(false);
        shooter.SetPhysicsEnabled(false);
        Weapons& weapons = shooter.GetWeapons();
        weapons.SetTargetAll(&target);
        weapons.StartLockSecondary();
        promised = GetDamagePerSecond(*weapons[0].GetInfo());
        const N5mVector motion{90, 0, 0};
        for (double time = 0; time < 12; time += 1 / frames) {
            // Without physics the target moves only by this line: from x = -540 at the start,
            // through 0 after 6 seconds, to 540 at the end. Its velocity has to be told
            // separately.
            target.SetPosition(field->At(90 * (time - 6), 0, 900));
            target.SetVelocity(motion);
            // Refilled before each shot, so that the result shows the weapon and not how long the
            // power lasts.
            shooter.GetParts().power.energy = 66;
            if (kind == Weapon::Secondary) {
                weapons.Fire(ShotTarget(&target), kind);
            } else {
                // Aims ahead by the time the shot needs. At 900 metres and a speed of 450 that is
                // 2 seconds, so 180 metres ahead. A weapon that reports no speed aims straight at
                // the target, which also avoids a division by zero.
                const double away = (target.GetPosition() - shooter.GetPosition()).Length();
                const float speed = weapons[0].GetShotSpeed(),
                            flight = speed > 0 ? static_cast<float>(away) / speed : 0;
                weapons.Fire(ShotTarget(target.GetPosition() + Widen(motion * flight)), kind);
            }
            field->Step();
        }
        // Has to be summed before TearDown, as the events belong to the field's own script
        // machine.
        double taken = 0;
        for (const N5cHandle& event : field->game.vm->PostedEvents())
            if (event.Member("type").GetString() == "ShipHit")
                taken += event.Member("damage").GetNumber();
        TearDown();
        return taken;
    }
    double promised = 0; // by the shop, of the gun that fired last

private:
    void SetUp() override {
        if (!std::exchange(isSetUp, true))
            Fights::SetUp();
    }
    void TearDown() override {
        if (std::exchange(isSetUp, false))
            Fights::TearDown();
    }

    bool isSetUp = false;
};

} // namespace

TEST_F(Gunnery, HurtsAsMuchAtAnyFrameRate) {
    double share = 0; // of what is promised, in this armour
    for (const auto& [weapon, kind] : {std::pair{"Stilet", Weapon::Primary},
                                       {"Talon", Weapon::Primary},
                                       {"Rattle", Weapon::Primary},
                                       {"Anvil", Weapon::Primary},
                                       {"Wasp", Weapon::Secondary},
                                       {"Hornet", Weapon::Secondary}}) {
        const double usual = ShootAtPassing(weapon, kind, 60);
        EXPECT_GT(usual, 0) << weapon;
        // The first gun sets the measure for the others. If it does 300 where 50 a second is
        // promised, share is 6; a gun that promises 80 must then do between 360 and 600.
        share = share > 0 ? share : usual / promised;
        if (kind == Weapon::Primary) {
            EXPECT_NEAR(usual / promised / share, 1, 0.25) << weapon;
        }
        // Compared with the run at 60 frames: guns may differ by a tenth, rockets by a quarter.
        for (const double frames : {20, 200}) // where a rocket explodes is chance
            EXPECT_NEAR(ShootAtPassing(weapon, kind, frames) / usual, 1, kind == Weapon::Primary ? 0.1 : 0.25)
                << weapon << " at " << frames;
    }
}

TEST_F(Gunnery, LaunchesInPacksUntilNothingIsLeft) {
    Ship& target = field->Add("Ship Mule", "Target", Enemy, field->At(0, 0, 2000));
    Ship& ship =
        field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0), "", 3, {"Stilet", "Stilet", "Wasp"});
    target.SetPhysicsEnabled(false);
    ship.SetPhysicsEnabled(false);
    Weapon& launcher = ship.GetWeapons()[2];
    launcher.SetAmmo(6);
    std::vector<double> launches;
    field->Fight(20, [&] {
        // Counts a launch when less is left than the launches noted so far explain: with two
        // noted, 3 is less than 6 - 2. The check comes before Fire, so a launch is noted at the
        // next look, which the tolerance below allows for.
        if (launcher.GetAmmo() < 6 - static_cast<int>(launches.size()))
            launches.push_back(field->now);
        launcher.Fire(ShotTarget(&target));
        return false;
    });
    // Four leave a quarter of a second apart, then 6 seconds pass after the last of them: 6.75 + 6
    // = 12.75. The six rockets thus go as four and two.
    const double times[] = {6, 6.25, 6.5, 6.75, 12.75, 13}; // it reloads first
    ASSERT_EQ(launches.size(), std::size(times));
    for (std::size_t i = 0; i < std::size(times); ++i)
        EXPECT_NEAR(launches[i], times[i], 0.15);
    std::string told;
    for (const N5cHandle& event : field->game.vm->PostedEvents())
        told += event.Member("type").GetString() + " ";
    // Compares just the beginning, as more launches and their ends follow.
    EXPECT_TRUE(told.starts_with("SecondaryFired RocketFired SecondaryFired RocketFired ")) << told;
}

TEST_F(Gunnery, ShootsDownTheRocketsOfOthers) {
    // Runs the same attack with or without defenders and gives the number of hits. It builds its
    // own field each time, so events of one run do not count in the other.
    const auto countHits = [this](bool isDefended) {
        field = std::make_unique<Battlefield>();
        Ship& target = field->Add("Ship Mule", "Target", Friend, field->At(0, 0, 2500));
        Ship& enemy = field->Add("Ship Kestrel", "Enemy", Enemy, field->At(0, 0, 0), "", 3,
                                 {"Stilet", "Stilet", "Wasp"});
        target.SetPhysicsEnabled(false);
        enemy.SetPhysicsEnabled(false);
        // They stand at x = -150, -50 and 50, 300 metres in front of the target and so on the
        // rockets' way.
        for (int i = 0; isDefended && i < 3; ++i)
            field->Turn(field->Add("Ship Kestrel", ("Defender" + std::to_string(i)).c_str(), Friend,
                                   field->At(100 * i - 150, 60, 2200),
                                   "'RocketAttack', {'Emmitor' => 'Enemy'}"));
        field->Fight(45, [&] {
            enemy.GetWeapons().Fire(ShotTarget(&target), Weapon::Secondary);
            return false;
        });
        // The count is the same with and without defenders, because a rocket that hits and one
        // that is shot down both end with this event.
        EXPECT_EQ(CountEvents("RocketDestroyed"), 24);
        // With the attacker gone, a second is enough for the defenders to report that their order
        // is done, once each.
        field->Remove(enemy);
        field->Fight(1);
        EXPECT_EQ(CountEvents("RocketAttack"), isDefended ? 3 : 0) << "nothing is left to do";
        const int hits = CountEvents("ShipHit");
        field.reset();
        return hits;
    };
    // make_unique builds the new field before the assignment lets go of the old one. Dropping the
    // old one first keeps two from existing at the same time.
    field.reset();
    const int hits = countHits(false);
    EXPECT_GE(hits, 24);
    // With 24 hits undefended, at most 16 may be left.
    EXPECT_LT(countHits(true), 0.7 * hits);
}

TEST_F(Gunnery, DropsNoBombsWhereNothingFalls) {
    Ship& ship =
        field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0), "", 3, {"Stilet", "Stilet", "Plum"});
    Weapon& bombs = ship.GetWeapons()[2];
    const int before = bombs.GetAmmo();
    // Tries for 20 seconds, so that the refusal is not just a launcher that is still getting
    // ready. A single success would end the fight early and show in the ammunition.
    field->Fight(20, [&] { return bombs.Fire({}); });
    EXPECT_FALSE(bombs.Fire({}));
    EXPECT_EQ(bombs.GetAmmo(), before);
    // Shows that it did not refuse for want of bombs.
    EXPECT_GT(before, 0);
}

// Seen from the side.
TEST_F(Gunnery, DropsBombsThatFallOnTheirNoses) {
    // Pulls downwards everywhere and reports the ground 3000 away wherever one asks, so a falling
    // bomb does not come near it.
    struct Planet : TarnLocation {
        float Radius() const override { return 6000; }
        float SurfaceDistance(const TVector<double>&, Collidable**) override { return 3000; }
        N5mVector Gravity(const TVector<double>&) const override { return {0, -10, 0}; }
    };
    field->game.starSystem = std::make_unique<Planet>();
    Ship& ship =
        field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0), "", 3, {"Stilet", "Stilet", "Plum"});
    ship.SetPhysicsEnabled(false);
    auto& bombs = dynamic_cast<Launcher&>(ship.GetWeapons()[2]);
    field->Fight(20, [&] {
        bombs.Fire({});
        return bombs.HasRockets();
    });
    // One bomb is enough. In the second that follows it falls about 5 metres and has time to turn.
    bombs.StopFiring();
    field->Fight(1);
    constexpr DWORD sky = 0xFFFF00FF;
    SetAmbientColor(1, 1, 1, 1);
    N5mMatrix projection;
    DevSetTransform(TransformProjection, N5mMatrix::PerspectiveFov(projection, 1, 1, 1, 100), 1);
    // Moves the world up by 6 and away by 6, which brings the fallen bomb in front of the eye.
    DevSetTransform(TransformView, TranslationMatrix({0, 6, 6}));
    DevSetTransform(TransformWorld, {});
    DevBeginScene();
    DevClear(ClearTarget | ClearDepth, sky);
    bombs.Draw(0, {});
    DevEndScene();
    const Picture picture = Read();
    picture.SavePng((before / "bomb.png").string().c_str()); // to be looked at
    // The box starts inside out, so the first pixel that is not sky sets all four sides. If
    // nothing is drawn, right - left stays at -64 and the check below fails.
    int left = 64, right = 0, top = 64, bottom = 0;
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x)
            if ((picture.At(x, y) & 0xFFFFFF) != (sky & 0xFFFFFF)) {
                left = std::min(left, x);
                right = std::max(right, x);
                top = std::min(top, y);
                bottom = std::max(bottom, y);
            }
    EXPECT_GT(right - left, 3);
    // The bomb must be more than one and a half times as tall as it is wide: at a width of 10,
    // taller than 15.
    EXPECT_GT(2 * (bottom - top), 3 * (right - left));
    field->game.starSystem.reset();
}

// Whoever fired it hears of it twice: that it has hit, and that he was hit.
TEST_F(Gunnery, HurtsItsOwnerOnce) {
    Ship& ship =
        field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0), "", 3, {"Stilet", "Stilet", "Plum"});
    // The blast is set right where the ship is, and the function returns false for it, which does
    // not spare it.
    SplashDamage(ship.GetWeapons()[2], ship.GetPosition(), [](const Collidable&) { return false; });
    EXPECT_EQ(CountEvents("ShipHit"), 1);
}

// Scripts would hear of one that is gone by then.
TEST_F(Gunnery, HurtsNobodyWhoLeavesTheWorld) {
    Ship& ship =
        field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0), "", 3, {"Stilet", "Stilet", "Plum"});
    // The ship is merely marked here and still stands in the blast, so it is the mark that must
    // spare it.
    ship.ScheduleRemoval();
    SplashDamage(ship.GetWeapons()[2], ship.GetPosition(), [](const Collidable&) { return false; });
    EXPECT_EQ(CountEvents("ShipHit"), 0);
}

TEST_F(Gunnery, IsNotLostByATorpedoThatIsShotBesideIt) {
    Ship& ship =
        field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0), "", 3, {"Stilet", "Stilet", "Mallet"});
    Ship& enemy = field->Add("Ship Scorpion", "Enemy", Enemy, field->At(0, 0, 3000));
    ship.SetPhysicsEnabled(false);
    auto& launcher = dynamic_cast<Launcher&>(ship.GetWeapons()[2]);
    // Launches a torpedo, moves the ship to it after the given time and lets the enemy hit the
    // torpedo there. The ship is then as close as can be, so whether it suffers depends on the
    // torpedo alone.
    const auto shootDownAfter = [&](float seconds) {
        launcher.FireRemote(ShotTarget(field->At(0, 0, 2000)));
        field->Fight(seconds);
        LiveObject* const torpedo = launcher.GetRocket(0);
        ASSERT_TRUE(torpedo);
        ship.SetPosition(torpedo->GetPosition()); // he follows it
        dynamic_cast<Collidable&>(*torpedo).OnHit({&enemy, &enemy.GetWeapons()[0], {}});
        field->Fight(0.1f);
        EXPECT_FALSE(launcher.GetRocket(0));
    };
    shootDownAfter(0.5f);
    // Events add up over both shots, so the 1 expected below comes from the second shot alone.
    EXPECT_EQ(CountEvents("ShipHit"), 0);
    shootDownAfter(3);
    EXPECT_EQ(CountEvents("ShipHit"), 1) << "then it is live";
}

TEST_F(Gunnery, DoesNotMakeUpForAPause) {
    Ship& target = field->Add("Ship Mule", "Target", Enemy, field->At(0, 0, 900));
    Ship& ship = field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0), "", 3, {"Talon"});
    target.SetPhysicsEnabled(false);
    ship.SetPhysicsEnabled(false);
    const auto fire = [&] { // as another machine tells it
        ship.GetWeapons()[0].FireRemote(ShotTarget(&target));
        field->Fight(4);
    };
    // The first shot comes right after the standstill and must not do damage for the time that was
    // lost. The second, with the clock running as usual, shows that the same shot does hit.
    field->game.clock.StandStill();
    fire();
    EXPECT_EQ(CountEvents("ShipHit"), 0);
    fire();
    EXPECT_EQ(CountEvents("ShipHit"), 1);
}

TEST_F(Gunnery, ShowsNoRocketThatWasGoneBeforeAPauseEnded) {
    Ship& ship =
        field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0), "", 3, {"Stilet", "Stilet", "Wasp"});
    ship.SetPhysicsEnabled(false);
    auto& launcher = dynamic_cast<Launcher&>(ship.GetWeapons()[2]);
    // Gives the count after the launch, by which EndRocket is later told which rocket is meant.
    const auto fire = [&] { // as another machine tells it
        launcher.FireRemote(ShotTarget(field->At(0, 0, 2000)));
        return launcher.shotCount;
    };
    const std::uint32_t early = fire();
    field->Fight(0.5);
    field->game.clock.StandStill();
    // Fired and ended without a step in between, so it must not appear: the one still counted is
    // the early rocket.
    launcher.EndRocket(fire());
    EXPECT_EQ(launcher.GetLiveRocketCount(), 1);
    launcher.EndRocket(early);
    EXPECT_EQ(launcher.GetLiveRocketCount(), 1) << "it explodes where it was seen last";
    fire();
    field->Fight(0.5);
    EXPECT_EQ(launcher.GetLiveRocketCount(), 1) << "the last one flies on";
    // The early rocket reports its end; the one that came and went during the pause does not.
    EXPECT_EQ(CountEvents("RocketDestroyed"), 1);
}

TEST_F(Gunnery, EndsWhatFliesWhenThereIsPeace) {
    for (const char* weapon : {"Wasp", "Hornet", "Mallet"})
        for (const bool isPeace : {false, true}) {
            // The field is kept for all six runs, so hits are compared with the count before the
            // shot, and both ships are removed after each run.
            Ship& target = field->Add("Ship Mule", "Target", Enemy, field->At(0, -9, 1500));
            Ship& ship = field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0), "", 3,
                                    {"Stilet", "Stilet", weapon});
            target.SetPhysicsEnabled(false);
            ship.SetPhysicsEnabled(false);
            const int before = CountEvents("ShipHit");
            ship.GetWeapons()[2].FireRemote(ShotTarget(&target)); // at once
            // The weapon has to be in the air before peace comes, as this is about what already
            // flies. The run without peace shows that the same shot would have hit.
            field->Fight(1);
            if (isPeace)
                target.GetDescription()->Hostility = Neutral;
            field->Fight(20);
            EXPECT_EQ(CountEvents("ShipHit") > before, !isPeace) << weapon;
            field->Remove(ship);
            field->Remove(target);
        }
}

// It goes on to where the target was.
TEST_F(Gunnery, FliesOnWhenItsTargetIsGone) {
    Ship& target = field->Add("Ship Mule", "Target", Enemy, field->At(0, 0, 2200));
    Ship& ship =
        field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0), "", 3, {"Stilet", "Stilet", "Wasp"});
    ship.SetPhysicsEnabled(false);
    Weapon& launcher = ship.GetWeapons()[2];
    // With a single rocket, index 0 below can mean no other.
    launcher.SetAmmo(1);
    TVector<double> before, now;
    float size = 0;
    // Waits until the rocket is well on its way, with the target still there to be aimed at.
    field->Fight(10, [&] {
        launcher.Fire(ShotTarget(&target));
        return launcher.GetRocketPose(0, before, size) && before.z > 500;
    });
    launcher.StopFiring();
    field->Remove(target);
    double longest = 0;
    field->Fight(10, [&] {
        const bool flies = launcher.GetRocketPose(0, now, size);
        // exchange stores the new place and gives back the last one, so this is the step of one
        // frame. When the rocket is gone it counts as 0 and before keeps the last place.
        longest = std::max(longest, flies ? (now - std::exchange(before, now)).Length() : 0);
        return !flies;
    });
    EXPECT_GT(longest, 1);
    // A rocket that lost its aim and sprang back to the origin would show as a step of 500 or
    // more.
    EXPECT_LT(longest, 50) << "metres in a frame";
    EXPECT_GT(before.z, 1000);
}

TEST_F(Gunnery, MissesWhoeverThrowsDecoys) {
    // Counts the fights, out of ten with different seeds, in which the target was hit at least
    // once; several hits in one fight add just 1.
    const auto countHits = [this](const char* decoys) {
        int hits = 0;
        for (std::uint32_t seed = 1; seed <= 10; ++seed) {
            field = std::make_unique<Battlefield>();
            SeedRandom(seed);
            Ship& target = field->Add("Ship Kestrel", "Target", Enemy, field->At(0, 0, 2500), "", 3,
                                      {"Stilet", "Stilet", decoys});
            Ship& ship = field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0));
            target.SetPhysicsEnabled(false);
            ship.SetPhysicsEnabled(false);
            ship.GetWeapons()[2].SetAmmo(1);
            ship.GetWeapons().StartLockSecondary();
            field->Fight(15, [&] {
                ship.GetWeapons().Fire(ShotTarget(&target), Weapon::Secondary);
                // Decoys are thrown when the target notices a missile, not all the time.
                if (target.HasGuidedMissiles())
                    target.GetWeapons().Fire({}, Weapon::Secondary);
                return false;
            });
            hits += CountEvents("ShipHit") > 0;
            field.reset();
        }
        return hits;
    };
    field.reset();
    // A gun in the place of the decoys gives the comparison: without them every missile hits. With
    // them at least two of ten must miss.
    EXPECT_EQ(countHits("Stilet"), 10);
    EXPECT_LT(countHits("Glitter"), 9);
}

// The next one is far behind it, and tells nobody.
TEST_F(Gunnery, WarnsWhoeverAMissileIsAboutToHit) {
    Ship& target = field->Add("Ship Mule", "Target", Enemy, field->At(0, 0, 7000));
    Ship& ship = field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0));
    target.SetPhysicsEnabled(false);
    ship.SetPhysicsEnabled(false);
    ship.GetWeapons().StartLockSecondary();
    int close = 0, unnoticed = 0;
    field->Fight(25, [&] {
        ship.GetWeapons().Fire(ShotTarget(&target), Weapon::Secondary);
        TVector<double> place;
        float size = 0;
        constexpr double soon = 1800; // metres: in less than three seconds
        // Looks at the first rocket alone, and only when it is close enough that a warning is due.
        if (ship.GetWeapons()[2].GetRocketPose(0, place, size) &&
            (target.GetPosition() - place).Length() < soon) {
            ++close;
            unnoticed += !target.HasGuidedMissiles();
        }
        return false;
    });
    // Without this the test would also pass if no missile ever came near.
    EXPECT_GT(close, 0);
    EXPECT_EQ(unnoticed, 0);
}

// Nor does a player.
TEST_F(Gunnery, FiresNoMissileAtSomebodyElse) {
    Ship& first = field->Add("Ship Mule", "First", Enemy, field->At(0, 0, 4000));
    Ship& comrade = field->Add("Ship Mule", "Comrade", Friend, field->At(300, 0, 4000));
    Ship& pilots = field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0));
    // The first ship serves to get a record. It is taken out again, and a ship that calls itself
    // the player's enters with the same record.
    dmShip& record = *pilots.GetShipRecord();
    field->game.RemoveTask(&pilots);
    struct PlayersShip : Ship {
        using Ship::Ship;
        bool IsPlayer() const override { return true; }
    };
    Ship& ship = field->Enter<PlayersShip>(record, field->At(0, 0, 0));
    field->Add("Ship Mule", "Below", Enemy, field->At(0, -3000, 900)).SetPhysicsEnabled(false);
    for (Ship* each : {&first, &comrade, &ship})
        each->SetPhysicsEnabled(false);
    Weapon& launcher = ship.GetWeapons()[2];
    launcher.StartLock();
    const int before = launcher.GetAmmo();
    // Makes a function for Fight that fires at the given ship and ends the fight as soon as
    // anything has left the launcher.
    const auto fireAt = [&](Ship& target) {
        return [&] {
            launcher.Fire(ShotTarget(&target));
            return launcher.GetAmmo() < before;
        };
    };
    field->Fight(10, fireAt(first));
    ASSERT_EQ(launcher.GetAmmo(), before - 1);
    // The result is ignored here: one missile is already gone, so it would be true at once and end
    // the fight before the launcher had its chance.
    field->Fight(10, [&] {
        fireAt(comrade)();
        return false;
    });
    EXPECT_EQ(launcher.GetAmmo(), before - 1);
}

// Of whomever the beam hits, and of those whom it passes by.
TEST_F(Gunnery, TakesThePowerOfPhotonEngines) {
    // One stands in the beam, one 200 metres beside it and one 1500 above it, out of its reach.
    // Their physics stay on, since their speed is measured later.
    Ship &struck = field->Add("Ship Kestrel", "Struck", Enemy, field->At(0, 0, 1500)),
         &beside = field->Add("Ship Kestrel", "Beside", Enemy, field->At(200, 0, 1200)),
         &away = field->Add("Ship Kestrel", "Away", Enemy, field->At(0, 1500, 1500));
    Ship& ship =
        field->Add("Ship Kestrel", "Ship", Friend, field->At(0, 0, 0), "", 3, {"Damper", "Damper", "Hornet"});
    ship.SetPhysicsEnabled(false);
    field->Fight(3.3, [&] {
        ship.GetParts().power.energy = 66;
        ship.GetWeapons()[0].Fire(ShotTarget(&struck));
        return false;
    });
    ship.GetWeapons().StopAll();
    // The goal is so far off that all three would use their fastest engine to get there.
    for (Ship* each : {&struck, &beside, &away})
        Order(*each, "'FlyPath', {'Points' => {vector(0, 10000000, 9000000)}}");
    field->Fight(2.7);
    constexpr float planetary = 400; // metres per second: what the other engine can do
    EXPECT_LT(struck.GetSpeed(), planetary);
    EXPECT_LT(beside.GetSpeed(), planetary);
    // The untouched ship shows that the time is enough to exceed this speed, so the other two are
    // slow because of the beam.
    EXPECT_GT(away.GetSpeed(), planetary);
}
