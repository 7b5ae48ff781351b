#pragma once

#include "engine/render/texture_format.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// A picture in memory, between its file and its texture.
//
// `pixels` holds all mip levels, each directly after the one before, in one of the formats of
// texture_format.h. Rows follow each other without padding. Pictures from files have their bottom row first,
// whatever order the file has.
//
// Operations return false when they can't be done; the image is then as it was before.
struct TextureImage {
    std::vector<std::uint8_t> pixels;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t mipCount = 0;
    std::uint32_t code = ImageNone;
    std::string path; // the file it came from, or was meant to come from

    // Files. The extension chooses the reader. A file that can't be read leaves the image empty and a reason
    // in the load log. DDS files are refused here: the device makes a texture of them without an image. Who
    // needs their pixels calls LoadPixels.
    void Init(const char* name);
    void Clear();
    bool LoadFile(const char* path);
    bool Read(std::string_view file, const char* path);

    // Takes over a picture (move it in to spare the copy), unless it claims more levels than it can have.
    bool Assign(TextureImage source);

    // Formats and orientation. Flip flags: 1 mirrors every row, 2 turns the order of the rows around.
    bool Convert(std::uint32_t newCode);
    bool ConvertFlipped(std::uint32_t flipFlags);

    // Mip chains made from level 0; 0 asks for the full chain. The fading one grows transparent with every
    // level and always ends invisible.
    bool BuildMipChain(std::uint32_t levels);
    bool BuildFadingMipChain(std::uint32_t levels);

    // Copies a level's rows (rows of blocks for DXT) to a place with its own distance between rows.
    // Gives the length of a row in bytes.
    std::size_t CopyLevelRows(std::uint32_t level, void* destination, std::size_t pitch) const;
};

enum ImageFileType { ImageFileBMP, ImageFileTGA, ImageFileJPEG, ImageFileTXB, ImageFileDDS, ImageFileOther };

ImageFileType GetImageFileType(const char* path);

// Bytes of a chain of levels. A side that was halved to nothing has no blocks.
std::size_t ImageDataSize(std::uint32_t code, std::uint32_t levels, std::uint32_t width,
                          std::uint32_t height);

// Bytes before a level; the sides become that level's.
std::size_t ImageLevelOffset(std::uint32_t code, std::uint32_t level, std::uint32_t& width,
                             std::uint32_t& height);

// A full chain ends where the first side reaches 1.
std::uint32_t FullMipCount(std::uint32_t width, std::uint32_t height);
