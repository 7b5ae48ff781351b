#include "world/station.h"
#include "world/station_info.h"
#include "world/writers.h"

namespace {

void WriteColor(TableWriter& light, const char* key, const D3DCOLORVALUE& color) {
    light.Vector(key, N5mVector{color.r, color.g, color.b}, ",");
}

void WriteLight(Storage& storage, const D3DLIGHT9& light) {
    TableWriter lines(storage, "");
    lines.Key("Light").WriteText("{\n");
    if (light.Type >= D3DLIGHT_POINT && light.Type <= D3DLIGHT_DIRECTIONAL) {
        constexpr const char* types[] = {"point", "spot", "directional"};
        lines.Text("Type", types[light.Type - D3DLIGHT_POINT], ",");
    }
    WriteColor(lines, "Ambient", light.Ambient);
    WriteColor(lines, "Diffuse", light.Diffuse);
    WriteColor(lines, "Specular", light.Specular);
    lines.Fixed("Attenuation0", light.Attenuation0, ",");
    lines.Fixed("Attenuation1", light.Attenuation1, ",");
    lines.Fixed("Attenuation2", light.Attenuation2, ",");
    lines.Vector("Position", N5mVector{light.Position.x, light.Position.y, light.Position.z}, ",");
    lines.Vector("Direction", N5mVector{light.Direction.x, light.Direction.y, light.Direction.z}, ",");
    lines.Fixed("Falloff", light.Falloff, ",");
    lines.Fixed("Phy", light.Phi, ",");
    lines.Fixed("Theta", light.Theta, ",");
    lines.Fixed("Range", light.Range, "},\n");
}

void WriteRoomObjects(Storage& storage, const TArray<dmRoomObject>& objects) {
    storage.WriteText("\t\t\t\t'Objects' => {");
    TableWriter lines(storage, "\t");
    lines.Lines(objects, [&](const dmRoomObject& object) {
        storage.WriteText("{\n");
        lines.Text("Name", object.Name, ",");
        if (object.hasLight)
            WriteLight(storage, object.light);
        lines.Text("Model", object.Model, ",");
        lines.Vector("Position", object.Position, ",");
        lines.Vector("Rotation", object.Rotation, "\n}");
    });
    storage.WriteText("\t\t\t}");
}

void WriteItems(Storage& storage, const RecordList<dmItem>& items) {
    storage.WriteText("\t\t\t\t'Equipments'=> {\n");
    TableWriter(storage, "").Lines(items, [&](const dmItem& item) {
        storage.WriteText("\t\t\t\t\t{\n\t\t\t\t\t\t'Name'=> ").WriteQuoted(item.Name, '\'', true);
        storage.WriteText("\n\t\t\t\t\t}");
    });
    storage.WriteText("\t\t\t\t}");
}

void WriteRoom(Storage& storage, const dmInteriorRoom& room) {
    constexpr double component = 0.003921569; // of a colour's byte
    storage.WriteText("\t\t\t").WriteQuoted(room.typeRoom->Name, '\'', true).WriteText(" => {\n");
    storage.Printf("\t\t\t\t'ShowInMenu'=> %s,\n", room.ShowInMenu ? "true" : "false");
    storage.Printf("\t\t\t\t'Fog'=> %s,\n", room.Fog ? "true" : "false");
    storage.Printf("\t\t\t\t'FogNear'=> %.16g,\n", Finite(room.FogNear));
    storage.Printf("\t\t\t\t'FogFar'=> %.16g,\n", Finite(room.FogFar));
    storage.Printf("\t\t\t\t'FogColor'=> vector(%.16g,%.16g,%.16g),\n", room.FogColor[0] * component,
                   room.FogColor[1] * component, room.FogColor[2] * component);
    storage.Printf("\t\t\t\t'Enable'=> %d", room.Enable);
    storage.WriteText(room.items.IsEmpty() ? "\n" : ",\n");
    if (!room.items.IsEmpty())
        WriteItems(storage, room.items);
    storage.WriteText(room.objects.IsEmpty() ? "\n" : ",\n");
    if (!room.objects.IsEmpty())
        WriteRoomObjects(storage, room.objects);
    storage.WriteText("\t\t\t}");
}

void WriteTargets(Storage& storage, const TArray<N5String>& targets) {
    TableWriter lines(storage, "\t\t");
    lines.Key("Targets").WriteChar('{');
    lines.Elements(targets, ",", [&](const N5String& name) {
        storage.WriteText("\n\t\t\t").WriteQuoted(name, '\'', true);
    });
    storage.WriteText("\n\t\t},\n");
}

void WriteStation(Storage& storage, const dmStation& station) {
    TableWriter lines(storage, "\t\t");
    if (!station.DefenceShield)
        lines.Whole("DefenceShield", 0);
    if (station.WeaponFilter != (dmStation::Energetic | dmStation::Kinetic)) {
        const bool energetic = station.WeaponFilter & dmStation::Energetic;
        const bool kinetic = station.WeaponFilter & dmStation::Kinetic;
        lines.Text("WeaponFilter", energetic ? "energetic " : kinetic ? "kinetic " : "");
    }
    if (!station.SelectedSubsystems.IsEmpty()) {
        lines.Key("SelectedSubsystems").WriteChar('{');
        lines.Elements(station.SelectedSubsystems, ", ",
                       [&](unsigned system) { storage.WriteInt(static_cast<int>(system)); });
        storage.WriteText("},\n");
    }
    lines.Whole("GodsMode", station.GodsMode);
    lines.Fixed("Hull", station.Hull);
    lines.Fixed("Thrust", station.Thrust);
    lines.Whole("EnterEnabled", station.EnterEnabled);
    if (!station.JumpLocation.IsEmpty()) {
        lines.Text("JumpLocation", station.JumpLocation);
        lines.Vector("JumpPosition", station.JumpPosition);
        lines.Flag("JumpOnGround", station.JumpOnGround);
    }
    WriteDamageNodes(storage, station.DamageNodes);
    lines.Whole("WeaponsActive", station.WeaponsActive);
    WriteTargets(storage, station.Targets);
}

void WritePort(Storage& storage, const dmPort& port) {
    TableWriter lines(storage, "\t\t");
    if (!port.DefenceShield)
        lines.Whole("DefenceShield", 0);
    lines.Whole("WeaponsActive", port.WeaponsActive);
    lines.Whole("GodsMode", port.GodsMode);
    lines.Fixed("Hull", port.Hull);
    WriteDamageNodes(storage, port.DamageNodes);
    WriteTargets(storage, port.Targets);
}

} // namespace

void WriteInterior(Storage& storage, const dmInterior& interior) {
    TableWriter lines(storage, "\t\t");
    lines.Text("EnterToRoomOnTakeOn", interior.EnterToRoomOnTakeOn);
    if (interior.kind == ObjectKind::Station)
        WriteStation(storage, static_cast<const dmStation&>(interior));
    else
        WritePort(storage, static_cast<const dmPort&>(interior));
    lines.Key("Rooms").WriteText("{\n");
    lines.Lines(interior.rooms, [&](const dmInteriorRoom& room) { WriteRoom(storage, room); });
    storage.WriteText("\t\t}\n");
}
