/*
 * Pins down the form of compiled script files and what the reader makes of them. The tests compile
 * short sources into files, compare the bytes or read single blocks back, and then cut files short
 * or build faulty ones by hand to see them refused. A file is a row of blocks, each with a mark, a
 * word count and its code, and with debug lines behind that if they were asked for.
 */
#include "engine/script/compiler.h"
#include "engine/script/exception.h"
#include "platform/files.h"

#include <gtest/gtest.h>

namespace {

// Gives the bytes of the words as they lie in memory, four for each, so 9 becomes 09 00 00 00 on a
// little-endian machine.
std::string Words(std::initializer_list<std::uint32_t> words) {
    return {reinterpret_cast<const char*>(words.begin()), words.size() * 4};
}

} // namespace

TEST(CompiledFile, HasItsFixedForm) {
    ASSERT_TRUE(CompileScriptToFile("\nf = 'a';", "plain.n5c", 0));
    // The 9 counts the words behind it. A text is 63, its length in bytes and its characters,
    // filled up with zeros to a whole word, which is why 'a' can stand here as a number.
    EXPECT_EQ(ReadWholeFile("plain.n5c"), "N5C'" + Words({9, 63, 1, 'a', 63, 1, 'f', 48, 51, 1}));

    ASSERT_TRUE(CompileScriptToFile("\nf = 'a';", "lines.n5c", CompileWithDebugLines));
    std::string name = FullPath("lines.n5c");
    EXPECT_EQ(ReadWholeFile("lines.n5c"), "N5C'" + Words({9, 63, 1, 'a', 63, 1, 'f', 48, 51, 1}) + "3DI'" +
                                              Words({static_cast<std::uint32_t>(name.size())}) + name +
                                              Words({8, 1, 1, 1, 1, 1, 1, 1, 1}));
    EXPECT_TRUE(IsCompiledScriptFile("lines.n5c"));
    EXPECT_THROW(IsCompiledScriptFile("nowhere.n5c"), N5cException);
}

TEST(CompiledFile, TakesSeveralBlocksAndGivesThemBack) {
    const char* sources[] = {"a();", "\nb();", ""};
    ASSERT_TRUE(CompileScriptToFile(sources[0], "blocks.n5c", 0));
    ASSERT_TRUE(CompileScriptToFile(sources[1], "blocks.n5c", CompileAppending | CompileWithDebugLines));
    EXPECT_THROW(CompileScriptToFile("a(", "blocks.n5c", 0), N5cParser::Exception); // and stays as it was
    // An empty source still adds a block, one that holds nothing but End, so the file has three
    // blocks and number 3 is the first that doesn't exist.
    ASSERT_TRUE(CompileScriptToFile(sources[2], "blocks.n5c", CompileAppending));
    std::string file = ReadWholeFile("blocks.n5c").value();
    for (unsigned block = 0; block < 3; ++block) {
        CompiledScript script = ReadCompiledScript(file, block);
        EXPECT_EQ(script.code, CompileScript(sources[block]).code);
        EXPECT_EQ(script.lines != nullptr, block == 1);
    }
    EXPECT_EQ(ReadCompiledScript(file, 1).lines->LineOf(0), 1);
    EXPECT_THROW(ReadCompiledScript(file, 3), N5cException);
    EXPECT_FALSE(CompileScriptToFile("a();", "no folder/blocks.n5c", 0));
}

TEST(CompiledFile, KeepsRoomForBlobs) {
    N5cBlobMap blobs;
    ASSERT_TRUE(CompileScriptToFile("a();", "blob.n5c", 0));
    ASSERT_TRUE(CompileScriptToFile("b = __alloc_blob('skip', 3); var c = __alloc_blob('picture', 10);",
                                    "blob.n5c", CompileAppending, &blobs));
    ASSERT_EQ(blobs.records.size(), 2u);
    EXPECT_EQ(blobs.records[1].name, "picture");
    EXPECT_EQ(blobs.records[1].size, 10u);
    std::string file = ReadWholeFile("blob.n5c").value();
    // The room is rounded up to whole words: 10 bytes take 12, all zero until somebody fills them.
    // PositionAt counts from the start of the file, not of the appended block.
    ASSERT_EQ(file.substr(blobs.PositionAt(1), 12), std::string(12, '\0'));
    file.replace(blobs.PositionAt(1), 10, "0123456789");
    ScriptCode code = ReadCompiledScript(file, 1).code;
    EXPECT_NE(std::string(reinterpret_cast<const char*>(code.data()), code.size() * 4).find("0123456789"),
              std::string::npos);
}

// The one cut that can't be noticed lies between the code and its lines.
TEST(CompiledFile, IsRefusedWhenCut) {
    ASSERT_TRUE(
        CompileScriptToFile("f = func (a) { if (a) return 'text'; }; foreach (t as v) f(v); on event() {}",
                            "sound.n5c", CompileWithDebugLines));
    const std::string sound = ReadWholeFile("sound.n5c").value();
    // The mark and the count take 8 bytes and each word 4, so ten words would end at byte 48. A
    // cut right there leaves a complete block that merely has no lines.
    const std::size_t codeEnd = 8 + 4 * ReadCompiledScript(sound, 0).code.size();
    for (std::size_t size = 0; size < sound.size(); ++size) {
        std::string cut = sound.substr(0, size);
        if (size == codeEnd)
            EXPECT_EQ(ReadCompiledScript(cut, 0).lines, nullptr);
        else
            EXPECT_THROW(ReadCompiledScript(cut, 0), N5cException) << size;
    }
}

TEST(CompiledFile, HoldsOnlyCodeThatCanBeSteppedThrough) {
    // Here 1 is End and 2 is a jump whose operand counts words from the start of the code. In {2,
    // 3, 1} the target 3 lies just behind the last word, and in {2, 1, 1} the target 1 is the
    // jump's own operand. The length 0xFFFFFFFF would wrap round to something small if it were
    // rounded up in 32 bits.
    struct {
        const char* what;
        std::initializer_list<std::uint32_t> code;
    } const cases[] = {
        {"no code", {}},
        {"no End", {0}},
        {"a word without meaning", {52, 1}},
        {"a word beyond the table", {65, 1}},
        {"a text longer than the code", {63, 0xFFFFFFFF, 1}},
        {"a number cut short", {64, 1}},
        {"a jump out of the code", {2, 3, 1}},
        {"a jump into an operand", {2, 1, 1}},
        {"a body without a jump before it", {34, 0, 1}},
    };
    for (const auto& [what, code] : cases) {
        std::string file = "N5C'" + Words({static_cast<std::uint32_t>(code.size())}) + Words(code);
        EXPECT_THROW(ReadCompiledScript(file, 0), N5cException) << what;
    }
    // The counterpart that must pass: five words, with a jump over position 2 to the instruction
    // at 3.
    EXPECT_NO_THROW(ReadCompiledScript("N5C'" + Words({5, 2, 3, 0, 0, 1}), 0));
}
