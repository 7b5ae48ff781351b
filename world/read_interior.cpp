#include "platform/log.h"
#include "world/equipment.h"
#include "world/interior.h"
#include "world/read_values.h"
#include "world/readers.h"
#include "world/station_info.h"
#include "world/world.h"

void ReadInteriorInfo(const N5cHandle& parameters, dmInteriorInfo& type) {
    const N5cHandle animation = FindMember(parameters, "Animation");
    ReadElements(FindMember(animation, "Rooms"), [&](const N5cHandle& element, const N5cHandle& key) {
        dmRoom& room = type.rooms.Add();
        TakeValue(key, room.Name);
        ReadOptional(element, "Model", room.Model);
        ReadOptional(element, "WithoutExitFilm", room.WithoutExitFilm);
        ReadOptional(element, "ClearInnerObject", room.ClearInnerObject);
        room.Brand = room.Name;
        ReadOptional(element, "Brand", room.Brand);
        ReadOptional(element, "ShowRoomInMenu", room.ShowRoomInMenu);
        ReadOptional(element, "InfoPicture", room.InfoPicture);
        ReadOptional(element, "RoomType", room.RoomType);
        ReadOptional(element, "Animation", room.Animation);
        ReadOptional(element, "CompressTextures", room.CompressTextures);
        ReadOptional(element, "IsExternRoom", room.IsExternRoom);
        ReadOptional(element, "TowerIndex", room.TowerIndex);
    });
}

void ReadExteriorInfo(const N5cHandle& parameters, dmExteriorInfo& type) {
    ReadRequired(parameters, "SubType", type.SubType);
    const N5cHandle animation = FindMember(parameters, "Animation");
    ReadOptional(animation, "ExteriorFilm", type.ExteriorFilm);
    ReadOptional(animation, "CheckPointsFileName", type.CheckPointsFileName);
}

namespace {

void ReadColor(const N5cHandle& table, const char* name, D3DCOLORVALUE& color) {
    N5mVector rgb;
    ReadRequired(table, name, rgb);
    color = {rgb.x, rgb.y, rgb.z, 1};
}

void ReadPlace(const N5cHandle& table, const char* name, D3DVECTOR& place) {
    N5mVector vector;
    ReadRequired(table, name, vector);
    place = {vector.x, vector.y, vector.z};
}

void ReadLight(const N5cHandle& table, D3DLIGHT9& light) {
    N5String type;
    ReadRequired(table, "Type", type);
    if (type.CompareCString("directional") == 0)
        light.Type = D3DLIGHT_DIRECTIONAL;
    else if (type.CompareCString("spot") == 0)
        light.Type = D3DLIGHT_SPOT;
    else if (type.CompareCString("point") == 0)
        light.Type = D3DLIGHT_POINT;
    ReadColor(table, "Ambient", light.Ambient);
    ReadColor(table, "Diffuse", light.Diffuse);
    ReadColor(table, "Specular", light.Specular);
    ReadRequired(table, "Attenuation0", light.Attenuation0);
    ReadRequired(table, "Attenuation1", light.Attenuation1);
    ReadRequired(table, "Attenuation2", light.Attenuation2);
    ReadPlace(table, "Position", light.Position);
    ReadPlace(table, "Direction", light.Direction);
    ReadRequired(table, "Falloff", light.Falloff);
    ReadRequired(table, "Phy", light.Phi);
    ReadRequired(table, "Theta", light.Theta);
    ReadRequired(table, "Range", light.Range);
}

void ReadRoomObject(const N5cHandle& table, dmRoomObject& object) {
    ReadRequired(table, "Name", object.Name);
    ReadRequired(table, "Model", object.Model);
    ReadRequired(table, "Position", object.Position);
    ReadRequired(table, "Rotation", object.Rotation);
    if (const N5cHandle light = FindMember(table, "Light")) {
        ReadLight(light, object.light);
        object.hasLight = object.light.Type != 0;
        if (!object.hasLight)
            Log("the light of room object '%s' is of an unknown type", object.Name.CharPtr());
    }
}

void ReadRoom(const N5cHandle& table, dmInteriorRoom& room) {
    ReadRequired(table, "Enable", room.Enable);
    ReadFlag(table, "ShowInMenu", room.ShowInMenu);
    ReadFlag(table, "Fog", room.Fog);
    ReadOptional(table, "FogNear", room.FogNear);
    ReadOptional(table, "FogFar", room.FogFar);
    TVector<double> color;
    if (ReadOptional(table, "FogColor", color)) {
        const double parts[] = {color.x, color.y, color.z};
        for (int i = 0; i < 3; ++i)
            room.FogColor[i] = LowestByte(parts[i] * 255);
    }
    ReadElements(FindMember(table, "Objects"), [&](const N5cHandle& element, const N5cHandle&) {
        ReadRoomObject(element, room.objects[room.objects.Add({})]);
    });
}

void ReadItems(const dmWorld& world, const N5cHandle& list, RecordList<dmItem>& items) {
    ReadElements(list, [&](const N5cHandle& element, const N5cHandle&) {
        dmItem& item = items.Add();
        ReadRequired(element, "Name", item.Name);
        item.typeRecord = world.FindEquipment(item.Name);
    });
}

} // namespace

void ReadInteriorRooms(dmWorld& world, const N5cHandle& parameters, dmInterior& interior) {
    if (interior.rooms.IsEmpty())
        return;
    ReadOptional(parameters, "EnterToRoomOnTakeOn", interior.EnterToRoomOnTakeOn);
    const N5cHandle rooms = FindMember(parameters, "Rooms");
    for (std::uint32_t i = 0; i < interior.rooms.Count(); ++i) {
        dmInteriorRoom& room = interior.rooms[i];
        if (const N5cHandle table = FindMember(rooms, room.typeRoom->Name.CharPtr()))
            ReadRoom(table, room);
        // By position, unlike all else: saved games list the rooms in the order of the type.
        ReadItems(world, FindMember(rooms.ValueAt(i), "Equipments"), room.items);
    }
}
