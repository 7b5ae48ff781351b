#pragma once

#include "engine/script/handle.h"

#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

class N5cVM;
class NumberedBody;
class ScopeStack;
struct CompiledScript;
struct ScriptStep;

// One compiled program in the machine. Running programs, functions, coroutines, handlers, triggers and call
// frames use it; it goes with its last use.
class N5cCodeBlock {
public:
    using Files = std::shared_ptr<std::multiset<std::string, std::less<>>>;

    // Refuses a program that the machine could not step through, with a script error. While a block with a
    // name lives, the name is among the files.
    N5cCodeBlock(CompiledScript script, std::string name, Files files, ScopeStack& variables);
    ~N5cCodeBlock();
    N5cCodeBlock(const N5cCodeBlock&) = delete;
    N5cCodeBlock& operator=(const N5cCodeBlock&) = delete;

    const std::vector<std::uint32_t>& Words() const;

    // The file it was run from, as it was named then; empty for a text from memory.
    const std::string& Name() const { return name; }

    // Where a word came from: the source's full path, and a zero-based line or -1.
    std::string SourceName() const;
    std::int32_t LineOf(std::uint32_t position) const;
    bool HasLines() const;

    // The body of a function with these parameters; null when it needs names.
    const NumberedBody* Number(std::uint32_t entry, const std::vector<std::uint32_t>& parameters);

private:
    friend class CodeBlockUse;
    friend class N5cVM;

    void Decode(const ScopeStack& variables);
    void JoinSteps(ScopeStack& variables);
    void JoinNamed(ScriptStep& step);
    void JoinScopes();
    void PlaceSteps();

    std::unique_ptr<CompiledScript> script;
    std::string name;
    Files files;
    std::vector<N5cHandle> constants;
    std::unique_ptr<ScriptStep[]> steps;
    std::unordered_map<std::uint32_t, std::unique_ptr<NumberedBody>> numberedBodies; // by their entry
    std::uint32_t names = 0; // the numbers of its names are below it
    bool isSavedState = false;
    std::int32_t uses = 0;
};

class CodeBlockUse {
public:
    CodeBlockUse() = default;
    explicit CodeBlockUse(N5cCodeBlock* block)
        : block(block) {
        if (block)
            ++block->uses;
    }
    CodeBlockUse(const CodeBlockUse& other)
        : CodeBlockUse(other.block) {}
    CodeBlockUse(CodeBlockUse&& other) noexcept
        : block(std::exchange(other.block, nullptr)) {}
    ~CodeBlockUse() {
        if (block && --block->uses == 0)
            delete block;
    }
    CodeBlockUse& operator=(CodeBlockUse other) noexcept {
        std::swap(block, other.block);
        return *this;
    }

    N5cCodeBlock* Get() const { return block; }
    N5cCodeBlock* operator->() const { return block; }
    explicit operator bool() const { return block != nullptr; }

private:
    N5cCodeBlock* block = nullptr;
};
