#pragma once

#include "ai/attack_table.h"
#include "objects/live_object.h"
#include "objects/object_reference.h"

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

    LiveObject* FindForFighter() const;   // ships and guns near by, else anything
    LiveObject* FindForTorpedoes() const; // large things near by, else anything
    LiveObject* FindAnything() const;
    LiveObject* FindAmong(const std::vector<ObjectRefEx>& listed) const;
    // Who attacks somebody, no farther than this from the pilot.
    LiveObject* FindAttackerOf(const LiveObject& victim, float reach) const;
    bool IsAttacking(Ship& attacker, const LiveObject& victim) const;

    // ---- What a target is

    static bool HasPart(LiveObject& object, std::string_view part);
    static AttackTable::Target GetKind(const LiveObject& object);

private:
    template <class Accepts>
    LiveObject* FindEnemy(Accepts accepts) const;

    const Ship& ship;
    const N5mVector nose;
};
