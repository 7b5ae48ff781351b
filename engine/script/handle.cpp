/*
 * Answers for a handle by asking the resource it holds, and turns a missing value or a failed call
 * into 0, an empty text or an empty handle. Native texts, numbers and names are first wrapped in
 * new script values, so that assignments all end in SetResource and named members use the same
 * path as other keys.
 */
#include "engine/script/handle.h"

#include "engine/script/values.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

ScriptResult N5cHandle::Set(const N5cHandle& other) const { return SetResource(other.value); }

ScriptResult N5cHandle::SetResource(N5cResource* other) const {
    // Assigning through an empty handle stores nothing, yet counts as a success.
    if (!value)
        return ScriptResult::Success;
    // A null source assigns a new empty list.
    return other ? value->Assign(*other) : value->Assign(*New<N5cList>());
}

ScriptResult N5cHandle::Set(const N5String& text) const { return Set(New<N5cString>(text)); }

ScriptResult N5cHandle::SetNumber(double number) const { return Set(New<N5cNumber>(number)); }

double N5cHandle::GetNumber() const {
    double number = 0;
    return value && value->ToNumber(number) == ScriptResult::Success && !std::isnan(number) ? number : 0;
}

float N5cHandle::GetFloat() const { return ToFiniteFloat(GetNumber()); }

float ToFiniteFloat(double number) {
    constexpr double most = std::numeric_limits<float>::max();
    // The clamp comes before the cast, because a double beyond the range of float has no defined
    // result: 1e300 and infinity both give the largest float.
    return std::isnan(number) ? 0 : static_cast<float>(std::clamp(number, -most, most));
}

N5String N5cHandle::GetString() const {
    N5String text;
    return value && value->ToString(text) == ScriptResult::Success ? text : N5String();
}

bool N5cHandle::HasMember(const char* name) const { return HasKey(New<N5cString>(name)); }

bool N5cHandle::HasKey(const N5cHandle& key) const {
    N5cHandle member;
    return value && key && value->GetMember(*key, member, false) == ScriptResult::Success;
}

N5cHandle N5cHandle::Member(const char* name) const { return MemberByKey(New<N5cString>(name)); }

N5cHandle N5cHandle::MemberByKey(const N5cHandle& key) const {
    N5cHandle member;
    // Without a value or key the still empty `member` is returned. Otherwise a reference is tried
    // first, so that Set can reach the member itself, and then the plain value.
    if (!value || !key || value->GetMemberRef(*key, member, true) == ScriptResult::Success ||
        value->GetMember(*key, member, true) == ScriptResult::Success)
        return member;
    return {};
}

N5cHandle N5cHandle::ValueAt(std::uint32_t index) const {
    N5cHandle key, element;
    return value && value->GetAt(index, key, element) == ScriptResult::Success ? element : N5cHandle();
}

N5cHandle N5cHandle::KeyAt(std::uint32_t index) const {
    N5cHandle key, element;
    return value && value->GetAt(index, key, element) == ScriptResult::Success ? key : N5cHandle();
}
