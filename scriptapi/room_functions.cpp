/*
 * Carries out what scripts ask of rooms: it leads the player into one, switches rooms and
 * entrances on or off, and empties rooms of their objects. The calls give the script no result.
 * Entering refuses a room name it can't find, while the calls that switch rooms pass over an
 * object that isn't there. Clearing works on the world's records and then on the room the player
 * is in, which has a list of its own.
 */
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "interiors/interior.h"
#include "interiors/room.h"
#include "mission/mission.h"
#include "player/ship_tarn.h"
#include "scriptapi/object_members.h"
#include "scriptapi/scenario_functions.h"
#include "scriptapi/whereabouts.h"
#include "stations/station_kinds.h"
#include "world/interior.h"
#include "world/location_system.h"
#include "world/station_info.h"
#include "world/world.h"

// Scripts lead the player through rooms, and open and close them.

using Arguments = CallArguments;

// With the next frame: the script may belong to the room that is left.
N5cHandle EnterInteriorRoom(Mission& mission, const Arguments& arguments) {
    RunningGame& game = mission.game;
    Interior* const interior = game.GetCurrentInterior();
    const dmInterior* const record = interior ? interior->GetInteriorRecord() : nullptr;
    const N5String name = arguments.Text(0);
    std::uint32_t index = 0;
    // Stops at the first room of that name, or at Count() when there is none.
    while (record && index < record->rooms.Count() && record->rooms[index].typeRoom->Name != name)
        ++index;
    // Below, record is used untested and index as a valid room, so Refuse must not return.
    if (!record || index == record->rooms.Count())
        arguments.Refuse(0, "scenario.enterInteriorRoom", "the name of a room where the player is");
    game.playerShip->Stop();
    const N5cHandle event = MakeEvent("BeforeRoomEnter");
    // In the record "base1" the room "Bar" gives "base1_Bar".
    event.Member("name").Set(record->Name + "_" + name);
    game.vm->PostEvent(event);
    if (!game.innerObject)
        game.innerObject = interior;
    interior->GoToRoom(static_cast<int>(index), 1, false);
    return {};
}

// Being ahead of an object counts before a current interior. Where neither gives a record, nothing
// happens.
N5cHandle EnableRoomHere(Mission& mission, const Arguments& arguments) {
    const Whereabouts where = LocatePlayer(mission);
    const Interior* const interior = where.isAhead ? nullptr : mission.game.GetCurrentInterior();
    if (dmLocationObject* record = interior ? interior->GetInteriorRecord() : where.GetHostAhead())
        EnableRooms(*record, arguments.Text(0), arguments.Integer(1));
    return {};
}

N5cHandle EnableObjectRoom(Mission& mission, const Arguments& arguments) {
    if (dmLocationObject* record = mission.game.world->FindObject(arguments.Text(0).View()))
        EnableRooms(*record, arguments.Text(1), arguments.Integer(2));
    return {};
}

N5cHandle EnableAllEnters(Mission& mission, const Arguments& arguments) {
    Exterior::EnableAllEnters(*mission.game.world, arguments.Flag(0));
    return {};
}

// Without a world it returns at once, and the live room keeps its objects, too.
void ClearAllRooms(RunningGame& game) {
    if (!game.world)
        return;
    for (dmLocationSystem& system : game.world->systems)
        for (dmLocation& location : system.locations)
            for (std::uint32_t i = 0; i < location.GetObjectCount(); ++i)
                if (auto* interior = dynamic_cast<dmInterior*>(location.GetObject(i)))
                    for (dmInteriorRoom& room : interior->rooms)
                        room.objects.Clear();
    // The room on show would otherwise keep its objects, since clearing a record doesn't touch it.
    const Interior* const interior = game.GetCurrentInterior();
    if (InteriorRoom* room = interior ? interior->GetCurrentRoom() : nullptr)
        room->objects.Clear();
}

N5cHandle RemoveRoomObjects(Mission& mission, const Arguments&) {
    ClearAllRooms(mission.game);
    return {};
}
