/*
 * Cuts a text into lines by taking one line at a time off its front. FindBreak adds word after
 * word until a line feed, a tab, the width or the end of the text stops it; N5wBreakLines trims
 * the line and goes on with the rest.
 */
#include "engine/gui/text_lines.h"

#include <algorithm>

namespace {

// Widths are sums of many small floats.
constexpr float Tolerance = 0.000001f;

struct Break {
    std::size_t end;  // of the line
    std::size_t next; // where the rest begins; 0: nothing fits
    bool tab;         // the rest goes to the tab column
};

// With a width of 10 and letters of 1, "hello world" stops at 11 and gives "hello"; the rest keeps
// its space, which counts in the next line's width.
Break FindBreak(std::string_view text, float width, const std::function<float(char)>& getCharWidth) {
    std::size_t fitting = 0, end = 0;
    float lineWidth = 0;
    for (;;) {
        const std::size_t wordStart = end;
        int tabs = 0;
        for (; end < text.size() && text[end] != ' ' && text[end] != '\n'; ++end)
            if (text[end] == '\t' && ++tabs == 2)
                break;
        if (tabs > 0 && end < text.size() && text[end] == '\t')
            end = std::min(text.find_first_not_of('\t', end), text.size());
        for (std::size_t i = wordStart; i < end; ++i)
            lineWidth += static_cast<unsigned char>(text[i]) < ' ' ? 0 : getCharWidth(text[i]);

        const bool atEnd = end == text.size(), atLineFeed = !atEnd && text[end] == '\n';
        const bool fits = lineWidth <= width + Tolerance;
        // A word with a tab ends the line however wide it is.
        if (tabs > 0 || (atLineFeed && fits) || (atEnd && (fits || fitting == 0)))
            return {end, end + atLineFeed, tabs > 0};
        if (!fits)
            return {fitting, fitting > 0 ? fitting + atLineFeed : 0, false};
        fitting = end;
        lineWidth += getCharWidth(' ');
        ++end;
    }
}

} // namespace

std::vector<N5wTextLine> N5wBreakLines(std::string_view text, float width,
                                       const std::function<float(char)>& getCharWidth) {
    std::vector<N5wTextLine> lines;
    bool inTabColumn = false;
    while (!text.empty()) {
        const Break found = FindBreak(text, width, getCharWidth);
        // Without this stop the loop would never end, as nothing would be taken off the text.
        if (found.next == 0)
            break;
        std::string_view line = text.substr(0, found.end);
        // A line of nothing but these gives npos, and npos + 1 is 0: an empty line.
        line = line.substr(0, line.find_last_not_of("\t\r") + 1);
        if (line.starts_with(' '))
            line.remove_prefix(1);
        lines.push_back({std::string(line), inTabColumn});
        inTabColumn = found.tab;
        text.remove_prefix(found.next);
    }
    return lines;
}
