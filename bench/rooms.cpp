#include "app/entry.h"
#include "interiors/room.h"
#include "platform/clock.h"
#include "tests/interiors/enterable.h"

#include <cstdio>
#include <ctime>
#include <optional>

// What a picture of each room of the harbour costs: processor time of all threads, of the drawing thread, and
// the time that passes. Runs in the game's folder, at the size that the player has chosen.

namespace {

constexpr int WarmUp = 30, Frames = 150;

double Milliseconds(clockid_t clock) {
    timespec now;
    clock_gettime(clock, &now);
    return double(now.tv_sec) * 1e3 + double(now.tv_nsec) * 1e-6;
}

struct Moment {
    double all = Milliseconds(CLOCK_PROCESS_CPUTIME_ID), own = Milliseconds(CLOCK_THREAD_CPUTIME_ID),
           passed = Milliseconds(CLOCK_MONOTONIC);
};

} // namespace

int main() {
    Harbour* harbour = nullptr;
    int room = -1, frame = 0;
    std::optional<Moment> start;
    return RunProgram("", [&] {
        GameApp& app = *GameApp::Get();
        if (app.menu && !app.inGame) {
            app.requests.startScript = "Missions\\Saves\\NewSingleGame.n5c";
            app.requests.leaveMenu = app.requests.startWorld = true;
            return;
        }
        if (!app.inGame || ++frame < WarmUp)
            return;
        if (!harbour)
            harbour = new Harbour(app);
        if (room >= 0 && !start)
            start.emplace();
        if (room >= 0 && frame < WarmUp + Frames)
            return;
        if (room >= 0) {
            const Moment end;
            std::printf("%-16s %6.2f ms of all threads, %5.2f of the drawing thread, %6.2f pass\n",
                        harbour->GetCurrentRoom()->name.c_str(), (end.all - start->all) / Frames,
                        (end.own - start->own) / Frames, (end.passed - start->passed) / Frames);
        }
        start.reset();
        frame = 0;
        constexpr int rooms = 3;
        if (++room == rooms)
            app.requests.quit = true;
        else
            harbour->GoToRoom(room, 1, true);
    });
}
