#pragma once

#include "engine/gui/button.h"
#include "engine/gui/expert_window.h"
#include "windows/menu_builder.h"
#include "windows/slide.h"

#include <array>

class dmInterior;
class Interior;

// The list of the rooms, hanging from the upper edge of the screen, and the picture of the room under the
// cursor, which slides out from behind it.
class RoomPanel {
public:
    static constexpr int ButtonCount = 12;
    static constexpr std::intptr_t RollCommand = 0x10000001; // of the button at its lower edge

    RoomPanel(MenuKit& kit, N5fFont& font);

    void ShowRooms(const dmInterior& interior);
    // The colours of the buttons: which room the player is in, and which are closed.
    void Refresh(const Interior& interior);
    void Roll() { panelSlide.Turn(); }
    void Update(float time, Interior& interior);
    void ForgetPicture(); // it belongs to the interior

    void Show();
    void Hide();

    // The place in the record of the room that a button stands for; -1 for none.
    static int FindRoom(const dmInterior& interior, int button);

private:
    int FindHoveredButton() const;

    MenuLayout layout, infoLayout;
    // They belong to the page. The first one keeps the picture from shining through the panel.
    N5wExpertWindow* const shade;
    N5wTextureText* const info;
    N5wExpertWindow* const panel;
    N5wTextureText *picture, *bottom;
    std::array<N5wButtonWithText*, ButtonCount> buttons;
    Slide panelSlide, infoSlide;
};
