#pragma once

#include "engine/core/quaternion.h"
#include "engine/core/text.h"
#include "engine/script/table.h"
#include "world/mistakes.h"

#include <cstdint>

// How the world takes members out of script tables. Texts are cut at 511 letters; numbers are cut to whole
// ones where the field is one; a flag is true when its whole part isn't 0; a vector's or a quaternion's field
// stays as it is when the value is something else. What can't be meant so is noted as a mistake.

void TakeValue(const N5cHandle& value, N5String& field);
void TakeValue(const N5cHandle& value, double& field);
void TakeValue(const N5cHandle& value, float& field);
void TakeValue(const N5cHandle& value, int& field);
void TakeValue(const N5cHandle& value, unsigned& field);
void TakeValue(const N5cHandle& value, bool& field);
void TakeValue(const N5cHandle& value, N5mVector& field);
void TakeValue(const N5cHandle& value, TVector<double>& field);
void TakeValue(const N5cHandle& value, N5mQuaternion& field);

constexpr std::uint32_t LongestText = 511;

// A member's value; empty when the table has no such member.
N5cHandle FindMember(const N5cHandle& table, const char* name);

// The same for a member that should be there: one that is missing is added to the table, with the number 0.
N5cHandle TakeMember(const N5cHandle& table, const char* name);

// A member that should be there; a missing one reads as 0, or as the text "0".
template <class T>
void ReadRequired(const N5cHandle& table, const char* name, T& field) {
    TakeValue(TakeMember(table, name), field);
}

// A member that may be missing: then the field stays as it is.
template <class T>
bool ReadOptional(const N5cHandle& table, const char* name, T& field) {
    const N5cHandle value = FindMember(table, name);
    if (value)
        TakeValue(value, field);
    return static_cast<bool>(value);
}

// The whole part of a colour's component, as far as it fits into a byte.
std::uint8_t LowestByte(double component);

// A member that may be missing, into a field that is 0 or 1.
void ReadFlag(const N5cHandle& table, const char* name, int& field);

// An angle in degrees into a field in radians.
void ReadRequiredAngle(const N5cHandle& table, const char* name, double& field);
void ReadOptionalAngle(const N5cHandle& table, const char* name, double& field);

// Notes a value as a mistake that has no members. 0 stands where some were looked for in vain.
void NeedTable(const N5cHandle& value);

// Calls `read(element, key)` for each element. A list that is missing is empty.
template <class Read>
void ReadElements(const N5cHandle& list, Read read) {
    NeedTable(list);
    const BeingRead elements(list);
    N5cHandle key, element;
    for (std::uint32_t i = 0; i < list.Count() && list->GetAt(i, key, element) == ScriptResult::Success; ++i)
        read(element, key);
}

// Texts and numbers of a list, added to what the field has.
template <class Array>
void ReadList(const N5cHandle& list, Array& field) {
    using Element = std::remove_reference_t<decltype(field[0])>;
    ReadElements(list, [&](const N5cHandle& value, const N5cHandle&) {
        Element element{};
        TakeValue(value, element);
        field.Add(std::move(element));
    });
}

// One value or a table of them.
template <class Array>
void ReadVariants(const N5cHandle& value, Array& field) {
    if (value.As<N5cTable>()) {
        ReadList(value, field);
    } else if (value) {
        auto& element = field[field.Add({})];
        TakeValue(value, element);
    }
}
