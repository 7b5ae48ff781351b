#include "engine/script/vm.h"
#include "platform/files.h"

void N5cVM::PushScope() {
    N5cTable* table = std::exchange(spareScope, nullptr);
    scopes.Add({table ? table : new N5cTable, false});
}

void N5cVM::PopScope() {
    if (scopes.Count() <= lowestScope)
        throw N5cException("damaged script");
    PopScopes(scopes.Count() - 1);
}

void N5cVM::PopScopes(std::uint32_t count) {
    while (scopes.Count() > count) {
        const Scope scope = scopes.RemoveLast();
        if (!spareScope && !scope.entered && scope.table->HasOneHolder() &&
            scope.table->GetKind() == N5cResource::Kind::Table &&
            static_cast<N5cTable*>(scope.table)->IsUntouched())
            spareScope = static_cast<N5cTable*>(scope.table);
        else
            scope.table->Release();
    }
}

// From the innermost scope outwards. The value is held for the caller; null when no scope has the name.
N5cResource* N5cVM::Lookup(N5cResource& name) const {
    const std::uint32_t hash = N5cTable::HashOf(name);
    for (std::uint32_t i = scopes.Count(); i-- > 0;) {
        N5cResource* scope = scopes[i].table;
        if (scope->GetKind() == N5cResource::Kind::Table) {
            const N5cTable& table = static_cast<N5cTable&>(*scope);
            if (const int position = table.IndexOf(name, hash); position >= 0) {
                N5cResource* value = table.pairs[position].Value();
                value->AddRef();
                return value;
            }
            continue;
        }
        N5cHandle value;
        try {
            if (scope->GetMember(name, value, false) == ScriptResult::Success && value)
                return value.Detach();
        } catch (const N5cException&) { // an object that refuses doesn't have it
        }
    }
    return nullptr;
}

N5cResource* N5cVM::LoadVariable(N5cResource& name) {
    if (N5cResource* value = Lookup(name)) [[likely]]
        return value;
    WarnUninitialized(name);
    N5cHandle made;
    ThrowError(scopes.Last().table->GetMember(name, made, true));
    return made.Detach();
}

N5cResource* N5cVM::LoadMember(N5cResource& scope, N5cResource& name) {
    if (scope.GetKind() == N5cResource::Kind::Table) {
        N5cTable& table = static_cast<N5cTable&>(scope);
        if (N5cResource* value = table.Find(name)) {
            value->AddRef();
            return value;
        }
    }
    N5cHandle value;
    if (scope.GetMember(name, value, false) != ScriptResult::Success || !value) {
        WarnUninitialized(name);
        ThrowError(scope.GetMember(name, value, true));
    }
    return value ? value.Detach() : new N5cList;
}

N5cHandle N5cVM::LoadVariableRef(N5cResource& name) {
    N5cHandle place;
    for (std::uint32_t i = scopes.Count(); i-- > 0;)
        if (scopes[i].table->GetMemberRef(name, place, false) == ScriptResult::Success && place)
            return place;
    ThrowError(scopes.Last().table->GetMemberRef(name, place, true));
    return place;
}

N5cHandle N5cVM::FindVariable(N5cResource& name) {
    const MutexGuard lock(Mutex());
    N5cHandle place;
    for (std::uint32_t i = scopes.Count(); i-- > 0;)
        if (scopes[i].table->GetMemberRef(name, place, false) == ScriptResult::Success ||
            scopes[i].table->GetMember(name, place, false) == ScriptResult::Success)
            return place;
    if (scopes.Last().table->GetMemberRef(name, place, true) != ScriptResult::Success)
        scopes.Last().table->GetMember(name, place, true);
    return place;
}

N5cHandle N5cVM::Variable(const char* name) { return FindVariable(*N5cHandle::New<N5cString>(name)); }

void N5cVM::AssignVariable(N5cResource& name, N5cResource& value) {
    const std::uint32_t hash = N5cTable::HashOf(name);
    for (std::uint32_t i = scopes.Count(); i-- > 0;) {
        N5cResource* scope = scopes[i].table;
        if (scope->GetKind() == N5cResource::Kind::Table) {
            N5cTable& table = static_cast<N5cTable&>(*scope);
            if (const int position = table.IndexOf(name, hash); position >= 0) {
                table.Change(table.pairs[position], value);
                return;
            }
            continue;
        }
        N5cHandle place;
        if (scope->GetMemberRef(name, place, false) == ScriptResult::Success && place) {
            ThrowError(place->Assign(value));
            return;
        }
    }
    AssignMember(*scopes.Last().table, name, value);
}

void N5cVM::AssignMember(N5cResource& scope, N5cResource& name, N5cResource& value) {
    if (scope.GetKind() == N5cResource::Kind::Table) {
        N5cTable& table = static_cast<N5cTable&>(scope);
        if (IsNil(&name))
            table.Append(value);
        else
            table.Set(name, value);
        return;
    }
    N5cHandle place;
    ThrowError(scope.GetMemberRef(name, place, true));
    ThrowError(place ? place->Assign(value) : ScriptResult::InvalidAssignment);
}

void N5cVM::DeclareVariable(N5cResource& name, N5cResource& value, std::uint32_t mode) {
    enum { Var, Nonstorable, Storable, ModeCount };
    N5cResource& scope = *scopes.Last().table;
    AssignMember(scope, name, value);
    if (mode < ModeCount && scope.GetKind() == N5cResource::Kind::Table && !IsNil(&name))
        static_cast<N5cTable&>(scope).SetPairFlag(name,
                                                  mode == Var ? &scope != scopes[0].table : mode == Storable);
}

// `isset t.x` and `unset t.x` ask the object alone, not the variables around it.
bool N5cVM::IsSet(N5cResource& name, bool memberOnly) const {
    N5cHandle value;
    if (memberOnly && scopes[scopes.Count() - 1].entered)
        return scopes[scopes.Count() - 1].table->GetMember(name, value, false) == ScriptResult::Success;
    if (N5cResource* found = Lookup(name)) {
        found->Release();
        return true;
    }
    return false;
}

void N5cVM::Unset(N5cResource& name, bool memberOnly) {
    N5cHandle value;
    const std::uint32_t innermost = scopes.Count() - 1;
    const std::uint32_t outermost = memberOnly && scopes[innermost].entered ? innermost : 0;
    for (std::uint32_t i = innermost + 1; i-- > outermost;)
        if (scopes[i].table->GetMember(name, value, false) == ScriptResult::Success) {
            scopes[i].table->RemoveMember(name);
            return;
        }
}

void N5cVM::WarnUninitialized(N5cResource& name) const {
    const bool known = block && block->HasLines();
    AppendToFile("script.log",
                 N5String::Format("%s (%i) : warning : Uninitialized variable use (%s)\n",
                                  known ? CurrentSource().c_str() : "Unknown file",
                                  known ? CurrentLine() + 1 : 0, DescribeValue(&name).CharPtr()));
}
