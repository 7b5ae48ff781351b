/*
 * Rotations as quaternions: built from axes and angles, chained by products, converted to and from
 * matrices, blended. The longer formulas work in double and round to float as they store. Each
 * chained turn goes through MultiplyNormalized, which brings the length back to 1 so that rounding
 * does not pile up. The Euler conversions and RotateVector rest on the order in which Multiply
 * applies its two turns.
 */
#include "engine/core/quaternion.h"

#include "engine/core/matrix.h"

#include <algorithm>

namespace {

N5mQuaternion Narrow(double x, double y, double z, double w) {
    return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z), static_cast<float>(w)};
}

double WideDot(const N5mQuaternion& a, const N5mQuaternion& b) {
    return double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z + double(a.w) * b.w;
}

double WideLength(const N5mQuaternion& q) { return std::sqrt(WideDot(q, q)); }

constexpr float shortest = 1e-6f;

} // namespace

float N5mQuaternion::Length() const { return static_cast<float>(WideLength(*this)); }

N5mQuaternion& N5mQuaternion::Normalize(N5mQuaternion& out) const {
    const double length = WideLength(*this);
    // Scaling a zero quaternion by 1 / 0 would fill it with NaN.
    return length >= shortest ? DivideScalar(out, length) : out = *this;
}

N5mQuaternion& N5mQuaternion::Scale(N5mQuaternion& out, double factor) const {
    return out = Narrow(x * factor, y * factor, z * factor, w * factor);
}

N5mQuaternion& N5mQuaternion::Add(const N5mQuaternion& other, N5mQuaternion& out) const {
    return out = {x + other.x, y + other.y, z + other.z, w + other.w};
}

N5mQuaternion& N5mQuaternion::Subtract(const N5mQuaternion& other, N5mQuaternion& out) const {
    return out = {x - other.x, y - other.y, z - other.z, w - other.w};
}

N5mQuaternion& N5mQuaternion::Inverse(N5mQuaternion& out) const { return Normalize(out).Conjugate(out); }

N5mQuaternion& N5mQuaternion::Multiply(N5mQuaternion& out, const N5mQuaternion& other) const {
    const double x1 = x, y1 = y, z1 = z, w1 = w;
    const double x2 = other.x, y2 = other.y, z2 = other.z, w2 = other.w;
    // The result is complete before out is written, so out may be either factor, as in
    // MultiplyInPlace. Swapping the terms in brackets would reverse the order of the turns.
    return out = Narrow(w1 * x2 + w2 * x1 + (y2 * z1 - z2 * y1), (x1 * z2 - x2 * z1) + w2 * y1 + w1 * y2,
                        (x2 * y1 - x1 * y2) + w2 * z1 + w1 * z2, w1 * w2 - (z1 * z2 + y1 * y2 + x1 * x2));
}

N5mQuaternion& N5mQuaternion::MultiplyNormalized(N5mQuaternion& out, const N5mQuaternion& other) const {
    return Multiply(out, other).NormalizeInPlace();
}

N5mQuaternion& N5mQuaternion::SetAxisAngle(const N5mVector& axis, double angle) {
    N5mVector n;
    NormalizeFloatVector(n, axis);
    // A quarter turn about Z gives (0, 0, 0.7071, 0.7071).
    const double s = std::sin(angle * 0.5);
    return *this = Narrow(n.x * s, n.y * s, n.z * s, std::cos(angle * 0.5));
}

N5mQuaternion& N5mQuaternion::RotateAroundAxis(const N5mVector& axis, double angle) {
    // The new turn follows those already held, so the axis stays fixed and does not turn along
    // with them.
    return MultiplyInPlace(N5mQuaternion().SetAxisAngle(axis, angle));
}

N5mQuaternion& N5mQuaternion::SetEulerXYZ(float aboutX, float aboutY, float aboutZ) {
    SetAxisAngle({1, 0, 0}, aboutX);
    RotateAroundAxis({0, 1, 0}, aboutY);
    return RotateAroundAxis({0, 0, 1}, aboutZ);
}

N5mVector& N5mQuaternion::ToEulerXYZ(N5mVector& out) const {
    N5mMatrix turn;
    ToMatrix(turn);
    // The cosine of the angle about Y, never negative, so that angle comes out between -pi/2 and
    // pi/2.
    const float level = std::hypot(turn.x.x, turn.x.y);
    constexpr float upright = 0.00001f; // there x and z turn about one axis: x does all of it
    // A turn about Y leaves y components alone: with the angle about Z taken as 0, turn.y.y is the
    // cosine of aboutX and -turn.z.y its sine.
    const float aboutX = level > upright ? std::atan2(turn.y.z, turn.z.z) : std::atan2(-turn.z.y, turn.y.y);
    return out = {aboutX, std::atan2(-turn.x.z, level), level > upright ? std::atan2(turn.x.y, turn.x.x) : 0};
}

N5mMatrix& N5mQuaternion::ToMatrix(N5mMatrix& out) const {
    const double X = x, Y = y, Z = z, W = w;
    // Each row is where one axis goes. The length is not divided out: a quaternion of length 2
    // gives a rotation scaled by 4.
    TVector<double>{W * W + X * X - Y * Y - Z * Z, 2 * W * Z + 2 * X * Y, 2 * X * Z - 2 * W * Y}.ToFloat(
        out.x);
    TVector<double>{2 * X * Y - 2 * W * Z, W * W - X * X + Y * Y - Z * Z, 2 * Y * Z + 2 * W * X}.ToFloat(
        out.y);
    TVector<double>{2 * X * Z + 2 * W * Y, 2 * Y * Z - 2 * W * X, Z * Z + W * W - X * X - Y * Y}.ToFloat(
        out.z);
    out.t = {};
    return out;
}

N5mQuaternion& N5mQuaternion::FromMatrix(const N5mMatrix& matrix) {
    const auto& [rowX, rowY, rowZ, translation] = matrix;
    const double xx = rowX.x, yy = rowY.y, zz = rowZ.z;
    // For a rotation matrix t is 4 * w * w, and the twists are 4 * w times x, y and z.
    const double t = xx + yy + zz + 1;
    const double twist[] = {double(rowY.z) - rowZ.y, double(rowZ.x) - rowX.z, double(rowX.y) - rowY.x};

    // Near a half turn w is too small to divide by: then the largest of the others is taken.
    if (t > 0.1) {
        // This is 4 * w. A quarter turn about Z has t = 2, s = 2.828 and twist[2] = 2, so z and w
        // are both 0.7071.
        const double s = 2 * std::sqrt(t);
        return *this = Narrow(twist[0] / s, twist[1] / s, twist[2] / s, s / 4);
    }
    const double xy = double(rowX.y) + rowY.x, xz = double(rowX.z) + rowZ.x, yz = double(rowY.z) + rowZ.y;
    if (xx >= yy && xx >= zz) {
        // Now s is 4 * x with x taken as positive, so w may come out negative. As x is the largest
        // part, s stays well away from 0.
        const double s = 2 * std::sqrt(xx + 1 - yy - zz);
        *this = Narrow(s / 4, xy / s, xz / s, twist[0] / s);
    } else if (yy >= zz) {
        const double s = 2 * std::sqrt(yy + 1 - xx - zz);
        *this = Narrow(xy / s, s / 4, yz / s, twist[1] / s);
    } else {
        const double s = 2 * std::sqrt(zz + 1 - xx - yy);
        *this = Narrow(xz / s, yz / s, s / 4, twist[2] / s);
    }
    // Of the two quaternions of a rotation the one with a positive w, except for half turns.
    if (t > 1e-7 && w < 0)
        Scale(*this, -1);
    return *this;
}

N5mVector& N5mQuaternion::ToAngles(N5mVector& out) const {
    N5mMatrix matrix;
    return N5mMatrix::ToAngles(out, ToMatrix(matrix));
}

N5mVector& N5mQuaternion::RotateVector(N5mVector& out, const N5mVector& vector) const {
    const float length = vector.Length();
    N5mVector unit;
    NormalizeFloatVector(unit, vector);
    N5mQuaternion result;
    // Inverse, vector, then this one: the product that turns a vector. Normalising it removes the
    // quaternion's length, and the vector's own is put back afterwards.
    Inverse(result).Multiply(result, {unit.x, unit.y, unit.z, 0}).MultiplyNormalized(result, *this);
    return N5mVector{result.x, result.y, result.z}.Scale(out, length);
}

N5mQuaternion& N5mQuaternion::Slerp(N5mQuaternion& out, const N5mQuaternion& q1, const N5mQuaternion& q0,
                                    double t) {
    const double dot = WideDot(q1, q0);
    const double cosine = std::abs(dot);
    double weight0 = 1 - t;
    double weight1 = t;
    // For nearly equal rotations sin(angle) is close to 0, and a cosine rounded above 1 would make
    // acos give NaN; the plain weights do there.
    if (1 - cosine > 1e-6) {
        const double angle = std::acos(cosine);
        weight0 = std::sin(weight0 * angle) / std::sin(angle);
        weight1 = std::sin(weight1 * angle) / std::sin(angle);
    }
    // q and -q are the same rotation, so a change of sign takes the shorter arc, whose angle the
    // absolute cosine already gave.
    if (dot < 0)
        weight1 = -weight1;
    return out = Narrow(weight0 * q0.x + weight1 * q1.x, weight0 * q0.y + weight1 * q1.y,
                        weight0 * q0.z + weight1 * q1.z, weight0 * q0.w + weight1 * q1.w);
}
