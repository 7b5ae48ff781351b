#pragma once

#include "hudmenus/menu_window.h"
#include "player/marks.h"

// The radar, and in space which way the ship drifts: up, ahead and to the right of itself.
class CompassWindow final : public MenuDrawer {
public:
    explicit CompassWindow(FlightMenu& menu);
    void Refresh(float seconds) override;

private:
    class Radar;
    static constexpr int AxisCount = 3;

    N5wRectangle FindRadarPlace();

    Radar* radar;
    std::vector<N5wText*> speeds; // by axis
    std::vector<N5wWindow*> axes; // all that belongs to them
};

// How fast and how high the ship is, and what its engines give.
class SpeedWindow final : public MenuWindow {
public:
    explicit SpeedWindow(FlightMenu& menu);
    bool OnCommand(int) override { return false; }
    void Refresh(float seconds) override;

private:
    const UnitTexts units;
    N5wText *speed, *altitude, *orbital, *planetary;
    N5wProgressBar* orbitalStart;
};

// Round the caller's head.
class CommunicatorWindow final : public MenuWindow {
public:
    explicit CommunicatorWindow(FlightMenu& menu);
    bool OnCommand(int) override { return false; }
};
