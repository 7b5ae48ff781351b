/*
 * Visits rooms aboard a ship and in a harbour, in the running game, and checks that what is in
 * them plays, moves, talks and trades. Scripts bring the player there and enter the rooms, then
 * each test waits for the room before it looks inside. Answers asks the game's script for a state,
 * HasHeard looks through the messages, and CountLit looks at the screen. Conditions that are
 * waited for often act too: they hang up or press a key each time they are asked.
 */
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "tests/interiors/harbour.h"

namespace {

// There has to be an interior with a current room, so this is for use after WaitForRoom.
InteriorRoom& HereInside() { return *TheGame().GetCurrentInterior()->GetCurrentRoom(); }

bool Answers(const std::string& question) {
    // The reply is set to 0 first, so that a yes from an earlier question can't be taken for this
    // one. The script's variable reply is overwritten each time.
    TheGame().vm->RunString("reply = 0; if (" + question + ") reply = 1;");
    return TheGame().vm->Variable("reply").GetNumber() == 1;
}

bool HasHeard(std::string_view words) {
    // The whole history is searched, so words from long before count as well; a test needs words
    // that come only with the event it waits for.
    for (const auto& page : TheGame().scenario->pager.GetHistory())
        if (page.find(words) != std::string_view::npos)
            return true;
    return false;
}

// Of the upper half of the picture, between two parts of its width.
int CountLit(float from, float to) {
    // Every fourth pixel of every fourth row is looked at, from a sixth of the height down to the
    // middle, and the result counts these samples. At 640 x 480, from 0.15 to 0.35 of the width,
    // there are 32 columns and 40 rows, so 1280 at most.
    const Picture picture = ReadPicture(DevGetDevice());
    const auto left = static_cast<UINT>(from * static_cast<float>(picture.width)),
               right = static_cast<UINT>(to * static_cast<float>(picture.width));
    int lit = 0;
    for (UINT y = picture.height / 6; y < picture.height / 2; y += 4)
        for (UINT x = left; x < right; x += 4)
            lit += picture.At(x, y) != 0;
    return lit;
}

void BeginInPeace(Player& player) {
    StartGame(player);
    // The call, the intruder and the timeout would otherwise break into what the tests do.
    TheGame().vm->RunString("scenario.Mara.hangUp(); scenario.findObject('Intruder').delete();"
                            "scenario.findTimeout(515).clear();");
}

} // namespace

// She calls, lamps lead into her hangar, a film shows it, and her captain has rockets for whoever has none.
TEST(RoomsOnTheWay, AreOnBoardOfTheResolute) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  BeginInPeace(player);
                  GameApp& game = TheGame();
                  game.vm->RunString("var ship = scenario.findObject('Resolute');"
                                     "scenario.jump('Terna', ship.position + ship.orientation[0] * 640, 0);");
                  player.Wait(5);
                  player.WaitUntil(
                      [&] { // the harbour has a word with everybody first
                          // Dialogs are hung up each time the condition is asked, because another
                          // may begin before the conference does.
                          game.vm->RunString("if (scenario.inDialog()) scenario.Mara.hangUp();");
                          return Answers("scenario.conferencePlaying()");
                      },
                      60);
                  // A missing file counts as empty and fails here too.
                  EXPECT_GT(ReadWholeText("Sound/Radio/Resolute1.ogg").value_or("").size(), 5000u);
                  player.Photograph("resolute_calls.png");
                  game.vm->RunString(
                      "scenario.playerShip.ai.setTask('Dock', scenario.findObject('Resolute'));");
                  // First the ship has to dock, which may take 150 seconds; only then is there a
                  // room to wait for.
                  player.WaitUntil([] { return Answers("isset scenario.room"); }, 150);
                  WaitForRoom(player, "Resolute_Hangar");
                  EXPECT_TRUE(HereInside().film.IsPlaying());
                  player.Wait(40);
                  player.Photograph("resolute_film.png");
                  // The film is still running after 40 seconds or has ended by itself; after the
                  // key it has to be over either way.
                  player.Press(Player::Space);
                  player.WaitUntil([] { return !HereInside().film.IsPlaying(); });

                  // With a single missile on board, the 8 asked for below can only come from the
                  // captain.
                  game.vm->RunString("scenario.playerShip.weapons.secondary.missiles = 1;"
                                     "scenario.enterInteriorRoom('Bridge');");
                  WaitForRoom(player, "Resolute_Bridge");
                  game.vm->RunString("scenario.initiateDialog(scenario.Vera);");
                  player.WaitUntil([] { return HereInside().talk.IsTalking(); });
                  player.WaitUntil(
                      [&] {
                          // The key is pressed again at each look, as the talk has several steps
                          // before the rockets are handed over.
                          player.Press(Player::Space); // the first answer is the one about rockets
                          return Answers("scenario.playerShip.weapons.secondary.missiles == 8");
                      },
                      60);
                  player.Photograph("resolute_bridge.png");
                  // Now the racks themselves are gone, so the same wish has to be answered with a
                  // refusal.
                  game.vm->RunString("scenario.playerShip.weapons.secondary.remove();"
                                     "trigger event { 'type' => 'Dialog', 'name' => 'RocketsWanted' };");
                  player.WaitUntil([] { return HasHeard("you have no racks"); });
              }),
              0);
}

// Who looks round in the harbour sees things move, and the bookmaker on the counter, who takes a bet.
TEST(RoomsOnTheWay, LiveAtTheHarbour) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  BeginInPeace(player);
                  new Harbour(TheGame());
                  player.Wait(10);
                  for (const auto& [room, thing] : {std::pair{"Hangar", "Cart"}, {"Bar", "Sweeper"}}) {
                      TheGame().vm->RunString(std::string("scenario.enterInteriorRoom('") + room + "');");
                      WaitForRoom(player, std::string("Harbour_") + room);
                      const RoomObject* const moving = HereInside().objects.Find(thing);
                      // A failure leaves the function here, before the missing object's position
                      // is read.
                      ASSERT_TRUE(moving) << thing;
                      const N5mVector before = moving->position;
                      // Any movement of more than half a unit from the first position will do,
                      // whichever way it goes.
                      player.WaitUntil([&] { return (moving->position - before).Length() > 0.5f; });
                      player.Photograph(std::string("harbour_") + thing + ".png");
                  }
                  // The loop ended in the bar, so the hearth and the bookmaker are looked for
                  // there.
                  EXPECT_TRUE(HereInside().objects.Find("Hearth"));
                  player.Click(91, 46);
                  player.WaitUntil([] { return HereInside().talk.IsTalking(); });
                  player.Wait(30);
                  player.Photograph("bookmaker.png");
                  // One sample that isn't zero is enough to fail, so nothing of the room may show
                  // through in this strip.
                  EXPECT_EQ(CountLit(0.15f, 0.35f), 0) << "beside his face the screen is empty";
                  // Each look presses the key once more, until the talk has led to the bet and its
                  // message is in the history.
                  player.WaitUntil([&] {
                      player.Press(Player::Space);
                      return HasHeard("They are off");
                  });
              }),
              0);
}
