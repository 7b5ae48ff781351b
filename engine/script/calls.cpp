#include "engine/script/run_guard.h"
#include "engine/script/steps.h"
#include "engine/script/vm.h"

namespace {

using Kind = N5cResource::Kind;

// The arguments of a call, one after the other. A single value needs no list.
class Arguments {
public:
    explicit Arguments(N5cResource& value) {
        if (value.GetKind() == Kind::List) {
            cell = static_cast<N5cList*>(&value);
        } else if (value.GetKind() == Kind::Other || value.GetKind() == Kind::Reference) {
            value.ToList(list); // may have a list of its own
            cell = list.As<N5cList>();
        } else {
            only = &value;
        }
    }

    // Null when there is none left.
    N5cResource* Next() {
        if (!cell)
            return std::exchange(only, nullptr);
        N5cResource* value = cell->Head();
        cell = cell->Tail();
        return value;
    }

    N5cHandle Rest() {
        if (only)
            return N5cHandle::New<N5cList>(only, nullptr);
        return cell ? N5cHandle(cell, true) : N5cHandle::New<N5cList>();
    }

private:
    N5cHandle list;
    N5cList* cell = nullptr;
    N5cResource* only = nullptr;
};

bool Matches(const ScriptParameters& parameters, Arguments arguments) {
    for (const N5cHandle& handle : parameters) {
        const auto& parameter = static_cast<N5cFuncParameter&>(*handle);
        N5cResource* argument = arguments.Next();
        if (parameter.kind == ScriptWord::ParamRequired && !argument)
            return false;
        if (parameter.kind == ScriptWord::ParamPattern && !(argument && argument->Equals(*parameter.extra)))
            return false;
    }
    return true;
}

// Into the innermost scope.
void Bind(const ScriptParameters& parameters, Arguments arguments, ScopeStack& scopes, bool storable) {
    for (const N5cHandle& handle : parameters) {
        const auto& parameter = static_cast<N5cFuncParameter&>(*handle);
        N5cHandle rest;
        if (parameter.kind == ScriptWord::ParamRest)
            rest = arguments.Rest();
        N5cResource* value = arguments.Next();
        if (parameter.kind == ScriptWord::ParamRest)
            value = rest.Get();
        else if (parameter.kind == ScriptWord::ParamOptional && !value)
            value = parameter.extra.Get();
        if (!parameter.name || !value)
            continue;
        scopes.Declare(*parameter.name, *value, storable);
    }
}

} // namespace

// ---- Functions and their parameters

void N5cVM::MakeParameter(ScriptWord kind) {
    const auto take = [this] {
        Need(1);
        return N5cHandle(*--top, false);
    };
    N5cHandle name, extra;
    if (kind == ScriptWord::ParamRequired || kind == ScriptWord::ParamRest ||
        kind == ScriptWord::ParamOptional)
        name = take();
    if (kind == ScriptWord::ParamPattern || kind == ScriptWord::ParamOptional)
        extra = take();
    *top++ = new N5cFuncParameter(kind, std::move(name), std::move(extra));
}

// True for different names and nothing else.
bool N5cVM::ArePlain(const ScriptParameters& parameters) {
    for (std::size_t i = 0; i < parameters.size(); ++i) {
        const auto& parameter = static_cast<N5cFuncParameter&>(*parameters[i]);
        if (parameter.kind != ScriptWord::ParamRequired || parameter.name->GetKind() != Kind::String)
            return false;
        for (std::size_t j = 0; j < i; ++j)
            if (parameter.name->Equals(*static_cast<N5cFuncParameter&>(*parameters[j]).name))
                return false;
    }
    return true;
}

// [parameters..., count]
ScriptParameters N5cVM::TakeParameters() {
    Need(1);
    double count = -1;
    N5cHandle(*--top, false)->ToNumber(count);
    if (!(count >= 0 && count <= top - floor))
        throw N5cException("damaged script");
    ScriptParameters parameters(static_cast<std::size_t>(count));
    for (std::size_t i = parameters.size(); i-- > 0;) {
        parameters[i] = N5cHandle(*--top, false);
        if (!parameters[i].As<N5cFuncParameter>())
            throw N5cException("damaged script");
    }
    return parameters;
}

void N5cVM::GoTo(N5cCodeBlock* newBlock, std::uint32_t position) {
    block = newBlock;
    next = newBlock->steps.get() + position;
    current = next;
}

// The call goes back to `next` in the current block.
void N5cVM::PushFrame(N5cResource* callee, Leaves leaves) {
    if (frames.Count() >= FrameLimit)
        throw N5cException("stack overflow");
    callee->AddRef();
    frames.Add({callee, block, next, scopes.Count(), ValueCount(), false, leaves});
}

// For calls that an error ended.
void N5cVM::DropFrame() {
    N5cResource* callee = frames.RemoveLast().callee;
    if (callee->GetKind() == Kind::Coroutine) {
        auto& coroutine = static_cast<N5cCoroutine&>(*callee);
        coroutine.runs = false;
        coroutine.Finish();
    }
    callee->Release();
}

// The most frequent calls: one argument, or none, for a function that has one body and names just that. Takes
// over the function.
bool N5cVM::CallPlain(N5cHandle& callee, const N5cHandle& argument) {
    const auto& function = static_cast<N5cFunction&>(*callee);
    if (function.bodies.size() != 1 || !function.bodies[0].plain || frames.Count() >= FrameLimit)
        return false;
    const N5cFunction::Body& body = function.bodies[0];
    const Kind kind = argument->GetKind();
    if (body.parameters.size() == 1 ? kind == Kind::List || kind == Kind::Other || kind == Kind::Reference
                                    : !body.parameters.empty())
        return false;
    frames.Add({callee.Detach(), block, next, scopes.Count(), ValueCount(), false, Leaves::Value});
    scopes.Open();
    if (!body.parameters.empty())
        scopes.Declare(*static_cast<N5cFuncParameter&>(*body.parameters[0]).name, *argument, false);
    GoTo(body.block.Get(), body.entry);
    return true;
}

ScriptResult N5cVM::CallFunction(N5cFunction& function, N5cResource& values) {
    const Arguments arguments(values);
    for (const N5cFunction::Body& body : function.bodies) {
        if (!Matches(body.parameters, arguments))
            continue;
        PushFrame(&function, Leaves::Value);
        scopes.Open();
        Bind(body.parameters, arguments, scopes, false);
        GoTo(body.block.Get(), body.entry);
        return ScriptResult::Success;
    }
    return ScriptResult::UnificationFailed;
}

// `return` and `yield`: takes the value off the stack and leaves what the caller is to find there. True when
// the interpreter loop ends with this call.
bool N5cVM::LeaveCall(bool finished) {
    if (frames.Count() <= lowestFrame)
        throw N5cException("damaged script");
    const RetAddr frame = frames.Last();
    auto* coroutine =
        frame.callee->GetKind() == Kind::Coroutine ? static_cast<N5cCoroutine*>(frame.callee) : nullptr;
    if (!coroutine && !finished)
        throw N5cException("yield from not a coroutine function");

    N5cHandle value(*--top, false);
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
    PopValues(frame.values);
    block = frame.block;
    next = current = frame.next;
    if (frame.leaves != Leaves::Nothing)
        *top++ = value.Detach();
    frame.callee->Release();
    return frame.exit;
}

// ---- Coroutines

ScriptResult N5cVM::MakeInstance(N5cCoroutine& definition, N5cList& values, N5cHandle& instance) {
    const Arguments arguments(values);
    if (!definition.block || !Matches(definition.parameters, arguments))
        return ScriptResult::UnificationFailed;
    auto* made = new N5cCoroutine(definition.name);
    instance = N5cHandle(made, false);
    made->declaration = definition.declaration;
    made->SetBody(definition.parameters, definition.block, definition.entry);
    made->state = N5cCoroutine::State::Running;
    scopes.Open();
    Bind(definition.parameters, arguments, scopes, true);
    made->scopes.emplace_back(&scopes.Innermost(), true);
    scopes.CloseTo(scopes.Count() - 1);
    return ScriptResult::Success;
}

void N5cVM::SwitchIn(N5cCoroutine& instance, Leaves leaves) {
    PushFrame(&instance, leaves);
    for (const N5cHandle& scope : instance.scopes)
        scopes.Enter(N5cHandle(scope).Detach(), false);
    instance.runs = true;
    GoTo(instance.block.Get(), instance.position);
}

void N5cVM::SwitchOut(N5cCoroutine& instance, std::uint32_t below) {
    instance.position = static_cast<std::uint32_t>(next - block->steps.get());
    instance.scopes.resize(scopes.Count() - below);
    for (std::uint32_t i = below; i < scopes.Count(); ++i)
        if (N5cHandle& kept = instance.scopes[i - below]; kept.Get() != &scopes.At(i))
            kept = N5cHandle(&scopes.At(i), true);
}

// `coroutine autorun`: the instance runs to its first yield at once, and leaves nothing behind.
void N5cVM::StartDeclared(N5cResource& value, N5cResource& name) {
    DeclareVariable(name, value, 3);
    if (declsOnly)
        return;
    if (value.GetKind() != Kind::Coroutine)
        throw N5cException("damaged script");
    N5cHandle instance;
    ThrowError(
        MakeInstance(static_cast<N5cCoroutine&>(value), *N5cHandle::New<N5cList>().As<N5cList>(), instance));
    auto& started = static_cast<N5cCoroutine&>(*instance);
    name.ToString(started.name);
    AddLiveCoroutine(started);
    SwitchIn(started, Leaves::Nothing);
}

ScriptResult N5cVM::ScheduleCoroutine(N5cCoroutine& definition, N5cList& arguments) {
    N5cHandle instance;
    const ScriptResult result = MakeInstance(definition, arguments, instance);
    if (result == ScriptResult::Success)
        AddLiveCoroutine(static_cast<N5cCoroutine&>(*instance));
    return result;
}

// Where the scopes of the innermost coroutine that runs begin.
std::uint32_t N5cVM::CoroutineScopes() const {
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
    if (!run.WasCleared() && frames.Count() > calls) {
        frames.Last().exit = true;
        Execute();
    }
    return !run.WasCleared() && ValueCount() > before ? N5cHandle(top[-1], true) : N5cHandle();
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

void N5cVM::PushResult(const N5cHandle& result) {
    if (ValueCount() >= ValueLimit)
        throw N5cException("stack overflow");
    *top++ = result ? N5cHandle(result).Detach() : new N5cList;
}

void N5cVM::PushEmptyList() { PushResult(N5cHandle()); }
