/*
 * Checks the land that is made from a number instead of a map. One test pins heights and coarse
 * fields of a single number to known values, the other goes through PlanetGround for a folder
 * without a map and looks at how much land there is, how high it rises and whether another number
 * gives another planet.
 */
#include "planets/planet_constructor.h"

#include "planets/ground.h"
#include "platform/files.h"
#include "tests/universe/stage.h"

TEST(PlanetConstructor, MakesTheLandOfANumber) {
    const PlanetConstructor planet("", 12); // 10 kilometres high, half of it under water
    // The last two rows are the same place, as 6.1831852 is -0.1 plus a full turn. The land has to
    // close there without a step, also for negative azimuths.
    struct {
        double polar, azimuth, height, field;
    } const rows[] = {{0.3, 1, 8612.01404775179, 2.868587039500159},
                      {1.2, 4, 3982.341549501985, 2.735394239931863},
                      {2.5, 0.2, 4086.175028451427, 5.109220925191401},
                      {1.5, 6.1831852, 2994.3949881694202, 4.7650148730662085},
                      {1.5, -0.1, 2994.3949881694202, 4.7650148730662085}};
    for (const auto& row : rows) {
        EXPECT_NEAR(planet.HeightAt(row.polar, row.azimuth), row.height, 1e-6) << row.polar;
        EXPECT_NEAR(planet.CoarseField(row.polar, row.azimuth), row.field, 1e-9) << row.polar;
    }
}

class MadeLand : public Stage {};

TEST_F(MadeLand, IsThereForAPlanetWithoutAMap) {
    const std::string folder = (start / "unmapped").string() + '/';
    std::filesystem::create_directories(folder);
    // The folder gets settings but no map, so the ground can only come from the numbers 5 and 6.
    WriteProfileString(folder + "planet.ini", "COMMON", "NoiseTex", "Universe\\Alba\\Terna\\bumps.tga");
    const PlanetGround ground(folder, 6000000, 5), other(folder, 6000000, 6);
    int land = 0, different = 0;
    double highest = 0;
    for (int i = 0; i < 1000; ++i) {
        // The level part has length 1 and y runs from -1 to just below 1, so once divided by their
        // length the points lie between 45 degrees south and north.
        const TVector<double> up = TVector<double>{std::cos(i * 2.4), i / 500.0 - 1, std::sin(i * 2.4)};
        const double height = ground.OnGround(up * (1 / up.Length())).Length() - 6000000;
        land += height > 0.1;
        highest = std::max(highest, height);
        different += std::abs(other.OnGround(up * (1 / up.Length())).Length() - 6000000 - height) > 1;
    }
    EXPECT_GT(land, 200);
    EXPECT_LT(land, 800);
    EXPECT_GT(highest, 1500);
    EXPECT_LE(highest, ground.GetMap().GetHighest());
    EXPECT_GT(different, 300);
}
