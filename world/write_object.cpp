#include "engine/script/vm.h"
#include "world/equipment.h"
#include "world/object_state.h"
#include "world/object_types.h"
#include "world/position.h"
#include "world/saved_state.h"
#include "world/writers.h"

#include <mutex>

namespace {

void WriteParameters(Storage& storage, const dmLocationObject& object) {
    const std::lock_guard lock(N5cVM::Mutex()); // a pilot's tasks hold script values
    N5cVM* const vm = object.location && object.location->world ? &object.location->world->vm : nullptr;
    StateWriter writer(storage, vm, "\t\t");
    const auto* interior = dynamic_cast<const dmInterior*>(&object);
    if (interior)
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
        return object.typeRecord != nullptr;
    default:
        return false;
    }
}

// What most objects don't have.
void WriteExtras(TableWriter& lines, const dmLocationObject& object) {
    if (!object.Text.IsEmpty())
        lines.Text("Text", object.Text);
    if (!object.MapTextureName.IsEmpty())
        lines.Text("MapTextureName", object.MapTextureName);
    if (object.LoadDistance != dmLocationObject::UsualLoadDistance)
        lines.Exact("LoadDistance", object.LoadDistance);
}

// In degrees. One more digit, and the angle would drift from one saved game to the next.
void WriteAngle(TableWriter& lines, const char* key, double radians) {
    lines.Key(key).Printf("%.15g,\n", Finite(radians * DegreesPerRadian));
}

void WritePlace(TableWriter& lines, const dmLocationObject& object) {
    lines.Whole("OnGround", object.OnGround);
    lines.Whole("AsteroidIndex", object.AsteroidIndex);
    WriteAngle(lines, "Latitude", object.Latitude);
    WriteAngle(lines, "Longitude", object.Longitude);
    lines.Exact("Altitude",
                object.OnGround ? object.Altitude : object.Altitude - object.location->GetRadius());
    lines.Quaternion("Orientation", object.Orientation);
}

} // namespace

void WriteObjectTable(Storage& storage, const dmLocationObject& object) {
    TableWriter lines(storage, "\t");
    storage.WriteText("{\n");
    lines.Text("Type", ObjectTypeName(object.kind));
    lines.Text("Brand", object.Brand);
    if (object.kind == ObjectKind::Gate)
        lines.Whole("NeedSave", object.NeedSave);
    WritePlace(lines, object);
    lines.Text("Model", ModelIsType(object) ? object.typeRecord->Name : object.Model);
    WriteExtras(lines, object);
    lines.Exact("Shield", object.Shield);
    if (!object.ShowInHud)
        lines.Whole("ShowInHud", 0);
    if (!object.ShowHudType)
        lines.Whole("ShowHudType", 0);
    if (object.Hostility == Friend || object.Hostility == Enemy)
        lines.Text("Hostility", SideName(object.Hostility));
    lines.Key("Parameters").WriteText("{\n");
    WriteParameters(storage, object);
    storage.WriteText("\n\t}\n};\n");
}
