#pragma once

#include "mainmenu/keys_list.h"
#include "mainmenu/page.h"

// What the keys, the mouse and the joystick do. A click on a cell opens a window that waits for the new
// input. Changes last when the page is left with OK.
class KeysPage final : public MenuPage {
public:
    KeysPage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;
    int GetWayBack() const override { return MenuCommand::CancelKeys; }
    void OnFrame(float seconds) override { keys->scrollBar->speed = seconds; }
    void OnFrameDrawn() override;
    bool IsWaitingForKey() const override { return IsShown() && question->IsVisible(); }

private:
    void MakeQuestion();
    void ReloadKeyBindings();
    void ShowBindings();
    void AskForInput(int action, bool isForJoystick);

    KeysListBox* keys;
    N5wText* losers;           // the actions from which the last new input was taken
    N5wExpertWindow* question; // "Press a key for ..."
    N5wText* questionText;
    std::string keyFormat, joystickFormat; // with %s for the action
};
