#include "scriptapi/meteors_value.h"

#include "engine/script/auto_binding.h"
#include "mission/mission.h"

namespace {

template <auto Value>
auto& Read(Mission& mission) {
    return mission.meteors.*Value;
}
template <auto Value, class Type>
void Write(Mission& mission, const Type& value) {
    mission.meteors.*Value = value;
}

} // namespace

N5cHandle MakeMeteorsValue(Mission& mission) {
    using Shower = MeteorShower;
    static const auto members =
        N5cAutoMemberTable<Mission>()
            .AddProperty<float>("density", Read<&Shower::density>,
                                [](Mission& owner, float value) { owner.meteors.SetDensity(value); })
            .AddProperty<float>("speed", Read<&Shower::speed>, Write<&Shower::speed, float>)
            .AddProperty<N5mVector>("direction", Read<&Shower::direction>,
                                    Write<&Shower::direction, N5mVector>)
            .AddProperty<float>("damage", Read<&Shower::damage>, Write<&Shower::damage, float>)
            .AddProperty<bool>("maserDamage", Read<&Shower::maserDamage>, Write<&Shower::maserDamage, bool>);
    return members.Wrap(mission);
}
