#pragma once

#include "engine/script/handle.h"
#include "objects/damage_system.h"
#include "objects/object_pointer.h"
#include "ships/ship_type.h"
#include "world/damage_node.h"

#include <vector>

// The armour and the hull of a ship. Each damage node has two layers. A hit brings energy, which the shield
// swallows and else the energy armour, and force, which the armour takes. What neither can hold is the hull's
// damage, and sets the ship on fire. The damage itself stands in the ship's record.
class HullDamage {
public:
    explicit HullDamage(Ship& ship)
        : system(ship)
        , ship(ship) {}

    void Load(); // the type's nodes, as damaged as the record says

    void Hit(int node, const N5mVector& point, float damage, float energyShare);
    void Crash(const N5mVector& point, float damage);
    void SetDamage(int node, float DamageNode::*layer, float damage);
    void SetFraction(int node, float fraction); // of what its armour can take; more is the hull's damage
    void Wear(int node, float damage);          // of the armour
    void RepairAll();
    void PutOutFires();
    void FitCollisionPoints(); // once a frame: what has broken off bumps into nothing
    void PostHitEvent();

    // While it lives, the ship suffers from what it has met.
    class Meeting {
    public:
        Meeting(HullDamage& damage, const Collidable* other)
            : met(damage.met) {
            met = other;
        }
        ~Meeting() { met = nullptr; }
        Meeting(const Meeting&) = delete;
        Meeting& operator=(const Meeting&) = delete;

    private:
        const Collidable*& met;
    };

    int FindNode(const N5mVector& point) const; // one that carries a system, if there is any
    float GetRatio() const { return hull / threshold; }
    // The worst of the nodes that carry a system, as a part of what they can take.
    float GetSystemDamage(int system, float DamageNode::*layer, float Ship::Prototype::Armour::*most) const;
    bool IsSmoking(int system) const; // or burning, or spraying sparks

    DamageSystem system;
    float hull = 0;                  // damage
    bool isNews = true;              // what is done to it; else it was done before the ship was seen
    bool isReshaped = false;         // a part has broken off since the last frame, or is back
    LiveObjectPointer lastAttacker;  // while a hit is dealt with
    const Collidable* met = nullptr; // in a crash, while that is dealt with
    LiveObjectPointer destroyer;     // of a ship that has exploded
    N5cHandle hitEvent; // "ShipHit": posted once it is known whether the hit set the ship on fire

private:
    using Armour = Ship::Prototype::Armour;

    DamageNode* FindTaken(int node) const; // null for a node that the ship doesn't have
    float GetFraction(int node) const;
    bool CarriesSystem(int node, int system) const;
    float SumHull() const;
    void SetOnFire();
    void Settle(int node, const N5mVector& point, bool isHit);

    Ship& ship;
    std::vector<Armour> armour; // one for each node
    float threshold = 1;
    float crashDamage = 0;  // of the crash that lasts
    double crashTime = -10; // seconds of game time: its last touch
};
