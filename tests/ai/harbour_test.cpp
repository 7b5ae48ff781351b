/*
 * Sends ships under orders to ports, docks and rocks and checks where they end, how near they come
 * to each other and which events they raise. Plate, Ball and Ramp give a port its deck by
 * arithmetic: the solver asks their TestSegment. Harbour opens one of them, or a dock with check
 * points, under the name to which the orders refer. FlyAt then runs the frames and asks a lambda
 * before each one; false ends the flight. A port has to be given to the solver before ships can
 * land on it. GetParam is the number of frames a second.
 */
#include "objects/asteroid_surfaces.h"
#include "objects/physics/sphere_tests.h"
#include "stations/station_kinds.h"
#include "tests/ai/space.h"

// Ships come to stations, one after the other.

namespace {

// Its deck is level, however it stands.
struct Plate : SmallPort {
    using SmallPort::SmallPort;
    // Reports a hit when the start is at or above the deck and the end is below it, so a ship can
    // rise through the deck but not sink through it.
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds) override {
        const double above = start.y - GetPosition().y, below = end.y - GetPosition().y;
        if (above < 0 || below >= 0)
            return false;
        hit.collidable = this;
        // This takes the share of the way that lies above the deck: from 3 m above to 1 m below it
        // is 3 / 4. The check before keeps the divisor greater than 0.
        hit.point = start + (end - start) * (above / (above - below));
        hit.normal = {0, 1, 0};
        hit.surfaceVelocity = {};
        // The deck ends 200 m to each side. Its z is counted from the port and its x from 0, where
        // OpenPort puts it.
        return std::abs(hit.point.x) < 200 && std::abs(hit.point.z - GetPosition().z) < 200;
    }
};

struct Ball : Plate {
    using Plate::Plate;
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds) override {
        // A segment that starts within the ball is no hit, so the ball stops ships from outside
        // and doesn't hold one that is already in it.
        if ((start - GetPosition()).Length() < 300 ||
            !IntersectSegmentSphere(GetPosition(), 300, start, end, hit.point, hit.normal))
            return false;
        hit.collidable = this;
        hit.surfaceVelocity = {};
        return true;
    }
};

// Its deck rises to the right.
struct Ramp : Plate {
    using Plate::Plate;
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override {
        // Lowers a place by the rise of the deck at its x, which makes the deck level for Plate:
        // 100 m to the right it takes off 20 m. Straight lines stay straight under this, so Plate
        // still finds the right share of the way.
        const auto flatten = [this](const TVector<double>& place) {
            return place - TVector<double>{0, 0.2 * (place.x - GetPosition().x), 0};
        };
        if (!Plate::TestSegment(flatten(start), flatten(end), hit, kinds))
            return false;
        hit.point.y += 0.2 * (hit.point.x - GetPosition().x);
        // This is at right angles to the slope: (-0.2, 1) times its direction (1, 0.2) gives 0.
        hit.normal = WithLength({-0.2f, 1, 0}, 1);
        return true;
    }
};

class Harbour : public PilotsSpace, public testing::WithParamInterface<int> {
protected:
    template <class Object, class Record>
    Object& Open(std::unique_ptr<Record> record) {
        return PilotsSpace::Open<Object>("harbour", std::move(record), At(0, 0, 5000));
    }
    template <class Object = Plate>
    Plate& OpenPort() {
        return Open<Object>(std::make_unique<dmPort>());
    }
    Exterior& OpenDock() {
        // The check points are 0, 100 and 400 m before the station, so they have z 5000, 4900 and
        // 4600, and the outermost is the widest.
        Exterior& station = Open<Exterior>(MakeDock({{0, 20}, {100, 20}, {400, 40}}));
        EXPECT_EQ(station.GetCheckPoints().size(), 3u);
        return station;
    }
    // Starts the ships 300 m apart to the side and 200 m apart in depth, named from guest0 on.
    // Events raised so far are thrown away, so that a test sees those of the flight alone.
    std::vector<Ship*> Send(int count, const std::string& task) {
        std::vector<Ship*> ships;
        for (int i = 0; i < count; ++i)
            ships.push_back(&AddPilot(("guest" + std::to_string(i)).c_str(), At(300 * i, 100, -200 * i),
                                      "'" + task + "', {'Target' => 'harbour'}"));
        TakeEvents();
        return ships;
    }
    float GetClosest(const std::vector<Ship*>& ships) const {
        // Comparing addresses takes each pair once and leaves out a ship with itself. With fewer
        // than two ships the 1e9 stays.
        double closest = 1e9;
        for (const Ship* one : ships)
            for (const Ship* other : ships)
                if (one < other)
                    closest = std::min(closest, (one->GetPosition() - other->GetPosition()).Length());
        return static_cast<float>(closest);
    }
};

} // namespace

TEST_P(Harbour, HasAPlaceForEachShipAndTheLastOneWaits) {
    Plate& plate = OpenPort();
    // SmallPort has its places at y = 80. Turned like this they lie 80 m along the deck, which
    // stays level, and not 80 m above it.
    plate.SetOrientation(N5mQuaternion().SetAxisAngle({1, 0, 0}, -M_PI / 2)); // its Z is the location's Y
    solver.AddCollidable(&plate);
    const std::vector<Ship*> ships = Send(4, "LandOnPort");
    float closest = 1e9f;
    // The flight lasts the full 400 seconds, so that the fourth ship has time to land where it
    // should not.
    FlyAt(GetParam(), 400, [&] {
        closest = std::min(closest, GetClosest(ships));
        return true;
    });
    EXPECT_GT(closest, 20);
    int standing = 0;
    for (const Ship* ship : ships)
        standing += ship->GetCollidable() == &plate;
    EXPECT_EQ(standing, 3);
    EXPECT_EQ(TakeEvents(), "ShipLanded LandOnObject ShipLanded LandOnObject ShipLanded LandOnObject ");
}

TEST_P(Harbour, CarriesShipsAlsoOnASlopingDeck) {
    Plate& ramp = OpenPort<Ramp>();
    ramp.SetOrientation(N5mQuaternion().SetAxisAngle({1, 0, 0}, -M_PI / 2)); // its Z is the location's Y
    solver.AddCollidable(&ramp);
    for (const Ship* ship : Send(3, "LandOnPort")) {
        FlyAt(GetParam(), 150, [&] { return ship->GetAI().GetTaskCount() > 0; });
        EXPECT_EQ(ship->GetCollidable(), &ramp) << "it fell through";
    }
}

// Missions that wait for somebody at a station ask for the site.
TEST_F(Harbour, TellsWhoLiesOnItsHullFromWhoHasArrived) {
    Exterior& station = OpenDock();
    Ship& ship = AddPilot("guest", At(0, 200, 5000));
    TakeEvents();
    ship.SetCollidable(&station);
    EXPECT_EQ(TakeEvents("site"), "ShipLanded ");
    ship.SetCollidable(nullptr);
    EXPECT_EQ(TakeEvents(), "ShipTakeOff ");
}

// On an object without a port, and on a rock among others.
TEST_P(Harbour, IsNoneWhereShipsLandAnywhere) {
    // Takes the place of the planet: there is no air, the surface is 5000 m away from everywhere,
    // and of eight indices just 7 has a rock. FindAsteroid fills in the others too, so its result
    // has to be looked at.
    struct Rocks : Planet, AsteroidSurfaces {
        float Radius() const override { return 0; }
        float AvoidanceMargin() const override { return 0; }
        N5mVector AtmosphereDensity(const TVector<double>&) const override { return {}; }
        float SpaceFactor(const TVector<double>&) const override { return 1; }
        float SurfaceDistance(const TVector<double>&, Collidable**) override { return 5000; }
        const AsteroidSurfaces* GetAsteroids() const override { return this; }
        int GetAsteroidCount() const override { return 8; }
        bool FindAsteroid(int index, Asteroid& asteroid) const override {
            asteroid = {rock.centre, rock.radius};
            return index == 7;
        }
        bool TraceAsteroid(int, const TVector<double>&, const TVector<double>&,
                           TVector<double>&) const override {
            return false;
        }
        struct Rock : Collidable {
            bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                             CollisionKinds kinds) override {
                // A segment has to end within the rock to hit it; one that passes right through
                // doesn't.
                if (!(kinds & CollidesAsAsteroids) || (end - centre).Length() > radius ||
                    !IntersectSegmentSphere(centre, radius, start, end, hit.point, hit.normal))
                    return false;
                hit.collidable = this;
                hit.surfaceVelocity = {};
                return true;
            }
            CollisionKinds GetCollisionKind() const override { return CollidesAsAsteroids; }
            TVector<double> centre = At(0, 0, 4000);
            float radius = 500;
        } rock;
    };
    Plate& plate = OpenPort();
    Ship& guest = AddPilot(
        "guest", At(0, 0, 0),
        "'LandOnObject', {'Target' => 'harbour', 'Point' => vector(50,0,0), 'Normal' => vector(0,1,0)}");
    solver.AddCollidable(&plate);
    FlyAt(GetParam(), 300, [&] { return guest.GetAI().GetTaskCount() > 0; });
    EXPECT_TRUE(TakeEvents().ends_with("LandOnObject "));
    EXPECT_LT((guest.GetPosition() - At(50, 0, 5000)).Length(), 55);

    auto rocks = std::make_unique<Rocks>();
    solver.AddCollidable(&rocks->rock);
    game.starSystem = std::move(rocks);
    TakeEvents();
    // This point is in the world's coordinates, while the one above counts from the target. Seen
    // from the rock's centre it is (0, 300, -400), of length 500, so it lies right on the surface.
    Ship& miner = AddPilot("miner", At(0, 0, 0),
                           "'LandOnObject', {'Asteroid' => 7, 'Point' => vector(0,7000300,3600)}");
    TakeEvents();
    FlyAt(GetParam(), 300, [&] { return miner.GetAI().GetTaskCount() > 0; });
    EXPECT_TRUE(TakeEvents().ends_with("LandOnObject "));
    EXPECT_LT((miner.GetPosition() - At(0, 300, 3600)).Length(), 55);
    const N5mVector out = WithLength({0, 300, -400}, 1);
    EXPECT_GT(ToWorld(miner.GetOrientation(), {0, 1, 0}).DotWith(out), 0.95f) << "it stands";
}

// Also when the place that he was told lies inside, and while it flies away under him.
TEST_P(Harbour, IsLandedOnFromOutside) {
    Plate& ball = OpenPort<Ball>();
    ball.SetDimensions({600, 600, 600});
    solver.AddCollidable(&ball);
    for (const float speed : {0.0f, 20.0f}) {
        SCOPED_TRACE(speed);
        Ship& guest = AddPilot(speed > 0 ? "hunter" : "guest", At(0, 0, 0),
                               "'LandOnObject', {'Target' => 'harbour', 'Normal' => vector(0,1,0)}");
        TakeEvents();
        FlyAt(GetParam(), 300, [&] {
            // The ball moves before the ships do in the same frame: 1 m at 20 frames a second and
            // 0.1 m at 200, which is 20 m a second at both.
            ball.SetPosition(ball.GetPosition() + TVector<double>{speed / GetParam(), 0, 0});
            return guest.GetAI().GetTaskCount() > 0;
        });
        EXPECT_TRUE(TakeEvents().ends_with("LandOnObject "));
        // The fighter's lowest points are 3 m below its centre, and the ball's radius is 300.
        EXPECT_NEAR((guest.GetPosition() - ball.GetPosition()).Length(), 303, 8);
        EXPECT_EQ(guest.GetDamageRatio(), 0);
        guest.SetCollidable(nullptr);
        guest.SetPosition(At(0, 90000, 0));
    }
}

// Ships come to rest on a slope, the player's exactly where there is room. It fell through while it moved
// aside, and on a steeper one its order never ended; in air all hung above it for ever.
TEST_P(Harbour, CarriesShipsAlsoOnASlope) {
    Plate& ball = OpenPort<Ball>();
    ball.SetDimensions({600, 600, 600});
    solver.AddCollidable(&ball);
    const struct {
        // The side is counted from the top of the ball, where the slope has the sine side / 300,
        // so 200 gives about 42 degrees. The fifth case stands in thick air near the ground, and
        // in the last the ship isn't the player's.
        double side, height = Height;
        bool isPlayer = true;
    } cases[] = {{20}, {-80}, {140}, {-200}, {100, Ground + 100}, {150, Height, false}};
    for (const auto& [side, height, isPlayer] : cases) {
        ball.SetPosition(At(0, 0, 5000, height));
        // This is the height of the surface at that side: 140 gives the root of 90000 - 19600,
        // about 265.
        const std::string name = std::to_string(side),
                          up = std::to_string(std::sqrt(300 * 300 - side * side));
        SCOPED_TRACE(name);
        const std::string order = "'LandOnObject', {'Target' => 'harbour', 'Point' => vector(" + name + "," +
                                  up + ",0), 'Normal' => vector(0,1,0)}";
        const TVector<double> start = At(0, 500, 0, height);
        Ship& ship =
            isPlayer ? AddPilot<OwnShip>(name.c_str(), start, order) : AddPilot(name.c_str(), start, order);
        FlyAt(GetParam(), 100, [&] { return ship.GetAI().GetTaskCount() > 0; });
        EXPECT_EQ(ship.GetAI().GetTaskCount(), 0);
        EXPECT_TRUE(ship.HasCollidable());
        EXPECT_GT((ship.GetPosition() - ball.GetPosition()).Length(), 301);
        EXPECT_NEAR(ship.GetPosition().x, side, 10);
        ship.SetCollidable(nullptr);
        ship.SetPosition(At(0, 90000, 0));
    }
}

// A ship that meets him on his way there only pushes him aside for a moment.
TEST_P(Harbour, CarriesThePlayerAlsoAfterABump) {
    Plate& plate = OpenPort();
    solver.AddCollidable(&plate);
    auto& ship = AddPilot<OwnShip>("guest", At(0, 0, 0),
                                   "'LandOnObject', {'Target' => 'harbour', 'Point' => vector(0,0,-190), "
                                   "'Normal' => vector(0,1,0)}");
    // It waits 200 m over its place, which is 10 m within the deck's edge at z 4800.
    const auto isAbove = [&] { return (ship.GetPosition() - At(0, 200, 4810)).Length() < 45; };
    // The flight goes on until it is near that point and almost at rest, so that the push meets it
    // there and not on its way.
    FlyAt(GetParam(), 100, [&] { return !isAbove() || ship.GetSpeed() > 1; });
    ASSERT_TRUE(isAbove());
    ship.ApplyImpulse({0.5f, 0, 0}, {});
    FlyAt(GetParam(), 100, [&] { return ship.GetAI().GetTaskCount() > 0; });
    EXPECT_EQ(ship.GetCollidable(), &plate) << "it sank past its edge";
}

TEST_P(Harbour, IsReachedAlsoOnTheGround) {
    Plate& plate = OpenPort();
    plate.SetPosition(At(0, 0, 5000, Ground + 20));
    solver.AddCollidable(&plate);
    // The second order leads 150 m above the plate, and the third 150 m above Ground, which is 130
    // m above the plate. With a radius of 100 both end less than 300 m from it.
    for (const char* task :
         {"'LandOnObject', {'Target' => 'harbour', 'Point' => vector(50,0,0), 'Normal' => vector(0,1,0)}",
          "'FlyToObject', {'Target' => 'harbour', 'Point' => vector(0,150,0), 'Radius' => 100}",
          "'Fly', {'Point' => vector(0,6000150,5000), 'Radius' => 100}"}) {
        Ship& guest = AddPilot(task, At(0, 0, 0, Ground + 3000), task);
        FlyAt(GetParam(), 200, [&] { return guest.GetAI().GetTaskCount() > 0; });
        EXPECT_EQ(guest.GetAI().GetTaskCount(), 0) << task;
        EXPECT_LT((guest.GetPosition() - plate.GetPosition()).Length(), 300) << task;
        EXPECT_EQ(guest.GetDamageRatio(), 0) << task;
        guest.SetCollidable(nullptr);
        guest.SetPosition(At(0, 90000, 0));
    }
}

// In air its pilot took it off again at once.
TEST_P(Harbour, KeepsWhoHasLandedHighAboveTheGround) {
    Plate& plate = OpenPort();
    plate.SetPosition(At(0, 0, 5000, Ground + 400));
    solver.AddCollidable(&plate);
    Ship& ship = AddPilot(
        "guest", At(0, 0, 0, Ground + 1500),
        "'LandOnObject', {'Target' => 'harbour', 'Point' => vector(50,0,0), 'Normal' => vector(0,1,0)}");
    FlyAt(GetParam(), 100, [&] { return ship.GetAI().GetTaskCount() > 0; });
    FlyAt(GetParam(), 5);
    EXPECT_EQ(ship.GetCollidable(), &plate);
}

TEST_P(Harbour, LetsInOneShipAfterTheOther) {
    Exterior& station = OpenDock();
    const std::vector<Ship*> ships = Send(3, "Dock");
    std::string inside;
    float closest = 1e9f;
    FlyAt(GetParam(), 600, [&] {
        closest = std::min(closest, GetClosest(ships));
        for (Ship* ship : ships)
            if (ship->GetAI().GetTaskCount() == 0 && ship->IsPhysicsEnabled()) { // it is taken in
                EXPECT_LT((ship->GetPosition() - At(0, 0, 4900)).Length(), 30);
                inside += ship->GetDescription()->Name.View();
                // This also marks it as taken in, so that the condition above counts it once.
                ship->SetPhysicsEnabled(false);
                // The way is clear for the next one. The length of the names puts the ships at x
                // 6000, 12000 and 18000, so that GetClosest doesn't find them close together.
                ship->SetPosition(At(1000.0 * static_cast<double>(inside.size()), 9000, 0));
            }
        // The names guest0 to guest2 have six letters each, so 18 means that all three are in.
        return inside.size() < 18;
    });
    EXPECT_EQ(TakeEvents(), "Dock Dock Dock ");
    EXPECT_EQ(station.GetDockingShip(), nullptr);
    EXPECT_GT(closest, 20);
}

// The autopilot would leave him on his way into the hull.
TEST_P(Harbour, StopsThePlayerWhenItsDockCloses) {
    Exterior& dock = OpenDock();
    dock.SetCheckPointsEnabled(true);
    const OwnShip& guest = AddPilot<OwnShip>("guest", At(0, 0, 0), "'Dock', {'Target' => 'harbour'}");
    FlyAt(GetParam(), 100, [&] { return (dock.GetPosition() - guest.GetPosition()).Length() > 1500; });
    EXPECT_GT(guest.GetSpeed(), 100);
    dock.SetCheckPointsEnabled(false);
    FlyAt(GetParam(), 0.1);
    FlyAt(GetParam(), 20, [&] { return guest.GetAI().GetTaskCount() > 0; });
    // Without an order OwnShip isn't computer controlled any more, so its speed has to be gone by
    // then.
    EXPECT_LT(guest.GetSpeed(), 0.2f);
}

// It turns so slowly that it would circle round the way in.
TEST_P(Harbour, LetsInAFreighterFromTheSide) {
    OpenDock();
    auto type = std::make_unique<dmShipInfo>();
    type->Name = "freighter";
    type->Model = CONTENT_FOLDER "/files/Models/Mule/Mule.ini";
    type->AITable = CONTENT_FOLDER "/files/AI/vantrels.n5c";
    // AddPilot uses the type that is set here and makes its own only when there is none.
    fighter = type.get();
    world.AddEquipment(std::move(type));
    Ship& freighter = AddPilot("freighter", At(-1500, 0, 4300), "'Dock', {'Target' => 'harbour'}");
    TakeEvents();
    FlyAt(GetParam(), 120, [&] { return freighter.GetAI().GetTaskCount() > 0; });
    EXPECT_EQ(TakeEvents(), "Dock ");
}

// Straight up through the air first, and then round the planet: to some it stands below the horizon.
TEST_P(Harbour, LetsInWhoComesFromTheGroundFarAway) {
    OpenDock();
    // From the ground a station 7000 km from the centre is in sight up to the angle whose cosine
    // is 6 / 7, about 0.54. So it is in sight from 0.3 and hidden from 0.7.
    for (const double angle : {0.3, 0.7}) { // radians, as seen from the planet's centre
        SCOPED_TRACE(angle);
        const TVector<double> start = TVector<double>{0, std::cos(angle), -std::sin(angle)} * (Ground + 1000);
        Ship& guest = AddPilot(angle > 0.5 ? "stranger" : "guest", start, "'Dock', {'Target' => 'harbour'}");
        TakeEvents();
        FlyAt(GetParam(), 1200, [&] { return guest.GetAI().GetTaskCount() > 0; });
        EXPECT_EQ(TakeEvents(), "Dock ");
        guest.SetPosition(At(0, 90000, 0));
    }
}

// He stood still between two headings: down to it, and along the ground.
TEST_P(Harbour, LetsInWhoComesFromAboveIt) {
    constexpr double radius = 900'000;
    auto moon = std::make_unique<Moon>(radius, 0);
    moon->description = &place;
    game.starSystem = std::move(moon);
    OpenDock().SetPosition(At(0, 0, 0, radius + 4000));
    Ship& guest = AddPilot("guest", At(0, 0, -8000, radius + 9500), "'Dock', {'Target' => 'harbour'}");
    TakeEvents();
    FlyAt(GetParam(), 200, [&] { return guest.GetAI().GetTaskCount() > 0; });
    EXPECT_EQ(TakeEvents(), "Dock ");
}

TEST_P(Harbour, IsReachedFromTheGroundBelowIt) {
    Plate& plate = OpenPort();
    plate.SetOrientation(N5mQuaternion().SetAxisAngle({1, 0, 0}, -M_PI / 2)); // its Z is the location's Y
    // The deck doesn't stop what comes from below, so the ship has to get above it before it can
    // land.
    plate.SetPosition(At(0, 0, 0, Ground + 600'000));
    solver.AddCollidable(&plate);
    auto& ship =
        AddPilot<OwnShip>("guest", At(0, 0, 0, Ground + 10), "'LandOnPort', {'Target' => 'harbour'}");
    FlyAt(GetParam(), 400, [&] { return ship.GetAI().GetTaskCount() > 0; });
    EXPECT_EQ(ship.GetCollidable(), &plate);
}

// Each TEST_P runs with steps of 0.05, about 0.017 and 0.005 seconds, as a pilot has to manage
// with all of them.
INSTANTIATE_TEST_SUITE_P(Frames, Harbour, testing::Values(20, 60, 200));
