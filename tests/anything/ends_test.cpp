/*
 * Ends the running program by window, menu or signal, amid scenes, loading or a video, and checks
 * how it goes down. The last statement of most play functions clears isOver, so a flag still true
 * after PlayTarn shows that play was cut off by the end and did not run out. PlayTarn hands back
 * the exit code, which has to be 0. One test asks for the main menu instead, and there the program
 * lives on.
 */
#include "app/game_start.h"
#include "mainmenu/commands.h"
#include "platform/window.h"
#include "tests/anything/rounds.h"

#include <csignal>

namespace {

// The functions are plain pointers, so the entries capture nothing and reach the game through
// Pilot::Game(). By default SIGTERM and SIGINT would end the whole process, test included, so the
// last two entries need the program to have handlers of its own.
constexpr struct {
    const char* name;
    void (*use)(Player&);
} Ends[] = {
    {"the window is closed", [](Player&) { PostMessage(*Pilot::Game().window, WM_CLOSE); }},
    {"the menu's exit",
     [](Player& player) {
         // The console has to be gone first, or it would take the Escape that is meant to open the
         // menu.
         if (const auto& console = Pilot::Game().console; console && console->IsOpen()) {
             player.Press(console->closeKey); // Escape empties its line
             player.WaitUntil([&] { return !console->IsOpen(); });
         }
         if (!Pilot::Game().menu)
             player.Press(Player::Escape);
         player.WaitUntil([] { return Pilot::Game().menu != nullptr; });
         if (Pilot::Game().menu)
             for (int clicks = 0; clicks < 2; ++clicks) { // it asks about what isn't saved
                 player.Click(*FindButton(Pilot::Game().menu->GetSystem(), "Exit"));
                 std::this_thread::sleep_for(std::chrono::milliseconds(500)); // this is no double click
             }
         else
             player.Photograph("no menu.png");
     }},
    {"a signal", [](Player&) { std::raise(SIGTERM); }},
    {"Control C", [](Player&) { std::raise(SIGINT); }},
};

} // namespace

// Whatever goes on, the program ends when it is asked to, and the next one finds everything whole.
// TARN_ROUNDS=48 tries each end in each scene.
TEST(Ends, AreInOrderFromEverywhere) {
    const Boxes boxes;
    PlayRounds([](int round, const Scene& scene) {
        // The scene changes with each round, the end once per pass through the 24 scenes: round 30
        // plays scene 30 % 24 = 6, the phone, with end 30 / 24 = 1, the menu's exit.
        const auto& end = Ends[std::size_t(round) / std::size(Scenes) % std::size(Ends)];
        SCOPED_TRACE(end.name);
        bool isOver = true;
        EXPECT_EQ(PlayTarn(
                      [&](Player& player) {
                          Pilot pilot(player);
                          pilot.StartNewGame();
                          pilot.Game().SaveGame({.name = "Before"});
                          scene.begin(player);
                          end.use(player);
                          player.Wait(10);
                          isOver = false;
                      },
                      {.again = true}),
                  0);
        EXPECT_TRUE(isOver);
        EXPECT_FALSE(GameApp::Get() || DevGetDevice());
    });
    EXPECT_EQ(boxes.said, "");
}

TEST(Ends, ComeAfterAQuestionWhenThePlayerClosesTheWindowOfAGame) {
    bool asked = false, isOver = true;
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  player.WaitUntil([&] { return pilot.Game().savedAt > 0; }); // as each mission begins
                  pilot.Game().savedAt -= 100;
                  const auto close = [&] {
                      // The 1 sets this close apart from the plain one in Ends, which has to end
                      // the program without a question.
                      PostMessage(*pilot.Game().window, WM_CLOSE, 1);
                      player.Wait(2);
                  };
                  const double begun = ClockSeconds();
                  close();
                  if (ClockSeconds() - begun < 0.2) // else the machine is too busy for a double click
                      close();                      // which asks, and does no more
                  asked = pilot.Game().menu && pilot.Game().menu->GetOpenPage() == Menu::Page::Escape;
                  pilot.Game().menu->Send(MenuCommand::OpenOptionsPageOverGame);
                  // Over the options page the first close must not quit yet, which the check in
                  // the second turn shows. The second close has to end the program before isOver
                  // is cleared. The pauses keep the two from counting as a double click.
                  for (int clicks = 0; clicks < 2; ++clicks) {
                      std::this_thread::sleep_for(std::chrono::milliseconds(500));
                      EXPECT_FALSE(pilot.Game().requests.quit);
                      close();
                  }
                  player.Wait(5);
                  isOver = false;
              }),
              0);
    EXPECT_TRUE(asked);
    EXPECT_TRUE(isOver);
}

// The host has left his session, say. Neither game nor menu would be left.
TEST(Ends, LeadToTheMenuWhateverIsPressedInThatFrame) {
    PlayTarn([](Player& player) {
        Pilot pilot(player);
        for (const bool isInMenu : {true, false}) {
            pilot.StartNewGame();
            if (isInMenu)
                player.Press(Player::Escape);
            EXPECT_EQ(pilot.Game().menu != nullptr, isInMenu);
            // Injected and not pressed through the player, because Press lets the game act on the
            // key before it returns. This way the key and the request wait for the same frame.
            InjectInput(InputKind::Keyboard, Player::Escape, InputPressed);
            pilot.Game().requests.returnToMenu = true;
            player.Wait(5);
            InjectInput(InputKind::Keyboard, Player::Escape, 0);
            player.Wait(5);
            EXPECT_FALSE(pilot.Game().inGame);
            ASSERT_TRUE(pilot.Game().menu);
            EXPECT_FALSE(pilot.Game().menu->IsOverGame());
        }
    });
}

TEST(Ends, AreInOrderWhileAGameLoadsAndInAVideo) {
    const Boxes boxes;
    const std::function<void(Pilot&)> moments[] = {[](Pilot& pilot) {
                                                       // Set before the game starts, so that the signal
                                                       // falls into the loading.
                                                       SetStartListener([](const char* step, double) {
                                                           if (step == std::string("world and mission"))
                                                               std::raise(SIGTERM);
                                                       });
                                                       pilot.StartNewGame();
                                                   },
                                                   [](Pilot&) {
                                                       Pilot::Game().QueueVideo(
                                                           GAME_FOLDER "/Resources/Video/Veldhorn.avi");
                                                       std::raise(SIGINT);
                                                   }};
    for (const auto& begin : moments) {
        bool isOver = true;
        EXPECT_EQ(PlayTarn([&](Player& player) {
                      Pilot pilot(player);
                      begin(pilot);
                      player.Wait(5);
                      isOver = false;
                  }),
                  0);
        // Otherwise the listener would stay for the next moment and could raise its signal there
        // too.
        SetStartListener({});
        EXPECT_TRUE(isOver);
    }
    EXPECT_EQ(boxes.said, "");
}
