#pragma once

#include <cstdint>
#include <string_view>

// The set-1 scan code of a key, extended ones + 128, from its SDL scan code. 0 for keys that have none.
std::uint32_t ScanCode(int key);

// A key has gone down, and what it typed follows, if it does.
void NoteKey(std::uint32_t scanCode);
void NoteText(std::string_view utf8);
