#pragma once

#include "hudmenus/menu_window.h"

// What the player has done in a mission, at its end, and in all; what he has earned, and what his ship has
// got.
class ResultsWindow final : public MenuWindow {
public:
    explicit ResultsWindow(FlightMenu& menu);

    void ShowResults(); // and begins to count anew
    bool OnCommand(int command) override;

private:
    std::vector<N5wText*> inMission, inAll;
    N5wText *cashName, *cash, *money, *itemsName;
    N5wListBox* items;
};
