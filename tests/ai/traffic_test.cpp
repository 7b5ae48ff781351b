/*
 * Sends pilots past a rock, out of a hull and through each other's paths, and checks that they
 * arrive without touching. In each frame the tests measure distances or crossings themselves, and
 * the "Fly " events prove arrival, as a ship that never moved would not collide either.
 */
#include "objects/physics/body_frame.h"
#include "objects/physics/sphere_tests.h"
#include "tests/ai/space.h"

#include <numbers>

// Nobody flies into anything.

namespace {

// A station, as pilots see it.
struct Rock : Collidable {
    // Rays pass through, so pilots can learn of the rock through sphere sweeps alone.
    bool TestSegment(const TVector<double>&, const TVector<double>&, RayHit&, CollisionKinds) override {
        return false;
    }
    bool TestSphere(const Sweep& sweep, SweepHit& hit) override {
        hit.centre = centre;
        hit.radius = radius;
        // Adding the sweep's radius turns a moving sphere into a plain segment: 30 against 400 is
        // a line against 430.
        return IntersectSegmentSphere(centre, radius + sweep.radius, sweep.start, sweep.end, hit.point,
                                      hit.normal);
    }
    TVector<double> centre;
    float radius = 400;
};

// The parameter is the number of frames per second.
class Traffic : public PilotsSpace, public testing::WithParamInterface<int> {};

} // namespace

TEST_P(Traffic, PassesByWhatIsInTheWay) {
    Rock rock;
    // Halfway on the straight line to the goal.
    rock.centre = At(0, 0, 3000);
    Ship& ship =
        AddPilot("pilot", At(0, 0, 0), "'Fly', {'Point' => vector(0,7000000,6000), 'Radius' => 100}");
    double nearest = 1e9;
    TakeEvents();
    FlyAt(GetParam(), 120, [&] {
        nearest = std::min(nearest, (ship.GetPosition() - rock.centre).Length());
        return true;
    });
    EXPECT_GT(nearest, rock.radius + ship.GetRadius());
    EXPECT_EQ(TakeEvents(), "Fly ");
}

TEST_P(Traffic, LeavesAHullBesideItsTower) {
    struct Hull : Rock { // the tower's wall stands on the way out
        bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                         CollisionKinds) override {
            // Signed distances from the wall's plane. From 50 to -50 the signs differ and the
            // crossing lies at 50 / 100, half the way. Equal values are refused before the
            // division.
            const double wall = centre.z - 200, from = start.z - wall, to = end.z - wall;
            if (from * to > 0 || from == to)
                return false;
            hit.point = start + (end - start) * (from / (from - to));
            hit.normal = {0, 0, 1};
            return std::hypot(hit.point.x - centre.x, hit.point.y - centre.y) < 100;
        }
        bool TestSphere(const Sweep& sweep, SweepHit& hit) override {
            // A start inside counts as a hit, and the pilot begins about 100 from the centre of a
            // hull of 400.
            return Rock::TestSphere(sweep, hit) || (sweep.start - centre).Length() < radius;
        }
    } hull;
    hull.centre = At(0, 0, 0);
    Ship& ship =
        AddPilot("pilot", At(0, 10, -100), "'Fly', {'Point' => vector(0,7000000,-4000), 'Radius' => 100}");
    ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, std::numbers::pi));
    TVector<double> last = ship.GetPosition();
    bool meets = false;
    TakeEvents();
    FlyAt(GetParam(), 60, [&] {
        RayHit hit;
        // Tests the way since the last frame, so the thin wall can't be jumped over at 20 frames.
        meets |= hull.TestSegment(last, ship.GetPosition(), hit, AllCollisionKinds);
        last = ship.GetPosition();
        return true;
    });
    EXPECT_FALSE(meets);
    EXPECT_EQ(TakeEvents(), "Fly ");
}

TEST_P(Traffic, CrossesWithoutACrash) {
    constexpr int count = 8;
    std::vector<Ship*> ships;
    for (int i = 0; i < count; ++i) {
        // Each ship aims at the point opposite, so all eight paths cross in the middle.
        const double angle = 2 * std::numbers::pi * i / count, x = 3000 * std::sin(angle),
                     z = 3000 * std::cos(angle);
        const std::string aim = std::to_string(-x) + ",7000000," + std::to_string(-z);
        ships.push_back(&AddPilot(("ship" + std::to_string(i)).c_str(), At(x, 0, z),
                                  "'Fly', {'Point' => vector(" + aim +
                                      "), 'Radius' => 200}, "
                                      "'AvoidCollision', {}"));
        // The extra half turn points the nose inwards.
        ships.back()->SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, angle + std::numbers::pi));
    }
    TakeEvents();
    double closest = 1e9;
    FlyAt(GetParam(), 200, [&] {
        for (const Ship* one : ships)
            for (const Ship* other : ships)
                if (one < other)
                    closest = std::min(closest, (one->GetPosition() - other->GetPosition()).Length());
        return true;
    });
    EXPECT_GT(closest, ships[0]->GetDimensions().z);
    std::string all;
    for (int i = 0; i < count; ++i)
        all += "Fly ";
    EXPECT_EQ(TakeEvents(), all);
}

INSTANTIATE_TEST_SUITE_P(Frames, Traffic, testing::Values(20, 60, 200));
