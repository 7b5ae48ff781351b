/*
 * Books damage on the nodes in the cruiser's record, layer by layer, and derives from it the
 * condition of the nodes and the damage of the hull. Load comes first: it reads the nodes and
 * sizes limits, which sets the node count. Hit and SetDamage then change one node and end in
 * Settle, which brings condition and hull damage into line.
 */
#include "stations/cruiser_hull.h"

#include "engine/core/ini_cache.h"
#include "engine/render/device.h"
#include "stations/cruiser.h"
#include "stations/cruiser_systems.h"
#include "world/station.h"

#include <algorithm>

namespace {

constexpr float Nothing = 0.00001f;

// With the limit as the first argument it gives the room left in a layer: Excess(100, 80) is 20,
// and Excess(80, 100) is 0.
float Excess(float value, float most) { return std::max(value - most, 0.0f); }

bool CarriesOnlyWeapon(const DamageSystem::Node& node) {
    return node.kind == DamageSystem::Node::CarriesWeapon;
}

} // namespace

CruiserHull::CruiserHull(Cruiser& cruiser)
    : system(cruiser)
    , cruiser(cruiser) {}

dmStation* CruiserHull::GetRecord() const { return dynamic_cast<dmStation*>(cruiser.GetDescription()); }

void CruiserHull::Load(const N5String& file) {
    system.ReadNodes(file, "Damage", CruiserDamageKinds());
    limits.assign(static_cast<std::size_t>(system.GetNodeCount()), {});
    for (std::size_t i = 0; i < limits.size(); ++i) {
        const std::string node = "Node" + std::to_string(i);
        IniGetFloat(limits[i].EnergyArmour, file, "Damage", node + "EnergyArmour");
        IniGetFloat(limits[i].Armour, file, "Damage", node + "Armour");
    }
    IniGetFloat(limit, file, "Damage", "Hull");
    dmStation* const record = GetRecord();
    if (!record)
        return;
    // Lengthened where needed but not shortened, so that each node number is a valid index into
    // the record from here on.
    if (record->DamageNodes.Count() < limits.size())
        record->DamageNodes.SetCount(static_cast<std::uint32_t>(limits.size()));
    damage = record->Hull;
    for (int i = 0; i < GetNodeCount(); ++i)
        system.GetNode(i).SetCondition(GetCondition(i));
}

// A node that can take nothing is destroyed by the first damage to its armour.
float CruiserHull::GetCondition(int node) const {
    const DamageNode& taken = GetRecord()->DamageNodes[static_cast<std::uint32_t>(node)];
    const DamageNode& most = limits[static_cast<std::size_t>(node)];
    const float whole = most.EnergyArmour + most.Armour;
    const bool pierced = taken.Armour > 0.000001f;
    if (whole <= 0)
        return pierced ? 1 : 0;
    // Once the armour is pierced, the energy armour counts as used up. With limits of 100 and 300,
    // 50 taken by the energy armour gives 50 / 400 = 0.125, and 60 taken by the armour gives 160 /
    // 400 = 0.4.
    return (pierced ? most.EnergyArmour + taken.Armour : taken.EnergyArmour) / whole;
}

// A weapon that has been shot off leaves the hits to what is next to it.
int CruiserHull::FindStruckNode(const N5mVector& point) const {
    const int nearest = system.FindNearestNode(point);
    if (nearest >= system.GetNodeCount())
        return nearest;
    const DamageSystem::Node& node = system.GetNode(nearest);
    if (!CarriesOnlyWeapon(node) || node.GetActiveLevels() < node.levels.size() || !node.IsDestroyed())
        return nearest;
    return system.FindNearestNodeIf(
        point, [](const DamageSystem::Node& other) { return !CarriesOnlyWeapon(other); });
}

bool CruiserHull::Hit(const N5mVector& point, float hit, float energyShare, bool fieldHolds) {
    dmStation* const record = GetRecord();
    if (!record || limits.empty())
        return false;
    const int node = FindStruckNode(point);
    DamageNode& taken = record->DamageNodes[static_cast<std::uint32_t>(node)];
    const DamageNode& most = limits[static_cast<std::size_t>(node)];
    const float energy = hit * energyShare, force = hit - energy;
    // Worked out before the sums below, since it asks about the energy armour as the hit found it.
    const bool glows = energy > Nothing && (fieldHolds || most.EnergyArmour > taken.EnergyArmour - Nothing);

    taken.EnergyArmour += fieldHolds ? 0 : energy;
    // With a limit of 100 and 80 taken, 30 energy and 20 force make 110 here: 10 overflow, and the
    // armour takes 10 + 20 = 30. From 0 taken nothing overflows, and the force counts in both
    // layers: 50 in the energy armour, 20 in the armour.
    const float overflow = Excess(taken.EnergyArmour, most.EnergyArmour);
    // Force wears the energy armour down, too.
    taken.EnergyArmour += std::min(Excess(force, overflow), Excess(most.EnergyArmour, taken.EnergyArmour));
    taken.Armour += overflow + force;
    Settle(node, point);
    return glows;
}

bool CruiserHull::SetDamage(int node, float DamageNode::*layer, float newDamage) {
    dmStation* const record = GetRecord();
    if (!record || node < 0 || node >= GetNodeCount())
        return false;
    record->DamageNodes[static_cast<std::uint32_t>(node)].*layer = newDamage;
    Settle(node, {});
    return true;
}

void CruiserHull::Settle(int node, const N5mVector& point) {
    const DeviceScope scope(cruiser.GetName().CharPtr());
    system.GetNode(node).SetCondition(GetCondition(node), point);
    TArray<DamageNode>& nodes = GetRecord()->DamageNodes;
    // Summed anew from the nodes, so that SetDamage can lower it as well.
    damage = 0;
    for (int i = 0; i < GetNodeCount(); ++i)
        if (!CarriesOnlyWeapon(system.GetNode(i)))
            damage += Excess(nodes[static_cast<std::uint32_t>(i)].Armour,
                             limits[static_cast<std::size_t>(i)].Armour);
    // After an overflow in Hit this layer stands above its limit; the surplus is in the armour
    // already, so it is cut off here.
    float& energy = nodes[static_cast<std::uint32_t>(node)].EnergyArmour;
    energy = std::min(energy, limits[static_cast<std::size_t>(node)].EnergyArmour);
}
