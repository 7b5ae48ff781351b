#pragma once

#include "engine/script/live_members.h"
#include "world/location_object.h"

// Fields of the world's records as members of objects. An object of another kind reads 0 or an empty text,
// and assigning changes nothing.
//
//   {.name = "armour", .read = ReadField<dmDomna, &dmDomna::Armor>, .write = WriteField<...>}

using ObjectReference = WeakReference<dmLocationObject>;
using ObjectMember = ScriptMember<ObjectReference>;

inline N5cHandle FieldToScript(const N5String& text) { return ScriptText(text); }
inline N5cHandle FieldToScript(const TVector<double>& vector) { return N5cHandle::New<N5cVector>(vector); }
inline N5cHandle FieldToScript(const N5mVector& vector) { return FieldToScript(Widen(vector)); }
template <class Number>
N5cHandle FieldToScript(Number number) {
    return ScriptNumber(static_cast<double>(number));
}

inline void FieldFromScript(N5String& text, const N5cHandle& value) { text = value.GetString(); }
inline void FieldFromScript(bool& flag, const N5cHandle& value) { flag = value.GetNumber() != 0; }
inline void FieldFromScript(int& number, const N5cHandle& value) { number = WholeNumber(value.GetNumber()); }
inline void FieldFromScript(float& number, const N5cHandle& value) { number = value.GetFloat(); }

// These refuse a value of another kind: they give false and leave the field as it was.
bool AssignChecked(float& number, const N5cHandle& value);
bool AssignChecked(bool& flag, const N5cHandle& value);
bool AssignChecked(TVector<double>& vector, const N5cHandle& value);
bool AssignChecked(N5mVector& vector, const N5cHandle& value);

template <class Kind, auto Field>
N5cHandle GetField(dmLocationObject& record) {
    using Type = std::remove_cvref_t<decltype(std::declval<Kind&>().*Field)>;
    const auto* const kind = dynamic_cast<const Kind*>(&record);
    return FieldToScript(kind ? kind->*Field : Type{});
}

template <class Kind, auto Field>
void SetField(dmLocationObject& record, const N5cHandle& value) {
    if (auto* const kind = dynamic_cast<Kind*>(&record))
        FieldFromScript(kind->*Field, value);
}

template <class Kind, auto Field>
constexpr auto ReadField = ReadLive<GetField<Kind, Field>, dmLocationObject>;
template <class Kind, auto Field>
constexpr auto WriteField = WriteLive<SetField<Kind, Field>, dmLocationObject>;
