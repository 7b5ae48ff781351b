/*
 * Tests how keys of the layout files turn into places of windows and elements, and how two
 * controls behave: a selector with arrows and the bar of the loading screen. The tests write their
 * keys first, then build a MenuLayout, a MenuBuilder or an indicator on them and compare the
 * result. Places are in percent of the screen, so expected pixels are converted with the screen's
 * width of 1024.
 */
#include "engine/gui/drawn_window.h"
#include "mainmenu/arrow_selector.h"
#include "mainmenu/loading_indicator.h"
#include "tests/mainmenu/menu_player.h"
#include "windows/menu_builder.h"

// How the layout file becomes windows.

namespace {

class Layout : public MenuPlayer {
protected:
    explicit Layout(UINT width = 1024, UINT height = 768)
        : MenuPlayer(width, height) {}
};
// At this size MainMenu_800.ini is asked before MainMenu.ini.
class SmallLayout : public Layout {
protected:
    SmallLayout()
        : Layout(800, 600) {}
};

TEST_F(Layout, PicturesStandOnWholePixels) {
    WriteProfileString("MainMenu.ini", "page0", "a_on_screen_left", "10");
    WriteProfileString("MainMenu.ini", "page0", "a_on_screen_top", "10");
    IDirect3DTexture9* texture = nullptr;
    DevCreateTexture(64, 32, 1, TextureA8R8G8B8, texture);
    MenuLayout layout("page0");
    N5wWindow parent(0, "", {5, 100, 0, 100});
    // Ten percent of 1024 is 102.4 pixels, cut to 102, which is 9.9609375 percent. The picture
    // gives the size: half of its 64 pixels in width and all 32 in height, which stays positive
    // although top and bottom are exchanged.
    const N5wRectangle place = layout.GetPixelPlace("a_", {0, 0.5f, 1, 0}, texture, nullptr);
    EXPECT_FLOAT_EQ(place.left, 9.9609375f); // 102 pixels
    EXPECT_FLOAT_EQ(place.Width(), 3.125f);
    EXPECT_NEAR(place.Height(), 32 * 100 / 768.0, 1e-5);
    // 153.6 pixels from the screen's edge: the parent counts.
    EXPECT_FLOAT_EQ(layout.GetPixelPlace("a_", {0, 1, 1, 0}, texture, &parent).left, 153.0f * 100 / 1024 - 5);
    DevReleaseTexture(texture);
}

TEST_F(Layout, WhatAnElementLacksIsThatOfTheOneBefore) {
    for (const char* key : {"a_on_screen_left", "a_on_screen_right", "a_on_screen_top", "a_on_screen_bottom"})
        WriteProfileString("MainMenu.ini", "page1", key, "30");
    WriteProfileString("MainMenu.ini", "page1", "b_on_screen_top", "40");
    MenuLayout layout("page1");
    // Called for what the layout remembers: b_ has only a top of its own and takes its left side,
    // 30, from the element asked for before.
    layout.GetPlace("a_");
    const N5wRectangle place = layout.GetPlace("b_");
    EXPECT_EQ(place.left, 30);
    EXPECT_EQ(place.top, 40);
}

void WriteKeys(const char* file, const char* section,
               std::initializer_list<std::pair<const char*, const char*>> keys) {
    for (const auto& [key, value] : keys)
        WriteProfileString(file, section, key, value);
}

// Windows in flight hang on an anchor, and their elements count from there; those in rooms count from their
// window's corner.
TEST_F(Layout, WindowsThatCountInPixels) {
    for (const MenuLayoutFile& file : {HudMenuFile, InteriorMenuFile}) {
        // Both values mean 10 pixels right of the window's left edge. That edge lies 100 pixels
        // left of the anchor, so counted from the anchor it is -100 + 10 = -90.
        const char* const left = file.fromWindow ? "10" : "-90";
        WriteKeys(file.name, "info_menu", {{"menu_scale_x", "50"}, {"menu_scale_y", "0"}});
        WriteKeys(file.name, "automatic_pilot_menu", // has the anchor of info_menu, or the middle
                  {{"Position_on_screen_left", "-100"},
                   {"Position_on_screen_top", "0"},
                   {"Position_on_texture_right", "200"},
                   {"Position_on_texture_bottom", "32"},
                   {"Button0_on_screen_left", left},
                   {"step_button", "30"},
                   {"text_on_screen_left", left}});
        MenuKit kit;
        MenuLayout layout("automatic_pilot_menu", file);
        N5wWindow window(0, "", layout.GetWindowPlace());
        constexpr float pixel = 100.f / 1024;
        EXPECT_NEAR(window.GetRectangle().left, 50 - 100 * pixel, 0.01f) << file.name;
        EXPECT_NEAR(window.GetRectangle().Width(), 200 * pixel, 0.01f) << "as large as its picture";
        MenuBuilder build(kit, layout, window);
        // Only button 0 has a place. The others follow in steps of 30 pixels, at 40 and 70.
        for (const int button : {0, 1, 2})
            EXPECT_NEAR(build.AddRowRadioButton(button, 1)->GetRectangle().left,
                        (10 + 30 * static_cast<float>(button)) * pixel, 0.01f)
                << file.name;
        EXPECT_NEAR(build.AddText("text_")->GetRectangle().left, 10 * pixel, 0.01f) << file.name;
        // A text without keys is put beyond the left edge of the screen and does not take the
        // place of text_.
        EXPECT_LT(build.AddText("other_")->GetRectangle().right, -99) << "nobody wants to see it";
        DeleteProfileSection(file.name, "automatic_pilot_menu"); // games that follow have a file of their own
    }
}

// A window is seen whatever its layout lacks.
TEST_F(Layout, DamagedWindowsAreSeen) {
    constexpr char section[] = "select_items_menu";
    // The rows spoil one value of a good window that spans 40 to 290 on the screen and 2 to 252 on
    // its picture. Both are 250 wide, so one can replace the other: without a left side it is 290
    // - 250 = 40. A window that would lie off the screen is moved back to its edge, as in 1024 -
    // 250. Left and width are in pixels.
    const struct {
        const char *key, *value; // instead of a good one
        int left, width;
    } rows[] = {{"", "", 40, 250},
                {"Position_on_screen_left", "", 40, 250}, // from the right side and the texture
                {"Position_on_texture_right", "", 40, 250},
                {"Position_on_texture_right", "1e30", 40, 250},
                {"menu_scale_x", "nan", 40, 250},
                {"menu_scale_x", "500", 1024 - 250, 250},
                {"Position_on_screen_left", "-700", 0, 250},
                {"Position_on_texture_right", "3", 8, 212}}; // too small for a window: the game's own
    for (const auto& [key, value, left, width] : rows) {
        SCOPED_TRACE(std::string(key) + "=" + value);
        // Written afresh for each row, so that what one row has spoilt does not reach the next.
        DeleteProfileSection(HudMenuFile.name, section);
        WriteKeys(HudMenuFile.name, section,
                  {{"menu_scale_x", "0"},
                   {"menu_scale_y", "0"},
                   {"Position_on_screen_left", "40"},
                   {"Position_on_screen_top", "10"},
                   {"Position_on_screen_right", "290"},
                   {"Position_on_screen_bottom", "210"},
                   {"Position_on_texture_left", "2"},
                   {"Position_on_texture_top", "0"},
                   {"Position_on_texture_right", "252"},
                   {"Position_on_texture_bottom", "200"}});
        if (*key)
            WriteProfileString(HudMenuFile.name, section, key, value);
        const N5wRectangle place = MenuLayout(section, HudMenuFile).GetWindowPlace();
        EXPECT_NEAR(place.left * 10.24f, left, 1);
        EXPECT_NEAR(place.Width() * 10.24f, width, 1);
    }
    DeleteProfileSection(HudMenuFile.name, section);
    EXPECT_NEAR(MenuLayout(section, HudMenuFile).GetWindowPlace().Width() * 10.24f, 212, 1);
}

TEST_F(SmallLayout, SmallScreensHaveTheirOwnValuesWhereThereAreSome) {
    WriteProfileString("MainMenu.ini", "page2", "both", "1");
    WriteProfileString("MainMenu.ini", "page2", "one", "2");
    WriteProfileString("MainMenu_800.ini", "page2", "both", "3");
    const MenuLayout layout("page2");
    // The file for small screens wins where it has the key. Then MainMenu.ini counts, and last the
    // number passed in.
    EXPECT_EQ(layout.GetNumberOr(0, "both"), 3);
    EXPECT_EQ(layout.GetNumberOr(0, "one"), 2);
    EXPECT_EQ(layout.GetNumberOr(5, "none"), 5);
}

TEST_F(Layout, SelectorsGoRound) {
    for (const char* key : {"a_text0", "a_text1", "a_text2"})
        WriteProfileString("MainMenu.ini", "page3", key, "menu_ok");
    MenuKit kit;
    N5wWindow page(0, "", {0, 100, 0, 100});
    MenuBuilder build(kit, "page3", page);
    ArrowSelector selector(build, "a_", 100);
    ASSERT_EQ(selector.GetCount(), 3);
    std::vector<int> seen;
    for (const int command : {101, 101, 101, 100, 100, 102}) {
        selector.OnArrow(command);
        seen.push_back(selector.GetIndex());
    }
    // Command 101 goes forward and 100 back, both round the end: 2 to 0, then 0 to 2. 102 belongs
    // to neither arrow and changes nothing.
    EXPECT_EQ(seen, (std::vector<int>{1, 2, 0, 2, 1, 1}));
    // Select does not go round: 7 ends at the last entry, where going round would give 1.
    selector.Select(7);
    EXPECT_EQ(selector.GetIndex(), 2);
}

// The bar of the loading screen, of which only whole segments are seen.
class Loading : public Layout {
protected:
    // Draws the indicator alone on a cleared screen and counts the runs of red pixels in row 650.
    // A run begins where the pixel before is not red, so x starts at 1. The first run sets left;
    // right is overwritten at each red pixel and so ends with the last one.
    int CountSegments(LoadingIndicator& indicator, std::uint32_t now) {
        DevClear(ClearTarget, 0);
        DevBeginScene();
        indicator.Draw(now);
        DevEndScene();
        const Picture picture = Read();
        int segments = 0;
        left = right = 0;
        for (UINT x = 1; x < Width; ++x) {
            const bool isRed = picture.At(x, 650) == 0xCB0000;
            if (isRed && picture.At(x - 1, 650) != 0xCB0000 && segments++ == 0)
                left = x;
            right = isRed ? Width - 1 - x : right;
        }
        return segments;
    }
    UINT left = 0, right = 0; // of what is seen, to the edges of the screen
};

TEST_F(Loading, TheBarIsFullWhenTheLoadIsExpectedToEnd) {
    WriteProfileString("indicator.ini", "Indicator", "LearnTime", "2");
    for (const char* step : {"0", "1", "2", "3", "4"})
        WriteProfileString("indicator.ini", "Indicator", std::string("Step") + step, step);
    WriteProfileString("indicator.ini", "Indicator", "Step5", "10");
    LoadingIndicator indicator("indicator.ini");
    indicator.StartTiming(1000);
    // The part timed took 2 seconds on that machine and takes 4 here, so the 10 seconds of Step5
    // become 20. After 10.1 of them the bar has 0.505 * 19 = 9.6 segments, of which 9 are whole.
    indicator.StopTiming(5000); // half as fast as the machine of those times
    indicator.Setup(nullptr);
    indicator.NextStep(10000);
    EXPECT_EQ(CountSegments(indicator, 10000), 0);
    EXPECT_EQ(CountSegments(indicator, 20100), 9); // of 19, in 20 seconds
    // Step 1 leaves 10 - 1 = 9 seconds, doubled to 18, for the part of the bar still empty. After
    // half of them it stands at 50.5 + 49.5 / 2 = 75 percent, which is 14 segments.
    indicator.NextStep(20100);                     // late: 18 seconds more
    EXPECT_EQ(CountSegments(indicator, 29100), 14);
    for (int step = 2; step <= 4; ++step)
        indicator.NextStep(29100);
    EXPECT_EQ(CountSegments(indicator, 32100), 15); // of the last 12 seconds 3 are over

    indicator.CountDown(30, 32100);
    EXPECT_EQ(CountSegments(indicator, 35100), 16);
    // The count fell from 30 to 20 in 3 seconds, so the remaining 20 take 6, and step 4 still has
    // its 12 after that: full at 53100.
    indicator.CountDown(20, 35100); // 6 seconds more, and then those 12
    EXPECT_EQ(CountSegments(indicator, 47100), 18);
    EXPECT_EQ(CountSegments(indicator, 53200), 19);
    EXPECT_NEAR(left, right, 1) << "it stands in the middle";

    indicator.Setup(nullptr);
    indicator.NextStep(60000);
    // Now the countdown alone moves the bar. One count tells no speed yet, so it stays empty until
    // the second comes.
    indicator.SkipSteps();
    indicator.CountDown(30, 60000);
    EXPECT_EQ(CountSegments(indicator, 65000), 0);
    indicator.CountDown(20, 65000); // 10 seconds, and nothing else
    EXPECT_EQ(CountSegments(indicator, 70000), 9);
    EXPECT_EQ(CountSegments(indicator, 75100), 19);

    indicator.Setup(nullptr);
    // The last step leaves no time to wait for, so the bar is full at once.
    for (int step = 0; step <= 5; ++step)
        indicator.NextStep(80000);
    EXPECT_EQ(CountSegments(indicator, 80000), 19) << "the load has ended";
}

} // namespace
