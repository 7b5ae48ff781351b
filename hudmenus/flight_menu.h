#pragma once

#include "engine/gui/cursor.h"
#include "game/hud.h"
#include "windows/menu_kit.h"

#include <deque>

class MenuWindow;

// The ship's menu in flight. While the player points with the mouse instead of steering, its drawers lie at
// the edges of the screen. Larger windows take all input while they are open, one at a time.
class FlightMenu final : public HudMenu {
public:
    explicit FlightMenu(RunningGame& game);
    ~FlightMenu() override;

    bool IsMenuActive() const override { return (opened || HasNews()) && MayBeShown(); }
    bool ShowsResults() const override;
    void Draw() override;
    N5wSystem* GetSystem() override;
    void ShowMissionTasks() override;
    bool TellOfMissionTasks() override;
    void WriteSave(Storage& storage) const override;
    bool IsOn(int command) const override;
    std::vector<Row> GetTargets() const override;
    const N5wWindow* GetCallFrame() const override;
    std::vector<N5wRectangle> FindDrawers() const override;
    const N5wWindow* GetPhoneWindow() const override;
    bool HoldsPointer() const override;
    void ShowMessage(Message message) override { messages.push_back(std::move(message)); }
    void ShowStatistics() override { resultsWait = true; }

    // ---- For its windows

    void Send(int command) override; // as a control would
    enum Time { GoesOn, Stops };
    void Open(MenuWindow& window, Time time); // in the place of the one that was open
    void Close();
    bool IsOpen(const MenuWindow& window) const { return opened == &window; }
    bool IsLocked() const; // while the keys are shown

    RunningGame& game;
    MenuKit kit;

private:
    class Root;
    class System;
    struct Windows;

    bool MayBeShown() const;
    bool IsPointedAt() const; // the drawers, or what the cockpit has instead
    bool StandsInCabin() const;
    bool IsDrawer(const N5wWindow* below) const; // or a part of one
    bool HasNews() const { return !messages.empty() || resultsWait; }
    void ShowNews();
    bool IsCallerSeen() const;
    int OnInput(std::uint32_t type, std::int32_t index, float value);
    int OnKey(std::uint32_t type, int scanCode);
    int OnPointer(std::uint32_t type, std::int32_t index, float value);
    bool GivesToCabin(std::uint32_t type, float value); // false when it had no use for it

    std::unique_ptr<N5wCursor> cursor; // the windows use it and the kit
    std::unique_ptr<System> system;
    std::unique_ptr<Windows> windows;
    std::deque<Message> messages; // that wait
    bool resultsWait = false;
    MenuWindow* opened = nullptr;
    bool stoppedTime = false, isPointing = false;
    float wheelRows = 0;    // still to go in the cockpit's list: a slow mouse turns parts of one
    double lastPicture = 0; // seconds on the clock
};
