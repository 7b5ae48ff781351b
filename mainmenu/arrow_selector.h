#pragma once

#include <string_view>
#include <vector>

class MenuBuilder;
class N5wText;

// Two arrow buttons that step through some texts, round and round.
class ArrowSelector {
public:
    // The left arrow sends the first command, the right one the next number. The texts are those that the
    // layout has for the prefix: "el0_text0", "el0_text1" and so on. Without any there are no arrows either.
    ArrowSelector(MenuBuilder& builder, std::string_view prefix, int firstCommand);

    bool OnArrow(int command); // false when it isn't one of its two commands
    void Select(int index);    // the last one when there are fewer
    int GetIndex() const { return index; }
    int GetCount() const { return static_cast<int>(texts.size()); }

private:
    const int firstCommand;
    std::vector<N5wText*> texts;
    int index = 0;
};
