#pragma once

#include "engine/core/vector.h"

// A rotation: by angle a about the unit axis n it is (n * sin(a / 2), cos(a / 2)). Angles are in radians; a
// positive one about X turns +Y toward +Z, about Y +Z toward +X, about Z +X toward +Y.
struct N5mQuaternion {
    float x = 0;
    float y = 0;
    float z = 0;
    float w = 1;

    void Assign(const N5mQuaternion& other) { *this = other; }

    float Length() const;
    // One shorter than 0.000001 stays as it is.
    N5mQuaternion& Normalize(N5mQuaternion& out) const;
    N5mQuaternion& NormalizeInPlace() { return Normalize(*this); }

    N5mQuaternion& Scale(N5mQuaternion& out, double factor) const;
    N5mQuaternion& DivideScalar(N5mQuaternion& out, double divisor) const { return Scale(out, 1 / divisor); }
    N5mQuaternion& Add(const N5mQuaternion& other, N5mQuaternion& out) const;
    N5mQuaternion& Subtract(const N5mQuaternion& other, N5mQuaternion& out) const;
    N5mQuaternion& Conjugate(N5mQuaternion& out) const { return out = {-x, -y, -z, w}; }
    // The conjugate divided by the length, not by its square: always of unit length.
    N5mQuaternion& Inverse(N5mQuaternion& out) const;

    // Products rotate by this one first, then by the other, as the products of their matrices do.
    N5mQuaternion& Multiply(N5mQuaternion& out, const N5mQuaternion& other) const;
    N5mQuaternion& MultiplyNormalized(N5mQuaternion& out, const N5mQuaternion& other) const;
    N5mQuaternion& MultiplyInPlace(const N5mQuaternion& other) { return MultiplyNormalized(*this, other); }

    N5mQuaternion& SetAxisAngle(const N5mVector& axis, double angle);
    N5mQuaternion& RotateAroundAxis(const N5mVector& axis, double angle);

    // About X first, then Y, then Z.
    N5mQuaternion& SetEulerXYZ(const N5mVector& angles) { return SetEulerXYZ(angles.x, angles.y, angles.z); }
    N5mQuaternion& SetEulerXYZ(float aboutX, float aboutY, float aboutZ);
    N5mVector& ToEulerXYZ(N5mVector& out) const; // the angles that SetEulerXYZ takes
    static N5mQuaternion FromAngles(float aboutX, float aboutY, float aboutZ) {
        return N5mQuaternion().SetEulerXYZ(aboutX, aboutY, aboutZ);
    }

    N5mMatrix& ToMatrix(N5mMatrix& out) const;
    N5mQuaternion& FromMatrix(const N5mMatrix& matrix);
    N5mVector& ToAngles(N5mVector& out) const;

    // Keeps the vector's length, whatever the quaternion's.
    N5mVector& RotateVector(N5mVector& out, const N5mVector& vector) const;

    // From q0 at t = 0 to q1 at t = 1 on the shorter arc; the result is not normalised.
    static N5mQuaternion& Slerp(N5mQuaternion& out, const N5mQuaternion& q1, const N5mQuaternion& q0,
                                double t);

    bool operator==(const N5mQuaternion&) const = default;
};
