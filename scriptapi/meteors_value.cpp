/*
 * Scripts read and change the mission's meteor shower through a value bound to the mission. Reads
 * and writes go straight to the fields of `mission.meteors`, except that a new density passes
 * through SetDensity. The value keeps no copy of the shower.
 */
#include "scriptapi/meteors_value.h"

#include "mission/mission.h"
#include "scriptapi/record_members.h"
#include "scriptapi/scenario_functions.h"

namespace {

template <auto Field>
N5cHandle ReadShower(Mission& mission) {
    return FieldToScript(mission.meteors.*Field);
}
// False if the value doesn't fit the type of the field.
template <auto Field>
bool WriteShower(Mission& mission, const N5cHandle& value) {
    return AssignChecked(mission.meteors.*Field, value);
}

// The number is checked in a local variable first, so SetDensity isn't called for a value that is
// no number.
bool SetMeteorDensity(Mission& mission, const N5cHandle& value) {
    float density = 0;
    const bool isNumber = AssignChecked(density, value);
    if (isNumber)
        mission.meteors.SetDensity(density);
    return isNumber;
}

// Density is read like the other fields but has a writer of its own. The general one would set the
// field without SetDensity.
constexpr ScenarioMember MeteorMembers[] = {
    {.name = "density",
     .read = ReadLive<ReadShower<&MeteorShower::density>>,
     .write = WriteLive<SetMeteorDensity>},
    {.name = "speed",
     .read = ReadLive<ReadShower<&MeteorShower::speed>>,
     .write = WriteLive<WriteShower<&MeteorShower::speed>>},
    {.name = "direction",
     .read = ReadLive<ReadShower<&MeteorShower::direction>>,
     .write = WriteLive<WriteShower<&MeteorShower::direction>>,
     .hasParts = true},
    {.name = "damage",
     .read = ReadLive<ReadShower<&MeteorShower::damage>>,
     .write = WriteLive<WriteShower<&MeteorShower::damage>>},
    {.name = "maserDamage",
     .read = ReadLive<ReadShower<&MeteorShower::maserDamage>>,
     .write = WriteLive<WriteShower<&MeteorShower::maserDamage>>},
};

} // namespace

N5cHandle MakeMeteorsValue(Mission& mission) {
    return N5cHandle::New<N5cBoundObject<MissionReference>>(MissionReference(&mission), MeteorMembers);
}
