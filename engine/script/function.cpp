#include "engine/script/function.h"

#include "engine/script/vm.h"

N5cHandle N5cFuncParameter::Clone() {
    const auto copy = [](const N5cHandle& value) { return value ? value->Clone() : N5cHandle(); };
    return N5cHandle::New<N5cFuncParameter>(kind, copy(name), copy(extra));
}

ScriptResult N5cFunction::Call(N5cList& arguments) {
    return N5cVM::Instance()->CallFunction(*this, arguments);
}

N5cHandle N5cFunction::Clone() {
    auto* copy = new N5cFunction;
    for (const Body& body : bodies) {
        copy->bodies.push_back({{}, body.block, body.entry, body.plain});
        for (const N5cHandle& parameter : body.parameters)
            copy->bodies.back().parameters.push_back(parameter->Clone());
    }
    return N5cHandle(copy, false);
}
