#include "stations/port_damage.h"

#include "engine/core/ini_cache.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "ships/ship_events.h"
#include "stations/damage_effects.h"
#include "stations/port.h"
#include "stations/station_damage.h"
#include "weaponry/weapons.h"
#include "world/station.h"

#include <algorithm>
#include <string>

namespace {

constexpr char Section[] = "Damage";

constexpr DamageSystem::EffectKind Kinds[] = {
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

float Excess(float value, float most) { return std::max(value - most, 0.0f); }

bool IsBrokenGun(const DamageSystem::Node& node) {
    return node.kind == DamageSystem::Node::CarriesWeapon && node.GetActiveLevels() == node.levels.size() &&
           node.IsDestroyed();
}

} // namespace

PortDamage::PortDamage(Port& port)
    : system(port)
    , port(port) {}

// ---- The nodes

void PortDamage::Load(const N5String& file) {
    system.ReadNodes(file, Section, Kinds);
    armour.clear();
    Armour next;
    const auto count = static_cast<std::size_t>(system.GetNodeCount());
    while (armour.size() < count) {
        const std::string node = "Node" + std::to_string(armour.size());
        if (IniGetFloat(next.energy, file, Section, node + "EnergyArmour"))
            IniGetFloat(next.force, file, Section, node + "Armour");
        else
            next = {};
        armour.push_back(next);
    }
    threshold = 1;
    IniGetFloat(threshold, file, Section, "Hull");
    if (TArray<DamageNode>* taken = GetTaken(); taken && taken->Count() < count)
        taken->SetCount(static_cast<std::uint32_t>(count));
    for (int i = 0; GetTaken() && i < system.GetNodeCount(); ++i)
        system.GetNode(i).SetCondition(GetFraction(i));
    if (const dmPort* record = port.GetPortRecord())
        hull = record->Hull;
}

TArray<DamageNode>* PortDamage::GetTaken() const {
    dmPort* const record = port.GetPortRecord();
    return record ? &record->DamageNodes : nullptr;
}

float PortDamage::GetFraction(int node) const {
    const DamageNode& taken = (*GetTaken())[static_cast<std::uint32_t>(node)];
    const Armour& most = armour[static_cast<std::size_t>(node)];
    return GetDamageFraction(taken, most.energy, most.force);
}

float PortDamage::SumHull() const {
    float sum = 0;
    for (int i = 0; i < system.GetNodeCount(); ++i)
        if (system.GetNode(i).kind != DamageSystem::Node::CarriesWeapon)
            sum += Excess((*GetTaken())[static_cast<std::uint32_t>(i)].Armour,
                          armour[static_cast<std::size_t>(i)].force);
    return sum;
}

// ---- Hits

void PortDamage::OnHit(const Collidable::WeaponHit& hit) {
    const float damage = hit.damage * hit.weapon->GetDamageFactor();
    const dmWeaponInfo* const weapon = hit.weapon->GetInfo();
    lastAttacker = hit.attacker;
    const N5cHandle event = N5cHandle::New<N5cTable>();
    event.Member("type").Set("ShipHit");
    event.Member("ship").Set(MakeObjectValue(port.GetDescription()));
    event.Member("ship_type").Set("port");
    AddAttacker(event, hit.attacker);
    event.Member("weapon").Set(weapon ? weapon->Name : N5String());
    event.Member("damage").Set(damage);
    N5cVM::Instance()->PostEvent(event);
    Hit(ToBody(port.GetOrientation(), (hit.point - port.GetPosition()).ToFloat()), damage,
        weapon ? std::clamp(weapon->ShieldDamageFactor, 0.0f, 1.0f) : 0);
    lastAttacker = {};
}

void PortDamage::Hit(const N5mVector& point, float damage, float energyShare) {
    const dmPort* const record = port.GetPortRecord();
    if (!record || record->GodsMode || system.GetNodeCount() == 0)
        return;
    const float energy = record->DefenceShield ? 0 : damage * energyShare;
    const float force = damage * (1 - energyShare);
    int node = system.FindNearestNode(point);
    if (IsBrokenGun(system.GetNode(node)))
        node = system.FindNearestNodeIf(point, [](const DamageSystem::Node& other) {
            return other.kind != DamageSystem::Node::CarriesWeapon;
        });
    DamageNode& taken = (*GetTaken())[static_cast<std::uint32_t>(node)];
    const float most = armour[static_cast<std::size_t>(node)].energy;
    taken.EnergyArmour += energy;
    const float through = Excess(taken.EnergyArmour, most);
    // Force wears the energy armour down, too.
    taken.EnergyArmour += std::min(Excess(force, through), Excess(most, taken.EnergyArmour));
    taken.Armour += through + force;
    Settle(node, point);
}

bool PortDamage::SetDamage(int node, float DamageNode::*layer, float damage) {
    if (!GetTaken() || node < 0 || node >= GetNodeCount())
        return false;
    (*GetTaken())[static_cast<std::uint32_t>(node)].*layer = std::max(damage, 0.0f);
    Settle(node, {});
    return true;
}

void PortDamage::Settle(int node, const N5mVector& point) {
    system.GetNode(node).SetCondition(GetFraction(node), point);
    hull = SumHull();
    float& energy = (*GetTaken())[static_cast<std::uint32_t>(node)].EnergyArmour;
    energy = std::min(energy, armour[static_cast<std::size_t>(node)].energy);
    if (hull >= threshold)
        port.Explode();
}

// ---- Guns

// Some descriptions give the number only with the first level.
void DamagePortWeapon::Read(const N5String& file, const N5String& section, const N5String& key) {
    if (!IniGetInt(weapon, file, section, key)) {
        const std::string name(key);
        const std::size_t effect = name.find("Effect");
        IniGetInt(weapon, file, section, name.substr(0, effect) + "damage1" + name.substr(effect));
    }
    if (node->kind != DamageSystem::Node::CarriesSystem)
        node->kind = DamageSystem::Node::CarriesWeapon;
}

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
    AddAttacker(event, port.damage.lastAttacker);
    N5cVM::Instance()->PostEvent(event);
}

void DamagePortWeapon::SwitchOff() {
    auto& port = static_cast<Port&>(GetOwnerObject());
    if (weapon >= 0 && weapon < port.weapons.Count())
        port.weapons[weapon].SetEnabled(true);
}
