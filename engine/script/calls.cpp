/*
 * Takes script calls from the caller into a body and back. A ScriptArgumentWalk hands out the
 * arguments, Matches picks the body, and Bind gives values to parameters, either as variables in a
 * scope or in numbered places of `locals`. Entering a body records the caller's state in a frame
 * before changing it, and LeaveCall unwinds scopes and values by that frame. Coroutines use the
 * same frames but keep their scopes in the instance between SwitchOut and SwitchIn. Entering only
 * sets up where to go on: the interpreter loop runs the body, and CallValue starts that loop for
 * native callers.
 */
#include "engine/script/names.h"
#include "engine/script/numbered_body.h"
#include "engine/script/run_guard.h"
#include "engine/script/steps.h"
#include "engine/script/vm.h"

#include <algorithm>

using Kind = N5cResource::Kind;

// The arguments of a call, one after the other: from the stack, where the first lies on top, or from a list.
class ScriptArgumentWalk {
public:
    // `first` points at the topmost value. The walk only borrows the values, so they must stay on
    // the stack until it is done.
    ScriptArgumentWalk(const ScriptValue* first, std::uint32_t count, bool endsInNil)
        : first(first)
        , count(count)
        , endsInNil(endsInNil) {}
    explicit ScriptArgumentWalk(const N5cList& list)
        : cell(&list) {}

    // Nothing when there is none left.
    ScriptValue Next() {
        if (count > 0) {
            --count;
            // Downwards, since the second argument lies below the first.
            return *first--;
        }
        if (!cell)
            return ScriptValue::Nothing();
        const ScriptValue value = cell->First();
        cell = cell->Tail();
        return value;
    }

    // What is left, as a list; this doesn't advance the walk. A walk over a list shares the
    // remaining cells instead of copying them.
    N5cHandle Rest() const {
        if (cell)
            return N5cHandle(const_cast<N5cList*>(cell), true);
        // The tail decides the shape: an empty cell for a list written in the script or when no
        // argument is left, otherwise no tail at all.
        N5cHandle list = endsInNil || count == 0 ? N5cHandle::New<N5cList>() : N5cHandle();
        // Built from the last argument to the first, because each new cell goes in front. With 1,
        // 2, 3 left, the cells are made for 3, then 2, then 1.
        for (std::uint32_t i = count; i-- > 0;) {
            const ScriptValue value = *(first - i);
            // The stack keeps its own reference, so the cell needs another.
            value.Hold();
            list = N5cHandle::New<N5cList>(value, std::move(list));
        }
        return list;
    }

private:
    const ScriptValue* first = nullptr;
    // Arguments still to come from the stack; 0 throughout when walking a list.
    std::uint32_t count = 0;
    bool endsInNil = false; // as a list that was written in the script
    // The cell that Next reads; null at the end of the list and for a walk over the stack.
    const N5cList* cell = nullptr;
};

namespace {

// Numbers are compared directly and never equal a pattern of another kind. A missing argument is
// neither number nor object, so it fits no pattern.
bool Fits(ScriptValue argument, N5cResource& pattern) {
    if (argument.IsNumber()) {
        const ScriptValue wanted = ScriptValue::Of(pattern);
        return wanted.IsNumber() && wanted.Number() == argument.Number();
    }
    return argument.IsObject() && argument.Object()->Equals(pattern);
}

// The walk comes by value, so the caller can use its own again for the next body or for Bind.
// Arguments beyond the last parameter don't prevent a match.
bool Matches(const ScriptParameters& parameters, ScriptArgumentWalk arguments) {
    for (const N5cHandle& handle : parameters) {
        const auto& parameter = static_cast<N5cFuncParameter&>(*handle);
        const ScriptValue argument = arguments.Next();
        if (parameter.kind == ScriptWord::ParamRequired && argument.IsNothing())
            return false;
        if (parameter.kind == ScriptWord::ParamPattern && !Fits(argument, *parameter.extra))
            return false;
    }
    return true;
}

// Hands each name to `declare` with its number and value, which is held for the receiver.
template <class Declare>
void Bind(const ScriptParameters& parameters, ScriptArgumentWalk arguments, Declare declare) {
    std::uint32_t count = 0;
    for (const N5cHandle& handle : parameters) {
        const auto& parameter = static_cast<N5cFuncParameter&>(*handle);
        // Counts named parameters only, so the numbers have no gaps: for a pattern followed by two
        // names, the names get 0 and 1.
        const std::uint32_t number = parameter.name ? count++ : 0;
        // Must come before Next, which would take the first of the remaining arguments away from
        // the list.
        const N5cHandle rest = parameter.kind == ScriptWord::ParamRest ? arguments.Rest() : N5cHandle();
        ScriptValue value = arguments.Next();
        if (rest)
            value = ScriptValue(rest.Get());
        else if (parameter.kind == ScriptWord::ParamOptional && value.IsNothing())
            value = ScriptValue::Of(*parameter.extra);
        // The argument has been consumed by now even if it has no name, so the following
        // parameters still line up.
        if (!parameter.name || value.IsNothing())
            continue;
        value = value.Settled();
        // Held while `rest` still owns its list; otherwise a list made for this parameter would
        // die at the end of the round.
        value.Hold();
        declare(number, ScriptValue::Of(*parameter.name), value);
    }
}

// Whether a parameter takes every argument that could run a script while it dies.
bool AllStay(const ScriptParameters& parameters, ScriptArgumentWalk arguments) {
    // EnterNumbered pops the arguments without checking whether that cleared the machine. An
    // object other than a string that no parameter keeps, such as one that only met a pattern,
    // therefore rules out the numbered way.
    for (const N5cHandle& handle : parameters) {
        const auto& parameter = static_cast<N5cFuncParameter&>(*handle);
        if (parameter.kind == ScriptWord::ParamRest)
            return true;
        const ScriptValue argument = arguments.Next();
        if (!parameter.name && argument.IsObject() && !argument.Is(Kind::String))
            return false;
    }
    // A surplus argument would be kept by nobody either.
    return arguments.Next().IsNothing();
}

} // namespace

// ---- Functions and their parameters

void N5cVM::MakeParameter(ScriptWord kind) {
    const auto take = [this] {
        Need(1);
        return (--top)->Give();
    };
    N5cHandle name, extra;
    // The name lies on top of the extra value, so it has to be taken first.
    if (kind == ScriptWord::ParamRequired || kind == ScriptWord::ParamRest ||
        kind == ScriptWord::ParamOptional)
        name = take();
    if (kind == ScriptWord::ParamPattern || kind == ScriptWord::ParamOptional)
        extra = take();
    if (name && name->GetKind() == Kind::String)
        NumberOfName(static_cast<N5cString&>(*name).Text());
    scopes.LearnNames();
    PushResult(N5cHandle::New<N5cFuncParameter>(kind, std::move(name), std::move(extra)));
}

// [parameters..., count]
ScriptParameters N5cVM::TakeParameters() {
    Need(1);
    // Stays -1 if the value doesn't convert to a number, and is then refused below.
    double count = -1;
    (--top)->Give()->ToNumber(count);
    // Written as a negation so that NaN is refused too. The upper bound keeps the loop from
    // reading below `floor`.
    if (!(count >= 0 && count <= top - floor))
        throw N5cException("damaged script");
    ScriptParameters parameters(static_cast<std::size_t>(count));
    // The last parameter lies on top, so the vector is filled from its end.
    for (std::size_t i = parameters.size(); i-- > 0;) {
        parameters[i] = (--top)->Give();
        if (!parameters[i].As<N5cFuncParameter>())
            throw N5cException("damaged script");
    }
    return parameters;
}

// In bytes, not in steps, and relative to the current `steps`: it has to be taken before `steps`
// changes.
std::uint32_t N5cVM::DistanceOf(const ScriptStep* step) const {
    return static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(step) -
                                      reinterpret_cast<std::uintptr_t>(steps));
}

void N5cVM::GoTo(N5cCodeBlock* newBlock, std::uint32_t position) {
    // Code may use names that came up after the scopes last learned them.
    if (newBlock->names > scopes.KnownNames()) [[unlikely]]
        scopes.LearnNames();
    block = newBlock;
    steps = newBlock->steps.get();
    next = steps + position;
    current = next;
}

void N5cVM::GoToNumbered(const N5cFunction::Body& body) {
    // Goes first because it sets `steps`, `next` and `current` to the block's plain steps, which
    // are then replaced by the numbered ones.
    GoTo(body.block.Get(), body.entry);
    // Reserves the body's places by moving `nextLocals` past them: with 3 places, the next body
    // starts 3 further on. The caller must have checked HasRoomFor.
    locals = std::exchange(nextLocals, nextLocals + body.places);
    steps = body.steps;
    current = next = body.first;
}

// The call goes back to `next` in the current block, with the values that were there `below` it.
void N5cVM::PushFrame(N5cResource* callee, Leaves leaves, std::uint32_t below) {
    // Checked before AddRef, so that a refused call leaves no reference behind.
    if (frames.IsFull())
        throw N5cException("stack overflow");
    callee->AddRef();
    // `block` is null when native code calls with no script running; there is no step to go back
    // to then.
    frames.Add({callee, block, steps, locals, values.get() + below, block ? DistanceOf(next) : 0,
                scopes.Count(), false, leaves});
}

// For calls that an error ended.
void N5cVM::DropFrame() {
    N5cResource* callee = frames.Last().callee;
    frames.RemoveLast();
    if (callee->GetKind() == Kind::Coroutine) {
        auto& coroutine = static_cast<N5cCoroutine&>(*callee);
        coroutine.runs = false;
        coroutine.Finish();
    }
    // Last, since the coroutine is still used above and this may be its final reference.
    callee->Release();
}

// [arguments, the first on top, callee]
void N5cVM::CallValues(std::uint32_t count, bool mayBeList) {
    const N5cHandle callee = (--top)->Give();
    // The depth of the stack without the arguments, which is where the caller's own values end.
    const std::uint32_t below = ValueCount() - count;
    N5cHandle list;
    // A number can't be a list, so it is passed on as the single argument it is.
    if (mayBeList && !top[-1].IsNumber())
        ThrowError(top[-1].Handle()->ToList(list));

    if (callee->GetKind() == Kind::Function) {
        const ScriptArgumentWalk arguments =
            list ? ScriptArgumentWalk(*list.As<N5cList>()) : ScriptArgumentWalk(top - 1, count, !mayBeList);
        // This only sets up the frame and the place to go on; the body runs when the interpreter
        // loop continues.
        if (!EnterFunction(static_cast<N5cFunction&>(*callee), arguments, below, true))
            ThrowError(ScriptResult::UnificationFailed);
        return;
    }
    if (list) {
        // Popping can destroy objects, and that can clear the machine. The call is given up then.
        // Otherwise `list` keeps the arguments alive after they leave the stack.
        const std::uint32_t clearing = clearings;
        PopValues(below);
        if (clearing != clearings)
            return;
    } else {
        if (!mayBeList)
            list = N5cHandle::New<N5cList>();
        // The cells take over the stack's references, so nothing is held here, unlike in Rest.
        top -= count;
        for (std::uint32_t i = 0; i < count; ++i) // the last argument lies lowest
            list = N5cHandle::New<N5cList>(top[i], std::move(list));
    }
    const ScriptResult result = callee->Call(static_cast<N5cList&>(*list));
    if (result != ScriptResult::Success)
        ThrowCallError(result);
}

// Into a function's plain body, with so many arguments on the stack, the first on top. The call takes the
// callee over.
void N5cVM::EnterPlain(N5cResource* callee, N5cFunction::Body& body, std::uint32_t count) {
    // The preparation holds for one count of local names and is repeated when that count has
    // changed.
    if (body.preparedFor != localNameCount)
        PrepareCall(body);
    const bool isNumbered = body.numbered && HasRoomFor(body.places);
    // Has to happen before the frame is made, which records `locals` and the number of scopes.
    if (locals && (!isNumbered || (body.asksCallers && AsksCallers(*body.numbered))))
        NameLocals();
    top -= count;
    // `top` is already lowered, so the frame's value depth excludes the arguments. They remain
    // readable above it until something is pushed.
    frames.Add({callee, block, steps, locals, top, DistanceOf(next), scopes.Count(), false, Leaves::Value});
    if (isNumbered) {
        GoToNumbered(body);
        // Turns stack order into parameter order: with two arguments, top[1] goes to locals[0] and
        // top[0] to locals[1]. `locals` is the callee's only after GoToNumbered.
        std::reverse_copy(top, top + count, locals);
    } else {
        GoTo(body.block.Get(), body.entry);
        scopes.Open();
        for (std::uint32_t i = 0; i < count; ++i)
            scopes.Add(body.names[i], top[count - 1 - i], false);
    }
}

// Into the first body that fits; false when none does. The arguments may lie on the stack, which is then cut
// off `below` them. Only the interpreter's loop can go on in a numbered body.
bool N5cVM::EnterFunction(N5cFunction& function, const ScriptArgumentWalk& arguments, std::uint32_t below,
                          bool mayNumber) {
    // The first match wins, so the order of the bodies matters where several would accept the same
    // arguments.
    for (N5cFunction::Body& body : function.Bodies()) {
        if (!Matches(body.parameters, arguments))
            continue;
        if (mayNumber && body.preparedFor != localNameCount)
            PrepareCall(body);
        if (mayNumber && body.numbered && HasRoomFor(body.places) && AllStay(body.parameters, arguments)) {
            EnterNumbered(function, body, arguments, below);
            return true;
        }
        NameLocals();
        // Before Open, so that the frame's scope count leaves out the new scope and LeaveCall
        // closes it.
        PushFrame(&function, Leaves::Value, below);
        scopes.Open();
        Bind(body.parameters, arguments, [this](std::uint32_t, ScriptValue name, ScriptValue value) {
            DeclareVariable(name, value, Nonstorable);
        });
        // If destroying the arguments cleared the machine, there is no call left to go on with.
        // The result is still true, because a body did fit.
        const std::uint32_t clearing = clearings;
        PopValues(below);
        if (clearing == clearings)
            GoTo(body.block.Get(), body.entry);
        return true;
    }
    return false;
}

void N5cVM::EnterNumbered(N5cFunction& function, const N5cFunction::Body& body,
                          const ScriptArgumentWalk& arguments, std::uint32_t below) {
    if (locals && body.asksCallers && AsksCallers(*body.numbered))
        NameLocals();
    // Saves the caller's `steps`, `locals` and `next`, which GoToNumbered overwrites.
    PushFrame(&function, Leaves::Value, below);
    GoToNumbered(body);
    Bind(body.parameters, arguments,
         [this](std::uint32_t place, ScriptValue, ScriptValue value) { locals[place] = value; });
    // Only now, as the arguments were read from the stack. Bind gave each place its own reference.
    PopValues(below);
}

ScriptResult N5cVM::CallFunction(N5cFunction& function, N5cList& arguments) {
    // The arguments are in a list, so `below` is the current depth and nothing is popped.
    return EnterFunction(function, ScriptArgumentWalk(arguments), ValueCount(), false)
               ? ScriptResult::Success
               : ScriptResult::UnificationFailed;
}

// `return` and `yield`: takes the value off the stack and leaves what the caller is to find there. True when
// the interpreter loop ends with this call.
bool N5cVM::LeaveCall(bool finished) {
    // Frames under `lowestFrame` don't belong to this run of the loop and must not be left from
    // here.
    if (frames.Count() <= lowestFrame || scopes.Count() < frames.Last().scopes) // it closed its caller's
        throw N5cException("damaged script");
    // A copy, because the frame is removed before its fields are used.
    const RetAddr frame = frames.Last();
    auto* coroutine =
        frame.callee->GetKind() == Kind::Coroutine ? static_cast<N5cCoroutine*>(frame.callee) : nullptr;
    if (!coroutine && !finished)
        throw N5cException("yield from not a coroutine function");

    N5cHandle value = (--top)->Give();
    if (coroutine) {
        coroutine->value = value;
        coroutine->runs = false;
        if (finished)
            coroutine->Finish();
        else
            SwitchOut(*coroutine, frame.scopes);
        if (frame.leaves == Leaves::Instance)
            value = N5cHandle(coroutine, true);
    }
    frames.RemoveLast();
    scopes.CloseTo(frame.scopes);
    PopValuesTo(frame.values);
    block = frame.block;
    steps = frame.steps;
    // The distance counts from the frame's own `steps`, since a numbered body has another array
    // than its block.
    next = current = block ? StepAt(steps, frame.next) : nullptr;
    if (frame.leaves != Leaves::Nothing)
        *top++ = ScriptValue::Take(std::move(value));
    frame.callee->Release();
    return frame.exit;
}

// ---- Coroutines

ScriptResult N5cVM::MakeInstance(N5cCoroutine& definition, N5cList& values, N5cHandle& instance) {
    const ScriptArgumentWalk arguments(values);
    // A definition without a block has nothing to run and is refused like arguments that don't
    // fit.
    if (!definition.block || !Matches(definition.parameters, arguments))
        return ScriptResult::UnificationFailed;
    auto* made = new N5cCoroutine(definition.name);
    instance = N5cHandle(made, false);
    made->declaration = definition.declaration;
    made->SetBody(definition.parameters, definition.block, definition.entry);
    made->state = N5cCoroutine::State::Running;
    auto* variables = new N5cTable;
    // The parameters become variables of the instance's first scope, which SwitchIn opens; nothing
    // runs here yet.
    made->scopes.emplace_back(variables, false);
    Bind(definition.parameters, arguments, [variables](std::uint32_t, ScriptValue name, ScriptValue value) {
        variables->Put(name, value, true);
    });
    return ScriptResult::Success;
}

void N5cVM::SwitchIn(N5cCoroutine& instance, Leaves leaves) {
    NameLocals();
    PushFrame(&instance, leaves, ValueCount());
    // Entered above the scope count in the frame just pushed, so LeaveCall can tell them from the
    // caller's. The copied handle gives its reference to `scopes`, and the instance keeps its own.
    for (const N5cHandle& scope : instance.scopes)
        scopes.Enter(N5cHandle(scope).Detach(), false);
    instance.runs = true;
    GoTo(instance.block.Get(), instance.position);
}

void N5cVM::SwitchOut(N5cCoroutine& instance, std::uint32_t below) {
    // Needs `steps` to be the coroutine's still, so it comes before LeaveCall restores the
    // caller's.
    instance.position = PositionOf(DistanceOf(next));
    // With 4 scopes below and 6 open, the instance keeps 2. Those it already had are left as they
    // are.
    instance.scopes.resize(scopes.Count() - below);
    for (std::uint32_t i = below; i < scopes.Count(); ++i) {
        N5cHandle& kept = instance.scopes[i - below];
        if (N5cResource* scope = &scopes.At(i); kept.Get() != scope)
            kept = N5cHandle(scope, true);
    }
}

// `coroutine autorun`: the instance runs to its first yield at once, and leaves nothing behind. Takes both
// over.
void N5cVM::StartDeclared(ScriptValue value, ScriptValue name) {
    const N5cHandle coroutine = value.Give(), text = name.Give();
    // The variable holds the definition, not the instance that is started below.
    DeclareVariable(ScriptValue::Of(*text), Held(ScriptValue::Of(*coroutine)), Nonstorable);
    if (declsOnly)
        return;
    if (coroutine->GetKind() != Kind::Coroutine)
        throw N5cException("damaged script");
    N5cHandle instance;
    // Started without arguments, so a required parameter makes this fail.
    ThrowError(MakeInstance(static_cast<N5cCoroutine&>(*coroutine), *N5cHandle::New<N5cList>().As<N5cList>(),
                            instance));
    auto& started = static_cast<N5cCoroutine&>(*instance);
    text->ToString(started.name);
    AddLiveCoroutine(started);
    SwitchIn(started, Leaves::Nothing);
}

// Unlike StartDeclared, this only adds the instance to the live coroutines and doesn't switch into
// it.
ScriptResult N5cVM::ScheduleCoroutine(N5cCoroutine& definition, N5cList& arguments) {
    N5cHandle instance;
    const ScriptResult result = MakeInstance(definition, arguments, instance);
    if (result == ScriptResult::Success)
        AddLiveCoroutine(static_cast<N5cCoroutine&>(*instance));
    return result;
}

// Where the scopes of the innermost coroutine that runs begin.
std::uint32_t N5cVM::CoroutineScopes() const {
    // From the newest frame back, so a coroutine resumed inside another is found first. Without
    // any, the answer is 0: all scopes count.
    for (std::uint32_t i = frames.Count(); i-- > 0;)
        if (frames[i].callee->GetKind() == Kind::Coroutine)
            return frames[i].scopes;
    return 0;
}

// ---- From native code

N5cHandle N5cVM::CallValue(N5cResource& callee, N5cList& arguments, bool newScope) {
    const RunGuard run(*this);
    if (newScope)
        scopes.Open();
    const std::uint32_t calls = frames.Count(), before = ValueCount();
    ThrowError(callee.Call(arguments));
    // A new frame means that a script body is waiting to run; native callees are finished by now.
    if (!run.WasCleared() && frames.Count() > calls) {
        // Makes LeaveCall end this Execute when the body returns, instead of going on in the
        // caller's code.
        frames.Last().exit = true;
        Execute();
    }
    // An empty handle when the call left no value or the machine was cleared meanwhile.
    return !run.WasCleared() && ValueCount() > before ? top[-1].Handle() : N5cHandle();
}

N5cHandle N5cHandle::Call(const N5cHandle& arguments, bool newScope) const {
    N5cVM* vm = N5cVM::Instance();
    if (!value || !vm)
        return {};
    const MutexGuard lock(N5cVM::Mutex());
    N5cHandle list;
    if (arguments)
        vm->ThrowError(arguments->ToList(list));
    else
        list = New<N5cList>();
    const N5cHandle callee = *this; // the call may change what holds it
    return vm->CallValue(*callee, static_cast<N5cList&>(*list), newScope);
}

void N5cVM::PushResult(N5cHandle result) {
    // Checked before writing; on failure `result` still owns the value and releases it.
    if (ValueCount() >= ValueLimit)
        throw N5cException("stack overflow");
    *top++ = ScriptValue::Take(std::move(result));
}

// Pushes an empty handle rather than a new cell, under the same limit.
void N5cVM::PushEmptyList() { PushResult(N5cHandle()); }
