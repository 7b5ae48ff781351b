/*
 * Runs a whole game to check its teardown, the snapshot that carries one game's view to further
 * monitors, and the clock that follows the other members of a session. MakeViewState turns the
 * game into bytes, which a test either reads at fixed offsets or hands to ApplyViewState. A told
 * time arrives as a user data message, which is added to the manager and takes effect at the next
 * Poll.
 */
#include "app/net/net_manager.h"
#include "app/net/view_state.h"
#include "game/net/session.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"
#include "objects/physics/turning_ground.h"
#include "tests/app/running_game.h"
#include "world/world.h"

#include <cstring>
#include <numbers>

TEST_F(WholeGame, EndsItsObjectsBeforeWhatTheyUse) {
    struct NetObject : N5aTask, N5nNetObject {
        NetObject(GameApp& game, bool& ended)
            : N5aTask("NetObject", 1, 0)
            , game(game)
            , ended(ended) {}
        // Runs while the game is being destroyed: session, star system and solver must still exist
        // then, whereas the player's ship must already be gone.
        ~NetObject() override {
            EXPECT_NE(GetSession(), nullptr);
            EXPECT_NE(game.starSystem, nullptr);
            EXPECT_NE(game.physicsSolver, nullptr);
            EXPECT_EQ(game.playerShip, nullptr);
            ended = true;
        }
        GameApp& game;
        bool& ended;
    };
    bool ended = false;
    game->multiplayer.session = std::make_unique<N5nSession>(GUID{}, &game->multiplayer.playerNumber);
    // Nothing here deletes the object. The flag, which outlives it, shows that the end of the game
    // ended it too.
    auto* object = new NetObject(*game, ended);
    game->AddTask(object);
    game->multiplayer.session->RegisterRemoteObject(7, *object);
    game.reset();
    EXPECT_TRUE(ended);
    EXPECT_EQ(GameApp::Get(), nullptr);
}

TEST_F(WholeGame, TellsFurtherMonitorsWhatTheyShow) {
    ship->SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, 1));
    ship->viewMode = ShipTarn::CockpitView;
    ship->behaviour = 3;
    game->systemIndex = 5;
    game->UpdateCamera();
    N5mMatrix turn;
    // Turns the camera with the ship, so that its matrix relative to the ship has no turn left and
    // its x.x is 1.
    game->camera.matrix = ship->GetOrientation().ToMatrix(turn) * game->camera.matrix;

    const ViewState state = MakeViewState(*game);
    const auto number = [&](std::size_t offset) {
        std::int32_t value;
        std::memcpy(&value, &state[offset], sizeof value);
        return value;
    };
    EXPECT_EQ(number(0), 4);
    EXPECT_EQ(number(100), 5);
    EXPECT_EQ(number(104), -1);
    EXPECT_EQ(number(112), 0);
    EXPECT_EQ(number(116), 3);
    N5mMatrix fromShip;
    std::memcpy(&fromShip, &state[4], sizeof fromShip);
    EXPECT_NEAR(fromShip.x.x, 1, 1e-5); // the camera looks as the ship does
}

TEST_F(WholeGame, LetsFurtherMonitorsShowTheHostsTime) {
    game->world = std::make_unique<dmWorld>(*game->vm);
    game->world->GameTime = 1234.5;
    game->light.skyTurn = 0.7;
    game->systemIndex = game->locationIndex = 0;
    const ViewState state = MakeViewState(*game);
    // Cleared so that only ApplyViewState can bring the two values back.
    game->world->GameTime = game->light.skyTurn = 0;
    game->multiplayer.session = std::make_unique<N5nSession>(GUID{}, &game->multiplayer.playerNumber);
    game->multiplayer.type = MultiplayerState::MultiMonitor;
    ApplyViewState(*game, state);
    EXPECT_EQ(game->world->GameTime, 1234.5);
    EXPECT_EQ(game->light.skyTurn, 0.7);
}

// Whoever stands on an asteroid goes along with it.
TEST_F(WholeGame, IsNeverEarlierThanForTheOthersOfItsSession) {
    struct Rock : Collidable, TurningGround {
        bool TestSegment(const TVector<double>&, const TVector<double>&, RayHit&, CollisionKinds) override {
            return false;
        }
        bool FindTurn(const TVector<double>&, double seconds, Turn& turn) override {
            turn.middle = {1000, 0, 0};
            // A quarter turn takes 4000 seconds. Going from 1000 to 5000 thus swings the ship from
            // 100 along x to 100 along y of the middle.
            turn.turn.SetAxisAngle({0, 0, 1}, seconds / 4000 * std::numbers::pi / 2);
            return true;
        }
    } rock;
    ship->SetPosition({1100, 0, 0});
    ship->SetOrientation({});
    ship->SetCollidable(&rock);
    game->world = std::make_unique<dmWorld>(*game->vm);
    game->world->GameTime = 1000;
    TarnNetManager manager(*game);
    // Being told 900 leaves the clock at 1000, as it does not go back; 5000 moves it on; 1e11 is
    // not taken over and leaves it at 5000.
    for (const auto& [told, late] : {std::pair{900.0, 1000.0}, {5000.0, 5000.0}, {1e11, 5000.0}}) {
        manager.Add({N5nTask::UserData, WorldTime{told}.Write()});
        manager.Poll();
        EXPECT_EQ(game->world->GameTime, late);
    }
    EXPECT_LT((ship->GetPosition() - TVector<double>{1000, 100, 0}).Length(), 0.01);
    EXPECT_GT(ToWorld(ship->GetOrientation(), {1, 0, 0}).y, 0.999f);
    // The rock ends with this test's body while the ship belongs to the fixture, so the ship has
    // to let go of it first.
    ship->SetCollidable(nullptr);
}
