#pragma once

#include "hudmenus/menu_window.h"

#include <vector>

class MissionTexts;
class Storage;

// What the player has to do, who he is, and what he was told.
class InfoWindow final : public MenuWindow {
public:
    explicit InfoWindow(FlightMenu& menu);

    enum Page { Tasks, Pilot, Log, Messages, PageCount };
    void Open(int firstPage);

    // How the player hears of new tasks, which he chooses below them: the page opens and the game waits, he
    // reads them while he flies, or he only hears that there are some.
    enum News { InPause, InFlight, OnPager, NewsCount };
    int GetNews() const;
    void WriteTasksOnPager() const;
    void WriteSave(Storage& storage) const;

    bool OnCommand(int command) override;
    bool OnKey(int scanCode) override;
    void Refresh(float seconds) override;

private:
    void ShowPage(int newPage);
    void ShowTasks();
    void ShowPilot();
    void ShowMessages();

    int page = Tasks;
    std::vector<N5wRadioButton*> pages, newsChoice;
    MissionTexts* tasks;
    N5wText* newsTitle;
    N5wTextureText* photo;
    std::vector<N5wText*> details; // a name and a value by turns
    N5wListBox* list;
    N5wText* nothing;
    std::vector<std::string> shown; // in the list
};
