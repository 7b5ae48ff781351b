#pragma once

#include "mainmenu/authors_list.h"
#include "mainmenu/page.h"

// Who made the game.
class CreditsPage final : public MenuPage {
public:
    CreditsPage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;
    void OnFrame(float seconds) override { authors->scrollBar->speed = seconds; }

private:
    AuthorsListBox* authors;
};
