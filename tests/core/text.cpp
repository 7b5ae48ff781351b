/*
 * Exercises the string class where its text may move or be cut: growing, copying from itself,
 * moving, taking parts, comparing and formatting. Results are checked against standard strings or
 * literals.
 */
#include "engine/core/text.h"

#include <gtest/gtest.h>

TEST(Text, KeepsItsLettersAcrossTheBorderOfItsOwnRoom) {
    // Appending two letters takes 61 to 63 and 62 to 64, so texts cross the border while growing,
    // and 500 starts beyond it.
    for (unsigned length : {0u, 61u, 62u, 63u, 64u, 500u}) {
        const std::string letters(length, 'x');
        N5String text = letters;
        N5String copy = text;
        copy.Append("yz");
        copy.Append(copy); // its own text, which moves while it grows
        EXPECT_EQ(text, letters);
        EXPECT_EQ(copy, letters + "yz" + letters + "yz");
        copy = text;
        N5String moved = std::move(copy);
        EXPECT_EQ(moved, letters);
        EXPECT_TRUE(copy.IsEmpty());
        // Assigning a text to itself must not free or clear it before it is read.
        moved = *&moved;
        EXPECT_EQ(moved, letters);
    }
}

TEST(Text, SubstringTakesWhatIsThere) {
    const N5String text = "hello world";
    EXPECT_EQ(text.Substring(6, 3), "wor");
    EXPECT_EQ(text.Substring(6, 100), "world");
    EXPECT_EQ(text.Substring(11), "");
    EXPECT_EQ(text.Substring(0, 0xFFFFFFFF), text);
}

TEST(Text, FindsOnlyEndings) {
    EXPECT_EQ(N5String("Count4Projected").Find("Projected"), 6);
    EXPECT_EQ(N5String("ProjectedCount4").Find("Projected"), -1);
    // The earlier match at 0 doesn't reach the end, so the answer is 3. An empty ending fits at
    // the length.
    EXPECT_EQ(N5String("abcabc").Find("abc"), 3);
    EXPECT_EQ(N5String("abc").Find(""), 3);
}

TEST(Text, ComparesWithoutCase) {
    EXPECT_LT(N5String("abc").CompareCString("ABD"), 0);
    EXPECT_LT(N5String("ab").CompareCString("abc"), 0);
    EXPECT_GT(N5String("abc").CompareCString("AB"), 0);
    EXPECT_EQ(N5String("abc").CompareCString("ABC"), 0);
    // As a signed char this letter would be -32 and come before 'a'; it has to count as 224.
    EXPECT_GT(N5String("\xE0").CompareCString("a"), 0); // letters beyond ASCII stand behind it
}

TEST(Text, FormatsAnyLength) {
    EXPECT_EQ(N5String::Format("%s %d", "gate", 7), "gate 7");
    const std::string longText(300, 'a');
    EXPECT_EQ(N5String::Format("%s!", longText.c_str()), longText + "!");
}
