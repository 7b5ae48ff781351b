#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class N5String;
struct N5mVector;

// Settings and descriptions from ini files. A file is read whole at the first question about it and then
// kept: changes made to it from outside are not seen, those made with WriteProfileString are. The log names
// one that is missing. Letter case counts in no name. Any thread may ask.
//
// All getters say whether they stored a value; otherwise the output keeps what it held, which is how callers
// give their defaults. A number that has a key but no text counts as missing.

// The text as it stands in the file, behind the first "=".
bool IniFindValue(std::string_view file, std::string_view section, std::string_view key, std::string& out);
bool IniHasSection(std::string_view file, std::string_view section);                   // with a key, at least
std::vector<std::string> IniListKeys(std::string_view file, std::string_view section); // reads none of them

// The log says, once, what is wrong with a value: "should be a number".
void IniNoteMistake(std::string_view file, std::string_view section, std::string_view key,
                    std::string_view mistake);

// Once all use of the files in a folder is over: the log names the keys that nobody has asked for, as when
// they are misspelled.
void IniNoteUnread(std::string_view folder);

// The log names the sections of a file that aren't among the given ones, as when they are misspelled. A
// number behind a name doesn't count: "AuxFire" is also "AuxFire3".
void IniNoteSections(std::string_view file, std::span<const char* const> known);

// Keys that are asked for when somebody needs them, which may be never: they aren't misspelled.
void IniExpect(std::string_view file, std::string_view section, std::span<const char* const> keys);
void IniExpect(std::string_view file, std::string_view section); // all that it has: it is switched off

bool IniGetFloat(float& out, std::string_view file, std::string_view section, std::string_view key);
bool IniGetDouble(double& out, std::string_view file, std::string_view section, std::string_view key);
bool IniGetInt(int& out, std::string_view file, std::string_view section, std::string_view key);
bool IniGetBool(bool& out, std::string_view file, std::string_view section, std::string_view key);

// Which of some words stands there, in any letter case. The log names one that is none of them.
std::optional<std::size_t> IniFindWord(std::string_view file, std::string_view section, std::string_view key,
                                       std::span<const char* const> words);

// Three keys, the given one with X, Y and Z behind it: all of them or none.
bool IniGetVector(N5mVector& out, std::string_view file, std::string_view section, std::string_view key);

// Unlike the others these leave an empty text when there is no value.
bool IniGetString(std::string& out, std::string_view file, std::string_view section, std::string_view key);
bool IniGetN5String(N5String& out, std::string_view file, std::string_view section, std::string_view key);

// Without the quotes round it; another text when there is no value.
std::string IniGetText(std::string_view file, std::string_view section, std::string_view key,
                       std::string_view other = "");
