/*
 * Tests a planet's forest by counting its trees and by comparing rendered pictures. Forest::Follow
 * takes a camera place, and the trees that stand afterwards are counted, probed or drawn. Settings
 * and files are changed one after another between pictures, so the order of the steps decides what
 * each comparison shows. The last test needs no stage: it writes damaged copies of a forest file
 * and expects each of them to be read as empty.
 */
#include "planets/forest.h"

#include "platform/files.h"
#include "tests/universe/system_stage.h"

#include <fstream>

class Forests : public SystemStage {
protected:
    // How many pixels two pictures don't share.
    static std::size_t CountChanged(const Picture& a, const Picture& b) {
        std::size_t count = 0;
        // The loop goes by the size of a, so b needs at least as many pixels.
        for (std::size_t i = 0; i < a.pixels.size(); ++i) {
            // Only green is compared, the byte above the lowest. From 100 to 106 counts as the
            // same, from 100 to 107 as changed.
            const int before = a.pixels[i] >> 8 & 255, after = b.pixels[i] >> 8 & 255;
            count += std::abs(before - after) > 6;
        }
        return count;
    }
};

TEST_F(Forests, GrowAgainWhereTheyWere) {
    const std::string folder = "Universe\\Alba\\Terna\\";
    const GroundMap map(folder, 6000000);
    Forest forest(folder, map, 6000);
    const dmLocation::BasePoint& site = *game->world->FindLocation("Terna")->GetBasePoint(0);
    const auto above = [&](double east) {
        // In kilometres: 0.3 outside the 6000 that the forest is given as its radius.
        return SphericalPosition{site.Latitude, site.Longitude + east, 6000.3}.ToPoint();
    };
    std::size_t most = 0;
    double there = 0;
    // Goes east in steps of 0.002 and keeps the place with the most trees. Of equal counts the
    // first one wins.
    for (int i = 0; i < 20; ++i) {
        forest.Follow(above(i * 0.002), 100000);
        if (forest.GetTreeCount() > most) {
            most = forest.GetTreeCount();
            there = i * 0.002;
        }
    }
    EXPECT_GT(most, 10000u) << "there are woods near the landing site";
    const TVector<double> place = above(there) * (1 / 6000.3);
    up = place.ToFloat();
    // The distance is measured down from 6010 kilometres in metres, so 9500 would put the ground
    // at 6000.5.
    const double ground = 6010 - game->starSystem->SurfaceDistance(place * 6010000, nullptr) * 0.001;
    TVector<double> east, north;
    // Cross writes its result into its first argument. The planet's axis is crossed with the
    // place, which gives a level direction everywhere but at the poles.
    TVector<double>{0, 1, 0}.Cross(east, place).Normalize();
    place.Cross(north, east);
    const TVector<double> ways[] = {east, north, -east, -north};
    // From 80 metres above the ground towards a point 1 kilometre aside and 50 metres below it, so
    // each view looks slightly down.
    for (int i = 0; i < 4; ++i)
        Shoot("forest" + std::to_string(i) + ".png", place * (ground + 0.08),
              place * (ground - 0.05) + ways[i]);
    // The player may do without shadows, and without trees. A script may want them anyway.
    const auto look = [&] {
        Shoot("forest_details.png", place * (ground + 0.08), place * (ground - 0.05) + ways[0]);
        return Read();
    };
    constexpr unsigned landscape = 11;
    const Picture all = look();
    // The shadows stay off from here on. That is why the later pictures are compared with
    // withoutShadows and not with all.
    game->details.SetEnabled(Details::ForestShadows, false);
    const Picture withoutShadows = look();
    EXPECT_GT(CountChanged(all, withoutShadows), 3000u);
    game->details.SetLevel(landscape, 1);
    const Picture withFewerTrees = look();
    EXPECT_GT(CountChanged(withFewerTrees, withoutShadows), 30000u);
    game->details.SetLevel(landscape, 0);
    const Picture bare = look();
    EXPECT_GT(CountChanged(bare, withFewerTrees), 30000u);
    EXPECT_GT(CountChanged(bare, withoutShadows), 100000u);
    // The level is still 0 here, so it is the script's variable that brings the trees back. The
    // shadows don't return with it, or the picture would differ from withoutShadows.
    game->vm->RunString("fullLODLandscape = 'Terna';");
    EXPECT_LT(CountChanged(look(), withoutShadows), 100u);
    // Far away and back again: the same place has to give the same number of trees.
    forest.Follow(above(0.5), 100000);
    forest.Follow(above(there), 100000);
    EXPECT_EQ(forest.GetTreeCount(), most);
    // One hundredth farther out is about 60 kilometres higher.
    forest.Follow(above(there) * 1.01, 100000);
    EXPECT_EQ(forest.GetTreeCount(), 0u) << "nobody sees them from up there";
}

// Wherever in its cell the camera is: a grove that comes later pops up.
TEST_F(Forests, StandAsFarAwayAsTheyAreSeen) {
    const std::string folder = "Universe\\Alba\\Terna\\";
    const GroundMap map(folder, 6000000);
    const GlobeCells cells(Plot::Size, 6000000);
    // Close to the corner of a cell, so that small steps from here lead into its neighbours.
    const TVector<double> wood{0.1699, 0.2079, 0.9633},
        foot = cells.WayTo(cells.Find(wood), 0.01, 0.01) * 6000;
    TVector<double> east, north;
    TVector<double>{0, 1, 0}.Cross(east, foot).Normalize();
    foot.Cross(north, east).Normalize();
    const auto placeAt = [&](double away, int way) { // kilometres
        // Two degrees for each way: 45 is north, and 180 ways make a full circle.
        const double angle = way * std::numbers::pi / 90;
        return foot + east * (away * std::cos(angle)) + north * (away * std::sin(angle));
    };
    const auto countTrees = [&](const Forest& forest) {
        int count = 0;
        for (int way = 0; way < 180; ++way) {
            const TVector<double> place = placeAt(1.5, way);
            // placeAt leaves the sphere along a flat plane, so the place is scaled to the length
            // that the ground has there.
            const double ground = 6000000 + map.HeightAt(GroundMap::PlaceOf(place));
            count += forest.HasTreeAt({place * (ground / place.Length()), 15});
        }
        return count;
    };
    Forest forest(folder, map, 6000);
    forest.Follow(foot, 100000);
    const int count = countTrees(forest);
    // Nine stops round the foot, 40 degrees apart and 200 metres from it.
    for (int way = 0; way < 180; way += 20)
        forest.Follow(placeAt(0.2, way), 100000);
    // Without this, two counts of zero would pass as equal.
    EXPECT_GT(count, 20);
    EXPECT_EQ(countTrees(forest), count);
}

TEST_F(Forests, WithoutPicturesAreNotDrawn) {
    const GroundMap map("Universe\\Alba\\Terna\\", 6000000);
    const TVector<double> wood{0.1699, 0.2079, 0.9633};
    const std::filesystem::path folder = start / "woods", pictures = "Universe/Alba/Terna/forest";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder / "forest");
    // The stream is a temporary, so the file is closed before a forest reads it.
    std::ofstream(folder / "planet.ini") << "[COMMON]\nforest=1\n";
    std::filesystem::copy(pictures / "forest.ftd", folder / "forest");
    BodyView view;
    view.camera = wood * (6000.1 + map.HeightAt(GroundMap::PlaceOf(wood)) / 1000);
    // The sun stands straight above the camera, and the look goes the opposite way, straight down.
    NormalizeFloatVector(view.towardsSun, view.camera.ToFloat());
    view.toEye = LookTo(view.towardsSun * -1);
    view.projection = Lens(0.0005, 10);
    const auto countDrawn = [&] {
        // A new forest for each count, so that it meets the files that are in the folder by then.
        Forest forest(folder.string() + "/", map, 6000);
        forest.Follow(view.camera, 100000);
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0xFF00FF);
        forest.DrawForest(view, view.camera * 1000);
        forest.DrawForestShadows(view);
        DevEndScene();
        const Picture picture = Read();
        // Whatever isn't the magenta of the clearing was drawn by the forest. The mask leaves
        // alpha out.
        return std::ranges::count_if(picture.pixels,
                                     [](D3DCOLOR pixel) { return (pixel & 0xFFFFFF) != 0xFF00FF; });
    };
    EXPECT_EQ(countDrawn(), 0);
    for (const char* name : {"trees.tga", "sprites.tga"})
        std::filesystem::copy(pictures / name, folder / "forest");
    EXPECT_GT(countDrawn(), 1000);
}

TEST(ForestFiles, AreReadWholeOrNotAtAll) {
    const std::string path = "forest.ftd";
    const std::string whole = *ReadWholeFile(GAME_FOLDER "/Universe/Alba/Terna/forest/forest.ftd");
    const auto read = [&](const std::string& bytes) {
        WriteWholeFile(path, bytes);
        return ForestFile::Read(path);
    };
    const ForestFile forest = read(whole);
    ASSERT_GT(forest.types.size(), 10u);
    // Compares the types by their number of details, not by the types themselves.
    const auto [fewest, most] =
        std::ranges::minmax(forest.types, {}, [](const auto& type) { return type.details.size(); });
    EXPECT_EQ(fewest.details.size(), 1u);
    EXPECT_EQ(most.details.size(), 10u);
    // Cuts the file off at every 61st length, beginning with an empty file.
    for (std::size_t length = 0; length < whole.size(); length += 61)
        ASSERT_TRUE(read(whole.substr(0, length)).types.empty()) << length;
    EXPECT_TRUE(read("GTFE" + whole.substr(4)).types.empty());
    EXPECT_TRUE(read(whole.substr(0, 4) + "\xFF\xFF\xFF\xFF" + whole.substr(8)).types.empty())
        << "too many types";
    EXPECT_TRUE(read(whole.substr(0, 8) + std::string(300, 'x') + whole.substr(8)).types.empty())
        << "an endless name";
    // Sixteen bytes and two names, each with one more byte for its end, come before the height.
    // Names of 11 and 9 characters would put it at 16 + 12 + 10 = 38.
    const std::size_t height = 16 + forest.sprites.size() + 1 + forest.trees.size() + 1;
    EXPECT_TRUE(read(whole.substr(0, height) + std::string(4, '\0') + whole.substr(height + 4)).types.empty())
        << "trees without a height";
}
