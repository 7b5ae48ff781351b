#include "engine/script/scope_stack.h"

using Kind = N5cResource::Kind;

ScopeStack::~ScopeStack() {
    CloseTo(0);
    while (spareCount > 0)
        delete spare[--spareCount];
}

std::uint64_t ScopeStack::NamesOf(N5cResource* value) {
    if (!value)
        return 0;
    return value->GetKind() == Kind::Table ? static_cast<N5cTable*>(value)->names : ~std::uint64_t{0};
}

void ScopeStack::Enter(N5cResource* value, bool fromOutside) {
    if (scopes.IsEmpty()) {
        scopes.Add({value, nullptr, 0, 0, fromOutside, false});
        return;
    }
    std::uint64_t names = ~std::uint64_t{0}; // the global table gains names unseen
    if (value != scopes[0].value) {
        names = NamesOf(value);
        if (value->GetKind() == Kind::Table)
            ++static_cast<N5cTable*>(value)->openScopes;
    }
    scopes.Add({value, nullptr, names, scopes.Last().below | names, fromOutside, false});
}

void ScopeStack::MakeTable(Scope& scope) {
    N5cTable* table = spareCount > 0 ? spare[--spareCount] : new N5cTable;
    table->openScopes = 1;
    if (scope.name) {
        table->Set(*scope.name, *scope.value, scope.storable);
        --N5cTable::scopeNames; // known already
        scope.name->Release();
        scope.value->Release();
        scope.name = nullptr;
    }
    scope.value = table;
}

void ScopeStack::LetGo(const Scope& scope) {
    if (scope.name) {
        scope.name->Release();
    } else if (scope.value->GetKind() == Kind::Table) {
        auto* table = static_cast<N5cTable*>(scope.value);
        table->openScopes -= table->openScopes > 0;
        if (!scope.fromOutside && spareCount < MostSpare && table->HasOneHolder() && table->Recycle()) {
            spare[spareCount++] = table;
            return;
        }
    }
    scope.value->Release();
}

void ScopeStack::Declare(N5cResource& name, N5cResource& newValue, bool storable) {
    Scope& scope = scopes.Last();
    if (!scope.value && name.GetKind() == Kind::String) {
        scope.value = newValue.Target();
        scope.value->AddRef();
        scope.name = static_cast<N5cString*>(&name);
        scope.name->AddRef();
        scope.storable = storable;
        scope.names = N5cTable::NameMask(scope.name->Hash());
        scope.below |= scope.names;
        return;
    }
    auto& table = static_cast<N5cTable&>(Innermost());
    const bool upToDate = seen == N5cTable::scopeNames && table.openScopes == 1;
    table.Set(name, newValue, storable);
    if (upToDate) {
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
        if (scopes[i].value != scopes[0].value && !scopes[i].name)
            scopes[i].names = NamesOf(scopes[i].value);
        scopes[i].below = below |= scopes[i].names;
    }
}
