/*
 * Injects made-up mouse and keyboard records and times only their reading, during which events go
 * through the bindings to a callback that counts actions; the results are means of the rounds.
 */
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "platform/clock.h"
#include "platform/window.h"

#include <cstdio>

// How long the game is busy with 10,000 records of its devices: read, made into events, bound to actions.
int main() {
    constexpr int Records = 10000, Rounds = 50;
    Window window("input", 64, 64, false);
    N5InputSystem system(window);
    ActionBindings bindings;
    int calls = 0;
    bindings.SetActionCallback(
        [](int, std::uint32_t, float, int, void* calls) { ++*static_cast<int*>(calls); }, &calls);
    system.SetEventCallback({bindings.GetDispatchFunction(), &bindings});
    system.Acquire();

    double seconds = 0;
    for (int round = 0; round < Rounds; ++round) {
        for (int left = Records; left > 0; left -= 500) {
            // Two records a pass make batches of 500, so 20 batches a round. An even i presses a
            // key and the next i releases it: 0 and 1 both use key 16.
            for (std::uint32_t i = 0; i < 250; ++i) {
                InjectInput(InputKind::Mouse, i % 2 * 4, 1 + i);
                InjectInput(InputKind::Keyboard, 16 + i / 2 % 32, i % 2 ? 0 : InputPressed);
            }
            const double begin = ClockSeconds();
            system.ReadEvents();
            seconds += ClockSeconds() - begin;
        }
    }
    std::printf("%d records: %.3f ms, %d actions\n", Records, seconds / Rounds * 1000, calls / Rounds);
}
