/*
 * Builds whole TGA and BMP files in memory from one mip level of an image. Both writers convert
 * their own copy of the image, so the caller's keeps its format, and let TakeLevel() fetch the
 * rows. The header fields follow in the order and widths of the file format.
 */
#include "Utils/OLTextureCompresser/picture_writer.h"

namespace {

void ToolPutByte(std::string& file, std::uint32_t value) { file += static_cast<char>(value & 0xFF); }

// The low byte goes first, as both formats want, whatever the machine's own order: 0x0118 becomes
// 18 01.
void ToolPutWord16(std::string& file, std::uint32_t value) {
    ToolPutByte(file, value);
    ToolPutByte(file, value >> 8);
}

void PutWord32(std::string& file, std::uint32_t value) {
    ToolPutWord16(file, value);
    ToolPutWord16(file, value >> 16);
}

struct Level {
    std::uint32_t width, height;
    std::size_t pitch;
    std::string rows; // bottom row first
};

Level TakeLevel(const TextureImage& image, std::uint32_t number, std::size_t rowAlignment) {
    Level level = {image.width, image.height, 0, ""};
    ImageLevelOffset(image.code, number, level.width, level.height);
    const std::size_t rowBytes = std::size_t(level.width) * ImageBlockBytes(image.code);
    // Rounds up to a multiple of the alignment: a row of 9 bytes takes 12 with an alignment of 4,
    // and stays at 9 with 1.
    level.pitch = (rowBytes + rowAlignment - 1) / rowAlignment * rowAlignment;
    level.rows.resize(level.pitch * level.height);
    image.CopyLevelRows(number, level.rows.data(), level.pitch);
    return level;
}

} // namespace

std::string TgaFileOf(TextureImage image, std::uint32_t number) {
    image.Convert(ImageARGB32);
    const Level level = TakeLevel(image, number, 1);
    std::string file;
    ToolPutWord16(file, 0); // no name, no colour map
    ToolPutByte(file, 2);   // true colour, not compressed
    ToolPutWord16(file, 0);
    ToolPutWord16(file, 0);
    ToolPutByte(file, 0);
    PutWord32(file, 0); // origin
    ToolPutWord16(file, level.width);
    ToolPutWord16(file, level.height);
    ToolPutByte(file, 32);
    ToolPutByte(file, 0x28); // eight bits of alpha, top row first
    // The rows lie bottom first, so the last one goes out first. Counting down to 1 keeps the
    // unsigned row from passing below 0.
    for (std::size_t row = level.height; row > 0; --row)
        file.append(level.rows, (row - 1) * level.pitch, level.pitch);
    return file;
}

std::string BmpFileOf(TextureImage image, std::uint32_t number) {
    image.Convert(ImageRGB24);
    // BMP wants rows filled up to four bytes and the bottom one first, so they can follow the
    // header unchanged.
    const Level level = TakeLevel(image, number, 4);
    constexpr std::uint32_t pixelsPerMetre = 2800;
    std::string file = "BM";
    PutWord32(file, static_cast<std::uint32_t>(level.rows.size()) + 56);
    PutWord32(file, 0);
    PutWord32(file, 54); // where the pixels begin
    PutWord32(file, 40); // size of the header from here on
    PutWord32(file, level.width);
    PutWord32(file, level.height);
    ToolPutWord16(file, 1);
    ToolPutWord16(file, 24);
    PutWord32(file, 0); // not compressed
    PutWord32(file, 0);
    PutWord32(file, pixelsPerMetre);
    PutWord32(file, pixelsPerMetre);
    PutWord32(file, 0);
    PutWord32(file, 0);
    return file + level.rows;
}
