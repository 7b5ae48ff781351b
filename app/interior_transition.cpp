/*
 * Carries the game over between rooms and open space. FinishInteriorTransition asks ShowsSpace
 * whether space is seen from the present room: if so, it reloads the sky, places the camera and
 * prepares what is near, else it releases the textures of space and removes the temporary ships.
 * The loading screen ends after that work. EnterInteriorScene sets light, objects and camera, and
 * stops early where a room is active. Drawing and camera changes that the loading screen's thread
 * could meet are done under the loading lock.
 */
#include "app/game_app.h"
#include "app/loading_screen.h"
#include "app/unseen_surroundings.h"
#include "engine/render/device.h"
#include "engine/script/vm.h"
#include "interiors/interior.h"
#include "interiors/room.h"
#include "objects/artificial_object_list.h"
#include "objects/location.h"
#include "objects/object_loading.h"
#include "objects/physics/collidable.h"
#include "objects/physics/physical_object.h"
#include "objects/scenario.h"
#include "platform/system.h"
#include "player/ship_tarn.h"
#include "ships/ship_docking.h"
#include "universe/sky.h"
#include "world/interior.h"
#include "world/location_system.h"
#include "world/ship.h"
#include "world/station_info.h"
#include "world/world.h"

#include <algorithm>

// The way between the rooms of a station and the space around it.

namespace {

// Ships that a script sent on their way for the player to see.
bool IsTemporary(const dmLocationObject& record) {
    const auto* ship = dynamic_cast<const dmShip*>(&record);
    // One such task among several is enough; records that are no ships never count.
    return ship && std::ranges::any_of(ship->AI, [](const dmShipTask& task) {
               return task.Type == "TempShip" || task.Type == "Leave";
           });
}

// Searches all systems, not only the present one. It only collects, because removing an object
// during the walk could shift the indices it counts by.
std::vector<dmLocationObject*> FindTemporaryShips(const dmWorld& world) {
    std::vector<dmLocationObject*> found;
    for (const dmLocationSystem& system : world.systems)
        for (const dmLocation& location : system.locations)
            for (std::uint32_t i = 0; i < location.GetObjectCount(); ++i)
                if (IsTemporary(*location.GetObject(i)))
                    found.push_back(location.GetObject(i));
    return found;
}

// Ships that should stand on something and don't are in flight.
void LetShipsFly() {
    for (LiveObject* object : AllCollection<LiveObject>::Array) {
        auto* ship = dynamic_cast<PhysicalObject*>(object);
        auto* record = dynamic_cast<dmShip*>(object->GetDescription());
        // Needs both the live object and its ship record. Without something to stand on the record
        // loses its ground flag.
        if (ship && record && !ship->HasCollidable())
            record->OnGround = 0;
    }
}

// What is near by has its model when the loading screen goes, instead of coming up later.
void ShowSurroundings(GameApp& game) {
    // Walks an array of its own, in case instantiating a ship changes the common one.
    const TArray<LiveObject*> objects = AllCollection<LiveObject>::Array;
    for (LiveObject* object : objects)
        if (dynamic_cast<Ship*>(object) && object->IsLoaded() && !object->IsBusy() && !object->IsInScene())
            object->Instantiate();
    if (ArtificialObjectList* placed = game.starSystem ? game.starSystem->GetObjects() : nullptr)
        placed->Update(game.camera.worldPosition);
    game.WaitForModels();
}

void ReflectPlace(GameApp& game) {
    // Taking the request also clears it, so one request paints the surroundings once.
    if (!std::exchange(game.requests.environmentMap, false))
        return;
    // The lock comes before the scene begins. Taken inside, it could wait for the loading screen's
    // thread while that one waits for the device.
    const std::lock_guard lock(game.loadingLock);
    DevBeginScene();
    game.RenderEnvironment();
    DevEndScene();
}

} // namespace

void GameApp::SettleObjects() {
    if (ArtificialObjectList* objects = starSystem ? starSystem->GetObjects() : nullptr)
        objects->ResetPlacement();
    const TArray<LiveObject*> objects = AllCollection<LiveObject>::Array;
    // Objects are put on the ground before LetShipsFly looks, since it judges by what each ship
    // stands on now.
    for (LiveObject* object : objects)
        object->PlaceOnGround();
    LetShipsFly();
}

void GameApp::CollectLocationObjects() {
    if (!world || !scenario)
        return;
    // The player's own ship stays, even if a script gave it one of these tasks.
    for (dmLocationObject* record : FindTemporaryShips(*world))
        if (record->Name != playerObjectName)
            scenario->RemoveObject(*record, false);
}

void GameApp::LeaveSpaceScene() {
    if (deepSpace)
        deepSpace->ReleaseTextures();
    CollectLocationObjects();
}

// Out of some rooms, too.
static bool ShowsSpace(const Interior& interior) {
    // No current room, or a hidden one, counts as open space. A visible room without a record
    // counts as closed.
    const InteriorRoom* const room = interior.GetCurrentRoom();
    const dmInteriorRoom* const record = interior.GetCurrentRoomRecord();
    return !room || room->IsHidden() || (record && record->typeRoom->IsExternRoom);
}

void GameApp::FinishInteriorTransition() {
    const Interior* const interior = GetCurrentInterior();
    const bool outside = !interior || ShowsSpace(*interior);
    if (outside)
        ReloadSkyboxTextures();
    else
        LeaveSpaceScene();
    WaitForModels();
    if (outside) {
        // The camera comes first: the surface is rebuilt where it is, and the placed objects are
        // updated for its position.
        UpdateCamera();
        camera.PlaceEye();
        if (starSystem)
            starSystem->RebuildSurfaceAtCamera();
        ShowSurroundings(*this);
        ReflectPlace(*this);
        DrawSurroundingsUnseen(*this);
        KeepMemoryReady(256);
    }
    DrawListedUnseen(*this);
    if (loadingScreen)
        loadingScreen->Finish();
    if (outside)
        SettleObjects();
}

void GameApp::EnterInteriorScene() {
    UpdateLight(); // in which the ground below is painted
    // Needs the light that UpdateLight has just worked out.
    sun->SetDirection(light.TowardsSun());
    SettleObjects();
    if (innerObject && innerObject->IsRoomActive())
        return;
    {
        // The block gives the lock back before the surface is prepared, so that the loading screen
        // can draw meanwhile.
        const std::lock_guard lock(loadingLock);
        UpdateCamera();
        DevSetTransform(TransformWorld, {});
        camera.PlaceEye();
    }
    if (starSystem)
        starSystem->PrepareSurfaceAt(camera.systemPosition);
    // Only a ship held by an interior is let go; one that stands on something else, or on nothing,
    // keeps its state.
    if (playerShip && dynamic_cast<Interior*>(playerShip->GetCollidable()))
        playerShip->GetDocking().LetGo();
}
