/*
 * Flies ships by timetable and compares their paths with recorded ones. A test lists engine
 * orders, steering and air by time; Record() flies them a second at a time and writes a line of
 * position, nose and up vector after each second. ExpectPath() saves that text and compares it
 * with the recording number by number. The pilot's inputs are set anew before every frame from the
 * game clock alone, so a flight depends on its tables, the frame length and the global physics
 * settings, which have to be set before it starts.
 */
#include "platform/files.h"
#include "tests/objects/flying.h"

#include <fstream>
#include <sstream>

// Flights that use everything the flight models have, second by second as they were once flown. Whoever
// changes a model on purpose finds the new path in the file "NAME.path" beside the test program's other
// files.

namespace {

// Holds from its start up to, but not including, its end. Orders may overlap and then run
// together, as RevOrbital and RevPlanetary do from 9 to 9.5 in the second flight.
struct Order {
    double from, to; // seconds
    int channel;
};
struct Turn {
    double from, to;
    N5mVector input; // yaw, pitch, roll
};

class FlightPath : public Flying {
protected:
    // Has no end: it lasts until the next one begins, so the list must be in order of time.
    struct Air {
        double from;
        float density;
        float gravity;
    };

    std::string Record(FlyingShip& ship, const std::vector<Order>& orders, const std::vector<Turn>& turns,
                       const std::vector<Air>& airs, double seconds) {
        std::string path;
        const auto pilot = [&] {
            // The clock is a sum of many small steps. The extra millisecond keeps a frame that
            // starts within rounding error of an order's limit on the later side of it.
            const double now = game.clock.gameTime + 0.001;
            for (const Order& order : orders)
                if (now >= order.from && now < order.to)
                    ship.SetEngineOn(order.channel, true);
            // Starts at zero in each frame, so the steering is let go when no turn applies. If two
            // overlap, the later in the list wins.
            N5mVector input;
            for (const Turn& turn : turns)
                if (now >= turn.from && now < turn.to)
                    input = turn.input;
            ship.SetSteeringInput(input.x, input.y, input.z);
            // Afterburner and turn input follow the same times in each flight, whatever the tables
            // say.
            ship.SetAfterburner(now >= 5 && now < 8);
            ship.SetTurnInput(now >= 3 && now < 4 ? 0.01f : 0);
            FlightEnvironment& space = ship.GetEnvironment();
            // Each entry that has begun overwrites the one before. At second 10 of the first
            // flight those from 0 and 8.5 both apply, and a density of 0.25 remains. Gravity is
            // computed again every frame because the local up changes as the ship moves.
            for (const Air& air : airs)
                if (now >= air.from) {
                    space.airDensity = air.density;
                    space.airResistance = space.dragCoefficients * air.density;
                    space.gravity = ship.GetLocalUp() * -air.gravity;
                }
            ship.altitude = static_cast<float>(ship.GetPosition().Length() - Ground);
        };
        while (game.clock.gameTime < seconds) {
            Fly(1, pilot);
            // Taken relative to the point on the ground below the start, so the numbers stay small
            // enough to read and compare.
            const TVector<double> place = ship.GetPosition() - TVector<double>{0, Ground, 0};
            const N5mVector ahead = ToWorld(ship.GetOrientation(), {0, 0, 1});
            const N5mVector up = ToWorld(ship.GetOrientation(), {0, 1, 0});
            path += N5String::Format("%.2f %.2f %.2f  %.4f %.4f %.4f  %.4f %.4f %.4f\n", place.x, place.y,
                                     place.z, ahead.x, ahead.y, ahead.z, up.x, up.y, up.z)
                        .CharPtr();
        }
        return path;
    }

    static void ExpectPath(const std::string& name, const std::string& flown) {
        // Saved before the first check, as a failing ASSERT leaves the function at once.
        WriteWholeFile(name + ".path", flown);
        std::ifstream recorded(TEST_DATA "/racer/" + name + ".path");
        ASSERT_TRUE(recorded);
        std::istringstream path(flown);
        double was, is;
        for (int number = 0; recorded >> was; ++number) {
            ASSERT_TRUE(path >> is);
            // Nine numbers make a line. Number 20, for example, is in second 20 / 9 + 1 = 3 and
            // column 2, the position's z, and may be off by 0.2.
            const double allowed = number % 9 < 3 ? 0.2 : 0.001; // metres, parts of a unit vector
            ASSERT_NEAR(is, was, allowed)
                << name << ", second " << number / 9 + 1 << ", column " << number % 9;
        }
        // Numbers left over mean that the flight was longer than the recording. A shorter one has
        // already failed in the loop.
        EXPECT_FALSE(path >> is);
    }
};

} // namespace

TEST_F(FlightPath, OfThePlayerIsAsRecorded) {
    SetGlobalPhysicsFlags(HoldLevel | LevelWingsInAir);
    ExpectPath("arcade", Record(AddShip(true),
                                {{0, 4, FwdPlanetary},
                                 {9, 10, RevPlanetary},
                                 {10, 12, EngineLeft},
                                 {13, 14, PitchUp},
                                 {14.5, 15.5, RollRight},
                                 {16, 19, FwdOrbital},
                                 {20, 22, RevOrbital},
                                 {25, 28, RevPlanetary},
                                 {30, 34, EngineDown}},
                                {{6, 8, {0.6f, 0, 0}},
                                 {8, 8.5, {-0.6f, 0, 0}},
                                 {11, 12, {0, 0.5f, 0}},
                                 {23, 24, {-1, -0.3f, 0.4f}},
                                 {24, 24.5, {1, 0, 0}}},
                                {{0, 0.5f, 9.8f}, {8.5, 0.25f, 9.8f}, {12, 0, 0}, {22, 0.9f, 9.8f}}, 36));
}

// Sets no mode or flags and so flies with those in force, which ~Sky() puts back after each test.
TEST_F(FlightPath, OfAnotherShipIsAsRecorded) {
    ExpectPath("other", Record(AddShip(false),
                               {{0, 4, FwdPlanetary},
                                {4, 7, FwdOrbital},
                                {8, 10, RevOrbital},
                                {9, 9.5, RevPlanetary},
                                {12, 14, EngineUp}},
                               {{2, 3, {0.6f, 0, 1}}, {11, 12, {0, 0.5f, 0}}}, {{0, 0.1f, 0}}, 16));
}

// Passes from air with gravity to empty space at 13 seconds and back into denser air at 24, with
// engines at work in each part.
TEST_F(FlightPath, OfTheSimulatorIsAsRecorded) {
    SetGlobalPhysicsFlags(FilterVelocity | HoldLevel);
    SetGlobalPhysicsMode(PhysicsMode::Simulator);
    ExpectPath("simulator", Record(AddShip(true),
                                   {{0, 4, FwdPlanetary},
                                    {9, 10, RevPlanetary},
                                    {14, 15, PitchUp},
                                    {15, 16, YawRight},
                                    {17, 18, EngineRight},
                                    {18, 20, FwdOrbital},
                                    {20, 21, RevOrbital},
                                    {22, 24, RevPlanetary},
                                    {26, 28, EngineUp},
                                    {28, 30, EngineDown}},
                                   {{4, 7.5, {1, 0, 0}}, {11, 12, {0, 0.5f, 0.5f}}},
                                   {{0, 0.5f, 9.8f}, {13, 0, 0}, {24, 0.9f, 9.8f}}, 32));
}
