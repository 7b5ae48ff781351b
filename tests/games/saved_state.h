#pragma once

#include "engine/script/compiler.h"
#include "tests/games/pilot.h"

#include <algorithm>
#include <cctype>

// What a saved game says of the world.
inline ScriptCode StateIn(const std::string& save) {
    CompiledScript state = ReadCompiledScript(ReadWholeFile(save).value_or(""), 0);
    EXPECT_EQ(state.lines->source, FullPath(save)); // which messages name
    return std::move(state.code);
}

// Empty for equal ones; else the names that stand before the first difference.
inline std::string FindDifference(const ScriptCode& one, const ScriptCode& other) {
    const auto [here, there] = std::ranges::mismatch(one, other);
    if (here == one.end() && there == other.end())
        return "";
    std::string near;
    for (auto word = here - std::min<std::ptrdiff_t>(here - one.begin(), 40); word != here; ++word)
        for (int shift = 0; shift < 32; shift += 8)
            if (const char letter = char(*word >> shift); std::isalnum(static_cast<unsigned char>(letter)))
                near += letter;
    return near + " at " + std::to_string(here - one.begin());
}
