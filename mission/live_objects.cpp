/*
 * Brings the records of the player's location to life and takes them out again. AwakenLocation and
 * Create both go through Make, which builds ships here and leaves other objects to the star
 * system's list. Update then follows the player, drops what has exploded, shows what has loaded
 * and sends ships through gates. The list of ships holds weak references only: dropping one does
 * not end the ship, which takes ScheduleRemoval.
 */
#include "mission/live_objects.h"

#include "game/running_game.h"
#include "mission/mission_events.h"
#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"
#include "objects/location.h"
#include "objects/physics/physics_solver.h"
#include "objects/victories.h"
#include "player/ship_tarn.h"
#include "ships/ship.h"
#include "weaponry/weapons.h"
#include "world/location.h"
#include "world/selection.h"
#include "world/ship.h"
#include "world/world.h"

#include <algorithm>
#include <utility>

bool IsForeign(const dmLocationObject& record) {
    // A record without a live ship is not foreign, whoever it belongs to.
    auto* const ship = dynamic_cast<Ship*>(FindObjectByDescription(record));
    return ship && ship->GetWeapons().remote;
}

// ---- Arriving

void LiveObjects::AwakenLocation() {
    const dmLocation* const left =
        std::exchange(location, game.starSystem ? game.starSystem->GetDescription() : nullptr);
    const dmLocationObject* const target = GetSelectedWorldObject();
    // A target that already stands in the new location stays selected, and so does any target when
    // the location has not changed.
    if (left && left != location && (!target || target->location == left))
        SelectWorldObject(nullptr); // nobody sees or reaches it from here
    // Only the references go; the loop below makes ships for records that nothing shows yet.
    ships.clear();
    for (std::uint32_t i = 0; location && i < location->GetObjectCount(); ++i)
        if (location->GetObject(i)->Name != game.playerObjectName &&
            !FindObjectByDescription(*location->GetObject(i)))
            Make(*location->GetObject(i));
}

LiveObject* LiveObjects::Create(dmLocationObject& record) {
    // Null as well when the record already has an object, so one record does not get two.
    if (!location || record.location != location || FindObjectByDescription(record))
        return nullptr;
    LiveObject* const object = Make(record);
    if (auto* placed = dynamic_cast<ArtificialObject*>(object))
        placed->UpdatePlacement(true);
    return object;
}

LiveObject* LiveObjects::Make(dmLocationObject& record) {
    if (record.kind != ObjectKind::Ship)
        return MakeOther(record);
    // The host flies the ships of the place; the others see them through the session.
    if (game.multiplayer.IsGuest())
        return nullptr;
    // The size before the new ship is added, so it goes to the end.
    MakeShip(record, ships.size());
    return FindObjectByDescription(record);
}

void LiveObjects::MakeShip(dmLocationObject& record, std::size_t position) {
    auto* const ship = new Ship(game);
    Register(*ship);
    // Register appends the ship, and this moves it to its position while the others keep their
    // order: A, B, C with a new N at 1 becomes A, N, B, C. The position may be at most the size
    // before Register.
    std::rotate(ships.begin() + static_cast<std::ptrdiff_t>(position), ships.end() - 1, ships.end());
    ship->InitFromDescription(&record);
}

void LiveObjects::Register(Ship& ship) {
    game.AddTask(&ship);
    game.physicsSolver->AddPhysicalObject(&ship);
    game.physicsSolver->AddCollidable(&ship);
    ships.emplace_back(&ship);
}

LiveObject* LiveObjects::MakeOther(dmLocationObject& record) {
    ArtificialObjectList* const objects = game.starSystem->GetObjects();
    return objects ? &objects->Create(record) : nullptr;
}

// ---- Every frame

std::vector<Ship*> LiveObjects::GetShips() const {
    // A list of its own, so callers can go on walking it while the references change.
    std::vector<Ship*> living;
    for (const WeakReference<Ship>& reference : ships)
        if (Ship* ship = reference.Get())
            living.push_back(ship);
    return living;
}

void LiveObjects::Update() {
    if (!location || !game.starSystem)
        return;
    FollowPlayer();
    DropExplodedShips();
    ShowLoadedShips();
    PassGates();
}

void LiveObjects::DropExplodedShips() {
    // References whose ship is already gone are dropped too. An exploded ship is scheduled for
    // removal only if nobody has done so before.
    std::erase_if(ships, [](const WeakReference<Ship>& reference) {
        Ship* const ship = reference.Get();
        if (ship && !ship->IsExploded())
            return false;
        if (ship && !ship->IsBeingRemoved())
            ship->ScheduleRemoval();
        return true;
    });
}

void LiveObjects::ShowLoadedShips() {
    // Asked every frame, because a ship may finish loading at any time; IsInScene keeps it from
    // being instantiated twice.
    for (Ship* ship : GetShips())
        if (ship->IsLoaded() && !ship->IsBusy() && !ship->IsInScene())
            ship->Instantiate();
}

// One that leads somewhere: the other one may have been destroyed. Who is fast is before it in one frame and
// behind it in the next.
const dmLocationObject* LiveObjects::FindGateOnWay(const Ship& ship) const {
    ArtificialObjectList* const objects = game.starSystem->GetObjects();
    if (!objects)
        return nullptr;
    // With a motion of 6000 and a frame of 0.05 seconds the ship has come 300 since the last
    // frame, enough to jump over a gate. So the place itself is tested first, then the way to it.
    const TVector<double> place = ship.GetPosition(),
                          before = place - Widen(ship.GetMotion() * game.clock.frameTime);
    const ArtificialObject* gate = objects->FindCrossing(place, place, true);
    if (!gate)
        gate = objects->FindCrossing(before, place, false);
    const N5String* const link =
        gate && game.world ? game.world->FindGateLink(gate->GetName().View()) : nullptr;
    return link && game.world->FindObject(*link) ? gate->GetDescription() : nullptr;
}

void LiveObjects::PassGates() {
    for (Ship* ship : GetShips()) {
        const dmLocationObject* const record = ship->GetDescription();
        const dmLocationObject* const gate =
            ship->IsLoaded() && record && !IsForeign(*record) ? FindGateOnWay(*ship) : nullptr;
        // The link can be followed without a test, because FindGateOnWay returns only gates whose
        // link leads to an existing object.
        dmLocationObject* const exit =
            gate ? game.world->FindObject(game.world->FindGateLink(gate->Name.View())->View()) : nullptr;
        if (exit && exit->location)
            PassThroughGate(*ship->GetDescription(), *exit);
    }
    // The player is not moved here: his passage is only requested, and not while he is destroyed
    // or inside an inner object.
    if (!game.playerShip || game.playerShip->destroyed || game.innerObject)
        return;
    if (const dmLocationObject* gate = FindGateOnWay(*game.playerShip))
        game.requests.gate = gate->Name.View(); // in the next frame he comes out of the other one
}

// ---- Leaving

void LiveObjects::Forget(const Ship& ship) {
    std::erase_if(ships, [&](const WeakReference<Ship>& reference) { return reference == &ship; });
}

void LiveObjects::OnShipDestroyed(Ship& ship) {
    dmLocationObject* const record = ship.GetDescription();
    if (!record)
        return;
    // Without a record there is neither an event nor a victory; with one, it is marked as ending
    // before anyone hears of it.
    record->SetEnding();
    PostShipDestroyed(ship);
    CountVictory(*record, ship.GetAttacker());
}

void LiveObjects::Remove(dmLocationObject& record, bool destroyed) {
    // The player's own ship explodes whatever `destroyed` says, and its record stays untouched
    // here.
    if (game.playerShip && game.playerShip->GetDescription() == &record)
        return game.playerShip->Explode();
    game.ReleaseInnerObjectOf(record);
    LiveObject* const object = FindObjectByDescription(record);
    // Nothing shows this record, so it is enough to take it out of its location.
    if (!object) {
        if (record.location)
            record.location->RemoveObject(&record);
        return;
    }
    if (auto* ship = dynamic_cast<Ship*>(object)) {
        ship->SetPhysicsEnabled(false);
        // A ship that has exploded already is not reported again, so its victory does not count
        // twice here.
        if (destroyed && !ship->IsExploded())
            OnShipDestroyed(*ship);
        Forget(*ship);
    } else if (auto* placed = dynamic_cast<ArtificialObject*>(object)) {
        ArtificialObjectList* const objects = game.starSystem ? game.starSystem->GetObjects() : nullptr;
        if (const int index = objects ? objects->IndexOf(placed) : -1; index >= 0)
            objects->RemoveAt(index);
    }
    record.SetEnding();
    object->ScheduleRemoval(); // with its record
}

void LiveObjects::Save() {
    // Exploded ships are scheduled for removal first, so that the loop passes them over.
    DropExplodedShips();
    for (std::uint32_t i = 0; i < AllCollection<LiveObject>::Array.Count(); ++i) {
        LiveObject& object = *AllCollection<LiveObject>::Array[i];
        if (object.GetDescription() && !(object.flags & N5aTask::Deleting) && !object.IsBeingRemoved())
            object.SaveState(*object.GetDescription());
    }
}
