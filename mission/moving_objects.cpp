#include "engine/script/vm.h"
#include "game/running_game.h"
#include "mission/live_objects.h"
#include "mission/placement.h"
#include "objects/artificial_object.h"
#include "objects/location.h"
#include "player/ship_tarn.h"
#include "ships/ship.h"
#include "world/location.h"
#include "world/ship.h"
#include "world/world.h"

#include <algorithm>

// From one location into another, and from one type of ship into another. What lives gives its state to its
// record, the record moves on, and comes to life again when the player is there, too.

namespace {

constexpr double ShipClearance = 250; // metres between ships that come out of a gate

bool IsFree(const dmLocation& location, const TVector<double>& point, const dmLocationObject& moving) {
    for (std::uint32_t i = 0; i < location.GetObjectCount(); ++i) {
        const dmLocationObject& other = *location.GetObject(i);
        const LiveObject* live = FindObjectByDescription(other);
        const TVector<double> place = live ? live->GetPosition() : other.CentrePosition();
        if (&other != &moving && other.kind == ObjectKind::Ship && (place - point).Length() < ShipClearance)
            return false;
    }
    return true;
}

void MoveRecord(dmLocationObject& record, dmLocation& target) {
    if (record.location != &target)
        target.AddObject(record.location->RemoveObject(&record));
}

} // namespace

void PutAtGate(dmLocationObject& record, const dmLocationObject& gate, double distance, double aside) {
    constexpr double step = 300; // metres
    TVector<double> place = gate.CentrePosition();
    N5mMatrix turn;
    gate.Orientation.ToMatrix(turn);
    place += Widen(turn.x) * aside;
    const TVector<double> away = Widen(turn.y);
    while (!IsFree(*gate.location, place + away * distance, record))
        distance += step;

    // Its nose points away from the gate, which looks along its own Y.
    constexpr N5mMatrix outwards{{-1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {}};
    MoveRecord(record, *gate.location);
    SetCentrePosition(record, place + away * distance);
    record.Orientation = TurnIntoFrame(N5mQuaternion().FromMatrix(outwards), {turn.x, turn.y, turn.z, {}});
    if (auto* ship = dynamic_cast<dmShip*>(&record))
        ship->Engines[0] = 1;
}

void PutAtPlace(dmLocationObject& record, const LiveObjects::Destination& destination) {
    MoveRecord(record, destination.location);
    SetCentrePosition(record, destination.position);
    if (!destination.onGround)
        return;
    record.Orientation = StandingOrientation(destination.position);
    record.OnGround = 1;
    constexpr double above = 100; // metres; ships are put onto the ground from there
    if (destination.location.kind == LocationKind::Planet)
        record.Altitude = record.kind == ObjectKind::Ship
                              ? record.Altitude - destination.location.GetRadius() + above
                              : destination.altitude;
}

// The object goes, its record stays.
void LiveObjects::Release(dmLocationObject& record) {
    LiveObject* const object = FindObjectByDescription(record);
    if (!object)
        return;
    object->SaveState(record);
    if (const auto* ship = dynamic_cast<const Ship*>(object))
        Forget(*ship);
    game.RemoveTask(object);
}

void LiveObjects::Relocate(dmLocationObject& record, const Destination& destination) {
    const LiveObject* const object = FindObjectByDescription(record);
    if (IsForeign(record) || (object && !object->IsWhole())) // a wreck takes its record with it
        return;
    Release(record);
    PutAtPlace(record, destination);
    if (auto* ship = dynamic_cast<dmShip*>(&record)) {
        ship->AI.Clear();
        ship->AIQueue.Clear();
    }
    Create(record);
}

void LiveObjects::PassThroughGate(dmLocationObject& record, dmLocationObject& exit) {
    constexpr double distance = 1000; // metres
    if (LiveObject* const gate = FindObjectByDescription(exit))
        gate->SaveState(exit); // it may have moved
    Release(record);
    PutAtGate(record, exit, distance);
    Create(record);
}

// ---- Into the neighbouring location, without a gate

namespace {

// The same place in space, seen from another location.
void ChangeFrame(Ship& ship, const dmLocation& from, const dmLocation& to) {
    N5mMatrix back, orientation;
    N5mMatrix::Inverse(back, to.GetRotation());
    ship.SetPosition(to.ConvertFrom(from, ship.GetPosition()));
    const N5mMatrix turn = from.GetRotation() * back;
    ship.GetOrientation().ToMatrix(orientation);
    ship.SetOrientation(N5mQuaternion().FromMatrix(orientation * turn));
    N5mVector velocity;
    ship.SetVelocity(ship.GetVelocity().TransformDirection(velocity, turn));
}

} // namespace

// Some ships come along; the others stay where they are, and sleep.
void LiveObjects::FollowPlayer() {
    dmLocation* const target = game.starSystem ? game.starSystem->GetDescription() : nullptr;
    if (!location || !target || target == location)
        return;
    std::vector<WeakReference<Ship>> companions;
    for (const WeakReference<Ship>& reference : std::exchange(ships, {})) {
        Ship* const ship = reference.Get();
        dmShip* const record = ship ? ship->GetShipRecord() : nullptr;
        if (record && target && location && record->AlwaysInPlayerWorld && !ship->IsExploded()) {
            ship->WaitForLoad(); // which looks for its weapons in the record's location
            ChangeFrame(*ship, *location, *target);
            MoveRecord(*record, *target);
            companions.push_back(reference);
        } else if (ship) {
            if (record)
                ship->SaveState(*record);
            game.RemoveTask(ship);
        }
    }
    AwakenLocation();
    ships.insert(ships.end(), companions.begin(), companions.end());
}

// ---- Types of ships

bool ChangeShipType(dmShip& ship, std::string_view typeName) {
    dmEquipmentInfo* const type = ship.location->world->FindEquipment(typeName);
    if (!dynamic_cast<dmShipInfo*>(type))
        return false;
    if (ship.Model != typeName)
        ship.Upgrades.Clear();
    ship.Weapons = static_cast<const dmShipInfo*>(type)->Weapons;
    ship.ChangeType(*type);
    return true;
}

namespace {

// Not while the ship itself is at work.
class ReloadPlayerShip : public N5aTask {
public:
    explicit ReloadPlayerShip(RunningGame& game)
        : N5aTask("ReloadShip", 1, 0)
        , game(game) {}
    void Update() override {
        flags = Deleting;
        if (game.playerShip)
            game.RecreatePlayerShip();
    }

private:
    RunningGame& game;
};

} // namespace

void LiveObjects::ReloadShip(dmShip& record, std::string_view typeName) {
    LiveObject* const object = FindObjectByDescription(record);
    if (IsForeign(record) || (object && object != game.playerShip && !object->IsWhole()))
        return;
    if (object) {
        object->WaitForLoad(); // which reads the record
        object->SaveState(record);
    }
    if (!ChangeShipType(record, typeName) || !object)
        return;
    if (object == game.playerShip) {
        game.playerShip->OnReplaced();
        game.AddTask(new ReloadPlayerShip(game));
        return;
    }
    const auto entry = std::ranges::find_if(
        ships, [&](const WeakReference<Ship>& reference) { return reference.Get() == object; });
    const auto position = static_cast<std::size_t>(entry - ships.begin());
    if (entry == ships.end())
        return;
    ships.erase(entry);
    game.RemoveTask(object);
    MakeShip(record, position);
}
