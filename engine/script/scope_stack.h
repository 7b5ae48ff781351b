#pragma once

#include "engine/core/arrays.h"
#include "engine/script/table.h"

// The scopes that are open: the global table at the bottom, the innermost scope at the top. Any value can be
// entered as a scope.
//
// Programs open far more scopes than they fill, and look most names up past all of them. So a scope keeps its
// first variable itself and gets a table when more is put there, tables are used again, and each scope knows
// a mask of the names in it and below it.
class ScopeStack {
public:
    ScopeStack() = default;
    ~ScopeStack();
    ScopeStack(const ScopeStack&) = delete;
    ScopeStack& operator=(const ScopeStack&) = delete;

    std::uint32_t Count() const { return scopes.Count(); }

    void Open() { scopes.Add({nullptr, nullptr, 0, scopes.Last().below, false, false}); }

    // Takes over one reference. Members and `with` enter a value from outside; coroutines bring their own
    // scopes.
    void Enter(N5cResource* value, bool fromOutside);

    // Until so many are left.
    void CloseTo(std::uint32_t count) {
        while (scopes.Count() > count) {
            const Scope scope = scopes.RemoveLast();
            if (scope.value)
                LetGo(scope);
        }
    }

    // Null for a scope that holds nothing.
    N5cResource* Peek(std::uint32_t index) {
        if (scopes[index].name)
            MakeTable(scopes[index]);
        return scopes[index].value;
    }

    // Null for a scope that is no table, or has none because nothing but a variable was put there.
    N5cTable* PeekTable(std::uint32_t index) const {
        const Scope& scope = scopes[index];
        return scope.value && !scope.name && scope.value->GetKind() == N5cResource::Kind::Table
                   ? static_cast<N5cTable*>(scope.value)
                   : nullptr;
    }

    N5cResource& At(std::uint32_t index) {
        Scope& scope = scopes[index];
        if (scope.name || !scope.value)
            MakeTable(scope);
        return *scope.value;
    }
    N5cResource& Innermost() { return At(scopes.Count() - 1); }
    bool InnermostIsFromOutside() const { return scopes[scopes.Count() - 1].fromOutside; }
    bool InnermostIsTable() const {
        const Scope& scope = scopes[scopes.Count() - 1];
        return !scope.value || scope.name || scope.value->GetKind() == N5cResource::Kind::Table;
    }

    bool InnermostIsGlobal() const {
        const Scope& scope = scopes[scopes.Count() - 1];
        return !scope.name && scope.value == scopes[0].value;
    }

    // Puts a variable into the innermost scope, which is a table.
    void Declare(N5cResource& name, N5cResource& value, bool storable);

    // The place of a scope's only variable when it is this one, else null. The place is good until the scope
    // changes.
    N5cResource** Only(std::uint32_t index, N5cResource& name) {
        Scope& scope = scopes[index];
        return scope.name && (scope.name == &name || scope.name->Equals(name)) ? &scope.value : nullptr;
    }
    bool HasOnly(std::uint32_t index) const { return scopes[index].name != nullptr; }

    // From the innermost scope outwards, those that may have a name with this hash. The global table comes
    // last:
    //   for (std::uint32_t i = First(hash);; i = Next(i, hash)) { ...; if (i == 0) break; }
    std::uint32_t First(std::uint32_t hash) {
        if (seen != N5cTable::scopeNames) [[unlikely]]
            Look();
        return Next(scopes.Count(), hash);
    }
    std::uint32_t Next(std::uint32_t index, std::uint32_t hash) const {
        const std::uint64_t name = N5cTable::NameMask(hash);
        while (--index > 0 && !(scopes[index].names & name))
            if (!(scopes[index].below & name))
                return 0;
        return index;
    }

private:
    struct Scope {
        N5cResource* value; // held: the scope, or what its only variable has
        N5cString* name;    // held: of the only variable
        std::uint64_t names;
        std::uint64_t below; // and its own; the global table's are left out
        bool fromOutside;
        bool storable; // the only variable
    };

    void MakeTable(Scope& scope);
    void LetGo(const Scope& scope);
    void Look();
    static std::uint64_t NamesOf(N5cResource* value);

    TArrayInc<Scope, 64, 2> scopes;
    std::uint32_t seen = 0; // changes of N5cTable::scopeNames

    static constexpr std::uint32_t MostSpare = 64;
    N5cTable* spare[MostSpare];
    std::uint32_t spareCount = 0;
};
