/*
 * Tests how settings are read from ini files, what is reported about mistakes in them, and when a
 * file is read again. The cache outlives a single test and doesn't notice a file being rewritten,
 * so each test works with file names of its own. Reports are caught from stderr and compared word
 * for word, which also shows that they come only once.
 */
#include "engine/core/ini_cache.h"
#include "engine/core/vector.h"
#include "platform/files.h"
#include "platform/system.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>

namespace {

void Write(const char* name, const char* text) { ASSERT_TRUE(WriteWholeFile(name, text)); }

// The result of the read is ignored, so -1 may be the value itself or mean that none was stored.
int Int(std::string_view file, std::string_view section, std::string_view key) {
    int value = -1;
    IniGetInt(value, file, section, key);
    return value;
}

} // namespace

TEST(IniCache, AnswersWithTypedValuesOrLeavesTheDefault) {
    // Upper and lower case don't matter, and of two sections with the same name the first one
    // answers: 1024, not 7. A line is split at its first equals sign, so k has the value "a=b".
    Write("values.ini", "[Video]\nScreenWidth=1024\nEmpty=\nScale=1.5 m\nColour=4294967295\nOn=1\nk=a=b\n"
                        "PosX=1\nPosY=2\nDirX=1\nDirY=-2.5\nDirZ=3e1\n[video]\nScreenWidth=7\n");
    const char* file = "./values.ini";
    EXPECT_EQ(Int(file, "video", "SCREENWIDTH"), 1024);
    EXPECT_EQ(Int(file, "Video", "Colour"), -1);
    EXPECT_EQ(Int(file, "Video", "Empty"), -1);
    EXPECT_EQ(Int(file, "Sound", "ScreenWidth"), -1);

    float scale = 0;
    EXPECT_TRUE(IniGetFloat(scale, file, "Video", "Scale"));
    EXPECT_EQ(scale, 1.5f);
    bool on = false;
    EXPECT_TRUE(IniGetBool(on, file, "Video", "On"));
    EXPECT_TRUE(on);

    std::string text = "default";
    EXPECT_TRUE(IniGetString(text, file, "Video", "k"));
    EXPECT_EQ(text, "a=b");
    EXPECT_TRUE(IniGetString(text, file, "Video", "Empty"));
    EXPECT_EQ(text, "");
    text = "default";
    // A missing key empties the string, whereas a number keeps what it held before.
    EXPECT_FALSE(IniGetString(text, file, "Video", "None"));
    EXPECT_EQ(text, "");

    N5mVector vector{7, 8, 9};
    // Pos has no Z, and then none of the three parts is changed, not even the two that are there.
    EXPECT_FALSE(IniGetVector(vector, file, "Video", "Pos"));
    EXPECT_EQ(vector, (N5mVector{7, 8, 9}));
    EXPECT_TRUE(IniGetVector(vector, file, "Video", "Dir"));
    EXPECT_EQ(vector, (N5mVector{1, -2.5f, 30}));
}

// Whoever writes such a file reads what is no number, once. One that is too large stays a number.
TEST(IniCache, NamesWhatIsNoNumber) {
    // Hull ends in the letter O, not in a zero. A unit after a space, as in "12 km/h", is
    // accepted, but characters right behind the digits are not.
    Write("mistaken.ini", "[Ship]\nMass=heavy\nHull=25O\nDrag=0,08\nSize=1e300\nSpeed=12 km/h\n");
    testing::internal::CaptureStderr();
    float value = 1;
    // Three rounds of questions, and yet one line for each mistake. The missing key isn't reported
    // at all.
    for (int times = 0; times < 3; ++times)
        for (const char* key : {"Mass", "Hull", "Drag", "Size", "Speed", "Missing"})
            IniGetFloat(value, "mistaken.ini", "Ship", key);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "mistaken.ini: [Ship] Mass=heavy should be a number\n"
                                                      "mistaken.ini: [Ship] Hull=25O should be a number\n"
                                                      "mistaken.ini: [Ship] Drag=0,08 should be a number\n");
    // 1e300 doesn't fit into a float, yet it must not arrive as infinity, which would spread
    // through later sums.
    EXPECT_TRUE(IniGetFloat(value, "mistaken.ini", "Ship", "Size"));
    EXPECT_TRUE(std::isfinite(value));
}

TEST(IniCache, NamesWhatIsNoneOfItsWords) {
    Write("words.ini", "[Port]\nFirst=SPECIAL\nSecond=speciel\n");
    constexpr const char* words[] = {"primary", "special"};
    testing::internal::CaptureStderr();
    // The answer is the position in the list of words, here 1 for "special", whatever the case of
    // the letters.
    EXPECT_EQ(IniFindWord("words.ini", "Port", "First", words), 1);
    EXPECT_FALSE(IniFindWord("words.ini", "Port", "Second", words));
    EXPECT_FALSE(IniFindWord("words.ini", "Port", "Third", words));
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "words.ini: [Port] Second=speciel should be one of primary, special\n");
}

TEST(IniCache, NamesTheKeysThatNobodyAskedFor) {
    std::filesystem::create_directories("boat");
    Write("boat/boat.ini", "[Ship]\nMass=12\nMas=13\n[Cabin]\nColour=7\n[Sail]\nHas=0\nHeight=9\n");
    float mass;
    IniGetFloat(mass, "boat/boat.ini", "ship", "mass");
    IniGetFloat(mass, "boat/boat.ini", "sail", "has");
    // Mas is reported because another key of Ship was asked for. Nobody asked for anything in
    // Cabin, so it isn't mentioned. In Sail only Has was read, and this call keeps Height from
    // being reported.
    IniExpect("boat/boat.ini", "sail");
    testing::internal::CaptureStderr();
    IniNoteUnread("boat");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "boat/boat.ini: nothing reads Mas in [Ship]\n");
}

TEST(IniCache, ReadsAFileOnceUnlessTheGameItselfWritesToIt) {
    // A file left by an earlier run would spoil the next check, which needs it to be missing.
    DeleteFile("once.ini");
    EXPECT_EQ(Int("./once.ini", "a", "b"), -1);
    Write("once.ini", "[a]\nb=1\n");
    // That the file was missing isn't remembered, but once it has been read its contents are: the
    // 2 written next isn't seen.
    EXPECT_EQ(Int("./once.ini", "a", "b"), 1);
    Write("once.ini", "[a]\nb=2\n");
    EXPECT_EQ(Int("./once.ini", "a", "b"), 1);

    // A profile that is made anew under the same name starts with its own settings.
    ASSERT_TRUE(DeleteFile("once.ini"));
    // The backslash and the capital letter still name the same file, so the next read has to find
    // the new value.
    ASSERT_TRUE(WriteProfileString(".\\Once.ini", "a", "b", "3"));
    EXPECT_EQ(Int("./once.ini", "a", "b"), 3);
}

TEST(IniCache, TellsOnceThatAFileCannotBeWritten) {
    int boxes = 0;
    const MessageBoxHook before =
        SetMessageBoxHook([&](const std::string& text, const std::string&, std::uint32_t) {
            EXPECT_NE(text.find("folder.ini"), text.npos) << text;
            ++boxes;
            return int(IDOK);
        });
    std::string value;
    IniGetString(value, "any.ini", "A", "b"); // from the first question on
    // A folder with the file's name makes each attempt to write it fail.
    CreateFolder("folder.ini");
    EXPECT_FALSE(WriteProfileString("folder.ini", "A", "b", "1"));
    EXPECT_FALSE(WriteProfileString("folder.ini", "A", "b", "2"));
    RemoveFolder("folder.ini");
    // The hook refers to the local counter, so it has to be taken out before this test returns.
    SetMessageBoxHook(before);
    EXPECT_EQ(boxes, 1);
}
