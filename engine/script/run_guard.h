#pragma once

#include "engine/script/vm.h"

// A run inside the machine: a program, a handler, a call from native code. However it ends, the machine
// stands afterwards as it stood before, and coroutines that an error ended are over.
class N5cVM::RunGuard {
public:
    explicit RunGuard(N5cVM& machine)
        : vm(Named(machine))
        , block(vm.block)
        , steps(vm.steps)
        , current(vm.current)
        , next(vm.next)
        , floor(vm.floor)
        , lowestScope(vm.lowestScope)
        , lowestFrame(vm.lowestFrame)
        , values(vm.ValueCount())
        , scopes(vm.scopes.Count())
        , frames(vm.frames.Count())
        , clearings(vm.clearings) {
        vm.floor = vm.top;
        vm.lowestScope = scopes;
        vm.lowestFrame = frames;
    }
    ~RunGuard() {
        if (WasCleared()) {
            vm.Reset();
            return;
        }
        vm.NameLocals(); // of calls that an error ended
        while (vm.frames.Count() > frames)
            vm.DropFrame();
        vm.scopes.CloseTo(scopes);
        vm.PopValues(values);
        vm.block = block;
        vm.steps = steps;
        vm.current = current;
        vm.next = next;
        vm.floor = floor;
        vm.lowestScope = lowestScope;
        vm.lowestFrame = lowestFrame;
    }
    RunGuard(const RunGuard&) = delete;
    RunGuard& operator=(const RunGuard&) = delete;

    // Everything was forgotten while it ran.
    bool WasCleared() const { return clearings != vm.clearings; }

private:
    static N5cVM& Named(N5cVM& vm) {
        vm.NameLocals();
        return vm;
    }

    N5cVM& vm;
    N5cCodeBlock* const block;
    const ScriptStep* const steps;
    const ScriptStep* const current;
    const ScriptStep* const next;
    ScriptValue* const floor;
    const std::uint32_t lowestScope, lowestFrame, values, scopes, frames, clearings;
};
