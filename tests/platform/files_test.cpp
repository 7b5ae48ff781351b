/*
 * Checks the file functions, which take names with either slash and in any letter case, on a
 * system that tells cases apart. Every test but the last one first steps into an empty TestFolder,
 * so the relative names and the counts of files refer to that folder alone. What one call writes
 * is looked up through others under different spellings.
 */
#include "platform/files.h"

#include "tests/platform/folder.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

TEST(Files, PathsIgnoreSeparatorsAndLetterCase) {
    TestFolder here;
    ASSERT_EQ(CreateFolder("Resources"), FolderResult::Created);
    ASSERT_EQ(CreateFolder("resources\\Sound\\"), FolderResult::Created);
    ASSERT_TRUE(WriteWholeFile("RESOURCES\\sound\\Shot.wav", "bang"));

    for (const char* name :
         {"Resources/Sound/Shot.wav", "resources\\\\SOUND\\\\shot.WAV", ".\\Resources/./sound//SHOT.wav"}) {
        EXPECT_EQ(ReadWholeFile(name), "bang") << name;
        // The answer has the spelling on the disk, which is that of the first creation.
        EXPECT_EQ(FullPath(name), here.folder / "Resources/Sound/Shot.wav") << name;
    }
    // Parts that exist take their spelling from the disk; New and Thing.txt don't exist and stay
    // as written.
    EXPECT_EQ(ResolvePath(".\\resources\\New\\Thing.txt"), "Resources/New/Thing.txt");
    // The two dots stay in the path, and the part after them is still looked up.
    EXPECT_EQ(ResolvePath("resources\\..\\RESOURCES"), "Resources/../Resources");
    EXPECT_FALSE(FileExists("Resources"));
    EXPECT_TRUE(FolderExists("RESOURCES\\"));
    // On Linux fopen opens a folder for reading without complaint, so this needs a check of its
    // own.
    EXPECT_FALSE(File("Resources", "rb")) << "a folder is no file";
    // Opening a pipe for reading normally waits until somebody writes, and the test would hang.
    ASSERT_EQ(mkfifo("pipe.n5c", 0600), 0);
    EXPECT_FALSE(File("pipe.n5c", "rb")) << "nobody is at its other end";
    EXPECT_FALSE(ReadWholeFile("Resources/Missing.wav").has_value());
}

TEST(Files, WritingKeepsTheNameThatIsThere) {
    TestFolder here;
    ASSERT_TRUE(WriteWholeFile("Keys.ini", "old"));
    ASSERT_TRUE(WriteWholeFile("KEYS.INI", "new"));
    ASSERT_TRUE(AppendToFile("keys.ini", "er"));
    EXPECT_EQ(ReadWholeFile("Keys.ini"), "newer");
    EXPECT_EQ(FindFiles("*").size(), 1u) << "nothing is left beside it";

    EXPECT_FALSE(WriteWholeFile("missing/file", "x"));
    CreateFolder("full");
    EXPECT_FALSE(WriteWholeFile("full", "x"));
}

TEST(Files, WhatAKilledProgramLeftGoesWithTheNextOne) {
    TestFolder here;
    // The name of an unfinished file ends in .new, a process id, an underscore and a number.
    // 2147483647 is above any id that Linux gives out, so that file's writer can't be running;
    // `own` has the id of this process, and `others` has no id at all.
    const std::string own = "Game.n5c.new" + std::to_string(getpid()) + "_9999", others = "Notes.new_ones";
    for (const std::string& name : {std::string("Game.n5c.new2147483647_0"), own, others})
        ASSERT_TRUE(AppendToFile(name, "x"));
    ASSERT_TRUE(WriteWholeFile("Game.n5c", "x"));
    // Left are Game.n5c, `own` and `others`.
    EXPECT_EQ(FindFiles("*").size(), 3u);
    EXPECT_TRUE(FileExists(own)); // it is being written just now
    EXPECT_TRUE(FileExists(others));
}

TEST(Files, TextLosesItsCarriageReturns) {
    TestFolder here;
    WriteWholeFile("Authors.txt", "one\r\ntwo\rthree\r\n\r\nlast\r");
    // A carriage return goes only if a line feed follows it; the ones after "two" and "last" stay.
    EXPECT_EQ(ReadWholeText("Authors.txt"), "one\ntwo\rthree\n\nlast\r");

    File file("Authors.txt", "rt");
    std::string line, all;
    while (file.ReadLine(line))
        all += "<" + line + ">";
    // Empty lines count, and so does a last line without a line feed.
    EXPECT_EQ(all, "<one><two\rthree><><last\r>");
}

TEST(Files, PatchesInPlace) {
    TestFolder here;
    WriteWholeFile("film.avi", "0123456789");
    File file("film.avi", "r+b");
    ASSERT_TRUE(file.Seek(4));
    ASSERT_TRUE(file.Print("%d", 77));
    EXPECT_EQ(file.Size(), 10);
    ASSERT_TRUE(file.Close());
    // From position 4 on, "77" replaces "45" and the rest stays.
    EXPECT_EQ(ReadWholeFile("film.avi"), "0123776789");
    EXPECT_FALSE(file.Write("x")) << "closed";
}

TEST(Files, FindsInNameOrder) {
    TestFolder here;
    CreateFolder("Saves");
    for (const char* name : {"saves/b.n5c", "saves/A.N5C", "saves/c.txt", "saves/noending", "saves/.secret"})
        WriteWholeFile(name, "12345");
    CreateFolder("saves/Pilot");
    // Without the right to write, the file must show up as read-only, attribute 1.
    chmod("Saves/c.txt", 0444);

    auto names = [](std::string_view pattern) {
        std::string all;
        for (const FoundFile& file : FindFiles(pattern))
            all += file.name + ":" + std::to_string(file.attributes) + " ";
        return all;
    };
    // As on Windows, *.* also finds names without a dot. The order ignores case, or Pilot would
    // come before noending. Attributes are 2 for hidden, 128 for normal and 16 for a folder.
    EXPECT_EQ(names("SAVES\\*.*"), ".secret:2 A.N5C:128 b.n5c:128 c.txt:1 noending:128 Pilot:16 ");
    EXPECT_EQ(names("saves\\*.n5c"), "A.N5C:128 b.n5c:128 ");
    EXPECT_EQ(names("saves\\?.*t"), "c.txt:1 ");
    EXPECT_EQ(names("elsewhere\\*.*"), "");

    EXPECT_EQ(FileFacts("SAVES\\B.N5C")->size, 5);
    // b was written before A, hence the slack.
    EXPECT_GE(FileFacts("saves\\b.n5c")->lastWrite, FileFacts("saves\\A.n5c")->lastWrite - 1000000000);
}

TEST(Files, CreatesAndRemoves) {
    TestFolder here;
    EXPECT_EQ(CreateFolder("ScreenShots"), FolderResult::Created);
    EXPECT_EQ(CreateFolder(".\\screenshots\\"), FolderResult::Existed);
    // Only the last folder of a path is created, never its parents.
    EXPECT_EQ(CreateFolder("no\\such\\parent"), FolderResult::Failed);
    WriteWholeFile("screenshots\\1.bmp", "");
    EXPECT_EQ(CreateFolder("screenshots\\1.BMP"), FolderResult::Failed) << "a file has the name";
    EXPECT_FALSE(RemoveFolder("SCREENSHOTS")) << "not empty";
    EXPECT_TRUE(DeleteFile("SCREENSHOTS\\1.BMP"));
    EXPECT_TRUE(RemoveFolder("SCREENSHOTS"));
    EXPECT_FALSE(FolderExists("ScreenShots"));
}

TEST(Files, NamesFromOutsideStayInTheirFolder) {
    for (const char* name : {"save 1.n5c", "a/b\\c", "..hidden", "a..b", "\xD1\xE5\xE9\xE2"})
        EXPECT_TRUE(StaysInFolder(name)) << name;
    // Refused are an empty name, a leading slash of either kind, two dots as a whole part, a colon
    // and a line feed.
    for (const char* name : {"", "/etc", "\\x", "..", "a/../b", "a\\..", "c:x", "a\nb"})
        EXPECT_FALSE(StaysInFolder(name)) << name;
    // The length is given because the text would otherwise end at its zero.
    EXPECT_FALSE(StaysInFolder(std::string_view("a\0b", 3)));
}
