/*
 * Tells scripts where an object or the player is, counting a jump that is still to come as done.
 * Locate begins with the live object, or with the record where none lives, and for the player's
 * record puts the end of the jump in its place. TakeAlong and N5cOnArrival turn a member's value
 * or a call into script text, which the mission's RunOnceThere keeps for the arrival.
 */
#include "scriptapi/whereabouts.h"

#include "engine/script/native.h"
#include "engine/script/storage.h"
#include "game/running_game.h"
#include "mission/placement.h"
#include "objects/artificial_object.h"
#include "player/ship_tarn.h"
#include "scriptapi/world_object.h"
#include "world/world.h"

PlayerJump* FindJumpOf(const dmLocationObject& record) {
    Mission* const mission = GetRunningMission();
    return mission && record.Name == mission->game.playerObjectName ? mission->FindJump() : nullptr;
}

Whereabouts Locate(const dmLocationObject& record) {
    LiveObject* const object = FindObjectByDescription(record);
    if (auto* placed = dynamic_cast<ArtificialObject*>(object); placed && placed->IsOnGround())
        placed->UpdatePlacement(); // it may have come to life in this frame
    Whereabouts where{record.location, object ? object->GetPosition() : record.CentrePosition(),
                      object ? object->GetOrientation() : record.Orientation, record.OnGround != 0};
    if (const auto* ship = dynamic_cast<const Ship*>(object)) // its record says so only until it stands there
        where.onGround |= ship->StandsOnGround();
    const PlayerJump* const jump = FindJumpOf(record);
    dmLocation* const ahead = jump ? record.location->world->FindLocation(jump->location) : nullptr;
    // A jump to a location that this world doesn't know leaves the present whereabouts as they
    // are.
    if (!ahead)
        return where;
    where.isAhead = true;
    where.location = ahead;
    dmLocationObject* const host = jump->FindHost(*record.location->world);
    (host && host->kind == ObjectKind::Port ? where.port : where.dock) = host;
    where.position = host ? Locate(*host).position : jump->position;
    where.onGround = !host && jump->onGround;
    // With a host onGround is false whatever the jump says, so the orientation is set upright on
    // open ground alone; otherwise the present one stays.
    if (where.onGround)
        where.orientation = StandingOrientation(where.position);
    return where;
}

Whereabouts LocatePlayer(const Mission& mission) {
    const ShipTarn* const ship = mission.game.playerShip;
    return ship && ship->GetDescription() ? Locate(*ship->GetDescription()) : Whereabouts();
}

// ---- What waits for the player

void TakeAlong(Mission& mission, const char* member, const N5cHandle& value, Errand::Reach reach) {
    if (!mission.FindJump())
        return;
    Storage script;
    StoreScriptValue(*mission.game.vm, value.Get(), script, member, true);
    mission.RunOnceThere({std::string(script.Text()), reach});
}

ScriptResult N5cOnArrival::Call(N5cList& arguments) {
    if (!mission)
        return ScriptResult::InvalidCall;
    Storage script;
    // The arguments are written out now, as they are at the call. The expression f with a and b
    // gives "f(a, b);" and a line break.
    script.WriteText(expression).WriteText("(");
    for (std::uint32_t i = 0; i < arguments.Length(); ++i) {
        script.WriteText(i ? ", " : "");
        StoreScriptValue(*mission->game.vm, arguments.At(i), script);
    }
    mission->RunOnceThere({std::string(script.WriteText(");\n").Text()), reach});
    return FinishScriptCall(ScriptResult::Success, {});
}
