#pragma once

#include "engine/render/texture_image.h"

#include <string>

// One level of an image as a file of its own.
std::string TgaFileOf(TextureImage image, std::uint32_t level); // with alpha, top row first
std::string BmpFileOf(TextureImage image, std::uint32_t level);
