#pragma once

#include "engine/script/table.h"

#include <algorithm>
#include <cstdlib>
#include <new>
#include <vector>

// Plain records that come and go at the end, millions of times.
template <class Record>
class ScriptRow {
public:
    explicit ScriptRow(std::size_t room = 64) { GrowTo(room); }
    ~ScriptRow() { std::free(first); }
    ScriptRow(const ScriptRow&) = delete;
    ScriptRow& operator=(const ScriptRow&) = delete;

    std::uint32_t Count() const { return static_cast<std::uint32_t>(end - first); }
    Record& operator[](std::uint32_t index) { return first[index]; }
    const Record& operator[](std::uint32_t index) const { return first[index]; }
    Record& Last() { return end[-1]; }
    const Record& Last() const { return end[-1]; }
    [[gnu::always_inline]] void Add(const Record& record) {
        if (end == limit) [[unlikely]]
            GrowTo(2 * (limit - first));
        *end++ = record;
    }
    // For whoever has asked whether it is full.
    [[gnu::always_inline]] void AddToRest(const Record& record) { *end++ = record; }
    bool IsFull() const { return end == limit; }
    [[gnu::always_inline]] void RemoveLast() { --end; }
    void CutTo(std::uint32_t count) { end = first + count; }

private:
    void GrowTo(std::size_t room) {
        const std::size_t count = end - first;
        void* block = std::realloc(static_cast<void*>(first), room * sizeof(Record));
        if (!block)
            throw std::bad_alloc();
        first = static_cast<Record*>(block);
        end = first + count;
        limit = first + room;
    }

    Record *first = nullptr, *end = nullptr, *limit = nullptr;
};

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

    std::uint32_t Count() const { return scopes.Count(); }

    [[gnu::always_inline]] void Open() { scopes.Add({nullptr, variables.Count(), 0, false}); }

    // Takes over one reference. Members and `with` enter a value from outside; coroutines bring their own
    // scopes.
    void Enter(N5cResource* object, bool fromOutside);
    [[gnu::always_inline]] void Enter(N5cTable* table, bool fromOutside) {
        const std::uint32_t index = Count();
        firstVisible = variables.Count();
        scopes.Add({table, firstVisible, innermostObject, fromOutside});
        innermostObject = index;
        nearest = table;
    }

    // For a table that is only being made: nobody finds its members by their names alone.
    void EnterUnseen(N5cTable* table) { scopes.Add({table, variables.Count(), innermostObject, false}); }

    // Until so many are left. What dies meanwhile may run scripts.
    void CloseTo(std::uint32_t count);

    // So many scopes, when only numbers lie in them. False: something is left to CloseTo.
    [[gnu::always_inline]] bool ClosePlain(std::uint32_t count) {
        const std::uint32_t left = scopes.Count() - count;
        if (innermostObject >= left) [[unlikely]]
            return false;
        const std::uint32_t first = scopes[left].variables;
        for (std::uint32_t last = variables.Count(); last > first;) {
            const Row& row = variables[--last];
            if (row.value.IsObject()) {
                variables.CutTo(last + 1);
                return false;
            }
            names[row.name].variable = row.outer;
        }
        variables.CutTo(first);
        scopes.CutTo(left);
        return true;
    }

    // The innermost scope, when it is only an object that somebody else holds, too. False: as above.
    [[gnu::always_inline]] bool CloseObject() {
        const Scope& scope = scopes.Last();
        if (!scope.object || scope.variables != variables.Count() || !scope.object->ReleaseIfOthersHold())
            return false;
        const std::uint32_t outer = scope.outerObject;
        scopes.RemoveLast();
        SetInnermostObject(outer);
        return true;
    }

    [[gnu::always_inline]] bool CloseInnermost() { return InnermostObject() ? CloseObject() : ClosePlain(1); }

    // All scopes, and a new global table.
    void Clear();

    // Takes all scopes from this one on away; they are objects. Whoever gets them enters them again.
    struct Entered {
        N5cResource* object; // held
        bool fromOutside;
    };
    std::vector<Entered> TakeObjects(std::uint32_t from);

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
    N5cResource* InnermostObject() const { return scopes.Last().object; }
    bool InnermostIsFromOutside() const { return scopes.Last().fromOutside; }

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
        return index < scopes.Count() ? Inside(scopes[index].outerObject, name)
                                      : 0; // it may have closed them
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
        if (known.variable < scopes.Last().variables) [[likely]] {
            Add(name, value, storable);
            return ScriptValue::Nothing();
        }
        Row& row = variables[known.variable];
        row.storable = storable;
        return std::exchange(row.value, value);
    }
    // The same for a name that isn't there yet.
    [[gnu::always_inline]] void Add(std::uint32_t name, ScriptValue value, bool storable) {
        const auto position = variables.Count();
        variables.Add({value, name, storable, std::exchange(names[name].variable, position)});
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

    ScriptRow<Scope> scopes;
    ScriptRow<Row> variables;
    std::vector<Name> names;
    N5cTable* globals; // of the outermost scope
    N5cTable* nearest; // the innermost object, when it is a table
    std::uint32_t innermostObject = 0;
    std::uint32_t firstVisible = 1; // variables below it lie outside of an object that was entered
};
