#pragma once

#include "engine/core/text.h"
#include "engine/script/handle.h"

#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

// What is being read out of script tables. While one lives, the log names each value that can't be what it
// should be, with the way to it:
//
//     World.n5c: Weapon 'Stilet': 'Speed' is 'fast' and should be a number
//
// When a record has been read, its members that nobody has looked up are named, too: their names are
// misspelled.
//
// Outside, tables belong to running scripts, and readers take what they find without a word.
class BeingRead {
public:
    explicit BeingRead(std::string name);
    BeingRead(std::string_view kind, const N5String& name); // a record
    explicit BeingRead(const N5cHandle& list);              // its elements
    BeingRead(const BeingRead&) = delete;
    BeingRead& operator=(const BeingRead&) = delete;
    ~BeingRead();

    // A member was looked up: the name is that of its value, if it was there, from now on.
    static void Note(const N5cHandle& table, const char* member, const N5cHandle& value);

    // Nobody knows what the record is: then it doesn't matter that nobody reads its members.
    static void NoteUnknown();

private:
    friend void NoteMistake(const std::string& mistake);
    friend void NoteMistake(const N5cHandle& value, const char* expected);
    std::string FindMember(const N5cHandle& value) const; // in quotes; empty for an element of a list
    void NoteUnread() const;

    struct Table {
        N5cHandle table;
        std::set<std::string, std::less<>> lookedUp;
    };

    BeingRead* const outer;
    const std::string name;
    BeingRead* const record; // the innermost one; may be null
    bool isKnown = true;
    std::vector<std::pair<const N5cResource*, std::string>> members;
    std::map<const N5cResource*, Table> tables; // of a record
};

void NoteMistake(const std::string& mistake);

// The value isn't what is expected: "a number".
void NoteMistake(const N5cHandle& value, const char* expected);
