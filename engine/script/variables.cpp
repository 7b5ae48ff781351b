/*
 * Finds, reads, creates, assigns, declares and removes the variables of a running script. A search
 * asks the scopes that are objects from the innermost outwards, then the numbered variables, then
 * the global table; only when all fail is something new made in the innermost scope. Names travel
 * as a number for quick lookup and as a text for objects that know only members, with number 0
 * where there is none. Values that are read come back held, so the receiver has to release them,
 * while assigning and declaring take over the hold of the value passed in.
 */
#include "engine/script/vm.h"
#include "platform/files.h"
#include "platform/log.h"

using Kind = N5cResource::Kind;

// Of a name that isn't written in the program but calculated; 0 for one that no program has.
std::uint32_t N5cVM::NumberOf(N5cResource& name) {
    N5cResource* text = name.Target();
    // Anything but a text gives 0, which makes FindGlobal search by the value itself.
    const std::uint32_t number =
        text->GetKind() == Kind::String ? static_cast<N5cString*>(text)->NameNumber() : 0;
    // Done before the number goes back, so the scopes have caught up when the caller searches with
    // it.
    if (number >= scopes.KnownNames()) // another machine's program has it
        scopes.LearnNames();
    return number;
}

// Whether one of so many innermost scopes, all of them objects, has the name; also true when only asking
// would tell.
bool N5cVM::HasMember(std::uint32_t objects, N5cResource& name) const {
    // With 5 scopes and 2 objects, scopes 3 and 4 are asked. With 0 objects the loop doesn't run
    // and the answer is no.
    for (std::uint32_t i = scopes.Count() - objects; i < scopes.Count(); ++i)
        if (!scopes.Table(i) || scopes.Table(i)->IndexOf(ScriptValue::Of(name)) != N5cTable::Missing)
            return true;
    return false;
}

void N5cVM::PopScope() {
    // Stops a program that closes more scopes than it opened. It also keeps Count() - 1 from
    // wrapping around when there is no scope.
    if (scopes.Count() <= lowestScope)
        throw N5cException("damaged script");
    scopes.CloseTo(scopes.Count() - 1);
}

// From the innermost scope outwards. The value is held for the caller; nothing when no scope has the name.
ScriptValue N5cVM::Lookup(std::uint32_t name, N5cResource& text) {
    // Index 0 ends the walk, so scope 0 is never asked in this loop.
    for (std::uint32_t i = scopes.FirstObject(name); i > 0; i = scopes.NextObject(i, name)) {
        if (N5cTable* table = scopes.Table(i)) {
            const std::uint32_t position = table->IndexOf(ScriptValue::Of(text));
            if (position != N5cTable::Missing)
                return Held(table->Read(position));
            // The table's index has given the full answer, so GetMember isn't needed.
            continue;
        }
        N5cHandle value;
        try {
            // Passing false keeps the question from creating the member. Success with an empty
            // handle counts as not found.
            if (scopes.Object(i)->GetMember(text, value, false) == ScriptResult::Success && value)
                return ScriptValue::Take(std::move(value));
        } catch (const N5cException&) { // an object that refuses doesn't have it
        }
    }
    if (const ScriptValue* variable = scopes.Variable(name))
        return Held(*variable);
    const std::uint32_t position = FindGlobal(name, text);
    // Nothing means that the name doesn't exist; a variable that holds nil comes back as nil.
    return position == N5cTable::Missing ? ScriptValue::Nothing() : Held(scopes.Globals().Read(position));
}

std::uint32_t N5cVM::FindGlobal(std::uint32_t name, N5cResource& text) {
    // Number 0 belongs to no name, so such a key is looked up in the table by its value.
    return name > 0 ? scopes.FindGlobal(name) : scopes.Globals().IndexOf(ScriptValue::Of(text));
}

// Reading a variable that nobody declared makes it. Tables that hide nothing while they are made come last.
ScriptValue N5cVM::LoadVariable(std::uint32_t name, N5cResource& text) {
    const ScriptValue value = Lookup(name, text);
    if (!value.IsNothing())
        return value;
    // Goes through all table scopes, also those that FirstObject and NextObject pass over: with 4
    // scopes it visits 3, 2 and 1.
    for (std::uint32_t i = scopes.Count(); i-- > 1;)
        if (N5cTable* const table = scopes.Table(i))
            if (const std::uint32_t position = table->IndexOf(ScriptValue::Of(text));
                position != N5cTable::Missing)
                return Held(table->Read(position));
    // The warning comes only after the second search has failed as well. The variable exists from
    // then on, so the next read finds it.
    WarnUninitialized(text);
    return MakeVariable(name, text);
}

ScriptValue N5cVM::MakeVariable(std::uint32_t name, N5cResource& text) {
    // Comes before a variable is added, as in FindPlace and AssignVariable.
    NameLocals();
    // A numbered variable starts as 0 and isn't storable. When the innermost scope is an object,
    // that object makes the member and decides what it starts with.
    if (name > 0 && !scopes.InnermostObject()) {
        scopes.Add(name, 0.0, false);
        return 0.0;
    }
    N5cHandle made;
    ThrowError(scopes.Innermost().GetMember(text, made, true));
    return ScriptValue::Take(std::move(made));
}

ScriptValue N5cVM::LoadMember(ScriptValue object, ScriptValue key) {
    if (object.Is(Kind::Table)) {
        auto* table = object.As<N5cTable>();
        const ScriptValue name = key.Settled();
        // A short way for tables that have the key. A nil key or a missing one goes on to the
        // general way below.
        if (!name.IsNil())
            if (const std::uint32_t position = table->IndexOf(name); position != N5cTable::Missing)
                return Held(table->Read(position));
    }
    // The handles keep owner and key alive while GetMember runs.
    const N5cHandle owner = object.Handle(), name = key.Handle();
    N5cHandle value;
    // Asks first without creating, because only then can a missing member be told apart and warned
    // about; the second call makes it. Reading a missing member therefore changes the object.
    if (owner->GetMember(*name, value, false) != ScriptResult::Success || !value) {
        WarnUninitialized(*name);
        ThrowMemberError(owner->GetMember(*name, value, true), *name);
    }
    return ScriptValue::Take(std::move(value));
}

// A variable whose member is to be changed: a place only where the object that has it wants one.
ScriptValue N5cVM::LoadForChange(std::uint32_t name, N5cResource& text) {
    for (std::uint32_t i = scopes.FirstObject(name); i > 0; i = scopes.NextObject(i, name)) {
        N5cTable* table = scopes.Table(i);
        // An object that isn't a table decides for itself, so the search starts again in
        // FindPlace, which accepts only places here.
        if (!table)
            return ScriptValue::Take(FindPlace(text, false));
        if (const std::uint32_t position = table->IndexOf(ScriptValue::Of(text));
            position != N5cTable::Missing)
            return Held(table->Read(position));
    }
    if (const ScriptValue* variable = scopes.Variable(name))
        return Held(*variable);
    const std::uint32_t position = FindGlobal(name, text);
    // A missing variable is made without the warning that LoadVariable gives.
    return position == N5cTable::Missing ? MakeVariable(name, text) : Held(scopes.Globals().Read(position));
}

// The first scope that has the name as a place, and with `values` also as a mere value; else a new variable.
N5cHandle N5cVM::FindPlace(N5cResource& text, bool values) {
    NameLocals();
    const std::uint32_t name = NumberOf(text);
    N5cHandle place;
    // Tries for a place first, since that can be assigned to. A plain value is good enough only
    // with `values`.
    const auto has = [&](N5cResource& scope) {
        return (scope.GetMemberRef(text, place, false) == ScriptResult::Success && place) ||
               (values && scope.GetMember(text, place, false) == ScriptResult::Success && place);
    };
    for (std::uint32_t i = scopes.FirstObject(name); i > 0; i = scopes.NextObject(i, name))
        if (has(*scopes.Object(i)))
            return place;
    // Still only asks: the scope that has the numbered variable, or the global table when none
    // does.
    if (has(scopes.Variable(name) ? scopes.At(scopes.ScopeOf(name)) : scopes.Globals()))
        return place;
    // Nothing has the name, so the innermost scope is told to create it, as a place if it can and
    // with `values` also as a plain value.
    ScriptResult result = scopes.Innermost().GetMemberRef(text, place, true);
    if (values && result != ScriptResult::Success)
        result = scopes.Innermost().GetMember(text, place, true);
    ThrowError(result);
    return place;
}

N5cHandle N5cVM::FindVariable(N5cResource& name) {
    // Held until the place has been found; FindPlace takes no lock itself.
    const MutexGuard lock(Mutex());
    return FindPlace(name, true);
}

// The temporary name object lives until the whole expression is done, so it outlasts the search.
N5cHandle N5cVM::Variable(const char* name) { return FindVariable(*N5cHandle::New<N5cString>(name)); }

N5cHandle N5cVM::ReadVariable(N5cResource& name) {
    NameLocals();
    const ScriptValue value = LoadVariable(NumberOf(name), name);
    // The handle has its own reference, or a new object for a plain number, so the hold from
    // LoadVariable is given back right after.
    const N5cHandle read = value.Handle();
    value.Release();
    return read;
}

// All that assign or declare take the value over.
void N5cVM::AssignVariable(std::uint32_t name, N5cResource& text, ScriptValue value) {
    // Searches in the same order as Lookup, so a value is written where a read would find it.
    for (std::uint32_t i = scopes.FirstObject(name); i > 0; i = scopes.NextObject(i, name)) {
        N5cHandle place;
        if (N5cTable* table = scopes.Table(i)) {
            const std::uint32_t position = table->IndexOf(ScriptValue::Of(text));
            if (position != N5cTable::Missing)
                return table->Write(position, value);
        } else if (scopes.Object(i)->GetMemberRef(text, place, false) == ScriptResult::Success && place) {
            // The handle must take its reference before the release, or the value could be
            // destroyed before Assign sees it.
            const N5cHandle assigned = value.Handle();
            value.Release();
            return ThrowError(place->Assign(*assigned));
        }
    }
    // The new value is in place before the old one is released, so whatever that release destroys
    // no longer stands in the variable.
    if (ScriptValue* variable = scopes.Variable(name))
        return std::exchange(*variable, value).Release();
    if (const std::uint32_t position = FindGlobal(name, text); position != N5cTable::Missing)
        return scopes.Globals().Write(position, value);
    // Only a name that no scope has gets this far, so an ordinary assignment to an existing
    // variable is never noted.
    NoteMisspelled(name, text);
    NameLocals();
    if (name > 0 && !scopes.InnermostObject())
        scopes.Add(name, value, false);
    else
        AssignMember(ScriptValue(&scopes.Innermost()), ScriptValue::Of(text), value);
}

void N5cVM::AssignMember(ScriptValue object, ScriptValue key, ScriptValue value) {
    // A key that is a reference counts as the value behind it, so a variable holding nil appends
    // just as nil itself does.
    const ScriptValue name = key.Settled();
    if (object.Is(Kind::Table)) {
        if (name.IsNil())
            object.As<N5cTable>()->Append(value);
        else
            object.As<N5cTable>()->Put(name, value);
        return;
    }
    const N5cHandle assigned = value.Handle(), member = key.Handle();
    value.Release();
    N5cHandle place;
    ThrowMemberError(object.Handle()->GetMemberRef(*member, place, true), *member);
    // Success without a place means that the member can't be assigned to, which becomes an error
    // of its own.
    ThrowMemberError(place ? place->Assign(*assigned) : ScriptResult::InvalidAssignment, *member);
}

// Variables of the global table are left out of saved games unless they were declared storable.
void N5cVM::DeclareVariable(std::uint32_t name, ScriptValue text, ScriptValue value, std::uint32_t mode) {
    // Only the innermost scope is used and no outer one is searched, so a declaration hides an
    // outer variable of the same name instead of changing it.
    N5cResource* object = scopes.InnermostObject();
    // Var is storable everywhere except directly in the global table, Storable always, and other
    // modes never. Outside objects the pointer is null, so Var gives true there.
    const bool storable = mode == Var ? object != &scopes.Globals() : mode == Storable;
    if (!object && name > 0)
        return scopes.Declare(name, value, storable).Release();
    if (!object)
        object = &scopes.Innermost();
    // Only a table's Put takes the storable mark; other objects, and values declared without a
    // name, go the way of a normal assignment.
    if (object->GetKind() == Kind::Table && !text.IsNil())
        static_cast<N5cTable*>(object)->Put(text, value, storable);
    else
        AssignMember(ScriptValue(object), text, value);
}

// The same for a name from the stack.
void N5cVM::DeclareVariable(ScriptValue text, ScriptValue value, std::uint32_t mode) {
    const ScriptValue name = text.Settled();
    // Plain numbers and nil can't be variable names and get 0.
    DeclareVariable(name.IsObject() ? NumberOf(*name.Object()) : 0, name, value, mode);
}

// `isset t.x` and `unset t.x` ask the object alone, not the variables around it.
bool N5cVM::IsSet(ScriptValue text, bool memberOnly) {
    const N5cHandle name = text.Handle();
    N5cHandle value;
    if (memberOnly && scopes.InnermostIsFromOutside())
        return scopes.Innermost().GetMember(*name, value, false) == ScriptResult::Success;
    // Uses Lookup and not LoadVariable, because asking must neither create the variable nor warn.
    // A variable that holds nil counts as set.
    const ScriptValue found = Lookup(NumberOf(*name), *name);
    // IsNothing looks only at the bits and not at the object, so it can follow the release.
    found.Release();
    return !found.IsNothing();
}

void N5cVM::Unset(ScriptValue text, bool memberOnly) {
    const N5cHandle name = text.Handle();
    const std::uint32_t number = NumberOf(*name);
    // Tells whether the scope had the name, so that the search ends at the first one that did; a
    // variable of the same name further out stays.
    const auto remove = [&](N5cResource& scope) {
        N5cHandle value;
        const bool has = scope.GetMember(*name, value, false) == ScriptResult::Success;
        if (has)
            scope.RemoveMember(*name);
        return has;
    };
    if (memberOnly && scopes.InnermostIsFromOutside()) {
        remove(scopes.Innermost());
        return;
    }
    for (std::uint32_t i = scopes.FirstObject(number); i > 0; i = scopes.NextObject(i, number))
        if (remove(*scopes.Object(i)))
            return;
    // As in FindPlace, the scope of the numbered variable comes before the global table.
    remove(scopes.Variable(number) ? scopes.At(scopes.ScopeOf(number)) : scopes.Globals());
}

void N5cVM::WarnUninitialized(N5cResource& name) const {
    const bool known = block && block->HasLines();
    AppendToFile("script.log",
                 N5String::Format("%s (%i) : warning : Uninitialized variable use (%s)\n",
                                  known ? CurrentSource().c_str() : "Unknown file",
                                  known ? CurrentLine() + 1 : 0, DescribeValue(&name).CharPtr()));
}

// A new variable in the `with` of a native object, of which nothing is made, was meant to be a member.
void N5cVM::NoteMisspelled(std::uint32_t name, N5cResource& text) {
    const std::uint32_t entered = scopes.FirstObject(name);
    // The object must have been entered in the current call: if the frame began at scope 3, an
    // object at index 2 belongs to a caller and doesn't count.
    const bool isHere = entered > 0 && (frames.Count() == 0 || entered >= frames.Last().scopes);
    // Tables are left out, as they accept new members, and so is code without lines, for which no
    // position could be given.
    if (!isHere || scopes.Table(entered) || !block || !block->HasLines())
        return;
    N5String member;
    // A name that the block uses elsewhere is taken for a real variable, so only names that
    // nothing there uses are logged.
    if (text.ToString(member) == ScriptResult::Success && !UsesName(block->Words(), member))
        LogOnce(CurrentSource() + " (" + std::to_string(CurrentLine() + 1) + "): nothing reads '" +
                std::string(member) + "', and it is no member of what 'with' has");
}
