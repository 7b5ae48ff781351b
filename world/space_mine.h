/*
 * Joins the data of a location object with the few values that a mine adds.
 */
#pragma once

#include "world/location_object.h"

struct dmSpaceMineState {
    float Armor = 0;
    double ElapsedTime = 0; // seconds
    N5String TargetName;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        // The binding must name every member in order of declaration; a new member that is missing
        // here breaks the build.
        auto& [Armor, ElapsedTime, TargetName] = state;
        visit.Required("Armor", Armor);
        visit.Required("ElapsedTime", ElapsedTime);
        visit("TargetName", TargetName);
    }
};

class dmSpaceMine : public dmLocationObject, public dmSpaceMineState {
public:
    dmSpaceMine()
        : dmLocationObject(ObjectKind::SpaceMine) {}

    void ApplyTypeRecord() override;
};
