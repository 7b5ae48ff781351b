#pragma once

#include "tests/anything/rounds.h"

#include <functional>
#include <random>

// In the folder as the round before has left it. The program must not end before the hands do.
inline void PlayToTheEnd(const std::function<void(Player&)>& play) {
    bool isThrough = false;
    PlayTarn(
        [&](Player& player) {
            play(player);
            isThrough = true;
        },
        {.again = true});
    EXPECT_TRUE(isThrough);
}

// Keys, clicks and moves of the mouse without any thought behind them.
class Toddler {
public:
    Toddler(Player& player, unsigned seed)
        : player(player)
        , random(seed) {}

    void ClickAround(int clicks) { // with the mouse alone
        for (int click = 0; click < clicks; ++click) {
            ClickSomething();
            Wait();
        }
    }
    void Play(int frames) {
        for (int frame = 0; frame < frames; ++frame) {
            GameApp::Get()->clock.fixedStepMode = true;
            GameApp::Get()->framesToSkip = Below(3); // the game is quicker than its pictures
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
                InjectInput(InputKind::Mouse, 4 * Below(2), Below(400) - 200);
                break;
            case 6:
                InjectInput(InputKind::Mouse, 8, Below(2) ? 120u : -120u);
                break;
            case 7:
                ClickSomething();
                break;
            default:
                break;
            }
            Wait();
        }
        for (const auto& [kind, button] : held)
            InjectInput(kind, button, 0);
        held.clear();
        Wait(3); // the last key may still lead into the menu or out of it
    }

private:
    // Whatever can be seen and has nothing in it: a button, a row, a text.
    void ClickSomething() {
        N5wSystem* const windows = N5wGetActiveSystem();
        if (!windows)
            return;
        std::vector<const N5wWindow*> seen;
        const std::function<void(const N5wWindow&)> look = [&](const N5wWindow& window) {
            if (!window.IsVisible())
                return;
            if (!window.GetFirstChild())
                seen.push_back(&window);
            for (const N5wWindow* child = window.GetFirstChild(); child; child = child->GetNext())
                look(*child);
        };
        look(*windows);
        if (seen.empty())
            return;
        const N5wWindow& target = *seen[Below(std::uint32_t(seen.size()))];
        const N5wPoint corner = target.GetScreenPosition();
        const auto part = [&] { return float(1 + Below(9)) / 10; };
        windows->SetCursorPosition(corner.x + target.GetRectangle().Width() * part(),
                                   corner.y + target.GetRectangle().Height() * part());
        Toggle(InputKind::Mouse, 12);
        Wait(2);
        Toggle(InputKind::Mouse, 12);
    }
    void Wait(int frames = 1) {
        while (frames-- > 0) {
            player.Wait();
            GameApp::Get()->requests.quit = false; // the menu's exit: it would be over too soon
        }
    }

    std::uint32_t Below(std::uint32_t count) { return std::uint32_t(random() % count); }
    std::uint32_t AnyKey() {
        constexpr std::uint32_t f4 = 62; // closes the window while Alt is held
        const std::uint32_t key = Below(5) ? 1 + Below(88) : 199 + Below(13);
        return key == f4 ? AnyKey() : key;
    }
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

inline bool IsOver() { // the ship is lost, or the game was left by the menu
    const GameApp& game = Pilot::Game();
    return !game.inGame || !game.playerShip || game.playerShip->destroyed;
}

// The ship is flown again, from wherever the game is now.
inline void ExpectControls(Player& player) {
    GameApp& game = Pilot::Game();
    constexpr double patience = 120; // seconds
    const double end = ClockSeconds() + patience;
    int steps = 0;
    while (!IsOver() && ClockSeconds() < end && StepTowardsFlight(player, steps++))
        player.Wait();
    if (IsOver())
        return;
    const TVector<double> before = game.playerShip->GetPosition();
    Hands(player).Hold(Action::Engine_Fwd, 100);
    const bool moves = !IsOver() && (game.playerShip->GetPosition() - before).Length() > 1;
    EXPECT_TRUE(moves || IsOver());
    if (!moves)
        player.Photograph("stuck.png");
}
