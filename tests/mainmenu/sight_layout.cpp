/*
 * Writes positions into HUDMenu.ini and checks the shares of the screen that a SightLayout makes
 * of them. The file has to be written first, as the layout is never told of later changes here.
 */
#include "hudmenus/sight_layout.h"
#include "platform/files.h"
#include "tests/mainmenu/menu_player.h"

namespace {

class Sight : public MenuPlayer {};

} // namespace

TEST_F(Sight, StandsWhereItsFileSays) {
    const auto write = [](const char* section, const char* key, const char* value) {
        WriteProfileString("./HUDMenu.ini", section, key, value);
    };
    constexpr char panel[] = "pricel_panel", help[] = "help_menu", tower[] = "pricel_panel_pko";
    write(panel, "Position_on_screen_left", "512"); // moves the texts
    write(panel, "progress_bar2_Texture_name", "bar.tga");
    write(panel, "progress_bar2_on_screen_left", "256");
    write(panel, "progress_bar2_on_screen_right", "512");
    write(panel, "progress_bar2_text_on_screen_x", "256");
    write(tower, "Panel_right_up_Texture_name", "corner.tga");
    write(tower, "Panel_right_up_position_on_texture_left", "1"); // mirrored
    write(help, "static_element0_Texture_name", "help.tga");
    write(help, "static_element0_on_screen_left", "-256");
    write(help, "static_element0_on_screen_right", "256");
    write(help, "menu_scale0_x", "50");
    const SightLayout layout;
    DeleteProfileSection("./HUDMenu.ini", panel); // games that follow have a file of their own
    // 1024 counts as the full width, and x is the middle: (256 + 512) / 2 / 1024 = 0.375. The
    // width is 256 / 1024.
    EXPECT_FLOAT_EQ(layout.bars[2].level.shape.x, 0.375f);
    EXPECT_FLOAT_EQ(layout.bars[2].level.shape.width, 0.25f);
    // The panel's left is added to the text but not to the bar: (512 + 256) / 1024.
    EXPECT_FLOAT_EQ(layout.bars[2].value.x, 0.75f);
    EXPECT_FLOAT_EQ(layout.bars[0].level.shape.width, 0) << "there is none";
    EXPECT_FLOAT_EQ(layout.towerCorners[3].shape.shown.left, 1);
    // A negative width reads the texture from right to left, beginning at its right edge.
    EXPECT_FLOAT_EQ(layout.towerCorners[3].shape.shown.width, -1);
    ASSERT_EQ(layout.help.size(), 1u);
    // The middle of -256 and 256 is 0, so the half has to come from the scale's 50.
    EXPECT_FLOAT_EQ(layout.help[0].shape.x, 0.5f);
}
