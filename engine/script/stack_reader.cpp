/*
 * Simulates what instructions do to the value stack, without running them, and rewrites the steps
 * that a call or a table can do without. Read must get positions in rising order, since it leaves
 * function bodies and meeting points behind as it passes them. Lists are followed from
 * PushEmptyList through Cons to Call, scopes from PushScope to ScopeToValue. An empty Value stands
 * for anything else, and its steps stay as they are.
 */
#include "engine/script/stack_reader.h"

#include "engine/script/steps.h"

#include <algorithm>
#include <utility>

ScriptStackReader::Value ScriptStackReader::Take() {
    // Within a function body the values from before it are out of reach: at that floor an empty
    // Value comes back and nothing is removed.
    if (values.size() <= (bodies.empty() ? 0 : bodies.back().values))
        return {};
    const Value value = values.back();
    values.pop_back();
    return value;
}

void ScriptStackReader::Give(int count) { values.resize(values.size() + static_cast<std::size_t>(count)); }

void ScriptStackReader::Lose(int count) {
    while (count-- > 0)
        Take();
}

void ScriptStackReader::ReadCall(ScriptStep& call) {
    Take(); // the callee
    const Value arguments = Take();
    // A longer list wouldn't fit the 16 bits of `mode`, so its call stays a plain Call.
    if (arguments.list == None || arguments.length > 0xFFFF)
        return;
    call.kind = ScriptStepKind::CallWith;
    call.mode = static_cast<std::uint16_t>(arguments.length);
    steps[arguments.list].kind = ScriptStepKind::Skip;
    // With Cons at 7 and 9, `last` is 9, whose `second` is 7, whose `second` is None: both become
    // Skip.
    for (std::uint32_t each = arguments.last; each != None; each = steps[each].second)
        steps[each].kind = ScriptStepKind::Skip;
}

void ScriptStackReader::Read(std::uint32_t position) {
    using Kind = ScriptStepKind;
    ScriptStep& step = steps[position];
    while (!bodies.empty() && position >= bodies.back().end) {
        // Drops what the body left, as the code around it goes on with the stack from before.
        values.resize(bodies.back().values);
        scopes.resize(std::min(scopes.size(), bodies.back().scopes));
        bodies.pop_back();
    }
    while (!meetings.empty() && position >= meetings.back()) {
        meetings.pop_back();
        // Either way may have left this value, so a list that only one of them made must not be
        // marked.
        if (!values.empty())
            values.back() = {};
    }
    // The Jump right behind a body instruction leads over the body, so its target is the body's
    // end.
    if (std::exchange(bodyFollows, false) && step.kind == Kind::Jump) {
        bodies.push_back({step.target, values.size(), scopes.size()});
        return;
    }

    const std::size_t outerScopes = bodies.empty() ? 0 : bodies.back().scopes;
    switch (step.kind) {
    case Kind::PushEmptyList:
        values.push_back({position, None, 0});
        return;
    case Kind::PushNumber:
        number = step.number;
        return Give(1);
    case Kind::Cons: {
        Take();
        Value list = Take();
        if (list.list != None) {
            step.second = std::exchange(list.last, position);
            ++list.length;
        }
        values.push_back(list);
        return;
    }
    case Kind::Call:
        ReadCall(step);
        return Give(1);

    case Kind::PushScope:
        scopes.push_back(position);
        return;
    case Kind::ValueToScope:
        scopes.push_back(None);
        return Lose(1);
    case Kind::PopScope:
    case Kind::ScopeToValue:
        if (scopes.size() > outerScopes) {
            // None stands for a scope made from a value, which has no PushScope that could become
            // OpenTable.
            if (step.kind == Kind::ScopeToValue && scopes.back() != None) {
                steps[scopes.back()].kind = Kind::OpenTable;
                steps[scopes.back()].mode = bodies.empty();
            }
            scopes.pop_back();
        }
        return Give(step.kind == Kind::ScopeToValue);

    case Kind::JumpIfFalse:
    case Kind::JumpIfTrue:
        Lose(1);
        if (step.target > position)
            meetings.push_back(step.target);
        return;

    case Kind::AddFunctionBody:
    case Kind::SetCoroutineBody:
        // One more than the last number pushed: 3 takes four values.
        Lose(static_cast<int>(std::clamp(number, 0.0, 1e6)) + 1);
        bodyFollows = true;
        return;

    case Kind::LoadVar:
    case Kind::LoadVarRef:
    case Kind::LoadLocal:
    case Kind::LoadLocalRef:
    case Kind::Negate:
    case Kind::Not:
    case Kind::NewCoroutine:
    case Kind::ParamRequired:
    case Kind::ParamPattern:
    case Kind::ParamRest:
    case Kind::IsSet:
    case Kind::NextEvent:
        // The count stays the same, but a list that went in is no longer known as one.
        Lose(1);
        return Give(1);
    case Kind::ParamOptional:
        Lose(2);
        return Give(1);
    case Kind::PushString:
    case Kind::ParamAny:
    case Kind::ParamAnyRest:
    case Kind::NewFunction:
    case Kind::Dup:
    case Kind::Dup2:
        return Give(1);
    case Kind::CaseTest:
        Lose(2);
        return Give(2);
    case Kind::ForEachNext:
        Lose(2);
        return Give(3);
    case Kind::DeclareVar:
    case Kind::DeclareCoroutineVar:
    case Kind::Assign:
    case Kind::MatchEventField:
        return Lose(2);
    case Kind::Pop:
    case Kind::Return:
    case Kind::Yield:
    case Kind::AddEventHandler:
    case Kind::AddTrigger:
    case Kind::RemoveEventHandler:
    case Kind::RemoveTrigger:
    case Kind::PostEvent:
    case Kind::HasEventField:
    case Kind::Unset:
        return Lose(1);
    default:
        if (step.kind >= Kind::Equal && step.kind <= Kind::Remainder) {
            Lose(2);
            Give(1);
        }
    }
}
