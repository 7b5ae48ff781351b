/*
 * Assigns script values to fields of records, with one overload of AssignChecked for each type of
 * field. All return whether the value had a fitting type, and leave the field unchanged if not.
 */
#include "scriptapi/record_members.h"

bool AssignChecked(float& number, const N5cHandle& value) {
    double converted = 0;
    const bool isNumber = value->ToNumber(converted) == ScriptResult::Success;
    if (isNumber)
        number = ToFiniteFloat(converted);
    return isNumber;
}

bool AssignChecked(bool& flag, const N5cHandle& value) {
    double converted = 0;
    const bool isNumber = value->ToNumber(converted) == ScriptResult::Success;
    // Any number but 0 sets the flag, 0.5 as well.
    if (isNumber)
        flag = converted != 0;
    return isNumber;
}

bool AssignChecked(TVector<double>& vector, const N5cHandle& value) {
    const N5cVector* const assigned = GetScriptVector(value);
    if (assigned)
        vector = assigned->vector;
    return assigned;
}

bool AssignChecked(N5mVector& vector, const N5cHandle& value) {
    const N5cVector* const assigned = GetScriptVector(value);
    // Narrows each component by ToFiniteFloat, whereas the overload for doubles copies the vector
    // whole.
    if (assigned)
        vector = {ToFiniteFloat(assigned->vector.x), ToFiniteFloat(assigned->vector.y),
                  ToFiniteFloat(assigned->vector.z)};
    return assigned;
}
