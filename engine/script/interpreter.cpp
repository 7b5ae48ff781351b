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

// Where the script goes on, and its scopes:
#include "engine/script/steps/jumps.inc"
// What operators do, also those that find their operands in variables:
#include "engine/script/steps/operators.inc"
// Functions, coroutines and events:
#include "engine/script/steps/calls.inc"
// Values, variables and the members of tables:
#include "engine/script/steps/variables.inc"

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
