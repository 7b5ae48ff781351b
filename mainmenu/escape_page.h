#pragma once

#include "mainmenu/page.h"

// What the player sees who presses Escape in a game.
class EscapePage final : public MenuPage {
public:
    EscapePage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;
    int GetWayBack() const override { return MenuCommand::BackToGame; }
    void OnFrame(float seconds) override;
    void OnWindowClosed() override;
    void OnGameSaved(bool saved, const char* news) override;

private:
    std::vector<N5wButtonWithText*> buttons;
    N5wText* message;
};
