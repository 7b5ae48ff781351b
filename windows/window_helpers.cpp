/*
 * Turns places in percent of the screen into ones that fall on whole pixels, and reads menu values
 * with a file of their own for small screens. Both rest on the back buffer's size, which is asked
 * anew on each call, so results that a caller keeps don't follow a change of resolution.
 */
#include "windows/window_helpers.h"

#include "engine/core/ini_cache.h"
#include "engine/render/device.h"

namespace {

constexpr const char* SmallScreenFile = "./MainMenu_800.ini";

N5wPoint GetScreenSize() {
    UINT width = 0, height = 0;
    DevGetBackBufferSize(width, height);
    return {static_cast<float>(width), static_cast<float>(height)};
}

} // namespace

bool IsSmallScreen() { return GetScreenSize().x <= 800; }

// The width chooses the layout, the height gives the zoom: 1920 x 1080 gives 1080 / 768, about
// 1.41.
float GetLayoutZoom() { return GetScreenSize().y / (IsSmallScreen() ? 600 : 768); }

N5wRectangle FindScreenPlace(const N5wWindow& window) {
    const N5wPoint corner = window.GetScreenPosition();
    const N5wRectangle& size = window.GetRectangle();
    return {corner.x, corner.x + size.Width(), corner.y, corner.y + size.Height()};
}

N5wRectangle AlignWindowToPixels(const N5wPoint& corner, const N5wPoint& texels, const N5wWindow* parent) {
    const N5wPoint screen = GetScreenSize(), origin = parent ? parent->GetScreenPosition() : N5wPoint{};
    const auto snap = [](float start, float before, float pixels) {
        constexpr float inexact = 0.01f; // what is meant for a pixel comes out a little below it, too
        // Cuts the place on the whole screen, then takes the parent's corner off again: 10 percent
        // of 1024 columns are 102.4, cut to 102, which is 9.96 percent.
        return std::trunc(pixels * (start + before) / 100 + inexact) * 100 / pixels - before;
    };
    const float left = snap(corner.x, origin.x, screen.x), top = snap(corner.y, origin.y, screen.y);
    return {left, left + texels.x * 100 / screen.x, top, top + texels.y * 100 / screen.y};
}

N5wPoint CutToPixels(const N5wPoint& lengths) {
    const N5wPoint screen = GetScreenSize();
    return {std::trunc(screen.x * lengths.x / 100) * 100 / screen.x,
            std::trunc(screen.y * lengths.y / 100) * 100 / screen.y};
}

bool MenuIniFloat(float& out, std::string_view file, std::string_view section, std::string_view key) {
    // A key that the small screens' file lacks falls through to the given file.
    return (IsSmallScreen() && IniGetFloat(out, SmallScreenFile, section, key)) ||
           IniGetFloat(out, file, section, key);
}

bool MenuIniString(std::string& out, std::string_view file, std::string_view section, std::string_view key) {
    return (IsSmallScreen() && IniGetString(out, SmallScreenFile, section, key)) ||
           IniGetString(out, file, section, key);
}
