#pragma once

#include <cstdint>

// Texture formats have two numbers in the engine: a bit, which the device layer combines to masks of what
// the machine supports, and a code, which says how an image lies in memory.

enum TextureFormatBit : std::uint32_t {
    TextureR8G8B8 = 1,
    TextureA8R8G8B8 = 2,
    TextureR5G6B5 = 4,
    TextureA4R4G4B4 = 8,
    TextureDXT1 = 16,
    TextureDXT2 = 32,
    TextureDXT3 = 64,
    TextureDXT4 = 128,
    TextureDXT5 = 256,
    TextureV8U8 = 512,
    TextureA8 = 1024,
    TextureL6V5U5 = 2048,
    TextureL8 = 4096,
};

// A code's bytes, most significant first: format id, block height, block width, bytes in a block. Formats
// that are not made of blocks have blocks of one pixel. Pixels are little-endian.
enum ImageCode : std::uint32_t {
    ImageNone = 0,
    ImageWork = 0x01010104,  // bytes blue, green, red, alpha: what conversions go through
    ImageRGB24 = 0x02010103, // bytes blue, green, red
    ImageARGB32 = 0x03010104,
    ImageRGB565 = 0x04010102,
    ImageARGB4444 = 0x05010102,
    ImageDXT1 = 0x06040408,
    ImageDXT2 = 0x07040410,
    ImageDXT3 = 0x08040410,
    ImageDXT4 = 0x09040410,
    ImageDXT5 = 0x0A040410,
    ImageV8U8 = 0x0B010102, // low byte U, high byte V
    ImageA8 = 0x0C010101,
};

constexpr std::uint32_t ImageFormatId(std::uint32_t code) { return code >> 24; }
constexpr std::uint32_t ImageBlockHeight(std::uint32_t code) { return (code >> 16) & 0xFF; }
constexpr std::uint32_t ImageBlockWidth(std::uint32_t code) { return (code >> 8) & 0xFF; }
constexpr std::uint32_t ImageBlockBytes(std::uint32_t code) { return code & 0xFF; }

// The format bit of a texture whose image has this code; 0 when textures have no such format.
constexpr std::uint32_t FormatBitOfImage(std::uint32_t code) {
    const std::uint32_t id = ImageFormatId(code);
    return id == 1 ? std::uint32_t{TextureA8R8G8B8} : id >= 2 && id <= 12 ? 1u << (id - 2) : 0;
}

// The code of an image whose texture has this format bit; ImageNone when images have no such format.
constexpr std::uint32_t ImageCodeOfFormat(std::uint32_t formatBit) {
    switch (formatBit) {
    case TextureR8G8B8:
        return ImageRGB24;
    case TextureA8R8G8B8:
        return ImageARGB32;
    case TextureR5G6B5:
        return ImageRGB565;
    case TextureA4R4G4B4:
        return ImageARGB4444;
    case TextureDXT1:
        return ImageDXT1;
    case TextureDXT2:
        return ImageDXT2;
    case TextureDXT3:
        return ImageDXT3;
    case TextureDXT4:
        return ImageDXT4;
    case TextureDXT5:
        return ImageDXT5;
    case TextureV8U8:
        return ImageV8U8;
    case TextureA8:
        return ImageA8;
    default:
        return ImageNone;
    }
}
