#pragma once

#include "engine/render/texture_image.h"
#include "platform/bytes.h"

// The readers of the picture files. Each fills an empty image with the picture, bottom row first, or returns
// false. A file that is damaged, or that is shorter than the picture it promises, is refused.

bool ReadBmpImage(ByteReader file, TextureImage& image);  // not run-length encoded
bool ReadTgaImage(ByteReader file, TextureImage& image);  // not run-length encoded
bool ReadTxbImage(ByteReader file, TextureImage& image);  // the engine's own, with all levels
bool ReadJpegImage(ByteReader file, TextureImage& image); // baseline, grey or in colour
