/*
 * Flies ships under the arcade flight model and compares the speeds and turning rates that come
 * out with known numbers. A test takes a ship from AddShip, works its engines by key, lever or
 * throttle, lets time pass with Fly or Hold and then reads the velocity, whose z points forward in
 * body coordinates. A ship keeps its speed, throttle and surroundings from one step to the next,
 * so moving or removing a step changes what the later ones start from. The tests at the end also
 * switch the global physics mode, which changes the unit of the throttle.
 */
#include "tests/objects/flying.h"
#include "world/ship.h"

namespace {

constexpr float FullSpeed = 100;

class ArcadeFlight : public Flying {};

// Something of the kind that stations are, below the ship.
struct Platform : Collidable {
    // Answers only to segments that go down through the height, and only for callers that ask for
    // objects. The point takes x and z from the start, which is exact for upright segments alone.
    // It is written before the test, so it means something only when the result is true.
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override {
        hit.point = {start.x, height, start.z};
        return kinds & CollidesAsObject && start.y > height && end.y <= height && start.x >= edge;
    }
    // With this edge the platform reaches under everything until a test moves it.
    double height = Sky::Ground, edge = -1e9;
};

} // namespace

TEST_F(ArcadeFlight, KeepsItsSpeedUntilItBrakes) {
    FlyingShip& ship = AddShip(true);
    Hold(ship, FwdPlanetary, 1.5); // half a second of delay, then half a second for half the speed
    EXPECT_NEAR(ship.GetBodyVelocity().z, FullSpeed / 2, 3);
    Fly(5);
    EXPECT_NEAR(ship.GetBodyVelocity().z, FullSpeed / 2, 3);
    Hold(ship, RevPlanetary, 5);
    EXPECT_EQ(ship.GetBodyVelocity(), N5mVector()) << "it never flies backwards";
    // From here the lever sets the speed and no key is held: 0.75 of FullSpeed is 75.
    ship.GetEngine(FwdPlanetary).followsCommanded = true;
    ship.GetEngine(FwdPlanetary).commanded = 0.75f;
    Fly(3);
    EXPECT_NEAR(ship.GetBodyVelocity().z, 75, 0.1);
}

TEST_F(ArcadeFlight, ThePlayerChangesFromOneForwardEngineToTheOther) {
    FlyingShip& ship = AddShip(true);
    Hold(ship, FwdPlanetary, 3);
    Hold(ship, FwdOrbital, 1.9);
    EXPECT_NEAR(ship.GetBodyVelocity().z, FullSpeed, 0.1) << "it starts after two seconds";
    Fly(3);
    // The 1.9 seconds from before must not count. If they did, the drive would have been running
    // for about two seconds by now and be near 3000, as it is after the next hold, and not at
    // 1000.
    Hold(ship, FwdOrbital, 2.1);
    EXPECT_EQ(ship.ignitions, 1);
    EXPECT_NEAR(ship.GetBodyVelocity().z, 1000, 60);
    Hold(ship, FwdOrbital, 2);
    EXPECT_NEAR(ship.GetBodyVelocity().z, 3000, 60);
    ship.StartPowerDrop(1, 0.6f);
    Fly(1.5);
    EXPECT_NEAR(ship.GetBodyVelocity().z, 2000, 160);
    // The limit that spaceFactor sets works within a single frame: the ship drops from about 2000
    // to 1500 at once and doesn't slow down gradually.
    ship.GetEnvironment().spaceFactor = 0.3f;
    Fly(frameLength);
    EXPECT_NEAR(ship.GetBodyVelocity().z, 1500, 0.1);
    // Braking the orbital drive first ends at FullSpeed, where the planetary engine takes over.
    // Only holding the key for longer brings the ship to rest.
    Hold(ship, RevOrbital, 2);
    EXPECT_NEAR(ship.GetBodyVelocity().z, FullSpeed, 0.1);
    Hold(ship, RevOrbital, 5);
    EXPECT_NEAR(ship.GetBodyVelocity().z, 0, 0.1) << "who goes on holding it stops";
    ship.GetEnvironment().spaceFactor = 1;
    Hold(ship, FwdOrbital, 4);
    EXPECT_GT(ship.GetBodyVelocity().z, 1000);
    ship.GetEnvironment().spaceFactor = 0;
    // Looks after each frame, because a dip between the two engines could be over before a single
    // check at the end.
    for (int i = 0; i < 10; ++i) {
        Fly(frameLength);
        EXPECT_NEAR(ship.GetBodyVelocity().z, FullSpeed, 0.1) << "without room the other one drives on";
    }

    Hold(ship, FwdOrbital, 5);
    EXPECT_NEAR(ship.GetBodyVelocity().z, FullSpeed, 0.1) << "near a planet it doesn't start";
    ship.GetEnvironment().spaceFactor = 0.02f; // there it is slower than the other one
    // Held one frame at a time, so that a change to and fro between the engines would show up in
    // one of the hundred checks.
    for (int i = 0; i < 100; ++i) {
        Hold(ship, FwdOrbital, frameLength);
        EXPECT_NEAR(ship.GetBodyVelocity().z, FullSpeed, 0.1) << "and the two don't take turns";
    }
    for (const float factor : {0.0f, 0.02f}) {
        ship.GetEnvironment().spaceFactor = factor;
        // Stops the ship first, so that reaching FullSpeed afterwards is the work of the orbital
        // key and not speed left over.
        Hold(ship, RevPlanetary, 3);
        Hold(ship, FwdOrbital, 3);
        EXPECT_NEAR(ship.GetBodyVelocity().z, FullSpeed, 0.1) << "who holds it gets on, though";
        Hold(ship, RevOrbital, 3);
        EXPECT_NEAR(ship.GetBodyVelocity().z, 0, 0.1) << "and brakes";
        // Gets the speed back that the brake took, since the steps after the loop expect the ship
        // to be at FullSpeed.
        Hold(ship, FwdOrbital, 3);
    }
    ship.GetEnvironment().spaceFactor = 1;
    ship.StartPowerDrop(4, 100);
    // Three seconds of holding are more than the two that the drive needs to start when it has
    // power.
    for (int i = 0; i < 3 / frameLength; ++i) {
        Hold(ship, FwdOrbital, frameLength);
        EXPECT_NEAR(ship.GetBodyVelocity().z, FullSpeed, 0.1) << "nor without power";
    }
    Fly(3);
    // Tiny but not zero, so a check for exactly zero wouldn't recognise this engine as broken.
    ship.GetEngine(FwdOrbital).maximum = 0.0001f;
    Hold(ship, FwdOrbital, 5);
    EXPECT_NEAR(ship.GetBodyVelocity().z, FullSpeed, 0.1) << "a broken engine doesn't stop the other";
}

TEST_F(ArcadeFlight, TheOrbitalDriveEndsAlsoWhereItsLeverStandsAtFull) {
    FlyingShip& ship = AddShip(true);
    ship.GetEngine(FwdOrbital).followsCommanded = true;
    ship.GetEngine(FwdOrbital).commanded = 1;
    Fly(4);
    EXPECT_GT(ship.GetBodyVelocity().z, 1000);
    Hold(ship, RevOrbital, 4);
    Fly(4);
    // The lever still stands at full here, so a drive that listened to it again after braking
    // would be far above this bound. Any lower speed will do.
    EXPECT_LE(ship.GetBodyVelocity().z, FullSpeed + 0.1);
}

TEST_F(ArcadeFlight, FallsTowardsAStarAsLongAsItIsThere) {
    FlyingShip& ship = AddShip(true);
    ship.GetEnvironment().extraAcceleration = {0, 0, 20};
    Fly(3);
    // 20 for three seconds makes 60. No engine is on, so once the pull is gone the speed has to
    // fade to nothing.
    EXPECT_NEAR(ship.GetBodyVelocity().z, 60, 1.1);
    ship.GetEnvironment().extraAcceleration = {};
    Fly(5);
    EXPECT_NEAR(ship.GetBodyVelocity().z, 0, 0.1);
}

// Only the first case slows the ship, to 55: it is 1500 to the side, in another group than the
// player and has its brake on. The others change one thing each: straight ahead, 3000 away, in the
// player's group 2, or with the brake off. A single frame has to be enough both to slow down and
// to be fast again, since the cases follow each other without a pause.
TEST_F(ArcadeFlight, ShipsPassThePlayerSlowly) {
    AddShip(true).SetPhysicalGroup(2);
    FlyingShip& other = AddShip(false);
    const struct {
        N5mVector place;
        int group;
        bool brakes;
        float part;
    } cases[] = {
        {{1500, 0, 0}, 0, true, 0.55f}, {{0, 0, 1500}, 0, true, 1},  {{3000, 0, 0}, 0, true, 1},
        {{1500, 0, 0}, 2, true, 1},     {{1500, 0, 0}, 0, false, 1},
    };
    Hold(other, FwdPlanetary, 4);
    for (const auto& [place, group, brakes, part] : cases) {
        TVector<double> offset;
        offset.SetFromFloat(place);
        other.SetPosition(TVector<double>{0, Ground + 5000, 0} + offset);
        other.SetPhysicalGroup(group);
        other.SetPlayerProximityBrake(brakes);
        Fly(frameLength);
        EXPECT_NEAR(other.GetBodyVelocity().z, part * FullSpeed, 0.01)
            << place.x << " " << place.z << " " << group;
    }
}

// The speed down grows with the distance to what lies below. The first two rows fit 5 + 0.45 ×
// altitude, so 50 gives 27.5. At 150 and 300 the platform, about 100 below, is nearer than the
// ground and sets the speed, hence the same 49.5 for both. Only the wing at x = 8 is over the
// platform, which begins at 5, so looking down from the middle alone would miss it. Going up,
// density 0.5 halves the speed at 15 and leaves none at 30.
TEST_F(ArcadeFlight, GoesUpAndDownByTheGroundBelow) {
    FlyingShip& ship = AddShip(true);
    ship.GetCollisionPoints().Add({8, 0, 0}); // a wing, under which the platform begins
    Platform platform;
    platform.edge = 5;
    const struct {
        int channel;
        float altitude, density;
        bool lands;
        double speed;
    } cases[] = {
        {EngineDown, 0, 0, false, -5},      {EngineDown, 50, 0, false, -27.5},
        {EngineDown, 150, 0, false, -49.5}, {EngineDown, 300, 0, false, -49.5},
        {EngineDown, 300, 0, true, -49.5},  {EngineUp, 15, 0, false, 30},
        {EngineUp, 15, 0.5f, false, 15},    {EngineUp, 30, 0.5f, false, 0},
        {EngineLeft, 0, 0, false, 0},
    };
    for (const auto& [channel, altitude, density, lands, speed] : cases) {
        ship.altitude = altitude;
        ship.Breathe(density);
        ship.SetLandingMode(lands);
        ship.RequestEngine(channel, true);
        // Puts the ship back in each frame. Otherwise it would move up or down, and the distance
        // that sets its speed would change while it is measured.
        Fly(2, [&] {
            ship.SetPosition({0, Ground + 5000, 0});
            platform.height = Ground + 4900;
        });
        EXPECT_NEAR(ship.GetBodyVelocity().y, speed, 0.2) << channel << " at " << altitude;
        ship.RequestEngine(channel, false);
        // Time without the engine, so that the next case doesn't begin with the speed of this one.
        Fly(2);
    }
}

// The rates grow with the input: half pitch gives 0.8 and the key, as full pitch, 1.6. Yaw also
// turns the ship about x, at a tenth of its rate. The afterburner leaves 0.3 of the pitch rate,
// and half the turnPower or precise turning leave half of it. Only the afterburner and turnPower
// are set back between cases. preciseTurning and steeringAllowed stay changed, so the cases that
// set them have to come last.
TEST_F(ArcadeFlight, TurnsAsFastAsItsFrictionLetsIt) {
    FlyingShip& ship = AddShip(true);
    ship.SetPhysicsFlags(0);
    const struct {
        const char* what;
        N5mVector input;
        std::function<void()> change;
        N5mVector rate;
    } cases[] = {
        {"yaw", {0.2f, 0, 0}, [] {}, {-0.024f, 0.24f, 0}},
        {"pitch", {0, -0.5f, 0}, [] {}, {-0.8f, 0, 0}},
        {"roll", {0, 0, 1}, [] {}, {0, 0, -2.4f}},
        {"almost nothing", {0.0005f, 0.0005f, 0.0005f}, [] {}, {}},
        {"key", {0, 0, 0}, [&] { ship.SetEngineOn(PitchDown, true); }, {1.6f, 0, 0}},
        {"afterburner", {0, -0.5f, 0}, [&] { ship.SetAfterburner(true); }, {-0.24f, 0, 0}},
        {"tired ship", {0, -0.5f, 0}, [&] { ship.turnPower = 0.5f; }, {-0.4f, 0, 0}},
        {"task", {0, -0.5f, 0}, [&] { ship.preciseTurning = true; }, {-0.4f, 0, 0}},
        {"not allowed", {1, -0.5f, 1}, [&] { ship.steeringAllowed = false; }, {}},
    };
    for (const auto& [what, input, change, rate] : cases) {
        ship.SetAfterburner(false);
        ship.turnPower = 1;
        Fly(8, [&] {
            change();
            ship.SetSteeringInput(input.x, input.y, input.z);
        });
        const N5mVector turn = ship.GetAngularVelocity();
        EXPECT_LT((turn - rate).Length(), 0.01f) << what << ": " << turn.x << " " << turn.y << " " << turn.z;
    }
}

TEST_F(ArcadeFlight, LevelsAtRestWhenItsPilotAsksForIt) {
    FlyingShip& ship = AddShip(true);
    // The sideways part of the upward direction as the ship sees it: 0 when level, and sin 0.8 =
    // 0.72 after a roll of 0.8 from upright. Without LevelNow the tilt has to remain, which the
    // comparison with the flags checks too.
    const auto getTilt = [&] { return std::abs(ToBody(ship.GetOrientation(), ship.GetLocalUp()).x); };
    for (const std::uint8_t flags : {std::uint8_t(0), std::uint8_t(LevelNow)}) {
        ship.SetPhysicsFlags(flags);
        ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 0, 1}, 0.8f));
        ship.SetVelocity({});
        Fly(4);
        EXPECT_EQ(getTilt() < 0.1f, flags != 0) << getTilt();
    }
}

// The forward speed is kept when the mode changes, whatever the throttle was, while sideways and
// backward motion fade. At full throttle 300 falls to FullSpeed, but 2000 without throttle stays.
TEST_F(ArcadeFlight, GoesOnWithTheSpeedThatItHadInTheSimulator) {
    FlyingShip& ship = AddShip(true);
    const struct {
        float throttle;
        N5mVector velocity;
        double ahead;
    } cases[] = {{0.6f, {0, 0, 28}, 28},     {0.2f, {0, 0, 80}, 80}, {0, {0, 0, 80}, 80},
                 {0.6f, {20, -30, 50}, 50},  {0.6f, {0, 0, -20}, 0}, {0, {0, 0, 2000}, 2000},
                 {1, {0, 0, 300}, FullSpeed}};
    for (const auto& [throttle, velocity, ahead] : cases) {
        // The throttle has to be set in this mode, where it is a force, and before the change that
        // turns it into arcade terms.
        SetGlobalPhysicsMode(PhysicsMode::Simulator);
        for (int channel = 0; channel < EngineChannelCount; ++channel)
            ship.GetEngine(channel).current = 0;
        ship.GetEngine(FwdPlanetary).current = throttle * ship.GetEngine(FwdPlanetary).maximum;
        ship.SetVelocity(velocity);
        SetGlobalPhysicsMode(PhysicsMode::Arcade);
        Fly(frameLength);
        // No jerk in the first frame: at 28 the velocity may change by less than 3.36.
        EXPECT_LT((ship.GetVelocity() - velocity).Length(), 0.12 * velocity.Length()) << velocity.z;
        Fly(4);
        EXPECT_LT((ship.GetVelocity() - N5mVector{0, 0, float(ahead)}).Length(), 0.1f) << velocity.z;
        if (ahead > FullSpeed)
            continue;
        // The throttle fraction survives apart from the speed, but not below a tenth: a ship at 80
        // with no throttle gets 0.1.
        EXPECT_NEAR(ship.GetEngine(FwdPlanetary).GetThrustFraction(), std::max(throttle, 0.1f), 0.001);
        Hold(ship, RevPlanetary, 0.2);
        // From 28 the brake leads to 18. Had it started from the throttle of 0.6, which means 60,
        // it would be 50.
        EXPECT_NEAR(ship.GetBodyVelocity().z, std::max(ahead - 10, 0.0), 0.1) << "he brakes from there";
    }
}

// The throttle is a fraction in the record and between two sets of engines, a speed or a force everywhere
// else.
TEST_F(ArcadeFlight, KeepsItsThrottleInAnotherModeAndInARecord) {
    FlyingShip &player = AddShip(true), &other = AddShip(false);
    for (FlyingShip* ship : {&player, &other}) {
        ship->GetEngine(FwdPlanetary).current = 60;
        ship->GetEngine(RevPlanetary).current = 20;
    }
    // Only the player follows the global mode. Its 60 of 100 is the fraction 0.6, which becomes
    // 900,000 of 1,500,000, while the other ship keeps 60 as a speed.
    SetGlobalPhysicsMode(PhysicsMode::Simulator);
    EXPECT_EQ(player.GetPhysicsMode(), PhysicsMode::Simulator);
    EXPECT_FLOAT_EQ(player.GetEngine(FwdPlanetary).current, 900'000);
    EXPECT_EQ(other.GetPhysicsMode(), PhysicsMode::Arcade);
    EXPECT_FLOAT_EQ(other.GetEngine(FwdPlanetary).current, 60);

    dmShip record;
    record.Model = "Racer";
    player.SetVelocity({1, 2, 3});
    player.SaveState(record);
    EXPECT_FLOAT_EQ(record.Engines[FwdPlanetary], 0.6f);
    EXPECT_FLOAT_EQ(record.Engines[RevPlanetary], 0.2f);
    // The same record serves both modes, because 0.6 is turned into a force for the player and
    // into a speed for the other ship.
    for (const bool isPlayer : {true, false}) {
        FlyingShip& next = AddShip(isPlayer, nullptr);
        next.InitFromDescription(&record);
        next.Load(TEST_DATA "/racer/racer.ini");
        next.Load(TEST_DATA "/racer/racer.ini"); // changes nothing
        EXPECT_FLOAT_EQ(next.GetEngine(FwdPlanetary).current, isPlayer ? 900'000 : 60);
        EXPECT_FLOAT_EQ(next.GetEngine(RevPlanetary).current, isPlayer ? 200'000 : 20);
        EXPECT_EQ(next.GetVelocity(), (N5mVector{1, 2, 3}));
    }
}
