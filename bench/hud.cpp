// What the marks over the flight cost with 100 objects around the player: processor time of the drawing
// thread for a frame at 1024 x 768. Runs in the game's folder.

#include "game/hud.h"
#include "app/game_app.h"
#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "engine/render/device.h"
#include "engine/render/effect.h"
#include "engine/render/texture_loading.h"
#include "engine/script/vm.h"
#include "player/ship_tarn.h"
#include "world/location.h"
#include "world/selection.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <memory>
#include <vector>

namespace {

// The figures that are printed come from 1,000 frames, 200 in each of 5 rounds.
constexpr int Objects = 100, Frames = 200, Rounds = 5;

double Milliseconds() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) * 1e3 + double(now.tv_nsec) * 1e-6;
}

// Each in a direction of its own, so that no two marks become one.
TVector<double> GetPlace(int index) {
    // Heights go down in even steps and each turn is 2.39996 radians further, which spreads the
    // directions over a whole sphere. Index 0 has height 0.99, across 0.141 and distance 800;
    // index 99 has height -0.99 and distance 9710. The distance grows by 90 a time, so no two
    // objects are equally far away either.
    const double height = 1 - (2 * index + 1.) / Objects, around = index * 2.39996;
    const double across = std::sqrt(1 - height * height), away = 800 + 90. * index;
    return {away * across * std::cos(around), away * height, away * across * std::sin(around)};
}

void Measure() {
    GameApp game;
    auto font = std::make_unique<N5fDropShadowFont>();
    font->Load({"Fonts\\font.fnt", "rb"});
    game.font = std::move(font);
    game.hud = MakeHud(game);
    game.clock.frameTime = 0.016f;
    const auto ship = std::make_unique<ShipTarn>(game);
    game.playerShip = ship.get();
    const TVector<double> middle{0, 7000000, 0};
    ship->SetPosition(middle);

    // Declared before the ships, so destroyed after them: a ship is given only a plain pointer to
    // its record.
    std::vector<std::unique_ptr<dmShip>> records;
    std::vector<std::unique_ptr<Ship>> ships;
    for (int i = 0; i < Objects; ++i) {
        records.push_back(std::make_unique<dmShip>());
        records.back()->Brand = "Somebody";
        // The values 0, 1 and 2 take turns, so the frame has a mix of all three.
        records.back()->Hostility = i % 3;
        records.back()->SetSelected();
        ships.push_back(std::make_unique<Ship>(game));
        // The qualified name runs LiveObject's own version, even where Ship has an override.
        ships.back()->LiveObject::InitFromDescription(records.back().get());
        ships.back()->SetPosition(middle + GetPlace(i));
    }
    SelectWorldObject(records[5].get());

    double best = 1e9;
    for (int round = 0; round < Rounds; ++round) {
        double spent = 0;
        for (int frame = 0; frame < Frames; ++frame) {
            DevBeginScene();
            DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
            // The clock starts after the clear and stops before the scene ends, so neither is
            // counted.
            const double start = Milliseconds();
            for (const HUD::Pass pass : {HUD::Steering, HUD::Arrows, HUD::Squares})
                game.hud->Draw(pass);
            game.hud->DrawSight(*ship);
            spent += Milliseconds() - start;
            DevEndScene();
        }
        // The least of the rounds' means: a disturbed round can't raise it.
        best = std::min(best, spent / Frames);
    }
    std::printf("the display with %d objects: %.2f ms\n", Objects, best);
    // The record, the display and the player's ship are let go here, before the locals that they
    // refer to are destroyed.
    SelectWorldObject(nullptr);
    game.hud.reset();
    game.playerShip = nullptr;
}

} // namespace

int main() {
    if (DevCreateDevice(nullptr, 1024, 768, true, TextureA8R8G8B8, Depth24Stencil8, 2, 0, 72) != S_OK) {
        std::puts("no graphics device");
        return 1;
    }
    InitThreadTextureOptions();
    SetEffectFolder("FX\\N5DI\\");
    StringTable texts;
    texts.Load("english.lng");
    // The game lives inside this call, so it is gone before the device is released.
    Measure();
    FreeThreadTextureOptions();
    DevReleaseDevice();
}
