/*
 * Keeps the open scopes and finds what a name means in them. The variables of plain scopes lie in
 * one row, where each name points to its innermost variable and each variable to the next one
 * outwards. Scopes with an object form a second chain through outerObject, which ends at the
 * global table, index 0. Search combines both chains, and MakeTable moves a scope from the first
 * to the second. Positions in the row serve as links, so a row must not shift while others point
 * to it.
 */
#include "engine/script/scope_stack.h"

#include "engine/script/names.h"

ScopeStack::ScopeStack()
    : names(CountOfNames())
    , globals(new N5cTable)
    , nearest(globals) {
    // The global scope therefore begins at 1, which also ends the walk in ScopeOf.
    variables.Add({ScriptValue::Nothing(), 0, false, 0}); // number 0 means none
    scopes.Add({globals, 1, 0, false});
}

ScopeStack::~ScopeStack() {
    CloseTo(1);
    globals->Release();
    for (const Name& name : names)
        name.text.Release();
}

std::uint32_t ScopeStack::CountOfAllNames() { return CountOfNames(); }

void ScopeStack::Enter(N5cResource* object, bool fromOutside) {
    scopes.Add({object, variables.Count(), innermostObject, fromOutside});
    SetInnermostObject(Count() - 1);
}

// Everything is in order before each value goes.
void ScopeStack::CloseTo(std::uint32_t count) {
    while (scopes.Count() > count) {
        const Scope scope = scopes.Last();
        if (variables.Count() > scope.variables) {
            // Copied, because the release below may run scripts that add variables and move the
            // whole block.
            const Row gone = variables.Last();
            variables.CutTo(variables.Count() - 1);
            names[gone.name].variable = gone.outer;
            gone.value.Release();
        } else {
            scopes.CutTo(scopes.Count() - 1);
            // After the cut, Count is the index of the scope just removed. One from EnterUnseen
            // was never the innermost object and leaves the chain alone.
            if (innermostObject == Count())
                SetInnermostObject(scope.outerObject);
            if (scope.object)
                scope.object->Release();
        }
    }
}

void ScopeStack::Clear() {
    CloseTo(1);
    // The new table is in place before the old one goes, as scripts run by that release may look
    // up globals.
    N5cTable* old = std::exchange(globals, new N5cTable);
    scopes[0].object = nearest = globals;
    old->Release();
}

std::vector<ScopeStack::Entered> ScopeStack::TakeObjects(std::uint32_t from) {
    std::vector<Entered> objects;
    for (std::uint32_t i = from; i < Count(); ++i)
        objects.push_back({scopes[i].object, static_cast<bool>(scopes[i].fromOutside)});
    // Done before the cut, while the first scope taken still tells which object lies outside it.
    // The references pass to the caller, so nothing is released.
    if (!objects.empty())
        SetInnermostObject(scopes[from].outerObject);
    scopes.CutTo(from);
    return objects;
}

std::uint32_t ScopeStack::ScopeOf(std::uint32_t name) const {
    std::uint32_t index = Count() - 1;
    // The variable must exist, since 0 would run past the bottom. If scopes begin at 1, 1 and 4,
    // variable 3 belongs to scope 1.
    while (scopes[index].variables > names[name].variable)
        --index;
    return index;
}

ScriptValue ScopeStack::TextOf(std::uint32_t name) {
    ScriptValue& text = names[name].text;
    // Made on first use. The name keeps the reference, so callers that store the text must add
    // their own.
    if (text.IsNothing())
        text = ScriptValue(new N5cString(NameOfNumber(name)));
    return text;
}

void ScopeStack::ShareText(std::uint32_t name, N5cResource& text) {
    LearnNames();
    if (names[name].text.IsNothing()) {
        text.AddRef();
        names[name].text = ScriptValue(&text);
    }
}

// The table then has the very text that the name has.
std::uint32_t ScopeStack::FindIn(N5cTable& table, std::uint32_t name) {
    const ScriptValue text = TextOf(name);
    const std::uint32_t position = table.IndexOf(text);
    // An equal key that is another object is replaced, so that Place can later compare by identity
    // alone at the remembered position.
    if (position != N5cTable::Missing && !table.pairs[position].key.IsSame(text)) {
        text.Hold();
        std::exchange(table.pairs[position].key, text).Release();
    }
    return names[name].member = position;
}

ScriptValue* ScopeStack::Search(std::uint32_t name) {
    const auto place = [](N5cTable& table, std::uint32_t position) {
        table.Read(position); // which takes the value back from a place that nobody has any more
        N5cTable::Pair& pair = table.pairs[position];
        return pair.shared ? nullptr : &pair.value;
    };
    // Only objects entered further in than the variable are asked: for variable 3, a scope that
    // begins at 5 is, one that begins at 2 is not.
    for (std::uint32_t i = FirstObject(name); i > 0; i = NextObject(i, name)) {
        N5cTable* table = Table(i);
        if (!table)
            return nullptr;
        if (const std::uint32_t position = FindIn(*table, name); position != N5cTable::Missing)
            return place(*table, position);
    }
    if (ScriptValue* variable = Variable(name))
        return variable;
    const std::uint32_t position = FindGlobal(name);
    return position == N5cTable::Missing ? nullptr : place(*globals, position);
}

void ScopeStack::MakeTable(std::uint32_t index) {
    auto* table = new N5cTable;
    const std::uint32_t first = scopes[index].variables;
    const bool innermost = index + 1 == Count();
    const auto end = innermost ? variables.Count() : scopes[index + 1].variables;
    for (std::uint32_t i = first; i < end; ++i) {
        Row& row = variables[i];
        if (row.name == 0)
            continue;
        table->Add(TextOf(row.name), row.value, row.storable);
        // Scopes further in may use the same name, so the link to this row is searched for. With
        // rows 7, 4 and 2 in the chain, taking out 4 leaves 7 pointing to 2.
        std::uint32_t* link = &names[row.name].variable;
        while (*link != i)
            link = &variables[*link].outer;
        *link = row.outer;
        // The table has the value now. The blank row stays, so that the rows after it keep their
        // positions.
        row = {ScriptValue::Nothing(), 0, false, 0};
    }
    if (innermost)
        variables.CutTo(first);

    scopes[index].object = table;
    // Puts the scope into the chain of objects. With objects at 0 and 5, making one at 3 links 5
    // to 3 and 3 to 0.
    std::uint32_t inner = 0; // the next object inwards
    for (std::uint32_t i = innermostObject; i > index; i = scopes[i].outerObject)
        inner = i;
    scopes[index].outerObject = inner > 0 ? scopes[inner].outerObject : innermostObject;
    if (inner > 0)
        scopes[inner].outerObject = index;
    else
        SetInnermostObject(index);
}
