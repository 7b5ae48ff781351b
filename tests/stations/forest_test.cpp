/*
 * Checks that the clearings found around buildings keep trees off the spot itself and leave the
 * wood around it. A forest knows only the clearings it was last given, so they are found and set
 * again after each move.
 */
#include "planets/forest.h"

#include "planets/ground.h"
#include "tests/stations/site.h"

#include <algorithm>

// A dome is set down in a wood, and taken away again.
TEST_F(Site, TreesGrowAroundBuildings) {
    const std::string folder = "Universe\\Alba\\Terna\\";
    const PlanetGround ground(folder, 6000000);
    Forest forest(folder, ground.GetMap(), 6000);
    ArtificialObject& dome = Bring("Greenhouse");
    const auto inItsPlace = [&] { return Clearing{dome.GetPosition(), 30}; };
    // Looks for a wood in steps of 0.001 radians, about 6 kilometres on this planet, 40 at most.
    // Follow takes kilometres, hence the factor.
    for (int i = 0; i < 40 && !forest.HasTreeAt(inItsPlace()); ++i) {
        dome.place.longitude += 0.001;
        dome.UpdatePlacement(true);
        forest.Follow(dome.GetPosition() * 0.001, 100000);
    }
    // Without a tree here first, its absence below would prove nothing.
    ASSERT_TRUE(forest.HasTreeAt(inItsPlace()));
    forest.SetClearings(FindClearings(ground));
    EXPECT_FALSE(forest.HasTreeAt(inItsPlace()));
    EXPECT_TRUE(forest.HasTreeAt({dome.GetPosition(), 1000})) << "around it they stay";

    const Clearing before = inItsPlace();
    dome.place.longitude += 0.001;
    dome.UpdatePlacement(true);
    forest.SetClearings(FindClearings(ground));
    EXPECT_TRUE(forest.HasTreeAt(before));
}

TEST_F(Site, TreesGrowUnderTheShieldOfAMine) {
    const PlanetGround ground("Universe\\Alba\\Terna\\", 6000000);
    const ArtificialObject& mine = Bring("Old Mine");
    const std::vector<Clearing> clearings = FindClearings(ground);
    // True when a circle of this radius fits wholly into one clearing. Around the same middle, a
    // clearing of 50 would hold 20 but not 100.
    const auto isClear = [&](double away) {
        const Clearing place{mine.GetPosition(), away};
        return std::ranges::any_of(clearings, [&](const Clearing& each) {
            return (each.middle - place.middle).Length() + place.radius <= each.radius;
        });
    };
    EXPECT_TRUE(isClear(20)) << "there is room for machines";
    EXPECT_FALSE(isClear(100));
}
