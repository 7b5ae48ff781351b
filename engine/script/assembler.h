#pragma once

#include "engine/script/compiler.h"
#include "engine/script/instructions.h"
#include "engine/script/syntax_tree.h"

#include <cstdint>
#include <string_view>
#include <vector>

// Syntax tree to code words. An expression leaves exactly one value on the machine's stack, a statement none.
class N5cAssembler {
public:
    // Blob records get positions in bytes from the first code word on.
    N5cAssembler(CompiledScript& script, N5cBlobMap* blobs)
        : script(script)
        , blobs(blobs) {}

    void GenerateProgram(const N5cSyntaxNode* root);

private:
    using Node = N5cSyntaxNode;

    // A place in the code that jumps go to, before it is known or after.
    struct Label {
        static constexpr std::uint32_t Unknown = ~0u;
        std::uint32_t position = Unknown;
        std::uint32_t pending = Unknown; // the last operand that waits; it holds the one before it
    };

    // What a statement stands in decides where break, continue, return and yield lead.
    struct StackInfo {
        enum Kind : std::uint8_t { Scope, Loop, Switch, Function, Coroutine, EventBody, Handler } kind;
        std::string_view name;
        Label* next = nullptr; // of a loop
        Label* end = nullptr;
    };
    struct Open {
        Open(N5cAssembler& assembler, const StackInfo& info)
            : assembler(assembler) {
            assembler.open.push_back(info);
        }
        ~Open() { assembler.open.pop_back(); }
        N5cAssembler& assembler;
    };

    // Words
    void Emit(ScriptWord word, const Node& node);
    void EmitOperand(std::uint32_t operand, const Node& node);
    void EmitString(std::string_view text, const Node& node);
    void EmitNumber(double value, const Node& node);
    void EmitDeclare(std::string_view name, const Node& node, std::uint32_t mode = 0);
    void EmitLoad(std::string_view name, const Node& node);
    void EmitAssign(std::string_view name, const Node& node);
    void EmitYield(const Node& node);
    void EmitJump(ScriptWord word, Label& target, const Node& node);
    void Place(Label& label);

    // Contexts
    void GenerateLeaveLoop(const Node& node);                                 // break and continue
    int LeaveBody(const Node& node);                                          // for return
    int RequireCoroutine(const Node& node, const char* word, bool inClauses); // for yield and its kin

    // Statements
    void Generate(const Node& node);
    void GenerateAll(const Node* first);
    void GenerateBlock(const Node& node);
    void GenerateIf(const Node& node);
    void GenerateWhile(const Node& node);
    void GenerateDo(const Node& node);
    void GenerateFor(const Node& node);
    void GenerateForeach(const Node& node);
    void GenerateSwitch(const Node& node);
    void GenerateReturn(const Node& node);
    void GenerateSleep(const Node& node);
    void GenerateWith(const Node& node);
    void GenerateUnset(const Node& node);
    void GenerateUnsetEvent(const Node& node);
    void GenerateCallCoroutine(const Node& node);
    void GenerateTrigger(const Node& node);
    void GenerateOn(const Node& node);
    void GenerateWait(const Node& node);
    void GenerateEventClause(const Node& node);

    // Expressions. To be written: the variable itself is wanted instead of its value.
    enum class Access : bool { Read, Write };
    void GenerateValue(const Node& node, Access access = Access::Read);
    void GenerateOptional(const Node* node, const Node& parent);
    void EnterMember(const Node& member, Access access);
    void GenerateCall(const Node& node, Access access);
    void GenerateList(const Node& node);
    void GenerateTable(const Node& node);
    void GeneratePrefix(const Node& node);
    void GenerateOperand(const Node& node);
    void GenerateLazyOperand(const Node& node, ScriptWord jump);
    void GenerateIsSet(const Node& node);
    void GenerateAllocBlob(const Node& node);
    void GenerateFunction(const Node& node);
    void GenerateParameter(const Node& node);

    CompiledScript& script;
    N5cBlobMap* blobs;
    std::vector<StackInfo> open;
};
