#pragma once

#include "objects/live_object.h"
#include "objects/physics/body_frame.h"

#include <cmath>

// Where a missile or a shot is drawn: in its owner's frame, with its nose along Z and its back up as far as
// that is possible.
inline N5mMatrix GetFlyingFrame(const LiveObject& owner, const TVector<double>& place,
                                const N5mVector& direction) {
    const N5mQuaternion& orientation = owner.GetOrientation();
    const N5mVector ahead = ToBody(orientation, direction);
    const N5mVector side =
        WithLength(Cross(std::abs(ahead.y) < 0.9f ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0}, ahead), 1);
    return {side, Cross(ahead, side), ahead, ToBody(orientation, (place - owner.GetPosition()).ToFloat())};
}
