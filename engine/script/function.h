#pragma once

#include "engine/script/code_block.h"
#include "engine/script/values.h"

#include <vector>

class NumberedBody;

// One parameter of a function or coroutine, as its declaration makes it.
class N5cFuncParameter final : public N5cResource {
public:
    N5cFuncParameter(ScriptWord kind, N5cHandle name, N5cHandle extra)
        : kind(kind)
        , name(std::move(name))
        , extra(std::move(extra)) {}
    ~N5cFuncParameter() override { // a default may be a function that has one, and so on
        for (N5cHandle* const held : {&name, &extra})
            if (*held)
                ReleaseNested(held->Detach());
    }

    N5cHandle Clone() override;

    const ScriptWord kind; // ParamRequired to ParamAnyRest
    N5cHandle name;
    N5cHandle extra; // the constant that must match, or the value that a missing argument gets
};
using ScriptParameters = std::vector<N5cHandle>; // of N5cFuncParameter

// A function of a script. Of its bodies, the first whose parameters fit the arguments is run.
class N5cFunction final : public N5cResource, public N5cDebugHelper {
public:
    struct Body {
        Body(ScriptParameters parameters, CodeBlockUse block, std::uint32_t entry);

        ScriptParameters parameters;
        CodeBlockUse block;
        std::uint32_t entry;
        std::vector<std::uint32_t> names; // the numbers of those that the parameters have
        // Made before its first call (N5cVM::PrepareCall).
        std::uint32_t preparedFor = 0;          // so many names of locals
        bool asksCallers = false;               // perhaps, for names that somebody has for a local
        const NumberedBody* numbered = nullptr; // null when it runs with names
        const ScriptStep *steps = nullptr, *first = nullptr; // of the numbered body
        std::size_t places = NoPlaces;                       // that a call of it takes
        static constexpr std::size_t NoPlaces = ~std::size_t{0};
    };

    N5cFunction()
        : N5cResource(Kind::Function) {}

    void AddBody(Body body);
    std::vector<Body>& Bodies() { return bodies; }

    // What most functions have: one body, and nothing but different names for so many arguments. Else null.
    Body* GetPlainBody(std::uint32_t arguments) {
        return arguments == plainArguments ? bodies.data() : nullptr;
    }

    const NumberedBody& NumberedBodyOf(const ScriptStep* steps); // that a call runs in

    bool IsTrue() override { return false; }
    ScriptResult Call(N5cList& arguments) override; // the machine goes on inside the body
    N5cHandle Clone() override;
    bool Equals(N5cResource& other) override { return other.Value() == this; }
    N5String Describe() override { return "<function>"; }
    N5String TypeName() override { return "function"; }

private:
    std::vector<Body> bodies;
    std::uint32_t plainArguments = NotPlain;
    static constexpr std::uint32_t NotPlain = ~0u;
};
