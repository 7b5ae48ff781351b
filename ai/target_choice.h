#pragma once

#include "ai/attack_table.h"
#include "objects/object_reference.h"
#include "objects/static_object.h"

#include <string_view>
#include <vector>

class Ship;

// Whom a pilot attacks: the nearest enemy, where what lies ahead of him counts up to three times nearer than
// what lies behind.
class TargetChoice {
public:
    explicit TargetChoice(const Ship& ship);

    float GetScore(const TVector<double>& place) const; // the lowest is the best

    // ---- Null when there is none

    StaticObject* FindForFighter() const;   // ships and guns near by, else anything
    StaticObject* FindForTorpedoes() const; // large things near by, else anything
    StaticObject* FindAnything() const;
    StaticObject* FindAmong(const std::vector<ObjectRefEx>& listed) const;
    // Who attacks somebody, no farther than this from the pilot.
    StaticObject* FindAttackerOf(const StaticObject& victim, float reach) const;
    bool IsAttacking(Ship& attacker, const StaticObject& victim) const;

    // ---- What a target is

    static bool IsWhole(const StaticObject& object); // no ship that exploded
    static bool HasPart(StaticObject& object, std::string_view part);
    static AttackTable::Target GetKind(const StaticObject& object);

private:
    template <class Accepts>
    StaticObject* FindEnemy(Accepts accepts) const;

    const Ship& ship;
    const N5mVector nose;
};
