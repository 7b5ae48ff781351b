#include "engine/script/names.h"
#include "engine/script/numbered_body.h"
#include "engine/script/vm.h"

#include <algorithm>

// Before the first call of a function's body, and again when there are new names of locals.
void N5cVM::PrepareCall(N5cFunction::Body& body) {
    if (body.preparedFor == 0) {
        body.numbered = body.block->Number(body.entry, body.names);
        if (body.numbered) {
            body.steps = body.numbered->Steps();
            body.first = body.steps + body.entry;
            while (body.first->kind == ScriptStepKind::Skip)
                body.first = StepAt(body.steps, body.first->next);
            body.places = body.numbered->CountPlaces();
        }
    }
    body.preparedFor = localNameCount;
    body.asksCallers = body.numbered && std::ranges::any_of(body.numbered->OtherNames(), IsLocalName);
}

// Whether the body may look for a variable of those that call it, and have no names yet.
bool N5cVM::AsksCallers(const NumberedBody& body) {
    constexpr std::uint32_t MostAsked = 8; // beyond them it is cheaper to have names
    const ScriptStep* callersSteps = steps;
    for (std::uint32_t i = frames.Count(), asked = 0; asked < MostAsked; ++asked) {
        const RetAddr& caller = frames[--i];
        if (body.MayAsk(static_cast<N5cFunction&>(*caller.callee).NumberedBodyOf(callersSteps)))
            return true;
        if (!caller.locals)
            return false;
        callersSteps = caller.steps;
    }
    return true;
}

bool N5cVM::MakeRoomFor(std::size_t places) {
    ScriptValue* const limit = allLocals.get() + LocalLimit;
    if (places > static_cast<std::size_t>(limit - nextLocals))
        return false;
    ScriptValue* const ready = std::min(limit, std::max(readyLocals + 256, nextLocals + places));
    std::fill(readyLocals, ready, ScriptValue::Nothing());
    readyLocals = ready;
    return true;
}

// Only the innermost calls can be without names: whatever needs them gives them to all.
void N5cVM::NameAllLocals() {
    const std::uint32_t count = frames.Count();
    const auto localsOf = [&](std::uint32_t call) -> ScriptValue*& {
        return call + 1 < count ? frames[call + 1].locals : locals;
    };
    std::uint32_t first = count - 1;
    while (first > 0 && localsOf(first - 1))
        --first;

    // What these calls have entered lies in between their own scopes.
    const std::uint32_t lowest = frames[first].scopes;
    const std::vector<ScopeStack::Entered> objects = scopes.TakeObjects(lowest);
    nextLocals = localsOf(first);
    for (std::uint32_t call = first, object = 0; call < count; ++call) {
        const bool innermost = call + 1 == count;
        const auto objectsEnd =
            innermost ? static_cast<std::uint32_t>(objects.size()) : frames[call + 1].scopes - lowest;
        frames[call].scopes = scopes.Count();
        const auto& body = static_cast<N5cFunction&>(*frames[call].callee)
                               .NumberedBodyOf(innermost ? steps : frames[call + 1].steps);
        const std::uint32_t position = PositionOf(innermost ? DistanceOf(current) : frames[call + 1].next);
        auto entered = std::span(objects).subspan(object, objectsEnd - object);
        OpenScopes(body, body.ScopeAt(position), std::exchange(localsOf(call), nullptr), entered);
        object = objectsEnd;
        if (!innermost)
            frames[call + 1].steps = frames[call + 1].block->steps.get();
    }

    const std::uint32_t here = DistanceOf(current), there = DistanceOf(next);
    steps = block->steps.get();
    current = StepAt(steps, here);
    next = StepAt(steps, there);
}

// The outermost first, with what is in them.
void N5cVM::OpenScopes(const NumberedBody& body, std::uint32_t innermost, ScriptValue* places,
                       std::span<const ScopeStack::Entered>& objects) {
    const NumberedBody::Scope& scope = body.Scopes()[innermost];
    if (scope.outer != NumberedBody::None)
        OpenScopes(body, scope.outer, places, objects);
    if (scope.isObject) {
        if (objects.empty()) // it is just being left
            return;
        scopes.Enter(objects.front().object, objects.front().fromOutside);
        objects = objects.subspan(1);
        return;
    }
    scopes.Open();
    ScriptValue* place = places + scope.firstPlace;
    for (const NumberedBody::Variable& variable : scope.variables)
        if (const ScriptValue value = std::exchange(*place++, ScriptValue::Nothing()); !value.IsNothing())
            scopes.Add(variable.name, value, variable.storable);
}
