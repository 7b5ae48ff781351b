#include "engine/render/texture_loading.h"

#include "engine/render/device.h"
#include "engine/render/load_log.h"
#include "engine/render/texture_holder.h"
#include "platform/files.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr std::uint32_t Fading = 1u << 31; // of a count of mip levels

// Their pixels are the device's own formats already, and stay as they are.
IDirect3DTexture9* LoadDdsFile(const char* path) {
    LogText(std::string("[LOAD TEXTURE] Load: ") + path + "\n");
    IDirect3DTexture9* texture = nullptr;
    if (FAILED(D3DXCreateTextureFromFile(DevGetDevice(), path, &texture))) {
        LogText(FileExists(path) ? "[LOAD TEXTURE] Error: Bad File\n"
                                 : "[LOAD TEXTURE] Error: Can not open file\n");
        return nullptr;
    }
    DevTrackTexture(texture, path);
    return texture;
}

// The device reads them. Without an alpha of their own they hold anything in its place.
bool ReadDdsPixels(const char* path, TextureImage& image) {
    constexpr std::uint32_t topFirst = 2;
    const TextureHolder texture(LoadDdsFile(path));
    D3DSURFACE_DESC level{};
    void* bits = nullptr;
    UINT pitch = 0;
    if (!texture || FAILED(texture->GetLevelDesc(0, &level)))
        return false;
    const DWORD format = DevFormatFromD3D(level.Format); // what it doesn't know would have 32 bits a pixel
    if (DevFormatToD3D(format) != level.Format && level.Format != D3DFMT_X8R8G8B8)
        return false;
    TextureImage read{{}, level.Width, level.Height, 1, ImageCodeOfFormat(format), {}};
    read.pixels.resize(ImageDataSize(read.code, 1, read.width, read.height));
    if (read.pixels.empty() || FAILED(DevLockTexture(texture.get(), 0, bits, pitch)))
        return false;
    const std::size_t length = ImageDataSize(read.code, 1, read.width, 1);
    for (std::size_t done = 0; done < read.pixels.size(); done += length)
        std::memcpy(&read.pixels[done], static_cast<const char*>(bits) + done / length * pitch, length);
    DevUnlockTexture(texture.get(), 0);
    if (!read.Convert(ImageWork) || !read.ConvertFlipped(topFirst))
        return false;
    for (std::size_t alpha = 3; level.Format == D3DFMT_X8R8G8B8 && alpha < read.pixels.size(); alpha += 4)
        read.pixels[alpha] = 255;
    image = std::move(read);
    return true;
}

bool BuildLevels(TextureImage& image, std::uint32_t mips) {
    const std::uint32_t count = mips & ~Fading;
    if (count == 1)
        return true;
    const std::uint32_t levels = count ? count : FullMipCount(image.width, image.height);
    if (mips & Fading)
        return image.BuildFadingMipChain(levels);
    return levels == image.mipCount || image.BuildMipChain(levels);
}

std::uint32_t LevelsForThread(const TextureImage& image) {
    switch (GetThreadMipMode()) {
    case TextureOneLevel:
        return 1;
    case TextureFullChain:
        return FullMipCount(image.width, image.height);
    default:
        return image.mipCount;
    }
}

// Half as large, or less, until the device takes it.
bool FitDevice(TextureImage& image) {
    constexpr std::uint32_t largest = 8192; // pixels
    while (std::max(image.width, image.height) > largest) {
        if (image.mipCount < 2 && (!image.BuildMipChain(2) || image.mipCount < 2))
            return false;
        const std::size_t first = ImageLevelOffset(image.code, 1, image.width, image.height);
        image.pixels.erase(image.pixels.begin(), image.pixels.begin() + static_cast<std::ptrdiff_t>(first));
        --image.mipCount;
    }
    return true;
}

// To pack an image for a thread whose textures are plain would cost time, and some of its colours.
std::uint32_t WithoutUselessPacking(std::uint32_t code) {
    std::uint32_t last = code;
    GetThreadTargetFormat(last);
    return ImageBlockWidth(code) > 1 && ImageBlockWidth(last) == 1 ? last : code;
}

bool Fill(IDirect3DTexture9* texture, const TextureImage& image, std::uint32_t levels) {
    for (std::uint32_t level = 0; level < levels; ++level) {
        void* bits = nullptr;
        UINT pitch = 0;
        if (FAILED(DevLockTexture(texture, level, bits, pitch)))
            return false;
        image.CopyLevelRows(level, bits, pitch);
        DevUnlockTexture(texture, level);
    }
    return true;
}

} // namespace

bool LoadPixels(const char* path, TextureImage& image) {
    if (GetImageFileType(path) == ImageFileDDS)
        return ReadDdsPixels(path, image);
    if (!image.LoadFile(path) || !image.Convert(ImageWork))
        return false;
    image.pixels.resize(ImageDataSize(ImageWork, 1, image.width, image.height));
    image.mipCount = 1;
    return true;
}

IDirect3DTexture9* MakeTextureFromImage(TextureImage& image, std::uint32_t flipFlags) {
    std::uint32_t code = image.code;
    const std::uint32_t formatBit = GetThreadTargetFormat(code);
    if ((code != image.code && !image.Convert(code)) || !FitDevice(image))
        return nullptr;
    std::uint32_t levels = LevelsForThread(image);
    if (image.mipCount < levels && !image.BuildMipChain(levels))
        return nullptr;
    if (!image.ConvertFlipped(flipFlags))
        return nullptr;

    IDirect3DTexture9* texture = nullptr;
    const char* name = image.path.c_str();
    if (FAILED(DevCreateTexture(image.width, image.height, levels, formatBit, texture, 0, name))) {
        levels = 1;
        if (FAILED(DevCreateTexture(image.width, image.height, levels, formatBit, texture, 0, name)))
            return nullptr;
    }
    if (!Fill(texture, image, levels))
        DevReleaseTexture(texture);
    return texture;
}

IDirect3DTexture9* CreateTextureFromImage(TextureImage& image, std::uint32_t flipFlags, std::uint32_t code,
                                          std::uint32_t mips) {
    code = WithoutUselessPacking(code);
    if (code && code != image.code && !image.Convert(code))
        return nullptr;
    return BuildLevels(image, mips) ? MakeTextureFromImage(image, flipFlags) : nullptr;
}

IDirect3DTexture9* LoadTextureFileEx(const char* path, std::uint32_t flipFlags, std::uint32_t code,
                                     std::uint32_t mips) {
    if (GetImageFileType(path) == ImageFileDDS)
        return LoadDdsFile(path);
    TextureImage image;
    return image.LoadFile(path) ? CreateTextureFromImage(image, flipFlags, code, mips) : nullptr;
}

IDirect3DTexture9* LoadTextureFile(const char* path) { return LoadTextureFileEx(path, 0, 0, 1); }

IDirect3DTexture9* LoadTextureFileAs(const char* path, std::uint32_t code, std::uint32_t mips) {
    return LoadTextureFileEx(path, 0, code, mips);
}
