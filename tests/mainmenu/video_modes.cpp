/*
 * Gives EnumerateVideoModes a screen with a fixed list of modes and checks what is left to offer,
 * grouped by depth, then size, then rate. The second test writes wishes into the profile's file
 * and has ReadVideoMode match them with that list. The answer is the wish itself, something near
 * it, or nothing.
 */
#include "mainmenu/video_modes.h"
#include "platform/files.h"
#include "tests/mainmenu/menu_player.h"

#include <vector>

// Which of a screen's modes the menu offers, and which of them a profile gets.

namespace {

// Answers the two questions about modes from its own list, and every other call fails.
class Screen final : public IDirect3D9 {
public:
    std::vector<D3DDISPLAYMODE> modes;

    UINT GetAdapterModeCount(UINT, D3DFORMAT format) override { return UINT(Of(format).size()); }
    // The index must lie below the count given for the same format, as it isn't checked here.
    HRESULT EnumAdapterModes(UINT, D3DFORMAT format, UINT index, D3DDISPLAYMODE* mode) override {
        *mode = Of(format)[index];
        return D3D_OK;
    }

    HRESULT GetAdapterIdentifier(UINT, DWORD, D3DADAPTER_IDENTIFIER9*) override { return E_FAIL; }
    HRESULT GetAdapterDisplayMode(UINT, D3DDISPLAYMODE*) override { return E_FAIL; }
    HRESULT CheckDeviceFormat(UINT, D3DDEVTYPE, D3DFORMAT, DWORD, D3DRESOURCETYPE, D3DFORMAT) override {
        return E_FAIL;
    }
    HRESULT GetDeviceCaps(UINT, D3DDEVTYPE, D3DCAPS9*) override { return E_FAIL; }
    HRESULT CreateDevice(UINT, D3DDEVTYPE, HWND, DWORD, D3DPRESENT_PARAMETERS*, IDirect3DDevice9**) override {
        return E_FAIL;
    }

private:
    // The order of the list is kept, so an index means the same mode at each call.
    std::vector<D3DDISPLAYMODE> Of(D3DFORMAT format) {
        std::vector<D3DDISPLAYMODE> found;
        for (const D3DDISPLAYMODE& mode : modes)
            if (mode.Format == format)
                found.push_back(mode);
        return found;
    }
};

class VideoModes : public MenuPlayer {
protected:
    void SetUp() override {
        MenuPlayer::SetUp();
        constexpr D3DFORMAT full = D3DFMT_X8R8G8B8, half = D3DFMT_R5G6B5;
        // Some of these have to fall out: 1280 by 1024 is 5:4 and not 4:3, 800 by 600 comes twice
        // at 85 and once at only 56, and 320 by 240 is too small.
        screen.modes = {{1280, 1024, 60, full}, {1024, 768, 60, full}, {800, 600, 56, full},
                        {800, 600, 85, full},   {800, 600, 85, full},  {800, 600, 75, full},
                        {320, 240, 60, full},   {640, 480, 60, half}};
        modes = EnumerateVideoModes(screen);
    }
    Screen screen;
    std::vector<VideoEnumeration> modes;
};

TEST_F(VideoModes, TheMenuOffersThoseOfItsShape) {
    std::string offered;
    for (const VideoEnumeration& colours : modes)
        for (const VideoSizes& size : colours.sizes) {
            offered += std::to_string(colours.depth) + ": " + std::to_string(size.width);
            for (const UINT rate : size.rates)
                offered += " " + std::to_string(rate);
            offered += "\n";
        }
    // The 16-bit modes come first although the screen names theirs last. Sizes and rates stay in
    // the screen's order, so 85 stands before 75.
    EXPECT_EQ(offered, "16: 640 60\n32: 1024 60\n32: 800 85 75\n");
}

TEST_F(VideoModes, AProfileGetsWhatTheScreenHas) {
    const UINT rate = GetVideoMode().refreshRate;
    // A rate goes to the nearest on offer: 72 is 3 from 75 and 13 from 85. A size of another shape
    // becomes the largest 4:3 within it, even if the screen doesn't list that: 1080 * 4 / 3 =
    // 1440, and 1280 * 3 / 4 = 960. A depth that isn't offered, a zero or an absurd height gives
    // nothing.
    const struct {
        const char *width, *height, *rate, *depth;
        std::optional<VideoMode> mode;
    } cases[] = {
        {"", "", "", "", VideoMode{1024, 768, rate, 32, false}},
        {"800", "600", "72", "32", VideoMode{800, 600, 75, 32, false}},
        {"800", "600", "120", "32", VideoMode{800, 600, 85, 32, false}},
        {"640", "480", "60", "16", VideoMode{640, 480, 60, 16, false}},
        {"1920", "1080", "60", "32", VideoMode{1440, 1080, 60, 32, false}},
        {"1280", "1024", "60", "32", VideoMode{1280, 960, 60, 32, false}},
        {"800", "600", "75", "24", {}},
        {"0", "600", "75", "32", {}},
        {"800", "2000000000", "75", "32", {}},
    };
    for (const auto& now : cases) {
        // Each case writes all four keys, so nothing of the case before is left over.
        const std::string file = game->profile.GetSettingsPath();
        WriteProfileString(file, "Video", "ScreenWidth", now.width);
        WriteProfileString(file, "Video", "ScreenHeight", now.height);
        WriteProfileString(file, "Video", "ScreenRefreshRate", now.rate);
        WriteProfileString(file, "Video", "ScreenBackBufferDepth", now.depth);
        const std::optional<VideoMode> mode = ReadVideoMode(file, modes);
        ASSERT_EQ(mode.has_value(), now.mode.has_value()) << now.width << now.height << now.depth;
        if (!mode)
            continue;
        // The fifth value of a VideoMode isn't compared.
        EXPECT_EQ(std::tie(mode->width, mode->height, mode->refreshRate, mode->depth),
                  std::tie(now.mode->width, now.mode->height, now.mode->refreshRate, now.mode->depth));
    }
}

} // namespace
