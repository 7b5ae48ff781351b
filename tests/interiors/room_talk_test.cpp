/*
 * Plays talks with people in the harbour's bar, from the click on a person to the moment the
 * player has his camera and buttons back. Scripts put the people and their dialogues into the
 * scenario. The tests then answer by mouse and key, or interfere by adding phrases and removing
 * speakers, a film or the whole harbour. What was said is read from the text controls of the
 * interior menu and from the pager's history. What the player may do is read from the camera's
 * control, the buttons and the state of the game.
 */
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "people/dialog.h"
#include "tests/interiors/harbour.h"

namespace {

constexpr char Quiet[] = "Missions/Saves/Deathmatch.n5c"; // nobody calls the player

// Needs a running mission, but no room, so it still works after the harbour is gone.
CharactersEnum& People() { return *TheGame().scenario->GetMission()->characters; }
// Must be called only while the player is in a room, since both pointers are followed unchecked.
InteriorRoom& Room() { return *TheGame().GetCurrentInterior()->GetCurrentRoom(); }
bool IsTalking() { return People().FindDialog() != nullptr; }

// Compares the whole text of a control, so a part of a line doesn't count.
bool IsWritten(const char* words) {
    return FindControl<N5wText>(TheGame().interiorMenu->GetSystem(),
                                [&](N5wText& text) { return text.GetText() == words; });
}

// Somebody at the counter. Any model will do.
void PutIntoBar(const char* name) {
    // Each answer names the entry that follows it. From '__default' the way leads through 'yes' to
    // 'more', which offers the same two answers in the opposite order, and 'no' ends the talk
    // because it has no answers. Entries of 'Player' give the words shown in the list of answers.
    TheGame().vm->RunString(
        "with (scenario.addCharacter('" + std::string(name) +
        "')) {\n"
        "model = 'Models/Missile/Missile.n5t'; position = vector(-0.3, -1.2, 0);\n"
        "targetPoint = vector(-0.2, 1.2, 1.6); focusPoint = vector(-0.3, -1.2, 1.5);\n"
        "location = 'Harbour_Bar';\n"
        "dialog = { '__default' => { 'text' => 'Thirsty?', 'answers' => { { 'name' => 'yes' }, "
        "{ 'name' => 'no' } } },\n"
        "'yes' => { 'character' => 'Player', 'text' => 'Always.', 'answers' => { 'event' => "
        "'Drunk', { 'name' => 'more' } } },\n"
        "'more' => { 'text' => 'Another one?', 'sound' => 'nobody/recorded/this.wav', 'answers' "
        "=> { { 'name' => 'no' }, { 'name' => 'yes' } } },\n"
        "'no' => { 'character' => 'Player', 'text' => 'I have to fly.' } };\n}");
}

void ClickPerson(Player& player, const char* name) {
    // Works out where the person appears on the screen, in percent. The position is moved into
    // view space, scaled by the projection and divided by the depth, which gives -1 to 1 across
    // the picture. A result of 0.5 to the right and 0.5 up becomes 75 and 25, because the screen
    // counts downwards. The person has to be in front of the camera.
    const RoomPeople::Person* person = Room().people.Find(*People().Find(name));
    // A failed ASSERT leaves this function but not the test that called it.
    ASSERT_TRUE(person);
    const N5mMatrix projection = Room().GetProjection();
    N5mVector seen = person->character.persona.position;
    seen.TransformPointSelf(Room().GetViewMatrix());
    player.Click(50 + 50 * seen.x * projection.x.x / seen.z, 50 - 50 * seen.y * projection.y.y / seen.z);
}

} // namespace

// Click somebody, answer by mouse and by key, and stand where you stood before.
TEST(RoomTalk, GoesThroughADialogue) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player, Quiet);
                  auto* const harbour = new Harbour(TheGame());
                  PutIntoBar("Barkeeper");
                  harbour->GoToRoom(1, 1, true);
                  WaitForRoom(player, "Harbour_Bar");
                  player.Photograph("bar_person.png");
                  // Kept to compare with later: the player counts as back when the eye is within
                  // 0.01 of this place.
                  const N5mVector entrance = Room().camera.eye;
                  const auto isBack = [&] { return (Room().camera.eye - entrance).Length() < 0.01f; };
                  // The script notes who was clicked, which shows that missions hear of the click
                  // as well.
                  TheGame().vm->RunString(
                      "who = 0; on event(e: 'type' => 'CharacterClicked') { who = e.character.name; }");
                  for (int clicks = 0; clicks < 10 && !IsTalking(); ++clicks) {
                      ClickPerson(player, "Barkeeper"); // forgotten when the next picture takes too long
                      player.Wait(10);
                  }
                  EXPECT_EQ(TheGame().vm->Variable("who").GetString(), "Barkeeper");
                  player.Wait(40);
                  player.Photograph("talk.png");
                  // During a talk the player can't turn the camera, and the room's own buttons are
                  // gone.
                  EXPECT_EQ(Room().camera.control, 0);
                  EXPECT_FALSE(isBack());
                  EXPECT_FALSE(FindButton(TheGame().interiorMenu->GetSystem(), "Take off"));

                  EXPECT_TRUE(IsWritten("Thirsty?"));
                  player.Press(2); // "1": yes
                  // His own line 'Always.' comes first, and the next question can be answered only
                  // after that.
                  player.WaitUntil([] { return People().FindDialog()->MayBeAnswered(); });
                  player.Wait(5);
                  player.Photograph("talk_more.png");
                  for (const std::string& line : TheGame().scenario->pager.GetHistory())
                      EXPECT_FALSE(line.starts_with("Not before the film is over"))
                          << "the key means nothing else";
                  N5wListBox* const answers =
                      FindControl<N5wListBox>(TheGame().interiorMenu->GetSystem(), [](N5wListBox& list) {
                          // The command tells the list of answers from other list boxes in the
                          // same menu.
                          return list.command == TalkWindow::ChooseCommand;
                      });
                  ASSERT_TRUE(answers);
                  // 'more' names 'no' first, yet 'no' stays second, where it stood under the first
                  // question. A player who has learned the numbers doesn't choose the wrong one.
                  EXPECT_EQ(answers->GetItem(1)->text, "2. I have to fly.") << "as before";
                  const N5wPoint corner = answers->GetScreenPosition();
                  // The offset from the corner of the list falls into its second row.
                  player.Click(corner.x + 8, corner.y + 3.6f); // no
                  player.WaitUntil([] { return !IsTalking(); });
                  // The talk is over now, so the key has no answer to choose, and it must not
                  // reach the ship's controls either.
                  player.Press(2); // as if there were more to say
                  player.Wait(5);
                  for (const std::string& line : TheGame().scenario->pager.GetHistory())
                      EXPECT_FALSE(line.starts_with("You can't do that")) << "he didn't mean the ship";
                  EXPECT_EQ(Room().camera.control, RoomCamera::Turns);
                  EXPECT_TRUE(isBack());
                  EXPECT_TRUE(FindButton(TheGame().interiorMenu->GetSystem(), "Take off"));

                  // Begins the talk without a first line, which leaves time to see whether the
                  // window still shows old words. It has to be ended by hand before the camera
                  // returns.
                  Room().talk.BeginDialog(*People().Find("Barkeeper")); // who takes his pose before he speaks
                  EXPECT_FALSE(IsWritten("I have to fly.")) << "that was said in the last talk";
                  Room().talk.EndDialog();
                  player.WaitUntil(isBack);

                  // Moves the eye away within the room. The button of the room he is already in
                  // has to bring it back at once, so there is no waiting before the check.
                  Room().camera.GoTo({0, 1, 1.6f}); // to something
                  player.Click(*FindButton(TheGame().interiorMenu->GetSystem(), "The Last Airlock"));
                  EXPECT_TRUE(isBack());
              }),
              0);
}

// Whatever ends a line that is heard, the next one follows. Who leaves in a hurry sees clearly outside.
TEST(RoomTalk, GoesOnWhenALineIsCutOff) {
    EXPECT_EQ(
        PlayTarn([](Player& player) {
            StartGame(player, Quiet);
            GameApp& game = TheGame();
            auto* const harbour = new Harbour(game);
            PutIntoBar("Barkeeper");
            // Replaces the dialogue from PutIntoBar. 'Wait.' has a single answer and so leads on
            // by itself to the line of a second person, after which there is a real choice between
            // 'a' and 'b'. The phrases are for say, which puts words in between.
            game.vm->RunString(
                "with (scenario.Barkeeper) { phrases = { 'oh' => { { 'Oh!', 'nobody/recorded/this.wav' } },"
                "    'well' => { { 'Well...' } } };"
                "dialog = { '__default' => { 'text' => 'Wait.', 'sound' => 'nobody/recorded/this.wav',"
                "    'answers' => { { 'name' => 'guest' } } },"
                "'guest' => { 'character' => 'Guest', 'text' => 'Me, too.', 'sound' => 'nor/this.wav',"
                "    'answers' => { { 'name' => 'a' }, { 'name' => 'b' } } },"
                "'a' => { 'text' => 'Yes.' }, 'b' => { 'text' => 'No.' } }; }"
                "scenario.addCharacter('Guest'); scenario.Barkeeper.firstName = 'Nell';");
            harbour->GoToRoom(1, 1, true);
            WaitForRoom(player, "Harbour_Bar");
            Room().talk.TalkTo(*People().Find("Barkeeper"));
            // Looks for a complete line in the pager. The barkeeper's lines begin with his first
            // name, while the guest has none and his words stand alone.
            const auto says = [&](const char* text) {
                const auto& history = game.scenario->pager.GetHistory();
                return std::ranges::find(history, text) != history.end();
            };
            player.WaitUntil([&] { return says("Nell: Wait."); });
            // Both are said while 'Wait.' is still the current line. The first may cut it off, but
            // the second has to queue behind the first.
            game.vm->RunString("scenario.Barkeeper.say('well'); scenario.Barkeeper.say('oh');");
            player.WaitUntil([&] { return says("Nell: Well..."); });
            player.Wait(3);
            EXPECT_FALSE(says("Nell: Oh!")) << "nobody could read what came before it";
            // The dialogue goes on after both phrases are through, hence the longer limit. By then
            // 'Oh!' must have had its turn.
            player.WaitUntil([&] { return says("Me, too."); }, 30);
            EXPECT_TRUE(says("Nell: Oh!"));
            // The speaker disappears in the middle of his line. The dialogue must not wait for
            // him, but reach its choice within the short limit.
            People().Remove(*People().Find("Guest"));
            player.WaitUntil([] { return People().FindDialog()->IsWaitingForAnswer(); }, 2);
            EXPECT_TRUE(People().FindDialog()->IsWaitingForAnswer());

            People().FindDialog()->End();
            // Take off is missing during a talk, so the room gets a moment to bring it back before
            // the button is looked for.
            player.Wait();
            player.Click(*FindButton(game.interiorMenu->GetSystem(), "Take off"));
            player.WaitUntil([&] { return !game.GetCurrentInterior(); });
            EXPECT_EQ(game.vm->Variable("blur").GetNumber(), 1);
        }),
        0);
}

// A click and the phone's key lead from line to line, never past a choice, and Escape out of the talk. Of
// whom a task speaks, his name stands over his head.
TEST(RoomTalk, GoesOnWhenALineWasRead) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player, Quiet);
                  GameApp& game = TheGame();
                  auto* const harbour = new Harbour(game);
                  PutIntoBar("Barkeeper");
                  // Here 'One.' leads to 'Two.' by its single answer, and 'Two.' ends in a choice.
                  // The task contains the first name Gus, which is what puts his name over his
                  // head in the picture.
                  game.vm->RunString(
                      "with (scenario.Barkeeper) { firstName = 'Gus'; lastName = 'Orme';"
                      "phrases = { 'three' => { { 'Three.', 'Sound/Radio/WayDown1.ogg' } },"
                      "    'four' => { { 'Four.', 'Sound/Radio/WayDown1.ogg' } } };"
                      "dialog = { '__default' => { 'text' => 'One.', 'sound' => 'Sound/Radio/WayDown1.ogg',"
                      "    'answers' => { { 'name' => 'two' } } },"
                      "'two' => { 'text' => 'Two.', 'sound' => 'Sound/Radio/WayDown1.ogg',"
                      "    'answers' => { { 'name' => 'a' }, { 'name' => 'b' } } },"
                      "'a' => { 'text' => 'Yes.' }, 'b' => { 'text' => 'No.' } }; }"
                      "scenario.mission.tasks.add('Have a drink with Gus.', true, true, true);");
                  harbour->GoToRoom(1, 1, true);
                  WaitForRoom(player, "Harbour_Bar");
                  player.Wait(5);
                  player.Photograph("bar_wanted.png");
                  Room().talk.TalkTo(*People().Find("Barkeeper"));
                  // A click before the line may be interrupted would prove nothing, so the test
                  // waits for that and not just for the talk.
                  player.WaitUntil([] { return IsTalking() && People().FindDialog()->MayBeInterrupted(); });
                  EXPECT_TRUE(IsWritten("One."));
                  player.Click(50, 80); // on the window with his words
                  player.WaitUntil([] { return IsWritten("Two."); }, 2);
                  EXPECT_TRUE(IsWritten("Two."));
                  const auto waits = [] { return People().FindDialog()->IsWaitingForAnswer(); };
                  // 'Two.' is still being spoken, and its choice opens only afterwards.
                  EXPECT_FALSE(waits());
                  // 'Three.' may cut off 'Two.', but 'Four.' has to wait until 'Three.' is over.
                  game.vm->RunString("scenario.Barkeeper.say('three'); scenario.Barkeeper.say('four');");
                  player.WaitUntil([] { return IsWritten("Three."); }, 2);
                  player.Wait(3);
                  EXPECT_TRUE(IsWritten("Three.")) << "the first is heard to its end, too";
                  constexpr int phoneKey = 36;
                  // A single press has to bring the talk to its open choice, past the phrases that
                  // were put in between.
                  player.Press(phoneKey);
                  player.WaitUntil(waits, 2);
                  EXPECT_TRUE(waits());
                  // These three inputs move a line along, but at an open choice they must leave it
                  // open. Otherwise an impatient player would answer without having read the
                  // question.
                  player.Press(Player::Space); // to hear the rest sooner
                  player.Click(50, 30);
                  player.Press(phoneKey);
                  EXPECT_TRUE(waits()) << "nothing was chosen";
                  player.Press(Player::Escape); // he has heard enough
                  player.WaitUntil([] { return !IsTalking(); });
                  // Escape was used up by the talk and must not open the game's menu as well.
                  EXPECT_FALSE(game.menu);
              }),
              0);
}

// Whatever goes away in the middle of a talk: the player can go on.
TEST(RoomTalk, LetsThePlayerGoWhenSomethingIsMissing) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player, Quiet);
                  GameApp& game = TheGame();
                  auto* const harbour = new Harbour(game);
                  PutIntoBar("Barkeeper");
                  harbour->GoToRoom(1, 1, true);
                  WaitForRoom(player, "Harbour_Bar");
                  Room().talk.TalkTo(*People().Find("Barkeeper"));
                  player.WaitUntil(IsTalking);
                  // Takes the partner away while his dialogue is running. The talk has to end by
                  // itself and give the camera back.
                  People().Remove(*People().Find("Barkeeper"));
                  player.WaitUntil([] { return !IsTalking(); });
                  player.Wait(3);
                  EXPECT_EQ(Room().camera.control, RoomCamera::Turns);
                  EXPECT_FALSE(game.IsCutScene());

                  // The last argument of playFilm comes back as the name in the event. A film that
                  // can't be loaded has to report its end too, or a script would wait for it for
                  // ever.
                  game.vm->RunString(
                      "seen = 0; on event('type' => 'RoomFilmFinished', 'name' => 'gone') { seen = 1; }\n"
                      "scenario.room.playFilm('no/such/film.N5A', '', '', '', 'gone');");
                  player.WaitUntil([&] { return game.vm->GetGlobalTable().Member("seen").GetNumber() == 1; });
                  EXPECT_TRUE(Room().IsFree());
                  game.vm->RunString("scenario.room.playFilm('Anim/idle.N5A', '', '', '', 'gone');");
                  EXPECT_FALSE(game.CanSave()); // who waits for its end would never hear of it
                  // Skipping ends the film at once, so saving is possible again without any wait.
                  Room().Skip();
                  EXPECT_TRUE(game.CanSave());

                  // Both stand at the same place at first, and the script below moves the Waiter
                  // aside so that the click meets the Thief.
                  PutIntoBar("Thief");
                  PutIntoBar("Waiter");
                  // The handler deletes the person whose click is just being reported. What runs
                  // after the event must not go on with whoever has moved up in the list.
                  game.vm->RunString("scenario.Waiter.position = vector(1.5, -1.2, 0); seen = 0;"
                                     "on event('type' => 'CharacterClicked', 'characterName' => 'Thief') {"
                                     " scenario.deleteCharacter('Thief'); seen = 2; }");
                  ClickPerson(player, "Thief");
                  player.WaitUntil([&] { return game.vm->GetGlobalTable().Member("seen").GetNumber() == 2; });
                  player.Wait(5);
                  EXPECT_FALSE(IsTalking()) << "the waiter has his place in the list now";
                  Room().talk.TalkTo(*People().Find("Waiter"));
                  player.WaitUntil(IsTalking);
                  // Removes the harbour in the middle of a talk. From here on neither the pointer
                  // nor Room() may be used, and the checks go through the game instead.
                  game.RemoveTask(harbour); // a war, perhaps
                  player.Wait(10);
                  player.Photograph("bar_destroyed.png");
                  EXPECT_FALSE(IsTalking());
                  EXPECT_FALSE(game.GetCurrentInterior());
                  EXPECT_FALSE(game.IsCutScene());
                  EXPECT_TRUE(game.playerShip->IsSteeredByMouse());
              }),
              0);
}
