/*
 * Default answers for an object with several target points, worked out from the points its
 * subclass reports.
 */
#include "objects/multitarget_object.h"

bool MultitargetObject::IsPartStruckAt(int index, const TVector<double>& place) const {
    const TargetPoint part = GetTargetPoint(index);
    return (place - part.position).Length() < part.radius;
}

// Compares projections on the direction, and the lower index wins a tie. With a direction of
// length 1, a point 5 behind can still be found, one 12 behind can't.
int MultitargetObject::FindTargetInDirection(const TVector<double>& position, const N5mVector& direction,
                                             int group) const {
    double farthest = -10;
    int found = None;
    const int count = GetTargetCount();
    for (int i = 0; i < count; ++i) {
        if (group != AnyGroup && !IsTargetInGroup(i, group))
            continue;
        const TVector<double> way = GetTargetPoint(i).position - position;
        const double along = way.x * direction.x + way.y * direction.y + way.z * direction.z;
        if (along > farthest) {
            farthest = along;
            found = i;
        }
    }
    return found;
}
