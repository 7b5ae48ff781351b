/*
 * Describes one kind of placed object by its mirror, ring and hull values, which a visitor
 * receives by name.
 */
#pragma once

#include "world/location_object.h"

struct dmGateState {
    N5String MirrorGroup;
    N5String MirrorAxis;
    float RingRadius = 0;
    bool Immortal = true;
    float Hull = 2500;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        /* Binds by position, not by name: exchanging MirrorGroup and MirrorAxis here would still
           compile and swap their values. */
        auto& [MirrorGroup, MirrorAxis, RingRadius, Immortal, Hull] = state;
        visit("MirrorGroup", MirrorGroup);
        visit("MirrorAxis", MirrorAxis);
        visit.Required("RingRadius", RingRadius);
        visit("Immortal", Immortal);
        visit("Hull", Hull);
    }
};

class dmGate : public dmLocationObject, public dmGateState {
public:
    dmGate()
        : dmLocationObject(ObjectKind::Gate) {}
};
