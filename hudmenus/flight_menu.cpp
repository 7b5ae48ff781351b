/*
 * Runs the windows that lie over the picture in flight: it decides which are seen, draws them and
 * shares out commands and input. One window at most is open, and opened points to it; the drawers
 * and the communicator appear by themselves while the mouse points and nothing is open. Controls
 * send their commands to the root, which hands them to Send, and the first window that answers
 * true keeps them. Input arrives through the callback of the system and is split into keys and
 * pointer. Whether the open window stopped time decides if keys still reach the ship.
 */
#include "hudmenus/flight_menu.h"

#include "engine/gui/system.h"
#include "engine/render/texture_loading.h"
#include "game/input/action_bindings.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "hudmenus/computer_window.h"
#include "hudmenus/flight_windows.h"
#include "hudmenus/info_window.h"
#include "hudmenus/map_window.h"
#include "hudmenus/message_window.h"
#include "hudmenus/order_windows.h"
#include "hudmenus/phone_window.h"
#include "hudmenus/results_window.h"
#include "hudmenus/ship_windows.h"
#include "hudmenus/target_window.h"
#include "objects/physics/collidable.h"
#include "people/phone.h"
#include "platform/clock.h"
#include "player/ship_tarn.h"
#include "windows/window_helpers.h"

#include <algorithm>
#include <cmath>

// Gets the commands of all controls.
class FlightMenu::Root final : public N5wWindow {
public:
    explicit Root(FlightMenu& menu)
        : N5wWindow(0, "Main", {0, 100, 0, 100})
        , menu(menu) {}
    void OnCommand(std::intptr_t command) override { menu.Send(static_cast<int>(command)); }

private:
    FlightMenu& menu;
};

class FlightMenu::System final : public N5wgSystem {
public:
    System(FlightMenu& menu, N5wCursor* cursor)
        : N5wgSystem(cursor, {0, 100, 0, 100})
        , menu(menu) {
        // The pointer is taken for one to N5wSystem and must go back through that type: a direct
        // cast to System would skip any adjustment of the address.
        inputCallback = [](std::uint32_t type, std::int32_t index, float value, void* system) {
            return static_cast<System*>(static_cast<N5wSystem*>(system))->menu.OnInput(type, index, value);
        };
    }
    // Only a window that stops time has the keyboard to itself; with any other the ship is still
    // flown.
    bool TakesKeys() const override { return menu.opened && menu.stoppedTime; }

private:
    FlightMenu& menu;
};

struct FlightMenu::Windows {
    explicit Windows(FlightMenu& menu)
        : targets(menu)
        , shipState(menu)
        , orders(menu)
        , services(menu)
        , weapons(menu)
        , compass(menu)
        , speed(menu)
        , communicator(menu)
        , info(menu)
        , map(menu)
        , computer(menu)
        , phone(menu)
        , message(menu)
        , results(menu) {}

    TargetWindow targets;
    ShipStateWindow shipState;
    OrderWindow orders;
    ServiceWindow services;
    WeaponWindow weapons;
    CompassWindow compass;
    SpeedWindow speed;
    CommunicatorWindow communicator;
    InfoWindow info;
    MapWindow map;
    ComputerWindow computer;
    PhoneWindow phone;
    MessageWindow message;
    ResultsWindow results;

    // Both arrays point into this object, so it must not be copied or moved.
    MenuWindow* const drawers[7] = {&targets, &shipState, &orders, &services, &weapons, &compass, &speed};
    // This order is also the order in which the windows are asked about a command.
    MenuWindow* const all[14] = {&targets,      &shipState, &orders, &services, &weapons, &compass, &speed,
                                 &communicator, &info,      &map,    &computer, &phone,   &message, &results};
};

FlightMenu::FlightMenu(RunningGame& game)
    : game(game) {
    // The scopes last until the constructor ends, so they cover the making of the windows as well.
    const DeviceScope scope("Hud");
    const TextureOptionsScope fullColour(TextureQualityFull | TextureOneLevel);
    MenuLayout layout("System", HudMenuFile, MenuLayout::LikeOurOwn);
    cursor = std::make_unique<N5wgCursor>(kit.GetTexture(layout.GetText("Cursor_texture")),
                                          layout.GetNumber("Cursor_", "len_x"),
                                          layout.GetNumber("Cursor_", "len_y"));
    system = std::make_unique<System>(*this, cursor.get());
    kit.root = new Root(*this);
    system->AddChildUnparented(kit.root);
    windows = std::make_unique<Windows>(*this);
}

FlightMenu::~FlightMenu() = default;

N5wSystem* FlightMenu::GetSystem() { return system.get(); }

// ---- What is seen

bool FlightMenu::ShowsResults() const { return IsOpen(windows->results) && MayBeShown(); }

bool FlightMenu::MayBeShown() const {
    const ShipTarn* const ship = game.playerShip;
    return ship && !ship->destroyed && !ship->views.ShowsFilm() && !game.IsCutScene();
}

bool FlightMenu::IsPointedAt() const { return !opened && MayBeShown() && IsPointing(game); }

bool FlightMenu::StandsInCabin() const {
    const ShipTarn* const ship = game.playerShip;
    return ship && ship->ShowsCabin() && ship->GetCabin()->ShowsMenu();
}

// Needs a player's ship. Draw asks only after IsPointedAt has made sure of one.
bool FlightMenu::IsCallerSeen() const {
    return game.playerShip->caller.GetPicture() && game.phone &&
           game.phone->GetLine() == Client::Line::Connected;
}

const N5wWindow* FlightMenu::GetCallFrame() const {
    return windows->communicator.IsShown() ? &windows->communicator.GetFrame() : nullptr;
}

std::vector<N5wRectangle> FlightMenu::FindDrawers() const {
    std::vector<N5wRectangle> places;
    for (const MenuWindow* const drawer : windows->drawers)
        if (drawer->IsShown())
            places.push_back(FindScreenPlace(drawer->GetFrame()));
    return places;
}

const N5wWindow* FlightMenu::GetPhoneWindow() const {
    return IsOpen(windows->phone) ? &windows->phone.GetFrame() : nullptr;
}

void FlightMenu::Draw() {
    const double now = ClockSeconds();
    // After a long break, say 3 seconds, the windows are told of 0.1, so that nothing that moves
    // with time makes a leap.
    const auto seconds = static_cast<float>(std::min(now - std::exchange(lastPicture, now), 0.1));
    if (opened && !MayBeShown())
        Close();
    // Comes before IsPointedAt is asked, because a message that opens here must hide the drawers
    // in this same picture.
    ShowNews();
    const bool wasPointing = std::exchange(isPointing, IsPointing(game));
    // Only when pointing begins, not with each picture.
    if (isPointing && !wasPointing)
        windows->targets.Renew();
    const bool isPointedAt = IsPointedAt(), standsInCabin = StandsInCabin();
    for (MenuWindow* drawer : windows->drawers)
        drawer->SetShown(isPointedAt && !standsInCabin);
    windows->communicator.SetShown(isPointedAt && !standsInCabin && IsCallerSeen());
    if (game.showsHudHelp) { // the keys stand in their place
        windows->targets.SetShown(false);
        windows->shipState.SetShown(false);
        windows->communicator.SetShown(false);
    }
    // In the cabin the drawers are hidden, and the loop below passes over hidden windows, but
    // GetTargets still hands out the rows of this one.
    if (standsInCabin)
        windows->targets.Refresh(seconds);
    if (!opened && !isPointedAt)
        return;
    for (MenuWindow* window : windows->all)
        if (window->IsShown())
            window->Refresh(seconds);
    system->Render();
    for (MenuWindow* window : windows->all)
        if (window->IsShown())
            window->OnDrawn();
    DevSetDepthTest(1);
}

void FlightMenu::Open(MenuWindow& window, Time time) {
    // Ends the pause of the window before, if it had one, so that stoppedTime speaks only for the
    // new one.
    Close();
    opened = &window;
    stoppedTime = time == Stops;
    if (game.playerShip && game.playerShip->UsesMouseSteering())
        game.playerShip->CenterCursor(); // or it would turn on as long as the mouse is the window's
    if (stoppedTime)
        game.SetPause(true); // what is held goes up, too
    game.SelectActiveGuiSystem();
    for (MenuWindow* const other : windows->all) // at once, or the mouse would give the keys back to a drawer
        other->SetShown(other == &window);
}

void FlightMenu::Close() {
    if (!opened)
        return;
    // The pointer is cleared before the window is hidden, and the pause is lifted only if the
    // window had set it. With nothing open the method does nothing, so it may be called at any
    // time.
    std::exchange(opened, nullptr)->SetShown(false);
    if (std::exchange(stoppedTime, false))
        game.SetPause(false);
    game.SelectActiveGuiSystem();
}

// ---- Commands

bool FlightMenu::IsLocked() const { return game.showsHudHelp; }

void FlightMenu::Send(int command) {
    // Windows are asked whether they are shown or not, as the command may be the one that opens
    // them.
    for (MenuWindow* window : windows->all)
        if (window->OnCommand(command))
            return;
}

void FlightMenu::ShowMissionTasks() {
    if (MayBeShown())
        windows->info.Open(InfoWindow::Tasks);
}

bool FlightMenu::TellOfMissionTasks() {
    // True means that the tasks are told or on view. False means that they can't be shown now, and
    // the caller has to ask again.
    if (windows->info.GetNews() == InfoWindow::OnPager || IsOpen(windows->info))
        return true;
    if (opened || !MayBeShown())
        return false;
    if (windows->info.GetNews() == InfoWindow::InFlight)
        windows->info.WriteTasksOnPager(); // a window would cover the way
    else
        ShowMissionTasks();
    return true;
}

void FlightMenu::WriteSave(Storage& storage) const { windows->info.WriteSave(storage); }

// With the next picture: the script that wants it may begin a film or a talk as well.
void FlightMenu::ShowNews() {
    // One message at a time: the next waits until the window of the last is closed.
    if (!HasNews() || !MayBeShown() || IsOpen(windows->message) || IsOpen(windows->results))
        return;
    // There is news but no message, so it is the results that wait. They come after all messages.
    if (messages.empty()) {
        resultsWait = false;
        return windows->results.ShowResults();
    }
    windows->message.Show(messages.front());
    messages.pop_front();
}

std::vector<HudMenu::Row> FlightMenu::GetTargets() const { return windows->targets.GetRows(); }

bool FlightMenu::IsOn(int command) const {
    switch (command) {
    case HudCommand::OpenPhone:
        return IsOpen(windows->phone);
    case HudCommand::OpenMap:
        return IsOpen(windows->map);
    case HudCommand::OpenInfo:
        return IsOpen(windows->info);
    default:
        // Other commands belong to rows, and only these two windows know which of theirs is
        // chosen.
        return windows->targets.IsChosen(command) || windows->orders.IsChosen(command);
    }
}

// ---- Input. What is answered with something else than 0 goes on to the ship.

static bool LetsGo(std::uint32_t type) { return type < MousePressed; } // of a mouse button

int FlightMenu::OnInput(std::uint32_t type, std::int32_t index, float value) {
    // Types beyond the wheel are keys and buttons of controllers.
    if (type > MouseWheel)
        return OnKey(type, index);
    if (!opened)
        return OnPointer(type, index, value);
    const int used = N5wSystem::OnInputEvent(type, index, value, system.get());
    // A button let go is passed on even if the window used it, or the ship would take one that was
    // held when the window opened as still pressed. The wheel goes on only when unused; presses
    // and moves stay here.
    return LetsGo(type) || (type == MouseWheel && !used);
}

// The key that opens the tasks closes them, the one for steering closes whatever lies over the drawers, and
// the menu's closes everything. All others are the ship's as long as time goes on. A controller's buttons are
// keys that no window listens to: the one for steering closes windows that stop time, too.
int FlightMenu::OnKey(std::uint32_t type, int scanCode) {
    const bool isKey = type == KeyDown || type == KeyUp;
    // With nothing open the action is None, so the branches that close are passed over. The plus
    // turns the enumerator into a number, as the other branch has.
    const int pressed = opened ? game.actionBindings->FindPressedAction(type, scanCode) : +Action::None;
    if (pressed == Action::MainMenu || (pressed == Action::ShowMissionTasks && IsOpen(windows->info))) {
        Close();
        return 0;
    }
    if (pressed == Action::AutoMouseMode && !(isKey && stoppedTime)) {
        // Asked before Close, which clears stoppedTime. Where time went on and the mouse was
        // pointing, the key goes to the ship as well; otherwise it has done its work by closing.
        const bool givesMouseBack = !stoppedTime && IsPointing(game);
        Close();
        return givesMouseBack;
    }
    if (!isKey)
        return !stoppedTime;
    // Past this point a window is open, since TakesKeys demands it, and opened may be used.
    if (!system->TakesKeys())
        return 1;
    if (type == KeyDown) {
        // The ship doesn't get this key while time stands still, so the picture is requested here.
        if (pressed == Action::ScreenShot)
            game.requests.screenshot = true;
        else if (pressed == Action::Pause) {
            Close();
            return 0;
        } else if (opened->OnKey(scanCode))
            return 0;
    }
    N5wSystem::OnInputEvent(type, scanCode, 0, system.get());
    return 0;
}

bool FlightMenu::GivesToCabin(std::uint32_t type, float value) {
    constexpr std::uint32_t left = 0;
    constexpr float step = -12; // of the wheel, for each row
    CabinaBase& cabin = *game.playerShip->GetCabin();
    // The cabin is told that the button is up, but the event isn't used up: the method gives
    // false, and OnPointer passes it on.
    if (type == left)
        cabin.LetGo();
    if (type != MouseWheel)
        return type == MousePressed + left && cabin.Press();
    // Small turns add up, and what is left after rounding is kept. From 0, a turn of -16 makes
    // 1.33 rows: one is scrolled and 0.33 stays. Another -16 makes 1.67: two are scrolled and
    // -0.33 stays.
    wheelRows += value / step;
    const float whole = std::round(wheelRows);
    wheelRows -= whole;
    return cabin.Scroll(static_cast<int>(whole));
}

bool FlightMenu::IsDrawer(const N5wWindow* below) const {
    // The system and the root fill the whole screen, so being over them means being beside the
    // drawers.
    return below && below != system.get() && below != kit.root;
}

bool FlightMenu::HoldsPointer() const { return opened || IsDrawer(system->GetHoverWindow()); }

// Beside the drawers the mouse still fires and selects. What was pressed there can be let go anywhere, also
// in a window that was opened meanwhile.
int FlightMenu::OnPointer(std::uint32_t type, std::int32_t index, float value) {
    const bool moves = type == MouseX || type == MouseY;
    // Asked before the event is handled, which may open or close what lies under the cursor.
    const bool onDrawer = IsDrawer(system->HitTest(system.get(), 0, 0));
    if (StandsInCabin() && GivesToCabin(type, value))
        return 0;
    // Presses and the wheel beside the drawers are the ship's alone. Moves and buttons let go
    // still reach the system below, or the cursor would stand still and a pressed control would
    // not learn of its release.
    if (!moves && !LetsGo(type) && !onDrawer)
        return 1;
    const int used = N5wSystem::OnInputEvent(type, index, value, system.get());
    const N5wPoint place = system->GetCursorPosition();
    // Only now has the system moved the cursor, so the ship gets the new place and not the last
    // one.
    if (moves && game.playerShip)
        game.playerShip->PointAt(place.x, place.y);
    return LetsGo(type) || (type == MouseWheel && !used);
}

std::unique_ptr<HudMenu> MakeHudMenu(RunningGame& game) { return std::make_unique<FlightMenu>(game); }
