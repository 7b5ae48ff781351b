/*
 * Declares a ball and its field as location objects, each with a plain state struct as its second
 * base. A state's Visit hands the fields to a visitor one by one under fixed names.
 */
#pragma once

#include "world/location_object.h"

struct dmBallState {
    N5mVector Velocity;
    N5String Field; // the name of the field it is played on
    float Inertia = 0;
    float Interval = 0;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        // Binds by position, not by name: all fields have to stand here in the order of their
        // declaration. Swapping Inertia and Interval in one place only would still compile and
        // exchange their values.
        auto& [Velocity, Field, Inertia, Interval] = state;
        visit.Required("Velocity", Velocity);
        visit("Field", Field);
        visit.Required("Inertia", Inertia);
        visit.Required("Interval", Interval);
    }
};

class dmBall : public dmLocationObject, public dmBallState {
public:
    dmBall()
        : dmLocationObject(ObjectKind::Ball) {}
};

struct dmFootballFieldState {
    N5mVector Dimensions;
    float GateWidth = 0;
    N5String GateModel;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [Dimensions, GateWidth, GateModel] = state;
        visit.Required("Dimensions", Dimensions);
        visit.Required("GateWidth", GateWidth);
        visit("GateModel", GateModel);
    }
};

class dmFootballField : public dmLocationObject, public dmFootballFieldState {
public:
    dmFootballField()
        : dmLocationObject(ObjectKind::FootballField) {}
};
