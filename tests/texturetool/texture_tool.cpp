/*
 * Runs the texture tool as a separate process and judges it by its exit code, its whole output and
 * the textures it leaves behind. RunTool writes the list and collects what the tool prints,
 * Quarters makes the pixels that go into the test images, and Look reads a result back through the
 * engine's own loader. Files lie in the current folder, under names that the tests share.
 */
#include "engine/render/load_log.h"
#include "engine/render/texture_image.h"
#include "platform/files.h"
#include "tests/render/image_files.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <sys/wait.h>

namespace {

struct Outcome {
    int code;
    std::string output;
};

Outcome RunTool(const std::string& videoMemory, const std::string& list,
                const std::string& argument = "list.txt") {
    WriteWholeFile("list.txt", list);
    // The argument stands without quotes, so an empty one disappears and the tool gets none at
    // all. Input comes from /dev/null, so that the tool's closing request for a key meets the end
    // of its input instead of stopping the test.
    const std::string command =
        "VIDEO_MEMORY_MB='" + videoMemory + "' '" TEXTURE_TOOL "' " + argument + " < /dev/null > output.txt";
    const int status = std::system(command.c_str());
    // A tool that was ended by a signal gives -1, which no exit code can equal. A missing output
    // file counts as empty output.
    return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, ReadWholeFile("output.txt").value_or("")};
}

// Squares of this size in the four colours.
std::string Quarters(std::uint32_t size, int bits, std::size_t padding) {
    // With size 3 and 24 bits a row has six pixels, or 18 bytes; a padding of 2 makes it 20, a
    // multiple of four as BMP files want it.
    std::string rows;
    for (std::uint32_t y = 0; y < 2 * size; ++y)
        rows +=
            Pixels(std::string(size, y < size ? 'B' : 'R') + std::string(size, y < size ? 'W' : 'G'), bits) +
            std::string(padding, '\0');
    return rows;
}

// Width, height and the corners, as the engine reads the file.
std::string Look(const char* path) {
    TextureImage image;
    return image.LoadFile(path)
               ? std::to_string(image.width) + "x" + std::to_string(image.height) + " " + Corners(image)
               : "unreadable";
}

class TextureTool : public testing::Test {
protected:
    void SetUp() override {
        SetLogSink([](std::string_view) {});
    }
    void TearDown() override { SetLogSink(nullptr); }
};

TEST_F(TextureTool, ShrinksAListOfTextures) {
    CreateFolder("textures");
    // Three pixels wide after one halving: rows of a BMP file are padded.
    WriteWholeFile("textures/a.bmp", BmpFile(6, 6, 24, "", Quarters(3, 24, 2)));
    WriteWholeFile("textures/b.tga", TgaFile(2, 16, 16, 32, 0, "", Quarters(8, 32, 0)));
    WriteWholeFile("textures/same.tga", TgaFile(2, 4, 4, 24, 0, "", Quarters(2, 24, 0)));
    WriteWholeFile("textures/height.tga", TgaFile(2, 8, 8, 24, 0, "", Quarters(4, 24, 0)));
    WriteWholeFile("textures/never.tga", TgaFile(2, 8, 8, 24, 0, "", Quarters(4, 24, 0)));
    WriteWholeFile("textures/after.tga", TgaFile(2, 8, 8, 24, 0, "", Quarters(4, 24, 0)));
    // Each entry is width, height and path, with any white space between them. Backslashes and
    // capitals still lead to a.bmp, and the entry with a zero is passed over, though its file is
    // missing. Halving takes 8x8 to 4x4 and 2x2, so 4x8 and 3x3 are never met and those files keep
    // their size. The "x" ends the list: after.tga stays 8x8 in spite of the good entry behind it.
    // Five entries remain, hence steps of 20 per cent.
    const Outcome run =
        RunTool("199", "3 3 textures\\a.BMP\r\n4 4 textures\\b.tga\r\n0 4 textures\\none.tga\r\n"
                       "4 4 textures/same.tga 4 8 textures/height.tga 3 3 textures/never.tga\n"
                       "4 x textures/after.tga\n4 4 textures/after.tga\n");
    EXPECT_EQ(run.code, 0);
    EXPECT_EQ(run.output, "Compressing Textures. Please wait...0%\nCompressing Textures. Please wait...20%\n"
                          "Compressing Textures. Please wait...40%\nCompressing Textures. Please wait...60%\n"
                          "Compressing Textures. Please wait...80%\nPress any key to exit...");
    EXPECT_EQ(Look("textures/a.bmp"), "3x3 RGBW");
    EXPECT_EQ(Look("textures/b.tga"), "4x4 RGBW");
    EXPECT_EQ(Look("textures/same.tga"), "4x4 RGBW");
    EXPECT_EQ(Look("textures/height.tga"), "8x8 RGBW");
    EXPECT_EQ(Look("textures/never.tga"), "8x8 RGBW");
    EXPECT_EQ(Look("textures/after.tga"), "8x8 RGBW");
}

TEST_F(TextureTool, SaysWhyItStops) {
    const std::string texture = TgaFile(2, 4, 4, 32, 0, "", Quarters(2, 32, 0));
    // In the last two cases a good entry follows the bad one. As t.tga must stay as it was, the
    // tool has to stop at the first failure and not go on to the next entry.
    const struct {
        const char *videoMemory, *list, *argument;
        int code;
        const char* output;
    } cases[] = {
        {"many", "2 2 t.tga", "list.txt", 253,
         "The card's memory is unknown. Set VIDEO_MEMORY_MB to a whole number of megabytes.\n"},
        {"200", "2 2 t.tga", "list.txt", 0, "VideoMemory Size = 200\n"},
        {"199", "", "", 255, "Too small number arguments\n"},
        {"199", "", "nolist.txt", 254, "File nolist.txt not found\n"},
        {"199", "2 2 none.tga 2 2 t.tga", "list.txt", 251,
         "Compressing Textures. Please wait...0%\nFile none.tga not found\n"},
        {"199", "2 2 t.txb 2 2 t.tga", "list.txt", 250,
         "Compressing Textures. Please wait...0%\nUnknown file format: t.txb\n"},
    };
    for (const auto& [videoMemory, list, argument, code, output] : cases) {
        // Written anew for each case, so that one which wrongly shrinks it doesn't make the later
        // ones fail too.
        WriteWholeFile("t.tga", texture);
        const Outcome run = RunTool(videoMemory, list, argument);
        EXPECT_EQ(run.code, code) << output;
        EXPECT_EQ(run.output, std::string(output) + "Press any key to exit...");
        EXPECT_EQ(ReadWholeFile("t.tga"), texture) << output;
    }
}

} // namespace
