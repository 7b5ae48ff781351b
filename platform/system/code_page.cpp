/*
 * Converts between the game's one-byte letters and UTF-8, and decides which of the two a text from
 * an editor is in. Each letter passes through its Unicode code, and 0 from either lookup means
 * that it has no counterpart. Such a letter becomes a question mark, so the way there and back may
 * lose some.
 */
#include "platform/code_page.h"

#include <algorithm>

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
            // Three bytes carry 4, 6 and 6 bits: 0x20AC gives E2 82 AC.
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
        // Keeps the lead byte's own bits: a mask of 0x1F, 0x0F or 0x07 when one, two or three
        // bytes follow.
        char32_t code = more == 0 ? lead : lead & (0x3F >> more);
        for (; more > 0 && at < utf8.size() && (utf8[at] & 0xC0) == 0x80; more--)
            code = code << 6 | (utf8[at++] & 0x3F);
        // A sequence cut short leaves `more` above 0, and a stray following byte has a lead from
        // 0x80 to 0xBF. Each gives one question mark.
        bool whole = more == 0 && (lead < 0x80 || lead >= 0xC0);
        char letter = whole ? LetterFromUnicode(code) : 0;
        text += letter != 0 || lead == 0 ? letter : '?';
    }
    return text;
}

static bool IsUtf8(std::string_view text) {
    for (std::size_t at = 0; at < text.size();) {
        const auto lead = static_cast<unsigned char>(text[at++]);
        // 0xC0 and 0xC1 could only begin needlessly long forms, and bytes above 0xF4 lie beyond
        // Unicode's last code.
        if (lead >= 0x80 && (lead < 0xC2 || lead > 0xF4))
            return false;
        for (int more = lead < 0x80 ? 0 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3; more > 0; more--)
            if (at == text.size() || (text[at++] & 0xC0) != 0x80)
                return false;
    }
    return true;
}

// In UTF-8 French letters, arrows and emoji begin with these. Of Russian words only "Её" looks like that.
static bool HasForeignLetters(std::string_view utf8) {
    constexpr std::string_view first = "\xC3\xC4\xC5\xE2\xF0", her = "\xC5\xB8";
    for (std::size_t at = 0; (at = utf8.find_first_of(first, at)) != utf8.npos; ++at)
        if (utf8.substr(at, her.size()) != her)
            return true;
    return false;
}

std::string TextFromEditor(std::string text) {
    // What isn't valid UTF-8 must be in the game's letters already.
    if (!IsUtf8(text))
        return text;
    constexpr std::string_view mark = "\xEF\xBB\xBF"; // some editors begin with it
    const bool isMarked = text.starts_with(mark);
    std::string letters = TextFromUtf8(std::string_view(text).substr(isMarked ? mark.size() : 0));
    // A short word in the game's letters may look like UTF-8, but mostly of letters that it hasn't got.
    if (isMarked || std::ranges::any_of(letters, [](char letter) { return letter & 0x80; }) ||
        HasForeignLetters(text))
        return letters;
    return text;
}
