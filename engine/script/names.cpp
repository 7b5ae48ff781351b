/*
 * Keeps one table for the whole program that turns names into numbers and back, and marks those
 * that some function has for a variable of its own. NumberOfName adds a name it doesn't know;
 * KnownNumberOfName only looks.
 */
#include "engine/script/names.h"

#include <deque>
#include <string>
#include <unordered_map>
#include <vector>

namespace {

struct Names {
    std::deque<std::string> texts{""}; // their places don't change
    // The keys look into texts, so those must stay where they are when more are added.
    std::unordered_map<std::string_view, std::uint32_t> numbers;
    std::vector<bool> locals; // by number
};

Names& All() {
    static Names names;
    return names;
}

} // namespace

std::uint32_t KnownNumberOfName(std::string_view name) {
    const auto found = All().numbers.find(name);
    return found == All().numbers.end() ? 0 : found->second;
}

std::uint32_t NumberOfName(std::string_view name) {
    if (const std::uint32_t known = KnownNumberOfName(name))
        return known;
    // Taken before the text goes in. One entry is there from the start, so the first name gets 1.
    const std::uint32_t number = CountOfNames();
    All().numbers.emplace(All().texts.emplace_back(name), number);
    return number;
}

std::string_view NameOfNumber(std::uint32_t number) { return All().texts[number]; }

std::uint32_t CountOfNames() { return static_cast<std::uint32_t>(All().texts.size()); }

void AddLocalName(std::uint32_t number) {
    if (IsLocalName(number))
        return;
    All().locals.resize(CountOfNames());
    All().locals[number] = true;
    ++localNameCount;
}

bool IsLocalName(std::uint32_t number) { return number < All().locals.size() && All().locals[number]; }
