#include "app/net/game_session.h"

#include "app/game_app.h"
#include "app/net/session.h"

namespace {

// Copies of the game know each other by it.
constexpr GUID Application = {0x5AD3F1C8, 0x4E0B9A27, 0xB1764D93, 0x0C6E82F5};

} // namespace

void MakeGameSession(GameApp& game) {
    DeleteGameSession(game);
    game.session = std::make_unique<N5nSession>(Application, &game.playerNumber);
    game.netManager = std::make_unique<N5nTaskManager>();
    game.session->SetTaskManager(game.netManager.get());
}

void DeleteGameSession(GameApp& game) {
    if (game.session)
        game.session->Close();
    game.session.reset();
    game.netManager.reset();
}
