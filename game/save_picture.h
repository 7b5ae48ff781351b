#pragma once

#include "platform/graphics.h"

#include <string>

// Saved games carry a picture of their moment.
constexpr UINT SavePictureSize = 128; // pixels, in both directions

// As it lies in the file. The texture is a render target, of this size and with 32 bits a pixel.
std::string ReadSavePicture(IDirect3DTexture9* texture);

// Copies it into a texture of this size with 32 bits a pixel. False, and an unchanged texture, for a file
// that has none.
bool GetSaveScreenshot(const std::string& file, IDirect3DTexture9* texture);
