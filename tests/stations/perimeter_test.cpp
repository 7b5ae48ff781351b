#include "stations/perimeter.h"

#include "engine/script/storage.h"
#include "tests/stations/site.h"
#include "world/perimeter.h"

// Its own frame has z up, so the corners of the record's square lie at 1200 metres along x and y.
TEST_F(Site, PerimetersTellWhoComesAndGoes) {
    auto* fence = &dynamic_cast<Perimeter&>(Put("Mine Fence"));
    Ship& visitor = BringShip("Guard", Beside(*fence, {5000, 0, 300}), Friend);
    const auto flyTo = [&](const N5mVector& place) {
        visitor.SetPosition(Beside(*fence, place));
        fence->Update();
        return TakeEvents();
    };
    flyTo({5000, 0, 300});
    const struct {
        N5mVector place;
        const char* told;
    } ways[] = {
        {{1300, 0, 300}, ""},
        {{1100, 1100, 300}, "PerimeterEnter "}, // in a corner
        {{0, 0, 300}, ""},
        {{0, 0, 2100}, "PerimeterExit "}, // above it
        {{-1100, 900, 1900}, "PerimeterEnter "},
    };
    for (const auto& [place, told] : ways)
        EXPECT_EQ(flyTo(place), told) << place.x << " " << place.y << " " << place.z;
    EXPECT_TRUE(fence->Contains(visitor));

    ASSERT_EQ(fence->GetBeacons().size(), 8u) << "one between two corners";
    for (const N5mVector& beacon : fence->GetBeacons())
        EXPECT_NEAR(game->starSystem->SurfaceDistance(Beside(*fence, beacon), nullptr), 10, 2);
    Look("perimeter.png", *fence, {-6000, 1500, 1500}, {0, 0, 500});

    // Who was inside when the game was saved is no news afterwards.
    Storage saved;
    game->world->Save(saved);
    EXPECT_EQ(dynamic_cast<dmPerimeter&>(*fence->GetDescription()).Insiders.Count(), 1u);
    game->RemoveTask(fence);
    fence = &dynamic_cast<Perimeter&>(Put("Mine Fence"));
    EXPECT_EQ(flyTo({0, 0, 500}), "");
    EXPECT_TRUE(fence->Contains(visitor));
    EXPECT_EQ(flyTo({0, 3000, 500}), "PerimeterExit ");
}
