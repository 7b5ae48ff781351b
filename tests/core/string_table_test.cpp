/*
 * Writes a small language file, loads it and looks texts up, then loads damaged copies and a
 * missing file. A file is a row of identifiers and texts in turn, each with its length in front.
 * Message boxes are caught by a hook.
 */
#include "engine/core/string_table.h"
#include "platform/files.h"
#include "platform/system.h"
#include "tests/support/mangler.h"

#include <gtest/gtest.h>

namespace {

// Lowest byte first: 300 becomes 2C 01 00 00.
std::string Word(unsigned number) {
    return {char(number), char(number >> 8), char(number >> 16), char(number >> 24)};
}

std::string Part(const std::string& text) { return Word(unsigned(text.size())) + text; }

} // namespace

TEST(StringTable, GivesTextsByTheirIdentifiers) {
    std::vector<std::string> boxes;
    // The hook refers to the local list of boxes, so the former one has to be back before the test
    // ends.
    const MessageBoxHook before =
        SetMessageBoxHook([&](const std::string& text, const std::string& caption, auto) {
            boxes.push_back(caption + ": " + text);
            return int(IDOK);
        });
    const std::string whole = Part("ab") + Part("first") + Part("ba") + Part("second") + Part("Ab") +
                              Part("") + Part("ab") + Part("again") + Part("last");
    // The last length promises 100 bytes where 3 follow, so "last" has no text and gives null. The
    // second "ab" must not replace the first.
    WriteWholeFile("texts.lng", whole + Word(100) + "cut");
    {
        StringTable table;
        table.Load("texts.lng");
        ASSERT_EQ(StringTable::Instance(), &table);
        EXPECT_STREQ(table.Get("ab"), "first");
        EXPECT_STREQ(table.Get("ba"), "second");
        EXPECT_STREQ(table.Get("Ab"), "");
        EXPECT_EQ(table.Get("last"), nullptr);
        EXPECT_TRUE(boxes.empty());
        EXPECT_STREQ(table.Get("other"), "");
        EXPECT_EQ(boxes,
                  std::vector<std::string>{"Localization error: Language identifier <other> not found"});
        MangleFile("texts.lng", [&](const std::string& damaged) {
            table.Load(damaged);
            table.Get("last");
        });
        // A failed load drops the former texts too.
        table.Load("no such file");
        EXPECT_STREQ(table.Get("ab"), "");
    }
    EXPECT_EQ(StringTable::Instance(), nullptr);
    SetMessageBoxHook(before);
}
