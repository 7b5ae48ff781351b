#include "scriptapi/meteors_value.h"

#include "engine/script/live_members.h"
#include "engine/script/vectors.h"
#include "mission/mission.h"

namespace {

using Owner = WeakReference<Mission>;

template <float MeteorShower::*Value>
constexpr ScriptMember<Owner> Number(const char* name) {
    return {.name = name,
            .read = ReadLive<[](Mission& mission) { return ScriptNumber(mission.meteors.*Value); }>,
            .write = WriteLive<[](Mission& mission, const N5cHandle& value) {
                mission.meteors.*Value = static_cast<float>(value.GetNumber());
            }>};
}

ScriptResult WriteDirection(Owner& owner, N5cResource& value) {
    Mission* const mission = owner.Get();
    const N5cVector* const vector = GetScriptVector(N5cHandle(&value, true));
    if (!mission || !vector)
        return ScriptResult::InvalidAssignment;
    mission->meteors.direction = vector->vector.ToFloat();
    return ScriptResult::Success;
}

constexpr ScriptMember<Owner> Members[] = {
    {.name = "density",
     .read = ReadLive<[](Mission& mission) { return ScriptNumber(mission.meteors.density); }>,
     .write = WriteLive<[](Mission& mission, const N5cHandle& value) {
         mission.meteors.SetDensity(static_cast<float>(value.GetNumber()));
     }>},
    Number<&MeteorShower::speed>("speed"),
    Number<&MeteorShower::damage>("damage"),
    {.name = "direction",
     .read = ReadLive<[](Mission& mission) {
         return N5cHandle::New<N5cVector>(Widen(mission.meteors.direction));
     }>,
     .write = WriteDirection},
    {.name = "maserDamage",
     .read = ReadLive<[](Mission& mission) { return ScriptNumber(mission.meteors.maserDamage); }>,
     .write = WriteLive<[](Mission& mission, const N5cHandle& value) {
         mission.meteors.maserDamage = value.GetNumber() != 0;
     }>},
};

} // namespace

N5cHandle MakeMeteorsValue(Mission& mission) {
    return N5cHandle::New<N5cBoundObject<Owner>>(Owner(&mission), Members);
}
