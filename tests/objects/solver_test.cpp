/*
 * Runs the arcade solver on small bodies and checks where they end up, what they hit and what they
 * are told. A body that moves is registered with AddPhysicalObject and a thing that can be met
 * with AddCollidable, and one object may be both. Each Step then moves the bodies, reports hits
 * and attaches those that come to rest. The tests also destroy, switch off or register objects
 * twice, before or during a step, since the solver's lists must survive that. Bodies and Solver
 * are two names for one fixture and only group the tests.
 */
#include "objects/physics/body_frame.h"
#include "tests/objects/bodies.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <vector>

namespace {

// The fixture's solver outlives whatever a test body declares, so those objects are destroyed
// while still registered with it. Tests that make their own world declare it after the bodies, and
// there the solver goes first.
struct SolverTest : testing::Test {
    GameApp game;
    ArcadeSolver solver;
};

using Bodies = SolverTest;
using Solver = SolverTest;

// Turns each collision point by the body's orientation and adds the body's height. An upright box
// at height 10 with a point 1 below its middle gives 9. A body without points gives 1e9, which
// would pass any check against the floor.
double LowestPoint(Box& box) {
    double lowest = 1e9;
    for (const N5mVector& point : box.GetCollisionPoints()) {
        N5mVector offset;
        lowest = std::min(lowest, box.GetPosition().y + box.GetOrientation().RotateVector(offset, point).y);
    }
    return lowest;
}

} // namespace

TEST_F(Bodies, FallAndComeToRest) {
    struct Fall {
        const char* what;
        N5mVector velocity;
        float tilt, step;
        double farthest; // from the place below
    };
    // The third case moves 5 units in its first step, so the floor must be found along the way and
    // not just at the end of a step.
    for (const auto& [what, velocity, tilt, step, farthest] : {
             Fall{"flat", {0, 0, 0}, 0, 0.05f, 0.5},
             Fall{"on an edge", {0, 0, 0}, 0.5f, 0.016f, 1},
             Fall{"fast, in long steps", {0, -50, 0}, 0.3f, 0.1f, 40},
             Fall{"sliding", {10, 0, 0}, 0, 0.05f, 100},
         }) {
        SCOPED_TRACE(what);
        // The same fall is run twice with new objects, and both paths are kept for the comparison
        // at the end.
        std::vector<TVector<double>> paths[2];
        for (auto& path : paths) {
            Floor floor;
            Box box(game);
            ArcadeSolver world;
            world.AddPhysicalObject(&box);
            world.AddCollidable(&floor);
            box.weight = 10;
            box.SetPosition({0, 10, 0});
            box.SetVelocity(velocity);
            box.SetOrientation(N5mQuaternion().SetAxisAngle({0, 0, 1}, tilt));
            for (float time = 0; time < 60; time += step) {
                world.Step(step);
                path.push_back(box.GetPosition());
                // Checked after each step, not just at the end, since a body that sinks in and is
                // pushed out again would look right once it rests.
                ASSERT_GT(LowestPoint(box), -0.001) << time;
            }
            EXPECT_EQ(box.GetCollidable(), &floor);
            // The attachment is kept on both sides: the box knows its floor and the floor lists
            // the box once, however many steps it has rested there.
            EXPECT_EQ(floor.GetAttached().Count(), 1u);
            EXPECT_NEAR(box.GetPosition().y, 1, 0.05);
            EXPECT_LT(std::hypot(box.GetPosition().x, box.GetPosition().z), farthest);
        }
        // Compared without tolerance: equal input must give equal results to the last bit,
        // whatever addresses the objects have.
        EXPECT_EQ(paths[0], paths[1]);
    }
}

TEST_F(Bodies, ComeToRestFromAnyHeight) {
    // Height, sideways speed, tilt and step length change with periods that share no factor, so
    // the combinations keep differing. Fall 10, for example, starts at 4.3 with a sideways speed
    // of 3, a tilt of 0.3 and steps of 0.05.
    for (int fall = 0; fall < 200; ++fall) {
        SCOPED_TRACE(fall);
        Floor floor;
        Box box(game);
        ArcadeSolver world;
        world.AddPhysicalObject(&box);
        world.AddCollidable(&floor);
        box.weight = 10;
        box.SetPosition({0, 3 + fall * 0.13, 0});
        box.SetVelocity({static_cast<float>(fall % 7), -50, 0});
        box.SetOrientation(N5mQuaternion().SetAxisAngle({0, 0, 1}, 0.03f * static_cast<float>(fall % 50)));
        const float step = fall % 3 == 0 ? 0.1f : fall % 3 == 1 ? 0.05f : 0.0166f;
        float time = 0;
        // Stops at the first attachment. A box that never comes to rest runs into the time limit
        // and fails the check below.
        for (; time < 60 && !box.HasCollidable(); time += step)
            world.Step(step);
        EXPECT_LT(time, 60);
        EXPECT_GT(LowestPoint(box), -0.001);
    }
}

TEST_F(Bodies, PushWhatTheyRunInto) {
    // The second pair is fast but closes at only 5. What counts is the difference in speed, so the
    // impact must be about 5, not 500.
    for (const auto& [speed, otherSpeed] : {std::pair{40.0f, 0.0f}, {500.0f, 495.0f}}) {
        SCOPED_TRACE(speed);
        Box box(game);
        SolidSphere ball(game, 1000); // flat enough for all four points in front
        ball.SetSphereInertia(1000);
        ArcadeSolver world;
        world.AddPhysicalObject(&box);
        world.AddPhysicalObject(&ball);
        world.AddCollidable(&ball);
        box.SetPosition({-1010, 0, 0});
        box.SetVelocity({speed, 0, 0});
        ball.SetVelocity({otherSpeed, 0, 0});
        for (int step = 0; step < 300; ++step)
            world.Step(0.016f);
        // Both go on at the mean of their speeds, as equal masses do that stay together: 20 for
        // the first pair and 497.5 for the second. The tolerances follow the closing speed, so the
        // fast pair is held to 0.75.
        const float closing = speed - otherSpeed, together = (speed + otherSpeed) / 2;
        EXPECT_NEAR(std::abs(box.impact.x), closing, closing * 0.1);
        EXPECT_NEAR(box.GetVelocity().x, together, closing * 0.15);
        EXPECT_NEAR(ball.GetVelocity().x, together, closing * 0.15);
        EXPECT_LT(box.GetPosition().x, ball.GetPosition().x);
    }
}

TEST_F(Bodies, StayOutsideEachOtherAndGainNoEnergy) {
    // The collision points lie 9 from the middle, inside the ball's own surface at 10. Contact is
    // therefore a point of one ball reaching the sphere of another.
    constexpr float size = 10, reach = 9, step = 1 / 60.0f;
    std::vector<std::unique_ptr<SolidSphere>> balls;
    for (int i = 0; i < 36; ++i) {
        SolidSphere& ball = *balls.emplace_back(std::make_unique<SolidSphere>(game, size));
        for (const float end : {-reach, reach})
            for (const N5mVector& point : {N5mVector{end, 0, 0}, {0, end, 0}, {0, 0, end}})
                ball.GetCollisionPoints().Add(point);
        ball.SetSphereInertia(size);
        // Fills a grid of 4 by 3 by 3 places, 50 apart, so no two balls touch at first. Ball 0
        // starts at (-75, -50, -50) and flies at (52.5, 35, 35). All of them head for the origin
        // and would be there together after about 1.4 seconds.
        const N5mVector place{i % 4 * 50.0f - 75, i / 4 % 3 * 50.0f - 50, i / 12 * 50.0f - 50};
        ball.SetPosition(Widen(place));
        ball.SetVelocity(place * -0.7f);
        ball.SetAngularVelocity({0, static_cast<float>(i % 5 - 2), 1});
        solver.AddPhysicalObject(&ball);
        solver.AddCollidable(&ball);
    }
    // Leaves out the factor of half the mass, which is the same for all the balls. 0.4 * size *
    // size is the inertia of a solid sphere per unit of mass, so spin and motion are added on one
    // scale.
    const auto getEnergy = [&] {
        double energy = 0;
        for (const auto& ball : balls)
            energy += ball->GetVelocity().LengthSquared() +
                      0.4 * size * size * ball->GetAngularVelocity().LengthSquared();
        return energy;
    };
    const double atFirst = getEnergy();
    // Depth is the radius less the distance from the other's middle: a point at 9.995 is 0.005
    // deep, and a negative depth is a gap. Starting at -size leaves any real contact greater.
    double energy = atFirst, deepest = -size;
    for (float time = 0; time < 10; time += step) {
        solver.Step(step);
        // Each step is compared with the one before, so a gain cannot hide behind energy lost
        // earlier. The small factor leaves room for rounding.
        EXPECT_LT(getEnergy(), energy * 1.0001) << time;
        energy = getEnergy();
        for (const auto& ball : balls)
            for (const auto& other : balls)
                for (const N5mVector& point : ball->GetCollisionPoints()) {
                    N5mVector arm;
                    const TVector<double> place =
                        ball->GetPosition() + Widen(ball->GetOrientation().RotateVector(arm, point));
                    // A ball's own points lie 1 deep in its own sphere and would spoil the
                    // maximum.
                    if (ball != other)
                        deepest = std::max(deepest, size - (place - other->GetPosition()).Length());
                }
    }
    // Without this the test would also pass if the balls flew through or past each other.
    EXPECT_LT(energy, atFirst / 2) << "they have met";
    EXPECT_LT(deepest, 0.01);
}

TEST_F(Bodies, BounceOffWhatIsHeldInPlace) {
    Box box(game);
    SolidSphere ball(game, 1000);
    ball.SetVelocity({500, 0, 0}); // that it had before
    // The ball keeps its old velocity of 500 but does not move, and that velocity must not count:
    // the impact is 40, from the box alone. Sharing the motion with a free ball of equal mass
    // would leave 20, so a lower speed shows that the ball gave no way.
    ball.SetPhysicsEnabled(false);
    solver.AddPhysicalObject(&box);
    solver.AddCollidable(&ball);
    box.SetPosition({-1010, 0, 0});
    box.SetVelocity({40, 0, 0});
    for (int step = 0; step < 300; ++step)
        solver.Step(0.016f);
    EXPECT_NEAR(box.impact.x, 40, 4);
    EXPECT_LT(box.GetVelocity().x, 20);
}

// The arm of a station that turns: a wall on both sides of its own Z axis, as high as one likes.
class TurningArm : public LiveObject, public Collidable {
public:
    explicit TurningArm(GameApp& game)
        : LiveObject(game, "Arm", 1) {}
    // The signed distance from the wall, which is the plane through the arm's own Y and Z axes.
    // The subtraction is done in doubles, and only the difference becomes a float.
    double GetSide(const TVector<double>& place) const {
        return ToBody(GetOrientation(), (place - GetPosition()).ToFloat()).x;
    }
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds) override {
        // Ends on the same side give a positive product and no hit. Equal values pass that test
        // only if both are zero, a segment lying in the wall, and would divide by zero below.
        const double from = GetSide(start), to = GetSide(end);
        if (from * to > 0 || from == to)
            return false;
        hit.collidable = this;
        // From 2 to -1 the wall is crossed two thirds of the way along. The normal points back to
        // the side where the segment started, so one wall serves bodies on either side.
        hit.point = start + (end - start) * (from / (from - to));
        hit.normal = ToWorld(GetOrientation(), {from > 0 ? 1.0f : -1.0f, 0, 0});
        return true;
    }
};

TEST_F(Bodies, AreCarriedAsideByWhatTurns) {
    for (const float rate : {20.0f, 60.0f, 200.0f})
        for (const float turn : {-0.1f, 0.1f}) { // radians per second
            SCOPED_TRACE(testing::Message() << rate << " turning by " << turn);
            TurningArm arm(game);
            Box box(game);
            ArcadeSolver world;
            world.AddCollidable(&arm);
            world.AddPhysicalObject(&box);
            // The box stands on the side towards which the wall turns, so it is swept up. At 0.1
            // radians a second the wall covers the first 4 units, 100 out, in about 0.4 seconds.
            box.SetPosition({turn > 0 ? 5.0 : -5.0, 0, 100});
            const double side = arm.GetSide(box.GetPosition());
            // The arm turns before each step, so the solver finds it in a new place with the box
            // standing still. Counting from 1 makes the first step turn it already.
            for (int step = 1; step < 5 * rate; ++step) {
                arm.SetOrientation(
                    N5mQuaternion().SetAxisAngle({0, 1, 0}, turn * static_cast<float>(step) / rate));
                world.Step(1 / rate);
                for (const N5mVector& point : box.GetCollisionPoints())
                    ASSERT_GT(
                        side * arm.GetSide(box.GetPosition() + Widen(ToWorld(box.GetOrientation(), point))),
                        -0.01);
            }
            EXPECT_GT(std::abs(box.GetPosition().x), 20) << "it was touched";
            // Where the box is met the wall moves at about 10 units a second, yet that must not be
            // reported as a blow.
            EXPECT_LT(box.impact.Length(), 1) << "gently";
        }
}

TEST_F(Bodies, GoWithWhatTheyStandOn) {
    TurningArm arm(game);
    Box box(game);
    solver.AddCollidable(&arm);
    solver.AddPhysicalObject(&box);
    box.SetPosition({1, 0, 100});
    box.SetCollidable(&arm);
    // The first pass leaves the arm in the pose in which the box was attached. By the last one it
    // has turned 1.99 radians and risen 99.5, in small moves that the box must follow one by one.
    for (int step = 0; step < 200; ++step) {
        arm.SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, 0.01f * static_cast<float>(step)));
        arm.SetPosition({0, 0.5 * step, 0});
        solver.Step(0.05f);
    }
    // Seen from the arm, the box must be where it was put and face the same way. This catches a
    // body that is carried along but not turned, as well as errors that add up over the steps.
    const N5mVector place = ToBody(arm.GetOrientation(), (box.GetPosition() - arm.GetPosition()).ToFloat());
    EXPECT_LT((place - N5mVector{1, 0, 100}).Length(), 0.01f);
    EXPECT_LT((ToBody(arm.GetOrientation(), ToWorld(box.GetOrientation(), {0, 0, 1})) - N5mVector{0, 0, 1})
                  .Length(),
              0.001f);
}

TEST_F(Bodies, StayWhatTheyRestOnUntilTheyMove) {
    Floor floor, deck(5);
    Box box(game);
    solver.AddPhysicalObject(&box);
    solver.AddCollidable(&floor);
    box.SetPosition({0, 1.1, 0});
    // The box has 0.1 to fall and would move 0.2 in the first step, so it lands at once. The other
    // nine steps must add nothing to the log.
    box.SetVelocity({0, -2, 0});
    for (int step = 0; step < 10; ++step)
        solver.Step(0.1f);
    EXPECT_EQ(box.log, "changed attached ");
    EXPECT_EQ(box.GetSpeed(), 0);
    const TVector<double> place = box.GetPosition();
    solver.Step(0.1f);
    EXPECT_EQ(box.GetPosition(), place);

    box.SetVelocity({0, 1, 0});
    solver.Step(0.1f);
    EXPECT_EQ(box.log, "changed attached changed detached ");
    EXPECT_NEAR(box.GetPosition().y, place.y + 0.1, 1e-6);

    box.log.clear();
    // Setting the same floor again is no change and logs nothing. Going straight from floor to
    // deck logs one more change, but neither a detachment nor a second attachment.
    box.SetCollidable(&floor);
    box.SetCollidable(&floor);
    box.SetCollidable(&deck);
    EXPECT_EQ(box.log, "changed attached changed ");
    // One sum checks both lists: with a single box, 10 means that the deck has it and the floor
    // has let it go.
    EXPECT_EQ(floor.GetAttached().Count() + 10 * deck.GetAttached().Count(), 10u);
}

TEST_F(Bodies, AreToldWhenTheGroundGoes) {
    auto floor = std::make_unique<Floor>();
    Box boxes[] = {Box(game), Box(game)};
    for (Box& box : boxes)
        box.SetCollidable(floor.get());
    solver.AddCollidable(floor.get());
    // The floor goes while two boxes are attached and the solver still lists it. Each box must be
    // told and lose its pointer, and the step at the end must run without the floor.
    floor.reset();
    for (Box& box : boxes) {
        EXPECT_EQ(box.log, "changed attached changed detached ");
        EXPECT_FALSE(box.HasCollidable());
    }
    solver.AddPhysicalObject(&boxes[0]);
    solver.Step(0.1f);
}

TEST_F(Solver, DividesTheTime) {
    struct Case {
        float time;
        bool fine;
        std::vector<float> steps;
    };
    // With fine steps 0.12 is cut into 0.05, 0.05 and what remains. Without them it stays whole. A
    // piece of 0.00005 is too short to be recorded as a step, whether it is left over or is all
    // there is.
    for (const auto& [time, fine, steps] : {
             Case{0.12f, true, {0.05f, 0.05f, 0.02f}},
             Case{0.10005f, true, {0.05f, 0.05f}}, // the rest is dropped
             Case{0.12f, false, {0.12f}},
             Case{0.00005f, false, {}},
         }) {
        SCOPED_TRACE(time);
        Box box(game);
        ArcadeSolver world;
        world.AddPhysicalObject(&box);
        box.fineSteps = fine;
        box.SetForce({100, 0, 0});
        box.SetVelocity({100, 0, 0});
        world.Step(time);
        ASSERT_EQ(box.steps.size(), steps.size());
        for (std::size_t i = 0; i < steps.size(); ++i)
            EXPECT_NEAR(box.steps[i], steps[i], 1e-6);
        EXPECT_EQ(box.GetForce().x, steps.empty() ? 100 : 0); // a force waits for a step that is long enough
        // The way covered follows the whole time, even where no step was recorded: 0.00005 at a
        // speed of 100 must still give 0.005. The tolerance leaves room for what the force adds.
        EXPECT_NEAR(box.GetPosition().x, 100 * time, time * 0.2);
    }
}

TEST_F(Solver, PassesByWhatAnObjectCannotMeet) {
    Floor floor, other(0.5);
    SolidSphere friendly(game, 100);
    // The rows build on each other and their order matters: the floor stays off after the second,
    // and the ball keeps its group until the next change. The box is new each time, so a group
    // given to it lasts for one row.
    for (const auto& [what, change, struck] :
         std::initializer_list<std::tuple<const char*, std::function<void(Box&)>, Collidable*>>{
             {"the first in the list, not the nearest", [](Box&) {}, &floor},
             {"a collidable that is off", [&](Box&) { floor.SetEnabled(false); }, &other},
             {"its own group", [&](Box& box) { box.SetPhysicalGroup(7), friendly.SetPhysicalGroup(7); },
              &other},
             {"another group", [&](Box&) { friendly.SetPhysicalGroup(8); }, &friendly},
         }) {
        SCOPED_TRACE(what);
        Box box(game);
        ArcadeSolver world;
        change(box);
        world.AddPhysicalObject(&box);
        // The ball takes part once it has a group, and then it is listed first. Its top is at -99
        // + 100 = 1, above both floors.
        if (friendly.GetPhysicalGroup())
            world.AddCollidable(&friendly);
        world.AddCollidable(&floor);
        world.AddCollidable(&other);
        friendly.SetPosition({0, -99, 0});
        box.SetPosition({0, 3, 0});
        // In this step the box would go 10 down, through all the surfaces. What it strikes is
        // therefore decided by the order of the list and by what is passed over, not by its reach.
        box.SetVelocity({0, -100, 0});
        box.refuses = true;
        world.Step(0.1f);
        EXPECT_EQ(box.struck, struck);
        EXPECT_EQ(box.GetPosition().y, 3); // one that refuses waits where it is
        EXPECT_EQ(box.GetVelocity().y, -100);
    }
}

TEST_F(Solver, LetsObjectsGoDuringAStep) {
    Box first(game), resting(game, 0), behind(game);
    auto removed = std::make_unique<Box>(game);
    Floor floor;
    for (Box* box : {&first, removed.get(), &resting, &behind}) {
        solver.AddPhysicalObject(box);
        box->SetPosition({0, 1.5, 0});
        box->SetVelocity({0, 1, 0});
    }
    solver.AddCollidable(&floor);
    // Called within the step, this destroys the box registered right after the first one. The two
    // behind it must still get their turn.
    first.control = [&] { removed.reset(); };
    resting.GetCollisionPoints().Add({0, -1, 0});
    // Its one point is 0.5 above the floor and would move 0.6, so it hits. The hit stops it, but
    // it is not attached.
    resting.SetVelocity({0, -6, 0});
    solver.Step(0.1f);
    EXPECT_NEAR(first.GetPosition().y, 1.6, 1e-6);
    EXPECT_EQ(resting.GetSpeed(), 0);
    EXPECT_FALSE(resting.HasCollidable());          // on a single point
    EXPECT_NEAR(behind.GetPosition().y, 1.6, 1e-6); // whoever comes to rest ends only its own way
}

TEST_F(Solver, LetsTheGroundGoWhileSomebodyComesToRestOnIt) {
    struct Breaker : Box {
        using Box::Box;
        // Destroys the ground under the other box from within the solver's step and then accepts
        // its own hit on the deck.
        bool OnCollision(const N5mVector&, const RayHit&) override {
            ground.reset();
            return true;
        }
        std::unique_ptr<Floor> ground = std::make_unique<Floor>();
    };
    Box resting(game);
    Breaker breaker(game);
    Floor deck(5);
    solver.AddCollidable(breaker.ground.get());
    solver.AddCollidable(&deck);
    // Both land in the same step, each with 0.1 to fall and 0.2 to go. The resting box is
    // registered first. It must keep its standstill but end without a pointer to the ground that
    // has gone.
    for (const auto& [box, height] : {std::pair<Box*, double>{&resting, 1.1}, {&breaker, 6.1}}) {
        solver.AddPhysicalObject(box);
        box->SetPosition({0, height, 0});
        box->SetVelocity({0, -2, 0});
    }
    solver.Step(0.1f);
    EXPECT_EQ(breaker.ground, nullptr);
    EXPECT_EQ(resting.GetSpeed(), 0) << "it has come to rest";
    EXPECT_FALSE(resting.HasCollidable());
}

TEST_F(Solver, KnowsWhatIsRegistered) {
    auto* owned = new SolidSphere(game, 1); // listed twice, as what moves and as what can be met
    Box twice(game);
    {
        ArcadeSolver other;
        other.AddPhysicalObject(&twice);
        // Registering with a second solver takes the body away from the first, which is why the
        // other's step leaves it at 0. The second entry here is kept, not merged.
        solver.AddPhysicalObject(&twice);
        solver.AddPhysicalObject(&twice);
        other.AddPhysicalObject(owned, true);
        other.AddPhysicalObject(owned, true);
        other.AddCollidable(owned, true);
        twice.SetVelocity({1, 0, 0});
        other.Step(0.1f);
        EXPECT_EQ(twice.GetPosition().x, 0);
    }
    // The other solver owned the sphere through three entries and has deleted it once, at the end
    // of its scope. The pointer is only compared here, never followed.
    EXPECT_LT(Collidable::CollidableArray.IndexOf(owned), 0);
    solver.Step(0.1f);
    // Two entries move the body twice in a step: 2 * 0.1 = 0.2. Removing takes out one entry, so
    // the next step adds just 0.1.
    EXPECT_NEAR(twice.GetPosition().x, 0.2, 1e-6);
    solver.RemovePhysicalObject(&twice);
    solver.Step(0.1f);
    EXPECT_NEAR(twice.GetPosition().x, 0.3, 1e-6);
}

// Those of a ship that has been shot down.
TEST_F(Solver, LetsAnObjectSlideOnAmongManyPieces) {
    Floor floor;
    SolidSphere ship(game, 1);
    ship.GetCollisionPoints().Add({0, -1, 0});
    std::vector<std::unique_ptr<Box>> pieces;
    for (int i = 0; i < 80; ++i) {
        pieces.push_back(std::make_unique<Box>(game, 0));
        // The only point of a piece is its middle, 0.01 above the floor, and its weight presses it
        // down. All 80 thus keep meeting the floor while they slide.
        pieces.back()->GetCollisionPoints().Add({});
        pieces.back()->SetPosition({0, 0.01, 10.0 * i + 10});
        solver.AddPhysicalObject(pieces.back().get());
    }
    // Registered behind all the pieces, so their contacts come before its own in the list. It must
    // still get its full way: 20 steps of 0.05 at a speed of 20 make 20 units.
    solver.AddPhysicalObject(&ship);
    solver.AddCollidable(&ship);
    solver.AddCollidable(&floor);
    ship.SetPosition({0, 1.01, 0});
    ship.SetVelocity({20, 0, 0});
    ship.weight = 10;
    for (const auto& piece : pieces) {
        piece->weight = 10;
        piece->SetVelocity({20, 0, 0});
    }
    for (int step = 0; step < 20; ++step)
        solver.Step(0.05f);
    EXPECT_NEAR(ship.GetPosition().x, 20, 0.5);
}

TEST_F(Solver, LetsWhoeverIsRegisteredTwiceStandInAHeapAndLeave) {
    Floor floor;
    Box boxes[] = {Box(game), Box(game)};
    SolidSphere ball(game, 5); // lies on them
    solver.AddCollidable(&floor);
    solver.AddCollidable(&ball);
    solver.AddCollidable(&ball);
    // Every body has two entries and so moves twice in a step. The ball is also listed twice as
    // something to meet, and the boxes under it must not be pressed through the floor.
    for (Box* object : {&boxes[0], &boxes[1], static_cast<Box*>(&ball)})
        for (int entry = 0; entry < 2; ++entry)
            solver.AddPhysicalObject(object);
    ball.SetPosition({0, 8, 0});
    ball.SetVelocity({0, -3, 0});
    for (int i = 0; i < 2; ++i) {
        boxes[i].SetPosition({i * 4.0 - 2, 1.2, 0});
        boxes[i].weight = 10;
    }
    for (int step = 0; step < 200; ++step) {
        solver.Step(0.05f);
        for (Box& box : boxes)
            ASSERT_GT(LowestPoint(box), -0.001) << step;
    }
    for (Box& box : boxes) {
        const TVector<double> place = box.GetPosition();
        box.weight = 0;
        // Each box is sent outwards, away from the other, and slightly up so that it leaves the
        // floor. Two entries at a speed of 10 give 2 * 10 * 0.05 = 1.
        box.SetVelocity({box.GetPosition().x > 0 ? 10.0f : -10.0f, 1, 0});
        solver.Step(0.05f);
        EXPECT_NEAR(std::abs(box.GetPosition().x - place.x), 1, 0.1);
    }
}
