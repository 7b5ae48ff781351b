/*
 * Lays the windows over a room and decides who gets each input. The callback of the window system
 * leads to TakeInput, which offers it to the room, to the key bindings of the game or to the
 * windows, whose commands come back through the page to OnCommand. What is drawn depends on the
 * attached interior, and without one nothing is. The panels give way to the shop and to a talk, so
 * showing them goes through ShowPanels, which checks both.
 */
#include "interiors/interior_menu.h"

#include "engine/script/vm.h"
#include "game/input/action_bindings.h"
#include "game/running_game.h"
#include "interiors/interior.h"
#include "interiors/room.h"
#include "interiors/talk_window.h"
#include "player/ship_tarn.h"
#include "windows/menu_kit.h"
#include "world/interior.h"
#include "world/station_info.h"

struct InteriorMenu::Page final : N5wExpertWindow {
    explicit Page(InteriorMenu& menu)
        : N5wExpertWindow(0, "InnerAnimationMenu", {0, 100, 0, 100}, DevMakeColor(255, 255, 255, 0), nullptr)
        , menu(menu) {}
    int OnKeyUp(int, int) override { return 1; }
    void OnCommand(std::intptr_t command) override { menu.OnCommand(command); }

    InteriorMenu& menu;
};

InteriorMenu::InteriorSystem::InteriorSystem(InteriorMenu& menu, N5wCursor* cursor)
    : N5wgSystem(cursor, {0, 100, 0, 100})
    , menu(menu) {
    inputCallback = InteriorMenu::OnInput;
}

InteriorMenu::InteriorMenu(RunningGame& game)
    : game(game)
    , cursor(kit.GetTexture("Resources/cursor.tga"), 3, 4)
    , system(*this, &cursor)
    , rooms(AddPage(), font)
    , services(game, kit)
    , shop(game, kit)
    , pages(game, system, kit.sounds) {
    const DeviceScope scope("Font");
    LoadMenuFont(font, "Infrastructure");
}

InteriorMenu::~InteriorMenu() = default;

// Runs while the members are being constructed: the kit and the window system have to be declared
// before the room panel, and the windows after it find a root in the kit.
MenuKit& InteriorMenu::AddPage() {
    kit.root = new Page(*this);
    system.AddChildUnparented(kit.root);
    return kit;
}

// ---- What it shows

void InteriorMenu::Attach(Interior& newInterior) {
    interior = &newInterior;
    if (const dmInterior* record = interior->GetInteriorRecord())
        rooms.ShowRooms(*record);
    ShowPanels();
    UpdateRoomButtons();
    if (game.playerShip) {
        // The cursor goes on from where the ship had it, without a jump.
        const N5mVector place = game.playerShip->GetCursorPosition();
        system.SetCursorPosition(place.x, place.y);
    }
    N5wSendMessage(kit.root, N5wFocusGained, 0, 0);
}

void InteriorMenu::Detach(const Interior& oldInterior) {
    // The next interior may have attached itself before the old one leaves; its menu must stay.
    if (interior != &oldInterior)
        return;
    // Comes before the interior is forgotten: closing shows the panels again, and ShowPanels asks
    // the room whether somebody talks.
    CloseShop();
    rooms.ForgetPicture();
    interior = nullptr;
    roomHasMouse = false;
    system.SetCursor(&cursor);
}

void InteriorMenu::UpdateRoomButtons() {
    if (interior)
        rooms.Refresh(*interior);
}

void InteriorMenu::Render(bool roomIsFree) {
    if (!interior)
        return;
    cursor.shown = roomIsFree && !LiesOnFace();
    if (!roomIsFree)
        system.TakeMouseAway();
    rooms.Update(game.clock.frameTime, *interior);
    services.Update(game.clock.frameTime);
    shop.Update();
    DevClear(ClearStencil, 0);
    system.Render();
}

// Whoever was clicked would have the cursor in his face as long as he speaks, until the mouse moves.
bool InteriorMenu::LiesOnFace() {
    const InteriorRoom* const room = interior->GetCurrentRoom();
    const bool talks = room && room->talk.IsTalking();
    const N5wPoint place = system.GetCursorPosition();
    // Remembered at each picture until a talk begins. After a click at (40, 60) the cursor is
    // hidden while it is still there, and shown at (41, 60).
    if (!talks)
        cursorBeforeTalk = place;
    return talks && place.x == cursorBeforeTalk.x && place.y == cursorBeforeTalk.y;
}

void InteriorMenu::SetCursorLook(CursorLook look) {
    cursor.texture = kit.GetTexture(look == CursorLook::Talk  ? "Resources/cursor_char.tga"
                                    : look == CursorLook::Use ? "Resources/cursor_obj.tga"
                                                              : "Resources/cursor.tga");
}

void InteriorMenu::HidePanels() {
    rooms.Hide();
    services.Hide();
}
void InteriorMenu::ShowPanels() {
    const InteriorRoom* const room = interior ? interior->GetCurrentRoom() : nullptr;
    if (shop.IsOpen() || (room && room->talk.IsTalking()))
        return;
    rooms.Show();
    services.Show();
}

void InteriorMenu::Show() {
    shop.Open();
    // Opening may come to nothing, and then the panels stay.
    if (shop.IsOpen())
        HidePanels();
}

void InteriorMenu::CloseShop() {
    // Closing a room comes here too, shop or not; without this test the panels would appear each
    // time.
    if (!shop.IsOpen())
        return;
    shop.Close();
    ShowPanels();
}

// ---- Commands

void InteriorMenu::OnCommand(std::intptr_t command) {
    InteriorRoom* const room = interior ? interior->GetCurrentRoom() : nullptr;
    // The numbers below ButtonCount are the buttons of the rooms, so they are tested first. What
    // nobody else takes goes to the services, and what these refuse to the shop.
    if (command < RoomPanel::ButtonCount)
        ChooseRoom(static_cast<int>(command));
    else if (command == RoomPanel::RollCommand)
        rooms.Roll();
    else if (command == ShopWindow::Exit)
        CloseShop();
    else if (command == TalkWindow::ChooseCommand && room)
        room->talk.ChooseAnswer();
    else if (!services.OnCommand(command))
        shop.OnCommand(command);
}

void InteriorMenu::ChooseRoom(int button) {
    const dmInterior* const record = interior ? interior->GetInteriorRecord() : nullptr;
    // The number of a button isn't the index of a room; -1 stands for a button without one.
    const int index = record ? RoomPanel::FindRoom(*record, button) : -1;
    if (index < 0 || (game.playerShip && game.playerShip->views.ShowsFilm()))
        return;
    if (InteriorRoom* const room = interior->GetCurrentRoom();
        room && index == interior->GetCurrentRoomIndex()) {
        // The button of the room he is in takes the camera back instead of entering again.
        room->camera.GoBack();
        return;
    }
    const N5cHandle event = MakeEvent("BeforeRoomEnter");
    event.Member("name").Set(record->Name + "_" +
                             record->rooms[static_cast<std::uint32_t>(index)].typeRoom->Name);
    game.vm->PostEvent(event);
    // One frame later, so that a script can answer the event first. Whether the room is enabled is
    // looked up only then, and what the script has changed counts.
    interior->GoToRoom(index, 1, true);
}

// ---- Input: for the windows, for the room behind them, or for the keys of the game

bool InteriorMenu::HasOpenWindow() const { return shop.IsOpen() || pages.IsOpen(); }

N5wWindow* InteriorMenu::FindWindowAtCursor() const {
    // An open window takes the whole screen: a click beside it must not reach the room.
    if (HasOpenWindow())
        return kit.root;
    const N5wPoint place = system.GetCursorPosition();
    return static_cast<Page*>(kit.root)->FindChildAt(place.x, place.y);
}

void InteriorMenu::LetGo() {
    roomHasMouse = false;
    if (InteriorRoom* const room = interior ? interior->GetCurrentRoom() : nullptr)
        room->camera.LetGo();
}

int InteriorMenu::OnInput(std::uint32_t type, std::int32_t index, float value, void* system) {
    // The pointer is that of the base class, so the cast goes through it to reach the derived
    // object correctly.
    return static_cast<InteriorSystem*>(static_cast<N5wSystem*>(system))->menu.TakeInput(type, index, value);
}

int InteriorMenu::TakeInput(std::uint32_t type, std::int32_t index, float value) {
    // A button's number alone means its release, and MousePressed is added for a press: here 0 is
    // left released, MousePressed + 1 right pressed.
    const bool isKey = type == KeyDown || type == KeyUp, isMove = type >= MouseX && type <= MouseWheel;
    const bool isController = type > MouseWheel && !isKey;
    const auto giveToGame = [&] {
        return game.actionBindings->GetDispatchFunction()(type, index, value, game.actionBindings.get());
    };
    if (!interior) // until the first picture of a room
        return isKey || isController ? giveToGame() : 0;
    constexpr std::uint32_t left = 0, right = 1;
    InteriorRoom* const room = interior->GetCurrentRoom();
    if (type == MousePressed + left && room && !HasOpenWindow())
        room->talk.PassLine(); // wherever he clicks
    // A press beside the windows gives the room the mouse, so that a drag goes on over a panel.
    if ((type == MousePressed + left || type == MousePressed + right) && !FindWindowAtCursor())
        roomHasMouse = true;

    // One press undoes one thing: open windows first, then a talk. With neither, the key goes on
    // to the game below.
    if (type == KeyDown && index == game.actionBindings->FindKeyForAction(Action::MainMenu)) {
        if (HasOpenWindow()) {
            CloseShop();
            pages.Close();
            return 0;
        }
        if (room && room->talk.IsTalking()) {
            room->talk.Leave();
            return 0;
        }
    }

    const bool isFree = !room || room->IsFree();
    // The room comes first while it holds the mouse, while it isn't free, and for keys during a
    // talk. What it doesn't use goes on.
    if (room && (roomHasMouse || !isFree || (isKey && room->talk.IsTalking())) &&
        room->OnInput(type, index, value))
        return 0;
    // Keys and controllers pass the windows by; moves of the mouse reach the game only during a
    // drag in a free room.
    if (isKey || isController || (roomHasMouse && isMove && isFree))
        return giveToGame();
    if (type == left || type == right)
        roomHasMouse = false;
    return isFree && N5wGetActiveSystem() ? N5wSystem::OnInputEvent(type, index, value, &system) : 1;
}
