#include "tests/games/pilot.h"

// What keys do in flight, each as it is bound when nobody has changed it.
TEST(Keys, DoWhatTheirNamesSay) {
    EXPECT_EQ(
        PlayTarn([&](Player& player) {
            Pilot pilot(player);
            pilot.StartNewGame();
            player.Wait(5);
            GameApp& game = pilot.Game();
            const auto keyOf = [&](int action) { return game.actionBindings->FindKeyForAction(action); };

            const std::pair<Action::Id, EngineChannel> engines[] = {
                {Action::Engine_Fwd, FwdPlanetary},
                {Action::Engine_Rev, RevPlanetary},
                {Action::RollLeft, RollLeft},
                {Action::RollRight, RollRight},
                {Action::Up, EngineUp},
                {Action::Down, EngineDown},
                {Action::Left, EngineLeft},
                {Action::Right, EngineRight},
            };
            for (const auto& [action, channel] : engines) {
                const int key = keyOf(action);
                if (key < 0)
                    continue;
                InjectInput(InputKind::Keyboard, std::uint32_t(key), InputPressed);
                player.Wait(2);
                EXPECT_TRUE(pilot.Ship().GetEngine(channel).request) << action;
                game.ShowLetterbox(); // a film has begun: the key can still be let go
                InjectInput(InputKind::Keyboard, std::uint32_t(key), 0);
                player.Wait(2);
                EXPECT_FALSE(pilot.Ship().GetEngine(channel).request) << action;
                InjectInput(InputKind::Keyboard, std::uint32_t(key), InputPressed);
                player.Wait(2);
                EXPECT_FALSE(pilot.Ship().GetEngine(channel).request) << action;
                InjectInput(InputKind::Keyboard, std::uint32_t(key), 0);
                game.HideLetterbox();
                player.Wait(2);
            }

            const std::pair<Action::Id, std::function<int()>> toggles[] = {
                {Action::Pause, [&] { return int(game.IsPaused()); }},
                {Action::NextViewMode, [&] { return pilot.Ship().viewMode * 10 + pilot.Ship().behaviour; }},
                {Action::UseShield, [&] { return int(pilot.Ship().IsShieldOn()); }},
            };
            for (const auto& [action, state] : toggles) {
                const int before = state();
                player.Press(keyOf(action));
                EXPECT_NE(state(), before) << action;
                if (action == Action::Pause)
                    player.Press(keyOf(action));
            }

            player.Press(keyOf(Action::MainMenu));
            EXPECT_TRUE(game.menu && game.inGame);
            player.Press(Player::Escape);
            EXPECT_FALSE(game.menu);
        }),
        0);
}
