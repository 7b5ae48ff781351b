/*
 * Gives vectors, quaternions and matrices their script behaviour: operators, members, iteration
 * and text forms. An operator looks at the kind of its right side, computes with the plain maths
 * type and puts a new script value into the result handle, so neither operand changes. Vector and
 * quaternion share the component templates, which reach the numbers through arrays of member
 * pointers, while a matrix hands out whole rows. Reading a member gives a copy; asking for a
 * member reference gives an object that points into the value and holds a handle to it. Saving
 * writes the shorter Expression text, printing the PrintForm text.
 */
#include "engine/script/vectors.h"

#include "engine/script/field_references.h"

#include <cmath>

namespace {

using Wide = TVector<double>;

// The position in the array is the script's index, and GetComponentAt names the positions by the
// letters of "xyzw", so the order must stay x, y, z. The array's length is also the limit for
// indexes.
constexpr double Wide::*vectorFields[] = {&Wide::x, &Wide::y, &Wide::z};
constexpr float N5mQuaternion::*quaternionFields[] = {&N5mQuaternion::x, &N5mQuaternion::y, &N5mQuaternion::z,
                                                      &N5mQuaternion::w};

// Returns Success so that an operator can store its result and leave in one statement.
ScriptResult Give(N5cHandle& place, N5cHandle value) {
    place = std::move(value);
    return ScriptResult::Success;
}

ScriptResult GiveNumber(N5cHandle& place, double number) {
    return Give(place, N5cHandle::New<N5cNumber>(number));
}

// Times a number, or divided by it.
template <class Scaled>
ScriptResult Scale(ScriptWord word, N5cResource* right, N5cHandle& result, Scaled scaled) {
    // Expects a right side that is not null. One that gives no number ends the operation with the
    // code of ToNumber, and the result stays untouched.
    double number = 0;
    if (const ScriptResult code = right->ToNumber(number); code != ScriptResult::Success)
        return code;
    // Only division refuses zero; multiplying by 0 is valid.
    if (word == ScriptWord::Divide && number == 0)
        return ScriptResult::DivisionByZero;
    // Division becomes multiplication by the reciprocal, so callers supply just one function:
    // dividing by 4 calls scaled(0.25).
    return Give(result, scaled(word == ScriptWord::Divide ? 1 / number : number));
}

// ---- Members and elements of values with numbers as components

template <class Record, typename Number, std::size_t Count>
ScriptResult GetComponent(const Record& record, Number Record::*const (&fields)[Count], N5cResource& key,
                          N5cHandle& value) {
    // A negative index means that the key names no component; only then is it compared with
    // "length", which is computed anew at each reading.
    const int index = ComponentIndex(key, Count);
    if (index >= 0)
        return GiveNumber(value, record.*fields[index]);
    N5String name;
    if (key.ToString(name) == ScriptResult::Success && name == "length")
        return GiveNumber(value, record.Length());
    return ScriptResult::InvalidIndex;
}

// Serves writing to a component. The number reference points into the owner's own record, hence
// the handle to the owner that goes with it.
template <class Value, class Record, typename Number, std::size_t Count>
ScriptResult GetComponentRef(Value& owner, Record& record, Number Record::*const (&fields)[Count],
                             N5cResource& key, N5cHandle& place, bool create) {
    const int index = ComponentIndex(key, Count);
    // "length" has no field to point to, so GetMember supplies it as a plain number, and a key
    // that fits nothing gets its InvalidIndex.
    if (index < 0)
        return owner.GetMember(key, place, create);
    return Give(place,
                N5cHandle::New<N5cNumberReference<Number>>(record.*fields[index], N5cHandle(&owner, true)));
}

template <class Record, typename Number, std::size_t Count>
ScriptResult GetComponentAt(const Record& record, Number Record::*const (&fields)[Count], std::uint32_t index,
                            N5cHandle& key, N5cHandle& value) {
    // Ends an iteration and also guards both lookups below: for a vector, index 3 is refused
    // although the letters would still offer "w".
    if (index >= Count)
        return ScriptResult::InvalidIndex;
    key = N5cHandle::New<N5cString>(N5String("xyzw"[index]));
    return GiveNumber(value, record.*fields[index]);
}

// ---- Texts

// All digits of a number, without zeros at the end.
N5String LongNumber(double number) {
    if (!std::isfinite(number)) // what a script can't write
        return "0";
    // From 0.1 up to 1e50, 50 significant digits suffice without an exponent, and %g drops the
    // zeros at the end itself. Other sizes take the exponent form, where %e keeps those zeros and
    // they are cut by hand.
    const double size = std::fabs(number);
    if (number == 0 || (size >= 0.1 && size < 1e50))
        return N5String::Format("%.50g", number);
    const N5String text = N5String::Format("%.49e", number);
    const std::string_view view = text;
    const std::size_t exponent = view.find('e');
    // The search starts left of the 'e', so zeros in the exponent survive: 0.0625 is first
    // 6.25000...e-02 and ends as 6.25e-02. If only zeros follow the point, the point goes as well.
    const std::string_view digits = view.substr(0, view.find_last_not_of("0", exponent - 1) + 1);
    return N5String::Concat(digits.ends_with('.') ? digits.substr(0, digits.size() - 1) : digits,
                            view.substr(exponent));
}

} // namespace

// Appends to the text that is already there. A vector has no PrintForm of its own and prints its
// Expression.
bool N5cGeometricValue::Print(std::string& text) {
    text += PrintForm().View();
    return false;
}

// What is saved is a script call such as vector(1,2,3), so the names in Expression must match the
// natives that make these values.
void N5cGeometricValue::Store(Storage& storage) { storage.WriteString(Expression()); }

// ---- Vectors

ScriptResult N5cVector::BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) {
    // Null when the right side is missing or of another kind, so Negate works without one.
    const N5cVector* other = ScriptValueAsVector(right);
    switch (word) {
    case ScriptWord::Negate:
        return Give(result, N5cHandle::New<N5cVector>(-vector));
    case ScriptWord::Equal:
        // Comparing with something that is no vector gives 0, not an error. A NaN component makes
        // the length NaN, which also counts as unequal.
        return GiveNumber(result, other && (other->vector - vector).Length() == 0);
    case ScriptWord::Subtract:
        return other ? Give(result, N5cHandle::New<N5cVector>(vector - other->vector))
                     : ScriptResult::NotSupported;
    case ScriptWord::Add:
        return other ? Give(result, N5cHandle::New<N5cVector>(vector + other->vector))
                     : ScriptResult::NotSupported;
    // The right side decides the kind of result: a vector gives the dot product as a number, a
    // matrix or a rotation gives a vector, and the rest must be a number.
    case ScriptWord::Multiply:
        if (other)
            return GiveNumber(result, vector.DotWith(other->vector));
        if (const N5cMatrix* matrix = AsMatrixValue(right)) {
            Wide point;
            return Give(result, N5cHandle::New<N5cVector>(vector.TransformPoint(point, matrix->matrix)));
        }
        if (const N5cQuaternion* rotation = ScriptValueAsQuaternion(right)) {
            N5mVector rotated;
            // Rotations calculate in float, so the vector is narrowed for the turn and widened
            // again, which costs it the digits beyond float.
            return Give(result, N5cHandle::New<N5cVector>(
                                    Widen(rotation->quaternion.RotateVector(rotated, vector.ToFloat()))));
        }
        // The word is still Multiply in Scale, so the factor is not inverted.
        [[fallthrough]];
    case ScriptWord::Divide:
        return Scale(word, right, result,
                     [this](double factor) { return N5cHandle::New<N5cVector>(vector * factor); });
    default:
        return ScriptResult::NotSupported;
    }
}

ScriptResult N5cVector::GetMember(N5cResource& key, N5cHandle& value, bool) {
    return GetComponent(vector, vectorFields, key, value);
}

ScriptResult N5cVector::GetMemberRef(N5cResource& key, N5cHandle& place, bool create) {
    return GetComponentRef(*this, vector, vectorFields, key, place, create);
}

ScriptResult N5cVector::GetAt(std::uint32_t index, N5cHandle& key, N5cHandle& value) {
    return GetComponentAt(vector, vectorFields, index, key, value);
}

// Scripts know no other numbers.
static double Finite(double number) { return std::isfinite(number) ? number : 0; }

// Sixteen digits keep 0.1 as 0.1, where 17 would write 0.10000000000000001. The last bits can get
// lost: the sum of 0.1 and 0.2 is written as 0.3.
N5String N5cVector::Expression() const {
    return N5String::Format("vector(%.16g,%.16g,%.16g)", Finite(vector.x), Finite(vector.y),
                            Finite(vector.z));
}

// ---- Rotations

ScriptResult N5cQuaternion::BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) {
    const N5cQuaternion* other = ScriptValueAsQuaternion(right);
    // Working space for the operations below. The new script value copies the numbers, so nothing
    // refers to this local afterwards.
    N5mQuaternion out;
    switch (word) {
    case ScriptWord::Negate:
        // Minus means the conjugate: x, y and z change sign and w stays, which for a rotation of
        // length 1 is the opposite turn.
        return Give(result, N5cHandle::New<N5cQuaternion>(quaternion.Conjugate(out)));
    case ScriptWord::Equal:
        return GiveNumber(result, other && other->quaternion == quaternion);
    case ScriptWord::Subtract:
        return other
                   ? Give(result, N5cHandle::New<N5cQuaternion>(quaternion.Subtract(other->quaternion, out)))
                   : ScriptResult::NotSupported;
    case ScriptWord::Add:
        return other ? Give(result, N5cHandle::New<N5cQuaternion>(quaternion.Add(other->quaternion, out)))
                     : ScriptResult::NotSupported;
    case ScriptWord::Multiply:
        if (other)
            return Give(result,
                        N5cHandle::New<N5cQuaternion>(quaternion.MultiplyNormalized(out, other->quaternion)));
        // The rotation stands on the left of the product, and the result is a matrix, no longer a
        // quaternion.
        if (const N5cMatrix* matrix = AsMatrixValue(right)) {
            N5mMatrix product;
            return Give(result,
                        N5cHandle::New<N5cMatrix>(quaternion.ToMatrix(product).MultiplySelf(matrix->matrix)));
        }
        [[fallthrough]];
    case ScriptWord::Divide:
        // Capturing the local by reference is possible because Scale calls the function before it
        // returns.
        return Scale(word, right, result, [this, &out](double factor) {
            return N5cHandle::New<N5cQuaternion>(quaternion.Scale(out, factor));
        });
    default:
        return ScriptResult::NotSupported;
    }
}

ScriptResult N5cQuaternion::GetMember(N5cResource& key, N5cHandle& value, bool) {
    return GetComponent(quaternion, quaternionFields, key, value);
}

ScriptResult N5cQuaternion::GetMemberRef(N5cResource& key, N5cHandle& place, bool create) {
    return GetComponentRef(*this, quaternion, quaternionFields, key, place, create);
}

ScriptResult N5cQuaternion::GetAt(std::uint32_t index, N5cHandle& key, N5cHandle& value) {
    return GetComponentAt(quaternion, quaternionFields, index, key, value);
}

// %g keeps six significant digits, so 0.70710678 is saved as 0.707107.
N5String N5cQuaternion::Expression() const {
    return N5String::Format("quaternion(%g,%g,%g,%g)", Finite(quaternion.x), Finite(quaternion.y),
                            Finite(quaternion.z), Finite(quaternion.w));
}

// Shows the exact value of each float: 0.1 appears as 0.100000001490116119384765625.
N5String N5cQuaternion::PrintForm() const {
    return "quaternion(" + LongNumber(quaternion.x) + "," + LongNumber(quaternion.y) + "," +
           LongNumber(quaternion.z) + "," + LongNumber(quaternion.w) + ")";
}

// ---- Matrices

ScriptResult N5cMatrix::BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) {
    // Knows only Equal and Multiply. Comparing with another kind is NotSupported here, where
    // vectors and quaternions answer 0.
    const N5cMatrix* other = AsMatrixValue(right);
    if (word == ScriptWord::Equal && other)
        return GiveNumber(result, other->matrix == matrix);
    if (word == ScriptWord::Multiply && other)
        return Give(result, N5cHandle::New<N5cMatrix>(matrix * other->matrix));
    if (const N5cQuaternion* rotation = ScriptValueAsQuaternion(right);
        word == ScriptWord::Multiply && rotation) {
        N5mMatrix turned;
        return Give(result, N5cHandle::New<N5cMatrix>(matrix * rotation->quaternion.ToMatrix(turned)));
    }
    return ScriptResult::NotSupported;
}

namespace {

// The row that a key names by its number; -1 for none.
int RowIndex(N5cResource& key) {
    double number = -1;
    // Written as a negated range so that NaN fails too. The cast then cuts off the fraction: 2.7
    // names row 2 and -0.5 row 0.
    if (key.ToNumber(number) != ScriptResult::Success || !(number > -1 && number < 4))
        return -1;
    return static_cast<int>(number);
}

} // namespace

ScriptResult N5cMatrix::GetMember(N5cResource& key, N5cHandle& value, bool) {
    const int row = RowIndex(key);
    return row < 0 ? ScriptResult::InvalidIndex
                   : Give(value, N5cHandle::New<N5cVector>(Widen(matrix.Row(row))));
}

// The row reference points at the matrix's own floats, unlike the widened copy from GetMember, so
// writing through it changes this matrix.
ScriptResult N5cMatrix::GetMemberRef(N5cResource& key, N5cHandle& place, bool create) {
    const int row = RowIndex(key);
    if (row < 0)
        return GetMember(key, place, create);
    using RowReference = N5cVectorReference<N5mVector, float>;
    return Give(place, N5cHandle::New<RowReference>(matrix.Row(row), N5cHandle(this, true)));
}

// Every row has the key 0.
ScriptResult N5cMatrix::GetAt(std::uint32_t index, N5cHandle& key, N5cHandle& value) {
    if (index >= 4)
        return ScriptResult::InvalidIndex;
    GiveNumber(key, 0);
    return Give(value, N5cHandle::New<N5cVector>(Widen(matrix.Row(index))));
}

// Compares the numbers, where the base class accepts only the very same object. Vectors and
// quaternions keep the base rule, although their Equal operator compares numbers.
bool N5cMatrix::Equals(N5cResource& other) {
    const N5cMatrix* value = AsMatrixValue(&other);
    return value && value->matrix == matrix;
}

N5String N5cMatrix::Expression() const {
    N5String text = "matrix(";
    for (unsigned i = 0; i < 4; ++i) {
        const N5mVector& row = matrix.Row(i);
        // Writes twelve numbers in a row, the form that the matrix native takes; the last format
        // closes the bracket.
        text +=
            N5String::Format(i < 3 ? "%g,%g,%g," : "%g,%g,%g)", Finite(row.x), Finite(row.y), Finite(row.z));
    }
    return text;
}

N5String N5cMatrix::PrintForm() const {
    N5String text = "matrix(";
    for (unsigned i = 0; i < 4; ++i) {
        const N5mVector& row = matrix.Row(i);
        text +=
            LongNumber(row.x) + "," + LongNumber(row.y) + "," + LongNumber(row.z) + (i < 3 ? ",\n" : "\n");
    }
    return text + ")";
}
