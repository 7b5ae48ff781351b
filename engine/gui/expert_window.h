#pragma once

#include "engine/gui/drawn_window.h"

// A page: the background of controls and the window that gets their commands.
//
//   class QuitPage : public N5wExpertWindow {
//   public:
//       QuitPage()
//           : N5wExpertWindow(0, "Quit", {25, 75, 30, 70}, 0, nullptr) {
//           AddChild(new N5wButton(...));
//       }
//       void OnCommand(std::intptr_t command) override { ... }
//   };
//
// Controls send their commands to their root: let the page be one, by AddChildUnparented.
// The up and down keys move the focus round the children that can take it.
//
// Who gets Enter: the control that the keys have chosen or the mouse has touched last. On a page that uses
// Enter itself the mouse chooses nothing, it only lights what it rests on. Enter never answers a question,
// see N5wButton. Letters go to the page's line, whoever has Enter.
class N5wExpertWindow : public N5wgWindow {
public:
    N5wExpertWindow(int identifier, const char* name, const N5wRectangle& place, DWORD colour,
                    IDirect3DTexture9* texture, const N5wRectangle& textureRectangle = N5wWholeTexture);
    void OnDraw() override;
    void OnShow() override; // takes the focus
    int OnKeyDown(int scanCode, int extra) override;
    int OnKeyUp(int scanCode, int extra) override;
    N5wWindow* FindKeyOwner(N5wWindow* touched) override {
        return usesEnter ? GetIdleOwner() : N5wgWindow::FindKeyOwner(touched);
    }

    bool usesEnter = false;
    N5wWindow* line = nullptr; // one of the windows inside, into which the player types

private:
    N5wWindow* GetIdleOwner() { return line ? line : this; } // of the keys, while no control is chosen
    void GiveKeysTo(N5wWindow* window);
    void MoveFocus(bool down);

    N5wStrip quad;
};
