#pragma once

#include "engine/core/arrays.h"
#include "engine/script/code_block.h"
#include "engine/script/values.h"

#include <memory>

// The language's container. It keeps its members in the order in which they were added. Every scope is a
// table too, whose members are the variables, and carries the event handlers and triggers that were declared
// there.
class N5cTable final : public N5cResource, public N5cDebugHelper {
public:
    // An event handler or trigger: code that runs when an event arrives or while its condition holds.
    struct EventHandler {
        CodeBlockUse block;
        std::uint32_t entry;
        N5String name; // may be empty
    };

    N5cTable()
        : N5cResource(Kind::Table) {}
    ~N5cTable() override;

    // ---- As every value. A missing or nil key appends: the member gets the first free number from 0.

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override;
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override;
    ScriptResult RemoveMember(N5cResource& key) override;
    std::uint32_t Count() override { return count; }
    ScriptResult GetAt(std::uint32_t index, N5cHandle& key, N5cHandle& value) override;
    N5cHandle Clone() override; // new places for the same values
    bool Equals(N5cResource& other) override { return other.Value() == this; }
    N5String Describe() override;
    N5String TypeName() override { return "table"; }

    // ---- Directly

    N5cHandle KeyAt(std::uint32_t index) const { return pairs[index].key.Handle(); }
    N5cHandle ValueAt(std::uint32_t index) const { return pairs[index].Value().Handle(); }
    void Set(N5cResource& key, N5cResource& value); // adds or changes a member; the key is not nil
    void Append(N5cResource& value);

    // ---- Whether a saved game keeps a member

    bool GetPairFlag(std::uint32_t index) const { return pairs[index].storable; }
    void SetPairFlag(N5cResource& key, bool storable); // nothing when it is missing

    // ---- For the machine. Keys are settled and not nil; values that are put in are taken over, those that
    // are given are borrowed.

    static constexpr std::uint32_t Missing = ~0u;

    std::uint32_t IndexOf(ScriptValue key) const {
        if (!sequence) [[likely]]
            return Search(key);
        if (!key.IsNumber() || count == 0)
            return Missing;
        const double offset = key.Number() - pairs[0].key.Number();
        if (!(offset >= 0 && offset < count))
            return Missing;
        const auto position = static_cast<std::uint32_t>(static_cast<std::int64_t>(offset));
        return pairs[position].key.Number() == key.Number() ? position : Missing;
    }
    bool HasAt(std::uint32_t position, ScriptValue key) const {
        return position < count && pairs[position].key.IsSame(key);
    }
    ScriptValue Key(std::uint32_t position) const { return pairs[position].key; }
    ScriptValue Read(std::uint32_t position) {
        Pair& pair = pairs[position];
        if (pair.shared) [[unlikely]]
            TakeBack(pair);
        return pair.Value();
    }
    void Write(std::uint32_t position, ScriptValue value) {
        Pair& pair = pairs[position];
        if (pair.shared) [[unlikely]]
            return WriteShared(pair, value);
        const ScriptValue old = std::exchange(pair.value, value);
        old.Release();
    }
    std::uint32_t Add(ScriptValue key, ScriptValue value, bool storable = false);
    void Put(ScriptValue key, ScriptValue value); // adds or changes
    void Put(ScriptValue key, ScriptValue value, bool storable);
    void Append(ScriptValue value) { Add(FreeNumber(), value); }
    void CollectHeld(std::vector<N5cResource*>& found) const; // keys, values and places

    TArray<EventHandler> eventHandlers;
    TArray<EventHandler> triggers;

private:
    friend class ScopeStack;

    struct Pair {
        ScriptValue key;
        ScriptValue value;  // or the N5cReference that natives assign through
        std::uint32_t hash; // not in a sequence
        bool storable;
        bool shared; // the value is behind a reference

        ScriptValue Value() const { return shared ? ScriptValue::Of(*value.Object()) : value; }
    };

    static std::uint32_t HashOf(ScriptValue key);
    static bool SameKey(const Pair& pair, ScriptValue key);
    std::uint32_t Search(ScriptValue key) const {
        const std::uint32_t hash = HashOf(key);
        if (indexSize > 0)
            return SearchIndex(key, hash);
        for (std::uint32_t i = 0; i < count; ++i)
            if (pairs[i].hash == hash && (pairs[i].key.IsSame(key) || SameKey(pairs[i], key)))
                return i;
        return Missing;
    }
    std::uint32_t SearchIndex(ScriptValue key, std::uint32_t hash) const;
    bool Continues(ScriptValue key) const;
    void EndSequence();
    N5cReference* Place(Pair& pair);
    void TakeBack(Pair& pair);
    void WriteShared(Pair& pair, ScriptValue value);
    ScriptValue FreeNumber();
    void Grow();
    void BuildIndex();
    void InsertIntoIndex(std::uint32_t position);

    // Keys that count up one by one, as a list of things has, need no search. Other small tables are searched
    // along their pairs; larger ones have an index of positions by hash.
    static constexpr std::uint32_t LocalPairs = 4, LongestWalk = 8;
    Pair local[LocalPairs];
    Pair* pairs = local;
    std::uint32_t count = 0;
    std::uint32_t capacity = LocalPairs;
    std::uint32_t firstFree = 0; // no number below it is free for an appended member
    std::uint32_t indexSize = 0; // a power of 2, 0 without an index
    bool sequence = true;
    std::unique_ptr<std::uint32_t[]> index;
};
