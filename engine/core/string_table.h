#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

// The localised texts by their identifiers. There is one table, loaded at start-up.
class StringTable {
public:
    StringTable() = default;
    ~StringTable();
    StringTable(const StringTable&) = delete;
    StringTable& operator=(const StringTable&) = delete;

    // Makes this the table that Instance gives. Without the file it is empty.
    void Load(std::string_view file);
    static StringTable* Instance();

    // A missing identifier is shown in a message box and gives an empty text. Null when the file ended before
    // the text.
    const char* Get(std::string_view id) const;

private:
    // Of equal identifiers the first one counts. Letter case matters.
    std::unordered_map<std::string, std::optional<std::string>> texts;
};

// The text of the one table. Empty when there is none, and for an empty identifier.
const char* Localise(std::string_view id);

// Puts the value where a text has its first "%s" or "%d". Everything else in a localised text stays as it is.
std::string FillIn(std::string text, std::string_view value);
