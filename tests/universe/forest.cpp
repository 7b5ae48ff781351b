/*
 * Moves a viewer through twenty points near a landing site, remembers where the most trees stood,
 * and takes pictures there to check the trees and their shadows. Follow is what makes a Forest
 * plant or clear trees for a viewpoint; the counts after it are compared with the remembered
 * maximum.
 */
#include "planets/forest.h"

#include "tests/universe/system_stage.h"

class Forests : public SystemStage {};

TEST_F(Forests, GrowAgainWhereTheyWere) {
    const std::string folder = "Universe\\Alba\\Terna\\";
    const GroundMap map(folder, 6000000);
    Forest forest(folder, map, 6000);
    const dmLocation::BasePoint& site = *game->world->FindLocation("Terna")->GetBasePoint(0);
    const auto above = [&](double east) {
        return SphericalPosition{site.Latitude, site.Longitude + east, 6000.3}.ToPoint();
    };
    std::size_t most = 0;
    double there = 0;
    for (int i = 0; i < 20; ++i) {
        forest.Follow(above(i * 0.002), 100000);
        if (forest.GetTreeCount() > most) {
            most = forest.GetTreeCount();
            there = i * 0.002;
        }
    }
    EXPECT_GT(most, 1000u) << "there are woods near the landing site";
    // The radius 6000.3 is divided out again, which leaves a direction of length 1.
    const TVector<double> place = above(there) * (1 / 6000.3);
    up = place.ToFloat();
    // Measured downwards from 6010 kilometres: 9.9 kilometres to the surface would mean ground at
    // 6000.1.
    const double ground = 6010 - game->starSystem->SurfaceDistance(place * 6010000, nullptr) * 0.001;
    TVector<double> east, north;
    TVector<double>{0, 1, 0}.Cross(east, place).Normalize();
    place.Cross(north, east);
    const TVector<double> ways[] = {east, north, -east, -north};
    for (int i = 0; i < 4; ++i)
        Shoot("forest" + std::to_string(i) + ".png", place * (ground + 0.08),
              place * (ground - 0.05) + ways[i]);
    // Without shadows the ground is lighter, and without trees there are none. A script may want them anyway.
    const auto countDark = [&] {
        Shoot("forest_details.png", place * (ground + 0.08), place * (ground - 0.05) + ways[0]);
        const Picture picture = Read();
        // Green alone decides; below 36 of 255 counts as dark.
        return std::count_if(picture.pixels.begin(), picture.pixels.end(),
                             [](D3DCOLOR colour) { return (colour >> 8 & 255) < 36; });
    };
    constexpr unsigned landscape = 11;
    const auto all = countDark();
    game->SetDetailEnabled(GameApp::ForestShadowDetail, false);
    const auto withoutShadows = countDark();
    EXPECT_LT(withoutShadows, all * 9 / 10);
    game->SetDetailLevel(landscape, 0);
    EXPECT_LT(countDark(), withoutShadows / 2);
    // The script brings the trees back at level 0, but not the shadows, so the count without
    // shadows returns.
    game->vm->RunString("fullLODLandscape = 'Terna';");
    EXPECT_EQ(countDark(), withoutShadows);
    // Going far off and back must plant the same number again.
    forest.Follow(above(0.5), 100000);
    forest.Follow(above(there), 100000);
    EXPECT_EQ(forest.GetTreeCount(), most);
    forest.Follow(above(there) * 1.01, 100000);
    EXPECT_EQ(forest.GetTreeCount(), 0u) << "nobody sees them from up there";
}
