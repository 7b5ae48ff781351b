#include "stations/port_damage.h"

#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/damage_effects.h"
#include "objects/object_value.h"
#include "ships/ship_events.h"
#include "stations/port.h"
#include "stations/station_damage.h"

namespace {

class DamagePortWeapon final : public DamageSystem::Effect {
public:
    bool IsSystemEffect() const override { return true; }
    void Read(const N5String& file, const N5String& section, const N5String& key) override {
        weapon = ReadBrokenWeapon(*node, static_cast<Port&>(GetOwnerObject()).weapons, file, section, key);
    }
    void SwitchOn(const N5mVector&) override;
    void SwitchOff() override;

private:
    int weapon = 0;
};

constexpr DamageSystem::EffectKind DamageKinds[] = {
    {"diffuse", DamageSystem::Create<SwitchDiffuseTexture>},
    {"bump", DamageSystem::Create<SwitchBumpTexture>},
    {"switch", DamageSystem::Create<SwitchModel>},
    {"part", DamageSystem::Create<StationPart>},
    {"sparcles", DamageSystem::Create<StationParticles>},
    {"smoke", DamageSystem::Create<StationParticles>},
    {"fire", DamageSystem::Create<StationFire>},
    {"light", DamageSystem::Create<StationLight>},
    {"advsmoke", DamageSystem::Create<StationSmoke>},
    {"weaponslot", DamageSystem::Create<DamagePortWeapon>},
};

} // namespace

std::span<const DamageSystem::EffectKind> PortDamageKinds() { return DamageKinds; }

void DamagePortWeapon::SwitchOn(const N5mVector&) {
    auto& port = static_cast<Port&>(GetOwnerObject());
    if (weapon < 0 || weapon >= port.weapons.Count() || !port.weapons[weapon].IsEnabled())
        return;
    port.weapons[weapon].SetEnabled(false);
    if (!port.IsLoaded()) // it has been broken for long
        return;
    const N5cHandle event = N5cHandle::New<N5cTable>();
    event.Member("type").Set("PortWeaponDamaged");
    event.Member("port").Set(MakeObjectValue(port.GetDescription()));
    event.Member("weapon").Set(weapon);
    AddAttacker(event, port.GetLastAttacker());
    N5cVM::Instance()->PostEvent(event);
}

void DamagePortWeapon::SwitchOff() {
    auto& port = static_cast<Port&>(GetOwnerObject());
    if (weapon >= 0 && weapon < port.weapons.Count())
        port.weapons[weapon].SetEnabled(true);
}
