/*
 * Breaks text greedily into lines narrower than the given width, as the font measures them; an
 * empty text gives no lines.
 */
#include "windows/word_wrap.h"

#include "engine/gui/font.h"

#include <algorithm>

std::vector<std::string> WrapWords(const N5fFont& font, std::string_view rest, float width) {
    std::vector<std::string> lines;
    const auto fits = [&](std::size_t length) { return font.GetTextWidth(rest.substr(0, length)) < width; };
    while (!rest.empty()) {
        std::size_t end = 0;
        for (std::size_t next = 0; next <= rest.size(); ++next) {
            next = std::min(rest.find(' ', next), rest.size());
            if (!fits(next))
                break;
            end = next;
        }
        // Not even the first word fits, so it is cut by letters. At least one is taken, however
        // narrow the line, or the outer loop would never end.
        if (end == 0)
            for (end = 1; end < rest.size() && rest[end] != ' ' && fits(end + 1);)
                ++end;
        lines.emplace_back(rest.substr(0, end));
        rest.remove_prefix(end);
        if (rest.starts_with(' '))
            rest.remove_prefix(1);
    }
    return lines;
}
