/*
 * Checks a planet's special area and its geysers in two ways: by heights asked of the ground map,
 * and by what a picture of the same spot shows. Angles in degrees become points through
 * SphericalPosition; those points serve the map, the distance that ships measure and the eye of
 * the camera. A test has to set `up` before Shoot, and Read gives the picture just shot.
 */
#include "planets/special_areas.h"

#include "planets/ground.h"
#include "tests/universe/system_stage.h"

#include <algorithm>

class SpecialPlaces : public SystemStage {};

TEST_F(SpecialPlaces, AreSeenAndTouched) {
    const GroundMap map("Universe\\Alba\\Terna\\", 6000000);
    ASSERT_EQ(map.GetSpecialAreas().GetAreas().size(), 1u);
    const SpecialAreas::Area& area = map.GetSpecialAreas().GetAreas()[0];
    // Offsets count in sizes of the area, so east 0.99 and 1.01 lie just on either side of its
    // rim.
    const auto way = [&](double north, double east) {
        return SphericalPosition{(area.latitude + north * area.size) * RadiansPerDegree,
                                 (area.longitude + east * area.size) * RadiansPerDegree, 1}
            .ToPoint();
    };
    // Its own shape in the middle, the planet's outside, and nothing of it on the other side.
    const auto height = [&](const TVector<double>& place) { return map.HeightAt(GroundMap::PlaceOf(place)); };
    EXPECT_NEAR(height(way(0, 0)), 510, 30);
    EXPECT_NEAR(height(way(0, 1.01)), height(way(0, 0.99)), 3) << "it has no edge";
    // Turning the signs of x and z is half a turn about the y axis.
    const TVector<double> opposite{-way(0, 0).x, way(0, 0).y, -way(0, 0).z};
    EXPECT_GT(std::abs(height(opposite) - height(way(0, 0))), 5)
        << "the map is the same there, the springs aren't";

    const TVector<double> middle = way(0, 0);
    up = middle.ToFloat();
    // Measured in metres from a radius of 6010 km: a distance of 9490 gives 6010 - 9.49 = 6000.51
    // km.
    const double ground = 6010 - game->starSystem->SurfaceDistance(middle * 6010000, nullptr) * 0.001;
    EXPECT_NEAR(ground, 6000 + height(middle) * 0.001, 1e-4) << "ships touch it";
    const TVector<double> aside = way(-1.1, -0.4) - middle;
    Shoot("springs.png", (middle + aside) * (ground + 1), middle * ground);
    const std::uint32_t pool = Read().At(Width / 2, Height / 2);
    EXPECT_GT(pool & 255, (pool >> 16 & 255) + 20) << "a blue pool";

    // Close above its middle there is nothing of the land round it, up to the edges of the picture.
    const auto isGreen = [](D3DCOLOR colour) { return (colour >> 8 & 255) > (colour & 255); };
    // The target is a little aside, because a view straight down would run along `up`.
    Shoot("pool.png", middle * (ground + 0.03), way(0, 0.008) * ground);
    EXPECT_EQ(std::ranges::count_if(Read().pixels, isGreen), 0);
}

TEST_F(SpecialPlaces, Steam) {
    const GroundMap map("Universe\\Alba\\Terna\\", 6000000);
    const auto& [latitude, longitude] = map.GetSpecialAreas().GetGeysers()[0];
    const TVector<double> spring =
        SphericalPosition{latitude * RadiansPerDegree, longitude * RadiansPerDegree, 1}.ToPoint();
    const double ground = map.HeightAt(GroundMap::PlaceOf(spring));
    // Metres count from the ground at the spring; the result is in kilometres.
    const auto above = [&](double east, double metres) {
        return SphericalPosition{latitude * RadiansPerDegree, (longitude + east) * RadiansPerDegree,
                                 6000 + (ground + metres) * 0.001}
            .ToPoint();
    };
    up = above(0, 0).ToFloat();
    Shoot("geyser.png", above(-0.02, 500), above(0, 400));
    const Picture picture = Read();
    int grey = 0; // before the land, which is green there
    for (UINT y = Height / 2; y < Height * 2 / 3; ++y)
        for (UINT x = 0; x < Width; ++x) {
            const std::uint32_t colour = picture.At(x, y);
            // The darkest channel must pass 120, which a strong green with little red or blue
            // doesn't.
            grey += std::min({colour & 255, colour >> 8 & 255, colour >> 16 & 255}) > 120;
        }
    EXPECT_GT(grey, 5000) << "whoever comes finds them at work";
}
