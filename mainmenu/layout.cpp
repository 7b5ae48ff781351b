/*
 * Reads one section of the menu's ini file and turns its numbers into places on the screen and
 * parts of textures. A key is an element's prefix with a fixed ending, such as "window_" and
 * "on_screen_left". Numbers are remembered by their ending, so the order in which elements are
 * read matters.
 */
#include "mainmenu/layout.h"

#include "engine/core/string_table.h"
#include "engine/render/device.h"
#include "hudmenus/window_helpers.h"

namespace {

constexpr const char* LayoutFile = "./MainMenu.ini";

std::string Join(std::string_view prefix, std::string_view ending) {
    return std::string(prefix).append(ending);
}

// In texels; 0 without a texture.
N5wPoint GetSize(IDirect3DTexture9* texture) {
    TextureLevelDesc size = {};
    if (!texture || DevGetTextureLevelDesc(size, texture, 0) != 0)
        return {0, 0};
    return {static_cast<float>(size.width), static_cast<float>(size.height)};
}

} // namespace

std::string Numbered(std::string_view key, int index) {
    return FillIn(std::string(key), std::to_string(index));
}

// The remembered number is default and result at once: if one element has 40 for "on_screen_left"
// and the next lacks that key, the next gets 40 too.
float MenuLayout::GetNumber(std::string_view prefix, std::string_view ending) {
    float& value = lastNumbers[std::string(ending)];
    MenuIniFloat(value, LayoutFile, section, Join(prefix, ending));
    return value;
}

float MenuLayout::GetNumberOr(float defaultValue, std::string_view key) const {
    MenuIniFloat(defaultValue, LayoutFile, section, key);
    return defaultValue;
}

std::string MenuLayout::GetText(std::string_view key) const {
    std::string text;
    MenuIniString(text, LayoutFile, section, key);
    return text;
}

N5wRectangle MenuLayout::GetPlace(std::string_view prefix) {
    return {GetNumber(prefix, "on_screen_left"), GetNumber(prefix, "on_screen_right"),
            GetNumber(prefix, "on_screen_top"), GetNumber(prefix, "on_screen_bottom")};
}

N5wRectangle MenuLayout::GetTextureRectangle(std::string_view prefix, IDirect3DTexture9* texture) {
    N5wRectangle part = {GetNumber(prefix, "on_texture_left"), GetNumber(prefix, "on_texture_right"),
                         GetNumber(prefix, "on_texture_top"), GetNumber(prefix, "on_texture_bottom")};
    // An edge beyond 1 shows that the layout counts in texels: right 128 on a texture 256 wide
    // becomes 0.5.
    if (const N5wPoint size = GetSize(texture); size.x > 0 && (part.right > 1 || part.bottom > 1))
        part = {part.left / size.x, part.right / size.x, part.top / size.y, part.bottom / size.y};
    // Turned upside down: top 0.25 and bottom 0.75 become 0.75 and 0.25. GetPixelPlace therefore
    // negates the height.
    return {part.left, part.right, 1 - part.top, 1 - part.bottom};
}

// Only the corner comes from the layout; the size follows from the texture. Half of 256 texels at
// zoom 2 is 256 pixels wide.
N5wRectangle MenuLayout::GetPixelPlace(std::string_view prefix, const N5wRectangle& textureRectangle,
                                       IDirect3DTexture9* texture, const N5wWindow* parent) {
    const N5wPoint corner = {GetNumber(prefix, "on_screen_left"), GetNumber(prefix, "on_screen_top")},
                   size = GetSize(texture);
    const float zoom = GetLayoutZoom();
    return AlignWindowToPixels(
        corner, {textureRectangle.Width() * size.x * zoom, -textureRectangle.Height() * size.y * zoom},
        parent);
}
