#pragma once

#include "engine/script/resource.h"

#include <span>
#include <type_traits>
#include <utility>

// How native code holds script values: copies share the value, the last one lets it go. An empty handle
// answers everything with 0, an empty text or another empty handle.
//
//   const N5cHandle event = MakeEvent("ShipDocked");
//   event.Member("ship").Set(ship);
//   N5cVM::Instance()->PostEvent(event);
class N5cHandle {
public:
    N5cHandle() = default;
    N5cHandle(std::nullptr_t) {}

    // A value that was just made has a holder already, its maker: take that over with retain = false.
    N5cHandle(N5cResource* value, bool retain)
        : value(value) {
        if (value && retain)
            value->AddRef();
    }
    template <class T, class... Arguments>
    static N5cHandle New(Arguments&&... arguments) {
        return N5cHandle(new T(std::forward<Arguments>(arguments)...), false);
    }

    N5cHandle(const N5cHandle& other)
        : N5cHandle(other.value, true) {}
    N5cHandle(N5cHandle&& other) noexcept
        : value(std::exchange(other.value, nullptr)) {}
    ~N5cHandle() {
        if (value)
            value->Release();
    }
    N5cHandle& operator=(const N5cHandle& other) { return *this = N5cHandle(other); }
    N5cHandle& operator=(N5cHandle&& other) noexcept {
        if (N5cResource* old = std::exchange(value, std::exchange(other.value, nullptr)))
            old->Release();
        return *this;
    }

    N5cResource* Get() const { return value; }
    N5cResource* operator->() const { return value; }
    N5cResource& operator*() const { return *value; }
    explicit operator bool() const { return value != nullptr; }

    // Gives the value away with the reference that this handle had.
    N5cResource* Detach() { return std::exchange(value, nullptr); }

    // The value as this class when it is one, else null. References to variables are followed.
    template <class T>
    T* As() const {
        return value ? dynamic_cast<T*>(value->Value()) : nullptr;
    }

    // ---- Assigning, as a script does: to a member that Member gave, or to another place.

    ScriptResult Set(const N5cHandle& other) const;
    ScriptResult SetResource(N5cResource* other) const;
    ScriptResult Set(const N5String& text) const;
    ScriptResult Set(const char* text) const { return Set(N5String(text)); }
    template <class Number>
    requires std::is_arithmetic_v<Number> ScriptResult Set(Number number)
    const { return SetNumber(static_cast<double>(number)); }

    // ---- Reading

    double GetNumber() const;   // a text gives its leading decimal number
    float GetFloat() const;     // what is too large stays a number: saved games have to write it
    N5String GetString() const; // a number gives its shortest common form

    // ---- Members. Member makes what a table lacks, so ask HasMember first where that matters.

    bool HasMember(const char* name) const;
    bool HasKey(const N5cHandle& key) const;
    N5cHandle Member(const char* name) const;
    N5cHandle MemberByKey(const N5cHandle& key) const;

    // ---- Elements of a table by position, in the order in which they were added

    std::uint32_t Count() const { return value ? value->Count() : 0; }
    N5cHandle ValueAt(std::uint32_t index) const;
    N5cHandle KeyAt(std::uint32_t index) const;

    // Calls the value and runs it to its end, or to its next yield. The arguments are a list, or the only
    // one.
    N5cHandle Call() const { return Call(N5cHandle()); }
    N5cHandle Call(const N5cHandle& arguments, bool newScope = false) const;

private:
    ScriptResult SetNumber(double number) const;

    N5cResource* value = nullptr;
};

// Some parts of the game know it by this name.
using N5cHelper = N5cHandle;

// The nearest float that is a number; 0 for none.
float ToFiniteFloat(double number);
