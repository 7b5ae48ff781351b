#pragma once

#include "engine/script/compiler.h"

#include <cstdint>
#include <vector>

// Where a program's statements begin, those inside of blocks, too, and the members of tables that statements
// make: whatever can be run when the one before it has failed.
class StatementStarts {
public:
    struct Start {
        std::uint32_t position;
        std::uint32_t scopes; // that are open there
    };

    explicit StatementStarts(const ScriptCode& code);

    // The first one at or behind `position` that lies in no scope which the statement before didn't stand in.
    Start FindNext(std::uint32_t position) const;

private:
    std::vector<Start> starts; // the last one is that of the program's `End`
};
