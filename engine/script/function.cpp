#include "engine/script/function.h"

#include "engine/script/vm.h"

#include <algorithm>

N5cHandle N5cFuncParameter::Clone() {
    const auto copy = [](const N5cHandle& value) { return value ? value->Clone() : N5cHandle(); };
    return N5cHandle::New<N5cFuncParameter>(kind, copy(name), copy(extra));
}

void N5cFunction::AddBody(Body body) {
    bodies.push_back(std::move(body));
    plain = {};
    if (bodies.size() > 1)
        return;
    for (const N5cHandle& each : bodies[0].parameters) {
        const auto& parameter = static_cast<N5cFuncParameter&>(*each);
        if (parameter.kind != ScriptWord::ParamRequired || parameter.name->GetKind() != Kind::String)
            return;
        names.push_back(static_cast<N5cString&>(*parameter.name).NameNumber());
        if (std::ranges::count(names, names.back()) > 1)
            return;
    }
    plain = {bodies[0].block->StepOf(bodies[0].entry), bodies[0].block.Get(), names.data(),
             static_cast<std::uint32_t>(names.size())};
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
        copy->AddBody({std::move(parameters), body.block, body.entry});
    }
    return N5cHandle(copy, false);
}
