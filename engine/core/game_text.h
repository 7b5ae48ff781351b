#pragma once

#include "platform/code_page.h"

#include <array>
#include <cstddef>
#include <string_view>

// The game's texts have one byte a letter (code page 1251), sources are written in UTF-8:
//     "Ошибка"_game
// is a zero-terminated text in the game's letters, made by the compiler. A letter that the code page lacks
// stops the build.

namespace game_text {

consteval char FromUnicode(char32_t letter) {
    const char code = LetterFromUnicode(letter);
    if (code == 0 && letter != 0)
        throw "the game's code page has no such letter";
    return code;
}

template <std::size_t Size>
struct Literal {
    consteval Literal(const char (&utf8)[Size]) {
        for (std::size_t i = 0; i + 1 < Size;) {
            const unsigned char lead = static_cast<unsigned char>(utf8[i++]);
            char32_t letter = lead < 0x80 ? lead : lead < 0xE0 ? lead & 0x1F : lead & 0x0F;
            for (int more = lead < 0x80 ? 0 : lead < 0xE0 ? 1 : 2; more > 0; --more)
                letter = letter << 6 | (static_cast<unsigned char>(utf8[i++]) & 0x3F);
            letters[length++] = FromUnicode(letter);
        }
    }

    std::array<char, Size> letters{};
    std::size_t length = 0;
};

} // namespace game_text

template <game_text::Literal text>
consteval const char* operator""_game() {
    return text.letters.data();
}
