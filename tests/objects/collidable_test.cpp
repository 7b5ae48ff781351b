/*
 * Checks how segments, rays and sweeps find collidables, and how springs push an object out of
 * one. The first test calls the sphere functions with plain numbers, the second asks for the
 * nearest among several collidables, and the third lets a contact work on a body step by step.
 * Collidables are found by the static searches as soon as they are made, without being added
 * anywhere, so one that outlives its test would turn up in others.
 */
#include "tests/objects/bodies.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

using Point = TVector<double>;

// Its one point hangs a metre below it and is tested from above.
struct Anchored : Box {
    explicit Anchored(GameApp& game)
        : Box(game, 0) {
        GetCollisionPoints().Add({0, -1, 0});
    }
    // Leaves out the weight that Box adds, so that nothing but the springs moves the object.
    void UpdateSprings(float step) override { PhysicalObject::UpdateSprings(step); }
};

} // namespace

TEST(Collidables, MeetSegments) {
    struct Case {
        const char* what;
        Point start, end;
        bool enters;
        double at; // along x
        bool touches;
    };
    // The sphere has radius 10, so its near side along x is at 90. A segment that starts inside
    // but before the centre still meets that side, behind its own start. One that starts beyond
    // the centre and leaves meets nothing.
    const Point centre{100, 0, 0};
    for (const auto& [what, start, end, enters, at, touches] : {
             Case{"right through the centre", {0, 0, 0}, {200, 0, 0}, true, 90, true},
             Case{"into it", {0, 0, 0}, {95, 0, 0}, true, 90, true},
             Case{"up to short of it", {0, 0, 0}, {89, 0, 0}, false, 0, false},
             Case{"past it", {0, 11, 0}, {200, 11, 0}, false, 0, false},
             Case{"from inside to the centre and on", {95, 0, 0}, {120, 0, 0}, true, 90, true},
             Case{"from inside out", {105, 0, 0}, {200, 0, 0}, false, 0, true},
             Case{"away from it", {50, 0, 0}, {0, 0, 0}, false, 0, false},
             Case{"slanting through its rim", {100.1, 14, 0}, {114, 0, 0}, false, 0, true}, // the quick test
         }) {
        SCOPED_TRACE(what);
        Point point;
        N5mVector normal;
        EXPECT_EQ(IntersectSegmentSphere(centre, 10, start, end, point, normal), enters);
        if (enters) {
            EXPECT_NEAR(point.x, at, 1e-9);
            EXPECT_EQ(normal, (N5mVector{-1, 0, 0}));
        }
        // This one only asks for contact, so it also says yes from inside out. The slanting line
        // passes 9.93 from the centre, just within the radius, and here too only this function
        // reports it.
        EXPECT_EQ(SegmentHitsSphere(centre, 10, start, end), touches);
    }

    TArray<Point> points;
    // Without points the radius itself comes back.
    EXPECT_EQ(NearestPointDistance(centre, 10, points), 10);
    // The points add up, and the nearest one decides. One right at the radius changes nothing, 8
    // gives 6, two less, and 2.5 gives 1 and not 0.5, as the result doesn't go below 1.
    for (const auto& [distance, kept] : {std::pair{10.0, 10.0f}, {8.0, 6.0f}, {2.5, 1.0f}}) {
        points.Add(centre + Point{0, distance, 0});
        EXPECT_EQ(NearestPointDistance(centre, 10, points), kept);
    }
}

TEST(Collidables, AreFoundByRaysAndSweeps) {
    struct Target : Floor {
        using Floor::Floor;
        // Reports a hit whatever the sweep is, so only size, height and the two ways of skipping
        // decide which target wins.
        bool TestSphere(const Sweep&, SweepHit& hit) override {
            hit = {{0, height, 0}, {0, height - size, 0}, size, {0, 1, 0}};
            return true;
        }
        bool SkipInSweeps() const override { return skipped; }
        float size = 1;
        bool skipped = false;
    };
    struct Filter : Collidable::SphereCollisionFilter {
        bool Skips(Collidable& collidable) override { return &collidable == skipped; }
        Collidable* skipped = nullptr;
    } filter;
    Target low(1), high(5), sameHeight(5);

    RayHit hit;
    // Ends at 6, above the highest target, and must leave the hit without a collidable.
    EXPECT_FALSE(Collidable::RayCastAll({0, 9, 0}, {0, 6, 0}, hit, nullptr, AllCollisionKinds));
    EXPECT_EQ(hit.collidable, nullptr);
    ASSERT_TRUE(Collidable::RayCastAll({0, 9, 0}, {0, 0, 0}, hit, nullptr, AllCollisionKinds));
    EXPECT_EQ(hit.collidable, &high);
    // Of two at the same distance the one made first was found. Leaving it out brings up the
    // other, not the lower one.
    ASSERT_TRUE(Collidable::RayCastAll({0, 9, 0}, {0, 0, 0}, hit, &high, AllCollisionKinds));
    EXPECT_EQ(hit.collidable, &sameHeight);

    // Large obstacles count as nearer.
    const Collidable::Sweep sweep{.start = {0, 9, 0}, .end = {}};
    Collidable::SweepHit obstacle;
    ASSERT_TRUE(Collidable::SphereCastAll(sweep, obstacle));
    EXPECT_EQ(obstacle.point.y, 5);
    // Less their sizes, the distances from 9 are now 8 - 6 = 2 for the low one and 4 - 1 = 3 for
    // the high ones, so the low one comes first.
    low.size = 6;
    ASSERT_TRUE(Collidable::SphereCastAll(sweep, obstacle));
    EXPECT_EQ(obstacle.point.y, 1);
    filter.skipped = &low;
    ASSERT_TRUE(Collidable::SphereCastAll(sweep, obstacle, &filter));
    EXPECT_EQ(obstacle.point.y, 5);
    high.skipped = sameHeight.skipped = true;
    EXPECT_FALSE(Collidable::SphereCastAll(sweep, obstacle, &filter));
}

TEST(Springs, PushAnObjectOutOfTheGround) {
    GameApp game;
    for (const float turn : {0.0f, 2.0f}) { // about the upright axis: which way it looks makes no difference
        // On the heap, so that it can be destroyed below while the object is still in contact with
        // it.
        auto floor = std::make_unique<Floor>();
        Anchored object(game);
        object.SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, turn));
        object.SetPosition({0, 0.5, 0});
        const N5mVector outward{1, 2, 0};
        EXPECT_EQ(object.CollidePoints(*floor, outward), 1);
        // The point hangs one below the object, so at height 0.5 it is 0.5 deep, and 1 - y is the
        // depth from then on. It may never grow from one step to the next, or the spring would be
        // pulling the object in.
        double depth = 0.5;
        for (int step = 0; step < 100; ++step) {
            object.UpdateSprings(0.05f);
            EXPECT_LE(1 - object.GetPosition().y, depth) << step;
            depth = 1 - object.GetPosition().y;
        }
        EXPECT_LE(depth, 0);
        EXPECT_LT(depth, 0.1);
        EXPECT_GT(object.GetPosition().x, 0); // the way that the contact was given
        const TVector<double> place = object.GetPosition();
        object.UpdateSprings(0.05f);
        EXPECT_EQ(object.GetPosition(), place); // out of the ground nothing holds it

        object.SetPosition({0, -500, 0});
        object.CollidePoints(*floor, {0, 1000, 0});
        object.UpdateSprings(0.05f);
        EXPECT_NEAR(object.GetPosition().y, -440, 1); // at most 30 metres, and as much along the lever
        // The object is still far below the floor's height. That it stays where it is shows that
        // the contact has gone with the floor.
        floor.reset();
        object.UpdateSprings(0.05f);
        EXPECT_NEAR(object.GetPosition().y, -440, 1);
    }
}
