/*
 * Finds out whether a function's body can run with numbered places instead of scopes, and which
 * place each variable gets. Read follows the instructions from the entry along all ways and notes
 * scopes, jumps, uses and declarations. Then Declare puts the variables in order, PlaceVariables
 * gives them places and FindAll ties the uses to them; each needs what the one before has done.
 * Whatever can't be decided before the script runs gives false, and Make then gives null.
 * Otherwise Write makes the steps.
 */
#include "engine/script/body_numbering.h"
#include "engine/script/names.h"

#include <algorithm>
#include <string_view>

// The text in front of an instruction, as a name; 0 when something else stands there.
std::uint32_t BodyNumbering::NameBefore(std::uint32_t position) const {
    // The instruction in front as the code is written, not the one that ran before. The first of
    // the body has None.
    const std::uint32_t text = before[position - entry];
    if (text == None || WordAt(text) != ScriptWord::PushString)
        return 0;
    // Behind the word stand the length of the text and then its characters.
    return NumberOfName({reinterpret_cast<const char*>(&code[text + 2]), code[text + 1]});
}

// Whichever way leads to an instruction, the same scopes are open there.
bool BodyNumbering::Visit(std::uint32_t position, std::uint32_t scope) {
    // A way that leads out of the body, even just past its last instruction, makes it unfit.
    if (position < entry || position >= end)
        return false;
    // Reached before: it isn't put into the waiting list again, so loops come to an end.
    if (ScopeAt(position) != None)
        return ScopeAt(position) == scope;
    ScopeAt(position) = scope;
    waiting.push_back(position);
    return true;
}

std::uint32_t BodyNumbering::OpenScope(std::uint32_t outer, bool isObject) {
    // An outer scope is made before its inner ones and has the lower index, which PlaceVariables
    // relies on.
    body->scopes.push_back({outer, 0, {}, isObject});
    return static_cast<std::uint32_t>(body->scopes.size() - 1);
}

// False for what only scopes can do.
bool BodyNumbering::Follow(std::uint32_t position) {
    const std::uint32_t scope = ScopeAt(position);
    const bool inObject = body->scopes[scope].isObject;
    const std::uint32_t next =
        position + ScriptInstructionSize(code.data(), static_cast<std::uint32_t>(code.size()), position);
    std::uint32_t nextScope = scope;

    switch (WordAt(position)) {
    case ScriptWord::Return:
        return true;
    case ScriptWord::Jump:
        // Only the target is followed. What stands behind the jump counts only if some other way
        // leads there.
        jumps.push_back({position, code[position + 1]});
        return Visit(code[position + 1], scope);
    case ScriptWord::JumpIfFalse:
    case ScriptWord::JumpIfTrue:
    case ScriptWord::ForEachNext:
        jumps.push_back({position, code[position + 1]});
        if (!Visit(code[position + 1], scope))
            return false;
        break;

    case ScriptWord::PushScope:
        // The step at the same position tells a table from a block.
        nextScope = OpenScope(scope, steps[position].kind == Kind::OpenTable);
        break;
    case ScriptWord::ValueToScope:
        nextScope = OpenScope(scope, true);
        break;
    case ScriptWord::ScopeToValue:
        if (!inObject)
            return false;
        [[fallthrough]];
    case ScriptWord::PopScope:
        // None means that the function's own scope would be left.
        nextScope = body->scopes[scope].outer;
        if (nextScope == None)
            return false;
        break;

    case ScriptWord::LoadVar:
    case ScriptWord::LoadVarRef:
        if (const std::uint32_t name = NameBefore(position)) {
            // Filed under the position of the text, where the step that does the work stands.
            // IsSet is filed under its own position.
            uses.emplace_back(before[position - entry], name);
            break;
        }
        return false;
    case ScriptWord::DeclareVar:
        // Inside an object it gets no place, so the name may even be calculated.
        if (inObject)
            break;
        if (const std::uint32_t name = NameBefore(position)) {
            declarations.push_back({before[position - entry], scope, name, code[position + 1] != 1});
            break;
        }
        return false;
    case ScriptWord::LoadLocal:
    case ScriptWord::LoadLocalRef:
        if (!inObject)
            return false;
        break;
    case ScriptWord::IsSet:
        if (steps[position].mode > 0)
            break;
        if (const std::uint32_t name = NameBefore(position)) {
            uses.emplace_back(position, name);
            break;
        }
        return false;
    case ScriptWord::Unset:
        if (!inObject || steps[position].mode == 0)
            return false;
        break;

    // One of these within reach is enough to refuse the whole body.
    case ScriptWord::End:
    case ScriptWord::Yield:
    case ScriptWord::DeclareCoroutineVar:
    case ScriptWord::AddEventHandler:
    case ScriptWord::AddTrigger:
    case ScriptWord::NextEvent:
    case ScriptWord::MatchEventField:
    case ScriptWord::HasEventField:
    case ScriptWord::RunHandlers:
        return false;
    default:
        break;
    }
    return Visit(next, nextScope);
}

bool BodyNumbering::IsOpenAt(std::uint32_t scope, std::uint32_t position) {
    // An instruction that was never reached has None, so no scope counts as open there.
    std::uint32_t open = ScopeAt(position);
    while (open != None && open != scope)
        open = body->scopes[open].outer;
    return open == scope;
}

bool BodyNumbering::IsInObject(std::uint32_t position) {
    std::uint32_t open = ScopeAt(position);
    while (open != None && !body->scopes[open].isObject)
        open = body->scopes[open].outer;
    return open != None;
}

// Whether a loop declares the variable again while its scope stays open.
bool BodyNumbering::IsRepeated(std::uint32_t declaration) {
    // With a jump from 40 back to 10, a declaration at 20 is repeated if its scope is already open
    // at 10. If its block opens at 15, each round has a new scope and it isn't.
    return std::ranges::any_of(jumps, [&](const Jump& loop) {
        return loop.to <= declaration && declaration < loop.from && IsOpenAt(ScopeAt(declaration), loop.to);
    });
}

// Variables get their places in the order in which they are written. Where a loop or a condition could
// declare them in another one, they need a scope.
bool BodyNumbering::Declare() {
    std::ranges::sort(declarations, {}, &Declaration::position);
    for (const Declaration& each : declarations) {
        std::vector<NumberedBody::Variable>& variables = body->scopes[each.scope].variables;
        // Parameters are already among the variables of scope 0, so declaring one of their names
        // there again is refused too.
        if (std::ranges::count(variables, each.name, &NumberedBody::Variable::name) > 0)
            return false;
        // With a loop from 40 back to 10 and a declaration at 20, a jump from 15 to 30 can leave
        // it out in one round and not in the next, when later variables are already there.
        for (const Jump& loop : jumps)
            if (loop.to <= each.position && each.position < loop.from && IsOpenAt(each.scope, loop.to))
                for (const Jump& skip : jumps)
                    if (loop.to <= skip.from && skip.from < each.position && each.position < skip.to &&
                        skip.to <= loop.from)
                        return false;
        variables.push_back({each.name, each.storable});
    }
    return true;
}

void BodyNumbering::PlaceVariables() {
    for (NumberedBody::Scope& scope : body->scopes) {
        if (scope.outer != None) {
            // The outer scope has its first place by now. Two blocks side by side share places:
            // inside a scope that has 0 and 1, both begin at 2.
            const NumberedBody::Scope& outer = body->scopes[scope.outer];
            scope.firstPlace = outer.firstPlace + static_cast<std::uint32_t>(outer.variables.size());
        }
        body->places =
            std::max(body->places, scope.firstPlace + static_cast<std::uint32_t>(scope.variables.size()));
    }
}

// Nothing when the name is none of the function's own. False when that depends on how the script runs.
bool BodyNumbering::Find(std::uint32_t position, std::uint32_t name, std::optional<Found>& found) {
    std::uint32_t objects = 0;
    for (std::uint32_t i = ScopeAt(position); i != None; i = body->scopes[i].outer) {
        const NumberedBody::Scope& scope = body->scopes[i];
        // Counts the objects that are open between the use and the variable.
        objects += scope.isObject;
        const auto variable = std::ranges::find(scope.variables, name, &NumberedBody::Variable::name);
        if (variable == scope.variables.end())
            continue;
        // Parameters have no declaration and count as declared from the start.
        const auto declared = std::ranges::find_if(
            declarations, [&](const Declaration& each) { return each.scope == i && each.name == name; });
        if (declared == declarations.end() || declared->position < position) {
            // A jump from 5 to 30 passes over a declaration at 20, so a use at 40 has a place that
            // may still be empty.
            const bool mayBeLeftOut =
                declared != declarations.end() && std::ranges::any_of(jumps, [&](const Jump& jump) {
                    return jump.from < declared->position && declared->position < jump.to &&
                           jump.to <= position;
                });
            found = {scope.firstPlace + static_cast<std::uint32_t>(variable - scope.variables.begin()),
                     objects, !mayBeLeftOut};
            return true;
        }
        // The declaration is written below the use. With a use at 12, a declaration at 30 and a
        // jump from 40 to 10, the first round would look further out and the second would find
        // this variable, if its scope stays open. Without such a loop the search goes on outside.
        for (const Jump& loop : jumps)
            if (loop.to <= position && declared->position < loop.from && IsOpenAt(i, loop.to))
                return false;
    }
    return true;
}

bool BodyNumbering::FindAll() {
    names.resize(end - entry);
    for (const auto& [position, name] : uses) {
        if (!Find(position, name, names[position - entry]))
            return false;
        // The search has ended without a place, so the name must come from outside the function.
        // It can be listed more than once.
        if (!names[position - entry])
            body->otherNames.push_back(name);
    }
    // These don't go through Find, which takes a declaration only when it stands above the
    // position in question.
    for (const Declaration& each : declarations) {
        const NumberedBody::Scope& scope = body->scopes[each.scope];
        const auto variable = std::ranges::find(scope.variables, each.name, &NumberedBody::Variable::name);
        names[each.position - entry] = {
            scope.firstPlace + static_cast<std::uint32_t>(variable - scope.variables.begin()), 0, true};
    }
    return true;
}

bool BodyNumbering::Read(const std::vector<std::uint32_t>& parameters) {
    // The body begins behind a jump to its end.
    if (entry < 2 || WordAt(entry - 2) != ScriptWord::Jump || code[entry - 1] <= entry ||
        code[entry - 1] > code.size())
        return false;
    end = code[entry - 1];
    body->entry = entry;
    body->scopeAt.assign(end - entry, None);
    before.assign(end - entry, None);
    for (std::uint32_t at = entry, last = None; at < end;) {
        before[at - entry] = last;
        last = at;
        at += ScriptInstructionSize(code.data(), static_cast<std::uint32_t>(code.size()), at);
    }

    OpenScope(None, false);
    for (const std::uint32_t name : parameters) {
        if (name == 0 || std::ranges::count(parameters, name) > 1)
            return false;
        // They come before all declared variables of scope 0, so a parameter's place is its
        // position in the list.
        body->scopes[0].variables.push_back({name, false});
    }
    if (!Visit(entry, 0))
        return false;
    while (!waiting.empty()) {
        const std::uint32_t position = waiting.back();
        waiting.pop_back();
        if (!Follow(position))
            return false;
    }
    if (!Declare())
        return false;
    PlaceVariables();
    // Steps keep some places in 16 bits, hence the limit. FindAll comes last because it reads the
    // first places that were just set.
    return body->places <= 0xFFFF && FindAll();
}

std::unique_ptr<NumberedBody> NumberedBody::Make(const CompiledScript& script, const ScriptStep* steps,
                                                 std::uint32_t entry,
                                                 const std::vector<std::uint32_t>& parameters) {
    BodyNumbering numbering(script, steps, entry);
    if (!numbering.Read(parameters))
        return nullptr;
    numbering.Write();
    return std::move(numbering.body);
}

bool NumberedBody::MayAsk(const NumberedBody& caller) const {
    // The answer for the last caller is kept. Numbers begin at 1, so the 0 at the start matches no
    // body.
    if (lastCaller != caller.number) {
        lastCaller = caller.number;
        // Looks at all scopes of the caller, open or not, so true means only that the variable may
        // be there.
        askedLastCaller = std::ranges::any_of(caller.scopes, [this](const Scope& scope) {
            return std::ranges::any_of(scope.variables, [this](const Variable& variable) {
                return std::ranges::count(otherNames, variable.name) > 0;
            });
        });
    }
    return askedLastCaller;
}
