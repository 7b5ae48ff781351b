#include "objects/physics/turning_ground.h"
#include "tests/objects/bodies.h"
#include "tests/objects/flying.h"

#include <numbers>

namespace {

class Landing : public Flying, public testing::WithParamInterface<PhysicsMode> {};

} // namespace

TEST_P(Landing, AShipStandsWhereItFellUntilItIsLifted) {
    SetGlobalPhysicsMode(GetParam());
    FlyingShip& ship = AddShip(true);
    Floor floor(Ground);
    solver.AddCollidable(&floor);
    ship.SetPosition({0, Ground + 50, 0});
    ship.SetOrientation(N5mQuaternion().SetAxisAngle({1, 0, 0}, 0.5f)); // nose down
    ship.Breathe(0.5f);
    const auto fly = [&](double seconds, const std::function<void()>& pilot) {
        Fly(seconds, [&] {
            ship.GetExtraEngine().gravity = ship.GetLocalUp() * -9.8f;
            ship.altitude = static_cast<float>(ship.GetPosition().y - Ground);
            pilot();
        });
    };
    fly(30, [] {});
    ASSERT_EQ(ship.GetCollidable(), &floor);
    const TVector<double> place = ship.GetPosition();

    fly(5, [&] {
        EXPECT_TRUE(ship.HasCollidable());
        ship.SetSteeringInput(0.5f, 0.5f, 0.5f);
        if (GetParam() == PhysicsMode::Simulator)
            return; // any engine gets it going
        ship.SetEngineOn(FwdPlanetary, true);
        ship.SetEngineOn(EngineDown, true);
    });
    EXPECT_EQ(ship.GetPosition(), place);
    ship.SetSteeringInput(0, 0, 0);
    fly(10, [&] { ship.SetEngineOn(EngineUp, true); });
    EXPECT_FALSE(ship.HasCollidable());
    EXPECT_GT(ship.altitude, 20);
}

// Else it would be held there: its lift presses it on.
TEST_P(Landing, AShipOnItsBackHasntLanded) {
    SetGlobalPhysicsMode(GetParam());
    FlyingShip& ship = AddShip(true);
    Floor hull(Ground);
    solver.AddCollidable(&hull);
    float height = 0;
    for (const N5mVector& point : ship.GetCollisionPoints())
        height = std::max(height, point.y);
    ship.SetPosition({0, Ground + height + 0.01, 0});
    ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 0, 1}, std::numbers::pi_v<float>));
    Fly(20, [&] {
        ship.SetEngineOn(EngineUp, true);
        EXPECT_FALSE(ship.HasCollidable());
    });
    EXPECT_GT(ship.hardestImpact, 0);
}

// Where nothing has weight, too.
TEST_P(Landing, AShipStaysOnAnAsteroidWhileItsPilotLooksRound) {
    struct Rock : Floor, TurningGround {
        using Floor::Floor;
        bool FindTurn(const TVector<double>&, double, Turn&) override { return false; }
    } rock(Ground);
    SetGlobalPhysicsMode(GetParam());
    FlyingShip& ship = AddShip(true);
    solver.AddCollidable(&rock);
    ship.SetPosition({0, Ground + 10, 0});
    Fly(30, [&] {
        ship.altitude = static_cast<float>(ship.GetPosition().y - Ground);
        ship.SetEngineOn(EngineDown, !ship.HasCollidable());
    });
    ASSERT_EQ(ship.GetCollidable(), &rock);
    Fly(5, [&] {
        ship.SetSteeringInput(0.5f, 0.3f, 0);
        EXPECT_TRUE(ship.HasCollidable());
    });
    Fly(10, [&] { ship.SetEngineOn(EngineUp, true); });
    EXPECT_FALSE(ship.HasCollidable());
}

INSTANTIATE_TEST_SUITE_P(, Landing, testing::Values(PhysicsMode::Arcade, PhysicsMode::Simulator),
                         [](const auto& mode) {
                             return mode.param == PhysicsMode::Arcade ? "Arcade" : "Simulator";
                         });
