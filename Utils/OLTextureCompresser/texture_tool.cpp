/*
 * Decides by the size of the video memory whether textures must shrink, then replaces each file of
 * a list by one of its own mip levels. TextureToolMain() checks the memory before the arguments,
 * so a card with enough of it needs no list. Compress() takes the entries in order and stops at
 * the first that fails; files before that one stay rewritten. Failures go through Fail(), which
 * keeps the message on screen until a key is pressed and gives the exit code.
 */
#include "Utils/OLTextureCompresser/texture_tool.h"

#include "engine/render/load_log.h"
#include "engine/render/texture_image.h"
#include "platform/files.h"
#include "platform/graphics.h"
#include "Utils/OLTextureCompresser/console.h"
#include "Utils/OLTextureCompresser/picture_writer.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <sstream>

namespace {

constexpr unsigned EnoughMegabytes = 200;

struct TextureListEntry {
    std::string path;
    int width, height;
};

void ToolLogSink(std::string_view text) { AppendToFile(".\\output.log", text); }

// Nothing for a card that doesn't tell, and for what is no whole number.
std::optional<unsigned> VideoMegabytes() {
    // The variable goes before the measurement. A given 0 is a valid number, while a measured 0
    // means unknown.
    if (const char* given = std::getenv("VIDEO_MEMORY_MB")) {
        unsigned megabytes = 0;
        const char* const end = given + std::strlen(given);
        const auto [read, error] = std::from_chars(given, end, megabytes);
        // The whole text must be digits: "128" gives 128, but "128MB" stops at the M, short of the
        // end, and gives nothing.
        return error == std::errc() && read == end ? std::optional(megabytes) : std::nullopt;
    }
    const unsigned measured = MeasureVideoMegabytes();
    return measured > 0 ? std::optional(measured) : std::nullopt;
}

// Compares from the last letter backwards. Only the path's letters are lowered, so the extension
// must be passed in lower case: "HULL.TGA" ends with ".tga".
bool EndsWith(const std::string& path, std::string_view extension) {
    return path.size() >= extension.size() &&
           std::equal(extension.rbegin(), extension.rend(), path.rbegin(), [](char expected, char letter) {
               return expected == (letter >= 'A' && letter <= 'Z' ? letter - 'A' + 'a' : letter);
           });
}

// The first line that is no entry ends the list.
std::vector<TextureListEntry> ReadList(const std::string& text) {
    std::vector<TextureListEntry> entries;
    std::istringstream list(text);
    // The path ends at the first blank, so a file name can't contain one. An entry with a zero
    // size is skipped, but the list goes on after it.
    for (TextureListEntry entry; list >> entry.width >> entry.height >> entry.path;)
        if (entry.width && entry.height)
            entries.push_back(entry);
    return entries;
}

int Fail(TextureToolExit code, const std::string& message) {
    std::printf("%s\nPress any key to exit...", message.c_str());
    WaitForKey();
    return code;
}

// The mip level that has the wanted width or, before it comes to that, height; -1 when halving passes by.
int FindLevel(std::uint32_t width, std::uint32_t height, const TextureListEntry& wanted) {
    // A negative size becomes a huge number that halving never meets.
    const auto wantedWidth = static_cast<std::uint32_t>(wanted.width);
    const auto wantedHeight = static_cast<std::uint32_t>(wanted.height);
    int level = 0;
    // One matching side is enough. For 1024x512 and a wanted 256x256 the first halving gives
    // 512x256, whose height fits: level 1. For 1024x1024 and a wanted 300x300 both sides run down
    // to 0, which gives -1.
    while (width != wantedWidth && height != wantedHeight && width && height) {
        width >>= 1;
        height >>= 1;
        ++level;
    }
    return width && height ? level : -1;
}

bool Shrink(TextureImage& image, const TextureListEntry& entry, bool isTga) {
    const int found = FindLevel(image.width, image.height, entry);
    if (found < 0) {
        LogText("[COMPRESS TEXTURE] Left as it is: no such size\n");
        return true;
    }
    const auto level = static_cast<std::uint32_t>(found);
    // The chain counts the full size as its first level, so level 2 needs three. Level 0 is there
    // already.
    if (level > 0 && !image.BuildMipChain(level + 1))
        return false;
    return WriteWholeFile(entry.path, isTga ? TgaFileOf(image, level) : BmpFileOf(image, level));
}

int Compress(const std::vector<TextureListEntry>& entries) {
    for (std::size_t i = 0; i < entries.size(); ++i) {
        const TextureListEntry& entry = entries[i];
        ClearConsole();
        std::printf("Compressing Textures. Please wait...%.0f%%\n",
                    100.0 * static_cast<double>(i) / static_cast<double>(entries.size()));
        const bool isTga = EndsWith(entry.path, ".tga");
        if (!isTga && !EndsWith(entry.path, ".bmp"))
            return Fail(ToolUnknownFile, "Unknown file format: " + entry.path);
        TextureImage image;
        if (!image.LoadFile(entry.path.c_str()))
            return Fail(ToolTextureFailed, "File " + entry.path + " not found");
        if (!Shrink(image, entry, isTga))
            return Fail(ToolTextureFailed, "File " + entry.path + " can not be written");
    }
    std::printf("Press any key to exit...");
    return ToolDone;
}

} // namespace

int TextureToolMain(int count, char** arguments) {
    SetLogSink(ToolLogSink);
    const std::optional<unsigned> megabytes = VideoMegabytes();
    if (!megabytes)
        return Fail(ToolMemoryUnknown,
                    "The card's memory is unknown. Set VIDEO_MEMORY_MB to a whole number of megabytes.");
    if (*megabytes >= EnoughMegabytes) {
        std::printf("VideoMemory Size = %u\nPress any key to exit...", *megabytes);
        return ToolDone;
    }
    if (count < 2)
        return Fail(ToolNoList, "Too small number arguments");
    const std::optional<std::string> list = ReadWholeFile(arguments[1]);
    return list ? Compress(ReadList(*list))
                : Fail(ToolListMissing, std::string("File ") + arguments[1] + " not found");
}
