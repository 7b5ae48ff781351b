/*
 * Supplies the native functions with which scripts make, test and combine vectors, quaternions and
 * matrices. Each native wraps its argument list in ScriptArguments, checks how many there are,
 * calculates with the plain maths types and returns a new script value. Small templates and
 * helpers carry what several natives share, and the thin functions around them add the name and
 * the type. A table pairs the script names with the functions, and RegisterVectorsLibrary enters
 * them as globals of a machine.
 */
#include "engine/core/random.h"
#include "engine/script/arguments.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"

namespace {

using Wide = TVector<double>;

// These three copy the record into the new script value, so callers can pass locals and
// temporaries.
N5cHandle NewVector(const Wide& vector) { return N5cHandle::New<N5cVector>(vector); }
N5cHandle NewQuaternion(const N5mQuaternion& quaternion) { return N5cHandle::New<N5cQuaternion>(quaternion); }
N5cHandle NewMatrix(const N5mMatrix& matrix) { return N5cHandle::New<N5cMatrix>(matrix); }

// Script numbers are doubles, while quaternions and matrices hold floats. The cast is explicit
// because initialising with braces refuses to narrow.
float Float(const ScriptArguments& arguments, std::uint32_t index) {
    return static_cast<float>(arguments.Number(index));
}

// As gives null for a value of another kind, so the answer is then 0; Need, used elsewhere, gives
// a reference and has no such answer.
template <class Value>
N5cHandle IsKind(N5cList& list, const char* native) {
    const ScriptArguments arguments(list, native);
    arguments.Expect(1);
    return ScriptNumber(arguments.As<Value>(0) != nullptr);
}

// The second template parameter is a pointer to the member that holds the record, which lets one
// body measure both vectors and quaternions.
template <class Value, auto record>
N5cHandle LengthOf(N5cList& list, const char* native) {
    const ScriptArguments arguments(list, native);
    arguments.Expect(1);
    return ScriptNumber((arguments.Need<Value>(0).*record).Length());
}

// ---- Vectors

N5cHandle MakeVector(N5cList& list) {
    const ScriptArguments arguments(list, "vectors::vector");
    // No arguments give the default vector; any other count has to be 3. Saved vectors come back
    // through this call, so it must go on accepting what N5cVector::Expression writes.
    if (arguments.Count() == 0)
        return NewVector({});
    arguments.Expect(3);
    return NewVector({arguments.Number(0), arguments.Number(1), arguments.Number(2)});
}

N5cHandle VectorLength(N5cList& list) {
    return LengthOf<N5cVector, &N5cVector::vector>(list, "vectors::vector_length");
}

N5cHandle VectorNormal(N5cList& list) {
    const ScriptArguments arguments(list, "vectors::vector_normal");
    arguments.Expect(1);
    Wide normal;
    return NewVector(Wide::GetNormalized(normal, arguments.Need<N5cVector>(0).vector));
}

// Inside a cube round the origin, with edges of 2 or of the given length.
N5cHandle VectorRandom(N5cList& list) {
    const ScriptArguments arguments(list, "vectors::random_vector");
    arguments.Expect(0, 1);
    // The argument is the length of the whole edge, and the scale is half of it: 10 gives
    // coordinates from -5 to 5.
    const double scale = arguments.Count() == 0 ? 1 : arguments.Number(0) / 2;
    // Maps 0 to -1 and Random::Max to 1 before scaling. The 2.0 makes the division one of doubles;
    // whole numbers would lose the fraction.
    const auto coordinate = [scale] { return (RandomNumber() * (2.0 / Random::Max) - 1) * scale; };
    Wide vector;
    // Each coordinate takes the next random number, so this order decides which vector a given
    // sequence yields.
    vector.z = coordinate();
    vector.y = coordinate();
    vector.x = coordinate();
    return NewVector(vector);
}

N5cHandle VectorCross(N5cList& list) {
    const ScriptArguments arguments(list, "vectors::vector_cross");
    arguments.Expect(2);
    Wide product;
    return NewVector(arguments.Need<N5cVector>(0).vector.Cross(product, arguments.Need<N5cVector>(1).vector));
}

N5cHandle IsVector(N5cList& list) { return IsKind<N5cVector>(list, "vectors::is_vector"); }

// ---- Rotations

N5cHandle MakeQuaternion(N5cList& list) {
    // The four numbers come in the order in which N5cQuaternion::Expression writes them, since a
    // saved rotation is read back by this call.
    const ScriptArguments arguments(list, "vectors::quaternion");
    if (arguments.Count() == 0)
        return NewQuaternion({});
    arguments.Expect(4);
    return NewQuaternion(
        {Float(arguments, 0), Float(arguments, 1), Float(arguments, 2), Float(arguments, 3)});
}

N5cHandle QuaternionLength(N5cList& list) {
    return LengthOf<N5cQuaternion, &N5cQuaternion::quaternion>(list, "vectors::quaternion_length");
}

N5cHandle QuaternionNormal(N5cList& list) {
    const ScriptArguments arguments(list, "vectors::quaternion_normal");
    arguments.Expect(1);
    N5mQuaternion normal;
    return NewQuaternion(arguments.Need<N5cQuaternion>(0).quaternion.Normalize(normal));
}

N5cHandle QuaternionMul(N5cList& list) {
    const ScriptArguments arguments(list, "vectors::quaternion_mul");
    arguments.Expect(2);
    N5mQuaternion product;
    // The same calculation as the script's * between two quaternions, so the two must change
    // together. Unlike the operator, this accepts no other kinds.
    return NewQuaternion(arguments.Need<N5cQuaternion>(0).quaternion.MultiplyNormalized(
        product, arguments.Need<N5cQuaternion>(1).quaternion));
}

// Turns the given rotation itself.
N5cHandle QuaternionRotate(N5cList& list) {
    const ScriptArguments arguments(list, "vectors::quaternion_rotate");
    arguments.Expect(3);
    // Angle and axis are fetched before the rotation is touched. The returned value is a copy of
    // the turned rotation, so later changes to one don't show in the other.
    const double angle = arguments.Number(2);
    const N5mVector axis = arguments.Need<N5cVector>(1).vector.ToFloat();
    return NewQuaternion(arguments.Need<N5cQuaternion>(0).quaternion.RotateAroundAxis(axis, angle));
}

N5cHandle IsQuaternion(N5cList& list) { return IsKind<N5cQuaternion>(list, "vectors::is_quaternion"); }

// ---- Matrices

N5cHandle MatrixOfRows(const ScriptArguments& arguments) {
    N5mMatrix matrix;
    for (unsigned i = 0; i < 4; ++i) {
        // Uses As, not Need, so that the message can say which row is wrong; it counts from 1, so
        // a bad first row is parameter 1.
        const N5cVector* row = arguments.As<N5cVector>(i);
        if (!row)
            throw N5cException(N5String::Format("parameter %u is not a vector for vectors::matrix", i + 1));
        // Narrows the row to float straight into its place in the matrix.
        row->vector.ToFloat(matrix.Row(i));
    }
    return NewMatrix(matrix);
}

N5cHandle MakeMatrix(N5cList& list) {
    const ScriptArguments arguments(list, "vectors::matrix");
    if (arguments.Count() == 0)
        return NewMatrix({});
    // Three forms are accepted: nothing, four vectors as rows, or twelve numbers. The last is how
    // a matrix stands in a saved game.
    if (arguments.Count() == 4)
        return MatrixOfRows(arguments);
    arguments.Expect(12);
    N5mMatrix matrix;
    // Row i takes the arguments from i * 3 on: row 2 gets 6, 7 and 8, and the translation in row 3
    // gets 9, 10 and 11.
    for (unsigned i = 0; i < 4; ++i)
        matrix.Row(i) = {Float(arguments, i * 3), Float(arguments, i * 3 + 1), Float(arguments, i * 3 + 2)};
    return NewMatrix(matrix);
}

N5cHandle MatrixRotation(N5cList& list) {
    const ScriptArguments arguments(list, "vectors::matrix_rotation");
    arguments.Expect(2);
    const N5mVector axis = arguments.Need<N5cVector>(0).vector.ToFloat();
    // The three zeros are the point through which the axis runs, so the turn is about the origin.
    return NewMatrix(N5mMatrix().RotationAxisAt(0, 0, 0, axis.x, axis.y, axis.z, arguments.Number(1)));
}

// Takes the rotation as a pointer to a member function, which is called on a default matrix; the
// three natives below differ only in that pointer and the name.
N5cHandle RotationAbout(N5cList& list, const char* native, N5mMatrix& (N5mMatrix::*rotate)(double)) {
    const ScriptArguments arguments(list, native);
    arguments.Expect(1);
    N5mMatrix matrix;
    return NewMatrix((matrix.*rotate)(arguments.Number(0)));
}

N5cHandle MatrixRotationX(N5cList& list) {
    return RotationAbout(list, "vectors::matrix_rotation_x", &N5mMatrix::RotationX);
}
N5cHandle MatrixRotationY(N5cList& list) {
    return RotationAbout(list, "vectors::matrix_rotation_y", &N5mMatrix::RotationY);
}
N5cHandle MatrixRotationZ(N5cList& list) {
    return RotationAbout(list, "vectors::matrix_rotation_z", &N5mMatrix::RotationZ);
}

// A vector, one number for all three, or three numbers.
N5mVector ThreeNumbers(N5cList& list, const char* native) {
    const ScriptArguments arguments(list, native);
    // Three arguments are read as numbers. Otherwise there must be exactly one, which is tried as
    // a vector before it is read as a number: matrix_scaling(2) scales by 2, 2, 2.
    if (arguments.Count() == 3)
        return {Float(arguments, 0), Float(arguments, 1), Float(arguments, 2)};
    arguments.Expect(1);
    if (const N5cVector* value = arguments.As<N5cVector>(0))
        return value->vector.ToFloat();
    const float number = Float(arguments, 0);
    return {number, number, number};
}

N5cHandle MatrixScaling(N5cList& list) {
    const N5mVector by = ThreeNumbers(list, "vectors::matrix_scaling");
    return NewMatrix(N5mMatrix().Scaling(by.x, by.y, by.z));
}

N5cHandle MatrixTranslation(N5cList& list) {
    // A single number counts for all three axes here too, so 5 moves by 5 along each.
    return NewMatrix(N5mMatrix().Translation(ThreeNumbers(list, "vectors::matrix_translation")));
}

N5cHandle MatrixInverse(N5cList& list) {
    const ScriptArguments arguments(list, "vectors::matrix_inverse");
    arguments.Expect(1);
    // Receives the inverse, which is then copied into the new script value.
    N5mMatrix inverse;
    return NewMatrix(N5mMatrix::Inverse(inverse, arguments.Need<N5cMatrix>(0).matrix));
}

N5cHandle IsMatrix(N5cList& list) { return IsKind<N5cMatrix>(list, "vectors::is_matrix"); }

// The names here are what scripts call. Those of vector, quaternion and matrix also stand in saved
// texts, so renaming one would leave older saves calling a global that is gone.
constexpr struct {
    const char* name;
    N5cNative native;
} vectorNatives[] = {
    {"vector", MakeVector},
    {"vector_length", VectorLength},
    {"vector_normal", VectorNormal},
    {"vector_random", VectorRandom},
    {"vector_cross", VectorCross},
    {"is_vector", IsVector},
    {"quaternion", MakeQuaternion},
    {"quaternion_length", QuaternionLength},
    {"quaternion_normal", QuaternionNormal},
    {"quaternion_mul", QuaternionMul},
    {"quaternion_rotate", QuaternionRotate},
    {"is_quaternion", IsQuaternion},
    {"matrix", MakeMatrix},
    {"matrix_rotation", MatrixRotation},
    {"matrix_rotation_x", MatrixRotationX},
    {"matrix_rotation_y", MatrixRotationY},
    {"matrix_rotation_z", MatrixRotationZ},
    {"matrix_scaling", MatrixScaling},
    {"matrix_translation", MatrixTranslation},
    {"matrix_inverse", MatrixInverse},
    {"is_matrix", IsMatrix},
};

} // namespace

// Sets each name in the global table of this machine to a new function object, so it has to run
// before scripts that use the names.
void RegisterVectorsLibrary(N5cVM& vm) {
    for (const auto& [name, native] : vectorNatives)
        vm.GetGlobalTable().Member(name).Set(N5cHandle::New<N5cAPIFunction>(native));
}
