#pragma once

#include "engine/render/texture_cache.h"
#include "game/hud.h"
#include "hudmenus/menu_window.h"

// What a mission wants the player to read before the flight goes on, with pictures.
class MessageWindow final : public MenuWindow {
public:
    explicit MessageWindow(FlightMenu& menu);

    void Show(const HudMenu::Message& message);

    bool OnCommand(int command) override;

private:
    void AddItem(const HudMenu::MessageItem& item);
    void RemoveItems();
    N5wRectangle PlaceInFrame(float left, float top, float right,
                              float bottom) const; // of pixels on the screen

    N5wText *title, *text;
    std::vector<N5wWindow*> items;
    std::unique_ptr<TextureCache> pictures; // of the items
};
