#pragma once

#include "engine/gui/expert_window.h"
#include "windows/menu_builder.h"
#include "windows/slide.h"

class FlightMenu;
class RunningGame;

// A window of the ship's menu: its section of the layout file, its elements, and what they do. All elements
// send their commands to the menu's root, which asks one window after the other whose they are.
class MenuWindow {
public:
    virtual ~MenuWindow() = default;

    void SetShown(bool on);
    bool IsShown() const { return frame->IsVisible(); }
    const N5wWindow& GetFrame() const { return *frame; }

    virtual bool OnCommand(int command) = 0;               // true when it was this window's
    virtual bool OnKey(int /*scanCode*/) { return false; } // true when it had a use for it
    virtual void Refresh(float /*seconds*/) {} // before it is drawn; seconds since the last picture
    virtual void OnDrawn() {}

protected:
    static constexpr int LeftKey = 203, RightKey = 205; // scan codes

    MenuWindow(FlightMenu& menu, const char* section);

    FlightMenu& menu;
    RunningGame& game;
    N5wExpertWindow* const frame; // belongs to the root
    MenuBuilder build;
};

// One that lies over the flight. Its handle pushes it over the edge of the screen until only that is seen.
// While the keys are shown, all of them are out and stay there.
class MenuDrawer : public MenuWindow {
public:
    bool OnCommand(int command) override;
    void Refresh(float seconds) override;

protected:
    MenuDrawer(FlightMenu& menu, const char* section, int toggleCommand);

    N5wButtonWithText* handle; // moves it in and out

private:
    const int toggleCommand;
    Slide slide;
};
