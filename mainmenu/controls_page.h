/*
 * Puts steering, force feedback and mouse settings on a page whose changes reach the game only
 * when confirmed.
 */
#pragma once

#include "mainmenu/page.h"

// How the player steers. Leads to the list of keys.
class ControlsPage final : public MenuPage {
public:
    ControlsPage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;
    int GetWayBack() const override { return MenuCommand::CancelControls; }
    void OnFrame(float seconds) override;

private:
    void FillControlsPage();
    void ResetControlsPage();
    void SaveInputSettings();

    N5wCheckBox *joystickSteers, *forceFeedback, *movingSight;
    N5wProgressBar *sensitivityLevel, *safeZoneLevel;
    // Their positions run from 0 to 1 and are converted when filled and saved.
    N5wScrollBar *sensitivity, *safeZone;
};
