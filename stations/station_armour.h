#pragma once

#include "objects/damage_system.h"
#include "objects/physics/collidable.h"
#include "world/damage_node.h"

#include <vector>

class N5cHandle;

// The armour of a port or a cruiser. Each damage node has energy armour over its armour; what neither can
// hold is the hull's damage, except at the mounts of weapons: once a gun is broken, the part behind it takes
// the hits. When the hull can't take any more, the owner explodes. The damage itself stands in his record.
//
//   [Damage]                    besides what objects/damage_system.h explains
//   Hull=2500
//   Node0EnergyArmour=400
//   Node0Armour=1200            without it, that of the node before
class StationArmour {
public:
    explicit StationArmour(LiveObject& owner)
        : system(owner) {}

    // On the loader thread; as damaged as the record says. The kinds are those that only the owner has.
    void Load(const N5String& file, std::vector<DamageSystem::EffectKind> kinds);

    // Places are in the owner's frame. The share of the damage that is energy goes nowhere while the force
    // field holds. True when something lights up.
    bool Hit(const N5mVector& point, float damage, float energyShare, bool fieldHolds);
    bool SetDamage(int node, float DamageNode::*layer, float damage); // false for a node that it doesn't have

    int FindStruckNode(const N5mVector& point) const;
    float GetDamage(int node) const; // 0 to 1
    int GetNodeCount() const { return static_cast<int>(limits.size()); }

    DamageSystem system;
    float hull = 0; // damage

private:
    TArray<DamageNode>* GetTaken() const; // null without a record
    float GetCondition(int node) const;
    void Settle(int node, const N5mVector& point);

    std::vector<DamageNode> limits; // one for each node
    float limit = 1;
};

// "ShipHit", to be completed and posted. The kind is what scripts call the owner.
N5cHandle MakeHitEvent(const LiveObject& owner, const char* kind, const Collidable::WeaponHit& hit,
                       float damage);
// The share of a weapon's damage that is energy, 0 to 1.
float GetEnergyShare(const Weapon& weapon);
