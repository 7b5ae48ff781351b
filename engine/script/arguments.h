#pragma once

#include "engine/script/values.h"

// What a native was called with. Everything that is wrong with it is thrown with the native's name:
//
//   N5cHandle Distance(N5cList& list) {
//       ScriptArguments arguments(list, "map::distance");
//       arguments.Expect(2);
//       ...arguments.Number(0)...
class ScriptArguments {
public:
    ScriptArguments(N5cList& list, const char* native);

    std::uint32_t Count() const { return count; }
    void Expect(std::uint32_t exactly) const { Expect(exactly, exactly); }
    void Expect(std::uint32_t least, std::uint32_t most) const;

    N5cResource& operator[](std::uint32_t index) const { return *list.At(index)->Value(); }
    double Number(std::uint32_t index) const;
    std::int32_t Integer(std::uint32_t index) const; // the whole part
    N5String Text(std::uint32_t index) const;

    // The argument as this class; null when it is another kind.
    template <class T>
    T* As(std::uint32_t index) const {
        return dynamic_cast<T*>(&(*this)[index]);
    }

    // The same, but another kind is an error: "invalid parameter type".
    template <class T>
    T& Need(std::uint32_t index) const {
        if (T* value = As<T>(index))
            return *value;
        RefuseType();
    }
    [[noreturn]] void RefuseType() const;

private:
    N5cList& list;
    const char* const native;
    const std::uint32_t count;
};

// The whole part of a script's number. One beyond 32 bits keeps its low ones, so colours fit.
std::int32_t WholeNumber(double number);

inline N5cHandle ScriptNumber(double number) { return N5cHandle::New<N5cNumber>(number); }
