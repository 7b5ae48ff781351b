#pragma once

#include "engine/core/vector.h"

#include <string_view>

// An object with several points to aim at: ships, gates, ports, cruisers.
class MultitargetObject {
public:
    static constexpr int AnyGroup = -1, None = -1;

    struct TargetPoint {
        TVector<double> position; // in the location
        float radius = 0;
        bool destroyed = false;
        float damage = -1; // 1: it is destroyed; below 0 where nobody counts it
    };

    virtual int GetTargetCount() const { return 0; }
    virtual int GetTargetGroup(int index) const = 0;
    virtual bool IsTargetInGroup(int index, int group) const { return GetTargetGroup(index) == group; }
    virtual int GetTargetGroupByName(std::string_view name) const = 0; // None for an unknown name
    virtual TargetPoint GetTargetPoint(int index) const = 0;
    virtual bool IsPartStruckAt(int index, const TVector<double>& place) const; // of the object's surface

    // The point that lies farthest along the direction; None when all lie well behind the position.
    virtual int FindTargetInDirection(const TVector<double>& position, const N5mVector& direction,
                                      int group) const;

    virtual int GetTargetSystem(int /*index*/) const { return None; } // the part behind a point

protected:
    ~MultitargetObject() = default;
};

// For an object that may have such points or none: act(index, point).
template <class Object, class Act>
void ForEachPart(Object& object, Act act) {
    const MultitargetObject* const parts = object.GetMultitarget();
    for (int i = 0; parts && i < parts->GetTargetCount(); ++i)
        act(i, parts->GetTargetPoint(i));
}
