#include "app/entry.h"
#include "app/game_app.h"
#include "engine/script/vm.h"
#include "mainmenu/menu.h"
#include "platform/clock.h"
#include "player/ship_tarn.h"
#include "tests/support/picture.h"
#include "universe/location.h"
#include "world/location_object.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <numbers>
#include <string>
#include <vector>

// What a frame costs wherever a player comes by: the menu, space, a battle, a station, the ground. Started in
// the game's folder, with a scene's name for that one alone (or "all") and a folder for pictures.

namespace {

constexpr int warming = 60, measured = 150; // frames

double ProcessorTime() { // of all threads, milliseconds
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

// ---- Places. The ship stands there upright and looks along the horizon.

void Put(GameApp& game, const TVector<double>& place) {
    N5mVector up;
    NormalizeFloatVector(up, place.ToFloat());
    N5mVector beside, ahead;
    N5mVector(0, 1, 0).Cross(beside, up);
    up.Cross(ahead, beside);
    N5mMatrix frame;
    N5mMatrix::LookAt(frame, {}, ahead, up);
    game.playerShip->SetOrientation(N5mQuaternion().FromMatrix(N5mMatrix::Inverse(frame, frame)));
    game.playerShip->SetPosition(place);
    game.playerShip->Stop();
}

TVector<double> OverTerna(double latitude, double longitude, double fromCentre) { // degrees, metres
    const double degree = std::numbers::pi / 180, around = std::cos(latitude * degree) * fromCentre;
    return {around * std::cos(longitude * degree), std::sin(latitude * degree) * fromCentre,
            around * std::sin(longitude * degree)};
}

void OverGround(GameApp& game, double latitude, double longitude, double height) {
    const TVector<double> high = OverTerna(latitude, longitude, 6'100'000);
    const double ground = 6'100'000 - game.starSystem->SurfaceDistance(high, nullptr);
    Put(game, OverTerna(latitude, longitude, ground + height));
}

void BesideHarbour(GameApp& game) {
    for (StaticObject* object : AllCollection<StaticObject>::Array)
        if (object->GetDescription() && object->GetDescription()->Name == "Harbour")
            Put(game, object->GetPosition() + TVector<double>{0, 700, 700});
}

// Forty ships fight each other, so many metres ahead.
template <int distance>
void Battle(GameApp& game) {
    Put(game, OverTerna(0, 20, 9'000'000));
    game.vm->GetGlobalTable().Member("distance").Set(distance);
    game.vm->RunString(R"(
        var i = 0;
        var sides = { 'enemy', 'friend' };
        for (i = 0; i < 40; i = i + 1) {
            var place = scenario.playerShip.position + vector(80 * (i mod 7) - 240, distance + 40 * i, 60 * (i mod 5) - 120);
            var ship = scenario.createShip('Ship Scorpion', 'Terna', sides[i mod 2], 1, 0, place, 'Fighter ' + i);
            ship.ai.setTask('Attack');
        }
    )");
}

constexpr struct {
    const char* name;
    void (*prepare)(GameApp& game);
} scenes[] = {
    {"menu", nullptr},
    {"open space", [](GameApp& game) { Put(game, OverTerna(0, 20, 30'000'000)); }},
    {"beside the station", BesideHarbour},
    {"orbit", [](GameApp& game) { Put(game, OverTerna(20, 60, 6'250'000)); }},
    {"low over forest", [](GameApp& game) { OverGround(game, 12, 80, 250); }},
    {"low over mountains", [](GameApp& game) { OverGround(game, 31, 84, 1500); }},
    {"battle of forty ships", Battle<300>},
    {"battle 8 km away", Battle<8000>},
};

class Measurement {
public:
    Measurement(const std::string& only, const std::string& pictures)
        : only(only)
        , pictures(pictures) {
        SkipOthers();
    }

    void OnFrame(GameApp& game) {
        if (frame == 0 && scenes[scene].prepare)
            scenes[scene].prepare(game);
        const double now = N5aClockSeconds() * 1000;
        if (frame == warming)
            started = now, processor = ProcessorTime(), longest = 0;
        else
            longest = std::max(longest, now - last);
        last = now;
        if (++frame <= warming + measured)
            return;
        std::printf("%-24s %7.1f %9.1f %10.1f\n", scenes[scene].name, (now - started) / measured, longest,
                    (ProcessorTime() - processor) / measured);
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
        while (!IsOver() && only != "all" && only != scenes[scene].name)
            ++scene;
    }

    const std::string only, pictures;
    std::size_t scene = 0;
    int frame = 0;
    double started = 0, last = 0, longest = 0, processor = 0;
};

} // namespace

int main(int count, char** words) {
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    Measurement measurement(count > 1 ? words[1] : "all", count > 2 ? words[2] : "");
    bool starting = false;
    std::printf("%-24s %7s %9s %10s\n", "ms a frame", "average", "longest", "processor");
    return RunProgram("", [&] {
        GameApp& game = *GameApp::Get();
        if (measurement.IsOver()) {
            game.requests.quit = true;
        } else if (game.menu && measurement.NeedsGame()) {
            if (!std::exchange(starting, true)) {
                game.startScript = "Missions\\Saves\\NewSingleGame.n5c";
                game.requests.leaveMenu = game.requests.startWorld = true;
            }
        } else if (game.menu || (game.inGame && game.playerShip)) {
            measurement.OnFrame(game);
        }
    });
}
