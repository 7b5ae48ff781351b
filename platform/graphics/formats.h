#pragma once

#include "platform/graphics_types.h"

#include <epoxy/gl.h>

#include <array>
#include <cstdint>
#include <vector>

namespace graphics {

// How a format lies in memory and what OpenGL makes of it.
struct FormatFacts {
    D3DFORMAT format;
    GLenum internalFormat;
    GLenum layout, type; // of the memory; layout 0 for compressed formats
    std::uint8_t blockBytes;
    std::uint8_t blockEdge; // pixels: 4 for the DXT formats, else 1
    std::array<GLint, 4> swizzle;
    bool hasAlpha, isTexture, isTarget, isDepth;

    unsigned Blocks(unsigned pixels) const { return (pixels + blockEdge - 1) / blockEdge; }
    // Rows begin on whole words.
    unsigned RowBytes(unsigned width) const { return (Blocks(width) * blockBytes + 3u) & ~3u; }
};

const FormatFacts* FindFormat(D3DFORMAT format);

// Without S3TC in the driver, DXT textures are kept as plain pixels.
void SetCompressedTextures(bool supported);

// True when the pixels have to be converted before OpenGL takes them; Convert gives width x height words in
// the layout of ConvertedTo.
bool NeedsConversion(const FormatFacts& format);
const FormatFacts& ConvertedTo(const FormatFacts& format);
std::vector<std::uint32_t> Convert(const FormatFacts& format, const std::uint8_t* memory, unsigned pitch,
                                   unsigned width, unsigned height);

} // namespace graphics
