/*
 * Puts the shipped world and some bare records through saving, naming, selecting and the passing
 * of time. ContentWorld loads that world, and its Reload saves it as a script and loads this on
 * top of the world's own, as a saved game does. Objects belong to their locations: RemoveObject
 * hands one out and AddObject takes it. After a reload the tests therefore look objects up by name
 * again.
 */
#include "objects/physics_settings.h"
#include "tests/world/game_world.h"
#include "world/deposit.h"
#include "world/equipment.h"
#include "world/race.h"
#include "world/selection.h"
#include "world/ship.h"

namespace {

struct ContentWorld : GameWorld {
    ContentWorld() { world.Load(CONTENT_FOLDER "/files/World.n5c"); }

    void Reload() {
        WriteScript("saved.n5c", Save());
        world.Load(CONTENT_FOLDER "/files/World.n5c", "saved.n5c");
        EXPECT_EQ(errors, "");
    }
    dmLocation& Terna() { return *world.FindLocation("Terna"); }
    dmLocation& Shards() { return *world.FindLocation("Shards"); }
};

} // namespace

TEST(SavedWorld, LeavesOutWhatIsGoneAndKeepsWhatHasMoved) {
    ContentWorld game;
    // Nobody takes what RemoveObject returns, so Guard is destroyed here, while Prowler below is
    // handed on to another location.
    game.Terna().RemoveObject(game.world.FindObject("Guard"));
    // World.n5c creates Harbour again, so the save has to make sure that it is gone.
    game.world.FindObject("Harbour")->NeedSave = 0; // it explodes
    game.Terna().AddObject(game.Shards().RemoveObject(game.world.FindObject("Prowler")));
    // A gate that has moved isn't saved, so it is better off at its old place than nowhere.
    game.Terna().AddObject(game.Shards().RemoveObject(game.world.FindObject("Shards Gate")));
    auto gate = dmLocationObject::CreateByKind(ObjectKind::Gate);
    gate->Name = "Secret Gate";
    gate->NeedSave = 0;
    // A reload has to cope with the selected object going away.
    gate->SetSelected();
    game.Terna().AddObject(std::move(gate));
    auto race = std::make_unique<dmRace>();
    race->Name = "Cup";
    game.Terna().AddVirtualObject(std::move(race));

    // The second round saves a world that itself came from a save, and nothing may get lost or
    // come back on the way.
    for (int round = 0; round < 2; ++round) {
        game.Reload();
        EXPECT_EQ(game.world.FindObject("Guard"), nullptr);
        EXPECT_EQ(game.world.FindObject("Harbour"), nullptr);
        EXPECT_EQ(game.world.FindObject("Secret Gate"), nullptr);
        EXPECT_NE(game.Terna().FindObject("Prowler"), nullptr);
        EXPECT_EQ(game.Shards().FindObject("Prowler"), nullptr);
        EXPECT_NE(game.Shards().FindObject("Shards Gate"), nullptr);
        EXPECT_NE(game.Terna().FindVirtualObject("Cup"), nullptr);
    }
}

TEST(World, TellsTheLiveObjectsOfASave) {
    struct Listener : dmLocationObject::Events {
        void SaveState(dmLocationObject& object) override {
            log += "save ";
            // SaveState comes before the object is written, so this change has to show up in the
            // saved text.
            object.Brand = "changed";
        }
        void AfterSave(dmLocationObject&) override { log += "saved "; }
        std::string log;
    } listener;

    ContentWorld game;
    game.world.Load(CONTENT_FOLDER "/files/World.n5c");
    dmLocationObject* guard = game.world.FindObject("Guard");
    guard->events = &listener;
    EXPECT_NE(game.Save().find("'Brand' => 'changed'"), std::string::npos);
    // Detached first, so that nothing the removal might send gets into the log.
    guard->events = nullptr;
    game.Terna().RemoveObject(guard);
    EXPECT_EQ(listener.log, "save saved ");
}

TEST(World, NamesAndPaths) {
    ContentWorld game;
    for (const char* name : {"ship_0", "ship_1"})
        game.world.AddUsedName(name);
    // A name that was handed out counts as used: ship_2 is free the first time and taken the
    // second.
    EXPECT_EQ(game.world.MakeUniqueName("ship"), "ship_2");
    EXPECT_EQ(game.world.MakeUniqueName("ship"), "ship_3");
    EXPECT_EQ(game.world.MakeUniqueName(std::string(600, 'x')).Length(), 511u);
    EXPECT_EQ(*game.world.FindGateLink("Terna Gate"), "Shards Gate");
    EXPECT_EQ(game.world.FindGateLink("terna gate"), nullptr);
    EXPECT_EQ(game.world.FindPlanet("Shards"), nullptr);

    int system, location, index;
    game.world.FindObject("Prowler")->GetIndexPath(&system, &location, &index);
    EXPECT_TRUE(system == 0 && location == 1 && index == 0);
    // A ship in no location gets -1, and a null pointer leaves that value out.
    dmShip nowhere;
    nowhere.GetIndexPath(&system, nullptr, &index);
    EXPECT_TRUE(system == -1 && index == -1);
}

TEST(World, HasOneSelection) {
    ContentWorld game;
    dmLocationObject *guard = game.world.FindObject("Guard"), *prowler = game.world.FindObject("Prowler");
    SelectWorldObject(guard);
    SelectWorldObject(prowler);
    EXPECT_TRUE(!(guard->flags & dmLocationObject::WorldSelection) && GetSelectedWorldObject() == prowler);
    // Objects and points share the one selection: choosing either clears the other, the object's
    // flag included.
    SelectWorldPoint({1, 2, 3}, 4, "point", Enemy);
    EXPECT_EQ(prowler->flags & dmLocationObject::WorldSelection, 0u);
    EXPECT_EQ(GetSelectedWorldObject(), nullptr);
    ASSERT_NE(GetSelectedWorldPoint(), nullptr);
    EXPECT_EQ(GetSelectedWorldPoint()->name, "point");

    SelectWorldObject(guard);
    EXPECT_EQ(GetSelectedWorldPoint(), nullptr);
    // Clear destroys the selected guard, so the selection must not keep pointing at it.
    game.world.Clear();
    EXPECT_EQ(GetSelectedWorldObject(), nullptr);
}

TEST(Locations, KeepTime) {
    struct Clock : dmLocationVirtualObject {
        explicit Clock(std::string& log)
            : dmLocationVirtualObject(VirtualObjectKind::Race)
            , log(log) {}
        void Update(double elapsed, double) override {
            log += std::to_string(std::lround(elapsed * 10)) + " ";
        }
        std::string& log;
    };
    std::string log;
    dmAsteroid field;
    field.AddVirtualObject(std::make_unique<Clock>(log));
    // Of the five updates two reach the virtual object. The first tells it of no elapsed time, the
    // second of the 1.25 since then, and lround makes 13 of 12.5.
    for (const double time : {0.5, 1.0, 1.25, 2.25, 2.5})
        field.Update(time, 0.1f);
    EXPECT_EQ(log, "0 13 ");

    dmPlanet planet;
    planet.AngleRotationAroundAxis = 6.2f;
    planet.SpeedRotationAroundAxis = 1;
    planet.Update(0, 0.05f);
    EXPECT_EQ(planet.AngleRotationAroundAxis, 6.2f);
    SetGlobalPhysicsFlags(TurnWithPlanets);
    planet.Update(0, 0.1f);
    // 6.2 + 0.1 is 6.3, and taking off a full turn of 6.2832 leaves 0.0168.
    EXPECT_NEAR(planet.AngleRotationAroundAxis, 0.0168f, 1e-4);
    // The flags are global and would otherwise stay at TurnWithPlanets for the tests that follow.
    SetGlobalPhysicsFlags(0x22);
}

TEST(Races, DrawAWinner) {
    struct Listener : dmRace::RaceCallBacks {
        void WinnerDrawn(const N5String& name) override { winners.Add(name); }
        TArray<N5String> winners;
    } listener;
    dmRace race;
    race.listeners.Add(&listener);
    race.draw = dmRace::Requested;
    race.Update(0, 0.02);
    // The update that starts the countdown takes nothing off it. The next one uses up the 12
    // without naming a winner, and the one after that draws.
    EXPECT_TRUE(race.draw == dmRace::CountingDown && race.countdown == 12);
    race.Update(0, 12);
    EXPECT_TRUE(listener.winners.IsEmpty());
    race.Update(0, 0.02);
    ASSERT_EQ(listener.winners.Count(), 1u);
    EXPECT_GE(race.racers.IndexOf(listener.winners[0]), 0);
    EXPECT_EQ(race.draw, dmRace::Idle);
}

TEST(Ships, SwitchTheirUpgradesByClass) {
    dmUpgradeInfo stealth, radar;
    stealth.UpgradeClass = "Stealth";
    radar.UpgradeClass = "SuperRadar";
    dmShip ship;
    for (dmUpgradeInfo* type : {&stealth, &radar, &stealth})
        ship.Upgrades.Add().typeRecord = type;
    // HasStealth goes by the first upgrade of its class: the third one is a stealth that still
    // works, yet the answer is no.
    ship.Upgrades[0].Working = 0;
    EXPECT_TRUE(!ship.HasStealth() && ship.HasSuperRadar() && !ship.HasFuelTanks());
    ship.SetStealth(true);
    EXPECT_TRUE(ship.HasStealth());
    // Switching off reaches the second stealth too and leaves the radar alone.
    ship.SetStealth(false);
    EXPECT_TRUE(ship.Upgrades[2].Working == 0 && ship.HasSuperRadar());
}
