#pragma once

#include <cstdint>
#include <vector>

struct ScriptStep;

// Follows the value stack through a program's instructions, from the first to the last, to find what the
// interpreter can spare: lists that are made only to be the arguments of a call, and scopes that are closed
// only to be a table.
//
// Where it loses its way, after jumps out of a statement, nothing is marked: within an expression the stack
// is always known.
class ScriptStackReader {
public:
    explicit ScriptStackReader(ScriptStep* steps)
        : steps(steps) {}

    void Read(std::uint32_t position); // of the next instruction, which has its operands already

    bool IsEmpty() const { return values.empty() && bodies.empty(); }
    std::uint32_t CountScopes() const { return static_cast<std::uint32_t>(scopes.size()); }

private:
    static constexpr std::uint32_t None = ~0u;

    struct Value {
        std::uint32_t list = None; // the instruction that began it, while it is one
        std::uint32_t last = None; // that added to it; each knows the one before it
        std::uint32_t length = 0;
    };
    struct Body { // of a function within an expression
        std::uint32_t end;
        std::size_t values, scopes;
    };

    Value Take();
    void Give(int count);
    void Lose(int count);
    void ReadCall(ScriptStep& call);

    ScriptStep* const steps;
    std::vector<Value> values;
    std::vector<std::uint32_t> scopes;   // the instructions that opened them
    std::vector<std::uint32_t> meetings; // where two ways come together: the value on top is one of two
    std::vector<Body> bodies;
    double number = 0; // the last one pushed
    bool bodyFollows = false;
};
