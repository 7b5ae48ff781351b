/*
 * Checks that users of an icon are counted: two acquisitions share one texture, the second release
 * drops it, and one release too many doesn't spoil the next acquisition.
 */
#include "tests/support/drawing.h"
#include "world/equipment.h"

TEST_F(Drawing, IconsStayWhileMenusShowThem) {
    const char image[] = "\0\0\2\0\0\0\0\0\0\0\0\0\1\0\1\0\x18\0abc"; // one pixel
    // The literal's closing zero isn't part of the image.
    ASSERT_TRUE(File("icon.tga", "wb").Write({image, sizeof(image) - 1}));
    dmResourcesInfo ore;
    ore.Icon = "icon.tga";
    IDirect3DTexture9* const icon = ore.AcquireIcon();
    ASSERT_TRUE(icon);
    EXPECT_EQ(ore.AcquireIcon(), icon);
    ore.ReleaseIcon();
    EXPECT_EQ(ore.iconTexture, icon);
    ore.ReleaseIcon();
    ore.ReleaseIcon();
    EXPECT_EQ(ore.iconTexture, nullptr);

    ore.Icon = "missing.tga";
    EXPECT_EQ(ore.AcquireIcon(), nullptr);
    ore.Icon = "icon.tga";
    ore.ReleaseIcon();
    EXPECT_TRUE(ore.AcquireIcon()); // goes with its type
}
