/*
 * Gathers the modes of the default adapter into a tree of depths, sizes and rates, and carries a
 * single mode between the device's present parameters and a profile's file. EnumerateVideoModes
 * builds the tree, and OfferVideoMode can add a mode that the enumeration left out. ReadVideoMode
 * needs the finished tree to fit a rate to it. The present parameters are the shared state:
 * GetVideoMode reads them and RequestVideoMode overwrites them before the device is reset, so from
 * then on GetVideoMode already answers with the requested mode.
 */
#include "mainmenu/video_modes.h"

#include "engine/core/ini_cache.h"
#include "engine/render/device.h"
#include "game/running_game.h"
#include "platform/files.h"
#include "platform/window.h"

#include <algorithm>

namespace {

// 0 stands for a format that the menu doesn't offer, and IsOffered refuses it.
UINT GetDepth(D3DFORMAT format) {
    return format == D3DFMT_A8R8G8B8 || format == D3DFMT_X8R8G8B8 ? 32 : format == D3DFMT_R5G6B5 ? 16 : 0;
}

// The shape is compared by cross-multiplying, so no rounding lets a near miss through: 1280 x 1024
// gives 3840 against 4096 and is refused.
bool IsOffered(const D3DDISPLAYMODE& mode) {
    return mode.Width >= 640 && mode.Height >= 480 && mode.Width * 3 == mode.Height * 4 &&
           mode.RefreshRate >= 60 && GetDepth(mode.Format) != 0;
}

// As high as the desktop and of the shape that the menu has: on a wide display nothing is scaled, and only
// the sides stay black.
bool GetTallestMode(IDirect3D9& direct3d, D3DFORMAT format, D3DDISPLAYMODE& mode) {
    if (FAILED(direct3d.GetAdapterDisplayMode(D3DADAPTER_DEFAULT, &mode)) || mode.Width * 3 < mode.Height * 4)
        return false;
    // 1920 x 1080 becomes 1440 x 1080 and keeps the desktop's refresh rate. From 1280 x 800 the
    // division yields 1066, which is no longer exactly 4:3, so IsOffered drops it afterwards.
    mode.Width = mode.Height * 4 / 3;
    mode.Format = format;
    return true;
}

// The element that the test accepts, which is appended when there is none.
template <class Element, class Test>
Element& FindOrAdd(std::vector<Element>& elements, Test isWanted, Element otherwise) {
    // The reference that comes back holds only until something else is appended to the same
    // vector, which may move its elements.
    const auto found = std::find_if(elements.begin(), elements.end(), isWanted);
    return found != elements.end() ? *found : elements.emplace_back(std::move(otherwise));
}

// Of a size that the screen doesn't have, any rate may be right.
UINT FitRate(const std::vector<VideoEnumeration>& modes, const VideoMode& mode) {
    // The index is valid because no size is entered without at least one rate; FindNearestRate
    // would give 0 for an empty list too.
    for (const VideoEnumeration& colours : modes)
        for (const VideoSizes& size : colours.sizes)
            if (colours.depth == mode.depth && size.width == mode.width && size.height == mode.height)
                return size.rates[FindNearestRate(size.rates, mode.refreshRate)];
    return mode.refreshRate;
}

} // namespace

std::vector<VideoEnumeration> EnumerateVideoModes(IDirect3D9& direct3d) {
    std::vector<VideoEnumeration> modes;
    for (const D3DFORMAT format : {D3DFMT_R5G6B5, D3DFMT_X8R8G8B8}) {
        const UINT count = direct3d.GetAdapterModeCount(D3DADAPTER_DEFAULT, format);
        // The turn with i equal to count is one more than the adapter lists: it tries the mode
        // derived from the desktop. If that was listed already, the searches below find it and
        // nothing is entered twice.
        for (UINT i = 0; i <= count; ++i) {
            D3DDISPLAYMODE mode = {};
            const bool known =
                i < count ? SUCCEEDED(direct3d.EnumAdapterModes(D3DADAPTER_DEFAULT, format, i, &mode))
                          : GetTallestMode(direct3d, format, mode);
            if (!known || !IsOffered(mode))
                continue;
            const UINT depth = GetDepth(mode.Format);
            auto& colours = FindOrAdd<VideoEnumeration>(
                modes, [&](const auto& known) { return known.depth == depth; }, {depth, {}});
            auto& size = FindOrAdd<VideoSizes>(
                colours.sizes,
                [&](const auto& known) { return known.width == mode.Width && known.height == mode.Height; },
                {mode.Width, mode.Height, {}});
            FindOrAdd<UINT>(
                size.rates, [&](UINT known) { return known == mode.RefreshRate; }, UINT(mode.RefreshRate));
        }
    }
    return modes;
}

void CutToShape(int& width, int& height) {
    // Taken from the width before that is cut, else rounding would cost a line: 1280 x 800 becomes
    // 1066 x 800, but 1066 * 3 / 4 would be 799. For 1280 x 1024 it is the height that gives way,
    // to 960.
    const int tallest = width * 3 / 4;
    width = std::min(width, height * 4 / 3);
    height = std::min(height, tallest);
}

void OfferVideoMode(std::vector<VideoEnumeration>& modes, const VideoMode& mode) {
    auto& colours = FindOrAdd<VideoEnumeration>(
        modes, [&](const auto& known) { return known.depth == mode.depth; }, {mode.depth, {}});
    // A size that is there already keeps its rates as they are; the mode's own rate is entered
    // only along with a new size.
    FindOrAdd<VideoSizes>(
        colours.sizes,
        [&](const auto& known) { return known.width == mode.width && known.height == mode.height; },
        {mode.width, mode.height, {mode.refreshRate}});
}

std::size_t FindNearestRate(const std::vector<UINT>& rates, UINT wanted) {
    // The smaller is taken from the larger because unsigned numbers would wrap below zero. For 70
    // among 60 and 75 the distances are 10 and 5, so the second wins; of two equally near the
    // earlier one does.
    const auto distance = [&](UINT rate) { return std::max(rate, wanted) - std::min(rate, wanted); };
    const auto nearest = std::min_element(rates.begin(), rates.end(),
                                          [&](UINT a, UINT b) { return distance(a) < distance(b); });
    return static_cast<std::size_t>(nearest - rates.begin());
}

VideoMode GetVideoMode() {
    const D3DPRESENT_PARAMETERS& picture = DevGetPresentParameters();
    UINT refreshRate = picture.FullScreen_RefreshRateInHz;
    // Direct3D wants a rate of 0 in the parameters of a window, so the desktop is asked instead.
    // If that fails, the rate is 0.
    if (picture.Windowed) {
        D3DDISPLAYMODE desktop = {};
        DevGetDirect3D()->GetAdapterDisplayMode(D3DADAPTER_DEFAULT, &desktop);
        refreshRate = desktop.RefreshRate;
    }
    return {picture.BackBufferWidth, picture.BackBufferHeight, refreshRate,
            GetDepth(picture.BackBufferFormat), !picture.Windowed};
}

bool RequestVideoMode(RunningGame& game, const VideoMode& mode) {
    D3DPRESENT_PARAMETERS& picture = DevGetPresentParameters();
    // Has to be read before the parameters are written below, as both are the same structure.
    const VideoMode now = GetVideoMode();
    // A different rate alone is no reason to reset the device for a window.
    const bool sameRate = mode.refreshRate == now.refreshRate || !mode.fullscreen;
    if (mode.fullscreen == now.fullscreen && mode.width == now.width && mode.height == now.height &&
        mode.depth == now.depth && sameRate)
        return false;
    DevSetWindowed(!mode.fullscreen);
    picture.BackBufferWidth = mode.width;
    picture.BackBufferHeight = mode.height;
    picture.BackBufferFormat = mode.depth == 16 ? D3DFMT_R5G6B5 : D3DFMT_X8R8G8B8;
    if (mode.fullscreen)
        picture.FullScreen_RefreshRateInHz = mode.refreshRate;
    game.requests.resetDevice = true;
    return true;
}

std::optional<VideoMode> ReadVideoMode(const std::string& profile,
                                       const std::vector<VideoEnumeration>& modes) {
    const auto number = [&](const char* key, int value) {
        IniGetInt(value, profile, "Video", key);
        // A negative number in the file would turn into a huge one as UINT.
        return std::max(value, 0);
    };
    const VideoMode now = GetVideoMode();
    int width = number("ScreenWidth", 1024), height = number("ScreenHeight", 768);
    // Tests the size as the file has it, before it is cut; cutting can only make it smaller.
    if (!FitsOnScreen(width, height))
        return {};
    CutToShape(width, height);
    VideoMode mode = {UINT(width), UINT(height), UINT(number("ScreenRefreshRate", 0)),
                      UINT(number("ScreenBackBufferDepth", 32)), number("Fullscreen", now.fullscreen) != 0};
    if (mode.depth != 16 && mode.depth != 32)
        return {};
    // Comes last, since FitRate looks for the cut size and the depth. A rate of 0 means that the
    // profile names none.
    mode.refreshRate = mode.refreshRate == 0 ? now.refreshRate : FitRate(modes, mode);
    return mode;
}

void SaveVideoMode(const std::string& profile, const VideoMode& mode) {
    ProfileBatch batch(profile);
    // The keys are those that ReadVideoMode asks for, so both change together. Fullscreen is
    // written as 1 or 0.
    const auto write = [&](const char* key, UINT value) {
        WriteProfileString(profile, "Video", key, std::to_string(value));
    };
    write("ScreenWidth", mode.width);
    write("ScreenHeight", mode.height);
    write("ScreenRefreshRate", mode.refreshRate);
    write("ScreenBackBufferDepth", mode.depth);
    write("Fullscreen", mode.fullscreen);
}
