#pragma once

#include "engine/core/cross.h"
#include "engine/core/quaternion.h"

// Vectors of bodies: in their own frame and in the location's.

inline N5mVector WithLength(const N5mVector& direction, float length) {
    N5mVector unit;
    return NormalizeFloatVector(unit, direction) * length;
}

inline N5mVector ToWorld(const N5mQuaternion& orientation, const N5mVector& inBody) {
    N5mVector vector;
    return orientation.RotateVector(vector, inBody);
}

inline N5mVector ToBody(const N5mQuaternion& orientation, const N5mVector& inWorld) {
    N5mQuaternion back;
    return ToWorld(orientation.Inverse(back), inWorld);
}

// The orientation after a small turn about the object's own axes: half the angles, in radians.
inline N5mQuaternion TurnBy(const N5mQuaternion& orientation, const N5mVector& halfAngles) {
    N5mQuaternion change;
    N5mQuaternion{halfAngles.x, halfAngles.y, halfAngles.z, 0}.Multiply(change, orientation);
    return orientation.Add(change, change).NormalizeInPlace();
}
