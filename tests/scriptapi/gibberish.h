/*
 * Makes random script statements from three sources: the expressions a test hands in, the member
 * names found in the documentation, and the variables a to l of a running machine. MakeStatement
 * draws a form and fills it, looking at what a variable holds at that moment so that many members
 * really exist. The choices come from one seeded generator.
 */
#pragma once

#include "engine/script/vm.h"

#include <algorithm>
#include <cctype>
#include <fstream>
#include <iterator>
#include <random>
#include <span>
#include <string>
#include <vector>

// Scripts without any sense: every member that docs/missions.md names, of any value, with anything for
// arguments.

inline std::vector<std::string> ReadMemberNames() {
    std::ifstream file(SOURCE_FOLDER "/docs/missions.md");
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    std::vector<std::string> names;
    std::string word;
    bool isCode = false;
    for (const char letter : text) {
        if (std::isalnum(static_cast<unsigned char>(letter)) || letter == '_') {
            word += letter;
            continue;
        }
        // Judged before the backtick that ends the word flips isCode: in `cash` the first one
        // turns it on, and the word is kept at the second while it is still on.
        if (isCode && !word.empty() && !std::isdigit(static_cast<unsigned char>(word[0])))
            names.push_back(word);
        word.clear();
        isCode ^= letter == '`';
    }
    // unique drops only neighbours that are equal, so the names have to be sorted first.
    std::ranges::sort(names);
    names.erase(std::ranges::unique(names).begin(), names.end());
    return names;
}

class Gibberish {
public:
    // The things are expressions: what a mission might hold in its hands.
    Gibberish(N5cVM& vm, std::span<const char* const> things, unsigned seed)
        : variables(vm.GetGlobalTable())
        , things(things)
        , names(ReadMemberNames())
        , random(seed) {}

    std::string MakeStatement() {
        // Drawn for each statement, also for the forms that don't use all of them.
        const std::string to = Variable(), from = Variable(), member = from + "." + MemberOf(from);
        switch (Below(12)) {
        case 0:
        case 1:
        case 2:
            return to + " = " + Pick(things) + ";";
        case 3:
        case 4:
        case 5:
            return to + " = " + member + ";";
        case 6:
        case 7:
            return to + " = " + member + MakeArguments();
        case 8: // new things, here and as keys: a table that holds itself would stay for ever
            return member + " = " + Pick(things) + ";";
        case 9:
            return member + "." + Pick(names) + " = " + Pick(things) + ";";
        case 10:
            return to + " = " + from + "[" + Pick(things) + "];";
        default:
            return to + " = " + from + " " + Pick(Operators) + " " + Variable() + ";";
        }
    }
    // Gives 0 to count - 1. As it takes a remainder, count must not be 0, so the lists given to
    // Pick must not be empty.
    std::uint32_t Below(std::size_t count) { return static_cast<std::uint32_t>(random() % count); }

private:
    static constexpr const char* Operators[] = {"+", "-", "*", "/", "==", "<", "mod", "and"};

    // The test has to declare a to l before the statements run.
    std::string Variable() { return std::string(1, static_cast<char>('a' + Below(12))); }
    // Most often one that it has.
    std::string MemberOf(const std::string& variable) {
        const N5cHandle value = variables.Member(variable.c_str());
        std::string name = Pick(names);
        // After the first name up to 100 more are tried. If none fits, the last one stays, and the
        // statement may then fail, which callers have to bear.
        for (int i = 0; i < 100 && !value.HasMember(name.c_str()); ++i)
            name = Pick(names);
        return name;
    }
    std::string MakeArguments() {
        std::string text = "(";
        // Makes none to four arguments. Counting down leaves the comma out after the last, where i
        // is 1.
        for (std::uint32_t i = Below(5); i > 0; --i)
            text += Variable() + (i > 1 ? ", " : "");
        return text + ");";
    }
    template <class List>
    std::string Pick(const List& list) {
        return list[Below(std::size(list))];
    }

    // Belongs to the machine given to the constructor, so a new game needs a new Gibberish.
    const N5cHandle variables;
    // Only refers to the caller's list, which has to live as long as this object.
    const std::span<const char* const> things;
    const std::vector<std::string> names;
    std::mt19937 random;
};
