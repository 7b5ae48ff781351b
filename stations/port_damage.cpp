/*
 * Breaks and mends the guns of a port as damage to it comes and goes. PortGunDamage gives the
 * damage system the keyword and the maker of the effect; Read finds out which weapon is meant, and
 * SwitchOn and SwitchOff disable and enable it in the port's weapons. Scripts hear of a gun that
 * breaks while the port is loaded.
 */
#include "stations/port_damage.h"

#include "engine/script/vm.h"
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

} // namespace

DamageSystem::EffectKind PortGunDamage() { return {"weaponslot", DamageSystem::Create<DamagePortWeapon>}; }

void DamagePortWeapon::SwitchOn(const N5mVector&) {
    auto& port = static_cast<Port&>(GetOwnerObject());
    // A gun that is already disabled is passed over, so that scripts don't hear twice that it
    // broke.
    if (weapon < 0 || weapon >= port.weapons.Count() || !port.weapons[weapon].IsEnabled())
        return;
    port.weapons[weapon].SetEnabled(false);
    if (!port.IsLoaded()) // it has been broken for long
        return;
    const N5cHandle event = MakeEvent("PortWeaponDamaged");
    event.Member("port").Set(MakeObjectValue(port.GetDescription()));
    event.Member("weapon").Set(weapon);
    // The attacker is known only while Port::OnHit runs; damage from elsewhere finds none here.
    AddAttacker(event, port.GetLastAttacker());
    N5cVM::Instance()->PostEvent(event);
}

void DamagePortWeapon::SwitchOff() {
    auto& port = static_cast<Port&>(GetOwnerObject());
    if (weapon >= 0 && weapon < port.weapons.Count())
        port.weapons[weapon].SetEnabled(true);
}
