#pragma once

#include "engine/core/number_text.h"

#include <string>
#include <string_view>

// Takes a line apart at its blanks. At its end the words are empty and the numbers 0.
class LineReader {
public:
    // Gives the text behind the zero that ends this one: for texts that follow each other.
    const char* SetLine(const char* text) {
        line = text;
        position = 0;
        return text + line.size() + 1;
    }

    std::string_view NextWord() {
        const auto isBlank = [&](std::size_t i) { return static_cast<unsigned char>(line[i]) <= ' '; };
        while (position < line.size() && isBlank(position))
            ++position;
        const std::size_t start = position;
        while (position < line.size() && !isBlank(position))
            ++position;
        return std::string_view(line).substr(start, position - start);
    }
    double NextFloat() { return LeadingNumber(NextWord()); }
    int NextInt() { return LeadingInteger(NextWord()); }

private:
    std::string line;
    std::size_t position = 0;
};
