#pragma once

#include "mainmenu/page.h"

// Hosts a game for several machines or joins one. The session is there as long as the page is, but closed:
// the game opens it when it starts.
class MultiplayerPage final : public MenuPage {
public:
    MultiplayerPage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;
    int GetWayBack() const override { return MenuCommand::LeaveMultiplayerPage; }
    void OnFrame(float seconds) override;
    void ShowMessage(const char* text) override { statusLine->SetText(text); }

private:
    void OpenPage();
    void FillProtocolList();
    void Start(bool hosting);
    std::string FindMistake() const; // the identifier of what to tell the player; empty: there is none

    N5wText* statusLine;
    N5wListBox* protocols;
    N5wEditBox* nameBox;
};
