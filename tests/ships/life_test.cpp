/*
 * Runs ships in a ticking game, on records from the game's own world file, and checks that they
 * survive loading, flying, saving and rough handling. A ship belongs to the game's task list and
 * is also known to the solver, so one tick advances the application first and the physics after
 * it. Loading goes on beside the ticks, so a test that needs the finished model polls for it,
 * while the others work on ships that may be half loaded.
 */
#include "app/game_app.h"
#include "engine/core/random.h"
#include "engine/render/effect.h"
#include "engine/render/model_cache.h"
#include "engine/render/node.h"
#include "objects/physics/physics_solver.h"
#include "ships/ship_parts.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"
#include "world/ship.h"
#include "world/world.h"

#include <chrono>
#include <filesystem>
#include <thread>

namespace {

// Ships of the game's own world, loaded in the background as the game does it.
class WorldFleet : public Drawing {
protected:
    WorldFleet()
        : Drawing(512, 512) {}

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        LinkContent("Models");
        world = std::make_unique<dmWorld>(*game.vm);
        world->Load(CONTENT_FOLDER "/files/World.n5c");
    }
    // Ships were filled from records in the world, so the tasks go first, then the world, and the
    // shared models and effects after both.
    void TearDown() override {
        game.DeleteAllTasks();
        world.reset();
        ModelCache::Destroy();
        ReleaseAllEffects();
        Drawing::TearDown();
    }

    // The ship may still be loading when it is returned; wait for IsLoaded before relying on its
    // model.
    Ship& Add(dmShip& record) {
        auto* ship = new Ship(game);
        game.AddTask(ship);
        solver.AddPhysicalObject(ship);
        solver.AddCollidable(ship);
        ship->InitFromDescription(&record);
        return *ship;
    }

    // The application gets the running total of seconds, the clock and the solver get the step.
    // Twenty default ticks make one second.
    void Tick(float time = 0.05f) {
        game.clock.frameTime = time;
        game.N5aApplication::Tick(seconds += time);
        solver.Step(time);
    }

    GameApp game;
    ArcadeSolver solver;
    std::unique_ptr<dmWorld> world;
    double seconds = 0;
};

} // namespace

TEST_F(WorldFleet, LoadsWhileOthersFly) {
    Ship& ship = Add(dynamic_cast<dmShip&>(*world->FindObject("Guard")));
    // The sleep leaves time to the loader. The limit ends a hopeless wait after 100 seconds or
    // more instead of hanging.
    for (int frame = 0; !ship.IsLoaded() && frame < 100'000; ++frame) {
        Tick();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_TRUE(ship.IsLoaded());
    ASSERT_EQ(ship.GetDamageNodeCount(), 7);
    ship.Instantiate();
    ship.WaitForInstantiation();
    ship.GetAI().AddTask("Leave");
    const TVector<double> start = ship.GetPosition();
    // 100 ticks of 0.05 make 5 seconds, so the ship must average more than 80 units a second.
    for (int frame = 0; frame < 100; ++frame)
        Tick();
    EXPECT_GT((ship.GetPosition() - start).Length(), 400);

    // Its hull is met where it is, not at the sphere around it.
    ship.SetPosition({0, 0, 0});
    ship.SetOrientation({});
    const auto hits = [&](const TVector<double>& from, const TVector<double>& to) {
        RayHit hit;
        return ship.TestSegment(from, to, hit, AllCollisionKinds);
    };
    EXPECT_TRUE(hits({0, 20, 0}, {0, 0, 0}));
    EXPECT_TRUE(hits({5, 20, -4}, {5, -20, -4})) << "a wing";
    EXPECT_FALSE(hits({5, 20, 5}, {5, -20, 5})) << "beside the nose";
    // This segment starts inside the hull and leaves it, which must not count as a hit.
    EXPECT_FALSE(hits({0, 0, 0}, {0, 20, 0})) << "out of it";
}

TEST_F(WorldFleet, AreSavedWhereTheyAreWhileTheyLoad) {
    dmShip& record = dynamic_cast<dmShip&>(*world->FindObject("Guard"));
    Ship& ship = Add(record);
    // No tick runs before the save. An offset of 1000 against a tolerance of 0.01 shows that the
    // new place is stored, not the one from the record.
    const TVector<double> place = ship.GetPosition() + TVector<double>{1000, 0, 0};
    ship.SetPosition(place);
    ship.SaveState(record);
    EXPECT_LT((record.CentrePosition() - place).Length(), 0.01);
}

TEST_F(WorldFleet, BearsWhateverHappensAtOddMoments) {
    const dmShip& guard = dynamic_cast<dmShip&>(*world->FindObject("Guard"));
    std::vector<dmShip*> records;
    for (int i = 0; i < 30; ++i) {
        auto record = std::make_unique<dmShip>();
        record->Name = N5String::Format("Ship%d", i);
        record->typeRecord = guard.typeRecord;
        record->Altitude = 7'000'000 + 1000.0 * i;
        record->Weapons = guard.Weapons;
        records.push_back(static_cast<dmShip*>(guard.location->AddObject(std::move(record))));
    }
    SeedRandom(11);
    // Removing or destroying a ship may end it between rounds. A weak reference then yields null,
    // and the slot gets a new ship from the same record.
    std::vector<WeakReference<LiveObject>> ships(records.size());
    int destroyed = 0;
    for (int round = 0; round < 3000; ++round) {
        // The cast comes before the remainder, so the index can't be negative.
        const std::size_t i = static_cast<std::size_t>(RandomNumber()) % ships.size();
        auto* ship = static_cast<Ship*>(ships[i].Get());
        if (!ship) {
            ships[i] = &Add(*records[i]);
            continue;
        }
        switch (RandomNumber() % 9) {
        case 0:
            ship->Instantiate();
            break;
        case 1:
        case 2:
            ship->DamageAtPoint({0, 0, static_cast<float>(RandomNumber() % 20 - 10)}, 500, 0.3f);
            break;
        case 3:
            ship->SaveToDescription();
            ship->SaveState(*records[i]);
            break;
        case 4:
            ship->RemoveFromScene();
            break;
        case 5:
            ship->SetSystemDamaged(RandomNumber() % 25, RandomNumber() % 2);
            break;
        case 6:
            ship->InitFromDescription(records[i]);
            break;
        case 7:
            // Counted before Repair, which may undo the explosion.
            destroyed += ship->IsExploded();
            ship->Repair();
            break;
        case 8:
            if (round % 3 == 0)
                game.RemoveTask(ship);
            else
                ship->Destroy();
            break;
        }
        // About four random calls fall between two ticks, so they also meet states that no tick
        // has tidied up.
        if (round % 4 == 0)
            Tick();
    }
    // Without some real explosions the run would have proved little.
    EXPECT_GT(destroyed, 3);
}
