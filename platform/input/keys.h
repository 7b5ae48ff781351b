#pragma once

#include <cstdint>

// The set-1 scan code of a key, extended ones + 128, from its SDL scan code. 0 for keys that have none.
std::uint32_t ScanCode(int key);
