#include "planets/special_areas.h"

#include "planets/ground.h"
#include "tests/universe/system_stage.h"

class SpecialPlaces : public SystemStage {};

TEST_F(SpecialPlaces, AreSeenAndTouched) {
    const GroundMap map("Universe\\Alba\\Terna\\", 6000000);
    ASSERT_EQ(map.GetSpecialAreas().GetAreas().size(), 1u);
    const SpecialAreas::Area& area = map.GetSpecialAreas().GetAreas()[0];
    const auto way = [&](double north, double east) {
        return SphericalPosition{(area.latitude + north * area.size) * RadiansPerDegree,
                                 (area.longitude + east * area.size) * RadiansPerDegree, 1}
            .ToPoint();
    };
    // Its own shape in the middle, the planet's outside, and nothing of it on the other side.
    const auto height = [&](const TVector<double>& place) { return map.HeightAt(GroundMap::PlaceOf(place)); };
    EXPECT_NEAR(height(way(0, 0)), 510, 30);
    EXPECT_NEAR(height(way(0, 1.01)), height(way(0, 0.99)), 3) << "it has no edge";
    const TVector<double> opposite{-way(0, 0).x, way(0, 0).y, -way(0, 0).z};
    EXPECT_GT(std::abs(height(opposite) - height(way(0, 0))), 5)
        << "the map is the same there, the springs aren't";

    const TVector<double> middle = way(0, 0);
    up = middle.ToFloat();
    const double ground = 6010 - game->starSystem->SurfaceDistance(middle * 6010000, nullptr) * 0.001;
    EXPECT_NEAR(ground, 6000 + height(middle) * 0.001, 1e-4) << "ships touch it";
    const TVector<double> aside = way(-1.1, -0.4) - middle;
    Shoot("springs.png", (middle + aside) * (ground + 1), middle * ground);
    const std::uint32_t pool = Read().At(Width / 2, Height / 2);
    EXPECT_GT(pool & 255, (pool >> 16 & 255) + 20) << "a blue pool";
}

TEST_F(SpecialPlaces, Steam) {
    const GroundMap map("Universe\\Alba\\Terna\\", 6000000);
    const auto& [latitude, longitude] = map.GetSpecialAreas().GetGeysers()[0];
    const TVector<double> spring =
        SphericalPosition{latitude * RadiansPerDegree, longitude * RadiansPerDegree, 1}.ToPoint();
    const double ground = map.HeightAt(GroundMap::PlaceOf(spring));
    const auto above = [&](double east, double metres) {
        return SphericalPosition{latitude * RadiansPerDegree, (longitude + east) * RadiansPerDegree,
                                 6000 + (ground + metres) * 0.001}
            .ToPoint();
    };
    up = above(0, 0).ToFloat();
    const auto countLight = [&](const char* name) { // in the middle of the picture, over the spring
        Shoot(name, above(-0.02, 500), above(0, 400));
        const Picture picture = Read();
        int count = 0;
        for (UINT y = Height / 4; y < Height * 3 / 4; ++y)
            for (UINT x = Width * 2 / 5; x < Width * 3 / 5; ++x)
                count += (picture.At(x, y) >> 16 & 255) > 150;
        return count;
    };
    const int before = countLight("geyser0.png");
    for (int i = 0; i < 15; ++i)
        game->N5aApplication::Tick(0);
    EXPECT_GT(countLight("geyser1.png"), before + 500);
}
