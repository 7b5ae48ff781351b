/*
 * Lets scripts read and set the aurora's position and visibility. Each access looks the aurora up
 * again through FindAurora, so no pointer to it outlives a change of place.
 */
#include "effects/aurora.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "scriptapi/record_members.h"
#include "scriptapi/scenario_functions.h"
#include "scriptapi/whereabouts.h"

// `scenario.aurora`: the polar light of the planet where the player is. Without one it is dark and in the
// centre, and assigning changes nothing.

namespace {

constexpr double Kilometre = 1000;

// Null during a jump or without an aurora, so callers must test it.
Aurora* FindAurora(Mission& mission) {
    return mission.FindJump() ? nullptr : mission.game.FindTask<Aurora>(); // the last place's
}

N5cHandle GetAuroraPosition(Mission& mission) {
    const Aurora* const aurora = FindAurora(mission);
    return N5cHandle::New<N5cVector>(aurora ? aurora->position * Kilometre : TVector<double>());
}

bool SetAuroraPosition(Mission& mission, const N5cHandle& value) {
    const N5cVector* const place = GetScriptVector(value);
    if (!place)
        return false;
    // After the type check, so a value that isn't a vector is refused first, but before the
    // lookup, so it happens without an aurora too.
    TakeAlong(mission, "scenario.aurora.position", value, Errand::Location);
    if (Aurora* aurora = FindAurora(mission))
        aurora->position = place->vector * (1 / Kilometre);
    return true;
}

constexpr ScenarioMember AuroraMembers[] = {
    {.name = "position", .read = ReadLive<GetAuroraPosition>, .write = WriteLive<SetAuroraPosition>},
    {.name = "visible",
     .read = ReadLive<[](Mission& mission) {
         const Aurora* const aurora = FindAurora(mission);
         return ScriptNumber(aurora && aurora->visible);
     }>,
     .write = WriteLive<[](Mission& mission, const N5cHandle& value) {
         // As with the position, this doesn't depend on finding an aurora.
         TakeAlong(mission, "scenario.aurora.visible", value, Errand::Location);
         if (Aurora* aurora = FindAurora(mission))
             FieldFromScript(aurora->visible, value);
     }>},
};

} // namespace

N5cHandle MakeAuroraValue(Mission& mission) {
    return N5cHandle::New<N5cBoundObject<MissionReference>>(&mission, AuroraMembers);
}
