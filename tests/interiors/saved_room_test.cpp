/*
 * Checks that a visit survives saving and loading. The first two tests play twice: one run brings
 * about a state and saves it, and a second run starts with a load command and looks for the same
 * state. The last test needs no saved game and lets a mission send the ship to a dock. Blur can't
 * be read from the game here, so it is measured in the picture itself.
 */
#include "app/loading_screen.h"
#include "engine/script/storage.h"
#include "ships/ship_docking.h"
#include "tests/interiors/harbour.h"

// How sharp the picture is below all texts.
static double MeasureEdges(Player& player) {
    // Adds up how much the middle colour byte differs between neighbouring pixels in the lower
    // half. The values 10, 200, 10 add 380, while a blurred 80, 100, 80 adds 40. The sum depends
    // on the size and content of the picture, so it is good only for comparing the same view.
    player.Wait(3);
    const Picture picture = ReadPicture(DevGetDevice());
    double edges = 0;
    for (std::size_t i = picture.pixels.size() / 2; i < picture.pixels.size(); ++i)
        edges += std::abs(int(picture.pixels[i] >> 8 & 255) - int(picture.pixels[i - 1] >> 8 & 255));
    return edges;
}

// The program ends in between.
TEST(Rooms, AreFoundAgainInSavedGames) {
    // Lives outside both runs, so the second one can compare with what the first has measured.
    double sharp = 0;
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  StartGame(player);
                  GameApp& game = TheGame();
                  game.SetInnerObjectByName("Harbour");
                  ASSERT_TRUE(game.GetCurrentInterior());
                  // The harbour is entered by name and not made by the test, unlike in the tests
                  // that create a Harbour.
                  game.GetCurrentInterior()->EnterRoomByName("Bar", true, false);
                  WaitForRoom(player, "Harbour_Bar");
                  sharp = MeasureEdges(player);
                  game.vm->RunString("scenario.room.focusDistance = 200; scenario.room.focusDepth = 1;");
                  // The blur has to cost more than a fifth of the edges: from 1000 the sum must
                  // fall below 800.
                  EXPECT_LT(MeasureEdges(player), 0.8 * sharp);
                  // The first call animates the room and the second plays a film that goes round,
                  // so both are under way when the game is saved.
                  game.vm->RunString("scenario.room.play('Anim/idle.N5A', '');"
                                     "scenario.room.playFilm('Anim/idle.N5A', '', '', '', 'Round', 1);");
                  game.SaveGame({.name = "Inside"});
              }),
              0);
    EXPECT_EQ(PlayTarn(
                  [&](Player& player) {
                      // Writes the room as a saved game would hold it and looks for the animation
                      // in the text.
                      const auto plays = [] {
                          Storage data;
                          TheGame().GetCurrentInterior()->GetCurrentRoom()->WriteRoomData(data);
                          return data.Text().find("idle.N5A") != std::string::npos;
                      };
                      // The check follows as soon as he is in the room. After the full wait for
                      // the room, the animation might be over.
                      player.WaitUntil([] { return TheGame().IsInRoom(); }, 60);
                      EXPECT_TRUE(plays()) << "a script may be waiting for its end";
                      WaitForRoom(player, "Harbour_Bar");
                      EXPECT_LT(MeasureEdges(player), 0.8 * sharp);
                      player.Photograph("found_again.png");
                      RoomFilm& film = TheGame().GetCurrentInterior()->GetCurrentRoom()->film;
                      EXPECT_TRUE(film.IsPlaying() && !film.WillEnd()) << "it goes round";
                      // A film that goes round doesn't end by itself, so it is stopped before the
                      // test looks for the exit.
                      film.Stop();
                      player.Wait();
                      player.Click(*FindButton(TheGame().interiorMenu->GetSystem(), "Take off"));
                      player.WaitUntil([] { return !TheGame().GetCurrentInterior(); });
                      player.Photograph("left.png");
                  },
                  {.commandLine = "load Inside", .again = true}),
              0);
}

// A script has told him outside, but nothing has opened: free in the dock he would die at the first touch.
TEST(Rooms, HoldShipsInTheirDockThroughSavedGames) {
    // The ship is checked first because this is also asked while a game is still loading.
    const auto isHeld = [] { return TheGame().playerShip && TheGame().playerShip->GetDocking().HoldsShip(); };
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  StartGame(player);
                  TheGame().vm->RunString("scenario.jump('Terna', vector(0, 0, 0), false, 0, 'Harbour');");
                  // The loading screen must be gone as well, so that the script below meets a
                  // finished arrival.
                  player.WaitUntil([&] { return isHeld() && !TheGame().loadingScreen->IsRunning(); }, 60);
                  // Clears the location while the dock still holds the ship. This is the
                  // contradiction that the saved game has to carry over.
                  TheGame().vm->RunString("scenario.setLocation(0);");
                  player.Wait(5);
                  TheGame().SaveGame({.name = "Held"});
              }),
              0);
    EXPECT_EQ(PlayTarn(
                  [&](Player& player) {
                      // Waits for the game and not for the hold, and then a little longer, so a
                      // dock that lets go soon after loading is noticed.
                      player.WaitUntil([] { return TheGame().inGame && !TheGame().loadingScreen->IsRunning(); },
                                       60);
                      player.Wait(5);
                      EXPECT_TRUE(isHeld());
                  },
                  {.commandLine = "load Held", .again = true}),
              0);
}

// Wherever a mission says that the ship is, it rests in the dock.
TEST(Rooms, OpenToWhoeverAMissionTakesThere) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player);
                  GameApp& game = TheGame();
                  game.vm->RunString("scenario.jump('Shards', vector(0, 90000, 0), false, 0, 'The Best');");
                  // Being inside and being docked are separate states, and the ship rests when
                  // both are true.
                  const auto rests = [&] {
                      return game.GetCurrentInterior() && game.playerShip->GetDocking().IsDocked();
                  };
                  player.WaitUntil(rests, 60);
                  // Asserted again after the wait, because the interior is used through its
                  // pointer from here on.
                  ASSERT_TRUE(rests());
                  const auto* const saloon = dynamic_cast<Exterior*>(game.GetCurrentInterior());
                  // The dock may count as reached before the ship is in its place, so the distance
                  // is checked as well.
                  player.WaitUntil([&] {
                      return (game.playerShip->GetPosition() - saloon->GetPosition()).Length() < 300;
                  });
                  // Looked up anew at each call, since the button appears only when the room is
                  // ready.
                  const auto findExit = [&] {
                      return FindButton(game.interiorMenu->GetSystem(), "Take off");
                  };
                  player.WaitUntil([&] { return !game.loadingScreen->IsRunning() && findExit(); }, 60);
                  ASSERT_TRUE(findExit());
                  player.Photograph("arrived.png");
                  player.Click(*findExit());
                  player.WaitUntil([&] { return !game.GetCurrentInterior(); }, 60);
              }),
              0);
}
