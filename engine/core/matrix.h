#pragma once

#include "engine/core/vector.h"

#include <cstdint>

// A 4x4 matrix without its last column, which is (0, 0, 0, 1). The rows X, Y and Z are the images of the
// axes, row T is the translation. A * B applies A first. Files hold the twelve floats row by row.
struct N5mMatrix {
    N5mVector x{1, 0, 0};
    N5mVector y{0, 1, 0};
    N5mVector z{0, 0, 1};
    N5mVector t;

    N5mVector& Row(unsigned index) { return index == 0 ? x : index == 1 ? y : index == 2 ? z : t; }
    const N5mVector& Row(unsigned index) const { return const_cast<N5mMatrix*>(this)->Row(index); }

    N5mMatrix& Set(float m0, float m1, float m2, float m3, float m4, float m5, float m6, float m7, float m8,
                   float m9, float m10, float m11) {
        return *this = {{m0, m1, m2}, {m3, m4, m5}, {m6, m7, m8}, {m9, m10, m11}};
    }
    N5mMatrix& CopyTo(N5mMatrix& out) const { return out = *this; }

    N5mMatrix& SetIdentity() { return *this = {}; }
    N5mMatrix& Translation(const N5mVector& by) { return *this = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, by}; }
    N5mMatrix& TranslationXYZ(float byX, float byY, float byZ) { return Translation({byX, byY, byZ}); }
    N5mMatrix& Scaling(float sx, float sy, float sz) {
        return *this = {{sx, 0, 0}, {0, sy, 0}, {0, 0, sz}, {}};
    }
    N5mMatrix& RotationX(double angle);
    N5mMatrix& RotationY(double angle);
    N5mMatrix& RotationZ(double angle);
    // About an axis of unit length through a point.
    N5mMatrix& RotationAxisAt(float px, float py, float pz, float ax, float ay, float az, double angle);

    // The full field of view along x; aspect multiplies the scale of y. Whoever hands this to the device adds
    // the last column (0, 0, 1, 0).
    static N5mMatrix& PerspectiveFov(N5mMatrix& out, double fov, double aspect, double nearPlane,
                                     double farPlane);
    static N5mMatrix& Orthographic(N5mMatrix& out, double width, double aspect, double nearPlane,
                                   double farPlane);
    // From the world into a camera whose +Z looks from eye to target.
    static N5mMatrix& LookAt(N5mMatrix& out, const N5mVector& eye, const N5mVector& target,
                             const N5mVector& up);

    N5mMatrix& Multiply(N5mMatrix& out, const N5mMatrix& other) const;
    N5mMatrix& MultiplySelf(const N5mMatrix& other) { return Multiply(*this, other); }
    // A matrix that has no inverse gives infinities.
    static N5mMatrix& Inverse(N5mMatrix& out, const N5mMatrix& matrix);

    // Pitch, yaw and roll of the transformed axes. They are transformed as points: a translation takes part.
    static N5mVector& ToAngles(N5mVector& out, const N5mMatrix& matrix);

    bool operator==(const N5mMatrix&) const = default;
};
static_assert(sizeof(N5mMatrix) == 12 * sizeof(float));

inline N5mMatrix operator*(const N5mMatrix& a, const N5mMatrix& b) {
    N5mMatrix product;
    return a.Multiply(product, b);
}
inline N5mMatrix Inverse(const N5mMatrix& matrix) {
    N5mMatrix inverse;
    return N5mMatrix::Inverse(inverse, matrix);
}
