#include "engine/script/table.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>

namespace {

constexpr std::uint32_t Unused = 0xFFFFFFFF;

std::uint32_t HashNumber(double number) {
    const auto bits = std::bit_cast<std::uint64_t>(number == 0 ? 0.0 : number); // -0 is 0
    return static_cast<std::uint32_t>((bits * 0x9E3779B97F4A7C15u) >> 32) | 1;
}

} // namespace

constinit thread_local std::uint32_t N5cTable::scopeNames = 0;

N5cTable::~N5cTable() {
    for (std::uint32_t i = 0; i < count; ++i) {
        ReleaseNested(pairs[i].key);
        ReleaseNested(pairs[i].value);
    }
    if (pairs != local)
        std::free(pairs);
}

// Equal keys have equal hashes. Keys other than numbers and texts compare as they like, so they all share
// one.
std::uint32_t N5cTable::HashOfOther(N5cResource& key) {
    if (key.GetKind() == Kind::Number)
        return HashNumber(static_cast<N5cNumber&>(key).number);
    return 0;
}

// The stored key's class decides.
bool N5cTable::SameKey(const Pair& pair, N5cResource& key) {
    if (pair.key->GetKind() != key.GetKind())
        return false;
    if (key.GetKind() == Kind::String)
        return static_cast<N5cString*>(pair.key)->Text() == static_cast<N5cString&>(key).Text();
    return pair.key->Equals(key);
}

int N5cTable::SearchIndex(N5cResource& key, std::uint32_t hash) const {
    for (std::uint32_t slot = hash;; ++slot) {
        const std::uint32_t position = index[slot & (indexSize - 1)];
        if (position == Unused)
            return -1;
        if (pairs[position].hash == hash && (pairs[position].key == &key || SameKey(pairs[position], key)))
            return static_cast<int>(position);
    }
}

void N5cTable::Grow() {
    capacity *= 2;
    void* block = std::realloc(static_cast<void*>(pairs == local ? nullptr : pairs), capacity * sizeof(Pair));
    if (!block)
        throw std::bad_alloc();
    if (pairs == local)
        std::memcpy(block, local, count * sizeof(Pair));
    pairs = static_cast<Pair*>(block);
}

void N5cTable::InsertIntoIndex(std::uint32_t position) {
    std::uint32_t slot = pairs[position].hash;
    while (index[slot & (indexSize - 1)] != Unused)
        ++slot;
    index[slot & (indexSize - 1)] = position;
}

void N5cTable::BuildIndex() {
    indexSize = std::max(4 * LongestWalk, std::bit_ceil(count * 2 + 1));
    index.reset(new std::uint32_t[indexSize]);
    std::fill_n(index.get(), indexSize, Unused);
    for (std::uint32_t i = 0; i < count; ++i)
        InsertIntoIndex(i);
}

N5cTable::Pair& N5cTable::Add(N5cResource& key, std::uint32_t hash, N5cResource& value) {
    if (count == capacity)
        Grow();
    key.AddRef();
    value.AddRef();
    pairs[count] = {&key, &value, hash, false, false};
    ++count;
    names |= NameMask(hash);
    scopeNames += openScopes > 0;
    if (indexSize > 0 && count * 4 <= indexSize * 3)
        InsertIntoIndex(count - 1);
    else if (count > LongestWalk)
        BuildIndex();
    return pairs[count - 1];
}

N5cReference* N5cTable::Place(Pair& pair) {
    if (!pair.shared) {
        auto* place = new N5cReference(pair.value);
        pair.value->Release();
        pair.value = place;
        pair.shared = true;
    }
    return static_cast<N5cReference*>(pair.value);
}

N5cHandle N5cTable::FreeNumber() {
    for (;; ++firstFree) {
        N5cHandle number = N5cHandle::New<N5cNumber>(firstFree);
        if (!Contains(*number))
            return number;
    }
}

N5cResource* N5cTable::Find(N5cResource& key) {
    N5cResource& value = *key.Target();
    const int position = IndexOf(value, HashOf(value));
    return position < 0 ? nullptr : pairs[position].Value();
}

void N5cTable::Set(N5cResource& key, N5cResource& newValue) {
    N5cResource& name = *key.Target();
    const std::uint32_t hash = HashOf(name);
    const int position = IndexOf(name, hash);
    if (position < 0)
        Add(name, hash, *newValue.Target());
    else
        Change(pairs[position], newValue);
}

void N5cTable::Set(N5cResource& key, N5cResource& newValue, bool storable) {
    N5cResource& name = *key.Target();
    const std::uint32_t hash = HashOf(name);
    const int position = IndexOf(name, hash);
    if (position < 0)
        Add(name, hash, *newValue.Target()).storable = storable;
    else {
        pairs[position].storable = storable;
        Change(pairs[position], newValue);
    }
}

bool N5cTable::Recycle() {
    if (pairs != local || !eventHandlers.IsEmpty() || !triggers.IsEmpty())
        return false;
    while (count > 0) {
        --count;
        pairs[count].key->Release();
        ReleaseNested(pairs[count].value);
    }
    names = 0;
    firstFree = 0;
    return true;
}

void N5cTable::Change(Pair& pair, N5cResource& newValue) {
    if (pair.shared) {
        static_cast<N5cReference*>(pair.value)->Assign(newValue);
        return;
    }
    N5cResource* value = newValue.Target();
    value->AddRef();
    std::exchange(pair.value, value)->Release();
}

void N5cTable::Append(N5cResource& value) {
    const N5cHandle number = FreeNumber();
    Add(*number, HashOf(*number), *value.Value());
}

ScriptResult N5cTable::GetMember(N5cResource& key, N5cHandle& value, bool create) {
    if (IsNil(&key))
        return ScriptResult::InvalidIndex;
    if (N5cResource* found = Find(key)) {
        value = N5cHandle(found, true);
        return ScriptResult::Success;
    }
    if (!create)
        return ScriptResult::InvalidIndex;
    value = N5cHandle::New<N5cNumber>(0.0);
    Set(key, *value);
    return ScriptResult::Success;
}

ScriptResult N5cTable::GetMemberRef(N5cResource& key, N5cHandle& place, bool create) {
    const bool appends = IsNil(&key);
    if (appends && !create)
        return ScriptResult::InvalidIndex;
    const N5cHandle name = appends ? FreeNumber() : N5cHandle(key.Value(), true);
    const std::uint32_t hash = HashOf(*name);
    const int position = appends ? -1 : IndexOf(*name, hash);
    if (position < 0 && !create)
        return ScriptResult::InvalidIndex;
    Pair& pair = position < 0 ? Add(*name, hash, *N5cHandle::New<N5cNumber>(0.0)) : pairs[position];
    place = N5cHandle(Place(pair), true);
    return ScriptResult::Success;
}

ScriptResult N5cTable::RemoveMember(N5cResource& key) {
    N5cResource& name = *key.Target();
    const int position = IndexOf(name, HashOf(name));
    if (position < 0)
        return ScriptResult::InvalidIndex;
    const Pair removed = pairs[position];
    std::memmove(static_cast<void*>(pairs + position), pairs + position + 1,
                 (count - position - 1) * sizeof(Pair));
    --count;
    if (removed.key->GetKind() == Kind::Number) {
        const double number = static_cast<N5cNumber*>(removed.key)->number;
        if (number >= 0 && number < firstFree)
            firstFree = static_cast<std::uint32_t>(number);
    }
    if (indexSize > 0)
        BuildIndex();
    removed.key->Release();
    removed.value->Release();
    return ScriptResult::Success;
}

ScriptResult N5cTable::GetAt(std::uint32_t position, N5cHandle& key, N5cHandle& value) {
    if (position >= count)
        return ScriptResult::InvalidIndex;
    key = N5cHandle(KeyAt(position), true);
    value = N5cHandle(ValueAt(position), true);
    return ScriptResult::Success;
}

N5cHandle N5cTable::Clone() {
    auto* copy = new N5cTable;
    for (std::uint32_t i = 0; i < count; ++i)
        copy->Add(*pairs[i].key, pairs[i].hash, *pairs[i].Value());
    return N5cHandle(copy, false);
}

N5String N5cTable::Describe() {
    N5String text = "{";
    for (std::uint32_t i = 0; i < count; ++i) {
        if (i > 0)
            text += ",";
        text += DescribeValue(KeyAt(i)) + "=>" + DescribeValue(ValueAt(i));
    }
    return text + "}";
}

void N5cTable::SetPairFlag(N5cResource& key, bool storable) {
    N5cResource& name = *key.Target();
    const int position = IndexOf(name, HashOf(name));
    if (position >= 0)
        pairs[position].storable = storable;
}

void N5cTable::CollectHeld(std::vector<N5cResource*>& found) const {
    for (std::uint32_t i = 0; i < count; ++i) {
        found.push_back(pairs[i].key);
        found.push_back(pairs[i].value);
    }
}
