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

    // ---- Directly. What they give is borrowed, and valid until the table changes.

    N5cResource* Find(N5cResource& key); // null when it is missing
    N5cResource* KeyAt(std::uint32_t index) const { return pairs[index].key; }
    N5cResource* ValueAt(std::uint32_t index) const { return pairs[index].Value(); }
    void Set(N5cResource& key, N5cResource& value); // adds or changes a member; the key is not nil
    void Set(N5cResource& key, N5cResource& value, bool storable);
    void Append(N5cResource& value);

    bool Contains(N5cResource& key) { return Find(key) != nullptr; }

    // ---- Whether a saved game keeps a member

    bool GetPairFlag(std::uint32_t index) const { return pairs[index].storable; }
    void SetPairFlag(N5cResource& key, bool storable); // nothing when it is missing

    void CollectHeld(std::vector<N5cResource*>& found) const; // keys, values and places

    TArray<EventHandler> eventHandlers;
    TArray<EventHandler> triggers;

private:
    friend class N5cVM;
    friend class ScopeStack;

    struct Pair {
        N5cResource* key;
        N5cResource* value; // or the N5cReference that scripts and natives assign through
        std::uint32_t hash;
        bool storable;
        bool shared; // the value is behind a reference

        N5cResource* Value() const {
            return shared ? static_cast<N5cReference*>(value)->target.Get() : value;
        }
    };

    bool Recycle(); // empties a plain small table; false for any other
    static void Change(Pair& pair, N5cResource& value);
    static std::uint32_t HashOf(N5cResource& key) {
        return key.GetKind() == Kind::String ? static_cast<N5cString&>(key).Hash() : HashOfOther(key);
    }
    static std::uint32_t HashOfOther(N5cResource& key);
    static bool SameKey(const Pair& pair, N5cResource& key);
    int IndexOf(N5cResource& key, std::uint32_t hash) const {
        if (indexSize > 0)
            return SearchIndex(key, hash);
        for (std::uint32_t i = 0; i < count; ++i)
            if (pairs[i].hash == hash && (pairs[i].key == &key || SameKey(pairs[i], key)))
                return static_cast<int>(i);
        return -1;
    }
    int SearchIndex(N5cResource& key, std::uint32_t hash) const;
    Pair& Add(N5cResource& key, std::uint32_t hash, N5cResource& value);
    N5cReference* Place(Pair& pair);
    N5cHandle FreeNumber();
    void Grow();
    void BuildIndex();
    void InsertIntoIndex(std::uint32_t position);

    static std::uint64_t NameMask(std::uint32_t hash) { return std::uint64_t{1} << (hash >> 26); }

    // Counts the names that came into tables which are scopes, for those who keep masks of them.
    static constinit thread_local std::uint32_t scopeNames;

    // Small tables are searched along their pairs; larger ones have an index of positions by hash.
    static constexpr std::uint32_t LocalPairs = 4, LongestWalk = 8;
    Pair local[LocalPairs];
    Pair* pairs = local;
    std::uint32_t count = 0;
    std::uint32_t capacity = LocalPairs;
    std::uint32_t openScopes = 0; // that it is; the global table doesn't count
    std::uint64_t names = 0;     // a mask; those that went stay in it
    std::uint32_t firstFree = 0; // no number below it is free for an appended member
    std::uint32_t indexSize = 0; // a power of 2, 0 without an index
    std::unique_ptr<std::uint32_t[]> index;
};
