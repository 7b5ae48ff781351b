/*
 * Reads numbers from the start of a text with std::from_chars, which doesn't depend on the locale.
 * Blanks and a plus are taken off first, because from_chars accepts neither.
 */
#include "engine/core/number_text.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <cstdlib>
#include <string>

namespace {

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

std::string_view WithoutBlanksAndPlus(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
    // "+-5" keeps its plus, so it isn't taken for -5.
    if (text.size() > 1 && text[0] == '+' && text[1] != '-')
        text.remove_prefix(1);
    return text;
}

// Asks for a digit, or a point and a digit, behind an optional minus. This keeps out "inf" and
// "nan", which from_chars would accept.
bool BeginsWithNumber(std::string_view text) {
    text = WithoutBlanksAndPlus(text);
    const std::string_view digits = text.substr(!text.empty() && text[0] == '-');
    return !digits.empty() &&
           (IsDigit(digits[0]) || (digits.size() > 1 && digits[0] == '.' && IsDigit(digits[1])));
}

} // namespace

bool HoldsNumber(std::string_view text) {
    if (!BeginsWithNumber(text))
        return false;
    text = WithoutBlanksAndPlus(text);
    double number;
    const char* const end = std::from_chars(text.data(), text.data() + text.size(), number).ptr;
    text.remove_prefix(static_cast<std::size_t>(end - text.data()));
    return text.empty() || text.find_first_of(" \t;") == 0;
}

double LeadingNumber(std::string_view text) {
    if (!BeginsWithNumber(text))
        return 0;
    text = WithoutBlanksAndPlus(text);
    double number = 0;
    // from_chars leaves the number unchanged when it is out of range.
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc::result_out_of_range)
        return std::strtod(std::string(text).c_str(), nullptr); // tells too large from too small
    return number;
}

int LeadingInteger(std::string_view text) {
    text = WithoutBlanksAndPlus(text);
    // Read in 64 bits and then cut to 32: 4294967295 becomes -1. Beyond 64 bits the result stays
    // 0.
    std::int64_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return static_cast<int>(number);
}
