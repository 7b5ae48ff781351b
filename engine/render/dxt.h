#pragma once

#include "engine/render/texture_image.h"

// The DXT1 to DXT5 block formats, without the device. The encoder's choices are fixed to the last bit:
// textures that were compressed here come out the same everywhere.

// Makes blocks of all levels of a 32-bit image. False, and the image unchanged, when `code` is no DXT format.
bool DxtCompressImage(TextureImage& image, std::uint32_t code);

// Makes 32-bit pixels (ImageARGB32) of the blocks. DXT2 and DXT4 give what DXT3 and DXT5 give.
bool DxtDecompressImage(TextureImage& image, std::uint32_t code);
