#pragma once

#include <string>
#include <string_view>

// The last block of a saved game is a sum over its first one, the state. A wrong bit there may be another
// place or another account, and no script would complain.

// The block for a file that begins with the state. Throws N5cException when that is damaged.
std::string MakeStateSum(std::string_view file);

// False when the state can't be read or isn't what was saved. Older games have no sum, and nor has
// what somebody wrote as text.
bool IsSaveSound(const std::string& path);
