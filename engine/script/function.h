#pragma once

#include "engine/script/code_block.h"
#include "engine/script/values.h"

#include <vector>

// One parameter of a function or coroutine, as its declaration makes it.
class N5cFuncParameter final : public N5cResource {
public:
    N5cFuncParameter(ScriptWord kind, N5cHandle name, N5cHandle extra)
        : kind(kind)
        , name(std::move(name))
        , extra(std::move(extra)) {}

    N5cHandle Clone() override;

    const ScriptWord kind; // ParamRequired to ParamAnyRest
    const N5cHandle name;
    const N5cHandle extra; // the constant that must match, or the value that a missing argument gets
};
using ScriptParameters = std::vector<N5cHandle>; // of N5cFuncParameter

// A function of a script. Of its bodies, the first whose parameters fit the arguments is run.
class N5cFunction final : public N5cResource, public N5cDebugHelper {
public:
    struct Body {
        ScriptParameters parameters;
        CodeBlockUse block;
        std::uint32_t entry;
    };

    N5cFunction()
        : N5cResource(Kind::Function) {}

    void AddBody(Body body);
    const std::vector<Body>& Bodies() const { return bodies; }

    // What most functions are: one body, and nothing but names for the arguments.
    struct Plain {
        const ScriptStep* entry;
        N5cCodeBlock* block;
        const std::uint32_t* names; // their numbers
        std::uint32_t count;
    };
    const Plain* GetPlain() const { return plain.entry ? &plain : nullptr; }

    bool IsTrue() override { return false; }
    ScriptResult Call(N5cList& arguments) override; // the machine goes on inside the body
    N5cHandle Clone() override;
    bool Equals(N5cResource& other) override { return other.Value() == this; }
    N5String Describe() override { return "<function>"; }
    N5String TypeName() override { return "function"; }

private:
    std::vector<Body> bodies;
    std::vector<std::uint32_t> names;
    Plain plain{};
};
