#include "tests/compiler/listing.h"

#include <fstream>
#include <gtest/gtest.h>

// words.txt: a program on a line of its own, then its words on indented ones.
TEST(Words, AreThoseOfTheLanguage) {
    std::ifstream file(TEST_DATA "/words.txt");
    ASSERT_TRUE(file);
    std::string source, expected;
    auto compare = [&] {
        if (!source.empty()) {
            EXPECT_EQ(ListCode(CompileScript(source).code), expected) << source;
        }
        source.clear();
        expected.clear();
    };
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with("    "))
            expected += (expected.empty() ? "" : " ") + line.substr(4);
        else if (!line.empty() && line[0] != '#') {
            compare();
            source = line;
        }
    }
    compare();
}

// The numbers themselves: they are written into files.
TEST(Words, HaveFixedNumbers) {
    EXPECT_EQ(CompileScript("").code, (ScriptCode{1}));
    EXPECT_EQ(CompileScript("ab = 'abcd' + 1;").code,
              (ScriptCode{63, 4, 0x64636261, 64, 0, 1072693248, 13, 63, 2, 0x6261, 48, 51, 1}));
    EXPECT_EQ(CompileScript("while (nil) trigger event '';").code,
              (ScriptCode{61, 3, 8, 63, 0, 59, 2, 0, 1}));
}
