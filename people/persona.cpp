/*
 * Gives scripts and saved games access to the fields of a persona by name. Persona::Visit hands
 * each field with its name to a visitor, and the three visitors here read one, change one or write
 * them all. A field added to Visit is thus covered by Get, Set and Store together, provided that
 * ToScript and TakeValue can handle its type.
 */
#include "people/persona.h"

#include "engine/script/storage.h"
#include "engine/script/values.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "world/read_values.h"

#include <algorithm>
#include <array>

namespace {

N5cHandle ToScript(const N5String& text) { return N5cHandle::New<N5cString>(text); }
N5cHandle ToScript(const N5mVector& vector) { return N5cHandle::New<N5cVector>(Widen(vector)); }
// Takes what isn't text or a vector, so a bool reaches scripts as 1 or 0.
template <class Number>
N5cHandle ToScript(Number number) {
    return N5cHandle::New<N5cNumber>(static_cast<double>(number));
}

struct Getter {
    const Persona& persona;
    const N5String& wanted;
    N5cHandle value{};

    template <class T>
    void operator()(const char* name, const T& property) {
        if (wanted == name)
            value = ToScript(property);
    }
    // Without a point of its own, the persona's position is given, so scripts get a vector either
    // way.
    void operator()(const char* name, const std::optional<N5mVector>& point) {
        if (wanted == name)
            value = ToScript(point.value_or(persona.position));
    }
};

struct Setter {
    const N5String& wanted;
    const N5cHandle& value;
    bool found = false;

    template <class T>
    void operator()(const char* name, T& property) {
        if (wanted != name)
            return;
        found = true;
        TakeValue(value, property);
    }
    // Creates the point, then hands it to the template above, which fills it and sets "found".
    void operator()(const char* name, std::optional<N5mVector>& point) {
        if (wanted == name)
            (*this)(name, point.emplace());
    }
};

struct Writer {
    Storage& storage;

    template <class T>
    void operator()(const char* name, const T& property) {
        StoreScriptValue(*N5cVM::Instance(), ToScript(property).Get(), storage, name, true);
    }
    // An unset point is written as a call that clears it, so that loading also removes a point set
    // earlier.
    void operator()(const char* name, const std::optional<N5mVector>& point) {
        if (point)
            (*this)(name, *point);
        else
            storage.WriteText(name == std::string_view("targetPoint") ? "clearTargetPoint();\n"
                                                                      : "clearFocusPoint();\n");
    }
};

} // namespace

N5cHandle Persona::Get(const N5String& property) const {
    Getter get{*this, property};
    Visit(*this, get);
    return get.value;
}

bool Persona::Set(const N5String& property, const N5cHandle& value) {
    Setter set{property, value};
    Visit(*this, set);
    // Both corrections run after every change, whichever property it was: an index of 7 becomes 0,
    // and a contact type of "pirate" becomes "default".
    if (holoModelIndex != 1)
        holoModelIndex = 0;
    constexpr std::array kinds = {"friend", "business", "enemy"};
    const auto kind =
        std::ranges::find_if(kinds, [&](const char* name) { return contactType.CompareCString(name) == 0; });
    contactType = kind == kinds.end() ? "default" : *kind;
    return set.found;
}

void Persona::Store(Storage& storage) const {
    Writer write{storage};
    Visit(*this, write);
}
