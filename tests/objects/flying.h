/*
 * Gives tests a ship that can be observed and a place to fly it without the game's main loop.
 * AddShip() creates a ship and registers it with both the game and the solver. Fly() then repeats
 * the frame: pilot, ship updates, solver step, clock. Physics mode and flags are global, so the
 * place resets them when it goes.
 */
#pragma once

#include "app/game_app.h"
#include "objects/flight/computerized_ship.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physics_solver.h"

#include <gtest/gtest.h>

class FlyingShip : public ComputerizedShip {
public:
    FlyingShip(GameApp& game, bool isPlayer)
        : ComputerizedShip(game)
        , isPlayer(isPlayer) {}
    // Unloads while this class's overrides are still in effect; in the base's destructor they no
    // longer would be.
    ~FlyingShip() override { Unload(); }

    bool IsPlayer() const override { return isPlayer; }
    N5mVector GetUpVector() const override { return GetLocalUp(); }
    void OnOrbitalEngineIgnited() override { ++ignitions; }
    bool OnCollision(const N5mVector& impact, const RayHit& hit) override {
        // Noted before the base class handles the collision, so a test can tell that the ship
        // touched something even if it didn't stay there.
        hardestImpact = std::max(hardestImpact, impact.Length());
        return ComputerizedShip::OnCollision(impact, hit);
    }

    N5mVector GetBodyVelocity() const { return ToBody(GetOrientation(), GetVelocity() + GetExtraVelocity()); }
    void Breathe(float density) { // air
        GetEnvironment().airDensity = density;
        GetEnvironment().airResistance = GetEnvironment().dragCoefficients * density;
    }

    const bool isPlayer;
    int ignitions = 0;
    float hardestImpact = 0;
};

// A place for ships, high above a ground that isn't there. A pilot acts before each frameLength.
class Sky {
public:
    static constexpr double Ground = 1'000'000; // metres from the centre, +Y is up

    ~Sky() {
        // The ships are deleted here, while the solver they were added to still exists. Mode and
        // flags would otherwise carry over into the next test.
        game.DeleteAllTasks();
        SetGlobalPhysicsMode(PhysicsMode::Arcade);
        SetGlobalPhysicsFlags(ComputerControlledFlags);
    }

    // The game owns the ship, and the reference holds until the tasks are deleted. A null type
    // leaves the ship without loaded data.
    FlyingShip& AddShip(bool isPlayer, const char* type = TEST_DATA "/racer/racer.ini") {
        auto* ship = new FlyingShip(game, isPlayer);
        game.AddTask(ship);
        ship->SetSynchronous(true);
        ship->SetPosition({0, Ground + 5000, 0});
        ship->SetOrientation({});
        ship->altitude = 5000;
        solver.AddPhysicalObject(ship);
        if (type)
            ship->Load(type);
        return *ship;
    }

    void Fly(double seconds, const std::function<void()>& pilot = {}) {
        // The end lies half a frame early, so rounding in the clock can't add or drop a frame. One
        // second at 0.05 ends at 0.975: the frame at 0.95 still runs, the one at 1.0 doesn't.
        for (const double end = game.clock.gameTime + seconds - frameLength / 2; game.clock.gameTime < end;) {
            if (pilot)
                pilot();
            game.clock.frameTime = frameLength;
            for (DynamicShip* ship : AllCollection<DynamicShip>::Array)
                ship->Update();
            solver.Step(frameLength);
            // Advanced last, so the pilot and the ships see the time at which their frame begins.
            game.clock.gameTime += frameLength;
        }
    }

    // Keeps a channel on.
    void Hold(FlyingShip& ship, int channel, double seconds) {
        ship.RequestEngine(channel, true);
        Fly(seconds);
        ship.RequestEngine(channel, false);
    }

    GameApp game;
    ArcadeSolver solver;
    float frameLength = 0.05f; // seconds
};

class Flying : public testing::Test, public Sky {};
