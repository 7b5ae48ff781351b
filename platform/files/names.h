#pragma once

#include <string_view>

// File names, section names and key names ignore the case of their letters.

inline bool IsSeparator(char letter) { return letter == '/' || letter == '\\'; }

inline int UpperLetter(char letter) {
    return letter >= 'a' && letter <= 'z' ? letter - 'a' + 'A' : static_cast<unsigned char>(letter);
}

// Below, equal to or above 0, like strcmp.
int CompareNames(std::string_view a, std::string_view b);
