/*
 * Reads the Parameters of an object, for kinds that have a state of their own.
 * ReadObjectParameters visits that state with a StateReader, and then a Complete function settles
 * what depends on several fields, such as a docking place or the deposit an object stands on. The
 * type record, where there is one, must be set before, as the reader and the checks use it.
 */
#include "world/equipment.h"
#include "world/object_state.h"
#include "world/readers.h"
#include "world/saved_state.h"

namespace {

// What follows from the state of an object, and from what the script leaves out.

void Complete(dmShip& ship, const N5cHandle& parameters) {
    if (!ship.DockingObjectName.IsEmpty())
        ReadRequired(parameters, "DockingCheckPoint", ship.DockingCheckPoint);
    ship.DockingObjectName = ship.DockingObjectName.Substring(0, dmShip::DockingNameLength);
}

// The last visit becomes the present game time when the table has none, except for an object
// without a deposit that brings its own Resources.
void Complete(dmDepositObject& object, const dmWorld& world, const dmLocation& location,
              const N5cHandle& parameters) {
    const EquipmentKind type = object.typeRecord ? object.typeRecord->kind : EquipmentKind::None;
    if (type == EquipmentKind::Drill || type == EquipmentKind::Weapon || type == EquipmentKind::WeaponTower ||
        type == EquipmentKind::Domna)
        object.Model = object.typeRecord->Model;
    // A missing object and one of another class both give null here. The deposit is handed the
    // address of the object, so it relies on the object staying alive.
    auto* deposit = dynamic_cast<dmDeposit*>(location.FindObject(object.DepositName));
    if (deposit)
        deposit->depositObjects.Add(&object);
    // A drill goes on from where the saved game left it.
    if (!FindMember(parameters, "LastVisit") && (deposit || !FindMember(parameters, "Resources")))
        object.LastVisit = world.GameTime;
}

} // namespace

// A text that is missing stays empty here: saved games leave many out.
void ReadObjectParameters(dmWorld& world, const N5cHandle& table, const dmLocation& location,
                          dmLocationObject& object) {
    // The empty function serves as a question whether the object has such a state. It is asked
    // first, because TakeMember would add Parameters to the table of an object that needs none.
    const bool hasOwn = UseState(object, [](const auto&) {});
    if (!hasOwn)
        return;
    const N5cHandle parameters = TakeMember(table, "Parameters");
    if (auto* station = dynamic_cast<dmStation*>(&object))
        ReadFlag(parameters, "EnterEnabled", station->EnterEnabled);
    if (auto* interior = dynamic_cast<dmInterior*>(&object))
        ReadInteriorRooms(world, parameters, *interior);
    // The lambda is built for each state's own class, so the check of the ports is compiled just
    // for states that have Weapons.
    UseState(object, [&]<class State>(State& state) {
        StateReader reader(&world, parameters, object.typeRecord);
        State::Visit(state, reader);
        if constexpr (requires { state.Weapons; })
            if (object.typeRecord && FindMember(parameters, "Weapons"))
                NoteWrongPorts(state.Weapons, *object.typeRecord);
    });
    if (auto* ship = dynamic_cast<dmShip*>(&object))
        Complete(*ship, parameters);
    else if (auto* onDeposit = dynamic_cast<dmDepositObject*>(&object))
        Complete(*onDeposit, world, location, parameters);
}
