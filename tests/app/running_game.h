/*
 * Builds a GameApp whose place, ship, scenario, solver and sky are replaced by doubles, and lets a
 * test run it frame by frame. The place, the ship, the scenario and the sky append words to one
 * log that the fixture owns, so the order of words is the order of calls; the solver collects its
 * time steps apart. SetUp hangs the doubles into the game, Tick empties the log, runs a frame and
 * returns what was written, and the accessors give the doubles back in their own types.
 */
#pragma once

#include "app/game_app.h"
#include "engine/render/device_objects.h"
#include "engine/script/vm.h"
#include "engine/sound/sound_system.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "objects/location.h"
#include "objects/physics/physics_solver.h"
#include "objects/scenario.h"
#include "people/phone.h"
#include "platform/window.h"
#include "player/on_board_computer.h"
#include "player/ship_tarn.h"
#include "tests/support/drawing.h"
#include "universe/sky.h"

// A game in which every subsystem is there and writes down what the frame asks of it.

using Log = std::vector<std::string>;

struct NotedLocation : TarnLocation {
    explicit NotedLocation(Log& log)
        : log(log) {}
    float Radius() const override { return 6000; }
    float SurfaceDistance(const TVector<double>&, Collidable**) override { return 0; }
    int DetailLevel(const TVector<double>&) const override { return detailLevel; }
    void Render(const View& view) override {
        // BodiesOnly is told apart from the other modes, which share one word; lastView holds the
        // latest view of either kind.
        log.push_back(view.mode == View::BodiesOnly ? "bodies" : "star system");
        lastView = view;
    }
    void PostRender() override { log.push_back("location ends"); }
    void DrawSunAndFlares(bool) override { log.push_back("sun and flares"); }
    void GetSunLight(Light& light) const override { light = sunLight; }
    ClipPlanes GetFlightClipPlanes() const override { return {11, 16000}; }
    ClipPlanes GetViewClipPlanes() const override { return {21, 26000}; }
    void RestoreDeviceObjects() override { log.push_back("location restored"); }

    Log& log;
    int detailLevel = 3;
    Light sunLight{{0, 0, 1}, 0xFFFFFFFF, 0xFF000000};
    View lastView;
};

struct NotedShip : ShipTarn {
    NotedShip(GameApp& game, Log& log)
        : ShipTarn(game)
        , log(log) {}
    // The word "tasks" in a log stands for this call, as SetUp adds the ship to the game's tasks.
    void Update() override { log.push_back("tasks"); }
    bool UsesMouseSteering() const override { return mouseSteering; }
    void StopWeapons() override { log.push_back("weapons stop"); }
    void SetAfterburner(bool on) override { log.push_back(on ? "afterburner" : "afterburner off"); }
    void SetPointerPosition(float, float) override { log.push_back("steers"); }
    float GetOutsideZoom() const override { return zoom; }
    N5mVector GetCursorPosition() const override { return cursor; }
    void RenderCockpit(const N5mMatrix&) override { log.push_back("cockpit"); }
    void RenderOverlay() override { log.push_back("overlay"); }
    void DrawPager() override { log.push_back("pager"); }

    Log& log;
    bool mouseSteering = true;
    float zoom = 0;
    N5mVector cursor{50, 50, 0};
};

struct NotedScenario : Scenario {
    explicit NotedScenario(Log& log)
        : log(log) {}
    void Update() override { log.push_back("scenario"); }
    void RemoveObject(dmLocationObject&, bool) override {}
    void RenderShips(const ShipView&, const ShipFilter& filter, bool, DWORD, DrawExtra) override {
        // Each call's filter is kept, but calls in a row make one word: three calls before the
        // cockpit and one after it read ships, cockpit, ships. Tick doesn't empty drawn, so it
        // grows from frame to frame.
        drawn.push_back(filter);
        if (log.empty() || log.back() != "ships")
            log.push_back("ships");
    }
    void RenderPointSiluettes(const ShipView&, const ShipFilter&, SilhouetteMarker&,
                              SilhouettePoints&) override {}

    Log& log;
    std::vector<ShipFilter> drawn;
};

struct NotedSolver : PhysicsSolver {
    // Collects over frames as well; a test that wants one frame's steps clears them before its
    // Tick.
    void Step(float time) override { steps.push_back(time); }
    std::vector<float> steps;
};

struct NotedSky : DeepSpace {
    explicit NotedSky(Log& log)
        : log(log) {}
    void LoadTextures() override {}
    void ReleaseTextures() override {}
    void Render(const N5mMatrix&, const N5mMatrix&, float) override { log.push_back("sky"); }
    Log& log;
};

struct PlainHud : HUD {
    bool Accepts(LiveObject&, int&) override { return false; }
    void Draw(Pass) override {}
    void BeginStencilMark() override {}
    void EndStencilMark() override {}
};

class WholeGame : public Drawing {
protected:
    void SetUp() override {
        Drawing::SetUp();
        game = std::make_unique<GameApp>();
        game->inputSystem = std::make_unique<N5InputSystem>(window);
        // The callback gets a bare pointer to the game, which has to stay this very object as long
        // as its input system calls back.
        game->inputSystem->SetEventCallback({GameApp::OnInputEvent, game.get()});
        game->actionBindings->SetInputSystem(game->inputSystem.get());
        game->starSystem = std::make_unique<NotedLocation>(log);
        game->scenario = std::make_unique<NotedScenario>(log);
        game->physicsSolver = std::make_unique<NotedSolver>();
        game->deepSpace = std::make_unique<NotedSky>(log);
        ship = new NotedShip(*game, log);
        game->playerShip = ship;
        game->AddTask(ship);
    }
    void TearDown() override {
        // The game goes before the base class takes down what it set up, the reverse of SetUp, and
        // while the log that its doubles refer to still exists.
        game.reset();
        Drawing::TearDown();
    }

    // These casts aren't checked at run time. A test that exchanges a subsystem and still calls
    // its accessor has to derive the new one from the same double.
    NotedLocation& Location() { return static_cast<NotedLocation&>(*game->starSystem); }
    NotedScenario& Mission() { return static_cast<NotedScenario&>(*game->scenario); }
    std::vector<float>& PhysicsSteps() { return static_cast<NotedSolver&>(*game->physicsSolver).steps; }

    // What one frame did.
    Log Tick() {
        // Words written between two frames, while a test changes something, don't count.
        log.clear();
        game->Tick();
        return log;
    }

    N5sSystem sounds{IDirectSound8::Pulled};
    Window window{"", 64, 64, false};
    Log log;
    std::unique_ptr<GameApp> game;
    NotedShip* ship = nullptr;
};
