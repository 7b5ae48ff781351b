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
class N5wExpertWindow : public N5wgWindow {
public:
    N5wExpertWindow(int identifier, const char* name, const N5wRectangle& place, DWORD colour,
                    IDirect3DTexture9* texture, const N5wRectangle& textureRectangle = N5wWholeTexture);
    void OnDraw() override;
    void OnShow() override; // takes the focus
    int OnKeyUp(int scanCode, int extra) override;

private:
    N5wStrip quad;
};
