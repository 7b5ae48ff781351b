/*
 * Keeps the changeable state of one kind of placed object apart from the object class, and hands
 * it field by field, under fixed names, to whatever visitor is passed.
 */
#pragma once

#include "world/location_object.h"

struct dmDomnaState {
    N5mVector DamagePosition;
    N5mQuaternion DamageOrientation;
    double DamageTurn = 0; // of the ground at that time, radians
    int State = 0;
    float AnimationPosition = 0;
    float Armor = 1;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        // The binding must name as many members as the struct has, in their order of declaration,
        // so a new field doesn't compile until it is added here.
        auto& [DamagePosition, DamageOrientation, DamageTurn, State, AnimationPosition, Armor] = state;
        visit("DamagePosition", DamagePosition);
        visit("DamageOrientation", DamageOrientation);
        visit.Rare("DamageTurn", DamageTurn);
        visit("State", State);
        visit("AnimationPosition", AnimationPosition);
        visit("Armor", Armor);
    }
};

class dmDomna : public dmLocationObject, public dmDomnaState {
public:
    dmDomna()
        : dmLocationObject(ObjectKind::Domna) {}
};
