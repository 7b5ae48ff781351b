/*
 * Keeps one of several centred texts visible and lets two buttons move to its neighbours. The
 * constructor collects the texts; without any, selecting does nothing.
 */
#include "mainmenu/arrow_selector.h"

#include "windows/menu_builder.h"

#include <algorithm>

ArrowSelector::ArrowSelector(MenuBuilder& builder, std::string_view prefix, int firstCommand)
    : firstCommand(firstCommand) {
    const std::string element(prefix);
    if (!builder.layout.Has(element + "text0"))
        return;
    builder.AddPlainButton(element + "Button_Left_", firstCommand);
    builder.AddPlainButton(element + "Button_Right_", firstCommand + 1);
    // The count grows with each text, so it is also the next number, and the first gap ends the
    // search.
    for (std::string key; builder.layout.Has(key = Numbered(element + "text%d", GetCount()));) {
        texts.push_back(builder.AddText(key + "_", key));
        texts.back()->horizontal = N5wAlign::Centre;
        texts.back()->Hide();
    }
    Select(0);
}

bool ArrowSelector::OnArrow(int command) {
    const int count = GetCount(), step = command == firstCommand ? -1 : 1;
    if (command != firstCommand && command != firstCommand + 1)
        return false;
    // Adding the count keeps the left step from going negative: with 3 texts, 0 goes to 2.
    if (count > 0)
        Select((index + step + count) % count);
    return true;
}

void ArrowSelector::Select(int newIndex) {
    if (texts.empty())
        return;
    texts[index]->Hide();
    index = std::clamp(newIndex, 0, GetCount() - 1);
    texts[index]->Show();
}
