/*
 * Describes a race course as a location object with three models and a list of flags. The visitor
 * gets the track's members first and reaches the flags through the Flags array, where
 * dmTrackFlag::Visit names the members of one flag.
 */
#pragma once

#include "engine/core/arrays.h"
#include "world/location_object.h"

struct dmTrackFlag {
    N5mVector Position;
    float Radius = 0;
    int WayPoints = 0;
    float DeadZone = 0;
    N5String Color;
    // The only number of a flag that doesn't start at zero.
    float FadeZone = 0.1f;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [Position, Radius, WayPoints, DeadZone, Color, FadeZone] = state;
        // Place, radius, way points and dead zone are required of a flag; its color and fade zone
        // are not.
        visit.Required("Position", Position);
        visit.Required("Radius", Radius);
        visit.Required("WayPoints", WayPoints);
        visit.Required("DeadZone", DeadZone);
        visit("Color", Color);
        visit("FadeZone", FadeZone);
    }
};

struct dmTrackState {
    N5String StartModel;
    N5String FinishModel;
    N5String CheckPointModel;
    // An array, so the flags keep their order.
    TArray<dmTrackFlag> Flags;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [StartModel, FinishModel, CheckPointModel, Flags] = state;
        visit("StartModel", StartModel);
        visit("FinishModel", FinishModel);
        visit("CheckPointModel", CheckPointModel);
        visit("Flags", Flags);
    }
};

// The course of a race.
class dmTrack : public dmLocationObject, public dmTrackState {
public:
    using Flag = dmTrackFlag;

    dmTrack()
        : dmLocationObject(ObjectKind::Track) {}
};
