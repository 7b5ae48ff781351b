#include "tests/interiors/harbour.h"

// The program ends in between.
TEST(Rooms, AreFoundAgainInSavedGames) {
    std::string save;
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  StartGame(player);
                  GameApp& game = TheGame();
                  game.SetInnerObjectByName("Harbour");
                  ASSERT_TRUE(game.GetCurrentInterior());
                  game.GetCurrentInterior()->EnterRoomByName("Bar", true, false);
                  WaitForRoom(player, "Harbour_Bar");
                  game.SaveGame(false, false, "Inside", nullptr, GameApp::SaveAsBinary);
                  save = game.GetProfileFolder() + "Inside.n5c";
              }),
              0);
    EXPECT_EQ(PlayTarn(
                  [&](Player& player) {
                      StartGame(player, save);
                      WaitForRoom(player, "Harbour_Bar");
                      player.Photograph("found_again.png");
                      player.Click(*FindButton(TheGame().interiorMenu->GetSystem(), "Take off"));
                      player.WaitUntil([] { return !TheGame().GetCurrentInterior(); });
                      player.Photograph("left.png");
                  },
                  {.again = true}),
              0);
}
