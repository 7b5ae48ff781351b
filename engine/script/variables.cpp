#include "engine/script/vm.h"
#include "platform/files.h"

void N5cVM::PopScope() {
    if (scopes.Count() <= lowestScope)
        throw N5cException("damaged script");
    scopes.CloseTo(scopes.Count() - 1);
}

// From the innermost scope outwards. The value is held for the caller; null when no scope has the name.
N5cResource* N5cVM::Lookup(N5cResource& name) {
    const std::uint32_t hash = N5cTable::HashOf(name);
    for (std::uint32_t i = scopes.First(hash);; i = scopes.Next(i, hash)) {
        if (scopes.HasOnly(i)) {
            if (N5cResource** only = scopes.Only(i, name)) {
                (*only)->AddRef();
                return *only;
            }
        } else if (const N5cTable* table = scopes.PeekTable(i)) {
            if (const int position = table->IndexOf(name, hash); position >= 0) {
                N5cResource* value = table->pairs[position].Value();
                value->AddRef();
                return value;
            }
        } else if (N5cResource* scope = scopes.Peek(i)) {
            N5cHandle value;
            try {
                if (scope->GetMember(name, value, false) == ScriptResult::Success && value)
                    return value.Detach();
            } catch (const N5cException&) { // an object that refuses doesn't have it
            }
        }
        if (i == 0)
            return nullptr;
    }
}

N5cResource* N5cVM::LoadVariable(N5cResource& name) {
    N5cResource* value = Lookup(name);
    return value ? value : MakeVariable(name);
}

// Reading a variable that nobody declared makes it.
N5cResource* N5cVM::MakeVariable(N5cResource& name) {
    WarnUninitialized(name);
    N5cHandle made;
    ThrowError(scopes.Innermost().GetMember(name, made, true));
    return made.Detach();
}

N5cResource* N5cVM::LoadMember(N5cResource& scope, N5cResource& name) {
    if (scope.GetKind() == N5cResource::Kind::Table)
        if (N5cResource* value = static_cast<N5cTable&>(scope).Find(name)) {
            value->AddRef();
            return value;
        }
    N5cHandle value;
    if (scope.GetMember(name, value, false) != ScriptResult::Success || !value) {
        WarnUninitialized(name);
        ThrowError(scope.GetMember(name, value, true));
    }
    return value ? value.Detach() : new N5cList;
}

// The first scope that has the name as a place, and with `values` also as a mere value; else a new variable.
N5cHandle N5cVM::FindPlace(N5cResource& name, bool values) {
    N5cHandle place;
    for (std::uint32_t i = scopes.Count(); i-- > 0;) {
        N5cResource* scope = scopes.Peek(i);
        if (scope && (scope->GetMemberRef(name, place, false) == ScriptResult::Success ||
                      (values && scope->GetMember(name, place, false) == ScriptResult::Success)))
            return place;
    }
    ScriptResult result = scopes.Innermost().GetMemberRef(name, place, true);
    if (values && result != ScriptResult::Success)
        result = scopes.Innermost().GetMember(name, place, true);
    ThrowError(result);
    return place;
}

N5cHandle N5cVM::FindVariable(N5cResource& name) {
    const MutexGuard lock(Mutex());
    return FindPlace(name, true);
}

N5cHandle N5cVM::Variable(const char* name) { return FindVariable(*N5cHandle::New<N5cString>(name)); }

void N5cVM::AssignVariable(N5cResource& name, N5cResource& value) {
    const std::uint32_t hash = N5cTable::HashOf(name);
    for (std::uint32_t i = scopes.First(hash);; i = scopes.Next(i, hash)) {
        N5cHandle place;
        if (scopes.HasOnly(i)) {
            if (N5cResource** only = scopes.Only(i, name)) {
                const N5cHandle old(std::exchange(*only, N5cHandle(value.Target(), true).Detach()), false);
                return;
            }
        } else if (N5cTable* table = scopes.PeekTable(i)) {
            if (const int position = table->IndexOf(name, hash); position >= 0) {
                N5cTable::Change(table->pairs[position], value);
                return;
            }
        } else if (N5cResource* scope = scopes.Peek(i);
                   scope && scope->GetMemberRef(name, place, false) == ScriptResult::Success && place) {
            ThrowError(place->Assign(value));
            return;
        }
        if (i == 0)
            break;
    }
    AssignMember(scopes.Innermost(), name, value);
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

// Variables of the global table are left out of saved games unless they were declared storable.
void N5cVM::DeclareVariable(N5cResource& name, N5cResource& value, std::uint32_t mode) {
    enum { Var, Nonstorable, Storable };
    if (scopes.InnermostIsTable() && !IsNil(&name))
        scopes.Declare(name, value, mode == Var ? !scopes.InnermostIsGlobal() : mode == Storable);
    else
        AssignMember(scopes.Innermost(), name, value);
}

// `isset t.x` and `unset t.x` ask the object alone, not the variables around it.
bool N5cVM::IsSet(N5cResource& name, bool memberOnly) {
    N5cHandle value;
    if (memberOnly && scopes.InnermostIsFromOutside())
        return scopes.Innermost().GetMember(name, value, false) == ScriptResult::Success;
    value = N5cHandle(Lookup(name), false);
    return static_cast<bool>(value);
}

void N5cVM::Unset(N5cResource& name, bool memberOnly) {
    N5cHandle value;
    const std::uint32_t innermost = scopes.Count() - 1;
    const std::uint32_t outermost = memberOnly && scopes.InnermostIsFromOutside() ? innermost : 0;
    for (std::uint32_t i = innermost + 1; i-- > outermost;) {
        N5cResource* scope = scopes.Peek(i);
        if (scope && scope->GetMember(name, value, false) == ScriptResult::Success) {
            scope->RemoveMember(name);
            return;
        }
    }
}

void N5cVM::WarnUninitialized(N5cResource& name) const {
    const bool known = block && block->HasLines();
    AppendToFile("script.log",
                 N5String::Format("%s (%i) : warning : Uninitialized variable use (%s)\n",
                                  known ? CurrentSource().c_str() : "Unknown file",
                                  known ? CurrentLine() + 1 : 0, DescribeValue(&name).CharPtr()));
}
