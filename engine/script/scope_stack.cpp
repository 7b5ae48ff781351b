#include "engine/script/scope_stack.h"

ScopeStack::~ScopeStack() {
    CloseTo(0);
    while (spareCount > 0)
        delete spare[--spareCount];
}

std::uint64_t ScopeStack::NamesOf(N5cResource* value) {
    if (!value)
        return 0;
    return value->GetKind() == N5cResource::Kind::Table ? static_cast<N5cTable*>(value)->names
                                                        : ~std::uint64_t{0};
}

void ScopeStack::Enter(N5cResource* value, bool fromOutside) {
    if (scopes.IsEmpty()) {
        scopes.Add({value, 0, 0, fromOutside});
        return;
    }
    std::uint64_t names = ~std::uint64_t{0}; // the global table gains names unseen
    if (value != scopes[0].value) {
        names = NamesOf(value);
        if (value->GetKind() == N5cResource::Kind::Table)
            static_cast<N5cTable*>(value)->isScope = true;
    }
    scopes.Add({value, names, scopes.Last().below | names, fromOutside});
}

void ScopeStack::OpenWith(N5cResource& name, N5cResource* value) {
    N5cTable* table = spareCount > 0 ? spare[--spareCount] : new N5cTable;
    const std::uint32_t hash = N5cTable::HashOf(name);
    name.AddRef();
    table->pairs[0] = {&name, value, hash, false, false};
    table->count = 1;
    table->names = N5cTable::NameMask(hash);
    table->isScope = true;
    scopes.Add({table, table->names, scopes.Last().below | table->names, false});
}

void ScopeStack::Make(Scope& scope) {
    N5cTable* table = spareCount > 0 ? spare[--spareCount] : new N5cTable;
    table->isScope = &scope != scopes.begin();
    scope.value = table;
}

void ScopeStack::LetGo(const Scope& scope) {
    if (!scope.fromOutside && spareCount < MostSpare && scope.value->HasOneHolder() &&
        scope.value->GetKind() == N5cResource::Kind::Table && static_cast<N5cTable*>(scope.value)->Recycle())
        spare[spareCount++] = static_cast<N5cTable*>(scope.value);
    else
        scope.value->Release();
}

void ScopeStack::Declare(N5cResource& name, N5cResource& value, bool storable) {
    auto& table = static_cast<N5cTable&>(Innermost());
    table.Set(name, value, storable);
    if (N5cTable::scopeNames == seen + 1 && scopes.Count() > 1) { // only this one changed
        Scope& scope = scopes.Last();
        scope.names |= table.names;
        scope.below |= table.names;
        seen = N5cTable::scopeNames;
    }
}

// Tables that are scopes gained names.
void ScopeStack::Look() {
    seen = N5cTable::scopeNames;
    std::uint64_t below = 0;
    for (std::uint32_t i = 1; i < scopes.Count(); ++i) {
        if (scopes[i].value != scopes[0].value)
            scopes[i].names = NamesOf(scopes[i].value);
        scopes[i].below = below |= scopes[i].names;
    }
}
