/*
 * Checks reading and changing of INI files by comparing values and whole file contents. Names of
 * files, sections and keys are given in differing case throughout, and must still match. Writes
 * normally reach the disk at once; while a ProfileBatch lives they wait for its end. The expected
 * texts are exact, so blanks, comments and line ends that a change doesn't concern must survive
 * it.
 */
#include "platform/files.h"

#include "tests/platform/folder.h"

#include <gtest/gtest.h>

// Holds the awkward cases together: a commented-out key, quoted blanks, a semicolon inside a
// value, a line without '=', a key given twice, a padded section name and a last line without an
// end.
static const char* const Settings = "; the first pilot\r\n"
                                    "[Video]\r\n"
                                    "ScreenWidth = 1024 \r\n"
                                    "  ;ScreenHeight=600\r\n"
                                    "Title=\" two words \" \r\n"
                                    "Path=a;b=c\r\n"
                                    "Empty=\r\n"
                                    "Lonely\r\n"
                                    "screenwidth=1\r\n"
                                    "\r\n"
                                    "[ Sound ]\r\n"
                                    "Volume=7";

// The first of two equal keys wins, so ScreenWidth is 1024 and not 1. Quotes are taken off but the
// blanks inside them stay. "Empty" is there and gives "", while "Lonely" has no '=' and gives the
// default.
TEST(Profile, Reads) {
    TestFolder here;
    WriteWholeFile("Settings.ini", Settings);
    struct {
        const char *section, *key, *value;
    } cases[] = {
        {"video", "SCREENWIDTH", "1024"}, {"Video", "Title", " two words "}, {"Video", "Path", "a;b=c"},
        {"Video", "Empty", ""},           {"Video", "ScreenHeight", "none"}, {"Video", "Volume", "none"},
        {"Video", "Lonely", "none"},      {"Sound", "Volume", "7"},          {"Missing", "Volume", "none"},
    };
    for (const auto& [section, key, value] : cases)
        EXPECT_EQ(ReadProfileString(".\\settings.INI", section, key, "none"), value) << key;
    EXPECT_EQ(ReadProfileString("missing.ini", "Video", "Title", "none"), "none");

    using Lines = std::vector<std::string>;
    EXPECT_EQ(ReadProfileSectionNames("Settings.ini"), (Lines{"Video", "Sound"}));
    // Listing a section trims around '=' but keeps quotes, duplicates and lines without '=';
    // comments and blank lines are left out.
    EXPECT_EQ(ReadProfileSection("Settings.ini", "VIDEO"),
              (Lines{"ScreenWidth=1024", "Title=\" two words \"", "Path=a;b=c", "Empty=", "Lonely",
                     "screenwidth=1"}));
}

TEST(Profile, WritingChangesOneLine) {
    TestFolder here;
    WriteWholeFile("Settings.ini", Settings);
    // Replaces the first match only, in the spelling of the caller; the later screenwidth=1 stays.
    ASSERT_TRUE(WriteProfileString("settings.ini", "VIDEO", "screenwidth", "800"));
    // A new key goes after the last filled line of its section, before the blank line that parts
    // it from the next.
    ASSERT_TRUE(WriteProfileString("settings.ini", "Video", "Depth", "32"));
    // The value is cut at the line break, so it can't start a section of its own. Volume=7 first
    // gets the line end it lacked, in the file's own CRLF style.
    ASSERT_TRUE(WriteProfileString("settings.ini", "Sound", "Music", "5\n[Video]"));
    ASSERT_TRUE(DeleteProfileKey("settings.ini", "Video", "empty"));
    ASSERT_TRUE(DeleteProfileKey("settings.ini", "Video", "never there"));
    EXPECT_EQ(ReadWholeFile("Settings.ini"), "; the first pilot\r\n"
                                             "[Video]\r\n"
                                             "screenwidth=800\r\n"
                                             "  ;ScreenHeight=600\r\n"
                                             "Title=\" two words \" \r\n"
                                             "Path=a;b=c\r\n"
                                             "Lonely\r\n"
                                             "screenwidth=1\r\n"
                                             "Depth=32\r\n"
                                             "\r\n"
                                             "[ Sound ]\r\n"
                                             "Volume=7\r\n"
                                             "Music=5\r\n");
    // Takes everything up to the next section header, blank line included, but not the comment
    // above [Video].
    ASSERT_TRUE(DeleteProfileSection("settings.ini", "video"));
    EXPECT_EQ(ReadWholeFile("Settings.ini"), "; the first pilot\r\n[ Sound ]\r\nVolume=7\r\nMusic=5\r\n");
}

TEST(Profile, CreatesAMissingFile) {
    TestFolder here;
    // Deleting from a file that isn't there succeeds and must not create it.
    ASSERT_TRUE(DeleteProfileKey("Keys.ini", "KeyEvents", "Key1Pos"));
    EXPECT_FALSE(FileExists("Keys.ini"));
    ASSERT_TRUE(WriteProfileString("Keys.ini", "KeyEvents", "Key1Pos", "17"));
    EXPECT_EQ(ReadWholeFile("Keys.ini"), "[KeyEvents]\nKey1Pos=17\n");
}

TEST(Profile, ABatchReachesTheDiskAtItsEnd) {
    TestFolder here;
    WriteWholeFile("Keys.ini", "[Keys]\nOld=1\n");
    {
        ProfileBatch batch("./KEYS.ini");
        EXPECT_TRUE(WriteProfileString("./Keys.ini", "Keys", "New", "2"));
        EXPECT_TRUE(DeleteProfileKey("keys.ini", "Keys", "Old"));
        // Both changes have been accepted, yet the disk still has the old text; closing the scope
        // writes them together.
        EXPECT_EQ(ReadWholeFile("Keys.ini"), "[Keys]\nOld=1\n");
    }
    EXPECT_EQ(ReadWholeFile("Keys.ini"), "[Keys]\nNew=2\n");
    EXPECT_TRUE(WriteProfileString("Keys.ini", "Keys", "New", "3"));
    EXPECT_EQ(ReadWholeFile("Keys.ini"), "[Keys]\nNew=3\n");
}
