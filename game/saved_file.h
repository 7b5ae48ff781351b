#pragma once

#include "engine/script/compiler.h"
#include "engine/script/vm.h"

#include <optional>
#include <string>
#include <string_view>

// A saved game is a compiled script of several blocks: the state, a header for the list of saved games, a
// picture, and a sum over the state. A wrong bit there may be another place or another account, and no script
// would complain.

// The last block, for a file that begins with the state. Throws N5cException when that is damaged.
std::string MakeStateSum(std::string_view file);

// Nothing when the state can't be read or isn't what was saved. What somebody wrote as text, or compiled by
// itself, has no sum and gives no code: only a run tells what it does.
std::optional<ScriptCode> ReadSavedState(const std::string& path);

constexpr unsigned HeaderBlock = 1, PictureBlock = 2; // the state is the first

// What a header or a picture tells. Whoever only looks at a game doesn't trust it yet: the block sees nothing
// of the running game, and a program that does more than to declare values isn't run at all.
class SavedValues {
public:
    SavedValues(const std::string& path, unsigned block);

    // Not all of it could be read. The player has seen why, or the log tells it.
    bool IsDamaged() const { return isDamaged; }
    bool IsForeign() const { return isForeign; } // the game writes no such program

    N5cHandle Find(const char* name); // empty when it isn't there

private:
    N5cVM machine{N5cVM::Visibility::ThisThread};
    bool isDamaged = false, isForeign = false;
};

// What a saved game tells the list of saved games.
struct SaveHeader {
    bool automatic = false, quick = false;
    bool ignoreInMenu = false; // it isn't listed
    std::string description{};
    std::string system{}, planet{}, base{}; // where the player is
    std::string missionName{}, userComment{};
};

std::string WriteSaveHeader(const SaveHeader& header);         // a script
std::optional<SaveHeader> ReadSaveHeader(SavedValues& values); // nothing without a description
