#pragma once

#include "hudmenus/menu_window.h"

#include <array>

// What the autopilot is to do.
class OrderWindow final : public MenuDrawer {
public:
    explicit OrderWindow(FlightMenu& menu);

    bool OnCommand(int command) override;
    void Refresh(float seconds) override;
    bool IsChosen(int command) const; // of an order

private:
    int FindGivenOrder() const;

    std::vector<N5wRadioButton*> orders;
    std::vector<std::string> captions; // which name keys as "[AutopilotFree]"
};

// What the ship can do for the player now. What it can't is not there, and the rest moves together. Another
// drawer lies above: this one folds up instead of moving away.
class ServiceWindow final : public MenuDrawer {
public:
    explicit ServiceWindow(FlightMenu& menu);

    bool OnCommand(int command) override;
    void Refresh(float seconds) override;
    void OnDrawn() override;

private:
    enum Service { PutOutFires, Install, Call, Computer, Map, Tasks, Count };
    bool IsOfUse(int service) const; // the help shows the others, too
    void InstallEquipment();
    void Fold() const;

    std::vector<N5wButtonWithText*> buttons;
    std::vector<std::string> captions; // as above
    std::vector<N5wRectangle> places;
    const N5wRectangle frameUnfolded, handleUnfolded;
    bool folded = false;
    std::array<bool, Count> isOfUse{};   // in the last picture
    std::array<float, Count> blinking{}; // seconds left
    std::array<DWORD, Count> states{};   // while they are drawn in others
};
