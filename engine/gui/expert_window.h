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
// Enter presses the control that the keys have chosen or the mouse has touched last. On a page that has a use
// for Enter itself, and names who keeps its keys, the mouse chooses nothing: it lights what it rests on.
class N5wExpertWindow : public N5wgWindow {
public:
    N5wExpertWindow(int identifier, const char* name, const N5wRectangle& place, DWORD colour,
                    IDirect3DTexture9* texture, const N5wRectangle& textureRectangle = N5wWholeTexture);
    void OnDraw() override;
    void OnShow() override; // takes the focus
    int OnKeyUp(int scanCode, int extra) override;
    N5wWindow* FindKeyOwner(N5wWindow* touched) override {
        return keyKeeper ? keyKeeper : N5wgWindow::FindKeyOwner(touched);
    }

    N5wWindow* keyKeeper = nullptr; // one of the windows inside

private:
    void GiveKeysTo(N5wWindow* window);

    N5wStrip quad;
};
