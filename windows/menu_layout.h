#pragma once

#include "engine/gui/window.h"
#include "platform/graphics.h"

#include <string>
#include <string_view>
#include <unordered_map>

// "streak_bg%d_" and 3 give "streak_bg3_".
std::string Numbered(std::string_view key, int index);

// The main menu counts in hundredths of the screen. The menus in flight count in pixels of the screen that
// they are drawn for, and stand at its edges whatever the real one is.
struct MenuLayoutFile {
    const char* name;
    bool inPixels;
};
inline constexpr MenuLayoutFile MainMenuFile = {"./MainMenu.ini", false},
                                HudMenuFile = {"./HUDMenu.ini", true},
                                InteriorMenuFile = {"./interior.ini", true};

// One section of a layout file. The keys of an element are its prefix with fixed endings.
// A number that the file leaves out is that of the element read before.
class MenuLayout {
public:
    MenuLayout(const char* section, const MenuLayoutFile& file = MainMenuFile);

    float GetNumber(std::string_view prefix, std::string_view ending); // as it stands there
    float GetWidth(std::string_view prefix, std::string_view ending);  // in percent of the screen
    float GetHeight(std::string_view prefix, std::string_view ending);
    float GetNumberOr(float defaultValue, std::string_view key) const;
    std::string GetText(std::string_view key) const; // empty when there is none
    bool Has(std::string_view key) const { return !GetText(key).empty(); }

    N5wRectangle GetPlace(std::string_view prefix); // in percent of the screen, from the parent's corner
    // Of the section's own window, in a file that counts in pixels: its elements' places begin at its corner.
    N5wRectangle GetWindowPlace();

    // The part of a texture that an element shows: in texels, or in parts of the texture when it lies within
    // 0 to 1. Gives texture coordinates, whose v grows upwards.
    N5wRectangle GetTextureRectangle(std::string_view prefix, IDirect3DTexture9* texture);

    // Of an element that is as large as this part of its texture: each texel on a pixel, or zoomed with the
    // whole layout.
    N5wRectangle GetPixelPlace(std::string_view prefix, const N5wRectangle& textureRectangle,
                               IDirect3DTexture9* texture, const N5wWindow* parent);

private:
    const std::string section;
    const MenuLayoutFile file;
    N5wPoint unit = {1, 1};                             // percent of the screen for each of the file's
    N5wPoint corner = {0, 0};                           // of the section's window
    std::unordered_map<std::string, float> lastNumbers; // by ending
};
