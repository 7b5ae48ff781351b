#pragma once

#include <string>
#include <string_view>

// A saved game is a compiled script of several blocks: the state, a header for the list of saved games, a
// picture, and a sum over the state. A wrong bit there may be another place or another account, and no script
// would complain.

// The last block, for a file that begins with the state. Throws N5cException when that is damaged.
std::string MakeStateSum(std::string_view file);

// False when the state can't be read or isn't what was saved. What somebody wrote as text, or compiled by
// itself, has no sum.
bool IsSaveSound(const std::string& path);
