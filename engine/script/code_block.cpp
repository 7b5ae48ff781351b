#include "engine/script/code_block.h"

#include "engine/script/compiler.h"
#include "engine/script/steps.h"
#include "engine/script/values.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <unordered_map>

N5cCodeBlock::N5cCodeBlock(CompiledScript compiled, std::string blockName, Files nameList)
    : script(std::make_unique<CompiledScript>(std::move(compiled)))
    , name(std::move(blockName))
    , files(std::move(nameList)) {
    Decode();
    JoinSteps();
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

bool N5cCodeBlock::HasLines() const { return script->lines != nullptr; }

void N5cCodeBlock::Decode() {
    const std::vector<std::uint32_t>& words = script->code;
    const auto count = static_cast<std::uint32_t>(words.size());
    steps = std::make_unique<ScriptStep[]>(count + 1);
    std::unordered_map<std::string_view, N5cResource*> texts;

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
            step.constant = constants
                                .emplace_back(N5cHandle::New<N5cNumber>(std::bit_cast<double>(
                                    words[position + 1] | std::uint64_t{words[position + 2]} << 32)))
                                .Get();
            break;
        case ScriptOperands::Text: {
            const std::string_view text(reinterpret_cast<const char*>(&words[position + 2]),
                                        words[position + 1]);
            N5cResource*& constant = texts[text];
            if (!constant)
                constant = constants.emplace_back(N5cHandle::New<N5cString>(text)).Get();
            step.constant = constant;
            break;
        }
        default:
            break;
        }
    }
}

// Backwards, so that a sequence can begin with another one.
void N5cCodeBlock::JoinSteps() {
    using Kind = ScriptStepKind;
    for (std::uint32_t position = static_cast<std::uint32_t>(script->code.size()); position-- > 0;) {
        ScriptStep& step = steps[position];
        if (step.kind == Kind::Refuse)
            continue;
        const ScriptStep& second = steps[step.next];
        const ScriptStep& third = steps[second.next];
        const auto join = [&](Kind kind, const ScriptStep& last) {
            step.kind = kind;
            step.next = last.next;
        };
        const auto word = static_cast<std::uint32_t>(step.kind);

        if (step.kind == Kind::PushString && second.kind == Kind::LoadVar) {
            join(Kind::LoadNamed, second);
        } else if (step.kind == Kind::PushString && second.kind == Kind::LoadVarRef) {
            if (third.kind == Kind::Assign)
                join(Kind::AssignNamed, third);
            else
                join(Kind::RefNamed, second);
        } else if (step.kind == Kind::PushString && second.kind == Kind::DeclareVar) {
            step.mode = second.mode;
            join(Kind::DeclareNamed, second);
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
            else
                join(Kind::MemberRefOf, third);
        } else if ((step.kind == Kind::Equal ||
                    (step.kind >= Kind::Greater && step.kind <= Kind::GreaterOrEqual)) &&
                   second.kind == Kind::JumpIfFalse) {
            step.mode = static_cast<std::uint16_t>(word);
            step.target = second.target;
            join(Kind::JumpUnless, second);
        } else if (step.kind == Kind::IsSet || step.kind == Kind::Unset) {
            // `isset t.x` and `unset t.x` enter t as a scope for this one step.
            step.mode = second.kind == Kind::PopScope;
        }
    }
}
