/*
 * Builds and combines matrices for row vectors: a vector is multiplied from the left, and each row
 * shows where an axis goes. The builders overwrite the whole matrix, so whatever is set on top,
 * such as t.z in the projections, has to follow them. Longer calculations run in double and are
 * rounded to float at the end. Results are put together in locals first, so the output may be one
 * of the inputs.
 */
#include "engine/core/matrix.h"

#include <algorithm>

namespace {

using Wide = TVector<double>;

constexpr float pi = 3.1415927f;
constexpr float halfPi = 1.5707964f;

// Rounding can push a cosine slightly past 1, where acos would give no number.
double SafeAcos(double cosine) { return std::acos(std::clamp(cosine, -1.0, 1.0)); }

} // namespace

// A positive angle turns Y towards Z; in RotationY it turns Z towards X, and in RotationZ X
// towards Y.
N5mMatrix& N5mMatrix::RotationX(double angle) {
    const float c = static_cast<float>(std::cos(angle)), s = static_cast<float>(std::sin(angle));
    return *this = {{1, 0, 0}, {0, c, s}, {0, -s, c}, {}};
}

N5mMatrix& N5mMatrix::RotationY(double angle) {
    const float c = static_cast<float>(std::cos(angle)), s = static_cast<float>(std::sin(angle));
    return *this = {{c, 0, -s}, {0, 1, 0}, {s, 0, c}, {}};
}

N5mMatrix& N5mMatrix::RotationZ(double angle) {
    const float c = static_cast<float>(std::cos(angle)), s = static_cast<float>(std::sin(angle));
    return *this = {{c, s, 0}, {-s, c, 0}, {0, 0, 1}, {}};
}

N5mMatrix& N5mMatrix::RotationAxisAt(float px, float py, float pz, float ax, float ay, float az,
                                     double angle) {
    const double c = std::cos(angle), s = std::sin(angle), k = 1 - c;
    const Wide a{ax, ay, az};
    N5mMatrix rotation;
    // The rows of a turn about the unit axis a. For a = (0, 0, 1) they become (c, s, 0), (-s, c,
    // 0) and (0, 0, 1), the same as RotationZ. An axis of another length would distort as well as
    // turn.
    Wide{a.x * a.x + c * (1 - a.x * a.x), a.z * s + a.x * a.y * k, a.x * a.z * k - a.y * s}.ToFloat(
        rotation.x);
    Wide{a.x * a.y * k - a.z * s, a.y * a.y + c * (1 - a.y * a.y), a.x * s + a.y * a.z * k}.ToFloat(
        rotation.y);
    Wide{a.x * a.z * k + a.y * s, a.y * a.z * k - a.x * s, a.z * a.z + c * (1 - a.z * a.z)}.ToFloat(
        rotation.z);
    // Moves the point to the origin, turns there and moves back, so the point itself stays in
    // place.
    TranslationXYZ(-px, -py, -pz).MultiplySelf(rotation);
    return MultiplySelf(N5mMatrix().TranslationXYZ(px, py, pz));
}

N5mMatrix& N5mMatrix::PerspectiveFov(N5mMatrix& out, double fov, double aspect, double nearPlane,
                                     double farPlane) {
    const double scale = 1 / std::tan(fov * 0.5);
    // Maps depth to 0 at the near plane and 1 at the far one, after the division by z. With planes
    // at 1 and 101, depth is 1.01 and t.z is -1.01: z = 1 gives 0, z = 101 gives 101, divided by
    // 101 is 1. The planes must differ.
    const double depth = farPlane / (farPlane - nearPlane);
    out.Scaling(static_cast<float>(scale), static_cast<float>(scale * aspect), static_cast<float>(depth));
    out.t.z = static_cast<float>(-(depth * nearPlane));
    return out;
}

N5mMatrix& N5mMatrix::Orthographic(N5mMatrix& out, double width, double aspect, double nearPlane,
                                   double farPlane) {
    // Here depth needs no division by z: it is (z - near) / (far - near). A width of 8 with an
    // aspect of 2 shows a height of 4.
    const double depth = 1 / (farPlane - nearPlane);
    out.Scaling(static_cast<float>(2 / width), static_cast<float>(2 / width * aspect),
                static_cast<float>(depth));
    out.t.z = static_cast<float>(-nearPlane * depth);
    return out;
}

N5mMatrix& N5mMatrix::LookAt(N5mMatrix& out, const N5mVector& eye, const N5mVector& target,
                             const N5mVector& up) {
    N5mVector forward, side, upward;
    N5mVector::Normalize(forward, target - eye);
    // The given up only has to lean the right way, since upward is worked out anew from forward
    // and side. It must not be parallel to the line of sight: the cross product would be zero and
    // leave no side.
    up.Cross(side, forward);
    N5mVector::Normalize(side, side);
    forward.Cross(upward, side);
    const N5mVector translation{-side.DotWith(eye), -upward.DotWith(eye), -forward.DotWith(eye)};
    // The camera's axes stand in the columns, which undoes its rotation; the translation takes the
    // eye to the origin.
    return out = {{side.x, upward.x, forward.x},
                  {side.y, upward.y, forward.y},
                  {side.z, upward.z, forward.z},
                  translation};
}

N5mMatrix& N5mMatrix::Multiply(N5mMatrix& out, const N5mMatrix& other) const {
    // MultiplySelf passes *this as the output, so the rows are still needed while the product is
    // made. Only t is transformed as a point and picks up the other translation: moving by 1 and
    // then scaling by 2 moves by 2.
    N5mMatrix product;
    x.TransformDirection(product.x, other);
    y.TransformDirection(product.y, other);
    z.TransformDirection(product.z, other);
    t.TransformPoint(product.t, other);
    return out = product;
}

N5mMatrix& N5mMatrix::Inverse(N5mMatrix& out, const N5mMatrix& matrix) {
    const Wide x = Widen(matrix.x), y = Widen(matrix.y), z = Widen(matrix.z), t = Widen(matrix.t);
    // The columns of the inverse are the cross products of the rows over the determinant.
    Wide yz, zx, xy;
    y.Cross(yz, z);
    z.Cross(zx, x);
    x.Cross(xy, y);
    // The divisor is the determinant. Scaling by 2 with t.x = 6 has yz.x = 4 and determinant 8, so
    // the inverse scales by 0.5 and its t.x is -6 * 4 / 8 = -3.
    const double scale = 1 / x.DotWith(yz);
    N5mMatrix inverse;
    Wide{yz.x * scale, zx.x * scale, xy.x * scale}.ToFloat(inverse.x);
    Wide{yz.y * scale, zx.y * scale, xy.y * scale}.ToFloat(inverse.y);
    Wide{yz.z * scale, zx.z * scale, xy.z * scale}.ToFloat(inverse.z);
    Wide{-t.DotWith(yz) * scale, -t.DotWith(zx) * scale, -t.DotWith(xy) * scale}.ToFloat(inverse.t);
    return out = inverse;
}

N5mVector& N5mMatrix::ToAngles(N5mVector& out, const N5mMatrix& matrix) {
    N5mVector up, forward, side;
    N5mVector{0, 1, 0}.TransformPoint(up, matrix);
    N5mVector{0, 0, 1}.TransformPoint(forward, matrix);
    const double level = std::hypot(forward.x, forward.z);
    const double forwardLength = Widen(forward).Length();
    const double upLength = Widen(up).Length();

    // Straight up or down there is no yaw.
    double yaw = level > 0 ? SafeAcos(forward.z / level) : 0;
    // acos gives only 0 to pi, so the sign comes from the side that forward points to. Pitch gets
    // its sign likewise: negative when looking up.
    if (forward.x < 0)
        yaw = -yaw;

    double pitch = forwardLength > 0 ? SafeAcos(level / forwardLength) : 0;
    if (forward.y > 0)
        pitch = -pitch;

    N5mVector::Normalize(side, {forward.z, 0, -forward.x});
    // Measures up against the horizontal side vector; at a right angle the roll is 0. This can't
    // tell upright from upside down, hence the correction below: a roll of 2 first comes out as
    // 1.14, and pi - 1.14 is 2 again.
    double roll = (upLength > 0 ? SafeAcos(Widen(side).DotWith(Widen(up)) / upLength) : halfPi) - halfPi;
    if (up.y < 0)
        roll = pi - roll;
    return Wide{pitch, yaw, roll}.ToFloat(out);
}
