#pragma once

#include <cstdint>
#include <string_view>

// Each name that a program has for a variable gets a number, from 1 on, which is the same in every machine.
// Whoever asks holds the script lock.

std::uint32_t NumberOfName(std::string_view name);      // a new name gets the next number
std::uint32_t KnownNumberOfName(std::string_view name); // 0 for a name that no program has
std::string_view NameOfNumber(std::uint32_t number);
std::uint32_t CountOfNames(); // all numbers are below it

// Names that some function has for a variable of its own.
void AddLocalName(std::uint32_t number);
bool IsLocalName(std::uint32_t number);
inline std::uint32_t localNameCount = 1; // and one more; it never falls
