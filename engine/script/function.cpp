/*
 * Implements functions with one or several bodies, each with its own parameters and entry into a
 * code block. AddBody also keeps track of whether the arguments are plain; calls are passed to the
 * machine.
 */
#include "engine/script/function.h"

#include "engine/script/numbered_body.h"
#include "engine/script/vm.h"

#include <algorithm>

N5cHandle N5cFuncParameter::Clone() {
    const auto copy = [](const N5cHandle& value) { return value ? value->Clone() : N5cHandle(); };
    return N5cHandle::New<N5cFuncParameter>(kind, copy(name), copy(extra));
}

N5cFunction::Body::Body(ScriptParameters bodyParameters, CodeBlockUse bodyBlock, std::uint32_t bodyEntry)
    : parameters(std::move(bodyParameters))
    , block(std::move(bodyBlock))
    , entry(bodyEntry) {
    // A name that is no string gets 0, which AddBody takes as not plain.
    for (const N5cHandle& each : parameters)
        if (const N5cHandle& name = static_cast<N5cFuncParameter&>(*each).name)
            names.push_back(name->GetKind() == Kind::String ? static_cast<N5cString&>(*name).NameNumber()
                                                            : 0);
}

void N5cFunction::AddBody(Body body) {
    // Plain means a single body with required parameters and distinct, numbered names: (a, b)
    // gives 2, (a, a) gives NotPlain, and so does adding a second body.
    bool plain = bodies.empty() && std::ranges::all_of(body.parameters, [](const N5cHandle& parameter) {
                     return static_cast<N5cFuncParameter&>(*parameter).kind == ScriptWord::ParamRequired;
                 });
    for (const std::uint32_t name : body.names)
        plain &= name > 0 && std::ranges::count(body.names, name) == 1;
    plainArguments = plain ? static_cast<std::uint32_t>(body.names.size()) : NotPlain;
    bodies.push_back(std::move(body));
}

// The steps must belong to one of the bodies, as the search result is used unchecked.
const NumberedBody& N5cFunction::NumberedBodyOf(const ScriptStep* steps) {
    return *std::ranges::find_if(bodies, [&](const Body& body) {
                return body.numbered && body.numbered->Steps() == steps;
            })->numbered;
}

ScriptResult N5cFunction::Call(N5cList& arguments) {
    return N5cVM::Instance()->CallFunction(*this, arguments);
}

N5cHandle N5cFunction::Clone() {
    auto* copy = new N5cFunction;
    for (const Body& body : bodies) {
        ScriptParameters parameters;
        for (const N5cHandle& parameter : body.parameters)
            parameters.push_back(parameter->Clone());
        // Parameters are cloned while the code block is shared; going through AddBody works out
        // plainArguments anew.
        copy->AddBody({std::move(parameters), body.block, body.entry});
    }
    return N5cHandle(copy, false);
}
