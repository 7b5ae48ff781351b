#pragma once

#include "stations/damage_system.h"
#include "world/damage_node.h"

#include <vector>

class Cruiser;
class dmStation;

// The armour of a cruiser. Each damage node has energy armour over its armour; what neither can hold is the
// hull's damage, except at the mounts of weapons. The damage stands in the cruiser's record.
class CruiserHull {
public:
    explicit CruiserHull(Cruiser& cruiser);

    void Load(const N5String& file); // on the loader thread; as damaged as the record says

    // The share of the damage that is energy goes nowhere while the force field holds. True when something
    // lights up.
    bool Hit(const N5mVector& point, float damage, float energyShare, bool fieldHolds);
    bool SetDamage(int node, float DamageNode::*layer, float damage); // false for a node that it doesn't have

    int FindStruckNode(const N5mVector& point) const;
    int GetNodeCount() const { return static_cast<int>(limits.size()); }
    bool IsBroken() const { return damage >= limit; }

    DamageSystem system;
    float damage = 0; // of the hull

private:
    dmStation* GetRecord() const;
    float GetCondition(int node) const;
    void Settle(int node, const N5mVector& point);

    Cruiser& cruiser;
    std::vector<DamageNode> limits;
    float limit = 1;
};
