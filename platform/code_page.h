#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// The game's texts have one byte a letter: code page 1251. The machine below speaks UTF-8.

// The letters from 0x80 to 0xBF; those from 0xC0 on are А to я in order.
constexpr char32_t GameLetters[] = {
    0x0402, 0x0403, 0x201A, 0x0453, 0x201E, 0x2026, 0x2020, 0x2021, 0x20AC, 0x2030, 0x0409, 0x2039, 0x040A,
    0x040C, 0x040B, 0x040F, 0x0452, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014, 0x0000, 0x2122,
    0x0459, 0x203A, 0x045A, 0x045C, 0x045B, 0x045F, 0x00A0, 0x040E, 0x045E, 0x0408, 0x00A4, 0x0490, 0x00A6,
    0x00A7, 0x0401, 0x00A9, 0x0404, 0x00AB, 0x00AC, 0x00AD, 0x00AE, 0x0407, 0x00B0, 0x00B1, 0x0406, 0x0456,
    0x0491, 0x00B5, 0x00B6, 0x00B7, 0x0451, 0x2116, 0x0454, 0x00BB, 0x0458, 0x0405, 0x0455, 0x0457,
};

constexpr char32_t LetterToUnicode(char letter) {
    unsigned char code = static_cast<unsigned char>(letter);
    if (code < 0x80)
        return code;
    return code >= 0xC0 ? 0x0410 + (code - 0xC0) : GameLetters[code - 0x80];
}

// 0 for a letter that the code page lacks.
constexpr char LetterFromUnicode(char32_t letter) {
    if (letter < 0x80)
        return static_cast<char>(letter);
    if (letter >= 0x0410 && letter <= 0x044F)
        return static_cast<char>(letter - 0x0410 + 0xC0);
    for (std::size_t i = 0; i < std::size(GameLetters); i++) {
        if (GameLetters[i] == letter)
            return static_cast<char>(0x80 + i);
    }
    return 0;
}

// Letters without a counterpart become "?".
std::string TextToUtf8(std::string_view text);
std::string TextFromUtf8(std::string_view utf8);

// What a text editor has written, in the game's letters: it may have saved them as they are, or as UTF-8.
std::string TextFromEditor(std::string text);
