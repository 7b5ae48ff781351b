/*
 * Keeps what each supported Direct3D format means to OpenGL in one constant table, and converts
 * pixels that the driver cannot take as they lie. A caller looks up the facts with FindFormat and
 * asks NeedsConversion; if that is true, Convert gives the words and ConvertedTo the facts to
 * upload them with. SetCompressedTextures sets the one piece of state, shared by the whole
 * process, so it has to run before these questions are asked.
 */
#include "platform/graphics/formats.h"

#include "platform/graphics/dxt.h"

#include <algorithm>

namespace graphics {
namespace {

// Each swizzle names what a shader reads as red, green, blue and alpha. Constants stand in for
// channels that the format lacks or whose bits mean nothing, such as the X of X8R8G8B8.
constexpr std::array<GLint, 4> asStored = {GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA};
constexpr std::array<GLint, 4> opaque = {GL_RED, GL_GREEN, GL_BLUE, GL_ONE};
constexpr std::array<GLint, 4> grey = {GL_RED, GL_RED, GL_RED, GL_ONE};
constexpr std::array<GLint, 4> alphaOnly = {GL_ZERO, GL_ZERO, GL_ZERO, GL_RED};
constexpr std::array<GLint, 4> redOnly = {GL_RED, GL_ONE, GL_ONE, GL_ONE};
constexpr std::array<GLint, 4> slope = {GL_RED, GL_GREEN, GL_ONE, GL_ONE};

constexpr GLenum dxt1 = GL_COMPRESSED_RGBA_S3TC_DXT1_EXT;
constexpr GLenum dxt3 = GL_COMPRESSED_RGBA_S3TC_DXT3_EXT;
constexpr GLenum dxt5 = GL_COMPRESSED_RGBA_S3TC_DXT5_EXT;

// R8G8B8 exists in memory only: no hardware has it, and callers know the way round. A4R4G4B4, which fonts
// have, takes more room on the card: software renderers never keep their code for reading it.
constexpr FormatFacts table[] = {
    // format, internal, layout, type, bytes, edge, swizzle, alpha, texture, target, depth
    {D3DFMT_A8R8G8B8, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, 4, 1, asStored, true, true, true,
     false},
    {D3DFMT_X8R8G8B8, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, 4, 1, opaque, false, true, true, false},
    {D3DFMT_R5G6B5, GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, 2, 1, opaque, false, true, true, false},
    {D3DFMT_A1R5G5B5, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, 2, 1, asStored, true, true, false,
     false},
    {D3DFMT_A4R4G4B4, GL_RGBA8, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, 2, 1, asStored, true, true, false,
     false},
    {D3DFMT_A8, GL_R8, GL_RED, GL_UNSIGNED_BYTE, 1, 1, alphaOnly, true, true, false, false},
    {D3DFMT_L8, GL_R8, GL_RED, GL_UNSIGNED_BYTE, 1, 1, grey, false, true, false, false},
    {D3DFMT_V8U8, GL_RG8_SNORM, GL_RG, GL_BYTE, 2, 1, slope, false, true, false, false},
    {D3DFMT_L6V5U5, GL_RGBA8_SNORM, GL_RGBA, GL_BYTE, 2, 1, opaque, false, true, false, false},
    {D3DFMT_R32F, GL_R32F, GL_RED, GL_FLOAT, 4, 1, redOnly, false, true, true, false},
    {D3DFMT_DXT1, dxt1, 0, 0, 8, 4, asStored, true, true, false, false},
    {D3DFMT_DXT2, dxt3, 0, 0, 16, 4, asStored, true, true, false, false},
    {D3DFMT_DXT3, dxt3, 0, 0, 16, 4, asStored, true, true, false, false},
    {D3DFMT_DXT4, dxt5, 0, 0, 16, 4, asStored, true, true, false, false},
    {D3DFMT_DXT5, dxt5, 0, 0, 16, 4, asStored, true, true, false, false},
    {D3DFMT_R8G8B8, 0, 0, 0, 3, 1, opaque, false, false, false, false},
    {D3DFMT_D24S8, GL_DEPTH24_STENCIL8, 0, 0, 4, 1, asStored, false, false, false, true},
    {D3DFMT_D24X8, GL_DEPTH24_STENCIL8, 0, 0, 4, 1, asStored, false, false, false, true},
    {D3DFMT_D16, GL_DEPTH_COMPONENT16, 0, 0, 2, 1, asStored, false, false, false, true},
};

bool compressedTextures = true;

// DXT2 and DXT4 differ from DXT3 and DXT5 in the meaning of their colours, which are
// premultiplied, not in the layout of their bits. Other formats must not come here: they would
// count as 5.
int DxtKind(D3DFORMAT format) {
    switch (format) {
    case D3DFMT_DXT1:
        return 1;
    case D3DFMT_DXT2:
    case D3DFMT_DXT3:
        return 3;
    default:
        return 5;
    }
}

std::vector<std::uint32_t> ConvertDxt(const FormatFacts& format, const std::uint8_t* memory, unsigned pitch,
                                      unsigned width, unsigned height) {
    std::vector<std::uint32_t> result(std::size_t(width) * height);
    std::uint32_t pixels[16];
    for (unsigned top = 0; top < height; top += 4)
        for (unsigned left = 0; left < width; left += 4) {
            // pitch counts the bytes of a row of blocks, not of pixels: in DXT1, the block at left
            // 4, top 8 starts at 2 * pitch + 8.
            DecodeDxtBlock(DxtKind(format.format), memory + top / 4 * pitch + left / 4 * format.blockBytes,
                           pixels);
            // Blocks reach past edges that are no multiple of 4; at a width of 6, the second block
            // gives only columns 4 and 5.
            for (unsigned y = 0; y < std::min(4u, height - top); ++y)
                for (unsigned x = 0; x < std::min(4u, width - left); ++x)
                    result[std::size_t(top + y) * width + left + x] = pixels[y * 4 + x];
        }
    return result;
}

// Two signed slopes of 5 bits and a brightness of 6 become signed bytes.
std::vector<std::uint32_t> ConvertSlopes(const std::uint8_t* memory, unsigned pitch, unsigned width,
                                         unsigned height) {
    std::vector<std::uint32_t> result(std::size_t(width) * height);
    // 31 means -1 and becomes -8. -16 is held at -15, so the ends map evenly to -127 and 127. The
    // cast to an unsigned byte keeps the sign from spilling into the neighbours when shifted.
    auto signedByte = [](unsigned bits) {
        int value = int(bits) - (bits & 16 ? 32 : 0);
        return std::uint32_t(std::uint8_t(std::int8_t(std::max(value, -15) * 127 / 15)));
    };
    for (unsigned y = 0; y < height; ++y)
        for (unsigned x = 0; x < width; ++x) {
            const std::uint8_t* pixel = memory + y * pitch + x * 2;
            unsigned word = pixel[0] | pixel[1] << 8;
            // Red and green take the slopes, blue the brightness as 0 to 127, and alpha 127, which
            // is 1.0 for signed bytes.
            result[std::size_t(y) * width + x] = signedByte(word & 31) | signedByte(word >> 5 & 31) << 8 |
                                                 (word >> 10) * 127 / 63 << 16 | 127u << 24;
        }
    return result;
}

} // namespace

const FormatFacts* FindFormat(D3DFORMAT format) {
    for (const FormatFacts& facts : table)
        if (facts.format == format)
            return &facts;
    return nullptr;
}

void SetCompressedTextures(bool supported) { compressedTextures = supported; }

bool NeedsConversion(const FormatFacts& format) {
    return format.format == D3DFMT_L6V5U5 || (format.blockEdge == 4 && !compressedTextures);
}

// L6V5U5 returns itself because its entry already names the layout of the converted bytes; its
// blockBytes still tells the size in memory, 2, not the 4 of a converted pixel.
const FormatFacts& ConvertedTo(const FormatFacts& format) {
    return format.blockEdge == 4 ? *FindFormat(D3DFMT_A8R8G8B8) : format;
}

// Call it only when NeedsConversion is true: whatever is not DXT is read as L6V5U5.
std::vector<std::uint32_t> Convert(const FormatFacts& format, const std::uint8_t* memory, unsigned pitch,
                                   unsigned width, unsigned height) {
    return format.blockEdge == 4 ? ConvertDxt(format, memory, pitch, width, height)
                                 : ConvertSlopes(memory, pitch, width, height);
}

} // namespace graphics
