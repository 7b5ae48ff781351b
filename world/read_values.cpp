/*
 * Turns script values into fields of the world. The TakeValue functions convert by the type of the
 * field and note what doesn't fit, while FindMember and TakeMember both go through GetMember to
 * fetch values from tables; the templates of the header join the two halves. An empty handle is no
 * mistake, and texts, vectors and quaternions then stay as they are.
 */
#include "world/read_values.h"

#include "engine/core/number_text.h"
#include "engine/script/values.h"
#include "engine/script/vectors.h"
#include "world/position.h"

#include <algorithm>
#include <cmath>
#include <limits>

void TakeValue(const N5cHandle& value, N5String& field) {
    N5String text;
    if (!value)
        return;
    if (value->ToString(text) != ScriptResult::Success)
        return NoteMistake(value, "a text");
    // 511 letters pass as they are; a text of 600 is noted and cut to its first 511.
    if (text.Length() > LongestText)
        NoteMistake(value, "shorter");
    field = text.Length() > LongestText ? text.Substring(0, LongestText) : std::move(text);
}

// Texts may hold numbers.
static double TakeNumber(const N5cHandle& value) {
    const auto* const number = value.As<N5cNumber>();
    const auto* const text = value.As<N5cString>();
    // Notes a mistake but returns GetNumber all the same, so the callers have to deal with what
    // isn't finite.
    if (value && !(number && std::isfinite(number->number)) && !(text && HoldsNumber(text->Text())))
        NoteMistake(value, "a number");
    return value.GetNumber();
}

void TakeValue(const N5cHandle& value, double& field) {
    const double number = TakeNumber(value);
    field = std::isfinite(number) ? number : 0;
}

void TakeValue(const N5cHandle& value, float& field) { field = ToFiniteFloat(TakeNumber(value)); }

void TakeValue(const N5cHandle& value, int& field) {
    constexpr double least = std::numeric_limits<int>::min(), most = std::numeric_limits<int>::max();
    const double number = TakeNumber(value);
    // Clamping comes before the cast, which is undefined for a double outside the range of int:
    // 1e10 becomes 2147483647. NaN would pass the clamp, so it is caught first.
    field = std::isnan(number) ? 0 : static_cast<int>(std::clamp(number, least, most));
}

void TakeValue(const N5cHandle& value, unsigned& field) {
    int number;
    TakeValue(value, number);
    // Goes through int, so -1 becomes 4294967295 and 3e9 stops at 2147483647.
    field = static_cast<unsigned>(number);
}

void TakeValue(const N5cHandle& value, bool& field) {
    int number;
    TakeValue(value, number);
    // The fraction is gone by now: 0.5 is false, -1 is true.
    field = number != 0;
}

void TakeValue(const N5cHandle& value, N5mVector& field) {
    if (const auto* vector = GetScriptVector(value))
        field = {ToFiniteFloat(vector->vector.x), ToFiniteFloat(vector->vector.y),
                 ToFiniteFloat(vector->vector.z)};
    else if (value)
        NoteMistake(value, "a vector");
}

void TakeValue(const N5cHandle& value, TVector<double>& field) {
    if (const auto* vector = GetScriptVector(value))
        field = vector->vector;
    else if (value)
        NoteMistake(value, "a vector");
}

void TakeValue(const N5cHandle& value, N5mQuaternion& field) {
    if (const auto* quaternion = GetScriptQuaternion(value))
        field = quaternion->quaternion;
    else if (value)
        NoteMistake(value, "a quaternion");
}

void NeedTable(const N5cHandle& value) {
    const auto* const number = value.As<N5cNumber>();
    // 0 passes because TakeMember leaves it in place of a missing member; an empty handle passes
    // too.
    if ((number && number->number != 0) || value.As<N5cString>())
        NoteMistake(value, "a table");
}

static N5cHandle GetMember(const N5cHandle& table, const char* name, bool create) {
    N5cHandle value;
    NeedTable(table);
    if (!table)
        return {};
    if (table->GetMember(*N5cHandle::New<N5cString>(name), value, create) != ScriptResult::Success)
        value = {};
    // Called even when nothing was found, so a lookup whose result is dropped still reaches
    // BeingRead.
    BeingRead::Note(table, name, value);
    return value;
}

N5cHandle FindMember(const N5cHandle& table, const char* name) { return GetMember(table, name, false); }

N5cHandle TakeMember(const N5cHandle& table, const char* name) { return GetMember(table, name, true); }

// Drops the fraction and keeps the low eight bits: 255.9 gives 255, 256 gives 0 and 300 gives 44.
// NaN fails the comparison and gives 0.
std::uint8_t LowestByte(double component) {
    // Up to here every double has its whole part in 64 bits.
    return std::abs(component) < 9e18 ? static_cast<std::uint8_t>(static_cast<std::int64_t>(component)) : 0;
}

void ReadFlag(const N5cHandle& table, const char* name, int& field) {
    bool flag;
    if (ReadOptional(table, name, flag))
        field = flag;
}

void ReadRequiredAngle(const N5cHandle& table, const char* name, double& field) {
    double degrees;
    ReadRequired(table, name, degrees);
    field = degrees * RadiansPerDegree;
}

void ReadOptionalAngle(const N5cHandle& table, const char* name, double& field) {
    double degrees;
    // The local has no value unless the member exists, so the conversion depends on this result.
    if (ReadOptional(table, name, degrees))
        field = degrees * RadiansPerDegree;
}
