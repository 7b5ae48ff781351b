/*
 * Writes the code words of a script and keeps track of jumps and of the constructs that are open
 * around a statement. Words are appended to one array, and jump operands are indices into it, so
 * nothing may be inserted before words that are already written. Jumps to places not yet known are
 * chained through their own operands until the label is placed. Statements that leave a construct
 * walk the open ones from the innermost outwards, to find their target, what must be cleared from
 * the stack, or an error to throw.
 */
#include "engine/script/assembler.h"

#include <bit>
#include <cstring>

static_assert(std::endian::native == std::endian::little, "code words hold texts and numbers low byte first");

void N5cAssembler::GenerateProgram(const Node* root) {
    if (root)
        GenerateAll(root->first);
    // A null root still gives a valid program of this one word. It has no node, so no line is
    // recorded for it.
    script.code.push_back(static_cast<std::uint32_t>(ScriptWord::End));
}

void N5cAssembler::Emit(ScriptWord word, const Node& node) {
    EmitOperand(static_cast<std::uint32_t>(word), node);
}

void N5cAssembler::EmitOperand(std::uint32_t operand, const Node& node) {
    // Recorded before the push, while the size is still the index of the new word.
    if (script.lines)
        script.lines->Record(script.code.size(), node.line);
    script.code.push_back(operand);
}

void N5cAssembler::EmitString(std::string_view text, const Node& node) {
    Emit(ScriptWord::PushString, node);
    ScriptCode& code = script.code;
    code.push_back(static_cast<std::uint32_t>(text.size()));
    std::size_t start = code.size();
    // Rounded up to whole words, with zeros filling the rest: 5 bytes take 2 words. The length
    // word before them counts bytes, so the padding isn't part of the text.
    code.resize(start + (text.size() + 3) / 4);
    if (!text.empty())
        std::memcpy(&code[start], text.data(), text.size());
}

void N5cAssembler::EmitNumber(double value, const Node& node) {
    Emit(ScriptWord::PushNumber, node);
    // The low half goes first, then the high one.
    auto bits = std::bit_cast<std::uint64_t>(value);
    script.code.push_back(static_cast<std::uint32_t>(bits));
    script.code.push_back(static_cast<std::uint32_t>(bits >> 32));
}

void N5cAssembler::EmitDeclare(std::string_view name, const Node& node, std::uint32_t mode) {
    EmitString(name, node);
    Emit(ScriptWord::DeclareVar, node);
    EmitOperand(mode, node);
}

void N5cAssembler::EmitLoad(std::string_view name, const Node& node) {
    EmitString(name, node);
    Emit(ScriptWord::LoadVar, node);
}

void N5cAssembler::EmitAssign(std::string_view name, const Node& node) {
    EmitString(name, node);
    Emit(ScriptWord::LoadVarRef, node);
    Emit(ScriptWord::Assign, node);
}

// A coroutine that goes on hears the frame's events first.
void N5cAssembler::EmitYield(const Node& node) {
    Emit(ScriptWord::Yield, node);
    Emit(ScriptWord::RunHandlers, node);
}

void N5cAssembler::EmitJump(ScriptWord word, Label& target, const Node& node) {
    Emit(word, node);
    if (target.position != Label::Unknown) {
        EmitOperand(target.position, node);
        return;
    }
    // The operand holds the previous waiting one for now, and the label remembers this one. After
    // jumps with operands at 10 and 20, word 20 holds 10, word 10 holds Unknown and pending is 20.
    EmitOperand(target.pending, node);
    target.pending = static_cast<std::uint32_t>(script.code.size() - 1);
}

void N5cAssembler::Place(Label& label) {
    label.position = static_cast<std::uint32_t>(script.code.size());
    while (label.pending != Label::Unknown) {
        std::uint32_t& operand = script.code[label.pending];
        // The link must be read before the address overwrites it. The chain ends at the first
        // jump, whose operand is Unknown.
        label.pending = operand;
        operand = label.position;
    }
}

// What lies between a jump and the construct that it leaves must be cleared away by the jump itself: the
// scopes of blocks, and the current event of each event clause, which waits on the stack.

void N5cAssembler::GenerateLeaveLoop(const Node& node) {
    const bool breaks = node.kind == Syntax::Break;
    const std::string word = breaks ? "break" : "continue";
    bool passedLoop = false;
    // Clearing words are emitted on the way out, innermost first. With a loop, an event clause and
    // a block open, a break gives PopScope, Pop, Jump; whatever lies outside the target stays
    // untouched.
    for (std::size_t i = open.size(); i-- > 0;) {
        const StackInfo info = open[i];
        switch (info.kind) {
        case StackInfo::Scope:
            Emit(ScriptWord::PopScope, node);
            break;
        case StackInfo::EventBody:
            Emit(ScriptWord::Pop, node);
            break;
        case StackInfo::Loop:
        case StackInfo::Switch: {
            Label* target = breaks ? info.end : info.next;
            if (!target) // a switch has nothing to continue
                break;
            // Without a label the nearest fitting construct is meant; with one, outer ones are
            // tried until the name matches.
            if (node.text.empty() || node.text == info.name)
                return EmitJump(ScriptWord::Jump, *target, node);
            // Only chooses the message: a label that matched nothing, or no loop at all.
            passedLoop = true;
            break;
        }
        case StackInfo::Function:
        case StackInfo::Coroutine:
            throw N5cParser::Exception{word + " outside a loop", node.line};
        case StackInfo::Handler:
            throw N5cParser::Exception{word + " inside event handler", node.line};
        }
    }
    throw N5cParser::Exception{word + (passedLoop ? " to undefined label" : " outside a loop"), node.line};
}

// Both of these return the number of event clauses between the statement and the body it stands in.

int N5cAssembler::LeaveBody(const Node& node) {
    int clauses = 0;
    for (std::size_t i = open.size(); i-- > 0;) {
        switch (open[i].kind) {
        case StackInfo::Function:
        case StackInfo::Coroutine:
            return clauses;
        case StackInfo::Handler:
            throw N5cParser::Exception{"return inside event handler", node.line};
        case StackInfo::EventBody:
            ++clauses;
            break;
        default:
            break;
        }
    }
    throw N5cParser::Exception{"return outside a function", node.line};
}

int N5cAssembler::RequireCoroutine(const Node& node, const char* word, bool inClauses) {
    int clauses = 0;
    for (std::size_t i = open.size(); i-- > 0;) {
        StackInfo::Kind kind = open[i].kind;
        if (kind == StackInfo::Coroutine)
            return clauses;
        // The nearest body decides, so a plain function inside a coroutine can't yield.
        if (kind == StackInfo::Function)
            break;
        if (kind == StackInfo::Handler || (kind == StackInfo::EventBody && !inClauses))
            throw N5cParser::Exception{std::string(word) + " inside event handler", node.line};
        // An event clause gets here only when inClauses allows it, and adds 1.
        clauses += kind == StackInfo::EventBody;
    }
    throw N5cParser::Exception{std::string(word) + " outside a coroutine", node.line};
}
