#pragma once

#include "engine/core/arrays.h"
#include "engine/script/storage.h"
#include "platform/graphics_types.h"
#include "world/read_values.h"
#include "world/record_list.h"
#include "world/ship_info.h"
#include "world/words.h"
#include "world/world.h"
#include "world/write_values.h"

#include <type_traits>

// What a saved game keeps of a record is described once, by the function `Visit` of its state:
//
//     struct dmBallState {
//         N5mVector Velocity;
//         float Interval = 0;
//
//         template <class Self, class Visitor>
//         static void Visit(Self& state, Visitor& visit) {
//             auto& [Velocity, Interval] = state; // a new member stops the build until it stands here
//             visit("Velocity", Velocity);
//             visit("Interval", Interval);
//         }
//     };
//
// A StateReader takes the members out of a script table, a StateWriter writes that table. Lists hold values,
// other lists, or structs that have a Visit of their own.
//
// Beside the plain form there are members that are
// - Required: a missing one reads as 0, and is added to the table;
// - Rare: left out while they are 0 or empty, or what is usual, as a new record has them;
// - Optional: there only while the switch beside them is on;
// - a Flag: a whole number that is 0 or 1;
// - OffAtZero: a switch that a fraction leaves on;
// - an Angle: radians, which scripts give in degrees;
// - a Choice: a number that scripts know by a word.
// What means nothing in some states stands behind `if (visit.Wants(...))`: it is read in any case.

class StateReader {
public:
    // Without a world, names of equipment stand for nothing.
    StateReader(const dmWorld* world, const N5cHandle& table, const dmEquipmentInfo* type = nullptr)
        : world(world)
        , table(table)
        , type(type) {}

    template <class T>
    void operator()(const char* key, T& member) {
        if (const N5cHandle value = FindMember(table, key))
            Take(value, member);
    }
    template <class T>
    void Required(const char* key, T& member) {
        Take(TakeMember(table, key), member);
    }
    template <class T>
    void Rare(const char* key, T& member) {
        (*this)(key, member);
    }
    template <class T>
    void Rare(const char* key, T& member, std::type_identity_t<T> /*usual*/) {
        (*this)(key, member);
    }
    template <class T>
    void Optional(const char* key, bool& isThere, T& member) {
        isThere = static_cast<bool>(FindMember(table, key));
        (*this)(key, member);
    }
    template <class T>
    void Choice(const char* key, T& member, const Words& words) {
        N5String text;
        if (!ReadOptional(table, key, text))
            return;
        member = static_cast<T>(words.Find(text));
        if (!words.Knows(text))
            NoteMistake(FindMember(table, key), words.List().c_str());
    }
    bool Wants(bool) { return true; }
    void Angle(const char* key, double& member) { ReadOptionalAngle(table, key, member); }
    void Colour(const char* key, std::uint8_t (&member)[4]);
    void Flag(const char* key, int& member) { ReadFlag(table, key, member); }
    void OffAtZero(const char* key, bool& member);
    void WeaponFilter(const char* key, int& filter);

    // Of what a name stands for, the record that holds it.
    void Equipment(const N5String& name, dmEquipmentInfo*& found) {
        found = world ? world->FindEquipment(name) : nullptr;
        if (world && !found)
            NoteMistake(FindMember(table, "Name"), "the name of an equipment");
    }
    void Emblems(const char* key, TArray<dmShipInfo::EmblemHandle>& emblems);

private:
    template <class T>
    void Take(const N5cHandle& value, T& member) {
        if constexpr (requires { T::Visit(member, *this); }) {
            StateReader inside(world, value, type);
            T::Visit(member, inside);
        } else {
            TakeValue(value, member);
        }
    }
    void Take(const N5cHandle& value, char& member) { member = value.GetNumber() != 0; }
    void Take(const N5cHandle& value, N5cHandle& member) { member = value; }
    void Take(const N5cHandle& value, D3DVECTOR& member);
    void Take(const N5cHandle& value, D3DCOLORVALUE& member);
    template <class T, std::size_t Count>
    void Take(const N5cHandle& list, T (&members)[Count]) {
        for (std::uint32_t i = 0; i < Count; ++i)
            TakeValue(list.ValueAt(i), members[i]);
    }
    // A list of the script replaces that of the type.
    template <class T, int N>
    void Take(const N5cHandle& list, TArray<T, N>& members) {
        if (list.Count() > 0)
            members.Clear();
        ReadElements(list, [&](const N5cHandle& element, const N5cHandle&) {
            Take(element, members[members.Add({})]);
        });
    }
    template <class T>
    void Take(const N5cHandle& list, RecordList<T>& members) {
        if (list.Count() > 0)
            members.Clear();
        ReadElements(list, [&](const N5cHandle& element, const N5cHandle&) { Take(element, members.Add()); });
    }

    const dmWorld* const world;
    const N5cHandle table;
    const dmEquipmentInfo* const type;
};

class StateWriter {
public:
    // The members of a table. Each has a line of its own when there is an indent.
    StateWriter(Storage& storage, N5cVM* vm, const char* indent = nullptr)
        : storage(storage)
        , vm(vm)
        , form{indent ? indent : "", "'", "' => ", indent ? ",\n" : ", "} {}

    // Statements that change members of a table that is there. The last one lacks its end.
    struct Statements {
        std::string_view table;
    };
    StateWriter(Storage& storage, Statements about)
        : storage(storage)
        , vm(nullptr)
        , form{about.table, "['", "'] = ", ";\n"} {}

    template <class T>
    void operator()(const char* key, const T& member) {
        Key(key);
        Write(member);
    }
    template <class T>
    void Required(const char* key, const T& member) {
        (*this)(key, member);
    }
    template <class T>
    void Rare(const char* key, const T& member) {
        if (!IsEmpty(member))
            (*this)(key, member);
    }
    template <class T>
    void Rare(const char* key, const T& member, std::type_identity_t<T> usual) {
        if (!(member == usual))
            (*this)(key, member);
    }
    template <class T>
    void Optional(const char* key, bool isThere, const T& member) {
        if (isThere)
            (*this)(key, member);
    }
    void Choice(const char* key, int member, const Words& words) { Rare(key, N5String(words.Get(member))); }
    bool Wants(bool meansSomething) { return meansSomething; }
    void Angle(const char* key, double member);
    void Colour(const char* key, const std::uint8_t (&member)[4]);
    void Flag(const char* key, int member) { (*this)(key, member != 0); }
    void OffAtZero(const char* key, bool member) { (*this)(key, member); }
    void WeaponFilter(const char* key, int filter);

    void Equipment(const N5String&, const dmEquipmentInfo*) {}
    void Emblems(const char* key, const TArray<dmShipInfo::EmblemHandle>& emblems);

    Storage& Key(const char* key); // for a value that the caller writes

private:
    template <class T>
    static bool IsEmpty(const T& member) {
        if constexpr (requires { member.IsEmpty(); })
            return member.IsEmpty();
        else if constexpr (std::is_same_v<T, N5cHandle>)
            return !member;
        else if constexpr (std::is_floating_point_v<T>)
            return member == 0 || !std::isfinite(member); // which would be written as 0
        else
            return member == T{};
    }

    void Write(const N5String& text) { storage.WriteQuoted(text, '\'', true); }
    void Write(int number) { storage.WriteInt(number); }
    void Write(unsigned number) { storage.Printf("%u", number); }
    void Write(bool flag) { storage.WriteText(flag ? "true" : "false"); }
    void Write(char flag) { Write(flag != 0); }
    void Write(float number) { WriteNumber(storage, number); }
    void Write(double number) { WriteNumber(storage, number); }
    void Write(const N5mVector& vector);
    void Write(const TVector<double>& vector);
    void Write(const N5mQuaternion& quaternion);
    void Write(const D3DVECTOR& vector) { Write(N5mVector{vector.x, vector.y, vector.z}); }
    void Write(const D3DCOLORVALUE& colour) { Write(N5mVector{colour.r, colour.g, colour.b}); }
    void Write(const N5cHandle& value); // with the script lock held

    template <class T>
    requires requires(const T& state, StateWriter& visit) { T::Visit(state, visit); }
    void Write(const T& state) {
        storage.WriteText("{ ");
        StateWriter inside(storage, vm);
        T::Visit(state, inside);
        storage.WriteText(" }");
    }
    template <class T, std::size_t Count>
    void Write(const T (&members)[Count]) {
        WriteList(members);
    }
    template <class T, int N>
    void Write(const TArray<T, N>& members) {
        WriteList(members);
    }
    template <class T>
    void Write(const RecordList<T>& members) {
        WriteList(members);
    }
    template <class List>
    void WriteList(const List& list) {
        const char* separator = "";
        storage.WriteChar('{');
        for (const auto& member : list) {
            storage.WriteText(separator);
            Write(member);
            separator = ", ";
        }
        storage.WriteChar('}');
    }

    Storage& storage;
    N5cVM* const vm; // that the record's script values belong to
    const struct {
        std::string_view lead, open, close, separator; // round the keys, and between two members
    } form;
    bool isFirst = true;
};
