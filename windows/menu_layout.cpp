#include "windows/menu_layout.h"

#include "engine/core/string_table.h"
#include "engine/render/device.h"
#include "windows/window_helpers.h"

namespace {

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

MenuLayout::MenuLayout(const char* section, const MenuLayoutFile& file)
    : section(section)
    , file(file) {
    if (!file.inPixels)
        return;
    UINT width = 0, height = 0;
    DevGetBackBufferSize(width, height);
    unit = {GetLayoutZoom() * 100 / static_cast<float>(width),
            GetLayoutZoom() * 100 / static_cast<float>(height)};
    corner = {GetNumber("Position_", "on_screen_left"), GetNumber("Position_", "on_screen_top")};
}

float MenuLayout::GetNumber(std::string_view prefix, std::string_view ending) {
    float& value = lastNumbers[std::string(ending)];
    MenuIniFloat(value, file.name, section, Join(prefix, ending));
    return value;
}

float MenuLayout::GetWidth(std::string_view prefix, std::string_view ending) {
    return GetNumber(prefix, ending) * unit.x;
}
float MenuLayout::GetHeight(std::string_view prefix, std::string_view ending) {
    return GetNumber(prefix, ending) * unit.y;
}

float MenuLayout::GetNumberOr(float defaultValue, std::string_view key) const {
    MenuIniFloat(defaultValue, file.name, section, key);
    return defaultValue;
}

std::string MenuLayout::GetText(std::string_view key) const {
    std::string text;
    MenuIniString(text, file.name, section, key);
    return text;
}

N5wRectangle MenuLayout::GetPlace(std::string_view prefix) {
    const float x = corner.x * unit.x, y = corner.y * unit.y;
    return {GetWidth(prefix, "on_screen_left") - x, GetWidth(prefix, "on_screen_right") - x,
            GetHeight(prefix, "on_screen_top") - y, GetHeight(prefix, "on_screen_bottom") - y};
}

N5wRectangle MenuLayout::GetWindowPlace() {
    const N5wRectangle size = GetPlace("Position_");
    const float left = GetNumber("menu_", "scale_x") + corner.x * unit.x,
                top = GetNumber("menu_", "scale_y") + corner.y * unit.y;
    const N5wRectangle place = AlignWindowToPixels({left, top}, {0, 0}, nullptr);
    return {place.left, place.left + size.right, place.top, place.top + size.bottom};
}

N5wRectangle MenuLayout::GetTextureRectangle(std::string_view prefix, IDirect3DTexture9* texture) {
    N5wRectangle part = {GetNumber(prefix, "on_texture_left"), GetNumber(prefix, "on_texture_right"),
                         GetNumber(prefix, "on_texture_top"), GetNumber(prefix, "on_texture_bottom")};
    if (const N5wPoint size = GetSize(texture); size.x > 0 && (part.right > 1 || part.bottom > 1))
        part = {part.left / size.x, part.right / size.x, part.top / size.y, part.bottom / size.y};
    return {part.left, part.right, 1 - part.top, 1 - part.bottom};
}

N5wRectangle MenuLayout::GetPixelPlace(std::string_view prefix, const N5wRectangle& textureRectangle,
                                       IDirect3DTexture9* texture, const N5wWindow* parent) {
    const N5wPoint start = {GetWidth(prefix, "on_screen_left") - corner.x * unit.x,
                            GetHeight(prefix, "on_screen_top") - corner.y * unit.y},
                   size = GetSize(texture);
    const float zoom = GetLayoutZoom();
    return AlignWindowToPixels(
        start, {textureRectangle.Width() * size.x * zoom, -textureRectangle.Height() * size.y * zoom},
        parent);
}
