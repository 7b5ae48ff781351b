#include "app/game_app.h"
#include "app/loading_screen.h"
#include "effects/prepare_effects.h"
#include "effects/space_dust.h"
#include "engine/render/device.h"
#include "engine/script/vm.h"
#include "hudmenus/hud.h"
#include "interiors/interior.h"
#include "mission/scenario.h"
#include "objects/physics/physics_solver.h"
#include "player/ship_tarn.h"
#include "universe/location.h"
#include "universe/sky.h"
#include "world/location_system.h"
#include "world/ship.h"
#include "world/world.h"

#include <mutex>

// Where the player is: his ship in a location, and the way into another one.

void GameApp::UpdatePlayerLocationIndex() {
    if (const dmLocationObject* record = world->FindObject(playerObjectName))
        record->GetIndexPath(&systemIndex, &locationIndex, nullptr);
}

void GameApp::CreatePlayerShip() {
    auto* const ship = new ShipTarn(*this);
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
    const N5cHandle event = N5cHandle::New<N5cTable>();
    event.Member("type").Set("ShipChanged");
    vm->PostEvent(event);
}

namespace {

// The tasks of the last place took theirs along.
void MakeEffectsReady(GameApp& game) {
    const std::lock_guard loadingScreen(game.loadingLock);
    DevBeginScene();
    PrepareEffects(game);
    DevEndScene();
}

} // namespace

// The ground tells the solver of itself, so that comes first; the ship comes into a place that is there.
void GameApp::EnterLocation() {
    UpdatePlayerLocationIndex();
    newStarSystem = true;
    starSystem = MakeStarSystem(*this, world->systems[static_cast<std::uint32_t>(systemIndex)]);
    CreatePlayerShip();
    MakeEffectsReady(*this);
    UpdateCamera();
    if (scenario)
        scenario->OnWorldChange();
}

namespace {

// The player's record goes to the gate on the other side. False when there is none.
bool GoThroughGate(dmWorld& world, dmLocationObject& player, const std::string& gate) {
    const N5String* name = world.FindGateLink(gate);
    const dmLocationObject* exit = name ? world.FindObject(*name) : nullptr;
    if (!exit || !exit->location)
        return false;
    if (exit->location != player.location)
        exit->location->AddObject(player.location->RemoveObject(&player));
    player.Latitude = exit->Latitude;
    player.Longitude = exit->Longitude;
    player.Altitude = exit->Altitude;
    player.Orientation = exit->Orientation;
    player.OnGround = 0;
    return true;
}

} // namespace

void GameApp::ChangeLocation() {
    const std::string gate = std::exchange(pendingGate, {});
    dmLocationObject* const player = world->FindObject(playerObjectName);
    if (!player)
        return;
    if (playerShip)
        playerShip->SaveToDescription();
    if (!gate.empty() && !GoThroughGate(*world, *player, gate))
        return;
    WaitForModels();
    if (auto* interior = dynamic_cast<Interior*>(innerObject))
        interior->Leave();
    if (loadingScreen)
        loadingScreen->Resume(LoadingScreen::Hyperjump);
    innerObject = nullptr;
    playerShip = nullptr;
    CollectLocationObjects();
    DeleteAllTasks();
    starSystem.reset();
    physicsSolver = std::make_unique<ArcadeSolver>();
    EnterLocation();
    EnterInteriorScene();
    requests.finishInteriorTransition = true;
}

void GameApp::RecreatePlayerShip() {
    Collidable* const dock = playerShip ? playerShip->GetCollidable() : nullptr;
    if (playerShip)
        RemoveTask(std::exchange(playerShip, nullptr));
    CreatePlayerShip();
    playerShip->SetCollidable(dock);
    if (playerShip->GetDescription()->OnGround)
        playerShip->PlaceOnGround();
    playerShip->GetShipRecord()->DockingObjectName = {};
}
