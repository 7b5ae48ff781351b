#pragma once

#include "engine/script/arguments.h"
#include "engine/script/vectors.h"

#include <cmath>

// The arguments of a call whose trailing ones may be left out. What is missing, or converts to nothing, is 0,
// false or an empty text; whoever insists on a kind asks with Need.
class CallArguments {
public:
    explicit CallArguments(N5cList& list)
        : list(list) {}

    bool Has(std::uint32_t index) const { return list.At(index) != nullptr; }
    N5cHandle At(std::uint32_t index) const { return N5cHandle(list.At(index), true); }

    double Number(std::uint32_t index, double missing = 0) const {
        return Has(index) ? At(index).GetNumber() : missing;
    }
    float Float(std::uint32_t index, float missing = 0) const {
        return Has(index) ? At(index).GetFloat() : missing;
    }
    std::int32_t Integer(std::uint32_t index) const { return WholeNumber(Number(index)); }
    bool Flag(std::uint32_t index, bool missing = false) const {
        return Has(index) ? Number(index) != 0 : missing;
    }
    N5String Text(std::uint32_t index) const { return At(index).GetString(); }

    const TVector<double>* Vector(std::uint32_t index) const { return AsPlace(list.At(index)); }

    // Null for another kind of value, and for a vector that is nowhere: a script has calculated wrongly.
    static const TVector<double>* AsPlace(N5cResource* value) {
        const N5cVector* const vector = ScriptValueAsVector(value);
        return vector && std::isfinite(vector->vector.LengthSquared()) ? &vector->vector : nullptr;
    }

    const TVector<double>& NeedVector(std::uint32_t index, const char* function) const {
        const TVector<double>* const vector = Vector(index);
        if (!vector)
            Refuse(index, function, "vector");
        return *vector;
    }
    N5String NeedText(std::uint32_t index, const char* function) const {
        N5String text;
        if (!Has(index) || list.At(index)->ToString(text) != ScriptResult::Success)
            Refuse(index, function, "class N5String");
        return text;
    }
    float NeedFloat(std::uint32_t index, const char* function) const {
        double number = 0;
        if (!Has(index) || list.At(index)->ToNumber(number) != ScriptResult::Success)
            Refuse(index, function, "float");
        return ToFiniteFloat(number);
    }

    [[noreturn]] static void Refuse(std::uint32_t index, const char* function, const char* expected) {
        throw N5cException(N5String::Format("invalid parameter #%u type for %s (%s expected)", index + 1,
                                            function, expected));
    }

private:
    N5cList& list;
};
