/*
 * Starts a game, changes people and rooms by script, enters a bar and looks at who stands there.
 * The first test follows one visit in order: faulty scripts and their messages, a talk with Mara,
 * someone who blocks the view, and her removal in mid-talk. The second checks that guests of
 * another bar face the one they talk to. Both depend on StartGame and WaitForRoom, as people can
 * be looked up in a room only once it is the current one.
 */
#include "interiors/room.h"
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "people/dialog.h"
#include "tests/interiors/harbour.h"

// Those whom every mission knows stand in the bar of the harbour and talk there.
TEST(Guests, StandInTheBarAndTalk) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player);
                  CharactersEnum& people = *TheGame().scenario->GetMission()->characters;
                  // Two mistakes on purpose: the first has a misspelt room, the second a real room
                  // but no model. Both are reported below.
                  TheGame().vm->RunString("scenario.addCharacter('Nobody').location = 'Harbour_Baar';"
                                          "scenario.addCharacter('Ghost').location = 'Harbour_Bar';");
                  testing::internal::CaptureStderr();
                  TheGame().vm->RunString("scenario.Bea.dialogNode = '__again';"
                                          "bar = scenario.findObject('Harbour').room['Bar'].objects;"
                                          "bar.remove('Hearth'); bar.add('Fire', 'Torch:radius=0.4');"
                                          "trigger event({ 'type' => 'ShipChanged' });");
                  player.Wait(2);
                  EXPECT_EQ(people.Find("Bea")->persona.dialogNode, "__again") << "she knows him still";
                  TheGame().vm->RunString("bar.add('Candle', 'Torch:radius=0,1; heigth=1; smoke=0');"
                                          "bar.add('Candle', 'Torhc:smoke=0'); bar.add('Film', 'tv:flim');");
                  auto* const harbour = new Harbour(TheGame());
                  harbour->GoToRoom(1, 1, true);
                  WaitForRoom(player, "Harbour_Bar");
                  // The whole text is compared, so an additional message or another order fails as
                  // well. The number with a comma and the misspelt names each give one line; the
                  // second 'Candle' gives two, one for being there already and one for its unknown
                  // kind.
                  EXPECT_EQ(testing::internal::GetCapturedStderr(),
                            "'radius=0,1; heigth=1; smoke=0': 'radius' should be a number\n"
                            "'radius=0,1; heigth=1; smoke=0': nothing reads 'heigth'\n"
                            "'Candle' is put into Harbour_Bar once more, where it stands already\n"
                            "'Candle' in Harbour_Bar is 'Torhc:smoke=0', which nothing makes\n"
                            "Something in Harbour_Bar is described by 'flim', which no script has set\n"
                            "Nobody is nowhere: there is no room called 'Harbour_Baar'\n"
                            "Ghost has no model: nobody sees him in 'Harbour_Bar'\n");
                  player.Wait(10);
                  player.Photograph("guests.png");
                  InteriorRoom& room = *TheGame().GetCurrentInterior()->GetCurrentRoom();
                  // The script took the hearth away and put a bare fire in its place, as an older
                  // saved game would have it. Entering the room must turn that back into a hearth.
                  EXPECT_TRUE(room.objects.Find("Hearth") && !room.objects.Find("Fire"))
                      << "older saved games have sparks alone";
                  ASSERT_EQ(room.people.GetCount(), 4u); // one of them on a screen
                  people.GetRoom()->TalkTo(*people.Find("Mara"));
                  player.WaitUntil([&] { return people.FindDialog() != nullptr; });
                  RoomPeople::Person* const mara = room.people.Find(*people.Find("Mara"));
                  player.WaitUntil([&] { return !mara->mouth->IsStopped(); });
                  player.Wait(30);
                  player.Photograph("guest_talks.png");
                  RoomPeople::Person* const ilan = room.people.Find(*people.Find("Ilan"));
                  N5mVector& feet = ilan->character.persona.position;
                  feet = mara->character.persona.position;
                  // Moves him from Mara's place 60 percent of the way to the eye: with the eye 5
                  // metres off, he stands 3 metres in front of her. The eye is above the floor, so
                  // this lifts him as well, and z is set back to 0 afterwards.
                  feet += (room.GetCurrentEyePosition() - feet) * 0.6f;
                  feet.z = 0;
                  player.Wait(2);
                  EXPECT_TRUE(mara->isSeen);
                  EXPECT_FALSE(ilan->isSeen) << "he stands before her";
                  // His animation has to go on while he is hidden, or he would appear in an old
                  // pose when he steps aside.
                  ilan->character.animations.SetStateLater("Dialog");
                  player.Wait(2);
                  EXPECT_EQ(ilan->character.animations.GetState(), "Dialog") << "before he is seen again";
                  feet.x += 0.7f;
                  player.Wait(2);
                  EXPECT_TRUE(ilan->isSeen) << "he stands aside";
                  player.WaitUntil([&] { return people.FindDialog()->IsWaitingForAnswer(); });
                  EXPECT_TRUE(mara->mouth->IsStopped());
                  // She leaves while her dialog waits for an answer, which must end the dialog
                  // too. The pointer mara is not used after this.
                  people.Remove(mara->character);
                  player.WaitUntil([&] { return people.FindDialog() == nullptr; });
                  player.Wait(2);
                  EXPECT_TRUE(ilan->isSeen);
              }),
              0);
}

// Whoever sits round a counter may have his back to the door: the player goes to where he sees his face.
TEST(Guests, ShowTheirFacesWhileTheyTalk) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player);
                  const CharactersEnum& all = *TheGame().scenario->GetMission()->characters;
                  for (std::size_t i = 1; i < all.GetCount(); ++i) { // behind the player
                      const Character& one = all.At(i);
                      EXPECT_TRUE(one.GetPhoneName().empty() || FileExists(one.GetHoloModel()))
                          << one.GetPhoneName() << " has no face";
                  }
                  auto* const bar = new Harbour(TheGame(), "The Bottle");
                  bar->EnterRoomByName("Bar", false, true);
                  WaitForRoom(player, "The Bottle_Bar");
                  const InteriorRoom& room = *bar->GetCurrentRoom();
                  // Checked first, because the loop below would pass in an empty room.
                  ASSERT_EQ(room.people.GetCount(), 6u);
                  for (std::size_t i = 0; i < room.people.GetCount(); ++i) {
                      const RoomPeople::Person& guest = room.people[i];
                      const Persona& persona = guest.character.persona;
                      N5mVector ahead;
                      // Turns the model's own forward direction, Y, into the room, which tells
                      // where the guest looks.
                      N5mVector{0, 1, 0}.TransformDirection(ahead, guest.GetPlace());
                      // A guest with a target point looks there, the others at the camera. Height
                      // is dropped, so that a tall or seated person is judged by the direction on
                      // the floor alone.
                      N5mVector way = persona.targetPoint.value_or(room.camera.eye) - persona.position;
                      way.z = 0;
                      EXPECT_LT(way.Length(), 2) << persona.name.CharPtr(); // metres
                      // Divided by the length this is the cosine of the angle between gaze and
                      // way, provided ahead has length 1. More than 0.8 means less than about 37
                      // degrees: a way of {1, 2, 0} and a gaze along Y give 0.89 and pass.
                      EXPECT_GT(way.DotWith(ahead) / way.Length(), 0.8f) << persona.name.CharPtr();
                  }
              }),
              0);
}
