#pragma once

#include "engine/gui/texture_window.h"
#include "engine/render/texture_cache.h"

#include <string>

// A section of the layout file of the menus in rooms, "interior.ini". Lengths are per cent of the screen,
// or pixels of a screen of 768 rows.
class MenuSection {
public:
    MenuSection(TextureCache& textures, const char* name)
        : textures(textures)
        , name(name) {}

    float GetNumber(const std::string& key) const; // 0 when it is missing
    std::string GetText(const std::string& key) const;
    IDirect3DTexture9* GetTexture(const std::string& key) const; // null without one
    // "Button_texture_" with the endings out, ovr, dwn and off.
    N5wStateTextures GetStates(const std::string& prefix) const;

    // "Text_on_screen_left" and so on, in pixels: from the left upper corner of the parent, whose size is one
    // on the screen.
    N5wRectangle GetPixelPlace(const std::string& prefix) const;

private:
    TextureCache& textures;
    const char* const name;
};
