/*
 * Lets ships fall, press or slide onto simple made-up surfaces and checks whether they come to
 * rest, on what and how upright. Surfaces implement TestSegment(), which reports where a segment
 * passes through them, and are added to the solver before the flight. In each frame the pilot sets
 * what the environment would supply, such as gravity and altitude, since nothing else here does
 * so. A ship that has landed names the surface in GetCollidable(). The Landing tests run once in
 * each physics mode, the others in arcade mode.
 */
#include "objects/physics/body_frame.h"
#include "objects/physics/turning_ground.h"
#include "tests/objects/bodies.h"
#include "tests/objects/flying.h"
#include "world/physics_flags.h"

#include <cmath>
#include <numbers>

namespace {

class Landing : public Flying, public testing::WithParamInterface<PhysicsMode> {};

// A floor that is a live object as well, unlike the bare Floor of the other tests.
struct Roof : LiveObject, Floor {
    explicit Roof(GameApp& game)
        : LiveObject(game, "Roof", 1)
        , Floor(Sky::Ground) {}
};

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
            ship.GetEnvironment().gravity = ship.GetLocalUp() * -9.8f;
            ship.altitude = static_cast<float>(ship.GetPosition().y - Ground);
            pilot();
        });
    };
    fly(30, [] {});
    // Ends the test if the ship hasn't landed, as the rest would then mean nothing.
    ASSERT_EQ(ship.GetCollidable(), &floor);
    const TVector<double> place = ship.GetPosition();

    fly(5, [&] {
        EXPECT_TRUE(ship.HasCollidable());
        ship.SetSteeringInput(0.5f, 0.5f, 0.5f);
        // Leaves only the pilot's function for this frame. In the simulator the steering alone is
        // tried on the standing ship.
        if (GetParam() == PhysicsMode::Simulator)
            return; // any engine gets it going
        ship.SetEngineOn(FwdPlanetary, true);
        ship.SetEngineOn(EngineDown, true);
    });
    // Compared exactly: a ship that stands may not creep at all, whatever its pilot does.
    EXPECT_EQ(ship.GetPosition(), place);
    // Steering stays as it was last set, so it has to be cleared before the ship lifts off.
    ship.SetSteeringInput(0, 0, 0);
    fly(10, [&] { ship.SetEngineOn(EngineUp, true); });
    EXPECT_FALSE(ship.HasCollidable());
    EXPECT_GT(ship.altitude, 20);
}

// What weighs little stands on one foot after another, never on all in the same step.
TEST_P(Landing, AShipComesToRestOnAMoonsSlope) {
    SetGlobalPhysicsMode(GetParam());
    SetGlobalPhysicsFlags(HoldLevel);
    Floor floor(Ground);
    solver.AddCollidable(&floor);
    for (const bool isPulledDown : {false, true}) {
        FlyingShip& ship = AddShip(true);
        // The floor is level in Y, but up points away from the centre. At 0.15 of the radius to
        // the side it leans by atan(0.15), about 8.5 degrees, so to the ship the floor is a slope.
        ship.SetPosition({0.15 * Ground, Ground + 10, 0}); // up is aslant there
        Fly(15, [&] {
            ship.GetEnvironment().gravity = ship.GetLocalUp() * -1.6f;
            ship.altitude = static_cast<float>(ship.GetPosition().y - Ground);
            ship.SetEngineOn(EngineDown, isPulledDown);
        });
        EXPECT_EQ(ship.GetCollidable(), &floor) << isPulledDown;
        // Ships of earlier rounds stay in the game and go on flying, so each is moved away before
        // the next one comes.
        ship.SetPosition({0, Ground + 5000, 0});
    }
}

// It stood there on its tail or on a wing.
TEST_F(Flying, AShipLandsOnItsFeetOnASteepSlope) {
    SetGlobalPhysicsMode(PhysicsMode::Arcade);
    Floor floor(Ground);
    solver.AddCollidable(&floor);
    for (const float heading : {0.0f, 1.0f, 2.0f, 3.1f}) {
        FlyingShip& ship = AddShip(true);
        // atan(0.75) makes this slope about 37 degrees, with (0.6, 0.8, 0) as the local up.
        ship.SetPosition({0.75 * Ground, Ground + 12, 0});
        // At right angles to up and of length 1 for any heading, as up has no z here. Heading 0
        // gives (0.8, -0.6, 0), the nose towards the floor, and 3.1 points it almost exactly the
        // other way.
        const N5mVector up = ship.GetLocalUp(),
                        nose{up.y * std::cos(heading), -up.x * std::cos(heading), std::sin(heading)};
        ship.SetOrientation(N5mQuaternion().FromMatrix({Cross(up, nose), up, nose, {}}));
        Fly(15, [&] {
            ship.GetEnvironment().gravity = ship.GetLocalUp() * -9.8f;
            ship.altitude = static_cast<float>(ship.GetPosition().y - Ground);
        });
        EXPECT_EQ(ship.GetCollidable(), &floor) << heading;
        // The y of the ship's up is the cosine of its tilt against the floor. It starts at 0.8,
        // and 0.97 allows about 14 degrees, so the ship must have turned its feet to the floor.
        EXPECT_GT(ToWorld(ship.GetOrientation(), {0, 1, 0}).y, 0.97f) << heading;
        ship.SetPosition({0, Ground + 5000, 0});
    }
}

// It leans there, and slides down to where it can land.
TEST_P(Landing, NobodyLandsOnASteepRoof) {
    SetGlobalPhysicsMode(GetParam());
    Roof roof(game);
    solver.AddCollidable(&roof);
    FlyingShip& ship = AddShip(true);
    // atan(1.5) is a slope of about 56 degrees, which is too steep to land on.
    ship.SetPosition({1.5 * Ground, Ground + 12, 0});
    const N5mVector up = ship.GetLocalUp(), nose{up.y, -up.x, 0};
    ship.SetOrientation(N5mQuaternion().FromMatrix({Cross(up, nose), up, nose, {}}));
    Fly(15, [&] {
        ship.GetEnvironment().gravity = ship.GetLocalUp() * -9.8f;
        ship.altitude = static_cast<float>(ship.GetPosition().y - Ground);
        // Checked before every frame, so that even a short landing fails. The impact checked at
        // the end proves that the ship did touch the roof.
        EXPECT_FALSE(ship.HasCollidable());
    });
    EXPECT_GT(ship.hardestImpact, 0);
}

// Pressed hard onto it, it rocked from one foot to the other there.
TEST_P(Landing, AShipStandsOnAHullInSpace) {
    SetGlobalPhysicsMode(GetParam());
    Roof hull(game);
    solver.AddCollidable(&hull);
    FlyingShip& ship = AddShip(true);
    ship.SetPosition({0, hull.height + 5, 0});
    // Nothing has set any gravity, so the engine alone presses the ship onto the hull.
    Hold(ship, EngineDown, 5);
    EXPECT_EQ(ship.GetCollidable(), &hull);
}

// Each of its sides stands on something else: a foot on a beam, say, and the others on the ground.
TEST_P(Landing, AShipStandsOnTwoThingsAtOnce) {
    struct Half : Floor {
        Half(double height, double side)
            : Floor(height)
            , side(side) {}
        bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                         CollisionKinds kinds) override {
            // Each half takes the segments that end on its side of x = 0. The one on the right is
            // 0.1 higher.
            return end.x * side > 0 && Floor::TestSegment(start, end, hit, kinds);
        }
        const double side;
    };
    SetGlobalPhysicsMode(GetParam());
    Half ground(Ground, -1), beam(Ground + 0.1, 1);
    solver.AddCollidable(&ground);
    solver.AddCollidable(&beam);
    FlyingShip& ship = AddShip(true);
    // Off the middle by half a metre, so the ship straddles the step unevenly.
    ship.SetPosition({-0.5, Ground + 5, 0});
    Fly(10, [&] {
        ship.GetEnvironment().gravity = ship.GetLocalUp() * -9.8f;
        ship.altitude = static_cast<float>(ship.GetPosition().y - Ground);
    });
    // Doesn't ask which one it is, as the ship may name either of the two.
    EXPECT_TRUE(ship.HasCollidable());
}

// Its feet find no room there. In its middle a ship stands, from its side it slides down.
TEST_F(Flying, AShipDoesntHangOnATower) {
    struct Tower : LiveObject, Floor {
        explicit Tower(GameApp& game)
            : LiveObject(game, "Tower", 1)
            , Floor(Ground + 15) {}
        bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                         CollisionKinds kinds) override {
            constexpr double narrow = 1.5;
            // Leaves a column three metres wide: a segment counts only if it ends within 1.5
            // metres of the axis in both x and z.
            return std::abs(end.x) < narrow && std::abs(end.z) < narrow &&
                   Floor::TestSegment(start, end, hit, kinds);
        }
    };
    SetGlobalPhysicsMode(PhysicsMode::Arcade);
    Floor ground(Ground);
    Tower tower(game);
    solver.AddCollidable(&ground);
    solver.AddCollidable(&tower);
    const struct {
        double aside;
        const Collidable* landsOn;
    } places[] = {{0, &tower}, {2.5, &ground}};
    // From straight above, the ship stays on the tower. From 2.5 metres aside it must end on the
    // ground and upright, not caught on the edge.
    for (const auto& [aside, landsOn] : places) {
        FlyingShip& ship = AddShip(true);
        ship.SetPosition({aside, tower.height + 5, 0});
        Fly(25, [&] {
            ship.GetEnvironment().gravity = ship.GetLocalUp() * -9.8f;
            ship.altitude = static_cast<float>(ship.GetPosition().y - Ground);
        });
        EXPECT_EQ(ship.GetCollidable(), landsOn) << aside;
        EXPECT_GT(ToWorld(ship.GetOrientation(), {0, 1, 0}).y, 0.95f) << aside;
        ship.SetPosition({0, Ground + 5000, 0});
    }
}

// Its wing sticks in a gap that is too narrow for it to turn upright.
TEST_P(Landing, AShipGetsOutOfAGap) {
    constexpr double top = 8, halfGap = 1;
    // One side of the gap, solid from its inner face outwards and up to its top. The side is -1 or
    // 1 and mirrors x, so the same code serves both walls.
    struct Wall : LiveObject, Collidable {
        Wall(GameApp& game, double side)
            : LiveObject(game, "Wall", 1)
            , side(side) {}
        bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                         CollisionKinds /*kinds*/) override {
            // Takes the distances of both ends from a surface, positive outside. There is a hit
            // when the segment goes from outside to inside: from 2 to -1 it is 2 / 3 of the way
            // along. The point must also lie on the part of the plane that belongs to the wall.
            const auto enter = [&](double from, double to, const N5mVector& normal) {
                if (from < 0 || to >= 0)
                    return false;
                hit.point = start + (end - start) * (from / (from - to));
                hit.normal = normal;
                hit.collidable = this;
                return hit.point.y <= Ground + top && hit.point.x * side >= halfGap;
            };
            // The top is tried first, then the inner face. On the right wall, a segment from x =
            // 0.5 to 1.5 has the distances 0.5 and -0.5, meets the face at x = 1 and gets a normal
            // that points back into the gap.
            return enter(start.y - Ground - top, end.y - Ground - top, {0, 1, 0}) ||
                   enter(halfGap - start.x * side, halfGap - end.x * side, {static_cast<float>(-side), 0, 0});
        }
        const double side;
    };
    SetGlobalPhysicsMode(GetParam());
    Floor ground(Ground);
    Wall left(game, -1), right(game, 1);
    solver.AddCollidable(&ground);
    solver.AddCollidable(&left);
    solver.AddCollidable(&right);
    FlyingShip& ship = AddShip(true);
    solver.AddCollidable(&ship);
    // Rolled by 86 degrees, so that a wing points down into the gap of two metres when the ship
    // falls from above the walls.
    ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 0, 1}, 1.5f));
    ship.SetPosition({0, Ground + 12, 0});
    Fly(20, [&] {
        ship.GetEnvironment().gravity = ship.GetLocalUp() * -9.8f;
        ship.altitude = static_cast<float>(ship.GetPosition().y - Ground);
    });
    EXPECT_TRUE(ship.HasCollidable());
    EXPECT_GT(ToWorld(ship.GetOrientation(), {0, 1, 0}).y, 0.95f);
}

TEST_P(Landing, AShipOnItsBackTurnsOver) {
    SetGlobalPhysicsMode(GetParam());
    Floor ground(Ground);
    solver.AddCollidable(&ground);
    FlyingShip& ship = AddShip(true);
    ship.GetCollisionPoints().Add({0, 1, -3}); // its fin
    // Three radians are about 172 degrees. Not quite upside down, it has a side to which it can
    // roll.
    ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 0, 1}, 3));
    ship.SetPosition({0, Ground + 4, 0});
    float mostUpright = -1;
    Fly(20, [&] {
        ship.GetEnvironment().gravity = ship.GetLocalUp() * -9.8f;
        ship.altitude = static_cast<float>(ship.GetPosition().y - Ground);
        // Keeps the best value of the whole flight, as the ship need only have been upright at
        // some moment. It starts at -1, the least that a cosine can be.
        mostUpright = std::max(mostUpright, ToWorld(ship.GetOrientation(), {0, 1, 0}).y);
    });
    EXPECT_GT(mostUpright, 0.9f);
}

// A tower's balcony, say.
TEST_P(Landing, AShipLandsUnderAnEdge) {
    // A ceiling that is met only from below and only where z is less than -2. Its normal points
    // down, so it pushes back whatever rises into it.
    struct Edge : Collidable {
        bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                         CollisionKinds /*kinds*/) override {
            if (start.y > height || end.y <= height)
                return false;
            hit.point = start + (end - start) * ((height - start.y) / (end.y - start.y));
            hit.normal = {0, -1, 0};
            hit.collidable = this;
            return hit.point.z < -2;
        }
        const double height = Ground + 3.3;
    } edge;
    SetGlobalPhysicsMode(GetParam());
    Floor ground(Ground);
    solver.AddCollidable(&ground);
    solver.AddCollidable(&edge);
    FlyingShip& ship = AddShip(true);
    ship.GetCollisionPoints().Add({0, 1, -3}); // its fin
    // The fin's point is 1 above the ship's origin and so starts at 3.1, just under the edge at
    // 3.3. At z = -3 it is beneath the edge, while the origin is not.
    ship.SetPosition({0, Ground + 2.1, 0});
    Fly(10, [&] {
        ship.GetEnvironment().gravity = ship.GetLocalUp() * -9.8f;
        ship.altitude = static_cast<float>(ship.GetPosition().y - Ground);
    });
    EXPECT_TRUE(ship.HasCollidable());
}

// In air the engine for up works near the ground only. A roof counts as ground.
TEST_P(Landing, AShipTakesOffFromAHighRoof) {
    constexpr double height = 200;
    SetGlobalPhysicsMode(GetParam());
    Floor roof(Ground + height);
    solver.AddCollidable(&roof);
    FlyingShip& ship = AddShip(true);
    ship.SetPosition({0, roof.height + 5, 0});
    ship.Breathe(0.5f);
    const auto fly = [&](bool rises) {
        Fly(10, [&] {
            ship.GetEnvironment().gravity = ship.GetLocalUp() * -9.8f;
            // Measured from the ground and not from the roof, so the ship stands at about 200 and
            // must climb past 220.
            ship.altitude = static_cast<float>(ship.GetPosition().y - Ground);
            ship.SetEngineOn(EngineUp, rises);
        });
    };
    fly(false);
    ASSERT_TRUE(ship.HasCollidable());
    fly(true);
    EXPECT_GT(ship.altitude, height + 20);
}

// Else it would be held there: its lift presses it on.
TEST_P(Landing, AShipOnItsBackHasntLanded) {
    SetGlobalPhysicsMode(GetParam());
    FlyingShip& ship = AddShip(true);
    Floor hull(Ground);
    solver.AddCollidable(&hull);
    // The highest point of the hull is the lowest once the ship is upside down. It starts a
    // centimetre above the surface.
    float height = 0;
    for (const N5mVector& point : ship.GetCollisionPoints())
        height = std::max(height, point.y);
    ship.SetPosition({0, Ground + height + 0.01, 0});
    ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 0, 1}, std::numbers::pi_v<float>));
    Fly(20, [&] {
        // Points along the ship's own up, which is down here, so the engine presses it onto the
        // hull in every frame.
        ship.SetEngineOn(EngineUp, true);
        EXPECT_FALSE(ship.HasCollidable());
    });
    EXPECT_GT(ship.hardestImpact, 0);
}

namespace {

// The side of an asteroid that turns towards whoever stands on it.
struct Slope : Collidable, TurningGround {
    static constexpr double Speed = 0.01; // radians per second
    const TVector<double> middle{-100, Sky::Ground, 0};
    const double& time;
    const double steep;   // radians, at first
    const double outside; // metres from its middle

    explicit Slope(const double& time, double steep = 0.2, double outside = 0)
        : time(time)
        , steep(steep)
        , outside(outside) {}

    // Distance from the surface along its normal, negative inside. An outside of 2 would move the
    // surface 2 outwards from the middle.
    double GetHeight(const TVector<double>& place) const {
        return (place - middle).DotWith(GetNormal()) - outside;
    }
    TVector<double> GetNormal() const {
        // At 0.2 radians the normal starts as (0.20, 0.98, 0) and is upright after 20 seconds.
        // Beyond that it leans the other way.
        const double angle = Speed * time - steep;
        return {-std::sin(angle), std::cos(angle), 0};
    }
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds) override {
        const double from = GetHeight(start), to = GetHeight(end);
        // A start exactly on the surface still counts as outside, and an end exactly on it isn't a
        // hit yet.
        if (from < 0 || to >= 0)
            return false;
        hit.collidable = this;
        hit.point = start + (end - start) * (from / (from - to));
        hit.normal = GetNormal().ToFloat();
        return true;
    }
    bool FindTurn(const TVector<double>&, double seconds, Turn& turn) override {
        turn.middle = middle;
        // Has to agree with GetNormal(): a positive turn about Z carries +Y towards -X, just as
        // the normal moves.
        turn.turn.SetAxisAngle({0, 0, 1}, static_cast<float>(Speed * seconds));
        return true;
    }
};

// A flat bottom, two metres wide.
struct Trough : Slope {
    Slope sides[2];

    // The sides lean by 0.6 radians either way and lie 0.56 below the middle along their normals.
    // They meet the bottom at 0.56 / sin(0.6) = 0.99 metres to the left and right. The three
    // planes share the middle and the speed, so the trough turns as one.
    explicit Trough(const double& time)
        : Slope(time, 0)
        , sides{Slope(time, 0.6, -0.56), Slope(time, -0.6, -0.56)} {}

    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override {
        bool isHit = Slope::TestSegment(start, end, hit, kinds);
        // Each further plane is tested only up to the hit found so far. A new hit is therefore
        // nearer, and the one left at the end is the first along the segment.
        for (Slope& side : sides)
            isHit |= side.TestSegment(start, isHit ? hit.point : end, hit, kinds);
        // The sides put themselves in here. The trough replaces them, so a ship standing on a side
        // has landed on the trough and turns with it.
        hit.collidable = this;
        return isHit;
    }
};

} // namespace

// Where nothing has weight, too.
TEST_P(Landing, AShipStaysOnAnAsteroidUntilItIsLifted) {
    SetGlobalPhysicsMode(GetParam());
    SetGlobalPhysicsFlags(HoldLevel);
    FlyingShip& ship = AddShip(true);
    Slope asteroid(game.clock.gameTime);
    solver.AddCollidable(&asteroid);
    ship.SetPosition({0, Ground, 0});
    const auto fly = [&](double seconds, std::initializer_list<int> channels, bool stands) {
        Fly(seconds, [&] {
            ship.altitude = static_cast<float>(asteroid.GetHeight(ship.GetPosition()));
            for (const int channel : channels)
                ship.SetEngineOn(channel, true);
            // Demands standing only where the caller asks for it: falling and taking off pass
            // either way.
            EXPECT_TRUE(ship.HasCollidable() || !stands);
        });
    };
    // The ship starts about 100 * sin(0.2) = 20 metres above the surface. The engine brings it
    // down, as no gravity is set here.
    fly(25, {EngineDown}, false);
    ASSERT_EQ(ship.GetCollidable(), &asteroid);
    ship.SetSteeringInput(0.5f, 0.3f, 0);
    fly(5, {EngineDown, FwdPlanetary}, true);
    ship.SetSteeringInput(0, 0, 0);
    fly(10, {EngineUp}, false);
    EXPECT_FALSE(ship.HasCollidable());
    EXPECT_GT(ship.altitude, 20);
}

// It turns its feet towards the slope instead of sliding down.
TEST_P(Landing, AShipComesToRestOnASteepAsteroid) {
    SetGlobalPhysicsMode(GetParam());
    SetGlobalPhysicsFlags(HoldLevel);
    FlyingShip& ship = AddShip(true);
    Slope asteroid(game.clock.gameTime, 0.9);
    solver.AddCollidable(&asteroid);
    // Ten metres out along the normal, with the ship's up still +Y. It arrives tilted against the
    // slope by about 0.9 radians, or 52 degrees.
    ship.SetPosition(asteroid.middle + asteroid.GetNormal() * 10);
    ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, 0.8f));
    Fly(12, [&] {
        ship.altitude = static_cast<float>(asteroid.GetHeight(ship.GetPosition()));
        ship.SetEngineOn(EngineDown, true);
    });
    EXPECT_EQ(ship.GetCollidable(), &asteroid);
}

// Where two of its feet stand on the sides, it lowers the third.
TEST_P(Landing, AShipComesToRestOnUnevenGround) {
    SetGlobalPhysicsMode(GetParam());
    SetGlobalPhysicsFlags(HoldLevel);
    FlyingShip& ship = AddShip(true);
    Trough asteroid(game.clock.gameTime);
    solver.AddCollidable(&asteroid);
    // Above the middle of the flat bottom, which is level at first and turns by 0.12 radians
    // during the 12 seconds.
    ship.SetPosition(asteroid.middle + asteroid.GetNormal() * 10);
    Fly(12, [&] {
        ship.altitude = static_cast<float>(asteroid.GetHeight(ship.GetPosition()));
        ship.SetEngineOn(EngineDown, true);
    });
    EXPECT_EQ(ship.GetCollidable(), &asteroid);
}

// The names replace the parameter's index in the test's name, so a failure tells its physics mode.
INSTANTIATE_TEST_SUITE_P(, Landing, testing::Values(PhysicsMode::Arcade, PhysicsMode::Simulator),
                         [](const auto& mode) {
                             return mode.param == PhysicsMode::Arcade ? "Arcade" : "Simulator";
                         });
