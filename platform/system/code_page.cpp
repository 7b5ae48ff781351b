#include "platform/code_page.h"

std::string TextToUtf8(std::string_view text) {
    std::string utf8;
    for (char letter : text) {
        char32_t code = LetterToUnicode(letter);
        if (code == 0 && letter != 0)
            code = '?';
        if (code < 0x80) {
            utf8 += static_cast<char>(code);
        } else if (code < 0x800) {
            utf8 += static_cast<char>(0xC0 | code >> 6);
            utf8 += static_cast<char>(0x80 | (code & 0x3F));
        } else {
            utf8 += static_cast<char>(0xE0 | code >> 12);
            utf8 += static_cast<char>(0x80 | (code >> 6 & 0x3F));
            utf8 += static_cast<char>(0x80 | (code & 0x3F));
        }
    }
    return utf8;
}

std::string TextFromUtf8(std::string_view utf8) {
    std::string text;
    for (std::size_t at = 0; at < utf8.size();) {
        unsigned char lead = static_cast<unsigned char>(utf8[at++]);
        int more = lead < 0xC0 ? 0 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
        char32_t code = more == 0 ? lead : lead & (0x3F >> more);
        for (; more > 0 && at < utf8.size() && (utf8[at] & 0xC0) == 0x80; more--)
            code = code << 6 | (utf8[at++] & 0x3F);
        bool whole = more == 0 && (lead < 0x80 || lead >= 0xC0);
        char letter = whole ? LetterFromUnicode(code) : 0;
        text += letter != 0 || lead == 0 ? letter : '?';
    }
    return text;
}
