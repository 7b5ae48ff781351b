/*
 * Maps SDL's scan codes to set-1 codes and back, and remembers what keys typed. One table, built
 * at compile time, serves both directions: ScanCode looks a key up, while GetKeySign searches for
 * the code and asks SDL what the layout has there. For typed letters, NoteKey has to come first:
 * it empties the key's entry and chooses it as the one that NoteText fills and GetTypedLetter
 * reads. These entries have no lock, so the calls belong on one thread.
 */
#include "platform/input/keys.h"

#include "platform/code_page.h"
#include "platform/input.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <SDL_keyboard.h>

namespace {

struct Codes {
    // Indexed by SDL's scan code; 0 stays where a key has no code.
    std::array<std::uint8_t, SDL_NUM_SCANCODES> of{};

    // Keys that follow each other on the board have codes that do so, too.
    constexpr void Row(std::uint8_t code, std::initializer_list<SDL_Scancode> keys) {
        for (SDL_Scancode key : keys)
            of[key] = code++;
    }
};

constexpr Codes MakeCodes() {
    Codes codes;
    // Row counts on from its first code: Escape gets 1, the key 1 gets 2 and Backspace 14. A key
    // put into the middle of a row would shift the codes of those after it.
    codes.Row(1, {SDL_SCANCODE_ESCAPE, SDL_SCANCODE_1, SDL_SCANCODE_2, SDL_SCANCODE_3, SDL_SCANCODE_4,
                  SDL_SCANCODE_5, SDL_SCANCODE_6, SDL_SCANCODE_7, SDL_SCANCODE_8, SDL_SCANCODE_9,
                  SDL_SCANCODE_0, SDL_SCANCODE_MINUS, SDL_SCANCODE_EQUALS, SDL_SCANCODE_BACKSPACE});
    codes.Row(15, {SDL_SCANCODE_TAB, SDL_SCANCODE_Q, SDL_SCANCODE_W, SDL_SCANCODE_E, SDL_SCANCODE_R,
                   SDL_SCANCODE_T, SDL_SCANCODE_Y, SDL_SCANCODE_U, SDL_SCANCODE_I, SDL_SCANCODE_O,
                   SDL_SCANCODE_P, SDL_SCANCODE_LEFTBRACKET, SDL_SCANCODE_RIGHTBRACKET, SDL_SCANCODE_RETURN});
    codes.Row(29, {SDL_SCANCODE_LCTRL, SDL_SCANCODE_A, SDL_SCANCODE_S, SDL_SCANCODE_D, SDL_SCANCODE_F,
                   SDL_SCANCODE_G, SDL_SCANCODE_H, SDL_SCANCODE_J, SDL_SCANCODE_K, SDL_SCANCODE_L,
                   SDL_SCANCODE_SEMICOLON, SDL_SCANCODE_APOSTROPHE, SDL_SCANCODE_GRAVE});
    codes.Row(42, {SDL_SCANCODE_LSHIFT, SDL_SCANCODE_BACKSLASH, SDL_SCANCODE_Z, SDL_SCANCODE_X,
                   SDL_SCANCODE_C, SDL_SCANCODE_V, SDL_SCANCODE_B, SDL_SCANCODE_N, SDL_SCANCODE_M,
                   SDL_SCANCODE_COMMA, SDL_SCANCODE_PERIOD, SDL_SCANCODE_SLASH, SDL_SCANCODE_RSHIFT,
                   SDL_SCANCODE_KP_MULTIPLY, SDL_SCANCODE_LALT, SDL_SCANCODE_SPACE, SDL_SCANCODE_CAPSLOCK});
    codes.Row(59, {SDL_SCANCODE_F1, SDL_SCANCODE_F2, SDL_SCANCODE_F3, SDL_SCANCODE_F4, SDL_SCANCODE_F5,
                   SDL_SCANCODE_F6, SDL_SCANCODE_F7, SDL_SCANCODE_F8, SDL_SCANCODE_F9, SDL_SCANCODE_F10,
                   SDL_SCANCODE_NUMLOCKCLEAR, SDL_SCANCODE_SCROLLLOCK});
    codes.Row(71, {SDL_SCANCODE_KP_7, SDL_SCANCODE_KP_8, SDL_SCANCODE_KP_9, SDL_SCANCODE_KP_MINUS,
                   SDL_SCANCODE_KP_4, SDL_SCANCODE_KP_5, SDL_SCANCODE_KP_6, SDL_SCANCODE_KP_PLUS,
                   SDL_SCANCODE_KP_1, SDL_SCANCODE_KP_2, SDL_SCANCODE_KP_3, SDL_SCANCODE_KP_0,
                   SDL_SCANCODE_KP_PERIOD});
    codes.Row(86, {SDL_SCANCODE_NONUSBACKSLASH, SDL_SCANCODE_F11, SDL_SCANCODE_F12});
    codes.Row(100, {SDL_SCANCODE_F13, SDL_SCANCODE_F14, SDL_SCANCODE_F15});
    // The extended keys begin here: keypad Enter is 156, 128 above Return's 28, and right Ctrl is
    // 157, 128 above left Ctrl's 29.
    codes.Row(156, {SDL_SCANCODE_KP_ENTER, SDL_SCANCODE_RCTRL});
    codes.Row(181, {SDL_SCANCODE_KP_DIVIDE});
    codes.Row(183, {SDL_SCANCODE_PRINTSCREEN, SDL_SCANCODE_RALT});
    codes.Row(197, {SDL_SCANCODE_PAUSE});
    codes.Row(199, {SDL_SCANCODE_HOME, SDL_SCANCODE_UP, SDL_SCANCODE_PAGEUP});
    codes.Row(203, {SDL_SCANCODE_LEFT});
    codes.Row(205, {SDL_SCANCODE_RIGHT});
    codes.Row(207, {SDL_SCANCODE_END, SDL_SCANCODE_DOWN, SDL_SCANCODE_PAGEDOWN, SDL_SCANCODE_INSERT,
                    SDL_SCANCODE_DELETE});
    codes.Row(219, {SDL_SCANCODE_LGUI, SDL_SCANCODE_RGUI, SDL_SCANCODE_APPLICATION});
    return codes;
}

constexpr Codes codes = MakeCodes();

// An entry has no value until NoteKey has seen its key go down, and then holds 0 until text
// follows.
std::array<std::optional<char>, 256> typedLetters; // by scan code
// The entry that text goes to, since SDL's text events don't name a key.
std::uint32_t lastKey = 0;

// Letters with accents, from U+00C0 on, as somebody writes them who has none.
constexpr std::string_view PlainLetters =
    "AAAAAAACEEEEIIIIDNOOOOOxOUUUUYTsaaaaaaaceeeeiiiidnooooo/ouuuuyty"
    "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiJjJjKkkLlLlLlLlLl"
    "NnNnNnnNnOoOoOoOoRrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs";

} // namespace

std::uint32_t ScanCode(int key) { return key >= 0 && key < SDL_NUM_SCANCODES ? codes.of[key] : 0; }

char GetKeySign(int scanCode) {
    // 0 marks the keys without a code, so a search for it would find one of those. It is turned
    // away beforehand, together with negative numbers.
    const auto key = scanCode > 0 ? std::ranges::find(codes.of, scanCode) : codes.of.end();
    if (key == codes.of.end())
        return 0;
    const auto place = static_cast<SDL_Scancode>(key - codes.of.begin());
    // SDL numbers these keys from 1 to 9 and then 0, in the order of the string.
    if (place >= SDL_SCANCODE_1 && place <= SDL_SCANCODE_0) // in some countries they are typed with Shift
        return "1234567890"[place - SDL_SCANCODE_1];
    const SDL_Keycode sign = SDL_GetKeyFromScancode(place);
    // Leaves out the space, control characters and what lies beyond ASCII: letters with accents,
    // and keys such as F1, whose keycodes SDL puts far above.
    if (sign <= ' ' || sign > '~')
        return 0;
    return static_cast<char>(sign >= 'a' && sign <= 'z' ? sign - 'a' + 'A' : sign);
}

void NoteKey(std::uint32_t scanCode) {
    lastKey = scanCode % typedLetters.size();
    // Forgets what the key typed the last time; otherwise a press that types nothing would still
    // show the old letter.
    typedLetters[lastKey] = '\0';
}

void NoteText(std::string_view utf8) {
    const std::string text = TextFromUtf8(utf8);
    if (text.empty())
        return;
    char letter = text.front();
    // A question mark that wasn't in the input stands for a letter the conversion couldn't
    // express. The two bytes carry five and six bits: C3 A9 gives 0xE9, an e with an acute accent,
    // and place 41 of PlainLetters is a plain e. Longer sequences and codes outside that table
    // give 0.
    if (letter == '?' && utf8.front() != '?') {
        const std::size_t code = utf8.size() == 2 ? (utf8[0] & 0x1Fu) << 6 | (utf8[1] & 0x3Fu) : 0;
        letter = code >= 0xC0 && code - 0xC0 < PlainLetters.size() ? PlainLetters[code - 0xC0] : '\0';
    }
    typedLetters[lastKey] = letter;
}

std::optional<char> GetTypedLetter(int scanCode) {
    // The remainder keeps the index within the 256 entries, for negative codes as well: -1 reads
    // entry 255.
    return typedLetters[static_cast<std::size_t>(scanCode) % typedLetters.size()];
}
