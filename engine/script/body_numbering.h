#pragma once

#include "engine/script/compiler.h"
#include "engine/script/numbered_body.h"

#include <memory>
#include <optional>
#include <utility>
#include <vector>

// Makes a NumberedBody.
class BodyNumbering {
public:
    BodyNumbering(const CompiledScript& script, const ScriptStep* steps, std::uint32_t entry)
        : code(script.code)
        , steps(steps)
        , entry(entry) {}

    bool Read(const std::vector<std::uint32_t>& parameters);
    void Write();

    std::unique_ptr<NumberedBody> body = std::make_unique<NumberedBody>();

private:
    using Kind = ScriptStepKind;
    static constexpr std::uint32_t None = NumberedBody::None;

    struct Declaration {
        std::uint32_t position, scope, name;
        bool storable;
    };
    struct Jump {
        std::uint32_t from, to;
    };
    struct Found { // a name's variable, seen from somewhere in the body
        std::uint32_t place;
        std::uint32_t objects; // that are asked for it first
        bool isDeclared;       // whichever way leads here
    };

    ScriptWord WordAt(std::uint32_t position) const { return static_cast<ScriptWord>(code[position]); }
    std::uint32_t& ScopeAt(std::uint32_t position) { return body->scopeAt[position - entry]; }
    NumberedBody::Scope& InnermostAt(std::uint32_t position) { return body->scopes[ScopeAt(position)]; }

    // ---- numbered_body.cpp: follows every way through the body to know which scopes are open where, and
    // finds each name's place
    std::uint32_t NameBefore(std::uint32_t position) const;
    bool Visit(std::uint32_t position, std::uint32_t scope);
    bool Follow(std::uint32_t position);
    std::uint32_t OpenScope(std::uint32_t outer, bool isObject);
    bool IsOpenAt(std::uint32_t scope, std::uint32_t position);
    bool IsInObject(std::uint32_t position);
    bool IsRepeated(std::uint32_t declaration);
    bool Declare();
    void PlaceVariables();
    bool Find(std::uint32_t position, std::uint32_t name, std::optional<Found>& found);
    bool FindAll();

    // ---- numbered_steps.cpp
    ScriptStep& OwnStep(std::uint32_t position) { return body->ownSteps[position - entry]; }
    void Number(std::uint32_t position);
    void NumberLoad(ScriptStep& step, std::uint32_t position);
    void NumberCalculation(ScriptStep& step, std::uint32_t position);
    bool SetTo(ScriptStep& step, std::uint32_t position);
    void CloseScopes(ScriptStep& step, std::uint32_t position);
    const Found* FoundAt(std::uint32_t position) const {
        const auto& found = names[position - entry];
        return found ? &*found : nullptr;
    }
    bool IsOwn(std::uint32_t position) const { return FoundAt(position) && FoundAt(position)->objects == 0; }

    const ScriptCode& code;
    const ScriptStep* const steps;
    const std::uint32_t entry;
    std::uint32_t end = 0;
    std::vector<std::uint32_t> before; // by position: the instruction in front of it
    std::vector<std::uint32_t> waiting;
    std::vector<Declaration> declarations;
    std::vector<Jump> jumps;
    std::vector<std::pair<std::uint32_t, std::uint32_t>> uses; // positions and names
    std::vector<std::optional<Found>> names;                   // by the position of their text
    std::vector<std::uint32_t> besides; // by position: what a step has in place of `next` in the end
};
