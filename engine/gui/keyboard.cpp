/*
 * Turns scan codes into characters, from a table of key rows or from what the platform says was
 * typed. GetLetterOfKey asks the table first, since that also tells whether the key is on the
 * number pad.
 */
#include "engine/gui/keyboard.h"

#include "platform/input.h"

#include <string_view>

char ScanCodeToChar(int scanCode, bool shift) {
    static constexpr struct {
        int first; // scan code
        std::string_view plain, shifted;
    } rows[] = {
        {2, "1234567890-=", "!@#$%^&*()_+"},
        {16, "qwertyuiop[]", "QWERTYUIOP{}"},
        {30, "asdfghjkl;'", "ASDFGHJKL:\""},
        {43, "\\zxcvbnm,./", "|ZXCVBNM<>?"},
        {57, " ", " "},
        {71, "789-456+1230.", "789-456+1230."},
        {181, "/", "/"},
    };
    for (const auto& row : rows) {
        // The offset into the row: code 18 is place 2 of the row that starts at 16, an "e". Only
        // the plain text's length is checked, so the shifted one must be as long.
        const auto place = static_cast<std::size_t>(scanCode - row.first);
        if (scanCode >= row.first && place < row.plain.size())
            return (shift ? row.shifted : row.plain)[place];
    }
    return 0;
}

char GetLetterOfKey(int scanCode, bool shift) {
    const char usual = ScanCodeToChar(scanCode, shift);
    const bool isOnPad = scanCode >= 71 && usual != 0;
    // Pad keys skip the platform's letter; for other keys the table is the fallback when the
    // platform has none.
    return isOnPad ? usual : GetTypedLetter(scanCode).value_or(usual);
}
