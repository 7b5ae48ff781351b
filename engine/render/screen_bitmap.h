#pragma once

#include "platform/types.h"

#include <span>

// BMP files of 24 bits a pixel, for screenshots and the frames of films.

struct BitmapInfo {
    DWORD size = 40; // of this header
    LONG width = 0;
    LONG height = 0;
    WORD planes = 1;
    WORD bitCount = 24;
    DWORD compression = 0;
    DWORD imageSize = 0; // bytes, rows padded to four
    LONG pixelsPerMetreX = 0;
    LONG pixelsPerMetreY = 0;
    DWORD coloursUsed = 0;
    DWORD coloursImportant = 0;
};
static_assert(sizeof(BitmapInfo) == 40);

// A picture in memory: words 0xAARRGGBB, the top row first.
struct ScreenPicture {
    LONG width = 0;
    LONG height = 0;
    std::span<const DWORD> pixels;
};

void SaveScreenBitmap(const char* path); // the picture presented last
BitmapInfo BitmapInfoFor(const ScreenPicture& picture);
int WriteBitmapFile(const char* path, const BitmapInfo& header, const ScreenPicture& picture); // 1 or -1
