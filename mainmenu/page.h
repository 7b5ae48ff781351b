#pragma once

#include "engine/gui/expert_window.h"
#include "mainmenu/commands.h"
#include "mainmenu/menu.h"
#include "windows/menu_builder.h"

// One page of the menu: a window over the whole screen with its controls, and what their commands do.
class MenuPage {
public:
    virtual ~MenuPage() = default;

    void Show() { window->Show(); }
    void Hide() { window->Hide(); }
    bool IsShown() const { return window->IsVisible(); }

    // What happens in the menu. All pages hear of it, the hidden ones too.

    // True when the command was this page's. A page opens itself when another one's button asks for it.
    virtual bool OnCommand(int command) = 0;
    virtual void OnFrame(float /*seconds*/) {} // before the menu is drawn; seconds since the last frame
    virtual void OnFrameDrawn() {}
    virtual bool IsWaitingForKey() const { return false; } // it reads the input devices itself
    virtual int GetWayBack() const { return 0; } // the command that Escape stands for; 0: it leads nowhere
    virtual void OnKeyUp(int /*scanCode*/) {}
    virtual void OnWindowClosed() {}                  // by the player, who is in a game
    virtual void OnProfileChosen() {}                 // the game object has its settings already
    virtual void ShowMessage(const char* /*text*/) {} // that the game object had for the player
    virtual void OnGameSaved(bool /*saved*/, const char* /*news*/) {} // or not

protected:
    MenuPage(Menu& menu, MenuKit& kit, const char* name, const char* section);

    Menu& menu;
    RunningGame& game;
    MenuKit& kit;
    N5wExpertWindow* const window; // belongs to the root window
    MenuBuilder build;
};
