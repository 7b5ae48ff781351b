/*
 * Creates ships from a record of the game's own world and checks them together with their models,
 * the solver and saved files. The fixture loads effects, content and world in that order, and
 * AddGuard turns the record into a ship that is in the scene. The tests land and save such a ship,
 * share one model among several, create and remove ships at random, and shoot segments and spheres
 * at one. Ships refer to the world's records, so they go before the world is unloaded or loaded
 * again.
 */
#include "engine/core/random.h"
#include "engine/render/effect.h"
#include "engine/render/node.h"
#include "engine/script/storage.h"
#include "objects/object_loading.h"
#include "tests/objects/flying.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"
#include "world/equipment.h"
#include "world/ship.h"
#include "world/world.h"

#include <filesystem>

namespace {

// Ships of the game's own world.
class WorldShips : public Drawing, public Sky {
protected:
    // A ball of ground around the origin, with its radius in height. It is met only from outside:
    // a segment that starts below the surface or ends on or above it passes.
    struct GroundBelow : Collidable {
        bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                         CollisionKinds) override {
            const double from = start.Length() - height, to = end.Length() - height;
            if (from < 0 || to >= 0)
                return false;
            hit.collidable = this;
            // The heights at both ends give the share of the way: from 2 above to 1 below, the hit
            // lies two thirds along. One end is at or above the surface and the other below it, so
            // the divisor is never zero.
            hit.point = start + (end - start) * (from / (from - to));
            TVector<double> up;
            TVector<double>::GetNormalized(up, hit.point).ToFloat(hit.normal);
            return true;
        }
        double height = 0;
    };

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        LinkContent("Models");
        world = std::make_unique<dmWorld>(*game.vm);
        world->Load(WorldFile);
    }

    void TearDown() override {
        // The ships hold records of the world, so they end first. The world was made with the
        // game's script machine and goes before the base class tears down.
        game.DeleteAllTasks();
        world.reset();
        ReleaseAllEffects();
        Drawing::TearDown();
    }

    FlyingShip& AddGuard() {
        // The cast throws if the record is of another type. The description has to come first and
        // the model before Instantiate, which puts the loaded model into the scene. The reference
        // returned is good until the tasks are deleted.
        auto& record = dynamic_cast<dmShip&>(*world->FindObject("Guard"));
        FlyingShip& ship = AddShip(false, nullptr);
        ship.InitFromDescription(&record);
        ship.Load(record.typeRecord->Model);
        ship.Instantiate();
        return ship;
    }

    static std::vector<FlyingShip*> GetShips() {
        std::vector<FlyingShip*> ships;
        // Copies the list, so a caller may destroy ships while walking through the result. The
        // cast holds only as long as every ship in the list is a FlyingShip.
        for (DynamicShip* ship : AllCollection<DynamicShip>::Array)
            ships.push_back(static_cast<FlyingShip*>(ship));
        return ships;
    }

    const std::string WorldFile = CONTENT_FOLDER "/files/World.n5c";
    std::unique_ptr<dmWorld> world;
};

} // namespace

TEST_F(WorldShips, FlyLandAndTakeOffAndAreSavedWhereTheyAre) {
    FlyingShip* ship = &AddGuard();
    GroundBelow ground;
    // Puts the surface 300 below the ship, wherever the record places it.
    ground.height = ship->GetPosition().Length() - 300;
    solver.AddCollidable(&ground);
    const TVector<double> start = ship->GetPosition();
    // Captures the ship pointer by reference, so it flies the new ship after a reload. The
    // altitude is worked out from this test's ground in each call, as the ship cannot know of it.
    const auto fly = [&](int channel, double seconds) {
        Fly(seconds, [&] {
            ship->SetEngineOn(channel, true);
            ship->altitude = static_cast<float>(ship->GetPosition().Length() - ground.height);
        });
    };
    // Onto its feet first: the record has it look down.
    const N5mVector up = ship->GetLocalUp(), side = Cross(up, {0, 0, 1});
    // The axes are right, up and ahead. With up along Y, side is Y x Z = X and the third is X x Y
    // = Z, which is no turn at all.
    N5mMatrix frame{side, up, Cross(side, up), {}};
    ship->SetOrientation(N5mQuaternion().FromMatrix(frame));

    fly(FwdPlanetary, 4);
    EXPECT_GT((ship->GetPosition() - start).Length(), 400);
    fly(RevPlanetary, 4);
    fly(EngineDown, 20);
    EXPECT_EQ(ship->GetCollidable(), &ground);
    EXPECT_NEAR(ship->altitude, 1.92f, 0.3f) << "on its feet";

    const auto saveAndLoad = [&] {
        const TVector<double> place = ship->GetPosition();
        const float throttle = ship->GetEngine(FwdPlanetary).GetThrustFraction();
        // The ship must write itself into its record before the world is saved, and the world must
        // be saved before the tasks are deleted. The new ship then reads place and throttle from
        // the loaded record, and the outer pointer moves on to it.
        ship->SaveToDescription();
        ship->SaveState(*ship->GetDescription());
        Storage storage;
        world->Save(storage);
        WriteWholeFile("flight.n5c", storage.Text());
        game.DeleteAllTasks();
        world->Load(WorldFile, "flight.n5c");
        ship = &AddGuard();
        EXPECT_LT((ship->GetPosition() - place).Length(), 0.1);
        EXPECT_NEAR(ship->GetEngine(FwdPlanetary).GetThrustFraction(), throttle, 0.01f);
    };
    saveAndLoad();
    fly(EngineUp, 4);
    EXPECT_FALSE(ship->HasCollidable());
    EXPECT_GT(ship->altitude, 50);
    fly(FwdPlanetary, 1.5);
    saveAndLoad();
    // Read from the ship that was just loaded, so a speed above 100 can only have come through the
    // file. One more frame shows that it is also kept in flight.
    const N5mVector speed = ship->GetBodyVelocity();
    Fly(frameLength);
    EXPECT_NEAR(ship->GetBodyVelocity().z, speed.z, 1) << "it flies on";
    EXPECT_GT(speed.z, 100);
}

TEST_F(WorldShips, ShareTheirModelAsLongAsOneIsSeen) {
    FlyingShip &first = AddGuard(), &second = AddGuard(), &third = AddGuard();
    N5tNode* const model = first.GetModelNode();
    ASSERT_TRUE(model);
    EXPECT_EQ(second.GetModelNode(), model);
    EXPECT_TRUE(second.IsInScene());
    first.RemoveFromScene();
    // Leaving twice, or being put in twice and leaving once, must not take the model from the
    // second ship, which still shows it.
    first.RemoveFromScene();
    third.Instantiate(); // a second time
    third.RemoveFromScene();
    EXPECT_EQ(first.GetModelNode(), nullptr);
    EXPECT_TRUE(second.GetSceneNode());
    // Loading another type does not swap the model of a ship that is in the scene: it keeps the
    // shared one until it leaves.
    second.Load("Models/Station/Station.ini"); // another type while it is seen
    EXPECT_EQ(second.GetModelNode(), model);
    second.RemoveFromScene();
    EXPECT_EQ(first.GetSceneNode(), nullptr);
    first.Instantiate();
    EXPECT_TRUE(first.GetModelNode());
}

TEST_F(WorldShips, ComeAndGoWhileOthersFly) {
    auto& record = dynamic_cast<dmShip&>(*world->FindObject("Guard"));
    // A fixed seed makes the random course of the rounds the same in each run, so a failure can be
    // repeated.
    SeedRandom(3);
    int shown = 0;
    for (int round = 0; round < 500; ++round) {
        auto* ship = new FlyingShip(game, false);
        game.AddTask(ship);
        solver.AddPhysicalObject(ship);
        solver.AddCollidable(ship);
        ship->InitFromDescription(&record);
        ship->Load(record.typeRecord->Model);
        ship->RequestEngine(FwdPlanetary, true);

        for (FlyingShip* other : GetShips()) {
            other->Instantiate();
            shown += other->GetModelNode() != nullptr;
        }
        // The list cannot be empty, since a ship was added in this round. It is fetched anew
        // because earlier rounds may have removed any of them.
        FlyingShip& some = *GetShips()[RandomNumber() % GetShips().size()];
        DevBeginScene();
        some.RenderAt(some.GetPosition() - TVector<double>{0, 0, 500}, 0, {});
        DevEndScene();
        // One draw in four does nothing, so ships also pile up and are drawn again in later
        // rounds.
        switch (RandomNumber() % 4) {
        case 0:
            some.Destroy();
            break;
        case 1:
            some.RemoveFromScene();
            break;
        case 2:
            game.RemoveTask(&some);
            break;
        }
        // The qualified name calls the base class's Tick directly, even if the game overrides it.
        game.N5aApplication::Tick();
        solver.Step(frameLength);
        if (round % 100 == 0)
            game.DeleteAllTasks();
    }
    EXPECT_GT(shown, 500);
}

TEST_F(WorldShips, AreMetAtTheSphereAroundThem) {
    FlyingShip& ship = AddGuard();
    ship.SetPosition({1000, 0, 0});
    ship.SetOrientation({});
    ship.SetVelocity({0, 0, 5});
    const double radius = ship.GetModelNode()->radius;
    // The model's centre is relative to the ship. Adding the position is enough because the
    // orientation was reset above.
    TVector<double> centre;
    centre.SetFromFloat(ship.GetModelNode()->centre);
    centre += ship.GetPosition();
    const struct {
        const char* what;
        double from, to; // along X, in radii from the centre
        CollisionKinds kinds;
        bool hits;
    } cases[] = {
        {"into it", -3, 0, AllCollisionKinds, true},       {"short of it", -3, -2, AllCollisionKinds, false},
        {"out of it", -0.5, 3, AllCollisionKinds, false},  {"through it", -3, 3, CollidesAsShip, true},
        {"not for ships", -3, 0, CollidesAsGround, false},
    };
    for (const auto& [what, from, to, kinds, hits] : cases) {
        RayHit hit;
        const TVector<double> along{radius, 0, 0};
        // Distances are in radii, so the surface towards the start is at -1. Both -3 to 0 and -3
        // to 3 hit there, while -3 to -2 ends short of it. A segment that starts inside, at -0.5,
        // does not hit on its way out.
        EXPECT_EQ(ship.TestSegment(centre + along * from, centre + along * to, hit, kinds), hits) << what;
        if (!hits)
            continue;
        EXPECT_EQ(hit.collidable, &ship);
        EXPECT_LT((hit.point - (centre - along)).Length(), 0.01) << what;
        EXPECT_LT((hit.normal - N5mVector{-1, 0, 0}).Length(), 0.001f);
        EXPECT_EQ(hit.surfaceVelocity, (N5mVector{0, 0, 5}));
    }

    // Whoever flies near it keeps off, but not off a point that he must reach.
    TArray<TVector<double>> points;
    Collidable::Sweep sweep{centre - TVector<double>{100, 0, 0}, centre, nullptr, 20, nullptr};
    Collidable::SweepHit hit;
    // The flyer's own 20 is added to the ship's radius: the sweep stops at radius + 20 from the
    // centre, while the hit reports the ship's radius alone.
    ASSERT_TRUE(ship.TestSphere(sweep, hit));
    EXPECT_NEAR((hit.point - centre).Length(), radius + 20, 0.01);
    EXPECT_NEAR(hit.radius, radius, 0.01);
    // This point is only 10 from the centre, well within the usual distance. The sphere shrinks
    // until the sweep stops at 8, beyond the point, so the point can still be reached.
    points.Add(centre - TVector<double>{10, 0, 0});
    sweep.keepClear = &points;
    ASSERT_TRUE(ship.TestSphere(sweep, hit));
    EXPECT_NEAR((hit.point - centre).Length(), 8, 0.01);
    // Starting at 5 is already within those 8. The sweep then stops where it starts, with a radius
    // of 1.
    sweep.start = centre - TVector<double>{5, 0, 0};
    ASSERT_TRUE(ship.TestSphere(sweep, hit));
    EXPECT_EQ(hit.point, sweep.start);
    EXPECT_EQ(hit.radius, 1);
}
