#pragma once

#include "effects/silhouettes.h"
#include "platform/types.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class RunningGame;
class N5wSystem;
class N5wWindow;
struct N5wRectangle;
class ShipTarn;
class Storage;

// The windows of the cockpit, some of which stop the flight while they are open.
class HudMenu {
public:
    virtual ~HudMenu() = default;

    virtual bool IsMenuActive() const = 0; // a window is open that takes all input
    virtual bool ShowsResults() const {
        return false;
    } // of the mission that is over; nothing else is seen then
    virtual void Draw() = 0;
    virtual N5wSystem* GetSystem() = 0;                 // what the player can click
    virtual bool HoldsPointer() const { return false; } // it is in a window, or on a drawer
    virtual void ShowMissionTasks() = 0;
    // They have changed. False while something else is in the way: ask again.
    virtual bool TellOfMissionTasks() { return true; }
    virtual void WriteSave(Storage& /*storage*/) const {}      // what the player has chosen
    virtual std::vector<N5wRectangle> FindDrawers() const = 0; // over the flight; per cent of the screen
    // Where the head of whoever is on the phone belongs; null while no drawers are seen.
    virtual const N5wWindow* GetCallFrame() const { return nullptr; }
    virtual const N5wWindow* GetPhoneWindow() const { return nullptr; } // with his answers, while it is open

    // ---- For cockpits with buttons and screens of their own, see menu_commands.h

    virtual void Send(int /*command*/) {}
    virtual bool IsOn(int /*command*/) const { return false; } // what it opens or chooses
    struct Row {
        std::string text;
        bool isSelected = false;
    };
    virtual std::vector<Row> GetTargets() const { return {}; } // as its list shows them

    // ---- For missions

    struct MessageItem { // places are pixels of the screen
        std::string picture;
        float x = 0, y = 0;
        std::string text;
        float left = 0, top = 0, right = 0, bottom = 0;
        DWORD colour = 0xFFFFFFFF;
    };
    struct Message {
        std::string title, text;
        std::vector<MessageItem> items;
    };
    // As soon as windows can be seen. Time stops until the player has read it; others wait for their turn.
    virtual void ShowMessage(Message /*message*/) {}
    virtual void ShowStatistics() {} // the results, behind all messages
};

// The marks over the picture.
class HUD : public SilhouetteMarker {
public:
    virtual ~HUD() = default;

    float cursorX = 50, cursorY = 50, cursorZ = 0; // how the mouse steers; per cent, 50 and 50 is straight on
    int taskNews = 0;                              // how the player hears of new tasks: InfoWindow::News

    enum Pass { Arrows = 0, Squares = 1, Steering = 2 };
    virtual void Draw(Pass pass) = 0;
    virtual void DrawSight(const ShipTarn& /*ship*/) {} // with what the ship has left
    virtual void DrawCall() {}                          // on the phone

    // ---- How much is shown

    virtual void Reset() {}                     // for a new game
    virtual void ShowFramesOnly(bool /*on*/) {} // or less, as chosen
    virtual void NextHudMode() {}
    virtual void PrevHudMode() {}
    virtual void ToggleSilhouettes() {}
    virtual void ToggleHeightRenderType() {}
};

std::unique_ptr<HUD> MakeHud(RunningGame& game);
std::unique_ptr<HudMenu> MakeHudMenu(RunningGame& game); // for the screen as it is now
