/*
 * Fills room types, exteriors and the rooms of placed interiors from script tables.
 * ReadInteriorInfo makes one dmRoom per entry, while ReadInteriorRooms makes none: it goes over
 * the rooms an interior has by then, finds their tables by the name of the room's type and lets
 * ReadRoom fill them. Values that make no sense are noted as mistakes and reading goes on.
 */
#include "world/equipment.h"
#include "world/interior.h"
#include "world/readers.h"
#include "world/saved_state.h"
#include "world/station_info.h"

void ReadInteriorInfo(const N5cHandle& parameters, dmInteriorInfo& type) {
    const N5cHandle animation = FindMember(parameters, "Animation");
    FindMember(animation, "SceneFileName"); // old worlds have it
    ReadElements(FindMember(animation, "Rooms"), [&](const N5cHandle& element, const N5cHandle& key) {
        dmRoom& room = type.rooms.Add();
        TakeValue(key, room.Name);
        ReadOptional(element, "Model", room.Model);
        ReadOptional(element, "WithoutExitFilm", room.WithoutExitFilm);
        ReadOptional(element, "ClearInnerObject", room.ClearInnerObject);
        // Set before the lookup, because ReadOptional leaves the field alone when there is no
        // Brand: a room with the key 'Bar' then has the brand 'Bar'.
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

void ReadRoom(const dmWorld& world, const N5cHandle& table, dmInteriorRoom& room) {
    StateReader reader(&world, table);
    dmRoomState& state = room;
    dmRoomState::Visit(state, reader);
    reader("Equipments", room.items);
    // Lights are checked once the table has been read. One with no known type is switched off, and
    // its object stays in the room.
    for (dmRoomObject& object : room.objects)
        if (object.hasLight && !object.light.Type) {
            object.hasLight = false;
            NoteMistake("the light of '" + std::string(object.Name) + "' is of an unknown type");
        }
}

} // namespace

void ReadInteriorRooms(dmWorld& world, const N5cHandle& parameters, dmInterior& interior) {
    if (interior.rooms.IsEmpty())
        return;
    ReadOptional(parameters, "EnterToRoomOnTakeOn", interior.EnterToRoomOnTakeOn);
    const N5cHandle rooms = FindMember(parameters, "Rooms");
    // No entrance named means nothing to look for, so this starts as true and no mistake is noted
    // below.
    bool hasEntrance = interior.EnterToRoomOnTakeOn.IsEmpty();
    for (std::uint32_t i = 0; i < interior.rooms.Count(); ++i) {
        dmInteriorRoom& room = interior.rooms[i];
        // A room without a table keeps the state it has, yet its name still counts for the
        // entrance check.
        if (const N5cHandle table = FindMember(rooms, room.typeRoom->Name.CharPtr()))
            ReadRoom(world, table, room);
        hasEntrance = hasEntrance || room.typeRoom->Name == interior.EnterToRoomOnTakeOn;
    }
    if (!hasEntrance)
        NoteMistake(FindMember(parameters, "EnterToRoomOnTakeOn"), "one of its rooms");
}
