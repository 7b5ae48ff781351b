#include "effects/aurora.h"
#include "engine/script/storage.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "scriptapi/record_members.h"
#include "scriptapi/scenario_functions.h"

// `scenario.aurora`: the polar light of the planet where the player is. Without one it is dark and in the
// centre, and assigning changes nothing.

namespace {

constexpr double Kilometre = 1000;

Aurora* FindAurora(const Mission& mission) { return mission.game.FindTask<Aurora>(); }

N5cHandle GetAuroraPosition(Mission& mission) {
    const Aurora* const aurora = FindAurora(mission);
    return N5cHandle::New<N5cVector>(aurora ? aurora->position * Kilometre : TVector<double>());
}

// Whom a script has just sent on sees that of the new place.
bool SetAuroraPosition(Mission& mission, const N5cHandle& value) {
    const N5cVector* const place = GetScriptVector(value);
    if (place && mission.FindJump())
        RunOnArrival(mission, Storage().Printf("scenario.aurora.position = vector(%.17g,%.17g,%.17g);",
                                               place->vector.x, place->vector.y, place->vector.z));
    else if (Aurora* aurora = FindAurora(mission); aurora && place)
        aurora->position = place->vector * (1 / Kilometre);
    return place;
}

void ShowAurora(Mission& mission, const N5cHandle& value) {
    if (mission.FindJump())
        RunOnArrival(mission, Storage().Printf("scenario.aurora.visible = %i;", value.GetNumber() != 0));
    else if (Aurora* aurora = FindAurora(mission))
        FieldFromScript(aurora->visible, value);
}

constexpr ScenarioMember AuroraMembers[] = {
    {.name = "position", .read = ReadLive<GetAuroraPosition>, .write = WriteLive<SetAuroraPosition>},
    {.name = "visible",
     .read = ReadLive<[](Mission& mission) {
         const Aurora* const aurora = FindAurora(mission);
         return ScriptNumber(aurora && aurora->visible);
     }>,
     .write = WriteLive<ShowAurora>},
};

} // namespace

N5cHandle MakeAuroraValue(Mission& mission) {
    return N5cHandle::New<N5cBoundObject<MissionReference>>(&mission, AuroraMembers);
}
