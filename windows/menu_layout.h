#pragma once

#include "engine/gui/window.h"
#include "platform/graphics.h"

#include <string>
#include <string_view>
#include <unordered_map>

// "streak_bg%d_" and 3 give "streak_bg3_".
std::string Numbered(std::string_view key, int index);

// The main menu counts in hundredths of the screen. The menus in flight and in rooms count in pixels of the
// screen that they are drawn for, from an anchor that each window has on the real one.
struct MenuLayoutFile {
    const char* name;
    bool inPixels;
    bool fromWindow = false;   // elements count from the corner of their window, not from its anchor
    float anchor = 0;          // in percent of the screen, for windows that name none
    const char* own = nullptr; // the game's own layout, for what another one lacks
};
inline constexpr MenuLayoutFile MainMenuFile = {"./MainMenu.ini", false},
                                HudMenuFile = {"./HUDMenu.ini", true, false, 0,
                                               "./Resources/HudMenu/HUDMenu.ini"},
                                InteriorMenuFile = {"./interior.ini", true, true, 50,
                                                    "./Resources/HudMenu/interior.ini"};
// What stands round the sight counts in pixels of this screen, which is stretched over the real one.
inline constexpr N5wPoint SightScreen = {1024, 768};
// The menus in rooms show some windows of the flight's, unless they have a section of their own for them.
const MenuLayoutFile& FindInteriorFile(const char* section);

// One section of a layout file. The keys of an element are its prefix with fixed endings. A number that no
// screen could hold counts as left out. A section that is missing, or whose window has no size, is that of
// the game's own layout.
class MenuLayout {
public:
    // Of what the file leaves out: as with the element read before, or as in the game's own layout.
    enum Gaps { LikeTheOneBefore, LikeOurOwn };
    MenuLayout(const char* section, const MenuLayoutFile& file = MainMenuFile, Gaps gaps = LikeTheOneBefore);

    float GetNumber(std::string_view prefix, std::string_view ending); // as it stands there
    float GetWidth(std::string_view prefix, std::string_view ending);  // in percent of the screen
    float GetHeight(std::string_view prefix, std::string_view ending);
    float GetNumberOr(float defaultValue, std::string_view key) const;
    std::string GetText(std::string_view key) const; // empty when there is none
    bool Has(std::string_view key) const { return !GetText(key).empty(); }
    bool HasElement(std::string_view prefix) const;

    // As it stands there. Of two sides one may be missing where the texture says how large the element is.
    N5wRectangle GetSides(std::string_view prefix);
    N5wRectangle GetPlace(std::string_view prefix); // in percent of the screen, from the parent's corner
    // Of the section's own window, in a file that counts in pixels.
    N5wRectangle GetWindowPlace();
    // Of a picture: in a file that counts in pixels it is as large as its part of the texture in texels.
    N5wRectangle GetPicturePlace(std::string_view prefix, IDirect3DTexture9* texture,
                                 const N5wWindow* parent);

    // The part of a texture that an element shows: in texels, or in parts of the texture when it lies within
    // 0 to 1. All of it when the file doesn't say. Gives texture coordinates, whose v grows upwards.
    N5wRectangle GetTextureRectangle(std::string_view prefix, IDirect3DTexture9* texture);

    // Of an element that is as large as this part of its texture: each texel on a pixel, or zoomed with the
    // whole layout. The file of the flight may say another size.
    N5wRectangle GetPixelPlace(std::string_view prefix, const N5wRectangle& textureRectangle,
                               IDirect3DTexture9* texture, const N5wWindow* parent);

    const MenuLayoutFile file;

private:
    bool FindNumber(float& value, std::string_view key) const;
    N5wRectangle ReadSides(std::string_view prefix, std::string_view kind, std::string_view otherKind);
    N5wRectangle GetTexturePart(std::string_view prefix); // as it stands there
    bool HasWindow();
    float GetAnchor(std::string_view key) const;

    const std::string section;
    const Gaps gaps;
    const char* source;                                 // the file that is read
    N5wPoint unit = {1, 1};                             // percent of the screen for each of the file's
    N5wPoint corner = {0, 0};                           // from which its elements count
    std::unordered_map<std::string, float> lastNumbers; // by ending
};
