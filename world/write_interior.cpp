/*
 * Writes an interior's rooms as one script table: the room type's name is the key, the room's
 * state and then its items are the value.
 */
#include "world/interior.h"
#include "world/saved_state.h"
#include "world/station_info.h"
#include "world/writers.h"

static void WriteRoom(Storage& storage, const dmInteriorRoom& room) {
    StateWriter lines(storage, nullptr, "\t\t\t\t");
    const dmRoomState& state = room;
    dmRoomState::Visit(state, lines);
    lines.Rare("Equipments", room.items);
}

void WriteRooms(Storage& storage, const dmInterior& interior) {
    const char* separator = "";
    storage.WriteText("{\n");
    for (const dmInteriorRoom& room : interior.rooms) {
        storage.WriteText(separator).WriteText("\t\t\t").WriteQuoted(room.typeRoom->Name, '\'', true);
        storage.WriteText(" => {\n");
        WriteRoom(storage, room);
        storage.WriteText("\n\t\t\t}");
        // Commas come before every room but the first, so none trails the last one.
        separator = ",\n";
    }
    storage.WriteText("\n\t\t}");
}
