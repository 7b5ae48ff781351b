#include "engine/script/numbered_body.h"

#include "engine/script/compiler.h"
#include "engine/script/names.h"

#include <algorithm>
#include <optional>
#include <string_view>

// Follows every way through the body to know which scopes are open where, and finds each name's place.
class BodyNumbering {
public:
    BodyNumbering(const CompiledScript& script, const ScriptStep* steps, std::uint32_t entry)
        : code(script.code)
        , steps(steps)
        , entry(entry) {}

    bool Read(const std::vector<std::uint32_t>& parameters);
    void Write();

    std::unique_ptr<NumberedBody> body = std::make_unique<NumberedBody>();

private:
    using Kind = ScriptStepKind;
    static constexpr std::uint32_t None = NumberedBody::None;

    struct Declaration {
        std::uint32_t position, scope, name;
        bool storable;
    };
    struct Jump {
        std::uint32_t from, to;
    };
    struct Found { // a name's variable, seen from somewhere in the body
        std::uint32_t place;
        std::uint32_t objects; // that are asked for it first
        bool isDeclared;       // whichever way leads here
    };

    ScriptWord WordAt(std::uint32_t position) const { return static_cast<ScriptWord>(code[position]); }
    std::uint32_t& ScopeAt(std::uint32_t position) { return body->scopeAt[position - entry]; }
    NumberedBody::Scope& InnermostAt(std::uint32_t position) { return body->scopes[ScopeAt(position)]; }

    std::uint32_t NameBefore(std::uint32_t position) const;
    bool Visit(std::uint32_t position, std::uint32_t scope);
    bool Follow(std::uint32_t position);
    std::uint32_t OpenScope(std::uint32_t outer, bool isObject);
    bool IsOpenAt(std::uint32_t scope, std::uint32_t position);
    bool IsInObject(std::uint32_t position);
    bool IsRepeated(std::uint32_t declaration);
    bool Declare();
    void PlaceVariables();
    bool Find(std::uint32_t position, std::uint32_t name, std::optional<Found>& found);
    bool FindAll();

    ScriptStep& OwnStep(std::uint32_t position) { return body->ownSteps[position - entry]; }
    void Number(std::uint32_t position);
    void NumberLoad(ScriptStep& step, std::uint32_t position);
    void NumberCalculation(ScriptStep& step, std::uint32_t position);
    bool SetTo(ScriptStep& step, std::uint32_t position);
    void CloseScopes(ScriptStep& step, std::uint32_t position);
    const Found* FoundAt(std::uint32_t position) const {
        const auto& found = names[position - entry];
        return found ? &*found : nullptr;
    }
    bool IsOwn(std::uint32_t position) const { return FoundAt(position) && FoundAt(position)->objects == 0; }

    const ScriptCode& code;
    const ScriptStep* const steps;
    const std::uint32_t entry;
    std::uint32_t end = 0;
    std::vector<std::uint32_t> before; // by position: the instruction in front of it
    std::vector<std::uint32_t> waiting;
    std::vector<Declaration> declarations;
    std::vector<Jump> jumps;
    std::vector<std::pair<std::uint32_t, std::uint32_t>> uses; // positions and names
    std::vector<std::optional<Found>> names;                   // by the position of their text
    std::vector<std::uint32_t> besides; // by position: what a step has in place of `next` in the end
};

// The text in front of an instruction, as a name; 0 when something else stands there.
std::uint32_t BodyNumbering::NameBefore(std::uint32_t position) const {
    const std::uint32_t text = before[position - entry];
    if (text == None || WordAt(text) != ScriptWord::PushString)
        return 0;
    return NumberOfName({reinterpret_cast<const char*>(&code[text + 2]), code[text + 1]});
}

// Whichever way leads to an instruction, the same scopes are open there.
bool BodyNumbering::Visit(std::uint32_t position, std::uint32_t scope) {
    if (position < entry || position >= end)
        return false;
    if (ScopeAt(position) != None)
        return ScopeAt(position) == scope;
    ScopeAt(position) = scope;
    waiting.push_back(position);
    return true;
}

std::uint32_t BodyNumbering::OpenScope(std::uint32_t outer, bool isObject) {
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
        nextScope = body->scopes[scope].outer;
        if (nextScope == None)
            return false;
        break;

    case ScriptWord::LoadVar:
    case ScriptWord::LoadVarRef:
        if (const std::uint32_t name = NameBefore(position)) {
            uses.emplace_back(before[position - entry], name);
            break;
        }
        return false;
    case ScriptWord::DeclareVar:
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
        if (std::ranges::count(variables, each.name, &NumberedBody::Variable::name) > 0)
            return false;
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
        objects += scope.isObject;
        const auto variable = std::ranges::find(scope.variables, name, &NumberedBody::Variable::name);
        if (variable == scope.variables.end())
            continue;
        const auto declared = std::ranges::find_if(
            declarations, [&](const Declaration& each) { return each.scope == i && each.name == name; });
        if (declared == declarations.end() || declared->position < position) {
            const bool mayBeLeftOut =
                declared != declarations.end() && std::ranges::any_of(jumps, [&](const Jump& jump) {
                    return jump.from < declared->position && declared->position < jump.to &&
                           jump.to <= position;
                });
            found = {scope.firstPlace + static_cast<std::uint32_t>(variable - scope.variables.begin()),
                     objects, !mayBeLeftOut};
            return true;
        }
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
        if (!names[position - entry])
            body->otherNames.push_back(name);
    }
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
    return body->places <= 0xFFFF && FindAll();
}

// ---- Steps. Each is a copy of the program's, but for those that have to do with the function's own
// variables and scopes.

void BodyNumbering::Write() {
    body->ownSteps.resize(end - entry);
    besides.resize(end - entry);
    // Distances are the same in both, so this is where the program's first step would lie.
    body->steps = reinterpret_cast<const ScriptStep*>(
        reinterpret_cast<std::uintptr_t>(body->ownSteps.data()) - entry * sizeof(ScriptStep));
    for (std::uint32_t position = entry; position < end; ++position)
        if (ScopeAt(position) != None)
            Number(position);
    // Those that only calculate leave nobody the time to look at the scopes, so they pass over their ends.
    for (ScriptStep& step : body->ownSteps) {
        if (step.kind < Kind::LoopWhileOwn || step.kind > Kind::NewFromTimesOwn)
            continue;
        while (OwnStep(PositionOf(step.next)).kind == Kind::Skip)
            step.next = OwnStep(PositionOf(step.next)).next;
        const ScriptStep& next = OwnStep(PositionOf(step.next));
        if (step.kind == Kind::SetToPlusConstant && step.name == step.mode &&
            next.kind == Kind::LoopWhileOwn && next.name == step.name)
            step.kind = Kind::CountWhileOwn;
    }
    for (std::uint32_t position = entry; position < end; ++position)
        if (ScriptStep& step = OwnStep(position); step.kind >= Kind::WithOwn && step.kind <= Kind::CloseOwn) {
            step.following = StepAt(body->steps, step.next);
            step.next = besides[position - entry];
        }
}

// The variable alone; what is done with its value follows.
void BodyNumbering::NumberLoad(ScriptStep& step, std::uint32_t position) {
    const Found* found = FoundAt(position);
    step.next = step.second;
    if (!found) {
        step.kind = Kind::LoadNamed;
        return;
    }
    step.kind = found->objects > 0 ? Kind::LoadOwnBehind : Kind::LoadOwn;
    step.mode = static_cast<std::uint16_t>(found->objects);
    step.name = found->place;
}

// A step that stands for several with one variable or two: it stays one where all of them are the function's
// own, or none. Else each part has its own.
void BodyNumbering::NumberCalculation(ScriptStep& step, std::uint32_t position) {
    const std::uint32_t second = PositionOf(step.second), third = PositionOf(steps[second].next);
    const bool own = IsOwn(position);
    const bool twoNames =
        steps[second].kind == Kind::WithNamed || steps[second].kind == Kind::JumpUnlessNamed;
    if (FoundAt(position) && !own)
        return NumberLoad(step, position);
    if (twoNames && (own ? !IsOwn(second) : FoundAt(second) != nullptr))
        return NumberLoad(step, position);

    switch (step.kind) {
    case Kind::AssignNamedWithConstant:
    case Kind::AssignNamedWithNamed:
    case Kind::DeclareNamedWithConstant:
    case Kind::DeclareNamedWithNamed:
        if (!own && !FoundAt(third))
            return;
        if (own && IsOwn(third) && FoundAt(third)->isDeclared && SetTo(step, position))
            return;
        step.next = steps[second].next;
        step.kind = twoNames ? Kind::NamedWithNamed : Kind::NamedWithConstant;
        break;
    default:
        break;
    }
    if (!own)
        return;
    step.name = FoundAt(position)->place;
    if (twoNames)
        besides[position - entry] = FoundAt(second)->place;
    step.kind = step.kind == Kind::NamedWithConstant         ? Kind::OwnWithConstant
                : step.kind == Kind::NamedWithNamed          ? Kind::OwnWithOwn
                : step.kind == Kind::NamedJumpUnlessConstant ? Kind::OwnJumpUnlessConstant
                                                             : Kind::OwnJumpUnlessOwn;
}

// The frequent calculations whose operands and result are all the function's own.
bool BodyNumbering::SetTo(ScriptStep& step, std::uint32_t position) {
    const std::uint32_t second = PositionOf(step.second), third = PositionOf(steps[second].next);
    const bool twoNames = steps[second].kind == Kind::WithNamed;
    const bool isNew = steps[third].kind == Kind::DeclareNamed && !IsRepeated(third);
    switch (static_cast<ScriptWord>(step.mode)) {
    case ScriptWord::Add:
        step.kind = isNew ? Kind::NewFromPlusConstant : Kind::SetToPlusConstant;
        break;
    case ScriptWord::Subtract:
        step.kind = isNew ? Kind::NewFromMinusConstant : Kind::SetToMinusConstant;
        break;
    case ScriptWord::Multiply:
        step.kind = isNew ? Kind::NewFromTimesConstant : Kind::SetToTimesConstant;
        break;
    default:
        return false;
    }
    if (twoNames)
        step.kind = static_cast<Kind>(static_cast<int>(step.kind) + static_cast<int>(Kind::SetToPlusOwn) -
                                      static_cast<int>(Kind::SetToPlusConstant));
    step.name = FoundAt(position)->place;
    step.mode = static_cast<std::uint16_t>(FoundAt(third)->place);
    if (twoNames)
        besides[position - entry] = FoundAt(second)->place;
    return true;
}

// Several blocks that end together have their places side by side.
void BodyNumbering::CloseScopes(ScriptStep& step, std::uint32_t position) {
    const NumberedBody::Scope& innermost = InnermostAt(position);
    if (innermost.isObject) {
        step.kind = Kind::PopScope;
        return;
    }
    std::uint32_t first = innermost.firstPlace;
    const std::uint32_t count = step.kind == Kind::PopScopes ? step.mode : 1;
    std::uint32_t scope = ScopeAt(position);
    for (std::uint32_t i = 0; i < count; ++i, scope = body->scopes[scope].outer) {
        if (body->scopes[scope].isObject) {
            step.next = step.second;
            first = innermost.firstPlace;
            break;
        }
        first = body->scopes[scope].firstPlace;
    }
    step.mode = static_cast<std::uint16_t>(innermost.variables.size());
    step.name = innermost.firstPlace + step.mode;
    besides[position - entry] = step.name - first;
    step.kind = step.name > first ? Kind::CloseOwn : Kind::Skip;
}

void BodyNumbering::Number(std::uint32_t position) {
    ScriptStep& step = OwnStep(position) = steps[position];
    const Found* found = FoundAt(position);
    const auto choose = [&](Kind own, const Found* variable) {
        if (!variable)
            return;
        step.kind = own;
        step.name = variable->place;
        step.mode = static_cast<std::uint16_t>(variable->objects);
    };
    const auto chooseOrSplit = [&](Kind own) {
        if (found && found->objects > 0)
            NumberLoad(step, position);
        else if (found) {
            step.kind = own;
            step.name = found->place;
        }
    };
    const auto chooseField = [&](Kind own) { // of the variable that is next
        const std::uint32_t object = PositionOf(step.second);
        if (FoundAt(object))
            step.kind = IsOwn(object) ? own : Kind::PushString;
    };

    switch (step.kind) {
    case Kind::PushScope:
    case Kind::PushScopeAndConstant:
    case Kind::PushScopeAndNamed:
        step.kind = Kind::Skip;
        break;
    case Kind::PopScope:
    case Kind::PopScopes:
        CloseScopes(step, position);
        break;
    case Kind::Return:
        step.kind = IsInObject(position) ? Kind::ToNames : Kind::ReturnOwn;
        step.name = InnermostAt(position).firstPlace +
                    static_cast<std::uint32_t>(InnermostAt(position).variables.size());
        break;

    case Kind::LoadNamed:
    case Kind::ChangeNamed:
    case Kind::CallNamed:
    case Kind::CallNamedWithOne:
        if (found)
            NumberLoad(step, position);
        break;
    case Kind::AssignNamed:
        choose(found && found->objects > 0 ? Kind::AssignOwnBehind : Kind::AssignOwn, found);
        break;
    case Kind::DeclareNamed:
        choose(Kind::DeclareOwn, found);
        break;
    case Kind::IsSet:
        choose(found && found->objects > 0 ? Kind::ToNames : Kind::IsSetOwn, found);
        break;
    case Kind::RefNamed:
        choose(Kind::ToNames, found);
        break;
    case Kind::LoadVar: // these stand behind the steps that do their work
    case Kind::LoadVarRef:
        step.kind = Kind::ToNames;
        break;
    case Kind::DeclareVar:
        if (!InnermostAt(position).isObject)
            step.kind = Kind::ToNames;
        break;

    case Kind::MemberOfNamed:
        chooseOrSplit(Kind::MemberOfOwn);
        break;
    case Kind::AssignMemberOfNamed:
        chooseOrSplit(Kind::AssignMemberOfOwn);
        break;
    case Kind::FieldOfNamed:
        chooseField(Kind::FieldOfOwn);
        break;
    case Kind::EnterMemberOfNamed:
        chooseField(Kind::EnterMemberOfOwn);
        break;
    case Kind::AssignFieldOfNamed:
        chooseField(Kind::AssignFieldOfOwn);
        break;
    case Kind::WithNamed:
        chooseOrSplit(Kind::WithOwn);
        break;
    case Kind::JumpUnlessNamed:
        chooseOrSplit(Kind::JumpUnlessOwn);
        break;
    case Kind::LoopWhileNamed:
        if (const std::uint32_t condition = PositionOf(step.target); IsOwn(condition)) {
            step = steps[condition]; // which is done here at once, and there when the loop ends
            NumberCalculation(step, condition);
            step.kind = Kind::LoopWhileOwn;
            step.second = condition * sizeof(ScriptStep);
            besides[position - entry] = steps[condition].second; // which has the constant
        } else if (FoundAt(condition)) {
            step.kind = Kind::Loop;
        }
        break;

    case Kind::NamedWithConstant:
    case Kind::NamedWithNamed:
    case Kind::NamedJumpUnlessConstant:
    case Kind::NamedJumpUnlessNamed:
    case Kind::AssignNamedWithConstant:
    case Kind::AssignNamedWithNamed:
    case Kind::DeclareNamedWithConstant:
    case Kind::DeclareNamedWithNamed:
        NumberCalculation(step, position);
        break;
    default:
        break;
    }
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
    if (lastCaller != caller.number) {
        lastCaller = caller.number;
        askedLastCaller = std::ranges::any_of(caller.scopes, [this](const Scope& scope) {
            return std::ranges::any_of(scope.variables, [this](const Variable& variable) {
                return std::ranges::count(otherNames, variable.name) > 0;
            });
        });
    }
    return askedLastCaller;
}
