#pragma once

#include "mainmenu/page.h"

// Leads to the pages with the player's settings. Each of them comes back here.
class OptionsPage final : public MenuPage {
public:
    OptionsPage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;
    int GetWayBack() const override { return MenuCommand::LeaveOptionsPage; }

private:
    void OpenFrom(Menu::Page page);

    N5wButtonWithText* videoButton;
    Menu::Page backPage = Menu::Page::Main;
};
