#pragma once

#include "engine/script/steps.h"

#include <memory>
#include <vector>

struct CompiledScript;

// The body of a function as it runs as long as nobody asks for its variables by their names: each has a
// numbered place in the call, and blocks open no scopes. N5cVM::NameLocals makes scopes of all that is there
// before anybody looks at it; then the calls go on in the steps of their program, where the same positions
// mean the same.
class NumberedBody {
public:
    struct Variable {
        std::uint32_t name;
        bool storable;
    };
    struct Scope {
        std::uint32_t outer; // None: the function's own
        std::uint32_t firstPlace = 0;
        std::vector<Variable> variables; // in the order of their places
        bool isObject = false;           // a value that was entered, or a table that is being made
    };
    static constexpr std::uint32_t None = ~0u;

    // Parameters are names; each has the place of its position. Null for a body that needs scopes, because it
    // declares handlers or calculates names.
    static std::unique_ptr<NumberedBody> Make(const CompiledScript& script, const ScriptStep* steps,
                                              std::uint32_t entry,
                                              const std::vector<std::uint32_t>& parameters);

    const ScriptStep* Steps() const { return steps; } // distances are those of the program's steps
    std::uint32_t CountPlaces() const { return places; }
    const std::vector<Scope>& Scopes() const { return scopes; }
    std::uint32_t ScopeAt(std::uint32_t position) const { return scopeAt[position - entry]; }
    const std::vector<std::uint32_t>& OtherNames() const { return otherNames; } // that it looks for outside
    bool MayAsk(const NumberedBody& caller) const; // for a variable that this one has

private:
    friend class BodyNumbering;

    std::uint32_t entry = 0, places = 0;
    std::vector<Scope> scopes;          // outer ones first
    std::vector<std::uint32_t> scopeAt; // by position from the entry on: what is open before the instruction
    std::vector<std::uint32_t> otherNames;
    std::vector<ScriptStep> ownSteps;
    const ScriptStep* steps = nullptr;
    const std::uint64_t number = ++count; // an address may come again
    mutable std::uint64_t lastCaller = 0;
    mutable bool askedLastCaller = false;
    static inline std::uint64_t count = 0;
};
