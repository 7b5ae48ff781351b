/*
 * Reads the localised texts into a map and looks them up. The file is a row of records: a length
 * and an identifier, then a length and a text. Localise goes through the current table and turns
 * its null into an empty text.
 */
#include "engine/core/string_table.h"

#include "platform/bytes.h"
#include "platform/files.h"
#include "platform/system.h"

#include <algorithm>

namespace {

StringTable* instance = nullptr;

std::string TakeText(ByteReader& reader, std::uint32_t length) {
    const auto bytes = reader.Take(length);
    return std::string(bytes.begin(), bytes.end());
}

} // namespace

StringTable::~StringTable() {
    // A table loaded later may have taken over; it must stay current.
    if (instance == this)
        instance = nullptr;
}

StringTable* StringTable::Instance() { return instance; }

void StringTable::Load(std::string_view file) {
    texts.clear();
    instance = this;
    const std::string bytes = ReadWholeFile(file).value_or("");
    ByteReader reader({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
    while (reader.Left() > 0) {
        const std::string id = TakeText(reader, reader.UInt32());
        if (reader.Overrun())
            return;
        // A record with an empty identifier has no text part, so the next record starts right
        // here.
        if (id.empty())
            continue;
        std::optional<std::string> text = TakeText(reader, reader.UInt32());
        // The identifier is kept without a text, so Get gives null for it and shows no message.
        if (reader.Overrun())
            text.reset();
        texts.try_emplace(id, std::move(text));
    }
}

const char* StringTable::Get(std::string_view id) const {
    const auto found = texts.find(std::string(id));
    if (found == texts.end()) {
        MessageBox("Language identifier <" + std::string(id) + "> not found", "Localization error");
        return "";
    }
    // The pointer holds until the next Load or the table's end.
    return found->second ? found->second->c_str() : nullptr;
}

const char* Localise(std::string_view id) {
    const StringTable* table = StringTable::Instance();
    const char* text = table && !id.empty() ? table->Get(id) : nullptr;
    return text ? text : "";
}

std::string FillIn(std::string text, std::string_view value) {
    // npos is the largest value, so the earlier of the two marks wins.
    const std::size_t place = std::min(text.find("%s"), text.find("%d"));
    if (place != text.npos)
        text.replace(place, 2, value);
    return text;
}
