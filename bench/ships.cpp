/*
 * Fills the location of the ship "Guard" with ships modelled on it, then times the tasks of the
 * application and the physics solver separately. Each simulated frame ticks the application first
 * and steps the solver second. It does so with 60 ships and again with 120, to show how the cost
 * grows.
 */
#include "app/game_app.h"
#include "engine/render/device.h"
#include "engine/render/effect.h"
#include "engine/render/texture_loading.h"
#include "objects/physics/physics_solver.h"
#include "platform/clock.h"
#include "ships/ship.h"
#include "world/location.h"
#include "world/ship.h"
#include "world/world.h"

#include <cstdio>

// What ships cost in each frame, without drawing: bench_ships, in the game's folder.

int main() {
    if (DevCreateDevice(nullptr, 64, 64, true, TextureA8R8G8B8, Depth24Stencil8, 2, 0, 72) != S_OK)
        return 1;
    InitThreadTextureOptions();
    SetEffectFolder("FX\\N5DI\\");
    GameApp game;
    game.settingsPath = "tarn.ini";
    dmWorld world(*game.vm);
    world.Load("World.n5c");
    const auto& guard = dynamic_cast<const dmShip&>(*world.FindObject("Guard"));
    ArcadeSolver solver;
    constexpr float frame = 1.0f / 60;
    double now = 0;
    int count = 0;
    for (const int wanted : {60, 120}) {
        // count lives on between the rounds, so the second one adds 60 ships to those already
        // flying. Their altitudes are 300 apart, from 7,000,000 for the first to 7,035,700 for the
        // last.
        for (; count < wanted; ++count) {
            auto record = std::make_unique<dmShip>();
            record->Name = N5String::Format("Ship%d", count);
            record->typeRecord = guard.typeRecord;
            record->Altitude = 7'000'000 + 300.0 * count;
            record->Weapons = guard.Weapons;
            auto* ship = new Ship(game);
            game.AddTask(ship);
            ship->SetSynchronous(true);
            ship->InitFromDescription(guard.location->AddObject(std::move(record)));
            solver.AddPhysicalObject(ship);
            solver.AddCollidable(ship);
        }
        constexpr int frames = 300;
        double ships = 0, physics = 0;
        for (int i = 0; i < frames; ++i) {
            const double start = ClockSeconds();
            // The qualified name calls the base class's Tick directly and passes by an override in
            // GameApp.
            game.N5aApplication::Tick(now += frame);
            const double middle = ClockSeconds();
            solver.Step(frame);
            ships += middle - start;
            physics += ClockSeconds() - middle;
        }
        std::printf("%3d ships: %.3f ms for their steps, %.3f ms for physics\n", count, 1000 * ships / frames,
                    1000 * physics / frames);
    }
    // world and solver are declared after game and so are destroyed before it; the ships have to
    // go while both still exist.
    game.DeleteAllTasks();
}
