#pragma once

#include "hudmenus/menu_window.h"

// The ship's computer: what is on board, and what is known of it and of the target.
class ComputerWindow final : public MenuWindow {
public:
    explicit ComputerWindow(FlightMenu& menu);

    bool OnCommand(int command) override;
    void Refresh(float seconds) override;

private:
    void Fill();

    N5wListBox* list;
    std::vector<std::string> descriptions; // of the rows
    N5wText *nothing, *about, *target;
};
