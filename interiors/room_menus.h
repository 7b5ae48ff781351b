#pragma once

#include "engine/gui/expert_window.h"
#include "engine/gui/font.h"
#include "interiors/room_deals.h"

#include <optional>

class RunningGame;
struct MenuSounds;
class N5wListBox;
class N5wText;

// Three pages that rooms can have: a shop, a hangar and an exchange. They lie in the GUI of the interior and
// are closed until somebody opens them; the rooms that there are trade by their ShopWindow.
class RoomMenu : public N5wExpertWindow {
public:
    enum Command { BuyAndLoad = 1000, BuyAndInstall = 1001, Sell = 1002, Exit = 1003, Exchange = 1004 };

    RoomMenu(RunningGame& game, N5fFont& font, const char* title);

    void Open();
    void OnCommand(std::intptr_t command) final;

protected:
    virtual void Refresh(RoomDeals& deals) = 0;
    virtual void Deal(RoomDeals& deals, std::intptr_t command) = 0;
    std::optional<RoomDeals> FindDeals() const;

    // ---- Its elements. Places are per cent of the screen, from the page's corner.

    void AddButton(const char* caption, float left, std::intptr_t command);
    N5wListBox* AddList(const N5wRectangle& place);
    N5wText* AddText(N5wWindow& parent, const N5wRectangle& place, DWORD colour) const;
    void AddTitle(const char* text, const N5wRectangle& place);
    void AddFrame(const N5wRectangle& place, DWORD colour);

    RunningGame& game;
    N5fFont& font;
    N5wExpertWindow* const strip; // with the title
};

class RoomMenuSystem {
public:
    RoomMenuSystem(RunningGame& game, N5wWindow& gui, MenuSounds& sounds); // the pages belong to the GUI
    bool IsOpen() const;
    void Close();

private:
    N5fFont font;

public:
    RoomMenu *const shop, *const hangar, *const exchange;
};
