#include "app/device_reset.h"
#include "app/game_app.h"
#include "app/loading_screen.h"
#include "app/main_window.h"
#include "app/net/game_session.h"
#include "app/pictures.h"
#include "engine/render/device.h"
#include "engine/script/vm.h"
#include "engine/sound/sound_system.h"
#include "game/end_game_screen.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "interiors/interior.h"
#include "interiors/subtitles.h"
#include "mainmenu/loading_indicator.h"
#include "mainmenu/menu.h"
#include "mission/mission_events.h"
#include "mission/scenario_music.h"
#include "objects/location.h"
#include "objects/physics/collidable.h"
#include "objects/physics/physics_solver.h"
#include "objects/scenario.h"
#include "people/phone.h"
#include "platform/clock.h"
#include "player/gun_post.h"
#include "player/on_board_computer.h"
#include "player/ship_tarn.h"
#include "ships/ship_docking.h"
#include "stations/station_kinds.h"
#include "universe/hyperjump_tunnel.h"
#include "world/location_object.h"
#include "world/world.h"

#include <algorithm>

// One frame from its first to its last step. The order matters: what a step finds was left by those before.

namespace {

// The game's own clock stands still while the menu is up, the music doesn't.
float TimeSinceLastTick() {
    static double last = ClockSeconds();
    const double now = ClockSeconds();
    return static_cast<float>(std::min(now - std::exchange(last, now), 0.3));
}

// ---- While the main menu is up

void DrawMenu(GameApp& game) {
    DevBeginScene();
    game.menu->Frame();
    DevEndScene();
    DevPresent();
}

// Whoever pressed Escape as his game ended by itself has nothing to go back to.
void LeaveMenu(GameApp& game) {
    game.requests.leaveMenu = false;
    if (!game.inGame && !game.requests.startWorld)
        return;
    game.LoadStarFields();
    game.menu.reset();
    game.inputSystem->Acquire(); // the mouse may be out on the desktop
    if (game.IsPaused() && game.IsInRoom())
        return; // its voices wait until the game goes on
    N5sSystem::Get()->ResumeCategories({SOUND_SPEECH, SOUND_EFFECTS});
}

void StartRequestedWorld(GameApp& game) {
    if (std::exchange(game.requests.startWorld, false))
        game.StartWorld();
}

void RebuildMenu(GameApp& game) {
    game.requests.rebuildMenu = false;
    if (!game.menu) // the player has left it meanwhile
        return;
    const bool onMainPage = game.menu->GetOpenPage() == Menu::Page::Main;
    const Menu::LoadPageMode mode = game.menu->loadPageMode;
    const std::string saveToStart = game.menu->saveToStart;
    game.menu.reset();
    game.menu = MakeMenu(game, onMainPage ? MenuMain : MenuOptions);
    game.menu->loadPageMode = mode;
    game.menu->saveToStart = saveToStart;
    game.SelectActiveGuiSystem();
}

// The others go on while somebody looks at his menu.
void ServeSessionBelowMenu(GameApp& game) {
    if (!game.inGame)
        return;
    ServeGameSession(game);
    if (!game.requests.returnToMenu)
        return;
    game.menu.reset();
    game.ReturnToMainMenu();
}

void TickMenu(GameApp& game) {
    game.clock.StandStill();
    DrawMenu(game);
    if (std::exchange(game.requests.resetDevice, false))
        ResetDevice(game);
    if (game.requests.leaveMenu)
        LeaveMenu(game);
    StartRequestedWorld(game);
    if (game.menu && !game.menu->IsWaitingForKey())
        game.inputSystem->ReadEvents();
    if (game.requests.rebuildMenu)
        RebuildMenu(game);
    ServeSessionBelowMenu(game);
}

// ---- From where the game is seen

constexpr double Degrees = 3.14159265358979323846 / 180;

double ChooseFieldOfView(const GameApp& game) {
    if (game.multiplayer.session && game.multiplayer.type == MultiplayerState::MultiMonitor)
        return 40 * Degrees;
    if (const GunPost* tower = FindGunPost(game.innerObject))
        return tower->GetFieldOfView();
    if (!game.playerShip)
        return 60 * Degrees;
    const double film = game.playerShip->GetFilmFieldOfView();
    return film > 0 ? film : 60 * Degrees + game.playerShip->GetOutsideZoom();
}

bool IsWithoutDaylight(const GameApp& game) {
    const auto* planet = dynamic_cast<const dmPlanet*>(game.starSystem->GetDescription());
    return game.starSystem->Radius() < 100 || (planet && planet->Type == dmPlanet::Small);
}

// The sky behind a ship deep in an atmosphere is bright where the sun stands.
void MeasureSun(GameApp& game) {
    if (IsWithoutDaylight(game)) {
        game.light.sunGlare = 1;
        return;
    }
    game.UpdateLight();
    const N5mVector camera = game.camera.systemPosition.ToFloat();
    const double lengths = static_cast<double>(camera.Length()) * game.light.sunDirection.Length();
    const double towardsSun = -static_cast<double>(camera.DotWith(game.light.sunDirection));
    constexpr double dusk = 0.1; // as a sine: stars come out while the sun sinks so far below the horizon
    const double facing = lengths > 0 ? std::clamp(8 * (towardsSun / lengths + dusk), 0., 1.) : 0;
    const double altitude = game.playerShip ? game.playerShip->altitude * 0.001 : 1;
    game.light.sunGlare = 1 - std::clamp((1 - altitude / 300) * facing, 0., 1.);
}

void PlaceCamera(GameApp& game) {
    game.camera.fieldOfView = ChooseFieldOfView(game);
    game.camera.eyeTransform.SetIdentity();
    if (!game.starSystem) {
        game.light.sunGlare = 0;
        return;
    }
    game.UpdateCamera();
    game.camera.PlaceEye();
    MeasureSun(game);
}

// ---- While a game runs

// Far from everything a location's own turning shows.
void AdvanceGameClock(GameApp& game) {
    if (!game.IsPaused() && game.starSystem && game.playerShip)
        game.light.skyTurn += game.clock.frameTime * game.starSystem->RotationRate({10e9, 0, 0});
}

// What a mission saves in a film, on the way into a dock or into a new place waits for the end of that, and
// until scripts know who has died. Whoever loads a game must not die at once: a crash ahead has to be over,
// too.
void WritePendingSave(GameApp& game) {
    if (game.requests.save.name.empty())
        return;
    const bool mustWait = game.IsInFilm() || !game.requests.gate.empty() ||
                          game.requests.finishInteriorTransition ||
                          (game.scenario && game.scenario->IsPlayerSentOn()) ||
                          (game.playerShip && (game.playerShip->GetDocking().IsOnItsWay() ||
                                               game.playerShip->warnings.IsCrashNear())) ||
                          IsDestructionUntold(*game.vm);
    if (mustWait)
        return;
    if (!game.playerShip || !game.playerShip->destroyed) {
        const SaveOrder order = game.requests.save;
        PlaceCamera(game); // there may have been no picture of this place yet
        game.SaveGame(order);
    }
    game.requests.save = {};
}

// Long frames are taken in steps that the solver can bear.
void StepPhysics(GameApp& game) {
    if (!game.physicsSolver)
        return;
    constexpr float longest = 0.1f; // seconds
    float remaining = game.clock.frameTime;
    for (; remaining > longest; remaining -= longest)
        game.physicsSolver->Step(longest);
    game.physicsSolver->Step(remaining);
}

void EnterPortAtDock(GameApp& game) {
    if (game.innerObject || !game.playerShip)
        return;
    Collidable* dock = game.playerShip->GetCollidable();
    if (!dynamic_cast<PortBase*>(dock))
        return;
    game.innerObject = dynamic_cast<InnerObject*>(dock);
    if (game.innerObject)
        game.playerShip->CenterCursor();
}

void UpdateVoices(GameApp& game) {
    const float time = game.clock.frameTime;
    if (game.phone)
        game.phone->Update();
    if (game.subtitles)
        game.subtitles->Update(time);
    if (!game.onBoardComputer)
        return;
    const Interior* const interior = game.GetCurrentInterior();
    game.onBoardComputer->SetMuted((interior && interior->IsRoomActive()) ||
                                   (game.playerShip && game.playerShip->views.ShowsFilm()));
    game.onBoardComputer->Update(time);
}

void TellOfMissionTasks(GameApp& game) {
    if (game.requests.showMissionTasks && game.hudMenu)
        game.requests.showMissionTasks = !game.hudMenu->TellOfMissionTasks();
}

// What stands still while the game is paused. False when the frame ends here.
bool RunWorld(GameApp& game) {
    if (game.endGameScreen)
        game.endGameScreen->Tick(game.clock.frameTime);
    if (game.world)
        game.world->Update(game.clock.frameTime);
    StepPhysics(game);
    EnterPortAtDock(game);
    TellOfDestruction(*game.vm);     // before the player may leave the place
    game.starSystem->FollowPlayer(); // at once with the ships that come along
    if (game.scenario && game.scenario->LeadPlayerOn())
        return false;
    if (FollowHost(game))
        return false;
    if (game.playerShip && game.playerShip->destroyed)
        game.requests.gate.clear(); // shot down before it took him
    if (!game.requests.gate.empty()) {
        game.ChangeLocation();
        return false;
    }
    UpdateVoices(game);
    game.starSystem->Advance(game.clock.frameTime); // with what turns in the tasks
    game.N5aApplication::Tick();
    TellOfMissionTasks(game);
    game.UpdateCamera();
    if (game.exchange)
        game.exchange->Update();
    if (game.scenario)
        game.scenario->Update();
    WritePendingSave(game);
    game.vm->Update();
    return true;
}

void ObeyKeysOfFilm(GameApp& game) {
    if (!game.IsCutScene())
        for (const int action : std::exchange(game.requests.afterFilm, {}))
            game.Act(action);
}

bool RunSystem(GameApp& game) {
    if (!game.loadingScreen || !game.loadingScreen->IsRunning()) {
        game.inputSystem->ReadEvents();
        const bool byStick = SteersByJoystick(game); // one that goes tells of places where it never was
        if (std::exchange(game.actionBindings->namesController, byStick) != byStick && game.playerShip)
            game.playerShip->HeedHandsAnew();
        ObeyKeysOfFilm(game);
        // Whoever got the events: rooms, films and windows keep what they hear for themselves.
        game.actionBindings->LetGo();
        if (game.KeysFlyShip())
            game.actionBindings->PressAgain();
    }
    if (game.menu || game.requests.quit)
        return false;
    if (!game.IsPaused())
        return RunWorld(game);
    game.clock.StandStill();
    return true;
}

void RunBetweenSystems(GameApp& game) {
    if (game.hyperjumpTunnel)
        game.hyperjumpTunnel->Update();
    else
        StartRequestedWorld(game);
}

// ---- Rooms. Their models load while the loading screen is up, so a change takes two frames.

void FinishTransition(GameApp& game) {
    game.HandOverSavePicture();
    PlaceCamera(game); // with the light that ships reflect
    game.FinishInteriorTransition();
    if (game.loadingScreen)
        game.loadingScreen->Suspend();
    if (game.loadingIndicator)
        game.loadingIndicator->Release();
    if (game.hyperjumpTunnel)
        game.hyperjumpTunnel->Reset();
    game.requests.finishInteriorTransition = false;
    game.hearsLate = true;
    game.inputSystem->ReadEvents();
    game.hearsLate = false;
    if (game.playerShip)
        game.playerShip->CenterCursor();
    WritePendingSave(game);
}

// True when the frame ended with the change.
bool ChangeRoom(GameApp& game) {
    if (!game.requests.finishInteriorTransition) {
        WritePendingSave(game);
        if (game.innerObject)
            game.innerObject->UpdatePendingRoom();
    }
    if (!game.requests.finishInteriorTransition)
        return false;
    FinishTransition(game);
    return true;
}

// ---- The picture

void LeaveInteriorInFlight(GameApp& game) {
    if (!game.innerObject || !game.playerShip || game.playerShip->GetCollidable() ||
        dynamic_cast<Exterior*>(game.innerObject))
        return;
    if (auto* interior = dynamic_cast<Interior*>(game.innerObject))
        interior->Leave();
    game.innerObject = nullptr;
}

void DrawGame(GameApp& game) {
    ServeGameSession(game);
    if (game.requests.returnToMenu) {
        game.ReturnToMainMenu();
        return;
    }
    PlaceCamera(game);
    LeaveInteriorInFlight(game);
    if (game.starSystem) {
        game.AutoSelectTarget();
        game.Render();
    }
    N5sSystem::Get()->Update3DSounds();
    SavePictures(game);
}

void TickGame(GameApp& game) {
    // A jump may be over sooner than it can be seen. What stands at its end goes on loading meanwhile.
    if (game.loadingScreen && game.loadingScreen->IsTooShort()) {
        const N5cVM::LetOthersIn loaders;
        SleepMilliseconds(5);
        return;
    }
    AdvanceGameClock(game);
    // What scripts themselves destroyed at the end of the last frame. From here on the player may save.
    TellOfDestruction(*game.vm);
    WritePendingSave(game);
    if (game.starSystem) {
        if (!RunSystem(game))
            return;
    } else {
        RunBetweenSystems(game);
    }
    if (game.framesToSkip > 0) {
        --game.framesToSkip;
        return;
    }
    if (!ChangeRoom(game))
        DrawGame(game);
}

} // namespace

void GameApp::Tick() {
    if (requests.quit)
        return;
    const float time = TimeSinceLastTick();
    if (music)
        music->Update(time);
    if (N5sSystem* const sounds = N5sSystem::Get())
        sounds->StepBackForSpeech(time);
    TellOfWrittenSaves();
    RecoverDevice(*this);
    DevApplyStagePreset(0);
    SelectActiveGuiSystem();
    AnswerClosing(*this);
    if (requests.quit)
        return;
    if (menu)
        TickMenu(*this);
    else
        TickGame(*this);
}
