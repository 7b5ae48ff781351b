/*
 * Converts between script values and native types, with one FromScript overload for each type so
 * that the target's type picks the conversion. The result is returned rather than thrown, and the
 * numeric and vector overloads write the target only on success.
 */
#include "engine/script/auto_binding.h"

N5cHandle ToScript(const N5mVector& value) { return N5cHandle::New<N5cVector>(Widen(value)); }

ScriptResult FromScript(N5cResource& value, float& native) {
    double number;
    // Whatever the conversion's own error was, callers see NoConversion.
    if (value.ToNumber(number) != ScriptResult::Success)
        return ScriptResult::NoConversion;
    native = ToFiniteFloat(number);
    return ScriptResult::Success;
}

ScriptResult FromScript(N5cResource& value, bool& native) {
    double number;
    if (value.ToNumber(number) != ScriptResult::Success)
        return ScriptResult::NoConversion;
    // Anything but zero is true, so 0.5 is, and NaN too.
    native = number != 0;
    return ScriptResult::Success;
}

ScriptResult FromScript(N5cResource& value, TVector<double>& native) {
    const N5cVector* vector = ScriptValueAsVector(&value);
    if (!vector)
        return ScriptResult::NoConversion;
    native = vector->vector;
    return ScriptResult::Success;
}

ScriptResult FromScript(N5cResource& value, N5mVector& native) {
    TVector<double> wide;
    // Uses the double overload for the type check, then narrows each component by itself.
    const ScriptResult result = FromScript(value, wide);
    if (result == ScriptResult::Success)
        native = {ToFiniteFloat(wide.x), ToFiniteFloat(wide.y), ToFiniteFloat(wide.z)};
    return result;
}

ScriptResult FromScript(N5cResource& value, N5String& native) {
    return value.ToString(native) == ScriptResult::Success ? ScriptResult::Success
                                                           : ScriptResult::NoConversion;
}

// Accepts a value of any kind, so this overload can't fail.
ScriptResult FromScript(N5cResource& value, N5cHandle& native) {
    native = N5cHandle(value.Value(), true);
    return ScriptResult::Success;
}
