#pragma once

#include "engine/script/table.h"

#include <vector>

// The scopes that are open: the global table at the bottom, the innermost scope at the top. Any value can be
// entered as a scope.
//
// A name is looked up from the innermost scope outwards, through the callers' scopes too. To do that without
// a search, the variables of all plain scopes lie in one row, and each name knows the innermost one that
// bears it. A scope gets a table only when somebody wants it as a value. Objects that were entered, the
// global table among them, are asked by name.
class ScopeStack {
public:
    ScopeStack();
    ~ScopeStack();
    ScopeStack(const ScopeStack&) = delete;
    ScopeStack& operator=(const ScopeStack&) = delete;

    std::uint32_t Count() const { return static_cast<std::uint32_t>(scopes.size()); }

    [[gnu::always_inline]] void Open() {
        scopes.push_back({nullptr, static_cast<std::uint32_t>(variables.size()), 0, false});
    }

    // Takes over one reference. Members and `with` enter a value from outside; coroutines bring their own
    // scopes.
    void Enter(N5cResource* object, bool fromOutside);

    // Until so many are left. What dies meanwhile may run scripts.
    void CloseTo(std::uint32_t count);

    // So many scopes, when only numbers lie in them. False: something is left to CloseTo.
    [[gnu::always_inline]] bool ClosePlain(std::uint32_t count) {
        const std::size_t left = scopes.size() - count;
        if (innermostObject >= left) [[unlikely]]
            return false;
        const std::uint32_t first = scopes[left].variables;
        while (variables.size() > first) {
            const Row& last = variables.back();
            if (last.value.IsObject())
                return false;
            names[last.name].variable = last.outer;
            variables.pop_back();
        }
        scopes.resize(left);
        return true;
    }

    // All scopes, and a new global table.
    void Clear();

    // ---- As values

    N5cTable& Globals() const { return *globals; }
    N5cResource* Object(std::uint32_t index) const { return scopes[index].object; } // null for a plain scope
    N5cTable* Table(std::uint32_t index) const {
        N5cResource* object = scopes[index].object;
        return object && object->GetKind() == N5cResource::Kind::Table ? static_cast<N5cTable*>(object)
                                                                       : nullptr;
    }
    N5cResource& At(std::uint32_t index) { // a plain scope gets a table
        if (!scopes[index].object)
            MakeTable(index);
        return *scopes[index].object;
    }
    N5cResource& Innermost() { return At(Count() - 1); }
    N5cResource* InnermostObject() const { return scopes.back().object; }
    bool InnermostIsFromOutside() const { return scopes.back().fromOutside; }

    // ---- Variables, by the number of their name

    // Where the variable that the name means has its value. Null when there is none, or an object must be
    // asked.
    [[gnu::always_inline]] ScriptValue* Place(std::uint32_t name) {
        const Name& known = names[name];
        if (known.variable >= firstVisible) [[likely]]
            return &variables[known.variable].value;
        if (nearest && known.member < nearest->count) {
            N5cTable::Pair& pair = nearest->pairs[known.member];
            if (pair.key.IsSame(known.text) && !pair.shared) [[likely]]
                return &pair.value;
        }
        return Search(name);
    }

    // The objects to ask before a plain variable counts, from the innermost outwards:
    //   for (std::uint32_t i = FirstObject(name); i > 0; i = NextObject(i, name))
    // Then the variable, if there is one, and last the global table.
    std::uint32_t FirstObject(std::uint32_t name) const { return Inside(innermostObject, name); }
    std::uint32_t NextObject(std::uint32_t index, std::uint32_t name) const {
        return index < scopes.size() ? Inside(scopes[index].outerObject, name) : 0; // it may have closed them
    }
    ScriptValue* Variable(std::uint32_t name) {
        const std::uint32_t variable = names[name].variable;
        return variable > 0 ? &variables[variable].value : nullptr;
    }
    std::uint32_t ScopeOf(std::uint32_t name) const; // of that variable

    // Its position in the global table; N5cTable::Missing when it isn't there.
    std::uint32_t FindGlobal(std::uint32_t name) { return FindIn(*globals, name); }

    // Into the innermost scope, which is a plain one. Takes the value over, and gives back the one that was
    // there.
    [[nodiscard, gnu::always_inline]] ScriptValue Declare(std::uint32_t name, ScriptValue value,
                                                          bool storable) {
        Name& known = names[name];
        if (known.variable < scopes.back().variables) [[likely]] {
            Add(name, value, storable);
            return ScriptValue::Nothing();
        }
        Row& row = variables[known.variable];
        row.storable = storable;
        return std::exchange(row.value, value);
    }
    // The same for a name that isn't there yet.
    [[gnu::always_inline]] void Add(std::uint32_t name, ScriptValue value, bool storable) {
        const auto position = static_cast<std::uint32_t>(variables.size());
        variables.push_back({value, name, storable, std::exchange(names[name].variable, position)});
    }

    // The text of a name is one object wherever it stands, so that it is found without looking at its
    // letters. Null for a name that is new here.
    N5cResource* SharedText(std::uint32_t name) const {
        return name < names.size() && !names[name].text.IsNothing() ? names[name].text.Object() : nullptr;
    }
    void ShareText(std::uint32_t name, N5cResource& text);

    // Names get their numbers while scripts are read; call it before new ones are used.
    void LearnNames() {
        if (names.size() < CountOfAllNames())
            names.resize(CountOfAllNames());
    }
    std::uint32_t KnownNames() const { return static_cast<std::uint32_t>(names.size()); }

private:
    struct Scope {
        N5cResource* object;     // held; null for a plain scope
        std::uint32_t variables; // where its own begin
        std::uint32_t outerObject : 31;
        std::uint32_t fromOutside : 1;
    };
    struct Row {
        ScriptValue value;
        std::uint32_t name : 31; // 0 for one that has moved into a table
        std::uint32_t storable : 1;
        std::uint32_t outer; // the next one outwards with this name
    };
    struct Name {
        ScriptValue text = ScriptValue::Nothing(); // held, once it was needed
        std::uint32_t variable = 0;
        std::uint32_t member = N5cTable::Missing; // where a table had it last
    };

    static std::uint32_t CountOfAllNames();
    std::uint32_t Inside(std::uint32_t object, std::uint32_t name) const {
        return names[name].variable < scopes[object].variables ? object : 0;
    }
    ScriptValue* Search(std::uint32_t name);
    std::uint32_t FindIn(N5cTable& table, std::uint32_t name);
    ScriptValue TextOf(std::uint32_t name);
    void SetInnermostObject(std::uint32_t index) {
        innermostObject = index;
        firstVisible = scopes[index].variables;
        nearest = Table(index);
    }
    void MakeTable(std::uint32_t index);

    std::vector<Scope> scopes;
    std::vector<Row> variables;
    std::vector<Name> names;
    N5cTable* globals; // of the outermost scope
    N5cTable* nearest; // the innermost object, when it is a table
    std::uint32_t innermostObject = 0;
    std::uint32_t firstVisible = 1; // variables below it lie outside of an object that was entered
};
