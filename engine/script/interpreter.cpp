#include "engine/script/run_guard.h"
#include "engine/script/steps.h"
#include "engine/script/vm.h"

#include <cmath>

namespace {

using Kind = N5cResource::Kind;

// Most values that are let go are numbers, and only theirs needs no virtual call.
void Drop(N5cResource* value) {
    if (value->GetKind() == Kind::Number && value->HasOneHolder())
        delete static_cast<N5cNumber*>(value);
    else
        value->Release();
}

N5cResource* Hold(N5cResource* value) {
    value->AddRef();
    return value;
}

bool IsTrue(N5cResource* value) {
    return value->GetKind() == Kind::Number ? static_cast<N5cNumber*>(value)->number != 0 : value->IsTrue();
}

bool AreNumbers(N5cResource* a, N5cResource* b) {
    return a->GetKind() == Kind::Number && b->GetKind() == Kind::Number;
}

double Number(N5cResource* value) { return static_cast<N5cNumber*>(value)->number; }

// The frequent operators; false for what CalculateNumbers must look at.
inline bool Calculate(ScriptWord word, double a, double b, double& result) {
    switch (word) {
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
        return CalculateNumbers(word, a, b, result) == ScriptResult::Success;
    }
}

inline bool Compare(ScriptWord word, double a, double b) {
    switch (word) {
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

// What an operator gives for any two values. The operands stay where they are.
inline N5cResource* Operate(const N5cVM& vm, ScriptWord word, N5cResource* left, N5cResource* right) {
    double number;
    if (AreNumbers(left, right) && Calculate(word, Number(left), Number(right), number)) [[likely]]
        return new N5cNumber(number);
    N5cHandle result;
    vm.ThrowError(left->BinaryOp(word, right, result));
    return result ? result.Detach() : new N5cList;
}

inline bool Holds(const N5cVM& vm, ScriptWord word, N5cResource* left, N5cResource* right) {
    if (AreNumbers(left, right)) [[likely]]
        return Compare(word, Number(left), Number(right));
    return N5cHandle(Operate(vm, word, left, right), false)->IsTrue();
}

} // namespace

// Damaged code may take more than it has put there.
void N5cVM::Need(std::uint32_t count) const {
    if (top - floor < static_cast<std::ptrdiff_t>(count))
        throw N5cException("damaged script");
}

void N5cVM::Interpret() {
    // Hoisted into local variables: they are used by every step. The members are brought up to date (SAVE)
    // before anything that may throw, call natives or change the stacks, and read back (LOAD) after it.
    N5cResource** sp = top;
    const ScriptStep* steps = block->steps.get();
    const ScriptStep* step = next;
    N5cResource** const base = floor;
    N5cResource** const limit = values.get() + ValueLimit - 8;
    const std::uint32_t clearing = clearings;

#define SAVE() (top = sp, next = steps + step->next)
#define LOAD() (sp = top, steps = block->steps.get(), step = next)
#define NEXT()                                                                                               \
    step = steps + step->next;                                                                               \
    continue
#define JUMP()                                                                                               \
    step = steps + step->target;                                                                             \
    continue
#define NEED(count)                                                                                          \
    if (sp - base < (count)) [[unlikely]] {                                                                  \
        SAVE();                                                                                              \
        Need(count);                                                                                         \
    }

    for (;;) {
        current = step;
        if (sp >= limit) [[unlikely]] {
            SAVE();
            throw N5cException("stack overflow");
        }

        switch (step->kind) {
        case ScriptStepKind::Nop:
            NEXT();

        case ScriptStepKind::End:
            SAVE();
            return;

        case ScriptStepKind::Jump:
            if (++endless.steps >= EndlessCheck) [[unlikely]] {
                SAVE();
                CheckEndless();
            }
            JUMP();

        case ScriptStepKind::JumpIfFalse:
        case ScriptStepKind::JumpIfTrue: {
            NEED(1);
            N5cResource* condition = *--sp;
            const bool jumps = IsTrue(condition) == (step->kind == ScriptStepKind::JumpIfTrue);
            Drop(condition);
            if (jumps) {
                if (++endless.steps >= EndlessCheck) [[unlikely]] {
                    SAVE();
                    CheckEndless();
                }
                JUMP();
            }
            NEXT();
        }

        case ScriptStepKind::JumpUnless: {
            NEED(2);
            SAVE();
            const bool holds = Holds(*this, static_cast<ScriptWord>(step->mode), sp[-2], sp[-1]);
            Drop(*--sp);
            Drop(*--sp);
            if (!holds) {
                JUMP();
            }
            NEXT();
        }

        case ScriptStepKind::JumpUnlessConstant: {
            NEED(1);
            SAVE();
            const bool holds = Holds(*this, static_cast<ScriptWord>(step->mode), sp[-1], step->constant);
            Drop(*--sp);
            if (!holds) {
                JUMP();
            }
            NEXT();
        }

            // ---- Scopes

        case ScriptStepKind::PushScope:
            scopes.Open();
            NEXT();

        case ScriptStepKind::PopScope:
            SAVE();
            PopScope();
            NEXT();

        case ScriptStepKind::ScopeToValue:
            *sp++ = Hold(&scopes.Innermost());
            SAVE();
            PopScope();
            NEXT();

        case ScriptStepKind::ValueToScope:
            NEED(1);
            scopes.Enter(*--sp, true);
            NEXT();

            // ---- Operators

        case ScriptStepKind::Negate: {
            NEED(1);
            SAVE();
            N5cHandle result;
            ThrowError(sp[-1]->BinaryOp(ScriptWord::Negate, nullptr, result));
            Drop(std::exchange(sp[-1], result.Detach()));
            NEXT();
        }

        case ScriptStepKind::Not: {
            NEED(1);
            N5cResource* result = new N5cNumber(!IsTrue(sp[-1]));
            Drop(std::exchange(sp[-1], result));
            NEXT();
        }

        case ScriptStepKind::Equal:
        case ScriptStepKind::Subtract:
        case ScriptStepKind::Add:
        case ScriptStepKind::Divide:
        case ScriptStepKind::Multiply:
        case ScriptStepKind::Greater:
        case ScriptStepKind::Less:
        case ScriptStepKind::LessOrEqual:
        case ScriptStepKind::GreaterOrEqual:
        case ScriptStepKind::IntegerDivide:
        case ScriptStepKind::Remainder: {
            NEED(2);
            SAVE();
            N5cResource* result = Operate(*this, static_cast<ScriptWord>(step->kind), sp[-2], sp[-1]);
            Drop(*--sp);
            Drop(std::exchange(sp[-1], result));
            NEXT();
        }

        case ScriptStepKind::WithConstant: {
            NEED(1);
            SAVE();
            N5cResource* result = Operate(*this, static_cast<ScriptWord>(step->mode), sp[-1], step->constant);
            Drop(std::exchange(sp[-1], result));
            NEXT();
        }

        case ScriptStepKind::Cons: {
            NEED(2);
            SAVE();
            N5cHandle tail;
            ThrowError(sp[-2]->ToList(tail));
            N5cResource* cell = new N5cList(sp[-1], tail.As<N5cList>());
            Drop(*--sp);
            Drop(std::exchange(sp[-1], cell));
            NEXT();
        }

        case ScriptStepKind::ForEachNext: {
            NEED(2);
            SAVE();
            double number = 0;
            ThrowError(sp[-1]->ToNumber(number));
            const std::uint32_t count = sp[-2]->Count();
            if (!(number >= 0 && number < count)) {
                Drop(*--sp);
                Drop(*--sp);
                JUMP();
            }
            N5cHandle key, value;
            ThrowError(sp[-2]->GetAt(static_cast<std::uint32_t>(number), key, value));
            Drop(*--sp);
            Drop(*--sp);
            *sp++ = value.Detach();
            *sp++ = key.Detach();
            *sp++ = new N5cNumber(std::floor(number) + 1);
            NEXT();
        }

        case ScriptStepKind::CaseTest: {
            NEED(2);
            SAVE();
            N5cResource* result = Operate(*this, ScriptWord::Equal, sp[-2], sp[-1]);
            Drop(*--sp);
            if (IsTrue(result))
                Drop(*--sp);
            *sp++ = result;
            NEXT();
        }

            // ---- Calls

        case ScriptStepKind::Call: {
            NEED(2);
            N5cHandle callee(*--sp, false), arguments(*--sp, false);
            SAVE();
            if (callee->GetKind() == Kind::Function) {
                if (++endless.steps >= EndlessCheck) [[unlikely]]
                    CheckEndless();
                if (!CallPlain(callee, arguments))
                    ThrowError(CallFunction(static_cast<N5cFunction&>(*callee), *arguments));
            } else {
                N5cHandle list;
                ThrowError(arguments->ToList(list));
                ThrowCallError(callee->Call(static_cast<N5cList&>(*list)));
                if (clearing != clearings)
                    return;
            }
            LOAD();
            continue;
        }

        case ScriptStepKind::Return:
        case ScriptStepKind::Yield:
            NEED(1);
            SAVE();
            if (LeaveCall(step->kind == ScriptStepKind::Return))
                return;
            LOAD();
            continue;

        case ScriptStepKind::DeclareCoroutineVar: {
            NEED(2);
            const N5cHandle name(*--sp, false), coroutine(*--sp, false);
            SAVE();
            StartDeclared(*coroutine, *name);
            LOAD();
            continue;
        }

        case ScriptStepKind::NewFunction:
            *sp++ = new N5cFunction;
            NEXT();

        // The body begins behind the jump that follows.
        case ScriptStepKind::AddFunctionBody: {
            SAVE();
            ScriptParameters parameters = TakeParameters();
            Need(1);
            if (top[-1]->GetKind() != Kind::Function)
                throw N5cException("damaged script");
            const bool plain = ArePlain(parameters);
            static_cast<N5cFunction*>(top[-1])->bodies.push_back(
                {std::move(parameters), CodeBlockUse(block), steps[step->next].next, plain});
            sp = top;
            NEXT();
        }

        case ScriptStepKind::NewCoroutine: {
            NEED(1);
            SAVE();
            N5String name;
            sp[-1]->ToString(name); // an anonymous one has nil there
            Drop(std::exchange(sp[-1], new N5cCoroutine(std::move(name))));
            NEXT();
        }

        case ScriptStepKind::SetCoroutineBody: {
            SAVE();
            ScriptParameters parameters = TakeParameters();
            Need(1);
            if (top[-1]->GetKind() != Kind::Coroutine)
                throw N5cException("damaged script");
            static_cast<N5cCoroutine*>(top[-1])->SetBody(std::move(parameters), CodeBlockUse(block),
                                                         steps[step->next].next);
            sp = top;
            NEXT();
        }

        case ScriptStepKind::ParamRequired:
        case ScriptStepKind::ParamPattern:
        case ScriptStepKind::ParamAny:
        case ScriptStepKind::ParamOptional:
        case ScriptStepKind::ParamRest:
        case ScriptStepKind::ParamAnyRest:
            SAVE();
            MakeParameter(static_cast<ScriptWord>(step->kind));
            sp = top;
            NEXT();

            // ---- Events

        case ScriptStepKind::AddEventHandler:
        case ScriptStepKind::AddTrigger: {
            NEED(1);
            const N5cHandle name(*--sp, false);
            SAVE();
            AddHandler(step->kind == ScriptStepKind::AddTrigger ? &N5cTable::triggers
                                                                : &N5cTable::eventHandlers,
                       *name, step->next);
            JUMP();
        }

        case ScriptStepKind::RemoveEventHandler:
        case ScriptStepKind::RemoveTrigger: {
            NEED(1);
            const N5cHandle name(*--sp, false);
            SAVE();
            RemoveHandler(step->kind == ScriptStepKind::RemoveTrigger ? &N5cTable::triggers
                                                                      : &N5cTable::eventHandlers,
                          name.GetString());
            NEXT();
        }

        case ScriptStepKind::NextEvent: {
            NEED(1);
            N5cResource* event = NextEvent(*sp[-1]);
            Drop(*--sp);
            if (!event) {
                JUMP();
            }
            *sp++ = Hold(event);
            NEXT();
        }

        case ScriptStepKind::MatchEventField: {
            NEED(3);
            SAVE();
            N5cHandle member, result;
            const bool matches =
                sp[-3]->GetMember(*sp[-1], member, false) == ScriptResult::Success && member &&
                sp[-2]->BinaryOp(ScriptWord::Equal, member.Get(), result) == ScriptResult::Success &&
                result && result->IsTrue();
            Drop(*--sp);
            Drop(*--sp);
            if (!matches) {
                JUMP();
            }
            NEXT();
        }

        case ScriptStepKind::HasEventField: {
            NEED(2);
            SAVE();
            N5cHandle member;
            const bool has = sp[-2]->GetMember(*sp[-1], member, false) == ScriptResult::Success;
            Drop(*--sp);
            if (!has) {
                JUMP();
            }
            NEXT();
        }

        case ScriptStepKind::PostEvent: {
            NEED(1);
            const N5cHandle event(*--sp, false);
            PostEvent(event);
            NEXT();
        }

        case ScriptStepKind::RunHandlers:
            SAVE();
            RunEventHandlers(CoroutineScopes());
            if (clearing != clearings)
                return;
            NEXT();

            // ---- Values

        case ScriptStepKind::PushNumber:
        case ScriptStepKind::PushString:
            *sp++ = Hold(step->constant);
            NEXT();

        case ScriptStepKind::PushEmptyList:
            *sp++ = new N5cList;
            NEXT();

        case ScriptStepKind::Dup:
        case ScriptStepKind::Dup2:
            NEED(1);
            *sp = Hold(sp[-1]);
            ++sp;
            NEXT();

        case ScriptStepKind::Pop:
            NEED(1);
            Drop(*--sp);
            NEXT();

            // ---- Variables

        case ScriptStepKind::LoadNamed: {
            SAVE();
            N5cResource* value = Lookup(*step->constant);
            *sp++ = value ? value : MakeVariable(*step->constant);
            NEXT();
        }

        case ScriptStepKind::LoadVar: {
            NEED(1);
            SAVE();
            N5cResource* value = LoadVariable(*sp[-1]);
            Drop(std::exchange(sp[-1], value));
            NEXT();
        }

        case ScriptStepKind::RefNamed:
            SAVE();
            *sp++ = FindPlace(*step->constant, false).Detach();
            NEXT();

        case ScriptStepKind::LoadVarRef: {
            NEED(1);
            SAVE();
            N5cResource* place = FindPlace(*sp[-1], false).Detach();
            Drop(std::exchange(sp[-1], place));
            NEXT();
        }

        case ScriptStepKind::AssignNamed:
            NEED(1);
            SAVE();
            AssignVariable(*step->constant, *sp[-1]);
            Drop(*--sp);
            NEXT();

        case ScriptStepKind::Assign:
            NEED(2);
            SAVE();
            ThrowError(sp[-1]->Assign(*sp[-2]));
            Drop(*--sp);
            Drop(*--sp);
            NEXT();

        case ScriptStepKind::DeclareNamed:
            NEED(1);
            SAVE();
            DeclareVariable(*step->constant, *sp[-1], step->mode);
            Drop(*--sp);
            NEXT();

        case ScriptStepKind::DeclareVar:
            NEED(2);
            SAVE();
            DeclareVariable(*sp[-1], *sp[-2], step->mode);
            Drop(*--sp);
            Drop(*--sp);
            NEXT();

        case ScriptStepKind::IsSet: {
            NEED(1);
            SAVE();
            N5cResource* result = new N5cNumber(IsSet(*sp[-1], step->mode));
            Drop(std::exchange(sp[-1], result));
            NEXT();
        }

        case ScriptStepKind::Unset:
            NEED(1);
            SAVE();
            Unset(*sp[-1], step->mode);
            Drop(*--sp);
            NEXT();

            // ---- Members: [key, object]

        case ScriptStepKind::MemberOf: {
            NEED(2);
            SAVE();
            N5cResource* value = LoadMember(*sp[-1], *sp[-2]);
            Drop(*--sp);
            Drop(std::exchange(sp[-1], value));
            NEXT();
        }

        case ScriptStepKind::LoadLocal: {
            NEED(1);
            SAVE();
            N5cResource* value = LoadMember(scopes.Innermost(), *sp[-1]);
            Drop(std::exchange(sp[-1], value));
            NEXT();
        }

        case ScriptStepKind::MemberRefOf: {
            NEED(2);
            SAVE();
            N5cHandle place;
            ThrowError(sp[-1]->GetMemberRef(*sp[-2], place, true));
            Drop(*--sp);
            Drop(std::exchange(sp[-1], place.Detach()));
            NEXT();
        }

        case ScriptStepKind::LoadLocalRef: {
            NEED(1);
            SAVE();
            N5cHandle place;
            ThrowError(scopes.Innermost().GetMemberRef(*sp[-1], place, true));
            Drop(std::exchange(sp[-1], place.Detach()));
            NEXT();
        }

        case ScriptStepKind::AssignMember: // [value, key, object]
            NEED(3);
            SAVE();
            AssignMember(*sp[-1], *sp[-2], *sp[-3]);
            Drop(*--sp);
            Drop(*--sp);
            Drop(*--sp);
            NEXT();

        case ScriptStepKind::FirstSequence:
        case ScriptStepKind::Refuse:
            break;
        }
        SAVE();
        throw N5cException("damaged script");
    }

#undef SAVE
#undef LOAD
#undef NEXT
#undef JUMP
#undef NEED
}
