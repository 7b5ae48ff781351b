/*
 * Lets scripts read and write fields of native records in place. A reference holds the field
 * itself and a handle to its owner; reading takes the current value and Assign writes through.
 * Taking a component of a vector makes a number reference, whose owner is the vector reference.
 */
#include "engine/script/field_references.h"

#include "engine/script/vectors.h"

int ComponentIndex(N5cResource& key, int count) {
    N5String text;
    if (key.ToString(text) != ScriptResult::Success || text.Length() != 1)
        return -1;
    // "y" is found at 1 and "1" at 5, both giving 1. A failed find would also give a number from 0
    // to 3, hence the separate test.
    const std::size_t index = std::string_view("xyzw0123").find(text[0]) % 4;
    const bool known = std::string_view("xyzw0123").find(text[0]) != std::string_view::npos;
    return known && static_cast<int>(index) < count ? static_cast<int>(index) : -1;
}

template <typename Number>
ScriptResult N5cNumberReference<Number>::BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) {
    if (!right)
        return ScriptResult::NotSupported;
    double number = 0;
    if (const ScriptResult code = right->ToNumber(number); code != ScriptResult::Success)
        return code;
    // Calculates with copies, so the field stays as it is.
    const N5cHandle left = N5cHandle::New<N5cNumber>(target);
    return left->BinaryOp(word, N5cHandle::New<N5cNumber>(number).Get(), result);
}

template <typename Number>
ScriptResult N5cNumberReference<Number>::Assign(N5cResource& value) {
    double number = 0;
    // A value that doesn't convert leaves the field untouched.
    const ScriptResult code = value.ToNumber(number);
    if (code == ScriptResult::Success)
        target = static_cast<Number>(number);
    return code;
}

template class N5cNumberReference<float>;
template class N5cNumberReference<double>;

template <class Vector, typename Number>
ScriptResult N5cVectorReference<Vector, Number>::GetMemberRef(N5cResource& key, N5cHandle& place,
                                                              bool create) {
    constexpr Number Vector::*components[] = {&Vector::x, &Vector::y, &Vector::z};
    const int index = ComponentIndex(key, 3);
    if (index < 0)
        return GetMember(key, place, create);
    // Owned by this reference, which holds the record's owner in turn.
    place = N5cHandle::New<N5cNumberReference<Number>>(target.*components[index], N5cHandle(this, true));
    return ScriptResult::Success;
}

template <class Vector, typename Number>
ScriptResult N5cVectorReference<Vector, Number>::Assign(N5cResource& value) {
    const N5cVector* vector = ScriptValueAsVector(&value);
    if (!vector)
        return ScriptResult::InvalidAssignment;
    target = vector->vector.ToFloat();
    return ScriptResult::Success;
}

// Goes with the extern declaration in the header; another type needs both.
template class N5cVectorReference<N5mVector, float>;
