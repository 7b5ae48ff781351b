/*
 * Goes through a table of scenes, one after the other, inside the running program, and prints a
 * line of times for each. The program calls back every frame; main then asks for the end, starts a
 * game if the next scene needs one, or passes the frame to Measurement. A scene is prepared on its
 * first frame, may be moved on every frame, and is timed only after a warm-up. Measurement keeps
 * the current scene and frame between calls, and main checks that a scene is left before it hands
 * over a frame.
 */
#include "app/entry.h"
#include "app/game_app.h"
#include "engine/script/vm.h"
#include "mainmenu/menu.h"
#include "objects/location.h"
#include "platform/clock.h"
#include "player/ship_tarn.h"
#include "tests/interiors/enterable.h"
#include "tests/support/picture.h"
#include "world/location_object.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <numbers>
#include <string>
#include <vector>

// What a frame costs wherever a player comes by: the menu, space, a battle, a station, the ground. Started in
// the game's folder, with some scenes' names for those alone (or "all") and a folder for pictures.

namespace {

constexpr int warming = 60, measured = 150; // frames

double ProcessorTime() { // of all threads, milliseconds
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

// ---- Places round Terna

N5mVector Unit(const TVector<double>& way) {
    TVector<double> unit;
    return TVector<double>::GetNormalized(unit, way).ToFloat();
}

// Looks at something, and has the planet below.
void Put(GameApp& game, const TVector<double>& place, const TVector<double>& target) {
    N5mMatrix frame;
    // Only directions go into the matrix, with the eye at the origin: at 9,000,000 metres a float
    // can't tell less than a metre. The planet's centre is the origin of the world, so the
    // direction of the place itself is up.
    N5mMatrix::LookAt(frame, {}, Unit(target - place), Unit(place));
    // LookAt gives the way from the world into the view; the ship's orientation is the reverse.
    game.playerShip->SetOrientation(N5mQuaternion().FromMatrix(N5mMatrix::Inverse(frame, frame)));
    game.playerShip->SetPosition(place);
    game.playerShip->Stop();
}

TVector<double> OverTerna(double latitude, double longitude, double fromCentre) { // degrees, metres
    // Latitude 90 is straight up the y axis, and latitude 0 lies in the plane of x and z, with
    // longitude 0 along x.
    const double degree = std::numbers::pi / 180, around = std::cos(latitude * degree) * fromCentre;
    return {around * std::cos(longitude * degree), std::sin(latitude * degree) * fromCentre,
            around * std::sin(longitude * degree)};
}

void OpenSpace(GameApp& game) { Put(game, OverTerna(0, 20, 9'000'000), OverTerna(5, 20, 9'000'000)); }

void Orbit(GameApp& game) { Put(game, OverTerna(20, 60, 6'250'000), OverTerna(32, 60, 6'100'000)); }

// Almost straight down, 5000 metres a second at 30 frames.
void ComeDown(GameApp& game, int frame) {
    // Each frame goes down 166.7 metres. The last one, number 210, is 35 km below the start and
    // still 35 km above the target's height.
    constexpr double above = 6'070'000, step = 5000.0 / 30;
    Put(game, OverTerna(12, 80, above - frame * step), OverTerna(12.05, 80, 6'000'000));
}

// To the north, 200 metres a second at 60 frames.
void FlyLow(GameApp& game, double latitude, double longitude, double height, int frame) {
    // A degree is about 105,000 metres at 6,000,000 from the centre. A frame moves 3.33 metres, so
    // the whole scene covers 700.
    constexpr double above = 6'100'000, degree = 105'000, step = 200.0 / 60;
    latitude += frame * step / degree;
    // Measures down from a point high above to get the ground's distance from the centre: if the
    // surface is 95,000 below 6,100,000, the ground is at 6,005,000.
    const double ground =
        above - game.starSystem->SurfaceDistance(OverTerna(latitude, longitude, above), nullptr);
    Put(game, OverTerna(latitude, longitude, ground + height),
        OverTerna(latitude + 1, longitude, ground - 7000));
}

void BesideHarbour(GameApp& game) {
    // If nothing bears that name, the player stays where the scene before left the ship.
    for (LiveObject* object : AllCollection<LiveObject>::Array)
        if (object->GetDescription() && object->GetDescription()->Name == "Harbour")
            Put(game, object->GetPosition() + TVector<double>{0, 700, 700}, object->GetPosition());
}

void Bar(GameApp& game) { (new Harbour(game))->GoToRoom(1, 1, true); }

// Forty ships fight each other, so many metres ahead.
template <int distance>
void Battle(GameApp& game) {
    OpenSpace(game);
    // Ships that are already there would join in or add to the cost, so all but the player's are
    // to go.
    for (LiveObject* object : AllCollection<LiveObject>::Array)
        if (dynamic_cast<Ship*>(object) && object != game.playerShip)
            object->ScheduleRemoval();
    // The script reads this global, so it must be set first. Ship 8, for instance, is placed at
    // (-160, distance + 320, 60) from the player, and the sides alternate.
    game.vm->GetGlobalTable().Member("distance").Set(distance);
    game.vm->RunString(R"(
        var i = 0;
        var sides = { 'enemy', 'friend' };
        for (i = 0; i < 40; i = i + 1) {
            var way = vector(80 * (i mod 7) - 240, distance + 40 * i, 60 * (i mod 5) - 120);
            var place = scenario.playerShip.position + way;
            var ship = scenario.createShip('Ship Scorpion', 'Terna', sides[i mod 2], 1, 0, place, 'Fighter ' + i);
            ship.ai.setTask('Attack');
        }
    )");
}

// The menu has to come first, as nothing here returns to it once a game has started. An empty
// prepare also means that no game is needed, which is why the scenes with a move name OpenSpace
// although move places the ship anew.
constexpr struct {
    const char* name;
    void (*prepare)(GameApp& game);
    void (*move)(GameApp& game, int frame) = nullptr;
} scenes[] = {
    {"menu", nullptr},
    {"open space", OpenSpace},
    {"beside the station", BesideHarbour},
    {"orbit", Orbit},
    {"on the way down", OpenSpace, ComeDown},
    {"low over forest", OpenSpace, [](GameApp& game, int frame) { FlyLow(game, 12, 80, 100, frame); }},
    {"low over mountains", OpenSpace, [](GameApp& game, int frame) { FlyLow(game, 30, 330, 1500, frame); }},
    {"battle of forty ships", Battle<300>},
    {"battle 8 km away", Battle<8000>},
    {"in the bar", Bar},
};

class Measurement {
public:
    Measurement(const std::string& only, const std::string& pictures)
        : only(only)
        , pictures(pictures) {
        SkipOthers();
    }

    // Call it only while IsOver is false, because scene is an index into the table.
    void OnFrame(GameApp& game) {
        if (frame == 0 && scenes[scene].prepare)
            scenes[scene].prepare(game);
        if (scenes[scene].move)
            scenes[scene].move(game, frame);
        const double now = N5aClockSeconds() * 1000;
        // Starting longest again here drops the slow frames of the preparation.
        if (frame == warming)
            started = now, processor = ProcessorTime(), longest = 0;
        else
            longest = std::max(longest, now - last);
        last = now;
        // The clock starts at frame 60 and the scene ends at frame 210, so exactly 150 intervals
        // lie between.
        if (++frame <= warming + measured)
            return;
        std::printf("%-24s %7.1f %9.1f %10.1f\n", scenes[scene].name, (now - started) / measured, longest,
                    (ProcessorTime() - processor) / measured);
        // Saved after the times are taken; the delay falls into the next scene's warm-up.
        if (!pictures.empty())
            ReadPicture(DevGetDevice()).SavePng(pictures + "/" + scenes[scene].name + ".png");
        frame = 0;
        ++scene;
        SkipOthers();
    }
    bool IsOver() const { return scene == std::size(scenes); }
    bool NeedsGame() const { return !IsOver() && scenes[scene].prepare; }

private:
    void SkipOthers() {
        // Looks for the scene's name inside the argument, so "orbit, in the bar" picks two scenes.
        // An argument without any known name ends the run at once.
        while (!IsOver() && only != "all" && only.find(scenes[scene].name) == std::string::npos)
            ++scene;
    }

    const std::string only, pictures;
    std::size_t scene = 0;
    int frame = 0;
    double started = 0, last = 0, longest = 0, processor = 0;
};

} // namespace

int main(int count, char** words) {
    // Line buffering shows each result as soon as its scene is over, even through a pipe.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    Measurement measurement(count > 1 ? words[1] : "all", count > 2 ? words[2] : "");
    bool starting = false;
    std::printf("%-24s %7s %9s %10s\n", "ms a frame", "average", "longest", "processor");
    return RunProgram("", [&] {
        GameApp& game = *GameApp::Get();
        if (measurement.IsOver()) {
            game.requests.quit = true;
        } else if (game.menu && measurement.NeedsGame()) {
            // The menu may stay for some frames after the request; exchange returns the old value,
            // so the game is asked for only once.
            if (!std::exchange(starting, true)) {
                game.requests.startScript = "Missions\\Saves\\NewSingleGame.n5c";
                game.requests.leaveMenu = game.requests.startWorld = true;
            }
        } else if (game.menu || (game.inGame && game.playerShip)) {
            measurement.OnFrame(game);
        }
    });
}
