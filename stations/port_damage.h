#pragma once

#include "objects/object_pointer.h"
#include "objects/physics/collidable.h"
#include "stations/damage_system.h"
#include "world/damage_node.h"

#include <vector>

class Port;

// The armour and the hull of a port. Each damage node has two layers, energy armour and armour; what the
// armour can't hold any more is the hull's damage. A gun's node is nothing of the hull: once it is broken,
// the next part behind it takes the hits. The damage itself stands in the port's record.
class PortDamage {
public:
    explicit PortDamage(Port& port);

    void Load(const N5String& file); // on the loader thread: the nodes, as damaged as the record says

    void OnHit(const Collidable::WeaponHit& hit);
    void Hit(const N5mVector& point, float damage, float energyShare);

    // By scripts; false for a node that there isn't.
    bool SetDamage(int node, float DamageNode::*layer, float damage);
    int GetNodeCount() const { return static_cast<int>(armour.size()); }

    DamageSystem system;
    float hull = 0; // damage
    float threshold = 1;
    StaticObjectPointer lastAttacker; // while a hit is dealt with

private:
    struct Armour {
        float energy = 0, force = 0;
    };

    TArray<DamageNode>* GetTaken() const; // null without a record
    float GetFraction(int node) const;
    float SumHull() const;
    void Settle(int node, const N5mVector& point);

    Port& port;
    std::vector<Armour> armour; // one for each node
};

// A gun is broken; the key's value is its number.
class DamagePortWeapon : public DamageSystem::Effect {
public:
    bool IsSystemEffect() const override { return true; }
    void Read(const N5String& file, const N5String& section, const N5String& key) override;
    void SwitchOn(const N5mVector&) override;
    void SwitchOff() override;

private:
    int weapon = 0;
};
