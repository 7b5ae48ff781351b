#pragma once

#include "hudmenus/menu_window.h"

// Whom the player can call, and what he can answer. The talk itself stands beside it: see CallPanel.
class PhoneWindow final : public MenuWindow {
public:
    explicit PhoneWindow(FlightMenu& menu);

    bool OnCommand(int command) override;
    void Refresh(float seconds) override;

private:
    N5wListBox& ShowList(bool talks);
    void SecureFlight() const;
    void TakeRow();
    bool CallForHelp(); // whom the mission has named for it; false when there is nobody

    std::vector<N5String> rows; // as the shown list has them
    bool talked = false;        // when it was last shown
    N5wText* title;
    N5wListBox *book, *answers; // only one is shown
    N5wButtonWithText *call, *close;
};
