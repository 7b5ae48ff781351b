#include "app/entry.h"
#include "app/game_app.h"
#include "app/game_start.h"
#include "app/loading_screen.h"
#include "mainmenu/menu.h"
#include "platform/clock.h"
#include "platform/files.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <sstream>
#include <thread>

// What each step of a game's start takes, how long the loading screen stands still, and how the memory grows
// from game to game. Every second game is the saved first one. Started in the game's folder, with the number
// of games if it is to be another than six.

namespace {

long GetMemory() { // megabytes that belong to this process alone
    long size = 0, resident = 0, shared = 0;
    std::istringstream(ReadWholeFile("/proc/self/statm").value_or("")) >> size >> resident >> shared;
    return (resident - shared) * 4 / 1024;
}

// Waits for the lock as the loading screen does.
class Watch {
public:
    ~Watch() {
        ending = true;
        thread.join();
    }
    double TakeLongest() { return longest.exchange(0); }

private:
    void Run() {
        for (; !ending; SleepMilliseconds(5)) {
            GameApp* const game = GameApp::Get();
            if (!game || !game->loadingScreen->IsRunning())
                continue;
            const double before = ClockSeconds();
            { const std::lock_guard lock(game->loadingLock); }
            longest = std::max(longest.load(), ClockSeconds() - before);
        }
    }
    std::atomic<bool> ending = false;
    std::atomic<double> longest = 0;
    std::thread thread{[this] { Run(); }};
};

} // namespace

int main(int count, char** words) {
    const int games = count > 1 ? std::atoi(words[1]) : 6;
    int game = 0, frames = 0;
    double total = 0;
    std::string saved;
    SetStartListener([&](const char* step, double seconds) {
        total += seconds;
        if (game < 2)
            std::printf("%-24s %6.0f ms\n", step, seconds * 1000);
    });
    std::unique_ptr<Watch> watch;
    return RunProgram("", [&] {
        GameApp& app = *GameApp::Get();
        if (!watch)
            watch = std::make_unique<Watch>();
        if (app.menu && frames >= 0) {
            app.requests.startScript = game % 2 == 1 ? saved : "Missions\\Saves\\NewSingleGame.n5c";
            app.requests.leaveMenu = app.requests.startWorld = true;
            frames = -1;
        } else if (app.inGame && !app.menu && !app.loadingScreen->IsRunning() && ++frames == 5) {
            std::printf("%s game %d: %.2f s, the loading screen stood still for %.2f s, %ld MB\n",
                        game % 2 == 1 ? "saved" : "new", game + 1, std::exchange(total, 0),
                        watch->TakeLongest(), GetMemory());
            std::fflush(stdout);
            if (game == 0) {
                app.SaveGame({.name = "Bench"});
                saved = app.profile.GetFolder() + "Bench.n5c";
            }
            app.requests.quit = ++game == games;
            if (app.requests.quit)
                watch.reset();
            app.RequestReturnToMainMenu();
            frames = 0;
        }
    });
}
