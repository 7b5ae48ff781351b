#pragma once

#include "mainmenu/page.h"

// The menu's home. Whatever leaves the game or the program comes by here.
class MainPage final : public MenuPage {
public:
    MainPage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;

private:
    void StartNewGame();
};
