#include "engine/script/names.h"
#include "engine/script/numbered_body.h"
#include "engine/script/run_guard.h"
#include "engine/script/steps.h"
#include "engine/script/vm.h"

#include <algorithm>
#include <cmath>

namespace {

using Kind = N5cResource::Kind;

// The frequent operators; false for what CalculateNumbers must look at.
[[gnu::always_inline]] inline bool Calculate(std::uint32_t word, double a, double b, double& result) {
    switch (static_cast<ScriptWord>(word)) {
    case ScriptWord::Add:
        result = a + b;
        return true;
    case ScriptWord::Subtract:
        result = a - b;
        return true;
    case ScriptWord::Multiply:
        result = a * b;
        return true;
    default:
        double other; // so that the result of the others needs no place in memory
        if (CalculateNumbers(static_cast<ScriptWord>(word), a, b, other) != ScriptResult::Success)
            return false;
        result = other;
        return true;
    }
}

[[gnu::always_inline]] inline bool Compare(std::uint32_t word, double a, double b) {
    switch (static_cast<ScriptWord>(word)) {
    case ScriptWord::Equal:
        return a == b;
    case ScriptWord::Greater:
        return a > b;
    case ScriptWord::Less:
        return a < b;
    case ScriptWord::LessOrEqual:
        return a <= b;
    default:
        return a >= b;
    }
}

// What a variable keeps of a value from the stack: not the place that a native gave, but what is there.
[[gnu::always_inline]] inline ScriptValue Settle(ScriptValue value) {
    if (!value.IsObject()) [[likely]]
        return value;
    const Kind kind = value.Object()->GetKind();
    if (kind != Kind::Other && kind != Kind::Reference && kind != Kind::Number)
        return value;
    const ScriptValue settled = value.Settled();
    if (!settled.IsSame(value)) {
        settled.Hold();
        value.Release();
    }
    return settled;
}

// Lets a value from the stack go in the end, whatever happens.
struct Keeper {
    explicit Keeper(ScriptValue value)
        : value(value) {}
    ~Keeper() { value.Release(); }
    const ScriptValue value;
};

// A single argument that may stand for several, or for none.
inline bool MayBeList(ScriptValue value) {
    return value.IsPlainNil() || value.Is(Kind::List) || value.Is(Kind::Other) || value.Is(Kind::Reference);
}

N5cFunction::Body* PlainBody(ScriptValue callee, std::uint32_t arguments) {
    return callee.Is(Kind::Function) ? callee.As<N5cFunction>()->GetPlainBody(arguments) : nullptr;
}

// Null unless that is all there is to the call.
N5cNumberNative NumberNative(ScriptValue callee, ScriptValue argument) {
    return callee.Is(Kind::Native) && argument.IsNumber() ? callee.As<N5cAPIFunction>()->ofNumber : nullptr;
}

// Where the step found the member last time, or where it is now.
inline std::uint32_t FindMember(const N5cTable& table, const ScriptStep& step) {
    const ScriptValue key(step.constant);
    if (table.HasAt(step.hint, key)) [[likely]]
        return step.hint;
    const std::uint32_t position = table.IndexOf(key);
    const_cast<ScriptStep&>(step).hint = position;
    return position;
}

// The table that has the member, and where; null for all that takes a closer look.
[[gnu::always_inline]] inline N5cTable* FindField(ScriptValue object, const ScriptStep& step,
                                                  std::uint32_t& position) {
    if (!object.Is(Kind::Table))
        return nullptr;
    position = FindMember(*object.As<N5cTable>(), step);
    return position == N5cTable::Missing ? nullptr : object.As<N5cTable>();
}

// Of a variable that may not be there.
ScriptValue Read(const ScriptValue* variable) { return variable ? *variable : ScriptValue::Nothing(); }

} // namespace

// Damaged code may take more than it has put there.
void N5cVM::Need(std::uint32_t count) const {
    if (top - floor < static_cast<std::ptrdiff_t>(count))
        throw N5cException("damaged script");
}

// Whether it can be called without another look: it has been, and asks for no variable that has no name yet.
[[gnu::always_inline]] inline bool N5cVM::IsReady(const N5cFunction::Body& body) const {
    return body.preparedFor == localNameCount && !frames.IsFull() &&
           body.places <= static_cast<std::size_t>(readyLocals - nextLocals) && !(body.asksCallers && locals);
}

// What an operator gives for any two values, held. The operands stay where they are.
ScriptValue N5cVM::Operate(ScriptWord word, ScriptValue left, ScriptValue right) const {
    if (left.IsNumber() && right.IsNumber()) {
        double number = 0;
        ThrowError(CalculateNumbers(word, left.Number(), right.Number(), number));
        return number;
    }
    N5cHandle result;
    ThrowError(left.Handle()->BinaryOp(word, right.Handle().Get(), result));
    return ScriptValue::Take(std::move(result));
}

// Each step ends with a jump of its own to the next one, which the processor foretells better than a shared
// one.
void N5cVM::Interpret() {
    static void* kinds[static_cast<std::size_t>(ScriptStepKind::Count)];
    if (!kinds[0]) {
        std::fill(std::begin(kinds), std::end(kinds), &&Refuse);
#define SCRIPT_LABEL(word, name, operands, stack) kinds[word] = &&name;
        SCRIPT_INSTRUCTIONS(SCRIPT_LABEL)
#undef SCRIPT_LABEL
#define SCRIPT_LABEL(name) kinds[static_cast<std::size_t>(ScriptStepKind::name)] = &&name;
        SCRIPT_SEQUENCES(SCRIPT_LABEL)
#undef SCRIPT_LABEL
    }

    // Hoisted into local variables: they are used by every step. The members are brought up to date (SAVE)
    // before anything that may throw, call natives or change the stacks, and read back (LOAD) after it.
    ScriptValue* sp = top;
    ScriptValue* own = locals;
    const ScriptStep* step = next;
    ScriptValue* const base = floor;
    ScriptValue* const limit = values.get() + ValueLimit - 8;
    const std::uint32_t clearing = clearings;
    std::uint32_t rounds = EndlessCheck; // of loops, and calls

#define SAVE() (top = sp, current = step, next = StepAt(steps, step->next))
#define LOAD() (sp = top, own = locals, step = next)
#define DISPATCH() goto* kinds[static_cast<std::size_t>(step->kind)]
#define GO(distance)                                                                                         \
    {                                                                                                        \
        step = StepAt(steps, distance);                                                                      \
        DISPATCH();                                                                                          \
    }
#define NEXT() GO(step->next)
// For steps with own variables that have called nobody who could have given them names.
#define FOLLOW()                                                                                             \
    {                                                                                                        \
        step = step->following;                                                                              \
        DISPATCH();                                                                                          \
    }
// For steps with objects of C++ that must end first, which those jumps don't see to.
#define LEAVE() goto Done
#define NEED(count)                                                                                          \
    if (sp - base < (count)) [[unlikely]]                                                                    \
        goto Refuse;
#define PUSH(value)                                                                                          \
    {                                                                                                        \
        const ScriptValue pushed = (value);                                                                  \
        if (sp >= limit) [[unlikely]]                                                                        \
            goto Overflow;                                                                                   \
        *sp++ = pushed;                                                                                      \
    }
// What dies may run scripts, and even clear the machine.
#define DROP(value)                                                                                          \
    {                                                                                                        \
        const ScriptValue dropped = (value);                                                                 \
        if (dropped.IsObject()) {                                                                            \
            SAVE();                                                                                          \
            dropped.Release();                                                                               \
            if (clearing != clearings) [[unlikely]]                                                          \
                return;                                                                                      \
        }                                                                                                    \
    }
// Where a variable's member is: a table and a position. What has none goes by the member's name.
#define FIND_FIELD(variable)                                                                                 \
    std::uint32_t position;                                                                                  \
    N5cTable* const table = FindField(variable, *step, position);                                            \
    if (!table) [[unlikely]]                                                                                 \
    goto PushText
#define ROUND()                                                                                              \
    if (--rounds == 0) [[unlikely]] {                                                                        \
        SAVE();                                                                                              \
        CheckEndless();                                                                                      \
        rounds = EndlessCheck;                                                                               \
    }

#define SETTLE(begin, end)                                                                                   \
    for (ScriptValue* argument = (begin); argument < (end); ++argument)                                      \
        if (argument->IsObject()) {                                                                          \
            SAVE();                                                                                          \
            *argument = Settle(*argument);                                                                   \
        }
// The call takes the callee over. Its arguments go to their places afterwards.
#define ENTER(callee, body)                                                                                  \
    {                                                                                                        \
        frames.AddToRest(                                                                                    \
            {callee, block, steps, locals, sp, step->next, scopes.Count(), false, Leaves::Value});           \
        block = (body).block.Get();                                                                          \
        if (block->names > scopes.KnownNames()) [[unlikely]]                                                 \
            scopes.LearnNames();                                                                             \
        own = locals = nextLocals;                                                                           \
        nextLocals += (body).places;                                                                         \
        steps = (body).steps;                                                                                \
        step = (body).first;                                                                                 \
    }

    // What two operands that are there as numbers give; false for all that takes a closer look.
    const auto withConstant = [this](const ScriptStep* step, const ScriptStep* second, double& result)
        __attribute__((always_inline)) {
        const ScriptValue* left = scopes.Place(step->name);
        return left && left->IsNumber() && Calculate(step->mode, left->Number(), second->number, result);
    };
    const auto withNamed = [this](const ScriptStep* step, const ScriptStep* second, double& result)
        __attribute__((always_inline)) {
        const ScriptValue *left = scopes.Place(step->name), *right = scopes.Place(second->name);
        return left && right && left->IsNumber() && right->IsNumber() &&
               Calculate(step->mode, left->Number(), right->Number(), result);
    };

    DISPATCH();

Nop:
Skip:
Done:
    NEXT();

End:
    SAVE();
    return;

Loop:
    ROUND();
Jump:
Elsewhere:
    GO(step->target);

JumpIfFalse : {
    NEED(1);
    const ScriptValue condition = *--sp;
    SAVE();
    const bool holds = condition.IsTrue();
    DROP(condition);
    GO(holds ? step->next : step->target);
}

LoopIfTrue:
    ROUND();
JumpIfTrue : {
    NEED(1);
    const ScriptValue condition = *--sp;
    SAVE();
    const bool holds = condition.IsTrue();
    DROP(condition);
    GO(holds ? step->target : step->next);
}

JumpUnless : {
    NEED(2);
    const ScriptValue left = sp[-2], right = sp[-1];
    bool holds;
    if (left.IsNumber() && right.IsNumber()) [[likely]] {
        holds = Compare(step->mode, left.Number(), right.Number());
    } else {
        SAVE();
        const ScriptValue result = Operate(static_cast<ScriptWord>(step->mode), left, right);
        holds = result.IsTrue();
        result.Release();
    }
    DROP(*--sp);
    DROP(*--sp);
    GO(holds ? step->next : step->target);
}

JumpUnlessConstant : {
    NEED(1);
    const ScriptValue left = sp[-1];
    bool holds;
    if (left.IsNumber()) [[likely]] {
        holds = Compare(step->mode, left.Number(), step->number);
    } else {
        SAVE();
        const ScriptValue result = Operate(static_cast<ScriptWord>(step->mode), left, step->number);
        holds = result.IsTrue();
        result.Release();
    }
    DROP(*--sp);
    GO(holds ? step->next : step->target);
}

JumpUnlessNamed : {
    NEED(1);
    const ScriptValue* right = scopes.Place(step->name);
    if (!right || !right->IsNumber() || !sp[-1].IsNumber())
        goto LoadNamed;
    const bool holds = Compare(step->mode, (--sp)->Number(), right->Number());
    if (holds)
        NEXT();
    GO(StepAt(steps, step->second)->target);
}

LoopWhileNamed:
    ROUND();
    step = StepAt(steps, step->target);
NamedJumpUnlessConstant : {
    const ScriptValue* left = scopes.Place(step->name);
    if (!left || !left->IsNumber())
        goto LoadNamed;
    const ScriptStep* second = StepAt(steps, step->second);
    if (Compare(step->mode, left->Number(), second->number))
        NEXT();
    GO(second->target);
}

JumpUnlessOwn : {
    NEED(1);
    const ScriptValue right = own[step->name];
    if (!right.IsNumber() || !sp[-1].IsNumber())
        goto LoadOwn;
    const bool holds = Compare(step->mode, (--sp)->Number(), right.Number());
    if (holds)
        FOLLOW();
    GO(StepAt(steps, step->second)->target);
}

LoopWhileOwn: // when it doesn't hold, the condition itself has another look
    ROUND();
    if (Compare(step->mode, own[step->name].Number(), StepAt(steps, step->next)->number))
        FOLLOW();
    GO(step->second);

OwnJumpUnlessConstant:
    if (Compare(step->mode, own[step->name].Number(), StepAt(steps, step->second)->number))
        FOLLOW();
    if (!own[step->name].IsNumber()) [[unlikely]]
        goto LoadOwn;
    GO(StepAt(steps, step->second)->target);

OwnJumpUnlessOwn : {
    const ScriptStep* second = StepAt(steps, step->second);
    const ScriptValue left = own[step->name], right = own[second->name];
    if (!left.IsNumber() || !right.IsNumber())
        goto LoadOwn;
    const bool holds = Compare(step->mode, left.Number(), right.Number());
    if (holds)
        FOLLOW();
    GO(StepAt(steps, second->second)->target);
}

NamedJumpUnlessNamed : {
    const ScriptStep* second = StepAt(steps, step->second);
    const ScriptValue *left = scopes.Place(step->name), *right = scopes.Place(second->name);
    if (!left || !right || !left->IsNumber() || !right->IsNumber())
        goto LoadNamed;
    const bool holds = Compare(step->mode, left->Number(), right->Number());
    if (holds)
        NEXT();
    GO(StepAt(steps, second->second)->target);
}

    // ---- Scopes

PushScope:
    scopes.Open();
    NEXT();

OpenTable:
    scopes.Enter(new N5cTable, false);
    NEXT();

PopScope:
    if (scopes.Count() > lowestScope && scopes.CloseInnermost()) [[likely]]
        GO(step->second);
    SAVE();
    PopScope();
    if (clearing != clearings) [[unlikely]]
        return;
    GO(step->second);

CloseOwn : {
    ScriptValue* place = own + step->name;
    std::uint32_t left = step->count;
    do {
        if ((--place)->IsObject()) [[unlikely]]
            goto CloseOneByOne;
        *place = ScriptValue::Nothing();
    } while (--left > 0);
    FOLLOW();
}

    // Only the innermost scope. What dies may have given the call names: then that scope is still open.
CloseOneByOne : {
    ScriptValue* place = own + step->name;
    for (const ScriptValue* first = place - step->mode; place > first;) {
        const ScriptValue value = std::exchange(*--place, ScriptValue::Nothing());
        DROP(value);
        if (!locals) [[unlikely]]
            GO(DistanceOf(current));
    }
    GO(step->second);
}

PopScopes:
    if (scopes.Count() >= lowestScope + step->mode && scopes.ClosePlain(step->mode)) [[likely]]
        NEXT();
    goto PopScope;

ScopeToValue : {
    N5cResource* scope = &scopes.Innermost();
    scope->AddRef();
    PUSH(ScriptValue(scope));
    SAVE();
    PopScope();
    NEXT();
}

ValueToScope:
    NEED(1);
    --sp;
    scopes.Enter(sp->IsObject() ? sp->Object() : sp->Handle().Detach(), true);
    NEXT();

    // ---- Operators

Negate : {
    NEED(1);
    if (sp[-1].IsNumber()) {
        sp[-1] = -sp[-1].Number();
        LEAVE();
    }
    SAVE();
    N5cHandle result;
    ThrowError(sp[-1].Handle()->BinaryOp(ScriptWord::Negate, nullptr, result));
    DROP(std::exchange(sp[-1], ScriptValue::Take(std::move(result))));
    LEAVE();
}

Not : {
    NEED(1);
    const double result = !sp[-1].IsTrue();
    DROP(std::exchange(sp[-1], result));
    NEXT();
}

Equal:
Subtract:
Add:
Divide:
Multiply:
Greater:
Less:
LessOrEqual:
GreaterOrEqual:
IntegerDivide:
Remainder : {
    NEED(2);
    const ScriptValue left = sp[-2], right = sp[-1];
    double number;
    if (left.IsNumber() && right.IsNumber() &&
        Calculate(static_cast<std::uint32_t>(step->kind), left.Number(), right.Number(), number)) [[likely]] {
        --sp;
        sp[-1] = number;
        NEXT();
    }
    SAVE();
    const ScriptValue result = Operate(static_cast<ScriptWord>(step->kind), left, right);
    --sp;
    sp[-1] = result;
    DROP(right);
    DROP(left);
    NEXT();
}

WithConstant : {
    NEED(1);
    const ScriptValue left = sp[-1];
    double number;
    if (left.IsNumber() && Calculate(step->mode, left.Number(), step->number, number)) [[likely]] {
        sp[-1] = number;
        NEXT();
    }
    SAVE();
    sp[-1] = Operate(static_cast<ScriptWord>(step->mode), left, step->number);
    DROP(left);
    NEXT();
}

WithNamed : {
    NEED(1);
    const ScriptValue* right = scopes.Place(step->name);
    double number;
    if (!right || !right->IsNumber() || !sp[-1].IsNumber() ||
        !Calculate(step->mode, sp[-1].Number(), right->Number(), number))
        goto LoadNamed;
    sp[-1] = number;
    NEXT();
}

NamedWithConstant : {
    double number;
    if (!withConstant(step, StepAt(steps, step->second), number))
        goto LoadNamed;
    PUSH(number);
    NEXT();
}

NamedWithNamed : {
    double number;
    if (!withNamed(step, StepAt(steps, step->second), number))
        goto LoadNamed;
    PUSH(number);
    NEXT();
}

AssignNamedWithConstant : {
    const ScriptStep* second = StepAt(steps, step->second);
    double number;
    if (!withConstant(step, second, number))
        goto LoadNamed;
    const ScriptStep* third = StepAt(steps, second->next);
    ScriptValue* variable = scopes.Place(third->name);
    if (variable && !variable->IsObject()) [[likely]] {
        *variable = number;
        NEXT();
    }
    PUSH(number);
    step = third;
    goto AssignNamed;
}

AssignNamedWithNamed : {
    const ScriptStep* second = StepAt(steps, step->second);
    double number;
    if (!withNamed(step, second, number))
        goto LoadNamed;
    const ScriptStep* third = StepAt(steps, second->next);
    ScriptValue* variable = scopes.Place(third->name);
    if (variable && !variable->IsObject()) [[likely]] {
        *variable = number;
        NEXT();
    }
    PUSH(number);
    step = third;
    goto AssignNamed;
}

OwnWithConstant : {
    const ScriptValue left = own[step->name];
    double number;
    if (!left.IsNumber() ||
        !Calculate(step->mode, left.Number(), StepAt(steps, step->second)->number, number))
        goto LoadOwn;
    PUSH(number);
    FOLLOW();
}

OwnWithOwn : {
    const ScriptValue left = own[step->name], right = own[step->right];
    double number;
    if (!left.IsNumber() || !right.IsNumber() ||
        !Calculate(step->mode, left.Number(), right.Number(), number))
        goto LoadOwn;
    PUSH(number);
    FOLLOW();
}

WithOwn : {
    NEED(1);
    const ScriptValue right = own[step->name];
    double number;
    if (!right.IsNumber() || !sp[-1].IsNumber() ||
        !Calculate(step->mode, sp[-1].Number(), right.Number(), number))
        goto LoadOwn;
    sp[-1] = number;
    FOLLOW();
}

// Whatever is no number makes a result that is none, so only that one is tested. The place of a new variable
// holds nothing yet.
#define TO_OWN(kind, operation, suffix, other)                                                               \
    SetTo##kind##suffix : {                                                                                  \
        const double result = own[step->name].Number() operation(other);                                     \
        if (std::isnan(result) || own[step->mode].IsObject()) [[unlikely]]                                   \
            goto LoadOwn;                                                                                    \
        own[step->mode] = result;                                                                            \
        FOLLOW();                                                                                            \
    }                                                                                                        \
    NewFrom##kind##suffix : {                                                                                \
        const double result = own[step->name].Number() operation(other);                                     \
        if (std::isnan(result)) [[unlikely]]                                                                 \
            goto LoadOwn;                                                                                    \
        own[step->mode] = result;                                                                            \
        FOLLOW();                                                                                            \
    }
#define BOTH_TO_OWN(kind, operation)                                                                         \
    TO_OWN(kind, operation, Constant, StepAt(steps, step->second)->number)                                   \
    TO_OWN(kind, operation, Own, own[step->right].Number())
    BOTH_TO_OWN(Plus, +)
    BOTH_TO_OWN(Minus, -)
    BOTH_TO_OWN(Times, *)
#undef BOTH_TO_OWN
#undef TO_OWN

CountWhileOwn : {
    const double result = own[step->name].Number() + StepAt(steps, step->second)->number;
    if (std::isnan(result)) [[unlikely]]
        goto LoadOwn;
    own[step->name] = result;
    step = step->following;
    ROUND();
    if (Compare(step->mode, result, StepAt(steps, step->next)->number))
        FOLLOW();
    GO(step->second);
}

PushScopeAndConstant : {
    const ScriptStep* first = StepAt(steps, step->next);
    const ScriptStep* second = StepAt(steps, first->second);
    scopes.Open();
    double number;
    if (!withConstant(first, second, number)) {
        step = first;
        goto LoadNamed;
    }
    scopes.Add(StepAt(steps, second->next)->name, number, StepAt(steps, second->next)->mode != Nonstorable);
    GO(first->next);
}

DeclareNamedWithConstant : {
    const ScriptStep* second = StepAt(steps, step->second);
    double number;
    if (!withConstant(step, second, number))
        goto LoadNamed;
    PUSH(number);
    step = StepAt(steps, second->next);
    goto DeclareNamed;
}

PushScopeAndNamed : {
    const ScriptStep* first = StepAt(steps, step->next);
    const ScriptStep* second = StepAt(steps, first->second);
    scopes.Open();
    double number;
    if (!withNamed(first, second, number)) {
        step = first;
        goto LoadNamed;
    }
    scopes.Add(StepAt(steps, second->next)->name, number, StepAt(steps, second->next)->mode != Nonstorable);
    GO(first->next);
}

DeclareNamedWithNamed : {
    const ScriptStep* second = StepAt(steps, step->second);
    double number;
    if (!withNamed(step, second, number))
        goto LoadNamed;
    PUSH(number);
    step = StepAt(steps, second->next);
    goto DeclareNamed;
}

Cons : {
    NEED(2);
    SAVE();
    N5cHandle tail;
    ThrowError(sp[-2].Handle()->ToList(tail));
    const ScriptValue old = sp[-2];
    sp[-2] = ScriptValue(new N5cList(sp[-1], std::move(tail)));
    --sp;
    DROP(old);
    LEAVE();
}

ForEachNext : {
    NEED(2);
    const ScriptValue collection = sp[-2];
    if (sp[-1].IsNumber() && collection.Is(Kind::Table)) [[likely]] {
        auto& table = *collection.As<N5cTable>();
        const double number = sp[-1].Number();
        if (number >= 0 && number < table.Count()) {
            const auto position = static_cast<std::uint32_t>(number);
            sp[-2] = Held(table.Read(position));
            sp[-1] = Held(table.Key(position));
            PUSH(std::floor(number) + 1);
            DROP(collection);
            NEXT();
        }
    } else {
        SAVE();
        const N5cHandle members = collection.Handle();
        double number = 0;
        ThrowError(sp[-1].Handle()->ToNumber(number));
        if (number >= 0 && number < members->Count()) {
            N5cHandle key, value;
            ThrowError(members->GetAt(static_cast<std::uint32_t>(number), key, value));
            DROP(*--sp);
            DROP(*--sp);
            *sp++ = ScriptValue::Take(std::move(value));
            *sp++ = ScriptValue::Take(std::move(key));
            PUSH(std::floor(number) + 1);
            LEAVE();
        }
    }
    DROP(*--sp);
    DROP(*--sp);
    GO(step->target);
}

CaseTest : {
    NEED(2);
    SAVE();
    const ScriptValue result = Operate(ScriptWord::Equal, sp[-2], sp[-1]);
    DROP(*--sp);
    if (result.IsTrue())
        DROP(*--sp);
    PUSH(result);
    NEXT();
}

    // ---- Calls

    // What isn't ready, or no such function, goes through its parts.
CallNamedWithOne : {
    NEED(1);
    const ScriptValue *callee = scopes.Place(step->name), argument = sp[-1];
    const N5cFunction::Body* const body = callee ? PlainBody(*callee, 1) : nullptr;
    if (const N5cNumberNative native = callee && !body ? NumberNative(*callee, argument) : nullptr) {
        sp[-1] = ScriptValue::FromNative(native(argument.Number()));
        NEXT();
    }
    if (!body || MayBeList(argument) || !IsReady(*body)) [[unlikely]]
        goto LoadNamed;
    ROUND();
    callee->Object()->AddRef();
    --sp;
    ENTER(callee->Object(), *body);
    own[0] = argument;
    DISPATCH();
}

CallNamed : {
    const std::uint32_t count = step->mode;
    NEED(count);
    const ScriptValue* callee = scopes.Place(step->name);
    const N5cFunction::Body* const body = callee ? PlainBody(*callee, count) : nullptr;
    if (!body || !IsReady(*body)) [[unlikely]]
        goto LoadNamed;
    ROUND();
    SETTLE(sp - count, sp);
    callee->Object()->AddRef();
    sp -= count;
    ENTER(callee->Object(), *body);
    for (std::uint32_t i = 0; i < count; ++i)
        own[i] = sp[count - 1 - i];
    DISPATCH();
}

Call : {
    NEED(2);
    const ScriptValue callee = sp[-1], argument = sp[-2];
    N5cFunction::Body* const body = PlainBody(callee, 1);
    if (!body || MayBeList(argument) || frames.IsFull()) [[unlikely]] {
        SAVE();
        CallValues(1, true);
        goto Called;
    }
    ROUND();
    if (!IsReady(*body)) [[unlikely]] {
        --sp;
        SAVE();
        EnterPlain(callee.Object(), *body, 1);
        goto Called;
    }
    sp -= 2;
    ENTER(callee.Object(), *body);
    own[0] = argument;
    DISPATCH();
}

CallWith : {
    const std::uint32_t count = step->mode;
    NEED(count + 1);
    const ScriptValue callee = sp[-1];
    N5cFunction::Body* const body = PlainBody(callee, count);
    if (!body || frames.IsFull()) [[unlikely]] {
        SAVE();
        CallValues(count, false);
        goto Called;
    }
    ROUND();
    SETTLE(sp - 1 - count, sp - 1);
    if (!IsReady(*body)) [[unlikely]] {
        --sp;
        SAVE();
        EnterPlain(callee.Object(), *body, count);
        goto Called;
    }
    sp -= count + 1;
    ENTER(callee.Object(), *body);
    for (std::uint32_t i = 0; i < count; ++i)
        own[i] = sp[count - 1 - i];
    DISPATCH();
}

Called:
    if (clearing != clearings)
        return;
    LOAD();
    DISPATCH();

Return:
    NEED(1);
    if (frames.Count() > lowestFrame && !frames.Last().exit &&
        frames.Last().callee->GetKind() == Kind::Function) [[likely]] {
        const ScriptValue result = *--sp;
        const RetAddr frame = frames.Last();
        frames.RemoveLast();
        if (!scopes.ClosePlain(scopes.Count() - frame.scopes)) {
            SAVE();
            scopes.CloseTo(frame.scopes);
        }
        if (sp > frame.values) [[unlikely]] {
            SAVE();
            PopValuesTo(frame.values);
            sp = top;
        }
        *sp++ = result;
        block = frame.block;
        steps = block->steps.get();
        step = StepAt(steps, frame.next);
        if (frame.callee->HasOneHolder()) [[unlikely]]
            SAVE();
        frame.callee->Release();
        if (clearing != clearings) [[unlikely]]
            return;
        DISPATCH();
    }
    SAVE();
    if (LeaveCall(true))
        return;
    LOAD();
    DISPATCH();

ReturnOwn : {
    NEED(1);
    const ScriptValue result = *--sp;
    for (ScriptValue* place = own + step->name; place > own;) {
        const ScriptValue value = std::exchange(*--place, ScriptValue::Nothing());
        if (!value.IsObject()) [[likely]]
            continue;
        DROP(value);
        if (!locals) [[unlikely]] { // what died wanted names
            *sp++ = result;
            GO(DistanceOf(current));
        }
    }
    const RetAddr& frame = frames.Last();
    if (sp > frame.values) [[unlikely]] {
        SAVE();
        PopValuesTo(frame.values);
        sp = top;
        if (!locals) {
            *sp++ = result;
            GO(DistanceOf(current));
        }
    }
    *sp++ = result;
    nextLocals = own;
    own = locals = frame.locals;
    block = frame.block;
    steps = frame.steps;
    step = StepAt(steps, frame.next);
    N5cResource* const callee = frame.callee;
    frames.RemoveLast();
    if (!callee->ReleaseIfOthersHold()) [[unlikely]] {
        top = sp;
        current = next = step;
        callee->Release();
        if (clearing != clearings)
            return;
        LOAD();
    }
    DISPATCH();
}

    // The same position in the block's own steps.
ToNames:
    SAVE();
    NameLocals();
    own = nullptr;
    GO(DistanceOf(current));

Yield:
    NEED(1);
    SAVE();
    if (LeaveCall(false))
        return;
    LOAD();
    DISPATCH();

DeclareCoroutineVar : {
    NEED(2);
    sp -= 2;
    SAVE();
    StartDeclared(sp[0], sp[1]);
    goto Called;
}

NewFunction:
    PUSH(ScriptValue(new N5cFunction));
    NEXT();

    // The body begins behind the jump that follows.
AddFunctionBody : {
    SAVE();
    ScriptParameters parameters = TakeParameters();
    Need(1);
    if (!top[-1].Is(Kind::Function))
        goto Refuse;
    top[-1].As<N5cFunction>()->AddBody({std::move(parameters), CodeBlockUse(block), PositionOf(next->next)});
    sp = top;
    LEAVE();
}

NewCoroutine : {
    NEED(1);
    SAVE();
    auto* coroutine = new N5cCoroutine(sp[-1].Handle().GetString()); // an anonymous one has nil there
    DROP(std::exchange(sp[-1], ScriptValue(coroutine)));
    NEXT();
}

SetCoroutineBody : {
    SAVE();
    ScriptParameters parameters = TakeParameters();
    Need(1);
    if (!top[-1].Is(Kind::Coroutine))
        goto Refuse;
    top[-1].As<N5cCoroutine>()->SetBody(std::move(parameters), CodeBlockUse(block), PositionOf(next->next));
    sp = top;
    LEAVE();
}

ParamRequired:
ParamPattern:
ParamAny:
ParamOptional:
ParamRest:
ParamAnyRest:
    SAVE();
    MakeParameter(static_cast<ScriptWord>(step->kind));
    sp = top;
    NEXT();

    // ---- Events

AddEventHandler:
AddTrigger : {
    NEED(1);
    const N5cHandle name = (--sp)->Give();
    SAVE();
    AddHandler(step->kind == ScriptStepKind::AddTrigger ? &N5cTable::triggers : &N5cTable::eventHandlers,
               name, PositionOf(step->next));
    goto Elsewhere;
}

RemoveEventHandler:
RemoveTrigger : {
    NEED(1);
    const N5cHandle name = (--sp)->Give();
    SAVE();
    RemoveHandler(step->kind == ScriptStepKind::RemoveTrigger ? &N5cTable::triggers
                                                              : &N5cTable::eventHandlers,
                  name.GetString());
    LEAVE();
}

NextEvent : {
    NEED(1);
    N5cResource* event = NextEvent(sp[-1]);
    if (event)
        event->AddRef();
    DROP(*--sp);
    if (!event)
        GO(step->target);
    *sp++ = ScriptValue(event); // itself, even if it is a number: the next one is found by it
    NEXT();
}

MatchEventField : {
    NEED(3);
    SAVE();
    N5cHandle member, result;
    const bool matches =
        sp[-3].Handle()->GetMember(*sp[-1].Handle(), member, false) == ScriptResult::Success && member &&
        sp[-2].Handle()->BinaryOp(ScriptWord::Equal, member.Get(), result) == ScriptResult::Success &&
        result && result->IsTrue();
    DROP(*--sp);
    DROP(*--sp);
    if (!matches)
        goto Elsewhere;
    LEAVE();
}

HasEventField : {
    NEED(2);
    SAVE();
    N5cHandle member;
    const bool has = sp[-2].Handle()->GetMember(*sp[-1].Handle(), member, false) == ScriptResult::Success;
    DROP(*--sp);
    if (!has)
        goto Elsewhere;
    LEAVE();
}

PostEvent : {
    NEED(1);
    PostEvent((--sp)->Give());
    NEXT();
}

RunHandlers:
    SAVE();
    RunEventHandlers(CoroutineScopes());
    if (clearing != clearings)
        return;
    NEXT();

    // ---- Values

PushNumber:
    PUSH(step->number);
    NEXT();

FieldOfNamed : {
    FIND_FIELD(Read(scopes.Place(StepAt(steps, step->second)->name)));
    PUSH(Held(table->Read(position)));
    NEXT();
}

FieldOfOwn : {
    FIND_FIELD(own[StepAt(steps, step->second)->name]);
    PUSH(Held(table->Read(position)));
    NEXT();
}

EnterMemberOfNamed : {
    FIND_FIELD(Read(scopes.Place(StepAt(steps, step->second)->name)));
    PUSH(Held(table->Read(position)));
    table->AddRef();
    scopes.Enter(table, true);
    NEXT();
}

EnterMemberOfOwn : {
    FIND_FIELD(own[StepAt(steps, step->second)->name]);
    PUSH(Held(table->Read(position)));
    table->AddRef();
    scopes.Enter(table, true);
    NEXT();
}

AssignFieldOfNamed : {
    NEED(1);
    FIND_FIELD(Read(scopes.Place(StepAt(steps, step->second)->name)));
    const ScriptValue value = Settle(*--sp);
    SAVE();
    table->Write(position, value);
    NEXT();
}

AssignFieldOfOwn : {
    NEED(1);
    FIND_FIELD(own[StepAt(steps, step->second)->name]);
    const ScriptValue value = Settle(*--sp);
    SAVE();
    table->Write(position, value);
    NEXT();
}

PushString:
PushText:
    step->constant->AddRef();
    PUSH(ScriptValue(step->constant));
    GO(step->second);

PushEmptyList:
    PUSH(ScriptValue::Nil());
    NEXT();

Dup:
Dup2:
    NEED(1);
    PUSH(Held(sp[-1]));
    NEXT();

Pop:
    NEED(1);
    DROP(*--sp);
    NEXT();

    // ---- Variables

LoadNamed : {
    const ScriptValue* variable = scopes.Place(step->name);
    if (variable) [[likely]] {
        PUSH(Held(*variable));
    } else {
        SAVE();
        const ScriptValue value = LoadVariable(step->name, *step->constant);
        PUSH(value);
    }
    GO(step->second);
}

LoadOwnBehind:
    if (HasMember(step->mode, *step->constant))
        goto ToNames;
LoadOwn : {
    const ScriptValue value = own[step->name];
    if (value.IsNothing()) [[unlikely]] // not declared yet, or not on this way
        goto ToNames;
    PUSH(Held(value));
    GO(step->second);
}

LoadVar : {
    NEED(1);
    SAVE();
    const N5cHandle name = sp[-1].Handle();
    const ScriptValue value = LoadVariable(NumberOf(*name), *name);
    DROP(std::exchange(sp[-1], value));
    LEAVE();
}

ChangeNamed:
ChangeObject : {
    const ScriptValue* variable = scopes.Place(step->name);
    if (variable) [[likely]] {
        PUSH(Held(*variable));
    } else {
        SAVE();
        const ScriptValue value = LoadForChange(step->name, *step->constant);
        PUSH(value);
    }
    GO(step->second);
}

RefNamed : {
    SAVE();
    const ScriptValue place = ScriptValue::TakePlace(FindPlace(*step->constant, false));
    PUSH(place);
    NEXT();
}

LoadVarRef : {
    NEED(1);
    SAVE();
    const ScriptValue place = ScriptValue::TakePlace(FindPlace(*sp[-1].Handle(), false));
    DROP(std::exchange(sp[-1], place));
    NEXT();
}

AssignNamed : {
    NEED(1);
    ScriptValue* variable = scopes.Place(step->name);
    const ScriptValue value = Settle(*--sp);
    if (variable) [[likely]] {
        const ScriptValue old = std::exchange(*variable, value);
        DROP(old);
        NEXT();
    }
    SAVE();
    AssignVariable(step->name, *step->constant, value);
    NEXT();
}

AssignOwnBehind:
    if (HasMember(step->mode, *step->constant))
        goto ToNames;
AssignOwn:
    if (own[step->name].IsNothing()) [[unlikely]]
        goto ToNames;
DeclareOwn : {
    NEED(1);
    const ScriptValue value = Settle(*--sp);
    DROP(std::exchange(own[step->name], value));
    NEXT();
}

Assign : {
    NEED(2);
    SAVE();
    ThrowError(sp[-1].Handle()->Assign(*sp[-2].Handle()));
    DROP(*--sp);
    DROP(*--sp);
    NEXT();
}

DeclareNamed : {
    NEED(1);
    const ScriptValue value = Settle(*--sp);
    if (!scopes.InnermostObject()) [[likely]] {
        const ScriptValue old = scopes.Declare(step->name, value, step->mode != Nonstorable);
        DROP(old);
        NEXT();
    }
    SAVE();
    DeclareVariable(step->name, ScriptValue(step->constant), value, step->mode);
    NEXT();
}

DeclareVar : {
    NEED(2);
    const N5cHandle name = (--sp)->Give();
    const ScriptValue value = Settle(*--sp);
    SAVE();
    DeclareVariable(ScriptValue::Of(*name), value, step->mode);
    LEAVE();
}

IsSet : {
    NEED(1);
    SAVE();
    const double result = IsSet(sp[-1], step->mode);
    DROP(std::exchange(sp[-1], result));
    NEXT();
}

IsSetOwn:
    NEED(1);
    if (own[step->name].IsNothing())
        goto ToNames;
    DROP(std::exchange(sp[-1], 1.0));
    NEXT();

Unset:
    NEED(1);
    SAVE();
    Unset(sp[-1], step->mode);
    DROP(*--sp);
    NEXT();

    // ---- Members: [key, object]

MemberOfNamed : {
    NEED(1);
    const ScriptValue object = Read(scopes.Place(step->name));
    if (!object.Is(Kind::Table) || !sp[-1].IsNumber())
        goto LoadNamed;
    auto& table = *object.As<N5cTable>();
    const std::uint32_t position = table.IndexOf(sp[-1]);
    if (position == N5cTable::Missing)
        goto LoadNamed;
    sp[-1] = Held(table.Read(position));
    NEXT();
}

MemberOfOwn : {
    NEED(1);
    const ScriptValue object = own[step->name];
    if (!object.Is(Kind::Table) || !sp[-1].IsNumber())
        goto LoadOwn;
    auto& table = *object.As<N5cTable>();
    const std::uint32_t position = table.IndexOf(sp[-1]);
    if (position == N5cTable::Missing)
        goto LoadOwn;
    sp[-1] = Held(table.Read(position));
    NEXT();
}

MemberOf : {
    NEED(2);
    SAVE();
    const ScriptValue object = sp[-1], key = sp[-2];
    const ScriptValue value = LoadMember(object, key);
    --sp;
    sp[-1] = value;
    DROP(object);
    DROP(key);
    NEXT();
}

LoadLocal : {
    NEED(1);
    if (N5cTable* table = scopes.Table(scopes.Count() - 1); table && sp[-1].Is(Kind::String)) [[likely]] {
        const std::uint32_t position = table->IndexOf(sp[-1]);
        if (position != N5cTable::Missing) {
            const ScriptValue key = std::exchange(sp[-1], Held(table->Read(position)));
            DROP(key);
            NEXT();
        }
    }
    SAVE();
    const ScriptValue value = LoadMember(ScriptValue(&scopes.Innermost()), sp[-1]);
    DROP(std::exchange(sp[-1], value));
    NEXT();
}

ChangeMemberOf : {
    NEED(2);
    const ScriptValue object = sp[-1], key = sp[-2].Settled();
    if (object.Is(Kind::Table) && !key.IsNil()) {
        auto& table = *object.As<N5cTable>();
        const std::uint32_t position = table.IndexOf(key);
        if (position != N5cTable::Missing) {
            const ScriptValue value = Held(table.Read(position)), taken = sp[-2];
            --sp;
            sp[-1] = value;
            DROP(object);
            DROP(taken);
            NEXT();
        }
    }
}
MemberRefOf : {
    NEED(2);
    SAVE();
    N5cHandle place;
    ThrowMemberError(sp[-1].Handle()->GetMemberRef(*sp[-2].Handle(), place, true), *sp[-2].Handle());
    const ScriptValue object = sp[-1], key = sp[-2];
    --sp;
    sp[-1] = ScriptValue::TakePlace(std::move(place));
    DROP(object);
    DROP(key);
    LEAVE();
}

LoadLocalRef : {
    NEED(1);
    SAVE();
    N5cHandle place;
    ThrowError(scopes.Innermost().GetMemberRef(*sp[-1].Handle(), place, true));
    DROP(std::exchange(sp[-1], ScriptValue::TakePlace(std::move(place))));
    LEAVE();
}

AssignMemberOfNamed : { // [value, key]
    NEED(2);
    const ScriptValue *object = scopes.Place(step->name), key = sp[-1];
    if (!object || !object->Is(Kind::Table) || !key.IsNumber())
        goto ChangeObject;
    sp -= 2;
    const ScriptValue value = Settle(*sp);
    SAVE();
    object->As<N5cTable>()->Put(key, value);
    NEXT();
}

AssignMemberOfOwn : { // [value, key]
    NEED(2);
    const ScriptValue object = own[step->name], key = sp[-1];
    if (!object.Is(Kind::Table) || !key.IsNumber())
        goto LoadOwn;
    sp -= 2;
    const ScriptValue value = Settle(*sp);
    SAVE();
    object.As<N5cTable>()->Put(key, value);
    NEXT();
}

AssignMember : { // [value, key, object]
    NEED(3);
    const ScriptValue object = sp[-1], key = sp[-2], value = Settle(sp[-3]);
    sp -= 3;
    SAVE();
    const Keeper keepsObject(object), keepsKey(key);
    AssignMember(object, key, value);
    LEAVE();
}

Overflow:
    SAVE();
    throw N5cException("stack overflow");

Refuse:
    SAVE();
    throw N5cException("damaged script");

#undef SAVE
#undef LOAD
#undef DISPATCH
#undef GO
#undef NEXT
#undef LEAVE
#undef FIND_FIELD
#undef NEED
#undef PUSH
#undef DROP
#undef ROUND
#undef SETTLE
#undef ENTER
}
