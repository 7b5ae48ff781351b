/*
 * Keeps members as an array of pairs in order of adding and finds a key's position in one of three
 * ways. While the keys count up by one, the position is calculated; after that a small table is
 * walked, and one that has outgrown eight pairs uses an index of hashes. Adding and removing keep
 * pairs, hashes and index in step. A member that natives assign through has its value moved behind
 * a shared reference until the others let go of it.
 */
#include "engine/script/table.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace {

constexpr std::uint32_t Unused = 0xFFFFFFFF;

std::uint32_t HashNumber(double number) {
    const auto bits = std::bit_cast<std::uint64_t>(number == 0 ? 0.0 : number); // -0 is 0
    // The set low bit keeps a number's hash from being 0, which keys other than numbers and texts
    // share.
    return static_cast<std::uint32_t>((bits * 0x9E3779B97F4A7C15u) >> 32) | 1;
}

void ReleaseHeld(ScriptValue value) {
    if (value.IsObject())
        ReleaseNested(value.Object());
}

// Held for the receiver, and what it stands for.
ScriptValue Kept(N5cResource& object) {
    const ScriptValue value = ScriptValue::Of(object);
    value.Hold();
    return value;
}

} // namespace

N5cTable::~N5cTable() {
    for (std::uint32_t i = 0; i < count; ++i) {
        ReleaseHeld(pairs[i].key);
        ReleaseHeld(pairs[i].value);
    }
    if (pairs != local)
        std::free(pairs);
}

// ---- Finding

// Equal keys have equal hashes. Keys other than numbers and texts compare as they like, so they all share
// one.
std::uint32_t N5cTable::HashOf(ScriptValue key) {
    if (key.IsNumber())
        return HashNumber(key.Number());
    return key.Is(Kind::String) ? key.As<N5cString>()->Hash() : 0;
}

// The stored key's class decides.
bool N5cTable::SameKey(const Pair& pair, ScriptValue key) {
    if (!pair.key.IsObject() || !key.IsObject())
        return pair.key.IsNumber() && key.IsNumber() && pair.key.Number() == key.Number();
    if (pair.key.Object()->GetKind() != key.Object()->GetKind())
        return false;
    if (key.Is(Kind::String))
        return pair.key.As<N5cString>()->Text() == key.As<N5cString>()->Text();
    return pair.key.Object()->Equals(*key.Object());
}

std::uint32_t N5cTable::SearchIndex(ScriptValue key, std::uint32_t hash) const {
    // Needs an index. The walk ends at the first unused slot, and there is one because Add leaves
    // at least a quarter of them free.
    for (std::uint32_t slot = hash;; ++slot) {
        const std::uint32_t position = index[slot & (indexSize - 1)];
        if (position == Unused)
            return Missing;
        const Pair& pair = pairs[position];
        if (pair.hash == hash && (pair.key.IsSame(key) || SameKey(pair, key)))
            return position;
    }
}

void N5cTable::InsertIntoIndex(std::uint32_t position) {
    std::uint32_t slot = pairs[position].hash;
    while (index[slot & (indexSize - 1)] != Unused)
        ++slot;
    index[slot & (indexSize - 1)] = position;
}

void N5cTable::BuildIndex() {
    // At least 32 slots, else the power of 2 above twice the count, so that a mask can wrap the
    // slot: 25 pairs get 64.
    indexSize = std::max(4 * LongestWalk, std::bit_ceil(count * 2 + 1));
    index.reset(new std::uint32_t[indexSize]);
    std::fill_n(index.get(), indexSize, Unused);
    for (std::uint32_t i = 0; i < count; ++i)
        InsertIntoIndex(i);
}

bool N5cTable::Continues(ScriptValue key) const {
    if (!key.IsNumber())
        return false;
    const double number = key.Number();
    // The first key must be whole and small, so that adding the count to it stays exact. After 5,
    // 6 and 7 only 5 + 3 = 8 continues.
    return count > 0 ? number == pairs[0].key.Number() + count
                     : std::fabs(number) < 1e9 && number == std::floor(number);
}

void N5cTable::EndSequence() {
    // Pairs added in a sequence carry hash 0, so they need their real hashes before a search can
    // compare them.
    sequence = false;
    for (std::uint32_t i = 0; i < count; ++i)
        pairs[i].hash = HashOf(pairs[i].key);
    if (count > LongestWalk)
        BuildIndex();
}

ScriptValue N5cTable::FreeNumber() {
    // The number isn't used up here: once Add has stored it, the next call finds it taken and
    // moves on. Keys 0, 1 and 3 give 2.
    while (IndexOf(static_cast<double>(firstFree)) != Missing)
        ++firstFree;
    return static_cast<double>(firstFree);
}

// ---- Changing

void N5cTable::Grow() {
    capacity *= 2;
    // realloc can't take the array inside the object, so the first growth starts from null and
    // copies the pairs. They move as bytes, and their holds with them.
    void* block = std::realloc(static_cast<void*>(pairs == local ? nullptr : pairs), capacity * sizeof(Pair));
    if (!block)
        throw std::bad_alloc();
    if (pairs == local)
        std::memcpy(block, static_cast<const void*>(local), count * sizeof(Pair));
    pairs = static_cast<Pair*>(block);
}

// Doesn't look for a duplicate, so the key must be missing. The key gets a hold of its own, while
// the value's is taken over from the caller.
std::uint32_t N5cTable::Add(ScriptValue key, ScriptValue value, bool storable) {
    if (count == capacity)
        Grow();
    if (sequence && !Continues(key))
        EndSequence();
    key.Hold();
    pairs[count] = {key, value, sequence ? 0 : HashOf(key), storable, false};
    ++count;
    if (!sequence) {
        // 32 slots take 24 pairs, as 24 * 4 = 32 * 3; the 25th has the index built anew with 64.
        if (indexSize > 0 && count * 4 <= indexSize * 3)
            InsertIntoIndex(count - 1);
        else if (count > LongestWalk)
            BuildIndex();
    }
    return count - 1;
}

void N5cTable::Put(ScriptValue key, ScriptValue value) {
    const std::uint32_t position = IndexOf(key);
    if (position == Missing)
        Add(key, value);
    else
        Write(position, value);
}

void N5cTable::Put(ScriptValue key, ScriptValue value, bool storable) {
    const std::uint32_t position = IndexOf(key);
    if (position == Missing) {
        Add(key, value, storable);
    } else {
        pairs[position].storable = storable;
        Write(position, value);
    }
}

void N5cTable::Set(N5cResource& key, N5cResource& newValue) { Put(ScriptValue::Of(key), Kept(newValue)); }

void N5cTable::Append(N5cResource& value) { Append(Kept(value)); }

// ---- Places

N5cReference* N5cTable::Place(Pair& pair) {
    // The value moves into a new reference, which the pair holds instead. Later calls return the
    // same one, so all who assign through it change the same member.
    if (!pair.shared) {
        const N5cHandle value = pair.value.Handle();
        auto* place = new N5cReference(value.Get());
        std::exchange(pair.value, ScriptValue(place)).Release();
        pair.shared = true;
    }
    return pair.value.As<N5cReference>();
}

// Once nobody else has the place, the value comes back.
void N5cTable::TakeBack(Pair& pair) {
    auto* place = pair.value.As<N5cReference>();
    if (!place->HasOneHolder())
        return;
    // Held before the reference is released, which may be the value's last other holder.
    pair.value = Kept(*place);
    pair.shared = false;
    place->Release();
}

void N5cTable::WriteShared(Pair& pair, ScriptValue value) {
    // Assigns through the reference instead of replacing it, so that its other holders see the new
    // value too.
    const N5cHandle place(pair.value.Object(), true), held = value.Handle();
    value.Release();
    place->Assign(*held);
}

ScriptResult N5cTable::GetMember(N5cResource& key, N5cHandle& value, bool create) {
    // Nil fails here even with `create`; only GetMemberRef appends for it.
    if (IsNil(&key))
        return ScriptResult::InvalidIndex;
    const ScriptValue name = ScriptValue::Of(key);
    std::uint32_t position = IndexOf(name);
    if (position == Missing) {
        if (!create)
            return ScriptResult::InvalidIndex;
        position = Add(name, 0.0);
    }
    value = Read(position).Handle();
    return ScriptResult::Success;
}

ScriptResult N5cTable::GetMemberRef(N5cResource& key, N5cHandle& place, bool create) {
    const bool appends = IsNil(&key);
    if (appends && !create)
        return ScriptResult::InvalidIndex;
    const ScriptValue name = appends ? FreeNumber() : ScriptValue::Of(key);
    std::uint32_t position = appends ? Missing : IndexOf(name);
    if (position == Missing) {
        if (!create)
            return ScriptResult::InvalidIndex;
        position = Add(name, 0.0);
    }
    place = N5cHandle(Place(pairs[position]), true);
    return ScriptResult::Success;
}

ScriptResult N5cTable::RemoveMember(N5cResource& key) {
    const std::uint32_t position = IndexOf(ScriptValue::Of(key));
    if (position == Missing)
        return ScriptResult::InvalidIndex;
    const Pair removed = pairs[position];
    // Taken from the old count. Without its first or last key 0, 1, 2 still counts up; without 1
    // it has a gap, and calculated positions would be wrong.
    const bool inside = position > 0 && position + 1 < count;
    std::memmove(static_cast<void*>(pairs + position), pairs + position + 1,
                 (count - position - 1) * sizeof(Pair));
    --count;
    if (removed.key.IsNumber()) {
        const double number = removed.key.Number();
        // A fraction is cut off: 2.5 gives 2, and FreeNumber steps over that if it is taken.
        if (number >= 0 && number < firstFree)
            firstFree = static_cast<std::uint32_t>(number);
    }
    if (sequence && inside)
        EndSequence();
    else if (indexSize > 0)
        BuildIndex();
    // Released last, when pairs and index agree again, since this can destroy objects.
    removed.key.Release();
    removed.value.Release();
    return ScriptResult::Success;
}

ScriptResult N5cTable::GetAt(std::uint32_t position, N5cHandle& key, N5cHandle& value) {
    if (position >= count)
        return ScriptResult::InvalidIndex;
    key = KeyAt(position);
    value = ValueAt(position);
    return ScriptResult::Success;
}

N5cHandle N5cTable::Clone() {
    auto* copy = new N5cTable;
    for (std::uint32_t i = 0; i < count; ++i) {
        // Looks through a reference, so the copy shares no places with this table. Storable flags,
        // event handlers and triggers aren't copied.
        const ScriptValue value = pairs[i].Value();
        value.Hold();
        copy->Add(pairs[i].key, value);
    }
    return N5cHandle(copy, false);
}

N5String N5cTable::Describe() {
    N5String text = "{";
    for (std::uint32_t i = 0; i < count; ++i) {
        if (i > 0)
            text += ",";
        text += DescribeValue(KeyAt(i).Get()) + "=>" + DescribeValue(ValueAt(i).Get());
    }
    return text + "}";
}

void N5cTable::SetPairFlag(N5cResource& key, bool storable) {
    const std::uint32_t position = IndexOf(ScriptValue::Of(key));
    if (position != Missing)
        pairs[position].storable = storable;
}

void N5cTable::CollectHeld(std::vector<N5cResource*>& found) const {
    // One entry for each hold, so an object held twice is found twice. A shared pair gives its
    // reference, not the value behind it.
    for (std::uint32_t i = 0; i < count; ++i)
        for (const ScriptValue value : {pairs[i].key, pairs[i].value})
            if (value.IsObject())
                found.push_back(value.Object());
}
