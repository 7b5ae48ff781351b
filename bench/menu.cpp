#include "app/entry.h"
#include "app/game_app.h"
#include "platform/clock.h"

#include <cstdio>
#include <ctime>

// What a frame of the main menu costs, with the settings of the game's folder, in which it must be started.
// The processor's time is that of all threads: on a machine without a graphics card most of it goes into the
// picture, on as many processors as there are.
int main() {
    constexpr double Seconds = 10;
    const double start = ClockSeconds();
    double begin = 0, busy = 0;
    int frames = 0;
    return RunProgram("", [&] {
        const double now = ClockSeconds();
        const auto processorTime = [] { return double(std::clock()) / CLOCKS_PER_SEC; };
        if (begin == 0) {
            std::printf("the menu is there after %.2f s, opening films included\n", now - start);
            begin = now;
            busy = processorTime();
        } else if (++frames; now - begin > Seconds) {
            std::printf("%.1f frames a second, each with %.2f ms of the processors\n", frames / (now - begin),
                        (processorTime() - busy) / frames * 1000);
            GameApp::Get()->requests.quit = true;
            begin = 1e9;
        }
    });
}
