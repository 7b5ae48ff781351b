#pragma once

#include "hudmenus/menu_window.h"

class Map;
class dmLocation;

// The star map.
class MapWindow final : public MenuWindow {
public:
    explicit MapWindow(FlightMenu& menu);

    bool OnCommand(int command) override;
    void Refresh(float seconds) override;

private:
    void ShowPlace(); // where the player is now
    void SetMode(int mode);

    std::vector<N5wRadioButton*> modes;
    Map* map;
    N5wText* place;
    const dmLocation* location = nullptr; // that is shown
};
