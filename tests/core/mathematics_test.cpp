/*
 * Checks the rotations, products, inverses, projections and normalising of the vector, matrix and
 * quaternion classes against each other and against values worked out by hand. The convention
 * running through the tests is that a point is a row on the left of its matrix, so the left factor
 * of a product acts first. Results are written into an out argument and also returned, which is
 * why calls are nested here. Rotations are compared as matrices, since a quaternion and its
 * negative mean the same turn.
 */
#include "engine/core/matrix.h"
#include "engine/core/quaternion.h"

#include <gtest/gtest.h>

#include <array>
#include <limits>

namespace {

constexpr double quarterTurn = 1.5707963267948966;

// The tolerance is absolute, so a caller with large numbers has to pass a wider one, as the far
// plane check at 101 does.
void ExpectNear(const N5mVector& actual, const N5mVector& expected, double tolerance = 1e-5) {
    EXPECT_NEAR(actual.x, expected.x, tolerance);
    EXPECT_NEAR(actual.y, expected.y, tolerance);
    EXPECT_NEAR(actual.z, expected.z, tolerance);
}

// Looks at x, y and z of the four rows, the last of which is the translation. The trace adds the
// row to a failure message, which would otherwise name just a component.
void ExpectNear(const N5mMatrix& actual, const N5mMatrix& expected) {
    for (unsigned row = 0; row < 4; ++row) {
        SCOPED_TRACE(row);
        ExpectNear(actual.Row(row), expected.Row(row));
    }
}

N5mQuaternion About(const N5mVector& axis, double angle) { return N5mQuaternion().SetAxisAngle(axis, angle); }

} // namespace

TEST(Mathematics, PositiveAnglesTurnTheSameWayInEveryForm) {
    struct Case {
        N5mMatrix matrix;
        N5mVector axis, from, to;
    };
    // Each turn takes an axis to the next one: x takes y to z, y takes z to x, z takes x to y. A
    // wrong sign would end at the opposite axis and differ by 2 in one component.
    const Case cases[] = {
        {N5mMatrix().RotationX(quarterTurn), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
        {N5mMatrix().RotationY(quarterTurn), {0, 1, 0}, {0, 0, 1}, {1, 0, 0}},
        {N5mMatrix().RotationZ(quarterTurn), {0, 0, 1}, {1, 0, 0}, {0, 1, 0}},
    };
    for (const Case& c : cases) {
        N5mVector out;
        ExpectNear(c.from.TransformPoint(out, c.matrix), c.to);
        // The factor of 3 shows that a quaternion turns a vector without changing its length.
        ExpectNear(About(c.axis, quarterTurn).RotateVector(out, c.from * 3), c.to * 3);
        N5mMatrix matrix;
        ExpectNear(About(c.axis, quarterTurn).ToMatrix(matrix), c.matrix);
        // The turn is about an axis through (5, 6, 7), which must stay where it is. In the first
        // case (5, 7, 7) goes to (5, 6, 8).
        matrix.RotationAxisAt(5, 6, 7, c.axis.x, c.axis.y, c.axis.z, quarterTurn);
        ExpectNear((N5mVector{5, 6, 7} + c.from).TransformPoint(out, matrix), N5mVector{5, 6, 7} + c.to);
    }
}

TEST(Mathematics, AnglesComeBack) {
    // The middle angle stays within a quarter turn either way, as angles beyond it have a second
    // set that means the same orientation. At exactly a quarter turn the first and third angles
    // turn about one axis, so just their combination can be recovered; the third is 0 there and
    // the first has to carry the whole.
    for (const N5mVector& angles : {N5mVector{0.3f, 0.5f, 0.4f},
                                    {-2, 1.5f, 3},
                                    {1, -1.5f, -0.1f},
                                    {0.7f, 1.5707963f, 0},
                                    {2, -1.5707963f, 0}}) {
        N5mVector out;
        ExpectNear(N5mQuaternion().SetEulerXYZ(angles).ToEulerXYZ(out), angles);
    }
}

TEST(Mathematics, ProductsApplyTheLeftFactorFirst) {
    const N5mQuaternion first = N5mQuaternion::FromAngles(0.3f, -1.1f, 2.0f);
    const N5mQuaternion second = About({1, 2, -1}, 0.8);
    N5mMatrix firstMatrix, secondMatrix, matrix;
    first.ToMatrix(firstMatrix);
    second.ToMatrix(secondMatrix);
    // Ties the order of the three angles to the order of the factors: first about x, then y, then
    // z.
    ExpectNear(firstMatrix,
               N5mMatrix().RotationX(0.3) * N5mMatrix().RotationY(-1.1) * N5mMatrix().RotationZ(2));

    N5mQuaternion product;
    first.Multiply(product, second).ToMatrix(matrix);
    ExpectNear(matrix, firstMatrix * secondMatrix);

    N5mVector stepwise, atOnce;
    // The translation comes in after the comparisons with quaternions, which can't hold one. From
    // here the product also has to turn the first matrix's translation by the second matrix.
    firstMatrix.t = {1, 2, 3};
    N5mVector{4, 5, 6}.TransformPoint(stepwise, firstMatrix).TransformPointSelf(secondMatrix);
    ExpectNear(N5mVector{4, 5, 6}.TransformPoint(atOnce, firstMatrix * secondMatrix), stepwise);
}

TEST(Mathematics, AnInverseTakesAMatrixBack) {
    // The scales differ and one is negative, with a determinant of 2 * 3 * -0.5 = -3, and the turn
    // is about a point off the origin. A transpose in place of a real inverse would therefore
    // fail.
    N5mMatrix matrix =
        N5mMatrix().Scaling(2, 3, -0.5f) * N5mMatrix().RotationAxisAt(1, 2, 3, 0, 0.6f, 0.8f, 1);
    N5mMatrix inverse;
    N5mMatrix::Inverse(inverse, matrix);
    ExpectNear(matrix * inverse, N5mMatrix());
    // Source and destination are the same matrix here. Writing an element before the last read of
    // the old ones would spoil the result, and the comparison is exact.
    N5mMatrix::Inverse(matrix, matrix);
    EXPECT_EQ(matrix, inverse);
}

TEST(Mathematics, AMatrixGivesItsQuaternionBack) {
    const double halfTurn = 2 * quarterTurn;
    // A half turn has w = cos(90°) = 0 and a diagonal that adds up to -1, so a conversion that
    // divides by w breaks down. These axes make different diagonal elements the largest, some of
    // them tied, and the two angles beside the half turn put w at about 0.0002 on either side of
    // zero.
    const N5mQuaternion cases[] = {
        {},
        About({1, 0, 0}, 1),
        About({0, 1, 0}, halfTurn),
        About({1, 1, 0}, halfTurn),
        About({0, 1, 1}, halfTurn),
        About({1, 1, 1}, halfTurn),
        About({1, -2, 3}, halfTurn - 0.0004),
        About({1, -2, 3}, halfTurn + 0.0004),
        About({-3, 1, 2}, 3),
    };
    for (const N5mQuaternion& q : cases) {
        N5mMatrix matrix, again;
        N5mQuaternion result;
        result.FromMatrix(q.ToMatrix(matrix));
        EXPECT_NEAR(result.Length(), 1, 1e-5);
        ExpectNear(result.ToMatrix(again), matrix);
    }
    // Two equal diagonal elements, the third one the smallest.
    N5mMatrix swap{{0, 1, 0}, {1, 0, 0}, {0, 0, -1}, {}};
    N5mMatrix matrix;
    // This is the half turn about (1, 1, 0) with exact numbers, so neither x nor y wins by
    // rounding.
    ExpectNear(N5mQuaternion().FromMatrix(swap).ToMatrix(matrix), swap);
}

TEST(Mathematics, SlerpTakesTheShorterArc) {
    const N5mQuaternion from = About({0, 1, 0}, 0.2), to = About({0, 1, 0}, 1.2);
    N5mQuaternion opposite;
    // The negated quaternion is the same orientation, but its dot product with the start is
    // negative. Blending towards it unchanged would go the long way round.
    to.Scale(opposite, -1);
    for (const N5mQuaternion& target : {to, opposite}) {
        N5mQuaternion out;
        N5mMatrix matrix;
        // The target comes before the start in the arguments. A quarter of the way from 0.2 to 1.2
        // is 0.2 + 0.25 * 1 = 0.45.
        N5mQuaternion::Slerp(out, target, from, 0.25).ToMatrix(matrix);
        ExpectNear(matrix, N5mMatrix().RotationY(0.45));
        // At 0 the start must come back with its own sign, w = cos(0.1), also for the negated
        // target. Turning the start round instead of the target would give -w.
        N5mQuaternion::Slerp(out, target, from, 0);
        EXPECT_NEAR(out.w, from.w, 1e-6);
    }
}

TEST(Mathematics, ACameraLooksAlongItsPositiveZ) {
    N5mMatrix view;
    // The camera stands at x = 10 and looks towards negative z. What is 5 ahead gets z = 5, and as
    // the camera is turned round, a point at smaller world x lies at positive x in its view.
    N5mMatrix::LookAt(view, {10, 0, 0}, {10, 0, -5}, {0, 1, 0});
    N5mVector out;
    ExpectNear(N5mVector{10, 0, -5}.TransformPoint(out, view), {0, 0, 5});
    ExpectNear(N5mVector{10, 1, 0}.TransformPoint(out, view), {0, 1, 0});
    ExpectNear(N5mVector{9, 0, 0}.TransformPoint(out, view), {1, 0, 0});

    N5mMatrix projection;
    N5mMatrix::PerspectiveFov(projection, quarterTurn, 4.0 / 3, 1, 101);
    // The point isn't divided by w here. The angle is the horizontal one: its half has a tangent
    // of 1, so x stays 1 and y is multiplied by 4 / 3. Depth 0 belongs to the near plane.
    ExpectNear(N5mVector{1, 1, 1}.TransformPoint(out, projection), {1, 4.0f / 3, 0});
    // On the far plane z comes out equal to w, 101 * 1.01 - 1.01 = 101, which is a depth of 1
    // after the division.
    ExpectNear(N5mVector{0, 0, 101}.TransformPoint(out, projection), {0, 0, 101}, 1e-4);
    EXPECT_EQ(N5mMatrix::Orthographic(projection, 2, 1, 0, 1), N5mMatrix());
}

TEST(Mathematics, AnglesOfAnOrientation) {
    struct Case {
        N5mMatrix matrix;
        N5mVector angles;
    };
    const Case cases[] = {
        {N5mMatrix(), {0, 0, 0}},
        {N5mMatrix().RotationX(0.5), {0.5f, 0, 0}},
        {N5mMatrix().RotationY(-2.5), {0, -2.5f, 0}},
        {N5mMatrix().RotationX(0.5) * N5mMatrix().RotationY(1), {0.5f, 1, 0}},
        // Straight down: no yaw, but numbers.
        {N5mMatrix().RotationX(quarterTurn), {float(quarterTurn), 0, 0}},
    };
    for (const Case& c : cases) {
        N5mVector angles;
        // Close to straight down a tiny error in a matrix element is a much larger one in the
        // angle, hence the wide tolerance. A NaN would fail here, because no comparison with it
        // holds.
        ExpectNear(N5mMatrix::ToAngles(angles, c.matrix), c.angles, 1e-3);
    }
}

TEST(Mathematics, VeryShortVectorsStayAsTheyAre) {
    N5mVector out;
    // The limit lies between this length and the next: 1e-6 comes back unchanged, 1.1e-6 is
    // stretched to 1. The free function below still normalises 1e-9, and a zero vector stays zero
    // in the three variants instead of being divided by its length.
    EXPECT_EQ(N5mVector::Normalize(out, {1e-6f, 0, 0}), (N5mVector{1e-6f, 0, 0}));
    EXPECT_EQ(N5mVector::Normalize(out, {0, 1.1e-6f, 0}), (N5mVector{0, 1, 0}));
    EXPECT_EQ(NormalizeFloatVector(out, {0, 0, 1e-9f}), (N5mVector{0, 0, 1}));
    EXPECT_EQ(NormalizeFloatVector(out, {}), N5mVector());
    TVector<double> wide;
    EXPECT_EQ(TVector<double>::GetNormalized(wide, {}), TVector<double>());
    // A quaternion's inverse has unit length whatever its own.
    N5mQuaternion inverse;
    // The true inverse would have -0.25 here; the result is the conjugate brought to length 1.
    EXPECT_EQ(N5mQuaternion(0, 4, 0, 0).Inverse(inverse), N5mQuaternion(0, -1, 0, 0));
}
