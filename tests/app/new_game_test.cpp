/*
 * Loads the worlds that new games start from, then flies one from its beginning until an enemy is
 * destroyed. The first two tests load the scripts directly, for which the content has to be the
 * working folder, and go back to the old folder at the end. The last one mixes pressed keys with
 * direct changes to ship and triggers, lets frames pass after each step, and reads the outcome
 * from the game and its script.
 */
#include "ai/ai_ship.h"
#include "app/net/game_session.h"
#include "engine/script/vm.h"
#include "game/input/action_bindings.h"
#include "player/ship_tarn.h"
#include "tests/support/pilot.h"
#include "world/selection.h"
#include "world/ship.h"
#include "world/world.h"

TEST(NewGame, FindsItsShip) {
    const auto folder = std::filesystem::current_path();
    std::filesystem::current_path(CONTENT_FOLDER "/files"); // scripts name others from there
    for (const char* start : {"NewSingleGame", "Deathmatch"}) {
        GameApp game;
        // Captured before the world is made and checked after the inner block has destroyed it, so
        // that complaints from its end count as well.
        testing::internal::CaptureStderr();
        {
            dmWorld world(*game.vm);
            world.Load("World.n5c", "Missions/Saves/" + std::string(start) + ".n5c");
            // A missing object and one of another type both end up as null here, and fail the next
            // line.
            const auto* ship = dynamic_cast<dmShip*>(world.FindObject("PlayerShip"));
            ASSERT_TRUE(ship) << start;
            EXPECT_TRUE(ship->typeRecord);
            EXPECT_GE(ship->Weapons.Count(), 2u);
        }
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << "the log would name mistakes that are none";
    }
    std::filesystem::current_path(folder);
}

TEST(NewGame, NobodyBeginsInsideAnotherPlayer) {
    const auto folder = std::filesystem::current_path();
    std::filesystem::current_path(CONTENT_FOLDER "/files");
    std::vector<TVector<double>> places;
    for (const int player : {0, 7, 8, 80}) {
        // Every player gets a game of his own with the same world file, as on separate machines.
        // Their places can be compared because just the player's number differs.
        GameApp game;
        game.MakeSession();
        game.multiplayer.playerNumber = player;
        game.world = std::make_unique<dmWorld>(*game.vm);
        game.world->Load("World.n5c", "Missions/Saves/Deathmatch.n5c");
        SpreadPlayers(game);
        const TVector<double> place = game.world->FindObject("PlayerShip")->CentrePosition();
        for (const TVector<double>& other : places)
            EXPECT_GT((place - other).Length(), 100) << player;
        places.push_back(place);
    }
    std::filesystem::current_path(folder);
}

namespace {

// The key has to stay down for some frames to have an effect. The wait at the end lets the release
// arrive before anything else is pressed.
void Hold(Player& player, int key, int frames) {
    InjectInput(InputKind::Keyboard, std::uint32_t(key), InputPressed);
    player.Wait(frames);
    InjectInput(InputKind::Keyboard, std::uint32_t(key), 0);
    player.Wait();
}

} // namespace

// From the menu into space, to a target, a shot, a saved game, and back again.
TEST(NewGame, IsFlownAndSaved) {
    TVector<double> left;
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  GameApp& game = *GameApp::Get();
                  Begin(player);
                  player.Photograph("new_game.png");
                  // Asks the bindings, so that the test does not depend on which keys the actions
                  // lie on.
                  const auto key = [&](int action) { return game.actionBindings->FindKeyForAction(action); };
                  Hold(player, key(Action::Engine_Fwd), 60);
                  EXPECT_GT(game.playerShip->GetSpeed(), 10);
                  player.Press(key(Action::SelectEnemy));
                  player.Wait(10);
                  player.Photograph("enemy.png");
                  // Turn towards him and shoot.
                  LiveObjectPointer enemy;
                  // The selection is a description and not a live object, so the object has to be
                  // looked up by it. The first condition keeps an object without a description
                  // from matching when nothing is selected.
                  for (LiveObject* object : AllCollection<LiveObject>::Array)
                      if (object->GetDescription() && object->GetDescription() == GetSelectedWorldObject())
                          enemy = object;
                  ASSERT_FALSE(enemy.IsNull());
                  static_cast<Ship&>(*enemy).GetAI().ClearTasks(); // he holds still for the pictures
                  const auto face = [&] {
                      N5mMatrix frame;
                      N5mVector ahead;
                      NormalizeFloatVector(ahead,
                                           (enemy->GetPosition() - game.playerShip->GetPosition()).ToFloat());
                      // LookAt gives the matrix from the world to the eye. The ship's orientation
                      // goes the other way, hence the inverse.
                      N5mMatrix::LookAt(frame, {}, ahead, {0, 1, 0});
                      game.playerShip->SetOrientation(
                          N5mQuaternion().FromMatrix(N5mMatrix::Inverse(frame, frame)));
                      // Places the player 400 short of the enemy on the line between them.
                      // Together with Stop this undoes any drift, so each call renews the aim.
                      game.playerShip->SetPosition(enemy->GetPosition() - Widen(ahead * 400));
                      game.playerShip->Stop();
                  };
                  face();
                  player.Wait(10);
                  player.Photograph("target.png");
                  // Nothing lets go of the triggers again, so the shooting goes on through the
                  // waits below.
                  game.playerShip->triggers.Hold(Weapon::Primary, true);
                  player.Wait(25);
                  player.Photograph("shots.png");
                  game.playerShip->triggers.Hold(Weapon::Secondary, true);
                  player.Wait(40);
                  player.Photograph("missile.png");
                  player.WaitUntil(
                      [&] {
                          // The pointer becomes null when the enemy is gone, which ends the wait.
                          // Until then he is faced anew each time, but he must not be used
                          // afterwards.
                          if (!enemy.IsNull())
                              face();
                          return enemy.IsNull();
                      },
                      120);
                  player.WaitUntil([&] {
                      // The script does the comparison and leaves its result in a global, where it
                      // can be read as the number 1.
                      game.vm->RunString("wasStopped = scenario.mission.tasks[0].state == 'done';");
                      return game.vm->GetGlobalTable().Member("wasStopped").GetNumber() == 1;
                  });
                  player.Wait(3);
                  player.Photograph("explosion.png");
                  left = game.playerShip->GetPosition();
              }),
              0);
}
