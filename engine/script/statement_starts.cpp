/*
 * Runs a program's words once through a ScriptStackReader to note where no value or function body
 * is pending, with the number of open scopes, in rising positions that FindNext can search by
 * halves.
 */
#include "engine/script/statement_starts.h"

#include "engine/script/stack_reader.h"
#include "engine/script/steps.h"

#include <algorithm>
#include <bit>
#include <memory>

StatementStarts::StatementStarts(const ScriptCode& code)
    : starts{{0, 0}} {
    const auto count = static_cast<std::uint32_t>(code.size());
    const auto steps = std::make_unique<ScriptStep[]>(count + 1); // the reader marks them
    ScriptStackReader stack(steps.get());
    for (std::uint32_t position = 0; position < count;) {
        ScriptStep& step = steps[position];
        step.kind = static_cast<ScriptStepKind>(code[position]);
        const ScriptOperands operands = DescribeScriptWord(code[position]).operands;
        // Read uses target and number, so they are filled in before it; a number's low word comes
        // first.
        if (operands == ScriptOperands::Target)
            step.target = code[position + 1];
        else if (operands == ScriptOperands::Number)
            step.number = std::bit_cast<double>(code[position + 1] | std::uint64_t{code[position + 2]} << 32);
        stack.Read(position);
        position += ScriptInstructionSize(code.data(), count, position);
        if (position < count && stack.IsEmpty())
            starts.push_back({position, stack.CountScopes()});
    }
    // With 0 scopes it fits every search that gets this far.
    starts.push_back({count - 1, 0});
}

StatementStarts::Start StatementStarts::FindNext(std::uint32_t position) const {
    const auto next = std::ranges::lower_bound(starts, position, {}, &Start::position);
    const std::uint32_t scopes = next == starts.begin() ? 0 : std::prev(next)->scopes;
    // With starts at 10, 20 and 30 in 1, 2 and 1 scopes, position 15 passes over 20 and gives 30.
    const auto found =
        std::find_if(next, starts.end(), [&](const Start& start) { return start.scopes <= scopes; });
    return found == starts.end() ? starts.back() : *found;
}
