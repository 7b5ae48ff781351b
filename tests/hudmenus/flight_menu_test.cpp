/*
 * Tries the flight menu in a running game. Each test writes a screen size into the profile and
 * hands PlayTarn a function that begins a flight, presses keys or clicks, and then looks at
 * windows, pictures, targets or the phone. The helpers reach the menu through the one GameApp, so
 * they work only while it has a hudMenu. Inputs are mostly followed by a wait, because the game
 * has to run on before their effect can be seen.
 */
#include "engine/gui/list_box.h"
#include "engine/gui/system.h"
#include "engine/script/vm.h"
#include "game/hud.h"
#include "game/menu_commands.h"
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/character.h"
#include "people/phone.h"
#include "ships/ship_parts.h"
#include "tests/support/pilot.h"

#include <functional>
#include <utility>
#include <vector>

namespace {

// Has to come before PlayTarn, so that the game starts with this size.
void SetScreen(int width, int height) {
    LayOutGame();
    WriteProfileString("game/Profiles/Pilot/Settings.ini", "Video", "ScreenWidth", std::to_string(width));
    WriteProfileString("game/Profiles/Pilot/Settings.ini", "Video", "ScreenHeight", std::to_string(height));
}

N5wWindow& Windows() { return *GameApp::Get()->hudMenu->GetSystem(); }

// Commands go to the first child of the system. FindWindows looks below the same child, so both
// depend on its place.
void Send(int command) { Windows().GetFirstChild()->OnCommand(command); }

struct Place {
    std::string name;
    N5wRectangle place; // on the screen
};

// The windows that are shown, without their elements.
std::vector<Place> FindWindows() {
    std::vector<Place> found;
    for (const N5wWindow* window = Windows().GetFirstChild()->GetFirstChild(); window;
         window = window->GetNext())
        if (window->IsVisible()) {
            // The rectangle is relative to the parent and serves for the size alone; the corner on
            // the screen has to be asked for.
            const N5wPoint corner = window->GetScreenPosition();
            const N5wRectangle& size = window->GetRectangle();
            found.push_back(
                {window->GetName(), {corner.x, corner.x + size.Width(), corner.y, corner.y + size.Height()}});
        }
    return found;
}

// Windows that merely touch don't overlap: one that ends at 35 may stand beside one that begins
// there.
bool Overlap(const N5wRectangle& one, const N5wRectangle& other) {
    return one.left < other.right && other.left < one.right && one.top < other.bottom &&
           other.top < one.bottom;
}

// The red of the middle fifth. A single point may be the dark edge of a nose that moves.
double GetMiddleLight(const Picture& picture) {
    double sum = 0;
    int count = 0;
    // Of 100 columns these are 40 to 59, and the rows likewise. A picture a single pixel wide or
    // high has no middle fifth, and the division below then gives no number.
    for (UINT y = picture.height * 2 / 5; y < picture.height * 3 / 5; ++y)
        for (UINT x = picture.width * 2 / 5; x < picture.width * 3 / 5; ++x, ++count)
            sum += picture.At(x, y) >> 16 & 0xFF;
    return sum / count;
}

// Null if none of these buttons is there. The callers use the result unchecked, so a window that
// closes with another text needs that text in the list.
N5wButtonWithText* FindExit() {
    for (const char* text : {"Close", "Go on", "Hang up"}) // somebody may be on the phone
        if (N5wButtonWithText* const exit = FindButton(&Windows(), text))
            return exit;
    return nullptr;
}

} // namespace

// Pictures of everything, for each size of the screen.
TEST(FlightMenu, LeavesTheFightInSight) {
    for (const auto& [width, height] : {std::pair{800, 600}, {1024, 768}, {1600, 1200}}) {
        SetScreen(width, height);
        const auto look = [&, size = std::to_string(width)](Player& player) {
            Hands hands(player);
            Begin(player);
            // A chosen enemy alone must not bring up any window.
            hands.Press(Action::SelectEnemy);
            EXPECT_TRUE(FindWindows().empty()) << "nobody has asked for them";
            hands.Press(Action::AutoMouseMode);
            player.Wait(3);
            player.Photograph("drawers_" + size + ".png");
            InjectInput(InputKind::Keyboard, 59, InputPressed); // F1
            player.Wait(3);
            player.Photograph("help_" + size + ".png");
            // Released only after the picture, so the key is held while the help is photographed.
            InjectInput(InputKind::Keyboard, 59, 0);
            player.Wait(2);
            // Left, right, top and bottom in hundredths of the screen: the middle 30 by 30 has to
            // stay free.
            constexpr N5wRectangle sight = {35, 65, 35, 65}, screen = {0, 100, 0, 100};
            const std::vector<Place> windows = FindWindows();
            // Without this the loop below would also pass if no window had opened.
            EXPECT_GE(windows.size(), 5u);
            for (const Place& window : windows) {
                EXPECT_FALSE(Overlap(window.place, sight)) << window.name;
                EXPECT_GE(window.place.left, screen.left) << window.name;
                EXPECT_LE(window.place.right, screen.right) << window.name;
                EXPECT_GE(window.place.top, screen.top) << window.name;
                EXPECT_LE(window.place.bottom, screen.bottom) << window.name;
                for (const Place& other : windows)
                    EXPECT_FALSE(&other != &window && Overlap(window.place, other.place))
                        << window.name << " and " << other.name;
            }
            hands.Press(Action::AutoMouseMode);
            player.Wait(2);
            EXPECT_TRUE(FindWindows().empty());

            // The same key opens the pages and closes them below. In between the right arrow turns
            // to the next page after each picture.
            hands.Press(Action::ShowMissionTasks);
            for (const char* page : {"tasks", "pilot", "mission", "messages"}) {
                player.Wait(2);
                player.Photograph(std::string(page) + "_" + size + ".png");
                player.Press(Player::Right);
            }
            hands.Press(Action::ShowMissionTasks);
            EXPECT_FALSE(GameApp::Get()->IsPaused());

            HudMenu& menu = *GameApp::Get()->hudMenu;
            // The order counts: galaxy opens the map, system and planet only switch its mode, and
            // it is closed after planet. The others open a window of their own that is closed at
            // once.
            const std::pair<const char*, std::function<void()>> pages[] = {
                {"computer", [] { Send(HudCommand::OpenComputer); }},
                {"phone", [] { Send(HudCommand::OpenPhone); }},
                {"galaxy", [] { Send(HudCommand::OpenMap); }},
                {"system", [] { Send(HudCommand::FirstMapMode + 1); }},
                {"planet", [] { Send(HudCommand::FirstMapMode + 2); }},
                {"message",
                 [&] {
                     menu.ShowMessage({"Harbour", "The dock is closed. Wait for the signal.", {}});
                 }},
                {"results", [&] { menu.ShowStatistics(); }}};
            for (const auto& [name, open] : pages) {
                open();
                player.Wait(2);
                player.Photograph(std::string(name) + "_" + size + ".png");
                if (std::string(name) != "galaxy" &&
                    std::string(name) != "system") { // the same window goes on
                    player.Click(*FindExit());
                    continue;
                }
                // Asked for only in the two modes that leave the map open, galaxy and system.
                const auto isArrow = [](N5wWindow& window) { return window.GetName() == "Own place"; };
                EXPECT_TRUE(FindControl<N5wWindow>(&Windows(), isArrow)) << "at where the player is";
            }
            // Had one of the pages stayed open, it would cover the cockpit picture that follows.
            EXPECT_FALSE(menu.IsMenuActive());

            GameApp::Get()->playerShip->SetViewMode(ShipTarn::CockpitView);
            player.Wait(5);
            player.Photograph("cockpit_" + size + ".png");
        };
        EXPECT_EQ(PlayTarn(look, {.again = true}), 0);
    }
}

// Behind a window that time doesn't stop for by itself it would look like a hang.
TEST(FlightMenu, LetsThePlayerReadThatTheGameIsPaused) {
    SetScreen(640, 480);
    const auto pause = [](Player& player) {
        Begin(player);
        const auto countWhite = [] { // above all windows
            // Reads the screen as it is now, without letting the game go on.
            const Picture picture = ReadPicture(DevGetDevice());
            int white = 0;
            // On 640 by 480 this is the top 24 rows and columns 213 to 425. The mask leaves out
            // the alpha, so only pure white counts.
            for (UINT y = 0; y < picture.height / 20; ++y)
                for (UINT x = picture.width / 3; x < picture.width * 2 / 3; ++x)
                    white += (picture.At(x, y) & 0xFFFFFF) == 0xFFFFFF;
            return white;
        };
        for (const int window : {HudCommand::OpenPhone, HudCommand::OpenMap}) {
            Send(window);
            Hands(player).Press(Action::Pause);
            player.Photograph("paused_" + std::to_string(window) + ".png");
            EXPECT_GT(countWhite(), 50) << window;
            // Takes the pause back before the window is closed, so the next round starts with a
            // game that runs.
            Hands(player).Press(Action::Pause);
            player.Click(*FindExit());
        }
        Send(HudCommand::OpenInfo);
        player.Wait(2);
        EXPECT_TRUE(GameApp::Get()->IsPaused());
        // This window stops the time by itself, so the notice must not appear although the game is
        // paused.
        EXPECT_EQ(countWhite(), 0) << "another key closes it";
    };
    EXPECT_EQ(PlayTarn(pause, {.again = true}), 0);
}

// A ship that is destroyed leaves the world later than the list of targets.
TEST(FlightMenu, ListsNobodyWhoIsDestroyed) {
    SetScreen(800, 600);
    const auto look = [](Player& player) {
        Begin(player);
        Hands(player).Press(Action::AutoMouseMode);
        player.Wait(2);
        const HudMenu& menu = *GameApp::Get()->hudMenu;
        // There has to be one target at first, or the empty list at the end would prove nothing.
        EXPECT_EQ(menu.GetTargets().size(), 1u);
        GameApp::Get()->vm->RunString("scenario.findObject('Intruder').kill();");
        player.Wait(2);
        Send(HudCommand::FirstCategory + 1);
        EXPECT_TRUE(menu.GetTargets().empty());
    };
    EXPECT_EQ(PlayTarn(look, {.again = true}), 0);
}

// The mouse moves on between the click and the next picture.
TEST(FlightMenu, HasTheKeysWhenADrawerHasOpenedIt) {
    SetScreen(800, 600);
    const auto look = [](Player& player) {
        Begin(player);
        Hands(player).Press(Action::AutoMouseMode);
        player.Wait(40);
        N5wSystem* const system = GameApp::Get()->hudMenu->GetSystem();
        const auto opens = [](N5wControl& control) { return control.command == HudCommand::OpenInfo; };
        // Found by its command, so the text on the button may change.
        const auto* const button = FindControl<N5wControl>(system, opens);
        ASSERT_TRUE(button);
        const N5wPoint corner = button->GetScreenPosition();
        // The middle of the button, from its corner on the screen and half its size.
        player.PointAt(corner.x + button->GetRectangle().Width() / 2,
                       corner.y + button->GetRectangle().Height() / 2);
        // Press, release and a movement are handed straight to the system with no frame in
        // between. The movement must not take the keys away from the window that the click has
        // opened.
        for (const std::uint32_t type : {std::uint32_t(MousePressed), 0u, std::uint32_t(MouseX)})
            system->inputCallback(type, 0, 0.1f, system);
        ASSERT_TRUE(N5wGetFocus());
        EXPECT_EQ(N5wGetFocus()->GetName(), "Player_Menu");
    };
    EXPECT_EQ(PlayTarn(look, {.again = true}), 0);
}

// Somebody in the phone book is called, and answered, with nothing but the mouse.
TEST(FlightMenu, CallsWhomThePlayerChooses) {
    SetScreen(1024, 768);
    const auto call = [](Player& player) {
        Begin(player);
        PlayerClient& phone = *GameApp::Get()->phone;
        // Somebody calls the player first; the mouse mode is switched on while that call waits.
        player.WaitUntil([&] { return phone.GetLine() == Client::Line::Called; });
        Hands(player).Press(Action::AutoMouseMode);
        player.Wait(3);
        player.Photograph("call_between_drawers.png");
        player.Type("9");
        std::string taken;
        // Chooses the first row of the list and presses the button, which must be disabled until a
        // row is chosen. It serves both the phone book and the answers. A failed ASSERT leaves
        // just this function, and the test goes on after it.
        const auto take = [&](const char* button) { // the first row
            player.Wait(3);
            auto* const list = FindControl<N5wListBox>(&Windows(), [](N5wListBox&) { return true; });
            ASSERT_TRUE(list);
            ASSERT_TRUE(FindButton(&Windows(), button));
            EXPECT_TRUE(FindButton(&Windows(), button)->state & N5wgWindow::Disabled) << "nothing is chosen";
            const N5wPoint corner = list->GetScreenPosition();
            player.Click(corner.x + 5, corner.y + 2);
            // Read before the button is pressed, since the list may be gone or filled anew
            // afterwards.
            taken = list->GetSelectedText();
            player.Click(*FindButton(&Windows(), button));
        };
        ASSERT_TRUE(FindButton(&Windows(), "Call"));
        // This button opens the phone book; take then presses the one with the same text that
        // belongs to the list.
        player.Click(*FindButton(&Windows(), "Call"));
        take("Call");
        player.WaitUntil([&] { return phone.GetLine() == Client::Line::Connected; });
        // The partner has to be the one whose row was clicked, not just anybody who picks up.
        EXPECT_EQ(std::string(phone.GetPartner()->persona.phone), taken);
        player.WaitUntil([&] { return !phone.GetAnswers().empty(); });
        // Kept now, because it is looked for in the conversation once it has been given. The check
        // avoids reading from an empty list.
        const N5String answer = phone.GetAnswers().empty() ? N5String() : phone.GetAnswers()[0];
        player.Wait(3);
        player.Photograph("phone_answers.png");
        IDirect3DTexture9* const head = GameApp::Get()->playerShip->caller.GetPicture();
        ASSERT_TRUE(head);
        // Out of 255. A head that isn't drawn, or is drawn without light, would leave the middle
        // near black.
        EXPECT_GT(GetMiddleLight(ReadPicture(DevGetDevice(), head)), 80) << "the middle of a face is lit";
        take("Answer");
        // Both must match: a line of the player's own, with the text of the answer that stood
        // first.
        player.WaitUntil([&] {
            return std::ranges::any_of(phone.GetConversation(),
                                       [&](const auto& line) { return line.mine && line.text == answer; });
        });
        player.WaitUntil([&] { return phone.GetLine() == Client::Line::Idle; });
        player.Wait(3);
        EXPECT_FALSE(GameApp::Get()->hudMenu->IsMenuActive()) << "the talk is over, and its window closes";
        Hands(player).Press(Action::AutoMouseMode);
        player.Wait(2);
        EXPECT_TRUE(FindWindows().empty()) << "he steers again";
        EXPECT_TRUE(GameApp::Get()->playerShip->UsesMouseSteering());
    };
    EXPECT_EQ(PlayTarn(call, {.again = true}), 0);
}

// He clicks on a row that he has read, whoever has come nearer meanwhile.
TEST(FlightMenu, KeepsTheTargetsInOrderWhileThePanelIsOpen) {
    SetScreen(800, 600);
    const auto look = [](Player& player) {
        Begin(player);
        GameApp& game = *GameApp::Get();
        const auto listGates = [&] {
            Send(HudCommand::FirstCategory + 4);
            player.Wait(2);
            std::vector<std::string> names;
            // A row is a distance, two spaces and a name. The distance changes with each move and
            // would spoil the comparison, so only the part from the spaces on is kept. A row
            // without two spaces in a row would make substr throw.
            for (const HudMenu::Row& row : game.hudMenu->GetTargets())
                names.push_back(row.text.substr(row.text.find("  "))); // behind the distance
            return names;
        };
        Hands(player).Press(Action::AutoMouseMode);
        const std::vector<std::string> before = listGates();
        // A single gate would be in order whatever happens.
        ASSERT_GE(before.size(), 2u);
        // Puts the ship close to one gate, so the order by distance is no longer the one listed
        // before.
        game.vm->RunString("scenario.playerShip.position = scenario.findObject('Moon Gate').position +"
                           " vector(0, 0, 3000);");
        // Goes to another category and back, so the gates are asked for anew while the panel stays
        // open.
        Send(HudCommand::FirstCategory);
        player.Wait(2);
        EXPECT_EQ(listGates(), before);
        // Closes the panel and opens it again, which gives up the kept order. That the list then
        // differs also shows that the jump did change the distances, without which the equal lists
        // above would mean nothing.
        Hands(player).Press(Action::AutoMouseMode);
        Hands(player).Press(Action::AutoMouseMode);
        EXPECT_NE(listGates(), before) << "the nearest come first again";
    };
    EXPECT_EQ(PlayTarn(look, {.again = true}), 0);
}
