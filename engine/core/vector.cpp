/*
 * Widens float vectors to double, works there and rounds the result back to float; Add and
 * Subtract alone stay in float, and ProjectOnto also rounds halfway, at its unit axis. The
 * transforms share TransformWide, which uses only the three axis rows, so the point versions add
 * row T themselves.
 */
#include "engine/core/vector.h"

#include "engine/core/matrix.h"

namespace {

using Wide = TVector<double>;

Wide TransformWide(const Wide& v, const N5mMatrix& m) {
    return v.x * Widen(m.x) + v.y * Widen(m.y) + v.z * Widen(m.z);
}

} // namespace

N5mVector& N5mVector::Add(const N5mVector& other, N5mVector& out) const { return out = *this + other; }

N5mVector& N5mVector::Subtract(const N5mVector& other, N5mVector& out) const { return out = *this - other; }

N5mVector& N5mVector::Scale(N5mVector& out, double factor) const {
    return (Widen(*this) * factor).ToFloat(out);
}

// Multiplies by the reciprocal: a zero divisor gives infinities, and NaN for components that are
// zero. Both normalizing functions therefore test the length before they come here.
N5mVector& N5mVector::Divide(N5mVector& out, double divisor) const { return Scale(out, 1 / divisor); }

float N5mVector::DotWith(const N5mVector& other) const {
    return static_cast<float>(Widen(*this).DotWith(Widen(other)));
}

N5mVector& N5mVector::Cross(N5mVector& out, const N5mVector& other) const {
    Wide result;
    return Widen(*this).Cross(result, Widen(other)).ToFloat(out);
}

float N5mVector::Length() const { return static_cast<float>(Widen(*this).Length()); }

N5mVector& N5mVector::Normalize(N5mVector& out, const N5mVector& in) {
    const double length = Widen(in).Length();
    return length > 1e-6f ? in.Divide(out, length) : out = in;
}

N5mVector& NormalizeFloatVector(N5mVector& out, const N5mVector& in) {
    const double length = Widen(in).Length();
    return length > 0 ? in.Divide(out, length) : out = in;
}

// Axis (0, 0, 2) and vector (3, 4, 5) give direction (0, 0, 1), a dot product of 5 and out (0, 0,
// 5). Since direction is a local, out may be the axis or the vector.
N5mVector& N5mVector::ProjectOnto(N5mVector& out, const N5mVector& axis, const N5mVector& vector) {
    N5mVector direction;
    Normalize(direction, axis);
    return direction.Scale(out, Widen(direction).DotWith(Widen(vector)));
}

N5mVector& N5mVector::TransformPoint(N5mVector& out, const N5mMatrix& matrix) const {
    return (TransformWide(Widen(*this), matrix) + Widen(matrix.t)).ToFloat(out);
}

N5mVector& N5mVector::TransformDirection(N5mVector& out, const N5mMatrix& matrix) const {
    return TransformWide(Widen(*this), matrix).ToFloat(out);
}

template <typename T>
TVector<T>& TVector<T>::TransformPoint(TVector& out, const N5mMatrix& matrix) const {
    return out = TransformWide(*this, matrix) + Widen(matrix.t);
}

template struct TVector<double>;
