/*
 * Turns calls from scripts into work that goes on after the call has returned. Moves become tasks
 * in the running mission's list, where StopMoves later finds them by their record. Orders to
 * vehicles go straight to the live object and aren't kept here, so they need one at the time of
 * the call.
 */
#include "mission/mission.h"
#include "mission/move_tasks.h"
#include "scriptapi/object_members.h"
#include "scriptapi/spline_value.h"
#include "scriptapi/whereabouts.h"
#include "scriptapi/world_object.h"
#include "stations/ground_materiel.h"

// Scripts move objects without physics, and send vehicles to fight.

using Arguments = CallArguments;

// A point, and a path that begins there.
N5cHandle MoveAlong(dmLocationObject& record, const Arguments& arguments) {
    const TVector<double>& origin = arguments.NeedVector(0, "object.move");
    std::shared_ptr<const Path> path = AsPath(arguments.At(1));
    if (!path)
        arguments.Refuse(1, "object.move", "a spline of vectors");
    // Follows the checks, so a refused call leaves a gate unmarked. Without a running mission the
    // mark is all that happens.
    KeepChange(record);
    if (Mission* mission = GetRunningMission())
        mission->tasks.Insert(std::make_unique<N5cMoveObject>(record, origin, std::move(path)));
    return {};
}

N5cHandle MoveTo(dmLocationObject& record, const Arguments& arguments) {
    const TVector<double>& target = arguments.NeedVector(0, "object.moveto");
    KeepChange(record);
    // The move starts from where the object is at the time of the call, as Locate tells it.
    if (Mission* mission = GetRunningMission())
        mission->tasks.Insert(
            std::make_unique<N5cMoveObjectTo>(record, Locate(record).position, target, arguments.Float(1)));
    return {};
}

N5cHandle StopMoves(dmLocationObject& record, const Arguments&) {
    Mission* const mission = GetRunningMission();
    // An object can have several moves, so the search starts afresh after each. Finish must leave
    // a task that Find no longer returns, or this loop would never end.
    while (MoveTask* move = mission ? mission->tasks.Find<MoveTask>(
                                          [&](const MoveTask& task) { return task.IsOf(record); })
                                    : nullptr)
        move->Finish();
    return {};
}

// ---- Vehicles. Where there is none the call is refused.

static GroundMateriel* FindVehicle(const dmLocationObject& record) {
    return dynamic_cast<GroundMateriel*>(FindObjectByDescription(record));
}

std::optional<N5cHandle> SendVehicle(dmLocationObject& record, const Arguments& arguments) {
    GroundMateriel* const vehicle = FindVehicle(record);
    if (!vehicle)
        return {};
    // The place is demanded only once a vehicle is found, so on other objects the call is refused
    // before its arguments are looked at.
    vehicle->SetOrder(arguments.NeedVector(0, "object.tank_move"), arguments.Flag(1));
    return N5cHandle();
}

std::optional<N5cHandle> AttackWithVehicle(dmLocationObject& record, const Arguments& arguments) {
    GroundMateriel* const vehicle = FindVehicle(record);
    if (!vehicle)
        return {};
    TArray<dmLocationObject*> targets;
    const N5cHandle list = arguments.At(0);
    // Entries that aren't objects are skipped; the vehicle gets the list even if nothing is left
    // in it.
    for (std::uint32_t i = 0; i < list.Count(); ++i)
        if (dmLocationObject* target = AsWorldObject(list.ValueAt(i)))
            targets.Add(target);
    vehicle->ChooseTarget(targets);
    return N5cHandle();
}

std::optional<N5cHandle> LaunchPhotoRocket(dmLocationObject& record, const Arguments&) {
    GroundMateriel* const vehicle = FindVehicle(record);
    if (!vehicle)
        return {};
    vehicle->WaitForLoad(); // before, it has none
    vehicle->LaunchPhotoRocket();
    return N5cHandle();
}
