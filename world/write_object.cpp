/*
 * Writes one location object as script text. WriteObjectTable writes the type and the members that
 * VisitObject hands over, then opens Parameters and closes it again. In between, WriteParameters
 * adds the state of the object's kind and, for an interior, the table of its rooms.
 */
#include "engine/script/vm.h"
#include "world/equipment.h"
#include "world/object_state.h"
#include "world/object_types.h"
#include "world/saved_state.h"
#include "world/visit_records.h"
#include "world/writers.h"

#include <mutex>

namespace {

void WriteParameters(Storage& storage, const dmLocationObject& object) {
    const std::lock_guard lock(N5cVM::Mutex()); // a pilot's tasks hold script values
    N5cVM* const vm = object.location && object.location->world ? &object.location->world->vm : nullptr;
    StateWriter writer(storage, vm, "\t\t");
    const auto* interior = dynamic_cast<const dmInterior*>(&object);
    // Left out without rooms, whereas the Rooms table below is written for any interior, even as
    // an empty one.
    if (interior && !interior->rooms.IsEmpty())
        writer("EnterToRoomOnTakeOn", interior->EnterToRoomOnTakeOn);
    if (const auto* station = dynamic_cast<const dmStation*>(&object))
        writer.Flag("EnterEnabled", station->EnterEnabled);
    UseState(object, [&]<class State>(const State& state) { State::Visit(state, writer); });
    if (interior) {
        writer.Key("Rooms");
        WriteRooms(storage, *interior);
    }
}

// Kinds whose `Model` in the record is a file, and in scripts the type's name.
bool ModelIsType(const dmLocationObject& object) {
    switch (object.kind) {
    case ObjectKind::Station:
    case ObjectKind::Port:
    case ObjectKind::DepositObject:
    case ObjectKind::Domna:
    case ObjectKind::SmokingObject:
    case ObjectKind::SpaceMine:
    case ObjectKind::GroundMateriel:
        // Guards the caller, which reads the record's Name only on true and otherwise falls back
        // to Model.
        return object.typeRecord != nullptr;
    default:
        return false;
    }
}

} // namespace

void WriteObjectTable(Storage& storage, const dmLocationObject& object) {
    storage.WriteText("{\n");
    StateWriter lines(storage, nullptr, "\t");
    lines("Type", N5String(ObjectTypeName(object.kind)));
    if (object.kind == ObjectKind::Gate)
        lines("NeedSave", object.NeedSave);
    const N5String& model = ModelIsType(object) ? object.typeRecord->Name : object.Model;
    // Off the ground, the height is taken above the location's radius: Altitude 1500 with radius
    // 1000 gives 500.
    const double altitude =
        object.OnGround ? object.Altitude : object.Altitude - object.location->GetRadius();
    VisitObject(object, lines, model, altitude);
    lines.Key("Parameters").WriteText("{\n");
    WriteParameters(storage, object);
    storage.WriteText("\n\t}\n};\n");
}
