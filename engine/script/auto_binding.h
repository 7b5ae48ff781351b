#pragma once

#include "engine/core/arrays.h"
#include "engine/core/weak.h"
#include "engine/script/bound_members.h"
#include "engine/script/values.h"
#include "engine/script/vectors.h"

#include <functional>
#include <memory>
#include <tuple>
#include <vector>

// Lets scripts use a native class without any dispatch by hand: the class lists its properties and functions
// once, and Wrap makes a script value of an object.
//
//   const N5cAutoMemberTable<Meteors>& Meteors::ScriptMembers() {
//       static const auto table = N5cAutoMemberTable<Meteors>()
//                                     .AddProperty<float>("density", &Meteors::GetDensity,
//                                     &Meteors::SetDensity) .AddFunction("stop", &Meteors::Stop)
//                                     .AddFunction("stop", &Meteors::StopAfter); // with other arguments
//       return table;
//   }
//   N5cHandle value = Meteors::ScriptMembers().Wrap(meteors);
//
// Properties are float, bool, TVector<double>, N5mVector or N5cHandle; functions take N5String, float and
// TVector<double>, and return nothing. Names are compared exactly. `object.position.x = 5` reads the
// property, changes the value and writes it back as a whole.

// Between script values and native ones. NoConversion: the value is of another kind.
inline N5cHandle ToScript(float value) { return N5cHandle::New<N5cNumber>(value); }
inline N5cHandle ToScript(bool value) { return N5cHandle::New<N5cNumber>(value); }
inline N5cHandle ToScript(const TVector<double>& value) { return N5cHandle::New<N5cVector>(value); }
N5cHandle ToScript(const N5mVector& value);
inline N5cHandle ToScript(const N5cHandle& value) { return value; }

ScriptResult FromScript(N5cResource& value, float& native);
ScriptResult FromScript(N5cResource& value, bool& native);
ScriptResult FromScript(N5cResource& value, TVector<double>& native);
ScriptResult FromScript(N5cResource& value, N5mVector& native);
ScriptResult FromScript(N5cResource& value, N5String& native);
ScriptResult FromScript(N5cResource& value, N5cHandle& native);

// The native object behind a script value: a guest that may die, or one that lives as long as its values.
template <class T>
class N5cAutoOwner {
public:
    explicit N5cAutoOwner(T& object)
        : guest(&object) {}
    explicit N5cAutoOwner(std::unique_ptr<T> object)
        : owned(std::move(object)) {}
    T* Get() const { return owned ? owned.get() : guest.Get(); }

private:
    WeakReference<T> guest;
    std::shared_ptr<T> owned;
};

template <class T>
struct N5cAutoMember {
    N5String name;
    std::function<N5cHandle(T&)> get; // without one the property can't be read
    std::function<ScriptResult(T&, N5cResource&)> set;
    std::vector<std::function<ScriptResult(T&, N5cList&)>>
        functions; // a function's forms, tried in their order
};

// `object.name` as a place to assign to, or as a function to call.
template <class T>
class N5cAutoResourceProxy : public N5cResource {
public:
    N5cAutoResourceProxy(N5cAutoOwner<T> owner, const N5cAutoMember<T>& member)
        : owner(std::move(owner))
        , member(member) {}

    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override;
    ScriptResult Assign(N5cResource& value) override {
        T* object = owner.Get();
        return !object      ? ScriptResult::InvalidIndex
               : member.set ? member.set(*object, value)
                            : ScriptResult::InvalidAssignment;
    }
    ScriptResult Call(N5cList& arguments) override {
        T* object = owner.Get();
        if (!object || member.functions.empty())
            return ScriptResult::InvalidCall;
        for (const auto& function : member.functions)
            if (function(*object, arguments) == ScriptResult::Success)
                return FinishScriptCall(ScriptResult::Success, {});
        return ScriptResult::UnificationFailed;
    }
    N5cHandle Clone() override { return N5cHandle::New<N5cAutoResourceProxy>(owner, member); }

private:
    const N5cAutoOwner<T> owner;
    const N5cAutoMember<T>& member;
};

// `object.name.part` as a place: the whole property is written back.
template <class T>
class N5cAutoPartProxy : public N5cResource {
public:
    N5cAutoPartProxy(N5cAutoOwner<T> owner, const N5cAutoMember<T>& member, N5cHandle whole, N5cHandle part)
        : owner(std::move(owner))
        , member(member)
        , whole(std::move(whole))
        , part(std::move(part)) {}

    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override {
        N5cHandle value;
        const ScriptResult result = whole->GetMemberRef(*part, value, false);
        return result == ScriptResult::Success ? value->GetMemberRef(key, place, create) : result;
    }
    ScriptResult Assign(N5cResource& value) override {
        T* object = owner.Get();
        N5cHandle place;
        if (!object || whole->GetMemberRef(*part, place, false) != ScriptResult::Success)
            return ScriptResult::InvalidIndex;
        const ScriptResult result = place->Assign(value);
        return result == ScriptResult::Success ? member.set(*object, *whole) : result;
    }
    N5cHandle Clone() override { return N5cHandle::New<N5cAutoPartProxy>(owner, member, whole, part); }

private:
    const N5cAutoOwner<T> owner;
    const N5cAutoMember<T>& member;
    const N5cHandle whole, part;
};

template <class T>
ScriptResult N5cAutoResourceProxy<T>::GetMemberRef(N5cResource& key, N5cHandle& place, bool) {
    T* object = owner.Get();
    if (!object || !member.get || !member.set)
        return ScriptResult::InvalidIndex;
    N5cHandle whole = member.get(*object), part;
    if (!whole || whole->GetMemberRef(key, part, false) != ScriptResult::Success)
        return ScriptResult::InvalidIndex;
    place =
        N5cHandle::New<N5cAutoPartProxy<T>>(owner, member, std::move(whole), N5cHandle(key.Value(), true));
    return ScriptResult::Success;
}

template <class T>
class N5cAutoMemberTable {
public:
    // Either accessor may be nullptr.
    template <class V, class Get, class Set>
    N5cAutoMemberTable&& AddProperty(const char* name, Get get, Set set) && {
        N5cAutoMember<T>& member = Add(name);
        if constexpr (!std::is_null_pointer_v<Get>)
            member.get = [get](T& object) { return ToScript(static_cast<V>(std::invoke(get, object))); };
        if constexpr (!std::is_null_pointer_v<Set>)
            member.set = [set](T& object, N5cResource& value) {
                V native{};
                const ScriptResult result = FromScript(value, native);
                if (result == ScriptResult::Success)
                    std::invoke(set, object, native);
                return result;
            };
        return std::move(*this);
    }

    // One of the class, or one that takes the object first.
    template <class... Arguments>
    N5cAutoMemberTable&& AddFunction(const char* name, void (T::*function)(Arguments...)) && {
        AddForm<Arguments...>(name, function);
        return std::move(*this);
    }
    template <class... Arguments>
    N5cAutoMemberTable&& AddFunction(const char* name, void (*function)(T&, Arguments...)) && {
        AddForm<Arguments...>(name, function);
        return std::move(*this);
    }

    // The object belongs to somebody else; once it has gone, its values refuse everything.
    N5cHandle Wrap(T& object) const;

    // The object goes with its last value.
    N5cHandle WrapOwned(std::unique_ptr<T> object) const;

    const N5cAutoMember<T>* Find(std::string_view name) const {
        for (const N5cAutoMember<T>& member : members)
            if (member.name == name)
                return &member;
        return nullptr;
    }

private:
    template <class... Arguments, class Function>
    void AddForm(const char* name, Function function) {
        N5cAutoMember<T>* member = Find(name);
        if (!member || member->functions.empty())
            member = &Add(name);
        member->functions.push_back([function](T& object, N5cList& list) {
            std::tuple<std::remove_cvref_t<Arguments>...> natives;
            const N5cList* cell = &list;
            ScriptResult result = list.Length() == sizeof...(Arguments) ? ScriptResult::Success
                                                                        : ScriptResult::UnificationFailed;
            const auto convert = [&](auto& native) {
                if (result == ScriptResult::Success)
                    result = FromScript(*cell->Head(), native);
                cell = cell ? cell->Tail() : nullptr;
            };
            std::apply([&](auto&... each) { (convert(each), ...); }, natives);
            if (result == ScriptResult::Success)
                std::apply([&](auto&... each) { std::invoke(function, object, each...); }, natives);
            return result;
        });
    }

    N5cAutoMember<T>* Find(std::string_view name) {
        return const_cast<N5cAutoMember<T>*>(std::as_const(*this).Find(name));
    }
    N5cAutoMember<T>& Add(const char* name) {
        if (Find(name))
            throw N5cException(N5String::Format("The class already has a property named %s", name));
        return members.emplace_back(N5cAutoMember<T>{name, {}, {}, {}});
    }

    std::vector<N5cAutoMember<T>> members;
};

// The object itself.
template <class T>
class N5cAutoResource : public N5cResource {
public:
    N5cAutoResource(N5cAutoOwner<T> owner, const N5cAutoMemberTable<T>& members)
        : owner(std::move(owner))
        , members(members) {}

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool) override {
        const N5cAutoMember<T>* member = Find(key);
        if (!member || (!member->get && member->functions.empty()))
            return ScriptResult::InvalidIndex;
        value =
            member->get ? member->get(*owner.Get()) : N5cHandle::New<N5cAutoResourceProxy<T>>(owner, *member);
        return ScriptResult::Success;
    }
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override {
        const N5cAutoMember<T>* member = Find(key);
        if (!member || !member->functions.empty())
            return GetMember(key, place, create);
        place = N5cHandle::New<N5cAutoResourceProxy<T>>(owner, *member);
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<N5cAutoResource>(owner, members); }

private:
    // Null for an unknown name, and for an object that has gone.
    const N5cAutoMember<T>* Find(N5cResource& key) const {
        N5String name;
        return owner.Get() && key.ToString(name) == ScriptResult::Success ? members.Find(name) : nullptr;
    }

    const N5cAutoOwner<T> owner;
    const N5cAutoMemberTable<T>& members;
};

template <class T>
N5cHandle N5cAutoMemberTable<T>::Wrap(T& object) const {
    return N5cHandle::New<N5cAutoResource<T>>(N5cAutoOwner<T>(object), *this);
}

template <class T>
N5cHandle N5cAutoMemberTable<T>::WrapOwned(std::unique_ptr<T> object) const {
    return N5cHandle::New<N5cAutoResource<T>>(N5cAutoOwner<T>(std::move(object)), *this);
}
