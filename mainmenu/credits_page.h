/*
 * Holds the authors list and hands it the time of each frame.
 */
#pragma once

#include "mainmenu/authors_list.h"
#include "mainmenu/page.h"

// Who made the game.
class CreditsPage final : public MenuPage {
public:
    CreditsPage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;
    int GetWayBack() const override { return MenuCommand::LeaveCreditsPage; }
    // The list multiplies its roll by this, so its pace doesn't depend on the frame rate.
    void OnFrame(float seconds) override { authors->scrollBar->speed = seconds; }

private:
    AuthorsListBox* authors;
};
