#include "app/game_app.h"
#include "app/gate_reflections.h"
#include "app/loading_screen.h"
#include "app/net/game_session.h"
#include "app/player_sky.h"
#include "app/unseen_surroundings.h"
#include "effects/prepare_effects.h"
#include "effects/screen_effect.h"
#include "effects/space_dust.h"
#include "engine/render/device.h"
#include "engine/script/vm.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "interiors/interior.h"
#include "interiors/interior_menu.h"
#include "mission/followers.h"
#include "mission/live_objects.h"
#include "objects/location.h"
#include "objects/object_reference.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physics_solver.h"
#include "objects/scenario.h"
#include "player/prepare_caller.h"
#include "player/ship_tarn.h"
#include "ships/ship_docking.h"
#include "stations/port.h"
#include "universe/hyperjump_tunnel.h"
#include "universe/sky.h"
#include "universe/star_system.h"
#include "world/location_system.h"
#include "world/position.h"
#include "world/selection.h"
#include "world/ship.h"
#include "world/world.h"

#include <algorithm>
#include <mutex>

// Where the player is: his ship in a location, and the way into another one.

void GameApp::UpdatePlayerLocationIndex() {
    if (const dmLocationObject* record = world->FindObject(playerObjectName))
        record->GetIndexPath(&systemIndex, &locationIndex, nullptr);
}

static SeatSettings LeaveSeat(ShipTarn* ship) { return ship ? ship->LeaveSeat() : SeatSettings(); }

void GameApp::CreatePlayerShip(const SeatSettings& seat) {
    actionBindings->ReleaseAll(); // what is held was the last ship's
    actionBindings->OnShipGivenBack();
    auto* const ship = new ShipTarn(*this);
    ship->TakeOver(seat);
    playerShip = ship;
    AddTask(ship);
    if (!FindTask<SpaceDust>())
        AddTask(new SpaceDust);
    ApplyDifficulty();
    ship->SetSynchronous(true); // there is no game without it
    ship->InitFromDescription(world->FindObject(playerObjectName));
    physicsSolver->AddPhysicalObject(ship);
    physicsSolver->AddCollidable(ship);
    ship->Instantiate();
    if (multiplayer.IsFurtherMonitor()) { // it goes where the host's ship is, which it would ram
        ship->SetPhysicsEnabled(false);
        ship->SetEnabled(false);
        ship->GetShipRecord()->GodsMode = 1;
    }
    // A game that was saved as soon as it was loaded brings the news along.
    constexpr const char* news = "ShipChanged";
    if (std::ranges::any_of(vm->PostedEvents(), [](const N5cHandle& waiting) {
            return waiting.HasMember("type") && waiting.Member("type").GetString().View() == news;
        }))
        return;
    const N5cHandle event = MakeEvent(news);
    vm->PostEvent(event);
}

namespace {

// What lies over all rooms: the light of what is bright, and the windows.
void PrepareRooms(GameApp& game) {
    if (game.screenEffect && game.details.IsEnabled(Details::Effects))
        game.screenEffect->DrawBlur(ScreenEffect::Bloom | ScreenEffect::DepthOfField);
    if (game.interiorMenu)
        game.interiorMenu->GetSystem()->Render();
}

// The tasks of the last place took theirs along.
void MakeEffectsReady(GameApp& game) {
    const std::lock_guard loadingScreen(game.loadingLock);
    DevBeginScene();
    PrepareEffects(game);
    PrepareCaller(game);
    PrepareRooms(game);
    DevEndScene();
}

} // namespace

void ShowSky(GameApp& game, const dmLocationSystem& system) {
    const auto choose = [](const N5String& file, const char* usual) {
        return file.IsEmpty() ? std::string(usual) : std::string(file);
    };
    const std::string sky = choose(system.StarsINIFile, DefaultDeepSpace),
                      sun = choose(system.SunINIFile, DefaultSun);
    if (std::exchange(game.skyFile, sky) != sky || !game.deepSpace)
        game.deepSpace = MakeDeepSpace(sky);
    if (game.sun)
        game.sun->Reload(sun);
    else
        game.sun = MakeSun(sun);
}

// The ground tells the solver of itself, so that comes first; the ship comes into a place that is there.
void GameApp::EnterLocation(const SeatSettings& seat) {
    UpdatePlayerLocationIndex();
    dmLocationSystem& system = world->systems[static_cast<std::uint32_t>(systemIndex)];
    RenderGateReflections(*this, system.locations[static_cast<std::uint32_t>(locationIndex)]);
    ShowSky(*this, system);
    newStarSystem = true;
    starSystem = MakeStarSystem(*this, system);
    requests.environmentMap = true; // ships would reflect the last place for some time
    CreatePlayerShip(seat);
    DrawListedUnseen(*this); // drivers know their code again only where nothing else was drawn before
    MakeEffectsReady(*this);
    UpdateCamera();
    if (scenario)
        scenario->OnWorldChange();
}

void GameApp::ChangeLocation(std::string_view arriveIn) {
    const std::string gate = std::exchange(requests.gate, {});
    auto* const player = dynamic_cast<dmShip*>(world->FindObject(playerObjectName));
    const N5String* const link = gate.empty() ? nullptr : world->FindGateLink(gate);
    const dmLocationObject* const exit = link ? world->FindObject(*link) : nullptr;
    if (!player || (!gate.empty() && (!exit || !exit->location)))
        return; // it leads nowhere
    HandOverSavePicture();
    TakeShipsOutOfSession(*this);
    WaitForModels();
    if (auto* interior = dynamic_cast<Interior*>(innerObject))
        interior->Leave();
    if (loadingScreen)
        loadingScreen->Resume(LoadingScreen::Hyperjump,
                              exit && hyperjumpTunnel ? hyperjumpTunnel->GetShortestJump() : 0);
    if (exit) {
        if (scenario)
            scenario->LeaveLocation();
        if (GetSelectedWorldObject() && GetSelectedWorldObject()->Name == gate.c_str())
            SelectWorldObject(nullptr);             // the other one may be in the same location
        constexpr double before = 500, apart = 250; // metres
        constexpr int abreast = 8;                  // those who join again and again have high numbers
        // Nobody knows who else of the session has come out there.
        const int number = multiplayer.session ? multiplayer.playerNumber : 0; // the host's is 0
        PutAtGate(*player, *exit, before, number > 0 ? (1 + (number - 1) % (abreast - 1)) * apart : 0);
        if (playerShip)
            LeadFollowersThrough(*this, *exit);
        player->LinearVelocity = player->AngularVelocity = {};
        if (playerShip && playerShip->GetPhysicsMode() == PhysicsMode::Simulator) {
            constexpr float speed = 100;       // metres per second
            player->Engines[FwdPlanetary] = 0; // there a thrust is no speed: it would push it on for ever
            player->LinearVelocity = ToWorld(player->Orientation, {0, 0, speed});
        }
    }
    const SeatSettings seat = LeaveSeat(playerShip);
    innerObject = nullptr;
    if (playerShip)
        playerShip->OnReplaced(); // the record says where the next one is
    playerShip = nullptr;
    CollectLocationObjects();
    DeleteAllTasks();
    starSystem.reset();
    if (!arriveIn.empty())
        player->LinearVelocity = player->AngularVelocity = {};
    physicsSolver = std::make_unique<ArcadeSolver>();
    EnterLocation(seat);
    if (!arriveIn.empty()) {
        SetInnerObjectByName(arriveIn);
        WaitForModels(); // a station knows its dock then
        if (auto* const port = dynamic_cast<Port*>(innerObject))
            port->ParkShip(*playerShip, multiplayer.session ? multiplayer.playerNumber : 0);
        else
            playerShip->GetDocking().Step(0);
    }
    player->DockingObjectName = {};
    EnterInteriorScene();
    requests.finishInteriorTransition = true; // in the next frame, which ends the loading screen
}

// ---- What the player is in

static InnerObject* FindInnerObject(const dmLocationObject* record) {
    return record ? dynamic_cast<InnerObject*>(FindObjectByDescription(*record)) : nullptr;
}

void GameApp::SetInnerObjectByName(std::string_view name) {
    if (InnerObject* found = FindInnerObject(world->FindObject(name)))
        innerObject = found;
}

void GameApp::ReleaseInnerObjectOf(const dmLocationObject& record) {
    if (!innerObject || FindInnerObject(&record) != innerObject)
        return;
    requests.finishInteriorTransition |= inGame && innerObject->IsRoomActive(); // rooms put the sky away
    innerObject = nullptr;
    if (playerShip)
        playerShip->SetCollidable(nullptr);
}

void GameApp::RecreatePlayerShip() {
    Collidable* const dock = playerShip ? playerShip->GetCollidable() : nullptr;
    const SeatSettings seat = LeaveSeat(playerShip);
    if (playerShip)
        RemoveTask(std::exchange(playerShip, nullptr));
    CreatePlayerShip(seat);
    playerShip->SetCollidable(dock);
    if (playerShip->GetDescription()->OnGround)
        playerShip->PlaceOnGround();
    playerShip->GetShipRecord()->DockingObjectName = {};
    playerShip->TakeSeat();
}
