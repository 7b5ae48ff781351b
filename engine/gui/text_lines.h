#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

struct N5wTextLine {
    std::string text;
    bool inTabColumn; // of the line before
};

// Breaks a text at its line feeds, between the words where a line would be wider than the width, and after
// two tabs, which lead to the tab column. A word that is wider than a whole line ends the text, unless it is
// the last one.
std::vector<N5wTextLine> N5wBreakLines(std::string_view text, float width,
                                       const std::function<float(char)>& getCharWidth);
