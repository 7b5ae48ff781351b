#include "world/interior.h"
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

} // namespace

void WriteRooms(Storage& storage, const dmInterior& interior) {
    storage.WriteText("{\n");
    TableWriter(storage, "").Lines(interior.rooms, [&](const dmInteriorRoom& room) {
        WriteRoom(storage, room);
    });
    storage.WriteText("\t\t}");
}
