#pragma once

#include <string>
#include <string_view>
#include <vector>

class N5fFont;

// The lines of a paragraph: broken at blanks, and within a word that is too long for a line.
std::vector<std::string> WrapWords(const N5fFont& font, std::string_view text, float width);
