#include "engine/script/code_block.h"

#include "engine/script/compiler.h"
#include "engine/script/names.h"
#include "engine/script/numbered_body.h"
#include "engine/script/scope_stack.h"
#include "engine/script/stack_reader.h"
#include "engine/script/steps.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>
#include <unordered_map>

N5cCodeBlock::N5cCodeBlock(CompiledScript compiled, std::string blockName, Files nameList,
                           ScopeStack& variables)
    : script(std::make_unique<CompiledScript>(std::move(compiled)))
    , name(std::move(blockName))
    , files(std::move(nameList)) {
    Decode(variables);
    JoinSteps(variables);
    JoinScopes();
    PlaceSteps();
    names = CountOfNames();
    if (!name.empty())
        files->insert(name);
}

N5cCodeBlock::~N5cCodeBlock() {
    if (!name.empty())
        files->erase(files->find(name));
}

const std::vector<std::uint32_t>& N5cCodeBlock::Words() const { return script->code; }

std::string N5cCodeBlock::SourceName() const { return script->lines ? script->lines->source : std::string(); }

std::int32_t N5cCodeBlock::LineOf(std::uint32_t position) const {
    return script->lines ? script->lines->LineOf(position) : -1;
}

const NumberedBody* N5cCodeBlock::Number(std::uint32_t entry, const std::vector<std::uint32_t>& parameters) {
    const auto [found, isNew] = numberedBodies.try_emplace(entry);
    if (!isNew)
        return found->second.get();

    // A call knows its body by the steps. Two bodies that lie in memory as they lie in the program would have
    // the same, so the later one is made elsewhere.
    const auto isTaken = [this](const ScriptStep* first) {
        return std::ranges::any_of(numberedBodies, [&](const auto& other) {
            return other.second && other.second->Steps() == first;
        });
    };
    std::vector<std::unique_ptr<NumberedBody>> inTheWay;
    std::unique_ptr<NumberedBody> body = NumberedBody::Make(*script, steps.get(), entry, parameters);
    while (body && isTaken(body->Steps())) {
        inTheWay.push_back(std::move(body));
        body = NumberedBody::Make(*script, steps.get(), entry, parameters);
    }
    if (body)
        for (const NumberedBody::Scope& scope : body->Scopes())
            for (const NumberedBody::Variable& variable : scope.variables)
                AddLocalName(variable.name);
    found->second = std::move(body);
    return found->second.get();
}

bool N5cCodeBlock::HasLines() const { return script->lines != nullptr; }

void N5cCodeBlock::Decode(const ScopeStack& variables) {
    const std::vector<std::uint32_t>& words = script->code;
    const auto count = static_cast<std::uint32_t>(words.size());
    if (count >= std::numeric_limits<std::uint32_t>::max() / sizeof(ScriptStep))
        throw N5cException("script is too long");
    steps = std::make_unique<ScriptStep[]>(count + 1);
    std::unordered_map<std::string_view, N5cResource*> texts;
    ScriptStackReader stack(steps.get());

    for (std::uint32_t position = 0, size; position < count; position += size) {
        size = ScriptInstructionSize(words.data(), count, position);
        if (size == 0)
            throw N5cException("damaged script");
        ScriptStep& step = steps[position];
        step.kind = static_cast<ScriptStepKind>(words[position]);
        step.next = position + size;
        switch (DescribeScriptWord(words[position]).operands) {
        case ScriptOperands::Target:
            step.target = words[position + 1];
            if (step.target >= count)
                throw N5cException("damaged script");
            break;
        case ScriptOperands::Mode:
            step.mode = static_cast<std::uint16_t>(std::min(words[position + 1], 0xFFFFu));
            break;
        case ScriptOperands::Number:
            step.number =
                ScriptValue::FromNative(
                    std::bit_cast<double>(words[position + 1] | std::uint64_t{words[position + 2]} << 32))
                    .Number();
            break;
        case ScriptOperands::Text: {
            const std::string_view text(reinterpret_cast<const char*>(&words[position + 2]),
                                        words[position + 1]);
            N5cResource*& constant = texts[text];
            if (!constant) {
                N5cResource* shared = variables.SharedText(KnownNumberOfName(text));
                constant =
                    constants.emplace_back(shared ? N5cHandle(shared, true) : N5cHandle::New<N5cString>(text))
                        .Get();
            }
            step.constant = constant;
            break;
        }
        default:
            break;
        }
        stack.Read(position);
    }
}

// A variable's value is followed by what is done with it.
void N5cCodeBlock::JoinNamed(ScriptStep& step) {
    using Kind = ScriptStepKind;
    const ScriptStep& second = steps[step.second];
    switch (second.kind) {
    case Kind::MemberOf:
        step.kind = Kind::MemberOfNamed;
        break;
    case Kind::CallWith:
        step.kind = Kind::CallNamed;
        break;
    case Kind::Call:
        step.kind = Kind::CallNamedWithOne;
        break;
    case Kind::WithConstant:
        step.kind = Kind::NamedWithConstant;
        break;
    case Kind::WithNamed:
        step.kind = Kind::NamedWithNamed;
        break;
    case Kind::JumpUnless:
        step.kind = Kind::JumpUnlessNamed;
        break;
    case Kind::JumpUnlessConstant:
        step.kind = Kind::NamedJumpUnlessConstant;
        break;
    case Kind::JumpUnlessNamed:
        step.kind = Kind::NamedJumpUnlessNamed;
        break;
    default:
        if (second.kind < Kind::Equal || second.kind > Kind::Remainder)
            return;
        step.kind = Kind::WithNamed;
        step.mode = static_cast<std::uint16_t>(second.kind);
        step.next = second.next;
        return;
    }
    step.mode = second.mode;
    step.next = second.next;

    // And where does the result go?
    const bool constant = step.kind == Kind::NamedWithConstant;
    if (!constant && step.kind != Kind::NamedWithNamed)
        return;
    const ScriptStep& third = steps[step.next];
    if (third.kind == Kind::AssignNamed)
        step.kind = constant ? Kind::AssignNamedWithConstant : Kind::AssignNamedWithNamed;
    else if (third.kind == Kind::DeclareNamed)
        step.kind = constant ? Kind::DeclareNamedWithConstant : Kind::DeclareNamedWithNamed;
    else
        return;
    step.next = third.next;
}

// Backwards, so that a sequence can begin with another one.
void N5cCodeBlock::JoinSteps(ScopeStack& variables) {
    using Kind = ScriptStepKind;
    for (std::uint32_t position = static_cast<std::uint32_t>(script->code.size()); position-- > 0;) {
        ScriptStep& step = steps[position];
        if (step.kind == Kind::Refuse)
            continue;
        while (steps[step.next].kind == Kind::Skip)
            step.next = steps[step.next].next;
        const ScriptStep& second = steps[step.next];
        const ScriptStep& third = steps[second.next];
        step.second = step.next;
        const auto join = [&](Kind kind, const ScriptStep& last) {
            step.kind = kind;
            step.next = last.next;
        };
        const auto joinName = [&](Kind kind, const ScriptStep& last) {
            join(kind, last);
            step.name = NumberOfName(static_cast<N5cString*>(step.constant)->Text());
            variables.ShareText(step.name, *step.constant);
            step.second = step.next;
        };

        if (step.kind == Kind::PushString && second.kind == Kind::LoadVar) {
            joinName(Kind::LoadNamed, second);
            JoinNamed(step);
        } else if (step.kind == Kind::PushString && second.kind == Kind::LoadVarRef) {
            if (third.kind == Kind::Assign) {
                joinName(Kind::AssignNamed, third);
            } else if (third.kind == Kind::AssignMember) {
                joinName(Kind::AssignMemberOfNamed, second);
                step.next = third.next;
            } else {
                const bool changes = third.kind == Kind::MemberRefOf || third.kind == Kind::ChangeMemberOf;
                joinName(changes ? Kind::ChangeNamed : Kind::RefNamed, second);
            }
        } else if (step.kind == Kind::PushString && second.kind == Kind::DeclareVar) {
            step.mode = second.mode;
            joinName(Kind::DeclareNamed, second);
        } else if (step.kind == Kind::PushString && second.kind == Kind::MemberOfNamed) {
            join(Kind::FieldOfNamed, second);
        } else if (step.kind == Kind::PushString && second.kind == Kind::LoadNamed &&
                   third.kind == Kind::ValueToScope && steps[third.next].kind == Kind::LoadLocal) {
            join(Kind::EnterMemberOfNamed, steps[third.next]);
        } else if (step.kind == Kind::PushString && second.kind == Kind::AssignMemberOfNamed) {
            join(Kind::AssignFieldOfNamed, second);
        } else if (step.kind == Kind::PushNumber && second.kind >= Kind::Equal &&
                   second.kind <= Kind::Remainder) {
            step.mode = static_cast<std::uint16_t>(second.kind);
            join(Kind::WithConstant, second);
        } else if (step.kind == Kind::PushNumber && second.kind == Kind::JumpUnless) {
            step.mode = second.mode;
            step.target = second.target;
            join(Kind::JumpUnlessConstant, second);
        } else if (step.kind == Kind::ValueToScope && second.kind == Kind::LoadLocal &&
                   third.kind == Kind::PopScope) {
            join(Kind::MemberOf, third);
        } else if (step.kind == Kind::ValueToScope && second.kind == Kind::LoadLocalRef &&
                   third.kind == Kind::PopScope) {
            const ScriptStep& fourth = steps[third.next];
            if (fourth.kind == Kind::Assign)
                join(Kind::AssignMember, fourth);
            else if (fourth.kind == Kind::AssignMember || fourth.kind == Kind::MemberRefOf ||
                     fourth.kind == Kind::ChangeMemberOf)
                join(Kind::ChangeMemberOf, third);
            else
                join(Kind::MemberRefOf, third);
        } else if ((step.kind == Kind::Equal ||
                    (step.kind >= Kind::Greater && step.kind <= Kind::GreaterOrEqual)) &&
                   second.kind == Kind::JumpIfFalse) {
            step.mode = static_cast<std::uint16_t>(step.kind);
            step.target = second.target;
            join(Kind::JumpUnless, second);
        } else if (step.kind == Kind::Not && second.kind == Kind::JumpIfFalse && second.target > position) {
            step.target = second.target;
            join(Kind::JumpIfTrue, second);
        } else if (step.kind == Kind::IsSet || step.kind == Kind::Unset) {
            // `isset t.x` and `unset t.x` enter t as a scope for this one step.
            step.mode = second.kind == Kind::PopScope;
        } else if (step.kind == Kind::Jump && step.target <= position) {
            step.kind = Kind::Loop;
        } else if (step.kind == Kind::JumpIfTrue && step.target <= position) {
            step.kind = Kind::LoopIfTrue;
        }
    }
}

// Once nobody asks any more what a single PopScope stands behind.
void N5cCodeBlock::JoinScopes() {
    using Kind = ScriptStepKind;
    for (std::uint32_t position = static_cast<std::uint32_t>(script->code.size()); position-- > 0;) {
        ScriptStep& step = steps[position];
        const ScriptStep& second = steps[step.next];
        if (step.kind == Kind::PopScope &&
            (second.kind == Kind::PopScope || second.kind == Kind::PopScopes)) {
            step.mode = static_cast<std::uint16_t>(second.kind == Kind::PopScope ? 2 : second.mode + 1);
            if (step.mode > 0) {
                step.kind = Kind::PopScopes;
                step.next = second.next;
            }
        } else if (step.kind == Kind::PushScope && second.kind == Kind::DeclareNamedWithConstant) {
            step.kind = Kind::PushScopeAndConstant;
        } else if (step.kind == Kind::PushScope && second.kind == Kind::DeclareNamedWithNamed) {
            step.kind = Kind::PushScopeAndNamed;
        } else if (step.kind == Kind::Loop && steps[step.target].kind == Kind::NamedJumpUnlessConstant) {
            step.kind = Kind::LoopWhileNamed;
        }
    }
}

// Positions become distances.
void N5cCodeBlock::PlaceSteps() {
    using Kind = ScriptStepKind;
    for (std::uint32_t position = 0; position < script->code.size(); ++position) {
        ScriptStep& step = steps[position];
        step.next *= sizeof(ScriptStep);
        step.second *= sizeof(ScriptStep);
        const bool jumps =
            DescribeScriptWord(static_cast<std::uint32_t>(step.kind)).operands == ScriptOperands::Target ||
            step.kind == Kind::Loop || step.kind == Kind::LoopWhileNamed || step.kind == Kind::LoopIfTrue ||
            step.kind == Kind::JumpUnless || step.kind == Kind::JumpUnlessConstant;
        if (jumps)
            step.target *= sizeof(ScriptStep);
    }
}
