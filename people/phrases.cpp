/*
 * Turns a script's table into phrases, picks one way of saying a phrase by chance, fills in its
 * parameters, and writes the table out again. Add settles the weights and drops phrases that have
 * no way of being said, and Choose relies on both. Store writes the settled weights, with the
 * parts in the order in which Add reads them.
 */
#include "people/phrases.h"

#include "engine/core/random.h"
#include "engine/script/storage.h"
#include "engine/script/values.h"
#include "world/read_values.h"

#include <algorithm>

float SpokenLine::GetReadingTime() const {
    // The six letters of 'Hello.' give 1.5 + 6 * 0.05 = 1.8 seconds.
    constexpr float least = 1.5f, perLetter = 0.05f;
    return text.IsEmpty() ? 0 : least + perLetter * static_cast<float>(text.Length());
}

void Phrases::Add(const N5cHandle& table) {
    for (std::uint32_t i = 0; i < table.Count(); ++i) {
        const N5cHandle ways = table.ValueAt(i);
        Phrase phrase{table.KeyAt(i).GetString()};
        ReadOptional(ways, "parameters", phrase.parameters);
        constexpr float unknown = -1;
        for (std::uint32_t way = 0; way < ways.Count(); ++way) {
            const N5cHandle parts = ways.ValueAt(way);
            if (parts.Count() == 0)
                continue;
            const N5cHandle first = parts.ValueAt(0);
            const auto* weight = first.As<N5cNumber>();
            const auto part = [&](std::uint32_t index) {
                // A leading weight moves the strings up by one: in { 0.2, 'You again?' } part(0)
                // reads index 1, and part(1) finds index 2 past the end, so the sound stays empty.
                index += weight ? 1 : 0;
                return index < parts.Count() ? parts.ValueAt(index).GetString() : N5String();
            };
            phrase.variants.push_back(
                {{part(0), part(1), {}}, weight ? static_cast<float>(weight->number) : unknown});
        }
        const auto without = std::ranges::count_if(phrase.variants, [](auto& way) { return way.weight < 0; });
        // Two ways without a weight get 1 / 2 each. If there are none, this division isn't
        // reached.
        for (Variant& way : phrase.variants)
            if (way.weight < 0)
                way.weight = 1 / static_cast<float>(without);
        if (!phrase.variants.empty() && std::ranges::find(phrases, phrase.key, &Phrase::key) == phrases.end())
            phrases.push_back(std::move(phrase));
    }
}

SpokenLine Phrases::Choose(const N5String& key, std::span<const N5String> parameters) const {
    const auto phrase = std::ranges::find(phrases, key, &Phrase::key);
    if (phrase == phrases.end())
        return {};
    float chance = RandomFraction();
    auto way = phrase->variants.begin();
    // With weights 0.5 and 0.5 a draw of 0.7 leaves 0.2 and moves on. The last way takes whatever
    // is left, so rounding can't lead past the end.
    while (way + 1 != phrase->variants.end() && (chance -= way->weight) >= 0)
        ++way;
    SpokenLine line = way->line;
    if (phrase->parameters == 0)
        return line;
    const std::string_view text = way->line.text;
    std::string filled;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // Characters before '0' wrap round to huge numbers and those after '9' give 10 or more, so
        // one comparison sorts out both.
        const std::size_t number =
            text[i] == '%' && i + 1 < text.size() ? static_cast<std::size_t>(text[i + 1] - '0') : 10;
        // With one parameter "%0" is replaced and "%1" stays as it is.
        if (number < std::min<std::size_t>(parameters.size(), 10)) {
            filled += parameters[number];
            ++i;
        } else {
            filled += text[i];
        }
    }
    line.text = filled;
    return line;
}

void Phrases::Store(Storage& storage) const {
    if (phrases.empty())
        return;
    storage.WriteText("phrases = {");
    for (const Phrase& phrase : phrases) {
        storage.WriteText(&phrase == phrases.data() ? "" : ",\n").WriteQuoted(phrase.key, '\'', true);
        storage.Printf(" => { 'parameters' => %i", phrase.parameters);
        for (const Variant& way : phrase.variants) {
            storage.WriteText(", { ").WriteFloat(way.weight).WriteText(", ");
            storage.WriteQuoted(way.line.text, '\'', true).WriteText(", ");
            storage.WriteQuoted(way.line.sound, '\'', true).WriteText(" }");
        }
        storage.WriteText(" }");
    }
    storage.WriteText("};\n");
}
