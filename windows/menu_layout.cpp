#include "windows/menu_layout.h"

#include "engine/core/ini_cache.h"
#include "engine/core/string_table.h"
#include "engine/render/device.h"
#include "windows/window_helpers.h"

#include <algorithm>
#include <cmath>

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

// Of a part of the texture, which may be mirrored.
N5wPoint GetPixels(const N5wRectangle& part, IDirect3DTexture9* texture) {
    const N5wPoint size = GetSize(texture);
    const float zoom = GetLayoutZoom();
    return {std::abs(part.Width()) * size.x * zoom, std::abs(part.Height()) * size.y * zoom};
}

bool IsInTexels(const N5wRectangle& part) {
    return std::max({part.left, part.right, part.top, part.bottom}) > 1;
}

constexpr std::string_view Stretched[] = {"communicator_menu", "weapons_primary_menu"};

bool IsStretched(std::string_view section) {
    return std::ranges::find(Stretched, section) != std::end(Stretched);
}

// Some drawers have the anchor of the ship's systems, if they name none.
std::string_view FindAnchorSection(std::string_view section) {
    return section == "automatic_pilot_menu" || IsStretched(section) ? "info_menu" : section;
}

} // namespace

const MenuLayoutFile& FindInteriorFile(const char* section) {
    std::string own;
    return IniGetString(own, InteriorMenuFile.name, section, "Position_on_screen_left") ? InteriorMenuFile
                                                                                        : HudMenuFile;
}

std::string Numbered(std::string_view key, int index) {
    return FillIn(std::string(key), std::to_string(index));
}

MenuLayout::MenuLayout(const char* section, const MenuLayoutFile& file)
    : file(file)
    , section(section) {
    if (!file.inPixels)
        return;
    UINT width = 0, height = 0;
    DevGetBackBufferSize(width, height);
    unit = {GetLayoutZoom() * 100 / static_cast<float>(width),
            GetLayoutZoom() * 100 / static_cast<float>(height)};
    if (!file.fromWindow)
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

float MenuLayout::GetAnchor(std::string_view key) const {
    float anchor = file.anchor;
    if (!MenuIniFloat(anchor, file.name, section, key))
        MenuIniFloat(anchor, file.name, FindAnchorSection(section), key);
    return anchor;
}

N5wRectangle MenuLayout::GetWindowPlace(IDirect3DTexture9* texture) {
    const N5wRectangle size = GetPlace("Position_");
    const N5wPoint start = {GetAnchor("menu_scale_x") + GetWidth("Position_", "on_screen_left"),
                            GetAnchor("menu_scale_y") + GetHeight("Position_", "on_screen_top")};
    if (IsInTexels(GetTexturePart("Position_")) && !IsStretched(section))
        return AlignWindowToPixels(start, GetPixels(GetTextureRectangle("Position_", texture), texture),
                                   nullptr);
    const N5wRectangle place = AlignWindowToPixels(start, {0, 0}, nullptr);
    return {place.left, place.left + size.Width(), place.top, place.top + size.Height()};
}

N5wRectangle MenuLayout::GetPicturePlace(std::string_view prefix, IDirect3DTexture9* texture,
                                         const N5wWindow* parent) {
    return file.inPixels && IsInTexels(GetTexturePart(prefix))
               ? GetPixelPlace(prefix, GetTextureRectangle(prefix, texture), texture, parent)
               : GetPlace(prefix);
}

N5wRectangle MenuLayout::GetTexturePart(std::string_view prefix) {
    const N5wRectangle part = {GetNumber(prefix, "on_texture_left"), GetNumber(prefix, "on_texture_right"),
                               GetNumber(prefix, "on_texture_top"), GetNumber(prefix, "on_texture_bottom")};
    const bool isNamed = part.Width() != 0 || part.Height() != 0;
    return isNamed ? part : N5wRectangle{0, 1, 0, 1};
}

N5wRectangle MenuLayout::GetTextureRectangle(std::string_view prefix, IDirect3DTexture9* texture) {
    N5wRectangle part = GetTexturePart(prefix);
    if (const N5wPoint size = GetSize(texture); size.x > 0 && IsInTexels(part))
        part = {part.left / size.x, part.right / size.x, part.top / size.y, part.bottom / size.y};
    return {part.left, part.right, 1 - part.top, 1 - part.bottom};
}

N5wRectangle MenuLayout::GetPixelPlace(std::string_view prefix, const N5wRectangle& textureRectangle,
                                       IDirect3DTexture9* texture, const N5wWindow* parent) {
    if (file.inPixels && !file.fromWindow && Has(Join(prefix, "on_screen_right")))
        return GetPlace(prefix);
    const N5wPoint start = {GetWidth(prefix, "on_screen_left") - corner.x * unit.x,
                            GetHeight(prefix, "on_screen_top") - corner.y * unit.y};
    return AlignWindowToPixels(start, GetPixels(textureRectangle, texture), parent);
}
