#include "app/entry.h"
#include "app/game_app.h"
#include "app/game_start.h"
#include "mainmenu/menu.h"
#include "platform/files.h"

#include <cstdio>
#include <cstdlib>
#include <sstream>

// What each step of a game's start takes, and how the memory grows from game to game. Started in the game's
// folder, with the number of games if it is to be another than five.

static long GetMemory() { // megabytes that belong to this process alone
    long size = 0, resident = 0, shared = 0;
    std::istringstream(ReadWholeFile("/proc/self/statm").value_or("")) >> size >> resident >> shared;
    return (resident - shared) * 4 / 1024;
}

int main(int count, char** words) {
    const int games = count > 1 ? std::atoi(words[1]) : 5;
    int game = 0, frames = 0;
    double total = 0;
    SetStartListener([&](const char* step, double seconds) {
        total += seconds;
        if (game == 0)
            std::printf("%-24s %6.0f ms\n", step, seconds * 1000);
    });
    return RunProgram("", [&] {
        GameApp& app = *GameApp::Get();
        if (app.menu && frames >= 0) {
            app.startScript = "Missions\\Saves\\NewSingleGame.n5c";
            app.requests.leaveMenu = app.requests.startWorld = true;
            frames = -1;
        } else if (app.inGame && !app.menu && ++frames == 5) {
            std::printf("game %d: %.2f s, %ld MB\n", ++game, std::exchange(total, 0), GetMemory());
            app.requests.quit = game == games;
            app.RequestReturnToMainMenu();
            frames = 0;
        }
    });
}
