#pragma once

#include "engine/core/text.h"

#include <array>
#include <string>

// The texts by which scripts know the values of a member. The first is that of 0, and of every text that is
// not here. An empty one is never written; `zero` is what scripts may call it.
struct Words {
    std::array<const char*, 4> texts;
    bool inAnyCase = false;
    const char* zero = "";

    int Find(const N5String& text) const {
        for (std::size_t i = 1; i < texts.size() && texts[i]; ++i)
            if (inAnyCase ? text.CompareCString(texts[i]) == 0 : text == texts[i])
                return static_cast<int>(i);
        return 0;
    }
    bool Knows(const N5String& text) const { return Find(text) != 0 || text.IsEmpty() || text == zero; }
    std::string List() const {
        std::string list;
        for (std::size_t i = 1; i < texts.size() && texts[i]; ++i)
            list += std::string(list.empty() ? "'" : " or '") + texts[i] + "'";
        return list;
    }
    const char* Get(int value) const {
        const char* const text = value >= 0 && value < static_cast<int>(texts.size())
                                     ? texts[static_cast<std::size_t>(value)]
                                     : "";
        return text ? text : "";
    }
};
