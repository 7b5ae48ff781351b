/*
 * Reads one section of the layout file: raw numbers and texts come straight from the ini, and
 * textures, button states and rectangles are built from those.
 */
#include "interiors/menu_section.h"

#include "engine/core/file_trouble.h"
#include "engine/core/ini_cache.h"
#include "engine/render/device.h"
#include "hudmenus/window_helpers.h"

namespace {
constexpr const char* File = "./interior.ini";
}

float MenuSection::GetNumber(const std::string& key) const {
    float number = 0;
    IniGetFloat(number, File, name, key);
    return number;
}

std::string MenuSection::GetText(const std::string& key) const {
    std::string text;
    IniGetString(text, File, name, key);
    return text;
}

IDirect3DTexture9* MenuSection::GetTexture(const std::string& key) const {
    const std::string file = GetText(key);
    // No entry gives null without a report; a file that is named but can't be loaded is reported,
    // and gives null too.
    if (file.empty())
        return nullptr;
    IDirect3DTexture9* const texture = textures.GetAs(file.c_str(), 0, 1, "./");
    if (!texture)
        ReportMissingFile(file);
    return texture;
}

N5wStateTextures MenuSection::GetStates(const std::string& prefix) const {
    // Fetched once, as two of the five states share this picture.
    IDirect3DTexture9* const pressed = GetTexture(prefix + "dwn");
    return {GetTexture(prefix + "out"), GetTexture(prefix + "ovr"), pressed, pressed,
            GetTexture(prefix + "off")};
}

N5wRectangle MenuSection::GetPixelPlace(const std::string& prefix) const {
    UINT width = 0, height = 0;
    DevGetBackBufferSize(width, height);
    // Factors from pixels to per cent of the real screen: with a layout zoom of 1 and a width of
    // 1024, 512 becomes 512 * 100 / 1024 = 50.
    const float zoom = 100 * GetLayoutZoom(), across = zoom / static_cast<float>(width),
                down = zoom / static_cast<float>(height);
    return {GetNumber(prefix + "_on_screen_left") * across, GetNumber(prefix + "_on_screen_right") * across,
            GetNumber(prefix + "_on_screen_top") * down, GetNumber(prefix + "_on_screen_bottom") * down};
}
