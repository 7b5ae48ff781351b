/*
 * Throws random input at a running game and then checks that the ship still flies. Toddler draws
 * one deed per frame and remembers what he holds down, so that he can release it at the end. The
 * test then closes a menu or a pause he has left behind, in that order, and pushes the ship
 * forward. The number of the round is the seed, so a failing round can be repeated by its number.
 */
#include "tests/games/pilot.h"

#include <cstdlib>
#include <random>

namespace {

// Keys, clicks and moves of the mouse without any thought behind them.
class Toddler {
public:
    Toddler(Player& player, unsigned seed)
        : player(player)
        , random(seed) {}

    // Ends early when the game is left. Of twelve draws three go to keys, one to a button, two to
    // moves, one to a turn by 120 and five to nothing, so held keys have time to act.
    void Play(int frames) {
        for (int frame = 0; frame < frames && GameApp::Get()->inGame; ++frame) {
            switch (Below(12)) {
            case 0:
            case 1:
            case 2:
                Toggle(InputKind::Keyboard, AnyKey());
                break;
            case 3:
                Toggle(InputKind::Mouse, 12 + Below(3));
                break;
            case 4:
            case 5:
                // Moves go from -200 to 199; the unsigned sum wraps around and keeps the bits of a
                // negative number.
                InjectInput(InputKind::Mouse, 4 * Below(2), Below(400) - 200);
                break;
            case 6:
                InjectInput(InputKind::Mouse, 8, Below(2) ? 120u : -120u);
                break;
            default:
                break;
            }
            player.Wait();
        }
        // A key left down would go on steering during the check that follows.
        for (const auto& [kind, button] : held)
            InjectInput(kind, button, 0);
        held.clear();
        player.Wait(3); // the last key may still lead into the menu or out of it
    }

private:
    // A plain remainder gives the same draws with each standard library, which the library's
    // distributions don't promise.
    std::uint32_t Below(std::uint32_t count) { return std::uint32_t(random() % count); }
    // Four of five draws fall on 1 to 88, the rest on 199 to 211.
    std::uint32_t AnyKey() { return Below(5) ? 1 + Below(88) : 199 + Below(13); }
    // The first draw of a button presses it and the next one releases it, so several can be down
    // at once.
    void Toggle(InputKind kind, std::uint32_t button) {
        const auto old = std::ranges::find(held, std::pair(kind, button));
        InjectInput(kind, button, old == held.end() ? InputPressed : 0);
        if (old == held.end())
            held.emplace_back(kind, button);
        else
            held.erase(old);
    }

    Player& player;
    std::mt19937 random;
    std::vector<std::pair<InputKind, std::uint32_t>> held;
};

// Text that isn't a number counts as 0.
int Setting(const char* name, int usual) {
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : usual;
}

} // namespace

// Whatever is pressed, nothing crashes or complains, and afterwards the ship can be flown. TARN_ROUNDS=500
// plays for half an hour, TARN_SEED=7 plays round 7 first.
TEST(Anything, MayBePressed) {
    const Boxes boxes;
    const int first = Setting("TARN_SEED", 1), rounds = Setting("TARN_ROUNDS", 1);
    // TARN_SEED=7 with TARN_ROUNDS=3 plays rounds 7, 8 and 9.
    for (int round = first; round < first + rounds; ++round) {
        SCOPED_TRACE("TARN_SEED=" + std::to_string(round));
        bool left = true;
        PlayTarn([&](Player& player) {
            Pilot pilot(player);
            GameApp& game = pilot.Game();
            game.clock.fixedStepMode = true;
            pilot.StartNewGame();
            Toddler(player, unsigned(round)).Play(600);
            left = !game.inGame;
            if (left)
                return;
            if (game.menu) {
                if (game.menu->IsWaitingForKey()) // to give it to an action
                    player.Press(Player::Escape);
                // Whatever page was open, this one is known to close with a single Escape.
                game.menu->Open(Menu::Page::Escape);
                player.Wait(2);
                player.Press(Player::Escape);
            }
            player.Wait(5);
            EXPECT_FALSE(game.menu);
            if (!game.playerShip || game.playerShip->IsExploded())
                return;
            // Checked after the menu is gone, so that the key reaches the game.
            if (game.IsPaused())
                player.Press(game.actionBindings->FindKeyForAction(Action::Pause));
            player.Wait(5);
            const TVector<double> before = game.playerShip->GetPosition();
            InjectInput(InputKind::Keyboard, game.actionBindings->FindKeyForAction(Action::Engine_Fwd),
                        InputPressed);
            player.Wait(100);
            EXPECT_GT((game.playerShip->GetPosition() - before).Length(), 1);
        });
    }
    // The boxes live outside the loop, so this covers the messages of all rounds.
    EXPECT_EQ(boxes.said, "");
}
