#pragma once

#include "engine/render/texture_image.h"
#include "platform/graphics.h"

// Image files become textures here, in the format that the calling thread asked for.

// ---- What a thread wants its textures to be. New threads begin with the main thread's settings.

enum ThreadTextureOption : std::uint32_t {
    TextureQuality16 = 1,     // 16 bits a pixel
    TextureQualityFull = 2,   // 24 and 32 bits stay
    TextureOneLevel = 4,      // without mip levels
    TextureFullChain = 8,     // all of them, made when the file has fewer
    TextureFileLevels = 12,   // as many as the file has
    TextureKeepDXT = 1u << 31 // compressed files stay compressed
};

struct ThreadInformation {
    std::uint32_t mipMode = TextureFileLevels;
    std::uint32_t options = TextureFileLevels | TextureQuality16;
    // What an image is converted to, by its format id.
    std::uint32_t targetCode[13] = {ImageNone,     ImageARGB4444, ImageRGB565,   ImageARGB4444, ImageRGB565,
                                    ImageARGB4444, ImageARGB4444, ImageARGB4444, ImageARGB4444, ImageARGB4444,
                                    ImageARGB4444, ImageV8U8,     ImageA8};
};

// The program's entry makes the first record after the device, and frees all at the end.
int InitThreadTextureOptions();
int FreeThreadTextureOptions();
void RegisterTextureThread();
std::uint32_t SetThreadTextureOptions(std::uint32_t options); // gives the options before
std::uint32_t GetThreadTextureOptions();
std::uint32_t GetThreadMipMode();
// The code becomes the one that the thread wants instead; gives its texture format bit.
std::uint32_t GetThreadTargetFormat(std::uint32_t& code);

// The thread has other options as long as it lives.
class TextureOptionsScope {
public:
    explicit TextureOptionsScope(std::uint32_t options)
        : before(SetThreadTextureOptions(options)) {}
    ~TextureOptionsScope() { SetThreadTextureOptions(before); }
    TextureOptionsScope(const TextureOptionsScope&) = delete;
    TextureOptionsScope& operator=(const TextureOptionsScope&) = delete;

private:
    const std::uint32_t before;
};

// ---- Loading. All give null on failure; the load log says why. DevReleaseTexture releases them.
//
// `code` is an ImageCode; 0 keeps the file's. The thread's settings come after it: they decide what the
// texture of that code is. `mips` counts levels: 0 makes the full chain, bit 31 lets them fade away.

IDirect3DTexture9* LoadTextureFile(const char* path);
IDirect3DTexture9* LoadTextureFileAs(const char* path, std::uint32_t code, std::uint32_t mips);
IDirect3DTexture9* LoadTextureFileEx(const char* path, std::uint32_t flipFlags, std::uint32_t code,
                                     std::uint32_t mips);

// What a texture shows, in memory, also of DDS files: 32 bits a pixel, one level, the bottom row first.
// Longer sides are made shorter.
bool LoadPixels(const char* path, TextureImage& image, std::uint32_t longest = ~0u);

// The image is converted on the way and keeps what it became.
IDirect3DTexture9* MakeTextureFromImage(TextureImage& image, std::uint32_t flipFlags);
IDirect3DTexture9* CreateTextureFromImage(TextureImage& image, std::uint32_t flipFlags, std::uint32_t code,
                                          std::uint32_t mips);
