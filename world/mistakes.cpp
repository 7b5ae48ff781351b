/*
 * Keeps a chain of what is being read at the moment and turns wrong values into log lines that say
 * where they stand. Constructors put a BeingRead at the inner end of the chain and the destructor
 * takes it off, so they have to go in the reverse order of their making, as locals do. Note
 * remembers under which name a value was found, and NoteMistake uses that to name the value later.
 * A record also collects what was looked up in its tables, which its destructor compares with what
 * is there.
 */
#include "world/mistakes.h"

#include "engine/script/table.h"
#include "engine/script/values.h"
#include "engine/script/vectors.h"
#include "platform/log.h"

#include <algorithm>

// Each thread has its own chain. Null while nothing is being read: then notes and mistakes are
// dropped.
static thread_local BeingRead* innermost = nullptr;

static std::string InQuotes(std::string_view text) {
    constexpr std::size_t most = 60; // letters
    std::string line(text.substr(0, most));
    // Control characters, such as line breaks, would tear the message apart. Negative letters are
    // bytes of longer characters where char is signed, and stay.
    std::ranges::replace_if(
        line, [](char letter) { return letter >= 0 && letter < ' '; }, ' ');
    return "'" + line + (text.size() > most ? "...'" : "'");
}

BeingRead::BeingRead(std::string name)
    : outer(std::exchange(innermost, this))
    , name(std::move(name))
    , record(nullptr) {}

BeingRead::BeingRead(std::string_view kind, const N5String& name)
    : outer(std::exchange(innermost, this))
    , name(std::string(kind) + " " + InQuotes(name))
    , record(this) {}

// Has to find its name in the outer one before it becomes the innermost itself. It shares the
// outer one's record, so what is looked up in the elements counts for that record. With nothing
// outside it stays off the chain.
BeingRead::BeingRead(const N5cHandle& list)
    : outer(innermost)
    , name(outer ? outer->FindMember(list) : std::string())
    , record(outer ? outer->record : nullptr) {
    if (outer)
        innermost = this;
}

BeingRead::~BeingRead() {
    // A list carries the record of somebody else and must not report for it. This comes before the
    // chain is shortened, as the messages need this name.
    if (record == this && isKnown)
        NoteUnread();
    innermost = outer;
}

void BeingRead::Note(const N5cHandle& table, const char* member, const N5cHandle& value) {
    if (!innermost)
        return;
    if (value)
        innermost->members.emplace_back(value.Get(), member);
    // Noted even if the member is missing. Tables are told apart by address.
    if (innermost->record && table.As<N5cTable>()) {
        Table& entry = innermost->record->tables[table.Get()];
        entry.table = table;
        entry.lookedUp.insert(member);
    }
}

void BeingRead::NoteUnknown() {
    if (innermost && innermost->record)
        innermost->record->isKnown = false;
}

void BeingRead::NoteUnread() const {
    for (const auto& [resource, entry] : tables)
        for (std::uint32_t i = 0; i < entry.table.Count(); ++i) {
            N5cHandle key, value;
            if (entry.table->GetAt(i, key, value) != ScriptResult::Success || !key.As<N5cString>() ||
                entry.lookedUp.contains(std::string_view(key.GetString())))
                continue;
            // An empty table has nothing that could be lost.
            if (value.As<N5cTable>() && value.Count() == 0)
                continue;
            // Empty for the record's own table and for those found while a list inside it was
            // read: their names were kept there.
            const std::string of = FindMember(entry.table);
            NoteMistake("nothing reads " + InQuotes(key.GetString()) + (of.empty() ? "" : " of " + of));
        }
}

std::string BeingRead::FindMember(const N5cHandle& value) const {
    for (std::size_t i = members.size();
         i-- > 0;) // from the last one: values that are gone leave their places
        if (members[i].first == value.Get())
            return InQuotes(members[i].second);
    return {};
}

static std::string Describe(const N5cHandle& value) {
    if (value.As<N5cString>())
        return InQuotes(value.GetString());
    if (const auto* const number = value.As<N5cNumber>())
        return number->number == 0 ? "0 or missing" : std::string(value.GetString());
    return value.As<N5cTable>() ? "a table" : GetScriptVector(value) ? "a vector" : "nothing";
}

void NoteMistake(const std::string& mistake) {
    if (!innermost)
        return;
    std::string text = mistake;
    // From the inside out, each name goes in front: 'c' within b within a becomes "a: b: 'c'".
    // Lists without a name are passed over.
    for (const BeingRead* at = innermost; at; at = at->outer)
        if (!at->name.empty())
            text = at->name + ": " + text;
    LogOnce(text); // each member is looked up in what should be a table
}

void NoteMistake(const N5cHandle& value, const char* expected) {
    if (!innermost)
        return;
    // With a known name this gives "'Speed' is 'fast' and should be a number", without one "'fast'
    // should be a number".
    const std::string member = innermost->FindMember(value);
    NoteMistake((member.empty() ? Describe(value) : member + " is " + Describe(value) + " and") +
                " should be " + expected);
}
