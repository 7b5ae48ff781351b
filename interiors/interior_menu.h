#pragma once

#include "engine/gui/font.h"
#include "engine/gui/system.h"
#include "interiors/room_menus.h"
#include "interiors/room_panel.h"
#include "interiors/service_strip.h"
#include "interiors/shop_window.h"

#include <memory>

class RunningGame;

// What lies over the picture while the player is inside something: the list of rooms, and the shop. It exists
// as long as a game and shows the interior that it is attached to.
class InteriorMenu {
public:
    explicit InteriorMenu(RunningGame& game);
    ~InteriorMenu();
    InteriorMenu(const InteriorMenu&) = delete;
    InteriorMenu& operator=(const InteriorMenu&) = delete;

    N5wSystem* GetSystem() { return &system; }
    Interior* GetInterior() const { return interior; }
    MenuKit& GetKit() { return kit; }                        // for the windows of rooms
    const RoomMenuSystem& GetPages() const { return pages; } // for tests

    void Attach(Interior& newInterior);
    void Detach(const Interior& oldInterior); // nothing when it shows another one
    void UpdateRoomButtons();
    void Render(bool roomIsFree); // no film is shown in it

    enum class CursorLook { Normal, Talk, Use };
    void SetCursorLook(CursorLook look);

    void HidePanels(); // while somebody talks
    void ShowPanels(); // unless the shop is open, or somebody talks

    void LetGo(); // whoever takes the inputs now hears of their end

    void Show(); // the shop
    void CloseShop();
    bool IsShown() const { return shop.IsOpen(); }
    bool HasOpenWindow() const; // the room behind it hears nothing

    void OnCommand(std::intptr_t command);

private:
    struct Page; // gets the commands of all windows
    class InteriorSystem final : public N5wgSystem {
    public:
        InteriorSystem(InteriorMenu& menu, N5wCursor* cursor);
        int OnKeyUp(int, int) override { return 1; } // keys don't move the focus
        bool TakesKeys() const override { return false; }

        InteriorMenu& menu;
    };

    static int OnInput(std::uint32_t type, std::int32_t index, float value, void* system);
    int TakeInput(std::uint32_t type, std::int32_t index, float value);
    MenuKit& AddPage();
    void ChooseRoom(int button);
    N5wWindow* FindWindowAtCursor() const;
    bool LiesOnFace();

    RunningGame& game;
    Interior* interior = nullptr;
    MenuKit kit;
    N5fDropShadowFont font;
    N5wgCursor cursor;
    InteriorSystem system;
    RoomPanel rooms;
    ServiceStrip services;
    ShopWindow shop;
    RoomMenuSystem pages;
    N5wPoint cursorBeforeTalk = {0, 0};
    bool roomHasMouse = false; // while a button is held that was pressed beside the windows
};
