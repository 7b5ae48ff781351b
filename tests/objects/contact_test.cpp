/*
 * Lets ships run into walls, decks, a ball and each other, and checks how hard they hit, that they
 * stay outside and that they can leave again. A ship touches with its collision points, while
 * others meet it as the sphere of its model, so AddVisibleShip is for ships that have to be hit
 * and AddShip is enough for the rest. Each test runs at several frame rates, since the way covered
 * in a frame decides how far a point could get in before anyone looks. Rounds within a test share
 * the solver and the game, and clear their ships away at the end.
 */
#include "engine/render/nodes.h"
#include "tests/objects/bodies.h"
#include "tests/objects/flying.h"

#include <cmath>
#include <memory>

// Ships that touch something: at few and at many frames a second.

namespace {

// Everything beyond a plane.
class Wall : public Collidable {
public:
    explicit Wall(double x)
        : x(x) {}
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds) override {
        // Only a way in through the plane counts, from x or before it to beyond it, so the divisor
        // below is positive. A start already behind the plane gives no hit.
        if (start.x > x || end.x <= x)
            return false;
        hit.collidable = this;
        hit.point = start + (end - start) * ((x - start.x) / (end.x - start.x));
        hit.normal = {-1, 0, 0};
        return true;
    }
    const double x;
};

// A deck that ends at z = 0.
class Deck : public LiveObject, public Collidable {
public:
    explicit Deck(GameApp& game)
        : LiveObject(game, "Deck", 1) {}
    // Leaves out a thin layer at the surface, so that a ship that merely rests on the deck doesn't
    // count as inside.
    bool IsIn(const TVector<double>& place) const {
        constexpr double touches = 0.0001; // metres
        const TVector<double> inside = place - GetPosition();
        return std::abs(inside.y) < thickness / 2 - touches && inside.z > touches;
    }
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds) override {
        const TVector<double> from = start - GetPosition(), way = end - start;
        // Shares of the way run from 0 to 1, so 2 stands for no hit yet.
        double nearest = 2;
        // Takes one face, with the distance of the start outside it and the change of that
        // distance along the segment. From 2 above the top with a change of -4 the share is 0.5. A
        // segment that moves away gets -1, and one that starts behind the face a negative share,
        // so both are refused.
        const auto meet = [&](double above, double speed, const N5mVector& normal) {
            const double share = speed < 0 ? -above / speed : -1;
            const TVector<double> place = from + way * share;
            // The place found on a face can lie a hair beyond its rim through rounding. Without
            // this margin a segment could slip between two faces right at the edge.
            constexpr double rounding = 1e-9;
            if (share < 0 || share > 1 || share >= nearest || std::abs(place.y) > thickness / 2 + rounding ||
                place.z < -rounding)
                return;
            nearest = share;
            hit.normal = normal;
            hit.point = start + way * share;
        };
        // Each face needs its distance positive on the outside, hence the turned signs for the end
        // and the underside. On a tie the face tried first stays, so right at the edge the end
        // wins.
        meet(-from.z, -way.z, {0, 0, -1});
        meet(from.y - thickness / 2, way.y, {0, 1, 0});
        meet(-from.y - thickness / 2, -way.y, {0, -1, 0});
        if (nearest > 1)
            return false;
        hit.collidable = this;
        return true;
    }
    const double thickness = 5;
};

class Contacts : public Flying, public testing::WithParamInterface<int> {
protected:
    // Turns the parameter, in frames a second, into the length of a frame that Fly uses.
    Contacts() { frameLength = 1.0f / static_cast<float>(GetParam()); }

    FlyingShip& AddVisibleShip(const TVector<double>& place, const N5mQuaternion& orientation,
                               const N5mVector& middle = {}) {
        FlyingShip& ship = AddShip(false);
        ship.SetPosition(place);
        ship.SetOrientation(orientation);
        // The sphere of radius 10 that others run into, with its centre at middle. The ship gets a
        // plain pointer and nodes stays the owner. The list only grows during a test, and its
        // growth doesn't move the nodes themselves.
        nodes.push_back(std::make_unique<N5tGrop>("", middle, 10.0f));
        ship.SetModel(nodes.back().get());
        solver.AddCollidable(&ship);
        return ship;
    }

    // Turns away and flies ahead, as a player would.
    static void FlyAway(FlyingShip& ship, const N5mVector& away) {
        const N5mVector inBody = WithLength(ToBody(ship.GetOrientation(), away), 1);
        // Full yaw if the way out lies behind, otherwise yaw in proportion to how far it is to the
        // side. The ship drives ahead only once its nose is within 60 degrees of the way out, as
        // the cosine is then above 0.5, and brakes until then so that it doesn't press further in.
        ship.SetSteeringInput(inBody.z < 0 ? 1 : inBody.x * 2, -inBody.y * 2, 0);
        ship.SetEngineOn(inBody.z > 0.5f ? FwdPlanetary : RevPlanetary, true);
    }

    // Applies depth to each collision point in world coordinates and returns the largest result,
    // which is negative while all of them are outside.
    static double GetDeepest(FlyingShip& ship, const std::function<double(const TVector<double>&)>& depth) {
        double deepest = -1e9;
        for (const N5mVector& point : ship.GetCollisionPoints()) {
            TVector<double> place;
            place.SetFromFloat(ToWorld(ship.GetOrientation(), point));
            deepest = std::max(deepest, depth(place + ship.GetPosition()));
        }
        return deepest;
    }

    std::vector<std::unique_ptr<N5tNode>> nodes;
};

const N5mQuaternion ToTheRight = N5mQuaternion().SetAxisAngle({0, 1, 0}, static_cast<float>(M_PI / 2));

} // namespace

TEST_P(Contacts, AGentleBumpIsGentle) {
    FlyingShip& front = AddVisibleShip({0, Ground + 5000, 60}, {});
    FlyingShip& back = AddVisibleShip({1, Ground + 5001, 0}, {});
    for (const auto& [ship, speed] : {std::pair{&front, 20.0f}, {&back, 30.0f}}) {
        // Under the arcade model this is a speed, so the ships close in at 10. That is the hardest
        // impact either may feel, apart from a little rounding.
        ship->GetEngine(FwdPlanetary).current = speed;
        ship->SetPlayerProximityBrake(false);
    }
    Fly(20, [&] {
        for (const FlyingShip* ship : {&front, &back}) {
            EXPECT_LT(ship->GetBodyVelocity().Length(), 40);
            EXPECT_LT(ship->GetAngularVelocity().Length(), 1);
        }
    });
    EXPECT_GT(back.hardestImpact, 5);
    EXPECT_LE(back.hardestImpact, 10.1f);
    EXPECT_LE(front.hardestImpact, 10.1f);
}

// Whichever point touches first, and whoever moves first.
TEST_P(Contacts, ARamIsAsHardForBothAndLeavesThemTheSlowerOnesSpeed) {
    constexpr float fast = 240;
    for (const float slow : {0.0f, 140.0f, 190.0f})
        for (const float nose : {-5.0f, 5.0f})
            for (const float tail : {-5.0f, 5.0f})
                for (const bool frontIsFirst : {false, true}) {
                    SCOPED_TRACE(testing::Message() << slow << " nose " << nose << " tail " << tail
                                                    << (frontIsFirst ? " front first" : ""));
                    const auto add = [&](bool isFront) -> FlyingShip& {
                        // Moving the spheres decides whose points touch first. With both at 5, the
                        // tail point of the front ship at 26.3 is 11.3 from the other's sphere,
                        // which ends at 15, while the nose point of the back ship has 21.3 to go.
                        // With both at -5 it is the other way round.
                        FlyingShip& ship = AddVisibleShip({0, Ground + 5000, isFront ? 30.3 : 0}, {},
                                                          {0, 0, isFront ? tail : nose});
                        ship.GetCollisionPoints() = {};
                        for (const N5mVector& point : {N5mVector{0, 0, 4}, {0, 0, -4}, {3, 0, 0}, {-3, 0, 0}})
                            ship.GetCollisionPoints().Add(point);
                        ship.SetPlayerProximityBrake(false);
                        ship.GetEngine(FwdPlanetary).current = isFront ? slow : fast;
                        return ship;
                    };
                    FlyingShip &first = add(frontIsFirst), &second = add(!frontIsFirst);
                    // Long enough for the slowest approach: at 240 - 190 = 50 the widest gap of
                    // 21.3 is closed in less than half a second.
                    Fly(1.2);
                    for (const FlyingShip* ship : {&first, &second}) {
                        EXPECT_NEAR(ship->hardestImpact, fast - slow, 1);
                        EXPECT_NEAR(ship->GetBodyVelocity().z, slow, 2);
                    }
                    game.DeleteAllTasks();
                }
}

// Wherever in a frame they touch.
TEST_P(Contacts, ARamPushesAsFarAtAnyFrameRate) {
    // At 20 frames a second the ship covers 7.5 in a frame. Steps of 0.7 in the gap therefore move
    // the moment of contact through the frame, and the push has to come out alike for all of them.
    for (double gap = 30; gap < 36; gap += 0.7) {
        SCOPED_TRACE(gap);
        FlyingShip& back = AddVisibleShip({0, Ground + 5000, 0}, {});
        FlyingShip& front = AddVisibleShip({0, Ground + 5000, gap}, {});
        for (FlyingShip* ship : {&front, &back})
            ship->SetPlayerProximityBrake(false);
        back.GetEngine(FwdPlanetary).current = 150;
        Fly(2);
        EXPECT_NEAR(front.GetPosition().z - gap, 5.6, 1.5);
        game.DeleteAllTasks();
    }
}

TEST_P(Contacts, WhoFollowsCloselyLosesNoWay) {
    for (const bool isOnRails : {false, true}) {
        SCOPED_TRACE(isOnRails);
        FlyingShip& front = AddVisibleShip({0, Ground + 5000, 0}, {});
        FlyingShip& back = AddVisibleShip({0, Ground + 5000, 0}, {});
        double nose = 0;
        for (const N5mVector& point : back.GetCollisionPoints())
            nose = std::max<double>(nose, point.z);
        // Half a metre between the foremost point of the back ship and the sphere of the front
        // one, close enough for a false contact to show as lost way.
        front.SetPosition(back.GetPosition() + TVector<double>{0, 0, nose + 10.5});
        front.SetPhysicsEnabled(!isOnRails);
        for (FlyingShip* ship : {&front, &back})
            ship->GetEngine(FwdPlanetary).current = 90;
        const auto carry = [&] {
            if (!isOnRails)
                return;
            // With its physics off the ship has to be moved by hand. It gets the velocity as well,
            // because the impact is expected to be the difference between the two speeds, 10, and
            // not the whole 100.
            front.SetVelocity({0, 0, 90});
            front.SetPosition(front.GetPosition() + TVector<double>{0, 0, 90.0 * frameLength});
        };
        Fly(5, carry);
        // At equal speeds the gap must not change at all, so even a slight braking of the one
        // behind would show.
        EXPECT_NEAR(front.GetPosition().z - back.GetPosition().z, nose + 10.5, 0.01);

        back.GetEngine(FwdPlanetary).current = 100;
        Fly(5, carry);
        EXPECT_NEAR(back.hardestImpact, 10, 1);
        game.DeleteAllTasks();
    }
}

TEST_P(Contacts, NobodyGetsIntoAWallAndEverybodyGetsAway) {
    const struct {
        const char* what;
        float turn; // of the nose from the wall's plane, in radians
        float speed;
    } cases[] = {{"head on", 1.57f, 60}, {"slanting", 0.5f, 44}, {"sliding", 0.05f, 30}, {"slowly", 1.2f, 5}};
    for (const auto& [what, turn, speed] : cases) {
        SCOPED_TRACE(what);
        Wall wall(50);
        FlyingShip& ship = AddShip(true);
        solver.AddCollidable(&wall);
        ship.SetPosition({20, Ground + 5000, 0});
        ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, turn));
        ship.GetEngine(FwdPlanetary).current = speed;
        double deepest = -1e9;
        // The time has to suit the slowest approach: sliding at 30 with a turn of 0.05 brings the
        // ship only 1.5 nearer each second, so the 30 to the wall take about 20 seconds.
        Fly(60, [&] {
            // Opens the throttle again whenever a contact has lowered it, so that the ship goes on
            // pressing at the speed of its case.
            ship.SetEngineOn(FwdPlanetary, ship.GetEngine(FwdPlanetary).current < speed);
            deepest =
                std::max(deepest, GetDeepest(ship, [&](const auto& place) { return place.x - wall.x; }));
        });
        EXPECT_LT(deepest, 0.01);
        const double before = ship.GetPosition().x;
        Fly(15, [&] { FlyAway(ship, {-1, 0, 0}); });
        EXPECT_LT(ship.GetPosition().x, before - 50);
        solver.RemovePhysicalObject(&ship);
        game.DeleteAllTasks();
    }
}

TEST_P(Contacts, ShipsPressedAgainstABallStayOutsideAndGetAway) {
    SolidSphere planet(game, 1000);
    planet.SetPosition({0, Ground + 5000, 1200});
    // Keeps the ball in its place, however long a ship pushes.
    planet.SetPhysicsEnabled(false);
    solver.AddCollidable(&planet);
    // From straight on to nearly grazing. At 0 the surface is 200 ahead, at 900 it is 1200 - 436 =
    // 764, where the ship meets a steep slope and can slide along it.
    for (const float aside : {0.0f, 400.0f, 900.0f}) {
        SCOPED_TRACE(aside);
        FlyingShip& ship = AddShip(true);
        ship.SetPosition({aside, Ground + 5000, 0});
        double deepest = -1e9;
        Fly(60, [&] {
            ship.SetEngineOn(FwdPlanetary, true);
            deepest = std::max(deepest, GetDeepest(ship, [&](const auto& place) {
                                   return planet.size - (place - planet.GetPosition()).Length();
                               }));
        });
        EXPECT_LT(deepest, 0.01);
        const double before = (ship.GetPosition() - planet.GetPosition()).Length();
        Fly(20, [&] { FlyAway(ship, (ship.GetPosition() - planet.GetPosition()).ToFloat()); });
        EXPECT_GT((ship.GetPosition() - planet.GetPosition()).Length(), before + 50);
        solver.RemovePhysicalObject(&ship);
        game.DeleteAllTasks();
    }
}

TEST_P(Contacts, ShipsPressedAgainstEachOtherStayOutsideAndGetAway) {
    for (const bool bothPress : {false, true})
        for (const float aside : {0.5f, 5.0f, 7.0f}) {
            SCOPED_TRACE(testing::Message() << aside << (bothPress ? " both" : " one"));
            const N5mVector middle{0, 1, -2}; // turning moves it
            FlyingShip& ship = AddVisibleShip({0, Ground + 5000, 0}, {}, middle);
            FlyingShip& other =
                AddVisibleShip({aside, Ground + 5000 - aside / 2, 60},
                               N5mQuaternion().SetAxisAngle({0, 1, 0}, 3 - aside / 10), middle);
            double deepest = -1e9;
            const auto look = [&] {
                // Looks both ways, as the points of either ship could get into the sphere of the
                // other. It also runs while they part, so turning away may not push a point in
                // either.
                for (const auto& [one, met] : {std::pair{&ship, &other}, {&other, &ship}}) {
                    TVector<double> centre;
                    double radius = 0;
                    met->GetBounds(centre, radius);
                    deepest = std::max(deepest, GetDeepest(*one, [&](const auto& place) {
                                           return radius - (place - centre).Length();
                                       }));
                }
            };
            Fly(60, [&] {
                ship.SetEngineOn(FwdPlanetary, true);
                other.SetEngineOn(FwdPlanetary, bothPress);
                look();
            });
            const double before = (ship.GetPosition() - other.GetPosition()).Length();
            Fly(20, [&] {
                FlyAway(ship, (ship.GetPosition() - other.GetPosition()).ToFloat());
                look();
            });
            EXPECT_LT(deepest, 0.01);
            EXPECT_GT((ship.GetPosition() - other.GetPosition()).Length(), before + 50);
            game.DeleteAllTasks();
        }
}

// With a part of them beyond it.
TEST_P(Contacts, ShipsPressedOntoTheEdgeOfADeckDontSlipThrough) {
    Deck deck(game);
    deck.SetPosition({0, Ground + 5000, 100});
    solver.AddCollidable(&deck);
    for (const float turn : {0.0f, 1.57f, 3.14f})
        for (const double beyond : {-3.0, 0.5, 3.0}) {
            SCOPED_TRACE(testing::Message() << "turn " << turn << " beyond " << beyond);
            FlyingShip& ship = AddShip(true);
            ship.GetCollisionPoints() = {}; // a wide one
            for (const N5mVector& point :
                 {N5mVector{0, 0, 9}, {9, 0, -6}, {-9, 0, -6}, {0, 3, -8}, {0, -2, 4}})
                ship.GetCollisionPoints().Add(point);
            // The lowest point is 2 below the middle and the deck's top at 5002.5, so the ship
            // starts 1.5 clear of it. With beyond at 3 its middle is outside the edge, with -3
            // over the deck.
            ship.SetPosition({0, Ground + 5006, 100 - beyond});
            ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, turn));
            int inside = 0;
            Fly(20, [&] {
                // Set anew in each frame, so that the ship keeps pressing down whatever the
                // contact did to its throttle.
                ship.GetEngine(EngineDown).current = 10;
                // The ends themselves are held out by their contacts, so places at two thirds of
                // the way are tested, such as 6 for the nose at 9. They catch an edge that has
                // come in between the points.
                for (std::uint32_t i = 0; i < 4; ++i) { // between its middle and its ends
                    const N5mVector part = ship.GetCollisionPoints()[i] * (2 / 3.0f);
                    inside += deck.IsIn(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), part)));
                }
            });
            EXPECT_EQ(inside, 0);
            solver.RemovePhysicalObject(&ship);
            game.DeleteAllTasks();
        }
}

// At a speed of 100 a frame covers 5 metres at the lowest of these rates and half a metre at the
// highest.
INSTANTIATE_TEST_SUITE_P(FramesASecond, Contacts, testing::Values(20, 60, 200),
                         testing::PrintToStringParamName());
