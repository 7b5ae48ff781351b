#pragma once

#include "engine/script/handle.h"

#include <span>

// Native objects with members that scripts read, assign and call. A class lists its members in a table:
//
//   struct Lamp { WeakReference<Light> light; };
//   constexpr ScriptMember<Lamp> LampMembers[] = {
//       {.name = "range", .read = ReadRange, .write = WriteRange},
//       {.name = "switchOff", .call = SwitchOff},
//   };
//   N5cHandle value = N5cHandle::New<N5cBoundObject<Lamp>>(Lamp{light}, LampMembers);
//
// The owner is a small value that every member copies: what it points to must be able to tell that it has
// gone. Names are compared exactly, in the order of the table.

template <class Owner>
struct ScriptMember {
    const char* name;
    ScriptResult (*read)(Owner& owner, N5cHandle& value) = nullptr;
    ScriptResult (*write)(Owner& owner, N5cResource& value) = nullptr;
    ScriptResult (*call)(Owner& owner, N5cList& arguments, N5cHandle& result) = nullptr; // no result: nil
    ScriptResult (*index)(Owner& owner, N5cResource& key, N5cHandle& value) = nullptr;   // object.name[key]
    bool hasParts = false; // object.name.x = 5 changes what was read and writes it back
    bool (*exists)(const Owner& owner) = nullptr; // where only some owners have it
};

// Pushes the result of a call that went well.
ScriptResult FinishScriptCall(ScriptResult code, const N5cHandle& result);

// A part of what a member reads. Assigning to it writes the whole back.
template <class Owner>
class N5cBoundPart final : public N5cResource {
public:
    N5cBoundPart(const Owner& owner, const ScriptMember<Owner>& member, N5cHandle whole, N5cHandle part)
        : owner(owner)
        , member(member)
        , whole(std::move(whole))
        , part(std::move(part)) {}

    ScriptResult Assign(N5cResource& value) override {
        const ScriptResult code = part->Assign(value);
        return code == ScriptResult::Success ? member.write(owner, *whole) : code;
    }
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override {
        N5cHandle smaller;
        const ScriptResult code = part->GetMemberRef(key, smaller, create);
        if (code == ScriptResult::Success)
            place = N5cHandle::New<N5cBoundPart>(owner, member, whole, smaller);
        return code;
    }
    N5cHandle Clone() override { return N5cHandle::New<N5cBoundPart>(owner, member, whole, part); }

private:
    Owner owner;
    const ScriptMember<Owner>& member;
    const N5cHandle whole, part;
};

// What `object.name` gives when it is to be assigned, called or indexed.
template <class Owner>
class N5cBoundMember : public N5cResource {
public:
    N5cBoundMember(const Owner& owner, const ScriptMember<Owner>& member)
        : owner(owner)
        , member(member) {}

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool) override {
        return member.index ? member.index(owner, key, value) : ScriptResult::InvalidIndex;
    }
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override {
        if (!member.hasParts)
            return GetMember(key, place, create);
        N5cHandle whole, part;
        ScriptResult code = member.read(owner, whole);
        if (code == ScriptResult::Success)
            code = whole->GetMemberRef(key, part, create);
        if (code == ScriptResult::Success)
            place = N5cHandle::New<N5cBoundPart<Owner>>(owner, member, whole, part);
        return code;
    }
    ScriptResult Assign(N5cResource& value) override {
        return member.write ? member.write(owner, value) : ScriptResult::InvalidAssignment;
    }
    ScriptResult Call(N5cList& arguments) override {
        N5cHandle result;
        return member.call ? FinishScriptCall(member.call(owner, arguments, result), result)
                           : ScriptResult::InvalidCall;
    }
    N5cHandle Clone() override { return N5cHandle::New<N5cBoundMember>(owner, member); }

private:
    Owner owner;
    const ScriptMember<Owner>& member;
};

// The object. Derive from it where more than members is needed, and override Clone then. What isn't among its
// own members is looked up among those of the base, if it has one.
template <class Owner>
class N5cBoundObject : public N5cResource {
public:
    using Members = std::span<const ScriptMember<Owner>>;

    N5cBoundObject(Owner owner, Members members, Members base = {})
        : owner(std::move(owner))
        , members(members)
        , base(base) {}

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool) override {
        const ScriptMember<Owner>* member = Find(key);
        if (!member)
            return ScriptResult::InvalidIndex;
        if (member->read)
            return member->read(owner, value);
        if (!member->call && !member->index)
            return ScriptResult::InvalidIndex;
        value = N5cHandle::New<N5cBoundMember<Owner>>(owner, *member);
        return ScriptResult::Success;
    }
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override {
        const ScriptMember<Owner>* member = Find(key);
        if (!member || !member->write)
            return GetMember(key, place, create);
        place = N5cHandle::New<N5cBoundMember<Owner>>(owner, *member);
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<N5cBoundObject>(owner, members, base); }

    Owner owner;

protected:
    // Null for a name that is not listed, and for a key without a text.
    const ScriptMember<Owner>* Find(N5cResource& key) const {
        N5String name;
        if (key.ToString(name) == ScriptResult::Success)
            for (const Members& table : {members, base})
                for (const ScriptMember<Owner>& member : table)
                    if (name == member.name && (!member.exists || member.exists(owner)))
                        return &member;
        return nullptr;
    }

    const Members members, base;
};
