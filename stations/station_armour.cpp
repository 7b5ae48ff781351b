/*
 * Adds up the damage to each node of a station or port and measures it against limits from the
 * description. What has been taken stands in the object's record, the limits stand here, and both
 * go by the node's index. Load reads the limits and restores the conditions from the record. Hit
 * and SetDamage change what a node has taken and then call Settle, which renews its condition,
 * sums up the hull and has the owner explode at the limit.
 */
#include "stations/station_armour.h"

#include "engine/core/ini_cache.h"
#include "engine/render/device.h"
#include "engine/script/vm.h"
#include "objects/live_object.h"
#include "objects/object_value.h"
#include "ships/ship_events.h"
#include "stations/station_damage.h"
#include "weaponry/weapon.h"
#include "world/station.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace {

constexpr char Section[] = "Damage";
constexpr float Nothing = 0.00001f;

// Excess(7, 5) is 2 and Excess(3, 5) is 0.
float Excess(float value, float most) { return std::max(value - most, 0.0f); }

bool CarriesOnlyWeapon(const DamageSystem::Node& node) {
    return node.kind == DamageSystem::Node::CarriesWeapon;
}

} // namespace

// Null when the record is missing or of another type. GetCondition and Settle use the result
// unchecked, so whoever calls them must have asked first.
TArray<DamageNode>* StationArmour::GetTaken() const {
    dmLocationObject* const record = system.owner.GetDescription();
    if (auto* station = dynamic_cast<dmStation*>(record))
        return &station->DamageNodes;
    auto* const port = dynamic_cast<dmPort*>(record);
    return port ? &port->DamageNodes : nullptr;
}

void StationArmour::Load(const N5String& file, std::vector<DamageSystem::EffectKind> kinds) {
    // These join the kinds that the caller brings along, so an owner can have effects of its own.
    kinds.insert(kinds.end(), {{"diffuse", DamageSystem::Create<SwitchDiffuseTexture>},
                               {"bump", DamageSystem::Create<SwitchBumpTexture>},
                               {"switch", DamageSystem::Create<SwitchModel>},
                               {"part", DamageSystem::Create<StationPart>},
                               {"sparcles", DamageSystem::Create<StationParticles>},
                               {"smoke", DamageSystem::Create<StationParticles>},
                               {"fire", DamageSystem::Create<StationFire>},
                               {"light", DamageSystem::Create<StationLight>},
                               {"advsmoke", DamageSystem::Create<StationSmoke>}});
    system.ReadNodes(file, Section, kinds);
    limits.clear();
    const auto count = static_cast<std::size_t>(system.GetNodeCount());
    for (DamageNode next; limits.size() < count; limits.push_back(next)) {
        const std::string node = "Node" + std::to_string(limits.size());
        // A node without an EnergyArmour key gets the default limits, and its Armour key isn't
        // looked at.
        if (IniGetFloat(next.EnergyArmour, file, Section, node + "EnergyArmour"))
            IniGetFloat(next.Armour, file, Section, node + "Armour");
        else
            next = {};
    }
    limit = 1;
    IniGetFloat(limit, file, Section, "Hull");
    TArray<DamageNode>* const taken = GetTaken();
    if (!taken)
        return;
    // The list only grows: a record with 5 nodes gets 3 more for a description with 8, and what it
    // has taken so far stays.
    if (taken->Count() < count)
        taken->SetCount(static_cast<std::uint32_t>(count));
    // Goes past Settle, so restoring old damage neither sums up the hull nor makes the owner
    // explode.
    for (int i = 0; i < GetNodeCount(); ++i)
        system.GetNode(i).SetCondition(GetCondition(i));
}

float StationArmour::GetCondition(int node) const {
    const DamageNode& most = limits[static_cast<std::size_t>(node)];
    return GetDamageFraction((*GetTaken())[static_cast<std::uint32_t>(node)], most.EnergyArmour, most.Armour);
}

// ---- Hits

int StationArmour::FindStruckNode(const N5mVector& point) const {
    const int nearest = system.FindNearestNode(point);
    if (nearest >= system.GetNodeCount())
        return nearest;
    const DamageSystem::Node& node = system.GetNode(nearest);
    // A node that carries only a weapon and is broken at all its levels takes no more hits; they
    // go to the nearest node of another kind. Otherwise a broken gun would go on swallowing them,
    // as such nodes don't count for the hull.
    if (!CarriesOnlyWeapon(node) || node.GetActiveLevels() < node.levels.size() || !node.IsDestroyed())
        return nearest;
    return system.FindNearestNodeIf(
        point, [](const DamageSystem::Node& other) { return !CarriesOnlyWeapon(other); });
}

float StationArmour::GetDamage(int node) const {
    // An index past the last node counts as undamaged.
    return node < system.GetNodeCount() ? std::clamp(system.GetNode(node).GetCondition(), 0.0f, 1.0f) : 0;
}

bool StationArmour::Hit(const N5mVector& point, float damage, float energyShare, bool fieldHolds) {
    TArray<DamageNode>* const nodes = GetTaken();
    if (!nodes || limits.empty())
        return false;
    const int node = FindStruckNode(point);
    DamageNode& taken = (*nodes)[static_cast<std::uint32_t>(node)];
    const DamageNode& most = limits[static_cast<std::size_t>(node)];
    // With a damage of 10 and a share of 0.3, energy is 3 and force 7.
    const float energy = damage * energyShare, force = damage - energy;
    // Has to be found out before the hit is added: what counts is whether the energy armour still
    // held when it came.
    const bool glows = energy > Nothing && (fieldHolds || most.EnergyArmour > taken.EnergyArmour - Nothing);

    // A field that holds takes the energy away altogether, but force still gets through.
    taken.EnergyArmour += fieldHolds ? 0 : energy;
    // Energy beyond the limit goes on to the armour below: with 8 taken of 10, an energy of 3
    // leaves an overflow of 1.
    const float overflow = Excess(taken.EnergyArmour, most.EnergyArmour);
    // Force wears the energy armour down, too.
    taken.EnergyArmour += std::min(Excess(force, overflow), Excess(most.EnergyArmour, taken.EnergyArmour));
    // Force counts here in full, even where it has just worn down the energy armour. With 2 taken
    // of 10, an energy of 3 and a force of 7, the energy armour ends at 10 and the armour takes 7.
    taken.Armour += overflow + force;
    Settle(node, point);
    return glows;
}

// Replaces what the layer has taken instead of adding to it. NaN is stored as 0: it would make the
// hull's sum NaN, and that never reaches the limit. An unknown node or a missing record gives
// false.
bool StationArmour::SetDamage(int node, float DamageNode::*layer, float damage) {
    TArray<DamageNode>* const nodes = GetTaken();
    if (!nodes || node < 0 || node >= GetNodeCount())
        return false;
    (*nodes)[static_cast<std::uint32_t>(node)].*layer = std::isnan(damage) ? 0 : damage;
    // The damage that is set can destroy the owner, just as a hit can.
    Settle(node, {});
    return true;
}

void StationArmour::Settle(int node, const N5mVector& point) {
    const DeviceScope scope("Damage");
    // The condition is worked out before the energy armour is cut to its limit below, so it sees
    // the whole of what was taken.
    system.GetNode(node).SetCondition(GetCondition(node), point);
    TArray<DamageNode>& nodes = *GetTaken();
    // Summed up anew each time from what goes beyond the armour of the nodes: 60 taken of 50 and
    // 45 of 50 give 10. Nodes that carry only a weapon are left out, so shooting off guns alone
    // destroys nothing.
    hull = 0;
    for (int i = 0; i < GetNodeCount(); ++i)
        if (!CarriesOnlyWeapon(system.GetNode(i)))
            hull += Excess(nodes[static_cast<std::uint32_t>(i)].Armour,
                           limits[static_cast<std::size_t>(i)].Armour);
    float& energy = nodes[static_cast<std::uint32_t>(node)].EnergyArmour;
    energy = std::min(energy, limits[static_cast<std::size_t>(node)].EnergyArmour);
    // More damage after this can lead here again, so the owner's Explode must bear being called
    // more than once.
    if (hull >= limit)
        system.owner.Explode();
}

// ---- What a hit is

float GetEnergyShare(const Weapon& weapon) {
    const dmWeaponInfo* const type = weapon.GetInfo();
    // A weapon without a type does all its damage as force.
    return type ? std::clamp(type->ShieldDamageFactor, 0.0f, 1.0f) : 0;
}

N5cHandle MakeHitEvent(const LiveObject& owner, const char* kind, const Collidable::WeaponHit& hit,
                       float damage) {
    // The weapon must be there; Port::OnHit makes sure with IsHitBy before it calls this.
    const dmWeaponInfo* const type = hit.weapon->GetInfo();
    N5cHandle event = MakeEvent("ShipHit");
    event.Member("ship").Set(MakeObjectValue(owner.GetDescription()));
    // The event is called "ShipHit" whatever was hit; this member tells scripts what it was,
    // "port" for instance.
    event.Member("ship_type").Set(kind);
    AddAttacker(event, hit.attacker);
    event.Member("weapon").Set(type ? type->Name : N5String());
    event.Member("damage").Set(damage);
    return event;
}
