#include "tests/universe/system_stage.h"

#include "universe/asteroid_place.h"

#include <cmath>

class Asteroids : public SystemStage {
protected:
    static bool Everywhere(const TVector<double>&, double) { return true; }
    static constexpr char Path[] = "Universe\\Alba\\Shards\\asteroid.cfg";
};

TEST_F(Asteroids, StayWhereTheyAre) {
    CGAsteroids field(Path, "ASTEROIDSFIELD", Everywhere), other(Path, "ASTEROIDSFIELD", Everywhere);
    CGAsteroids::Asteroid first, again;
    const TVector<double> place{-45000, 3000, 71000};
    ASSERT_TRUE(field.FindNearest(place, first));
    for (int i = 0; i < 400; ++i) // far away from there
        field.FindNearest({i * 40000.0, 1e6, -2e6}, again);
    ASSERT_TRUE(field.FindNearest(place, again));
    EXPECT_EQ(first.centre, again.centre);
    ASSERT_TRUE(other.FindNearest(place, again));
    EXPECT_EQ(first.centre, again.centre) << "on every machine";

    // It is hit where it is, and gone for good once it is removed.
    const TVector<double> from = first.centre + TVector<double>{first.radius * 3, 0, 0};
    CGAsteroids::Hit hit;
    ASSERT_TRUE(field.TraceSegment(from, first.centre, 5, hit));
    EXPECT_EQ(hit.asteroid.index, first.index);
    EXPECT_LT((hit.point - first.centre).Length(), first.radius);
    EXPECT_GT(hit.normal.x, 0);
    field.RemoveAsteroid(first);
    for (int i = 0; i < 400; ++i)
        field.FindNearest({i * 40000.0, 1e6, -2e6}, again);
    ASSERT_TRUE(field.FindNearest(place, again));
    EXPECT_FALSE(again.centre == first.centre);
}

TEST_F(Asteroids, AreMetFromAfar) {
    CGAsteroids field(Path, "ASTEROIDSFIELD", Everywhere);
    CGAsteroids::Asteroid target, touched;
    ASSERT_TRUE(field.FindNearest({200000, 0, 0}, target));
    // Through several cells, in a direction along no axis; whatever stands before it is met first.
    const TVector<double> way{0.6, -0.48, 0.64}, start = target.centre - way * 35000;
    CGAsteroids::Hit hit;
    ASSERT_TRUE(field.TraceSegment(start, target.centre, 0, hit));
    TVector<double> ball;
    ASSERT_TRUE(field.SweepSphere(start, target.centre, 20, touched, ball));
    EXPECT_NEAR((ball - touched.centre).Length(), touched.radius + 20, 0.01);
    EXPECT_LE((ball - start).Length(), (hit.point - start).Length() + 20);
}

TEST_F(Asteroids, LeaveRoomForOthers) {
    const dmAsteroid& shards = static_cast<const dmAsteroid&>(*game->world->FindLocation("Shards"));
    ASSERT_GT(shards.emptySpheres.Count(), 0u);
    const dmAsteroid::Sphere& sphere = shards.emptySpheres[0];
    TarnAsteroid place(*game, const_cast<dmAsteroid&>(shards));
    EXPECT_GT(place.SurfaceDistance(sphere.Position, nullptr), sphere.Radius * 0.99);

    CGAsteroids none("missing.cfg", "ASTEROIDSFIELD", Everywhere);
    CGAsteroids::Asteroid nearest;
    CGAsteroids::Hit hit;
    EXPECT_FALSE(none.FindNearest({}, nearest));
    EXPECT_FALSE(none.TraceSegment({}, {1e6, 0, 0}, 0, hit));
}
