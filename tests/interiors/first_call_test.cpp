/*
 * Plays the first phone call from its ringing to its end, then a second one that is cut short by
 * the loss of the ship. The script runs inside the game that PlayTarn starts, and each step waits
 * for a state of the phone before it presses the next key, since speech takes its own time.
 * Pictures are taken on the way; PlayTarn must return 0 at the end.
 */
#include "ai/ai_ship.h"
#include "engine/script/vm.h"
#include "people/characters.h"
#include "people/phone.h"
#include "tests/interiors/enterable.h"
#include "tests/support/pilot.h"

// The first flight: the harbour calls, the player answers and takes the job.
TEST(FirstCall, IsAnsweredWithKeys) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  Begin(player);
                  const PlayerClient& phone = *GameApp::Get()->phone;
                  player.WaitUntil([&] { return phone.GetLine() == Client::Line::Called; });
                  player.Wait(2);
                  player.Photograph("call_comes.png");
                  Hands(player).Press(Action::Phone);
                  ASSERT_EQ(phone.GetLine(), Client::Line::Connected);
                  player.Wait(3);
                  player.Photograph("call_speaks.png");
                  player.WaitUntil([&] { return phone.GetAnswers().size() == 3; });
                  player.Wait(2);
                  player.Photograph("call_answers.png");
                  // The autopilot needs a target, so one is selected first. Its key is also the
                  // number of an answer: the ship must get a task while the three answers stay
                  // open.
                  Hands(player).Press(Action::SelectEnemy);
                  Hands(player).Press(Action::AutopilotFlyToObject);
                  EXPECT_GT(GameApp::Get()->playerShip->GetAI().GetTaskCount(), 0);
                  EXPECT_EQ(phone.GetAnswers().size(), 3u) << "2 is the autopilot's";
                  player.WaitUntil([&] { return phone.MayBeAnswered(); });
                  // The open list of rooms could take number keys as well. The typed 7 must reach
                  // the phone nevertheless, which the last line of the conversation proves.
                  auto* const deck = new Harbour(*GameApp::Get()); // where the list of rooms is open
                  ASSERT_TRUE(deck->Enter());
                  player.Type("7"); // on my way
                  player.WaitUntil(
                      [&] { return phone.GetConversation().back().text == "Good hunting, pilot."; });
                  player.Wait(2);
                  player.Photograph("call_ends.png");
                  GameApp::Get()->RemoveTask(deck);
                  player.WaitUntil([&] { return phone.GetLine() == Client::Line::Idle; });
                  EXPECT_TRUE(phone.GetConversation().empty()) << "it would be read again in the next call";

                  GameApp::Get()->phone->Call("Terna harbour");
                  ASSERT_NE(phone.GetLine(), Client::Line::Idle);
                  GameApp::Get()->playerShip->Explode();
                  EXPECT_EQ(phone.GetLine(), Client::Line::Idle) << "nobody talks to a wreck";
                  // Starts a call from the other side, by script, after the ship was lost. The
                  // line must stay idle here too.
                  GameApp::Get()->vm->RunString("scenario.Mara.dial(scenario.Player);");
                  EXPECT_EQ(phone.GetLine(), Client::Line::Idle) << "nor calls it";
              }),
              0);
}
