#include "ai/wing_member.h"
#include "objects/storms.h"
#include "tests/ai/space.h"
#include "world/physics_flags.h"

#include <filesystem>
#include <tuple>

// Through the air of a planet, down to its ground and up again.

namespace {

struct Laden final : OwnShip {
    using OwnShip::OwnShip;
    float GetMass() const override { return 3 * OwnShip::GetMass(); }
};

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

    // Metres between them when it passed, or stopped.
    double FlyToward(Ship& ship, const Ship& goal, double seconds) {
        Order(ship, "'FlyToObject', {'Target' => '" + std::string(goal.GetDescription()->Name.View()) + "'}");
        double nearest = 1e9;
        FlyAt(GetParam(), seconds, [&] {
            nearest = std::min(nearest, (ship.GetPosition() - goal.GetPosition()).Length());
            return ship.GetAI().GetTaskCount() > 0;
        });
        return nearest;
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

// The player doesn't creep along the ground for a quarter of an hour.
TEST_P(WaysDown, LeadThroughSpaceToFarLand) {
    for (const double height : {10, 30'000}) {
        SCOPED_TRACE(height);
        auto& ship = AddKind<OwnShip>("Kestrel", At(0, 0, 0, Ground + height));
        Order(ship, "'LandOnObject', {'Point' => vector(0,1,0.04)}"); // 240 km
        FlyTo(ship, 95'000);
        EXPECT_GT(ship.GetPosition().Length(), Ground + 95'000);
        EXPECT_LT(FlyTo(ship, 1000), 160);
        EXPECT_LT((ship.GetPosition() - At(0, 0, 240'000, Ground)).Length(), 10'000);
        EXPECT_EQ(ship.GetDamageRatio(), 0);
        game.DeleteAllTasks();
    }
}

// Also when the goal hangs just below the top of the air, or just above it.
TEST_P(WaysDown, LeadThroughSpaceToTheTopOfTheAir) {
    for (const double height : {0.95 * Air, 1.05 * Air}) {
        SCOPED_TRACE(height);
        auto& ship = AddKind<OwnShip>("Kestrel", At(0, 0, 0, Ground + 10));
        ship.GetAI().FlyToPoint(At(0, 0, 300'000, Ground + height - 7500)); // the ground bends down
        FlyAt(GetParam(), 160, [&] { return ship.GetAI().GetTaskCount() > 0; });
        EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
        game.DeleteAllTasks();
    }
}

// Above a moon nothing would brake whoever came down as through air: he would shoot past for ever.
TEST_P(WaysDown, AreNoneWhereThereIsNoAir) {
    constexpr double radius = 900'000;
    auto moon = std::make_unique<Moon>(radius, 0);
    moon->description = &place;
    game.starSystem = std::move(moon);
    auto& ship = AddKind<OwnShip>("Kestrel", At(100'000, 0, 0, radius + 600'000));
    ship.GetAI().FlyToPoint(At(0, 0, 0, radius + 3000));
    FlyAt(GetParam(), 180, [&] { return ship.GetAI().GetTaskCount() > 0; });
    EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
}

// The straight way from one place in space to another may lead through the air, or through the planet.
TEST_P(WaysDown, AreNoShortCuts) {
    Ship& ship = AddKind("Kestrel", At(0, 0, 0, Ground + 1.1 * Air));
    const double angle = 0.35, far = Ground + 1.2 * Air;
    const TVector<double> goal = At(0, 0, far * std::sin(angle), far * std::cos(angle));
    const double whole = (goal - ship.GetPosition()).Length();
    ship.GetAI().FlyToPoint(goal);
    double lowest = Ground + Air;
    FlyAt(GetParam(), 60, [&] {
        lowest = std::min(lowest, ship.GetPosition().Length());
        return true;
    });
    EXPECT_EQ(lowest, Ground + Air);
    EXPECT_LT((ship.GetPosition() - goal).Length(), whole - 200'000);
}

// Which doesn't brake ships, but crushes them 25 kilometres above the clouds: from above he has to brake by
// himself, and from aside he must not take the straight way. To get out of it he has to turn first.
TEST_P(WaysDown, LeadIntoTheAirOfGiants) {
    static constexpr double radius = 42'000'000;
    struct Giant : Moon {
        using Moon::Moon;
        N5mVector AtmosphereDensity(const TVector<double>& place) const override {
            return {static_cast<float>(30 * std::exp((radius - place.Length()) / 8000)), 0, 0};
        }
    };
    for (const auto& [from, to, angle] : {std::tuple{200'000, 28'000, 0.0}, {30'000, 52'000, 0.05}}) {
        SCOPED_TRACE(from);
        auto giant = std::make_unique<Giant>(radius, 50);
        giant->description = &place;
        game.starSystem = std::move(giant);
        Ship& ship = AddKind("Mule", At(0, 0, 0, radius + from));
        ship.SetOrientation(N5mQuaternion().SetAxisAngle({1, 0, 0}, 1.5f)); // he looks down
        const double far = radius + to;
        ship.GetAI().FlyToPoint(At(0, 0, far * std::sin(angle), far * std::cos(angle)));
        double lowest = far;
        FlyAt(GetParam(), 600, [&] {
            lowest = std::min(lowest, ship.GetPosition().Length());
            return ship.GetAI().GetTaskCount() > 0;
        });
        EXPECT_GT(lowest, radius + 27'000);
        EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
        game.DeleteAllTasks();
    }
}

// Even if what he flies to comes to life a moment after him.
TEST_P(WaysDown, GoOnAfterLoading) {
    AddKind("Mule", At(0, 0, 0, Ground + 1000));
    Ship& ship = AddKind("Kestrel", At(0, 0, 0, Ground + 60'000));
    Order(ship, "'FlyToObject', {'Target' => 'Mule1'}");
    FlyTo(ship, 20'000);
    dmShip& record = *ship.GetShipRecord();
    ship.SaveState(record);
    ship.GetAI().SaveTasks();
    const float speed = ship.GetSpeed();
    const TVector<double> position = ship.GetPosition();
    game.DeleteAllTasks();
    Ship& loaded = AddShip<Ship>(record);
    loaded.SetPosition(position);
    FlyAt(GetParam(), 0.04);
    EXPECT_GT(speed, 1500);
    EXPECT_NEAR(loaded.GetSpeed(), speed, speed / 10);
}

// A saved game left him below the place from which he comes down. Laden freighters hung there for ever.
TEST_P(WaysDown, BeginAgainCloseToTheGround) {
    auto& ship = AddKind<Laden>("Mule", At(0, 0, 100, Ground + 300));
    Order(ship, "'LandOnObject', {'Point' => vector(0,1,0)}");
    FlyAt(GetParam(), 300, [&] { return ship.GetAI().GetTaskCount() > 0; });
    EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
}

// He gives the order as he shoots past, or is about to, and would fly back into it.
TEST_P(WaysDown, DontEndInWhomHeCantReachSlowly) {
    const Ship& goal = AddKind("Mule", At(0, 0, 0, Ground + 400'000));
    for (const float way : {-30'000, -6000, 15'000}) {
        Ship& ship = AddKind("Kestrel", At(0, 300, way, Ground + 400'000));
        ShipEngine& engine = ship.GetEngine(FwdOrbital);
        engine.current = engine.maximum;
        EXPECT_GT(FlyToward(ship, goal, 400), 200) << way;
        EXPECT_LT((ship.GetPosition() - goal.GetPosition()).Length(), 2000) << way;
        EXPECT_FALSE(ship.IsExploded());
    }
}

// Or he would fly back and forth there.
TEST_P(WaysDown, StopBesideWhoeverHangsInTheAir) {
    for (const int height : {4000, 15'000, 40'000}) {
        SCOPED_TRACE(height);
        AddKind("Kestrel", At(0, 0, 30'000, Ground + height));
        const std::string name = "Kestrel" + std::to_string(count);
        Ship& ship = AddKind("Mule", At(0, 0, 0, Ground + height));
        Order(ship, "'FlyToObject', {'Target' => '" + name + "', 'Radius' => 100}");
        FlyAt(GetParam(), 350, [&] { return ship.GetAI().GetTaskCount() > 0; });
        EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
        game.DeleteAllTasks();
    }
}

// Up there the air hardly brakes whoever comes from space: he would ram it.
TEST_P(WaysDown, EndSlowlyBesideWhatHangsHighUp) {
    for (const double height : {75'000, 100'000}) {
        SCOPED_TRACE(height);
        constexpr double angle = 0.06;
        const double far = Ground + height;
        const Ship& goal = AddKind("Mule", At(0, 0, far * std::sin(angle), far * std::cos(angle)));
        auto& ship = AddKind<OwnShip>("Kestrel", At(0, 0, 0, Ground + 300'000));
        EXPECT_GT(FlyToward(ship, goal, 200), 900);
        EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
        game.DeleteAllTasks();
    }
}

// It left the air too fast for what hangs just above that.
TEST_P(WaysDown, UpEndSlowlyAboveTheAir) {
    for (const double height : {115'000, 120'000}) {
        SCOPED_TRACE(height);
        const Ship& goal = AddKind("Mule", At(0, 0, 0, Ground + height));
        auto& ship = AddKind<OwnShip>("Kestrel", At(0, 0, 0, Ground + 30'000));
        EXPECT_GT(FlyToward(ship, goal, 200), 900);
        EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
        game.DeleteAllTasks();
    }
}

// Cargo may weigh more than the ship that carries it. Towards something large he braked with his afterburner
// on.
TEST_P(WaysDown, EndSlowlyWithHeavyCargo) {
    const struct {
        double height, start;
        float size;
    } cases[] = {{75'000, 1'000'000, 20}, {400'000, 1'000'000, 20}, {400'000, 420'000, 600}};
    for (const auto& [height, start, size] : cases) {
        SCOPED_TRACE(size);
        Hull hull(0, "hull", {}, size);
        Ship& goal = AddKind("Mule", At(0, 0, 0, Ground + height));
        goal.SetModel(&hull);
        auto& ship = AddKind<Laden>("Kestrel", At(0, 0, 0, Ground + start));
        EXPECT_GT(FlyToward(ship, goal, 250), size + 250);
        EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
        game.DeleteAllTasks();
    }
}

// A freighter is slow, and needs half a minute to stop when it is laden.
TEST_P(WaysDown, EndSlowlyCloseBesideWhatHangsInTheAir) {
    const Ship& goal = AddKind("Mule", At(0, 0, 15'000, Ground + 95'000));
    auto& ship = AddKind<Laden>("Mule", At(0, 0, 0, Ground + 5000));
    Order(ship, "'FlyToObject', {'Target' => '" + std::string(goal.GetDescription()->Name.View()) +
                    "', 'Hover' => true}");
    double nearest = 1e9;
    FlyAt(GetParam(), 200, [&] {
        nearest = std::min(nearest, (ship.GetPosition() - goal.GetPosition()).Length());
        return ship.GetAI().GetTaskCount() > 0;
    });
    EXPECT_GT(nearest, 30);
    EXPECT_EQ(ship.GetDamageRatio(), 0);
}

// The orbital engine drives it where its nose points, and that may take seconds to turn.
TEST_P(WaysDown, DontEndInTheGroundOfMoons) {
    constexpr double radius = 900'000;
    auto moon = std::make_unique<Moon>(radius, 0);
    moon->description = &place;
    game.starSystem = std::move(moon);
    auto& ship = AddKind<OwnShip>("Mule", At(0, 0, 0, radius + 8000));
    ship.SetOrientation(N5mQuaternion().SetAxisAngle({1, 0, 0}, M_PI / 3)); // it looks down
    ship.GetAI().FlyToPoint(At(0, 0, -90'000, radius + 8000));
    FlyAt(GetParam(), 200, [&] { return ship.GetAI().GetTaskCount() > 0; });
    EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
    EXPECT_EQ(ship.GetDamageRatio(), 0);
}

// The shortest turn to a new goal behind it leads through the ground.
TEST_P(WaysDown, TurnAboveTheGround) {
    constexpr double radius = 900'000;
    auto moon = std::make_unique<Moon>(radius, 0);
    moon->description = &place;
    game.starSystem = std::move(moon);
    auto& ship = AddKind<Laden>("Mule", At(0, 0, 0, radius + 38'000));
    ship.SetOrientation(N5mQuaternion().SetAxisAngle({1, 0, 0}, 0.25f)); // it looks down a little
    ship.GetEngine(FwdOrbital).current = 7000;
    ship.GetAI().FlyToPoint(At(0, 0, -230'000, radius));
    float lowest = 38'000;
    FlyAt(GetParam(), 30, [&] { return (lowest = std::min(lowest, ship.altitude)) > 0; });
    EXPECT_GT(lowest, 1000);
}

// A freighter that comes towards something large is sent elsewhere, and has to turn first.
TEST_P(WaysDown, LeadAwayFromWhatItWouldMeet) {
    constexpr float size = 300;
    Hull hull(0, "hull", {}, size);
    Ship& other = AddKind("Mule", At(0, 0, 0, Ground + 400'000));
    other.SetModel(&hull);
    Ship& ship = AddKind("Mule", At(3, 3, -800, Ground + 400'000));
    ship.GetEngine(FwdPlanetary).current = 50;
    ship.GetAI().FlyToPoint(At(0, 0, -50'000, Ground + 400'000));
    double nearest = 800;
    FlyAt(GetParam(), 20, [&] {
        nearest = std::min(nearest, (ship.GetPosition() - other.GetPosition()).Length());
        return true;
    });
    EXPECT_GT(nearest, size + ship.GetRadius());
    game.DeleteAllTasks();
}

// Along the horizon, not hundreds of kilometres above it.
TEST_P(WaysDown, KeepCloseToThePlanet) {
    auto& ship = AddKind<OwnShip>("Kestrel", At(0, 0, 0, Ground + 1.2 * Air));
    const double angle = 1, far = Ground + 1.2 * Air;
    ship.GetAI().FlyToPoint(At(0, 0, far * std::sin(angle), far * std::cos(angle)));
    double highest = 0;
    FlyAt(GetParam(), 950, [&] {
        highest = std::max(highest, ship.GetPosition().Length() - Ground);
        return ship.GetAI().GetTaskCount() > 0;
    });
    EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
    EXPECT_LT(highest, 1.3 * Air);
}

// He stood still in its heat, as if there were air that had to brake him.
TEST_P(WaysDown, LeadAwayFromStars) {
    struct Star final : Moon {
        using Moon::Moon;
        bool HasStar() const override { return true; }
        float Heat(const TVector<double>&) const override { return 0.9f; }
    };
    constexpr double radius = 40'000'000;
    auto star = std::make_unique<Star>(radius, 0);
    star->description = &place;
    game.starSystem = std::move(star);
    auto& ship = AddKind<OwnShip>("Kestrel", At(0, 0, 0, radius + 300'000));
    ship.GetAI().FlyToPoint(At(0, 0, 0, radius + 800'000));
    FlyAt(GetParam(), 120, [&] { return ship.GetAI().GetTaskCount() > 0; });
    EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
}

TEST_P(WaysDown, EndWhenTheGoalFliesUp) {
    Ship& leader = AddKind("Kestrel", At(0, 0, 300'000, Ground + 95'000));
    const std::string name = "Kestrel" + std::to_string(count);
    leader.GetAI().FlyToPoint(At(0, 0, 300'000, Ground + 800'000));
    auto& ship = AddKind<OwnShip>("Kestrel", At(0, 0, 0, Ground + 300'000));
    Order(ship, "'Follow', {'Target' => '" + name + "', 'Displacement' => vector(250,0,-500)}");
    FlyAt(GetParam(), 60, [&] { return ship.GetPosition().Length() > Ground + 200'000; });
    EXPECT_GT(ship.GetPosition().Length(), Ground + 200'000);
}

// He may take the stick there, and push the throttle.
TEST_P(WaysDown, EndWithTheNoseUpBesideWhoeverHangs) {
    Ship& other = AddKind("Kestrel", At(0, 0, 0, Ground + 300));
    other.SetPhysicsEnabled(false);
    const std::string name = "Kestrel" + std::to_string(count);
    auto& ship = AddKind<OwnShip>("Kestrel", At(0, 0, 0, Ground + 20'000));
    Order(ship, "'Follow', {'Target' => '" + name + "', 'Displacement' => vector(250,0,-500)}");
    FlyAt(GetParam(), 120, [&] { return ship.altitude > 2000 || ship.GetSpeed() > 1; });
    FlyAt(GetParam(), 10, [] { return true; });
    constexpr float far = 4000;
    EXPECT_LT(ship.altitude, 2000);
    EXPECT_GT(ship.altitude + ToWorld(ship.GetOrientation(), {0, 0, far}).DotWith(ship.GetLocalUp()), 0);
}

// One who isn't in his place yet comes along, and then stays beside the leader.
TEST_P(WaysDown, LeadWholeWings) {
    const N5mVector place{-45, 0, 0};
    Ship& leader = AddKind("Kestrel", At(0, 0, 0, Ground + 90'000));
    const std::string name = "Kestrel" + std::to_string(count);
    Ship& member = AddKind("Goshawk", At(-45, 0, -800, Ground + 90'000));
    Order(leader, "'LandOnObject', {'Point' => vector(0,1,0.0005)}");
    Order(member, "'WingMember', {'Leader' => '" + name + "', 'Place' => vector(-45,0,0), 'Tag' => 1}");
    const auto& task = static_cast<const WingMember&>(*member.GetAI().GetTask(0));
    FlyAt(GetParam(), 60, [&] { return !task.IsInPlace(); });
    EXPECT_GT(leader.altitude, 40'000);
    double worst = 0;
    FlyAt(GetParam(), 60, [&] {
        const N5mVector wanted = ToWorld(leader.GetOrientation(), place);
        worst = std::max(worst, (member.GetPosition() - leader.GetPosition() - Widen(wanted)).Length());
        return leader.altitude > 1000;
    });
    EXPECT_LT(leader.altitude, 1000);
    EXPECT_LT(worst, 15);
}

// He is fast already. Whoever hurried after him before he had turned would end in the ground.
TEST_P(WaysDown, InWingsBeginWhereTheLeaderFlies) {
    constexpr double radius = 900'000;
    auto moon = std::make_unique<Moon>(radius, 1);
    moon->description = &place;
    game.starSystem = std::move(moon);
    Ship& leader = AddKind("Kestrel", At(0, 0, 0, radius + 2000));
    leader.GetEngine(FwdOrbital).current = 2000;
    Order(leader, "'Fly', {'Point' => vector(0,1200000,900000), 'Radius' => 100}");
    Ship& member = AddKind("Mule", At(500, 0, 0, radius + 2000));
    member.SetOrientation(N5mQuaternion().SetAxisAngle({1, 0, 0}, 1.2f)); // nose down
    Order(member, "'WingMember', {'Leader' => 'Kestrel1', 'Place' => vector(45,0,0), 'Tag' => 1}");
    float lowest = 1e9;
    FlyAt(GetParam(), 60, [&] {
        lowest = std::min(lowest, member.altitude);
        return true;
    });
    EXPECT_GT(lowest, 500);
}

// In which his ship would be lost.
TEST_P(WaysDown, LeadRoundTheStormsAtThePoles) {
    auto& ship = AddKind<OwnShip>("Kestrel", At(0, 0, 2'090'000, 5'741'000)); // 110 km high
    ship.GetAI().FlyToPoint(At(0, 0, 4'015'000, 4'460'000));                  // on the ground
    double lowest = 1e9;
    const auto isOverStorms = [&] { return HasStormsBelow(*game.starSystem, ship.GetPosition()); };
    FlyAt(GetParam(), 900, [&] {
        lowest = std::min(lowest, ship.GetPosition().Length() - Ground);
        return isOverStorms();
    });
    EXPECT_FALSE(isOverStorms());
    EXPECT_GT(lowest, 1000 * StormHeight);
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

// Heavy ones, too, whose wings carry them only when they are fast.
TEST_P(WaysDown, EndInTheAirByTheSimulatorsRules) {
    SetGlobalPhysicsFlags(PhysicsFlagsFromFile(45)); // the usual help
    for (const char* kind : {"Pelican", "Mule"}) {
        SCOPED_TRACE(kind);
        auto type = std::make_unique<dmShipInfo>();
        type->Name = kind;
        type->Model = (std::string(CONTENT_FOLDER "/files/Models/") + kind + "/" + kind + ".ini").c_str();
        fighter = type.get();
        world.AddEquipment(std::move(type));
        auto& ship = AddPilot<OwnShip>(kind, At(0, 0, 0, Ground + 150));
        SetGlobalPhysicsMode(PhysicsMode::Simulator);
        ship.GetAI().FlyToPoint(ship.GetPosition());
        FlyAt(GetParam(), 20, [&] { return ship.GetAI().GetTaskCount() > 0; });
        FlyAt(GetParam(), 60);
        EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
        EXPECT_NEAR(ship.altitude, 150, 5);
        ship.RequestEngine(FwdPlanetary, true);
        FlyAt(GetParam(), 30);
        EXPECT_GT(ship.GetSpeed(), 150);
        EXPECT_GT(ship.altitude, 140);
        SetGlobalPhysicsMode(PhysicsMode::Arcade);
        game.DeleteAllTasks();
    }
    SetGlobalPhysicsFlags(ComputerControlledFlags);
}

TEST_P(WaysDown, EndWhenTheShipIsStopped) {
    auto& ship = AddKind<OwnShip>("Kestrel", At(0, 0, 0, Ground + 9000));
    FlyAt(GetParam(), 10);
    EXPECT_GT(ship.GetMotion().Length(), 50);
    ship.Stop();
    FlyAt(GetParam(), 0.2);
    EXPECT_LT(ship.GetMotion().Length(), 10);
}

INSTANTIATE_TEST_SUITE_P(Frames, WaysDown, testing::Values(20, 60, 200));
