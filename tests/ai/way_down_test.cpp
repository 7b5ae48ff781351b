#include "tests/ai/space.h"

#include <filesystem>

// Through the air of a planet, down to its ground and up again.

namespace {

class WaysDown : public PilotsSpace, public testing::WithParamInterface<int> {
protected:
    // As it flies in the game, with feet and a nose.
    template <class Class = Ship>
    Class& AddKind(const std::string& kind, const TVector<double>& place) {
        std::filesystem::create_directory(kind);
        for (const char* file : {"arcade.ini", "simulator.ini"})
            std::filesystem::copy_file(CONTENT_FOLDER "/files/Models/" + kind + "/" + file, kind + "/" + file,
                                       std::filesystem::copy_options::overwrite_existing);
        fighter = &AddType((kind + "/ship").c_str(),
                           "[Ship]\nDimentionsX=16\nDimentionsY=6\nDimentionsZ=20\n"
                           "Point0X=-3\nPoint0Y=-3\nPoint0Z=-3\nPoint1X=3\nPoint1Y=-3\nPoint1Z=-3\n"
                           "Point2X=0\nPoint2Y=-3\nPoint2Z=6\nPoint3X=0\nPoint3Y=0\nPoint3Z=9\n");
        return AddPilot<Class>((kind + std::to_string(++count)).c_str(), place);
    }

    // Seconds until it is higher or lower than that, or has done what it was told.
    double FlyTo(const Ship& ship, double height) {
        const auto isAbove = [&] { return ship.GetPosition().Length() > Ground + height; };
        const bool goesDown = isAbove();
        double time = 0;
        FlyAt(GetParam(), 300, [&] {
            time += 1.0 / GetParam();
            return isAbove() == goesDown && const_cast<Ship&>(ship).GetAI().GetTaskCount() > 0;
        });
        return time;
    }

    int count = 0;
};

struct OwnShip : Ship {
    using Ship::Ship;
    bool IsPlayer() const override { return true; }
    bool IsComputerControlled() const override { return GetAI().GetTaskCount() > 0; }
};

} // namespace

TEST_P(WaysDown, TakeAMinuteInEveryShip) {
    for (const char* kind : {"Kestrel", "Scorpion", "Goshawk", "Pelican", "Mule"}) {
        SCOPED_TRACE(kind);
        Ship& ship = AddKind(kind, At(0, 0, 0, Ground + Air));
        Order(ship, "'LandOnObject', {'Point' => vector(0,1,0.0005)}");
        TakeEvents();
        EXPECT_LT(FlyTo(ship, 1000), 60);
        FlyTo(ship, 0);
        EXPECT_EQ(TakeEvents(), "ShipLanded LandOnObject ");
        EXPECT_EQ(ship.GetDamageRatio(), 0);
        ship.GetAI().FlyToPoint(At(0, 0, 0, Ground + 3 * Air));
        EXPECT_LT(FlyTo(ship, Air), 100);
        game.DeleteAllTasks();
    }
}

TEST_P(WaysDown, EndSoftlyWithoutAnOrbitalEngine) {
    Ship& ship = AddKind("Kestrel", At(0, 0, 0, Ground + 60'000));
    Order(ship, "'LandOnObject', {'Point' => vector(0,1,0.0005)}");
    FlyTo(ship, 5000);
    EXPECT_GT(ship.GetSpeed(), 500);
    ship.SetSystemDamaged(OrbitalEngines, true);
    FlyTo(ship, 0);
    EXPECT_TRUE(ship.HasCollidable());
    EXPECT_EQ(ship.GetDamageRatio(), 0);
}

// Through thin air, not just above the hills.
TEST_P(WaysDown, LeadAlsoFarAside) {
    Ship& ship = AddKind("Kestrel", At(0, 0, 0, Ground + 60'000));
    Order(ship, "'LandOnObject', {'Point' => vector(0,1,0.05)}");
    EXPECT_LT(FlyTo(ship, 1000), 240);
}

// He has time to pull up.
TEST_P(WaysDown, AreGivenBackToThePlayerSlowly) {
    for (const PhysicsMode mode : {PhysicsMode::Arcade, PhysicsMode::Simulator}) {
        auto& ship = AddKind<OwnShip>("Kestrel", At(0, 0, 0, Ground + 60'000));
        ship.SetPhysicsMode(PhysicsMode::Arcade);
        ship.GetAI().FlyToPoint(At(0, 0, 0, Ground + 100));
        FlyTo(ship, 5000);
        EXPECT_GT(ship.GetSpeed(), 500);
        ship.GetAI().CancelAllTasks();
        ship.SetPhysicsMode(mode);
        FlyAt(GetParam(), 2);
        EXPECT_LT(ship.GetSpeed(), 400);
        EXPECT_GT(ship.altitude, 3500);
        game.DeleteAllTasks();
    }
}

INSTANTIATE_TEST_SUITE_P(Frames, WaysDown, testing::Values(20, 60, 200));
