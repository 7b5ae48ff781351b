/*
 * A location object with a height, corner points, an event and the names of those inside, which
 * Visit hands to readers and writers alike.
 */
#pragma once

#include "engine/core/arrays.h"
#include "world/location_object.h"

struct dmPerimeterState {
    float Height = 0;
    TArray<N5mVector> Points;
    N5String Event;
    TArray<N5String> Insiders; // names of the objects inside

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        // Has to list all members in the order of their declaration.
        auto& [Height, Points, Event, Insiders] = state;
        visit.Required("Height", Height);
        visit("Points", Points);
        visit("Event", Event);
        visit("Insiders", Insiders);
    }
};

// A fence that tells who comes and goes.
class dmPerimeter : public dmLocationObject, public dmPerimeterState {
public:
    dmPerimeter()
        : dmLocationObject(ObjectKind::Perimeter) {}
};
