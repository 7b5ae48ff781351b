/*
 * Asks a haze how much of a distant place it hides and in which colours, and compares the numbers
 * without looking at a picture. The fixture puts the camera on the y axis above a globe with a
 * radius of 6000 kilometres, and what it gives back holds for this camera and this sun. The last
 * test writes settings of its own first, since a haze reads them from its folder.
 */
#include "planets/haze.h"

#include "platform/files.h"
#include "tests/universe/stage.h"

// What the landing planet's haze hides, and in which colours.

class HazyGround : public Stage {
protected:
    // The sun's height as a sine, the camera's in kilometres.
    static HazeView See(float sun, double height = 0.2) {
        BodyView view;
        view.camera = {0, 6000 + height, 0};
        // The camera's up is the y axis, so y is the sine, and the root makes the length 1: 0.8
        // gives {0.6, 0.8, 0}.
        view.towardsSun = {std::sqrt(1 - sun * sun), sun, 0};
        return Haze("Universe\\Alba\\Terna\\", 6000, Haze::Land).See(view);
    }
};

TEST_F(HazyGround, HidesWhatIsFarAndLow) {
    const HazeView haze = See(0.8f);
    // Both heights and the distance are in metres here, while the camera's height is in
    // kilometres.
    EXPECT_EQ(haze.GetPart(200, 0, 300), 0) << "near by";
    EXPECT_GT(haze.GetPart(200, 0, 60000), 0.9f);
    EXPECT_LT(haze.GetPart(200, 20000, 60000), haze.GetPart(200, 200, 60000) / 2) << "it lies on the ground";
    EXPECT_EQ(haze.GetPart(200, 20000, 60000), haze.GetPart(20000, 200, 60000)) << "both ways";
    EXPECT_EQ(See(0.8f, 60).GetPart(60000, 0, 100000), 0) << "from space";
}

TEST_F(HazyGround, HasTheColoursOfTheHour) {
    EXPECT_GT(See(0.8f).away.z, 0.8f);
    EXPECT_LT(See(-0.5f).sunward.x, 0.05f);
    const HazeView dusk = See(0.04f);
    const N5mVector towards = dusk.GetColour(1), away = dusk.GetColour(-1);
    EXPECT_GT(towards.x, 1.3f * towards.z) << "red towards the sun";
    EXPECT_GT(towards.x / towards.z, 1.3f * away.x / away.z) << "and less so behind one's back";
}

TEST_F(HazyGround, NeedsNoWord) {
    const struct {
        const char* highest;
        Haze::Below below;
        float seen;
    } rows[] = {{"", Haze::Land, 0.9f}, {"0", Haze::Land, 0}, {"", Haze::Clouds, 0}};
    BodyView view;
    view.camera = {0, 6000, 0};
    for (std::size_t i = 0; i < std::size(rows); ++i) {
        const std::string folder = (start / "hazy").string() + std::to_string(i) + '/';
        std::filesystem::create_directories(folder);
        WriteProfileString(folder + "planet.ini", "COMMON", "AtmTex0", "Universe\\Alba\\Terna\\rim.tga");
        WriteProfileString(folder + "planet.ini", "COMMON", "LandscapeFogStartHeight", rows[i].highest);
        EXPECT_NEAR(Haze(folder, 6000, rows[i].below).See(view).GetPart(0, 0, 20000), rows[i].seen, 0.1) << i;
    }
}
