/*
 * Gives natives checked access to their arguments and turns what doesn't fit into exceptions. The
 * count is taken once, at construction, and numbers are read directly where the list holds them as
 * such, otherwise through the value's own conversion.
 */
#include "engine/script/arguments.h"

ScriptArguments::ScriptArguments(N5cList& list, const char* native)
    : list(list)
    , native(native)
    , count(list.Length()) {}

void ScriptArguments::Expect(std::uint32_t least, std::uint32_t most) const {
    if (count < least || count > most)
        throw N5cException(N5String("invalid parameter count for ") + native);
}

double ScriptArguments::Number(std::uint32_t index) const {
    if (const ScriptValue value = list.ValueAt(index); value.IsNumber())
        return value.Number();
    double number = 0;
    // A failed conversion throws its own result code, without the native's name.
    if (const ScriptResult result = (*this)[index].ToNumber(number); result != ScriptResult::Success)
        throw N5cException(result);
    return number;
}

std::int32_t ScriptArguments::Integer(std::uint32_t index) const { return WholeNumber(Number(index)); }

N5String ScriptArguments::Text(std::uint32_t index) const {
    N5String text;
    if (const ScriptResult result = (*this)[index].ToString(text); result != ScriptResult::Success)
        throw N5cException(result);
    return text;
}

void ScriptArguments::RefuseType() const {
    throw N5cException(N5String("invalid parameter type for ") + native);
}

std::int32_t WholeNumber(double number) {
    constexpr double limit = 9223372036854775808.0; // 2 to the 63rd
    // The detour over 64 bits keeps the low 32: 4294967295 becomes -1. NaN fails both comparisons
    // and gives 0, as do numbers too large for 64 bits.
    return number > -limit && number < limit ? static_cast<std::int32_t>(static_cast<std::int64_t>(number))
                                             : 0;
}
