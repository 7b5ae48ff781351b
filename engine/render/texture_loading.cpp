#include "engine/render/texture_loading.h"

#include "engine/render/device.h"
#include "engine/render/load_log.h"
#include "platform/files.h"

#include <algorithm>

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

IDirect3DTexture9* MakeTextureFromImage(TextureImage& image, std::uint32_t flipFlags) {
    std::uint32_t code = image.code;
    const std::uint32_t formatBit = GetThreadTargetFormat(code);
    if (code != image.code && !image.Convert(code))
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
