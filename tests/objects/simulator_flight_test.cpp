/*
 * Flies a ship under the simulator physics mode and checks how it drifts, turns, leaves the
 * ground, reverses and levels itself. The fixture sets the global mode and clears the global flags
 * before a test adds its ship, so a flag that a test sets afterwards belongs to that ship alone.
 * Time passes through Fly and Hold, and the tests read the ship's state between those calls. The
 * banking and levelling tests run at three frame rates with the same tolerances. The last test
 * needs no ship and looks up values in a lift and drag table.
 */
#include "tests/objects/bodies.h"
#include "tests/objects/flying.h"

namespace {

class SimulatorFlight : public Flying {
protected:
    SimulatorFlight() {
        SetGlobalPhysicsMode(PhysicsMode::Simulator);
        SetGlobalPhysicsFlags(0);
    }

    // Takes the ship's own X axis into the world and measures how far it leans from the local
    // horizon. Level gives 0. With the right side 0.4 radians down the dot product is about -0.39,
    // and the minus sign turns the result into +0.4. The arcsine cannot tell a ship on its back
    // from an upright one.
    static float GetBank(const FlyingShip& ship) { // to the right
        return -std::asin(ToWorld(ship.GetOrientation(), {1, 0, 0}).DotWith(ship.GetLocalUp()));
    }
};

class SimulatorFlightAtRate : public SimulatorFlight, public testing::WithParamInterface<int> {
protected:
    // Runs after the base constructor and before the test body, so every Fly of the test uses this
    // frame length: 20 frames a second give 0.05 s.
    SimulatorFlightAtRate() { frameLength = 1.0f / static_cast<float>(GetParam()); }
};

} // namespace

TEST_F(SimulatorFlight, DriftsInSpaceUnlessThePilotWantsHelp) {
    FlyingShip& ship = AddShip(true);
    ship.SetVelocity({100, 0, 100});
    Fly(5);
    EXPECT_EQ(ship.GetVelocity(), (N5mVector{100, 0, 100}));
    ship.ApplyImpulse({0, 50, 0}, {});
    Fly(5);
    EXPECT_EQ(ship.GetVelocity(), (N5mVector{100, 50, 100})) << "what hits it moves it for good";
    ship.SetPhysicsFlags(FilterVelocity);
    Fly(1);
    // Each axis fades by its own factor, applied 20 times in the second: 100 falls to about 12.2
    // across, 50 to 17.9 upwards and 100 to 81.8 ahead.
    EXPECT_NEAR(ship.GetVelocity().x, 100 * std::pow(0.9, 20), 0.01);
    EXPECT_NEAR(ship.GetVelocity().y, 50 * std::pow(0.95, 20), 0.01);
    EXPECT_NEAR(ship.GetVelocity().z, 100 * std::pow(0.99, 20), 0.01);
}

TEST_F(SimulatorFlight, TurnsAtTwoRadiansAndStopsTurningByItself) {
    FlyingShip& ship = AddShip(true);
    const struct {
        int channel;
        N5mVector rate;
    } cases[] = {{PitchUp, {-2, 0, 0}},   {PitchDown, {2, 0, 0}}, {RollLeft, {0, 0, 2}},
                 {RollRight, {0, 0, -2}}, {YawLeft, {0, -2, 0}},  {YawRight, {0, 2, 0}}};
    for (const auto& [channel, rate] : cases) {
        // Eight seconds are enough to come within 0.05 of the full rate, and eight more without
        // input to lose it again.
        Hold(ship, channel, 8);
        EXPECT_LT((ship.GetAngularVelocity() - rate).Length(), 0.05f) << channel;
        Fly(8);
        EXPECT_LT(ship.GetAngularVelocity().Length(), 0.05f) << channel;
        // One ship serves all the cases, so the engine must work again before the next one. The
        // broken engine is tried from near rest, where any turning would be its own doing.
        ship.GetEngine(channel).working = false;
        Hold(ship, channel, 2);
        EXPECT_LT(ship.GetAngularVelocity().Length(), 0.05f) << channel << " is broken";
        ship.GetEngine(channel).working = true;
    }
}

TEST_F(SimulatorFlight, LeavesWhatItRestsOnWithAnyEngineWhereNothingWeighs) {
    for (const int channel : {FwdPlanetary, FwdOrbital, RevPlanetary, EngineUp, EngineLeft, EngineRight,
                              PitchUp, RollLeft, YawRight}) {
        Floor rock;
        FlyingShip& ship = AddShip(true);
        ship.GetEnvironment().spaceFactor = 1;
        ship.SetCollidable(&rock);
        Fly(1);
        EXPECT_EQ(ship.GetCollidable(), &rock) << "it stays until somebody wants it to go";
        Hold(ship, EngineDown, 5);
        EXPECT_EQ(ship.GetCollidable(), &rock) << "it would go through the rock";
        Hold(ship, channel, 5);
        EXPECT_FALSE(ship.HasCollidable()) << channel;
        // Some channels only push and others only turn, so the sum of both speeds must show that
        // the engine did something.
        EXPECT_GT(ship.GetSpeed() + ship.GetAngularVelocity().Length(), 1) << channel;
        // Ends this pass's ship while the rock it was attached to still exists. The next channel
        // starts with a new ship and a new rock.
        game.DeleteAllTasks();
    }
}

TEST_F(SimulatorFlight, ReversesLessInAir) {
    FlyingShip& ship = AddShip(true);
    Hold(ship, FwdPlanetary, 3);
    ship.Breathe(0.4f);
    // One second of reverse only winds down the thrust that three seconds ahead have built up. The
    // longer hold below then brings reverse to its limit, 0.6 of full thrust with 0.4 given to
    // Breathe.
    Hold(ship, RevPlanetary, 1);
    EXPECT_EQ(ship.GetEngine(RevPlanetary).current, 0) << "first the thrust ahead goes";
    Hold(ship, RevPlanetary, 12);
    EXPECT_FLOAT_EQ(ship.GetEngine(RevPlanetary).GetThrustFraction(), 0.6f);
    EXPECT_LT(ship.GetBodyVelocity().z, 0);
}

TEST_P(SimulatorFlightAtRate, BanksIntoATurnAndOutOfIt) {
    FlyingShip& ship = AddShip(true);
    // The second side reuses the ship, so place, attitude, spin, speed and thrust are all put back
    // first. Otherwise the left turn would start from the end of the right one.
    for (const float side : {1.0f, -1.0f}) {
        ship.SetPosition({0, Ground + 5000, 0});
        ship.SetOrientation({});
        ship.SetAngularVelocity({});
        ship.SetVelocity({0, 0, 180});
        ship.GetEngine(FwdPlanetary).current = 1'500'000;
        ship.Breathe(0.8f);
        // Returns the callback for Fly. Gravity is set again in each call because the local up is
        // read at the ship's present place. The ship is captured by reference and the input by
        // value, as the callback outlives the call that made it.
        const auto fly = [&](float input) {
            return [&ship, input] {
                ship.GetEnvironment().gravity = ship.GetLocalUp() * -9.8f;
                ship.SetSteeringInput(input, 0, 0);
            };
        };
        Fly(4, fly(side));
        // Multiplying by the side lets one limit serve both turns. 0.7 radians is about 40 degrees
        // of bank, and 0.4 along X means that the nose has come round by at least some 23 degrees.
        EXPECT_GT(side * GetBank(ship), 0.7f);
        const N5mVector ahead = ToWorld(ship.GetOrientation(), {0, 0, 1});
        EXPECT_GT(side * ahead.x, 0.4f);
        Fly(10, fly(0));
        EXPECT_NEAR(GetBank(ship), 0, 0.03f);
    }
}

TEST_P(SimulatorFlightAtRate, HoldsLevelWhileItRises) {
    FlyingShip& ship = AddShip(true);
    ship.SetPhysicsFlags(HoldLevel);
    ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 0, 1}, 0.4f));
    ship.nearSurface = true;
    const auto rise = [&] {
        ship.GetEnvironment().gravity = ship.GetLocalUp() * -9.8f;
        ship.SetEngineOn(EngineUp, true);
    };
    // The first 15 seconds are for getting rid of the 0.4 radians of tilt and are not judged.
    // After that the bank is checked in every call for 5 seconds, so a ship that swings through
    // level does not pass.
    Fly(15, rise);
    Fly(5, [&] {
        rise();
        EXPECT_LT(std::abs(GetBank(ship)), 0.03f);
    });
}

TEST_P(SimulatorFlightAtRate, LevelsWhenItsPilotAsksForIt) {
    FlyingShip& ship = AddShip(true);
    ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 0, 1}, 0.8f));
    ship.Breathe(0.8f);
    ship.SetPhysicsFlags(LevelNow);
    Fly(10);
    EXPECT_NEAR(GetBank(ship), 0, 0.05f);
}

INSTANTIATE_TEST_SUITE_P(FramesASecond, SimulatorFlightAtRate, testing::Values(20, 60, 200),
                         testing::PrintToStringParamName());

// An empty table gives zero lift. Between two rows the values are mixed by angle: 0.25 lies
// halfway from 0 to 0.5, so lift is 1 + 0.5 * 2 = 2 and drag 3. Angles beyond either end take the
// nearest row, and NaN takes the first.
TEST(LiftDrag, LiesBetweenTheRowsOfItsTable) {
    TArray<LiftDragData> table;
    EXPECT_EQ(FindLiftDrag(table, 1).lift, 0);
    table.Add({0, 1, 2});
    table.Add({0.5f, 3, 4});
    const struct {
        float angle, lift, drag;
    } cases[] = {{-1, 1, 2}, {0, 1, 2}, {0.25f, 2, 3}, {0.5f, 3, 4}, {2, 3, 4}, {NAN, 1, 2}};
    for (const auto& [angle, lift, drag] : cases) {
        EXPECT_FLOAT_EQ(FindLiftDrag(table, angle).lift, lift) << angle;
        EXPECT_FLOAT_EQ(FindLiftDrag(table, angle).drag, drag) << angle;
    }
}
