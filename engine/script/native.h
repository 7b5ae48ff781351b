#pragma once

#include "engine/script/values.h"

// Functions of the program that scripts can call.

// The first argument is the list's head; N5cList::At and N5cList::Length read the others. An empty result is
// nil. Whatever is wrong with the arguments is told by throwing N5cException with the message alone:
//   throw N5cException("invalid parameter count for stdlib::abs");
using N5cNative = N5cHandle (*)(N5cList& arguments);

// The same for a single number, without a list and a value for the result.
using N5cNumberNative = double (*)(double number);

class N5cAPIFunction final : public N5cResource, public N5cDebugHelper {
public:
    explicit N5cAPIFunction(N5cNative native, N5cNumberNative ofNumber = nullptr)
        : N5cResource(Kind::Native)
        , ofNumber(ofNumber)
        , native(native) {}

    bool IsTrue() override { return false; }
    ScriptResult Call(N5cList& arguments) override;
    N5cHandle Clone() override { return N5cHandle::New<N5cAPIFunction>(native, ofNumber); }
    bool Equals(N5cResource& other) override { return other.Value() == this; }
    N5String Describe() override { return {}; }
    N5String TypeName() override { return "api function"; }

    const N5cNumberNative ofNumber; // null for most

private:
    const N5cNative native;
};

// Puts a native under its name into the innermost scope; at start-up that is the global table.
void RegisterNative(const char* name, N5cNative native);

// The text as it stands between quotes in a script.
N5String EscapeScriptText(std::string_view text);
