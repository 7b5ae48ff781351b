#pragma once

#include "engine/core/vector.h"
#include "objects/object_pointer.h"

// What a weapon is fired at: an object, one of its parts or a place. The object may go at any frame; then the
// place is left.
struct ShotTarget {
    static constexpr int WholeObject = -1;

    ShotTarget() = default;
    explicit ShotTarget(const TVector<double>& point)
        : point(point) {}
    explicit ShotTarget(LiveObject* object, int part = WholeObject)
        : object(object)
        , part(part) {
        KeepPlace();
    }

    TVector<double> ResolvePoint() const;        // where to aim, in the location
    void KeepPlace() { point = ResolvePoint(); } // for what flies on when the object has gone

    TVector<double> point;
    LiveObjectPointer object;
    int part = WholeObject; // one of MultitargetObject's points
};
