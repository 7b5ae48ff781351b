/*
 * Starts the whole program with PlayTarn, plays it by injected mouse and keys, and reads the
 * outcome from GameApp, the render device and the settings. Menus waits for the menu and passes
 * the profiles page before a test goes on. A second PlayTarn with again set builds on the files
 * that are there already, which shows whether a choice has lasted. Menus and windows may be
 * replaced when the picture size changes, so pointers to them are good only until then.
 */
#include "engine/gui/check_box.h"
#include "engine/render/device.h"
#include "game/input/action_bindings.h"
#include "mainmenu/commands.h"
#include "mainmenu/menu.h"
#include "player/ship_tarn.h"
#include "tests/mainmenu/menu_view.h"
#include "tests/support/player.h"
#include "weaponry/weapons.h"

// The real program, played from its start to its end: what needs its devices and lasts until the next start.

namespace {

class Menus : public MenuView {
public:
    // Keeps a reference to the player, so it must not outlive the PlayTarn callback that made it.
    explicit Menus(Player& player)
        : player(player) {
        player.WaitUntil([] { return GameApp::Get()->menu != nullptr; });
        Click("Fly"); // as the player of the last time
    }

    void Click(const std::string& caption) {
        N5wButtonWithText* button = FindButton(caption);
        // A missing button is noted as a failure and the test goes on, so the failures after it
        // may only be its consequence.
        if (!button)
            ADD_FAILURE() << "there is no " << caption;
        else
            player.Click(*button);
    }
    void Go(std::initializer_list<const char*> captions) {
        for (const char* caption : captions)
            Click(caption);
    }
    void ClickRow(int row) { // of the first list
        const N5wPoint place = GetRowPlace(*Find<N5wListBox>(), row);
        player.Click(place.x, place.y);
    }

private:
    // Asked from the app each time, because a new picture size makes a new menu and a kept pointer
    // would be left dangling.
    N5wWindow* GetScreen() override { return GameApp::Get()->menu->GetSystem(); }
    Player& player;
};

enum Key { KeyEscape = 1, KeyJ = 36, KeyK = 37, KeyF6 = 64 };

bool AsksForKey() { return GameApp::Get()->menu->IsWaitingForKey(); }

TEST(Played, AKeyIsRedefinedForGood) {
    const auto keyOf = [](Menus& menus, const char* action) {
        return menus.FindBeside<N5wButtonWithText>(action);
    };
    PlayTarn([&](Player& player) {
        Menus menus(player);
        menus.Go({"Options", "Controls", "Keys"});
        player.Photograph("keys.png");

        player.Click(*keyOf(menus, "Turn left"));
        ASSERT_TRUE(AsksForKey());
        player.Photograph("key_question.png");
        // Escape ends the question without an answer, so the old key must stay.
        player.Press(KeyEscape);
        EXPECT_FALSE(AsksForKey());
        EXPECT_EQ(keyOf(menus, "Turn left")->GetText(), "Left");

        // Two clicks are press, release, press, release with a wait after each. If they take 0.4
        // seconds or more, Escape closes the open question and the round is repeated. In the quick
        // round the second click must not answer the question that the first has raised.
        for (bool isQuick = false; !isQuick;) { // twice, as in other lists: a busy machine needs more tries
            const double begin = ClockSeconds();
            for (const std::uint32_t button : {InputPressed, 0u, InputPressed, 0u}) {
                InjectInput(InputKind::Mouse, 12, button);
                player.Wait();
            }
            isQuick = ClockSeconds() - begin < 0.4;
            if (!isQuick && AsksForKey())
                player.Press(KeyEscape);
        }
        EXPECT_TRUE(AsksForKey());
        player.Press(KeyF6); // belongs to the quick save
        InjectInput(InputKind::Mouse, 0, 40);
        player.Wait(2);
        EXPECT_TRUE(AsksForKey());
        player.Press(KeyK);
        EXPECT_FALSE(AsksForKey());
        EXPECT_EQ(keyOf(menus, "Turn left")->GetText(), "K");

        player.Click(*keyOf(menus, "Turn right")); // takes it away
        player.Press(KeyK);
        // A key serves one action at a time here: K goes to "Turn right", and "Turn left" is left
        // with none.
        EXPECT_EQ(keyOf(menus, "Turn left")->GetText(), "");
        EXPECT_TRUE(menus.Reads("Taken from: Turn left"));

        const N5wPoint key = keyOf(menus, "Turn left")->GetScreenPosition();
        player.Click(key.x + 30, key.y + 1); // for the joystick
        ASSERT_TRUE(AsksForKey());
        player.Photograph("joystick_question.png");
        player.Press(KeyJ);
        EXPECT_EQ(keyOf(menus, "Turn right")->GetText(), "K") << "he was asked for another action";
        player.Press(KeyEscape);

        // Turns the wheel by one notch, 120, at a time until the row is in view, since keyOf finds
        // only what is shown. The cast carries the negative value through an unsigned parameter.
        while (!menus.Reads("Nearest enemy")) {
            InjectInput(InputKind::Mouse, 8, std::uint32_t(-120));
            player.Wait(2);
        }
        player.Click(*keyOf(menus, "Nearest enemy"));
        player.Press(KeyJ);
        EXPECT_TRUE(menus.Sees("J, Ctrl+J"));
        EXPECT_FALSE(menus.Reads("Taken from: Attacking enemy")) << "which has no key of its own";
        for (const Player::Key key : {Player::Down, Player::Down, Player::Down, Player::Enter})
            player.Press(key); // OK
        EXPECT_TRUE(menus.Sees("Keys"));
    });
    PlayTarn(
        [&](Player& player) {
            Menus menus(player);
            menus.Go({"Options", "Controls", "Keys"});
            // Chosen in the first run and confirmed with OK there, so it must have been saved.
            EXPECT_EQ(keyOf(menus, "Turn right")->GetText(), "K");
            player.Click(*keyOf(menus, "Turn left"));
            player.Press(KeyK);
            menus.Click("Defaults"); // not without OK
            EXPECT_FALSE(menus.Reads("Taken from: Turn right")) << "he has got it back";
            EXPECT_EQ(keyOf(menus, "Turn right")->GetText(), "Right");
            // Throws away both the K given to "Turn left" and the defaults after it, so the
            // binding in force is still the one from the first run.
            menus.Click("Cancel");
            EXPECT_EQ(GameApp::Get()->actionBindings->FindKeyForAction(Action::YawRight), KeyK);
            menus.Click("Keys");
            EXPECT_EQ(keyOf(menus, "Turn right")->GetText(), "K");
        },
        {.again = true});
}

TEST(Played, TheMouseComesBackWhereItEntersTheWindow) {
    PlayTarn([](Player& player) {
        Menus menus(player);
        // The events give a place in thousandths of the window. At a width of 1024, 300 means 30
        // in a hundred. At 2048 the picture is 1024 wide between bars of 512: 0.3 * 2048 = 614.4,
        // less 512 leaves 102.4, which is 10 in a hundred of the picture.
        for (const auto& [width, x] : {std::pair{1024, 30.f}, {2048, 10.f}}) { // or between black bars
            GameApp::Get()->window->SetMode(width, 768, false);
            // Starts from another place, so that the cursor can't be right merely because it
            // hasn't moved.
            player.PointAt(10, 10);
            InjectInput(InputKind::Mouse, 20, 300);
            InjectInput(InputKind::Mouse, 24, 900);
            player.Wait(2);
            EXPECT_NEAR(N5wGetCursorPos().x, x, 0.1f);
            EXPECT_NEAR(N5wGetCursorPos().y, 90, 0.1f);
        }
    });
}

UINT GetWidth() {
    UINT width = 0, height = 0;
    // Asks the device for what it draws at, since the settings alone would not prove that the size
    // has changed.
    DevGetBackBufferSize(width, height);
    return width;
}

TEST(Played, ANewPictureSizeStaysWhenThePlayerSaysSo) {
    PlayTarn([](Player& player) {
        Menus menus(player);
        menus.Go({"Options", "Screen"});
        // The clicks below rely on row 1 being this size, so the test stops here if it isn't.
        ASSERT_EQ(menus.Find<N5wListBox>()->GetItem(1)->text, "800 x 600");
        EXPECT_EQ(menus.Find<N5wListBox>()->GetSelectedText(), "1024 x 768");

        // OK alone already switches the picture; the question is then asked at the new size.
        const auto choose = [&] {
            menus.ClickRow(1);
            menus.Click("OK");
            player.Wait(2);
            EXPECT_TRUE(menus.Sees("Keep"));
            EXPECT_EQ(GetWidth(), 800u);
        };
        choose();
        player.Photograph("screen_question.png");
        // Refusing must bring back both the old size and the old selection in the list.
        player.Press(KeyEscape);
        EXPECT_FALSE(menus.Sees("Keep"));
        EXPECT_EQ(GetWidth(), 1024u);
        EXPECT_EQ(menus.Find<N5wListBox>()->GetSelectedText(), "1024 x 768");

        choose();
        menus.Click("Keep");
        player.Wait(2);
        EXPECT_TRUE(menus.Sees("Screen")); // the options page of a new menu
        player.Photograph("options_800.png");
    });
    PlayTarn(
        [](Player& player) {
            Menus menus(player);
            // The kept size must be in force from the start, before the options are opened.
            EXPECT_EQ(GetWidth(), 800u);
            menus.Go({"Options", "Screen"});
            player.Click(*menus.FindBeside<N5wCheckBox>("Full screen"));
            menus.Go({"16 bits", "OK", "Keep"});
            EXPECT_FALSE(DevGetPresentParameters().Windowed);
            // Five, six and five bits make the 16 that were chosen.
            EXPECT_EQ(DevGetPresentParameters().BackBufferFormat, D3DFMT_R5G6B5);
            const std::string profile = GameApp::Get()->profile.GetSettingsPath();
            EXPECT_EQ(ReadProfileString(profile, "Video", "Fullscreen", ""), "1");
            EXPECT_EQ(ReadProfileString(profile, "Video", "ScreenBackBufferDepth", ""), "16");
        },
        {.again = true});
}

// A D3DCOLOR holds alpha, red, green and blue in eight bits each, from the top down: 0xFF408020
// gives 0x80, which is 128.
int GetGreen(D3DCOLOR colour) { return int(colour >> 8 & 0xFF); }

TEST(Played, PagesComeBackWithALostDevice) {
    PlayTarn([](Player& player) {
        Menus menus(player);
        for (const int command :
             {MenuCommand::OpenLoadPage, MenuCommand::OpenOptionsPage, MenuCommand::OpenVideoPage,
              MenuCommand::OpenControlsPage, MenuCommand::OpenKeysPage, MenuCommand::OpenPhysicsPage,
              MenuCommand::OpenAudioPage, MenuCommand::OpenGraphicsPage}) {
            GameApp::Get()->menu->Send(command);
            player.Wait(2);
            const Picture before = ReadPicture(DevGetDevice());
            // The page is photographed before and after the loss, so anything that isn't restored
            // shows as a difference.
            ForceDeviceLoss();
            player.Wait(4);
            const Picture after = ReadPicture(DevGetDevice());
            UINT changed = 0; // more than by the faint waves behind the pages
            for (UINT y = 0; y < before.height; y += 2)
                for (UINT x = 0; x < before.width; x += 2)
                    changed += std::abs(GetGreen(before.At(x, y)) - GetGreen(after.At(x, y))) > 32;
            // Every second pixel is compared in both directions. At 1024 x 768 that makes 196608
            // samples, of which fewer than 3932, or 2 in 100, may differ.
            EXPECT_LT(changed, before.width * before.height / 4 / 50) << command;
        }
    });
}

} // namespace

// Another pilot's picture may have another size: the menu is made anew, and still looks for a planet.
TEST(Played, ThePlanetThatTheCommandLineWantsOutlivesANewScreen) {
    // Laid out before the program starts, so that a second profile with its own picture size can
    // be put in.
    LayOutGame();
    std::filesystem::copy("game/Profiles/Pilot", "game/Profiles/Small",
                          std::filesystem::copy_options::recursive);
    for (const auto& [key, size] : {std::pair{"ScreenWidth", "800"}, {"ScreenHeight", "600"}})
        WriteProfileString("game/Profiles/Small/Settings.ini", "Video", key, size);
    PlayTarn(
        [](Player& player) {
            player.WaitUntil([] { return GameApp::Get()->menu != nullptr; });
            N5wSystem* const pages = GameApp::Get()->menu->GetSystem();
            // Menus can't be used yet: its constructor would click "Fly" before "Small" is chosen.
            auto& pilots = *FindControl<N5wListBox>(pages, [](N5wListBox&) { return true; });
            int row = 0;
            // The null check ends the walk after the last row if the name isn't there.
            while (pilots.GetItem(row) && pilots.GetItem(row)->text != "Small")
                ++row;
            const N5wPoint place = MenuView::GetRowPlace(pilots, row);
            player.Click(place.x, place.y);
            // Its click on "Fly" now starts "Small", whose size brings the new screen.
            Menus menus(player);
            player.WaitUntil([] { return GetWidth() == 800; });
            player.Wait(3);
            // The wish for a planet was given to the first menu and must have been handed on to
            // the new one.
            EXPECT_EQ(GameApp::Get()->menu->loadPageMode, Menu::PlanetTest);

            N5wButtonWithText& options = *menus.FindButton("Options");
            // Takes the pointer to a corner first, so that the state noted next is that of a
            // button that isn't lit.
            player.Click(99, 99);
            const DWORD dark = options.state;
            const N5wPoint corner = options.GetScreenPosition();
            player.PointAt(corner.x + 1, corner.y + 1);
            player.Wait(2);
            EXPECT_NE(options.state, dark);
            player.PointAt(99, 99);
            player.Wait(2);
            EXPECT_NE(options.state, dark) << "Enter would press it";

            menus.Click("Load game");
            // The button stayed lit when the pointer left it, but it must go dark once another
            // page opens.
            EXPECT_EQ(options.state, dark) << "two buttons are lit";
            menus.ClickRow(0);
            menus.Click("Load");
            player.WaitUntil([] { return GameApp::Get()->inGame; }, 60);
            player.Wait(3);
            player.Photograph("planet.png");
            // Stops here without a ship, as the next line goes through the pointer.
            ASSERT_TRUE(GameApp::Get()->playerShip);
            EXPECT_GT(GameApp::Get()->playerShip->GetWeapons().Count(), 0);
        },
        {.commandLine = "planet", .again = true});
}
