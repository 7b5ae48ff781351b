/*
 * Checks where Route sends a traveller next: first single answers against a table, then whole
 * journeys made of such answers. Body is the planet, with or without air, and At puts both ends
 * into one plane through its centre. The journeys ask a new Route at each step, so its answers
 * have to fit together with nothing remembered between them.
 */
#include "ai/route.h"

#include "objects/location.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

namespace {

constexpr double Radius = 6'000'000, Top = Radius + 100'000; // metres

struct Body final : TarnLocation {
    explicit Body(bool hasAir)
        : hasAir(hasAir) {}
    // This is in kilometres, while the constant of the same name is in metres.
    float Radius() const override { return 6000; }
    float AvoidanceMargin() const override { return 100; }
    float SurfaceDistance(const TVector<double>&, Collidable**) override { return 0; }
    float SpaceFactor(const TVector<double>&) const override { return hasAir ? 0.0f : 1.0f; }
    bool hasAir;
};

// So high above the ground, and so many degrees aside.
TVector<double> At(double height, double angle = 0) {
    const double turned = angle * std::numbers::pi / 180;
    return TVector<double>{std::sin(turned), std::cos(turned), 0} * (Radius + height);
}

} // namespace

TEST(Route, LeadsThroughTheTopOfTheAir) {
    constexpr Route::Traveller other{.braking = 80'000}, player{.braking = 80'000, .farthest = 60'000};
    // One degree at these heights is about 105 km. That is more than the 60 km that the player
    // accepts through air, so he is led over the top where the other flies straight.
    const struct {
        double from, to, angle;
        Route::Traveller traveller;
        TVector<double> next;
    } ways[] = {
        {10'000, 400'000, 0.5, other, At(100'000)},
        {10'000, 20'000, 1, other, At(20'000, 1)},
        {10'000, 20'000, 1, player, At(100'000)}, // far through air
        {90'000, 20'000, 1, player, At(100'000, 1)},
        {50'000, 115'000, 0, player, At(115'000)}, // he has to brake for it at once
        {400'000, 0, 1, other, At(100'000, 1)},
        {90'000, 0, 0.2, other, At(0, 0.2)},
        {130'000, 80'000, 0, other, At(80'000)}, // there isn't air enough to brake him
    };
    const Body planet(true), giant(false);
    for (const auto& way : ways) {
        const Route::Waypoint next =
            Route(&planet, At(way.from), At(way.to, way.angle), way.traveller).FindNext();
        EXPECT_LT((next.place - way.next).Length(), 1) << way.from << " to " << way.to;
        // They are compared exactly, so the goal has to come back unchanged and not worked out
        // again.
        EXPECT_EQ(next.isGoal, next.place == At(way.to, way.angle));
    }
    EXPECT_TRUE(Route(&giant, At(400'000), At(0, 1), other).FindNext().isGoal) << "nothing brakes him there";
}

// Whoever always flies to where it leads gets there, and never touches the ground, or the air between two
// places in space.
TEST(Route, LeadsRoundABody) {
    for (const bool hasAir : {true, false})
        for (const double from : {20'000, 110'000, 3'000'000})
            for (const double to : {20'000, 110'000, 3'000'000})
                for (const double angle : {0.1, 5.0, 60.0, 180.0}) {
                    SCOPED_TRACE(testing::Message() << from << " to " << to << ", " << angle << " degrees");
                    const Body body(hasAir);
                    const TVector<double> goal = At(to, angle);
                    TVector<double> place = At(from);
                    double lowest = place.Length();
                    int steps = 0;
                    // Half a circle at 9000 km from the centre takes about 57000 steps of 500 m,
                    // so 100000 are enough for each journey here.
                    for (; steps < 100'000 && (place - goal).Length() > 1000; ++steps) {
                        const auto next = Route(&body, place, goal, {.nose = {0.6f, 0, 0.8f}}).FindNext();
                        // A step ends at the waypoint at the latest, so it can't jump past it.
                        place += Widen(next.heading) * std::min(500.0, (next.place - place).Length());
                        lowest = std::min(lowest, place.Length());
                    }
                    EXPECT_LT(steps, 100'000);
                    // From space to space it may dip 200 m into the air; otherwise it has to stay
                    // 5 km above the ground.
                    EXPECT_GT(lowest, from > 100'000 && to > 100'000 ? Top - 200 : Radius + 5000);
                }
}
