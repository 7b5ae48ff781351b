#pragma once

#include "hudmenus/menu_window.h"

#include <vector>

class MissionTexts;

// What the player has to do, who he is, and what he was told.
class InfoWindow final : public MenuWindow {
public:
    explicit InfoWindow(FlightMenu& menu);

    enum Page { Tasks, Pilot, Log, Messages, PageCount };
    void ShowPage(int page);

    bool OnCommand(int command) override;
    bool OnKey(int scanCode) override;
    void Refresh(float seconds) override;

private:
    void ShowTasks();
    void ShowPilot();
    void ShowMessages();

    int page = Tasks;
    std::vector<N5wRadioButton*> pages;
    MissionTexts* tasks;
    std::vector<N5wText*> details; // a name and a value by turns
    N5wListBox* list;
    N5wText* nothing;
    std::size_t messagesShown = 0;
};
