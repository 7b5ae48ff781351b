/*
 * Makes device textures from picture files, or reads their pixels into memory. A DDS file goes
 * straight to the device, so flip flags, code and mips don't affect it. Other files become a
 * TextureImage, which is converted, given its mip levels, fitted to the calling thread's settings
 * and the device, flipped, and copied into a texture level by level. LoadPixels goes the other way
 * for DDS: it has the device load the file and copies the pixels back.
 */
#include "engine/render/texture_loading.h"

#include "engine/render/device.h"
#include "engine/render/load_log.h"
#include "engine/render/texture_holder.h"
#include "platform/files.h"

#include <algorithm>
#include <cstring>

namespace {

// The top bit asks for a fading chain; the other bits are the count, where 0 means a full chain.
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

// What textures of files may be made of, and images aren't: as ImageWork.
struct PixelReader {
    D3DFORMAT format;
    // The distance from one pixel to the next. `read` gives alpha in the top byte and blue in the
    // lowest, which little-endian memory holds in the byte order of ImageWork.
    std::size_t bytes;
    std::uint32_t (*read)(const char* pixel);
};

template <class T>
T ReadAs(const char* pixel) {
    T value;
    // Copying the bytes works at any alignment, which a cast of the pointer would not.
    std::memcpy(&value, pixel, sizeof value);
    return value;
}

// `light` must be at most 255. The product repeats it in three bytes: 0x80 gives 0xFF808080.
constexpr std::uint32_t MakeGrey(std::uint32_t light) { return 0xFF000000 | light * 0x10101; }

constexpr PixelReader OtherFormats[] = {
    // without an alpha there is anything in its place
    {D3DFMT_X8R8G8B8, 4, [](const char* pixel) { return ReadAs<std::uint32_t>(pixel) | 0xFF000000; }},
    {D3DFMT_A1R5G5B5, 2,
     [](const char* pixel) {
         const std::uint32_t all = ReadAs<std::uint16_t>(pixel);
         // Stretches 5 bits to 8: 31 becomes 255, and 16 becomes 131.
         const auto channel = [all](int from) { return (all >> from & 31) * 255 / 31; };
         return (all >> 15) * 0xFF000000 | channel(10) << 16 | channel(5) << 8 | channel(0);
     }},
    {D3DFMT_L8, 1, [](const char* pixel) { return MakeGrey(ReadAs<std::uint8_t>(pixel)); }},
    {D3DFMT_R32F, 4,
     [](const char* pixel) {
         const float light = ReadAs<float>(pixel);
         // Values are held between 0 and 1 before the conversion, and 0.5 becomes 128. A NaN fails
         // the comparison and gives 0.
         return MakeGrey(light > 0 ? static_cast<std::uint32_t>(std::min(light, 1.0f) * 255 + 0.5f) : 0);
     }},
};

// The device reads them.
bool ReadDdsPixels(const char* path, TextureImage& image) {
    // The flip flag that turns the order of rows around: DDS pictures have their top row first,
    // images their bottom row.
    constexpr std::uint32_t topFirst = 2;
    const TextureHolder texture(LoadDdsFile(path));
    D3DSURFACE_DESC level{};
    void* bits = nullptr;
    UINT pitch = 0;
    if (!texture || FAILED(texture->GetLevelDesc(0, &level)))
        return false;
    const PixelReader* const other = std::ranges::find(OtherFormats, level.Format, &PixelReader::format);
    const bool isOther = other != std::end(OtherFormats);
    const DWORD format = DevFormatFromD3D(level.Format); // what it doesn't know would have 32 bits a pixel
    // An unknown format doesn't survive the way there and back, and is refused here.
    if (!isOther && DevFormatToD3D(format) != level.Format)
        return false;
    // Filled apart from `image`, which stays as it was on failure. A format that has a bit but no
    // image code, such as L6V5U5, gives ImageNone; its size is 0, so the test for empty pixels
    // refuses it.
    TextureImage read{{}, level.Width, level.Height, 1, isOther ? ImageWork : ImageCodeOfFormat(format), {}};
    read.pixels.resize(ImageDataSize(read.code, 1, read.width, read.height));
    if (read.pixels.empty() || FAILED(DevLockTexture(texture.get(), 0, bits, pitch)))
        return false;
    // The size of an image one pixel high is that of one row, or of one row of blocks for DXT.
    const std::size_t length = ImageDataSize(read.code, 1, read.width, 1);
    const char* row = static_cast<const char*>(bits);
    // The image's rows lie close together, while the device's are `pitch` bytes apart.
    for (std::size_t done = 0; done < read.pixels.size(); done += length, row += pitch) {
        if (!isOther)
            std::memcpy(&read.pixels[done], row, length);
        for (std::size_t x = 0; isOther && x < read.width; ++x) {
            const std::uint32_t pixel = other->read(row + x * other->bytes);
            std::memcpy(&read.pixels[done + x * sizeof pixel], &pixel, sizeof pixel);
        }
    }
    DevUnlockTexture(texture.get(), 0);
    if (!read.Convert(ImageWork) || !read.ConvertFlipped(topFirst))
        return false;
    image = std::move(read);
    return true;
}

// So many times that they fit. Each pixel is the middle of those that it stands for.
void ShortenSides(TextureImage& image, std::uint32_t longest) {
    // Rounds up, so the result fits: with a longest side of 256, 1000x300 is divided by 4 and 2
    // and becomes 250x150. The image must be one level of ImageWork, and neither its sides nor
    // `longest` may be 0.
    const std::uint32_t across = (image.width - 1) / longest + 1, up = (image.height - 1) / longest + 1,
                        count = across * up;
    if (count == 1)
        return;
    // The old row length, taken before the width changes. Columns and rows left over by the
    // division are not read.
    const std::size_t row = std::size_t{4} * image.width;
    image.width /= across;
    image.height /= up;
    std::vector<std::uint8_t> pixels;
    pixels.reserve(ImageDataSize(ImageWork, 1, image.width, image.height));
    std::vector<std::uint32_t> sums;
    for (std::size_t y = 0; y < std::size_t{image.height} * up; ++y) {
        // Starting at half the count makes the division below round to the nearest value.
        if (y % up == 0)
            sums.assign(std::size_t{4} * image.width, count / 2);
        const std::uint8_t* from = &image.pixels[y * row];
        for (std::size_t to = 0; to < sums.size(); to += 4)
            for (std::uint32_t i = 0; i < across; ++i)
                for (std::size_t channel = 0; channel < 4; ++channel)
                    sums[to + channel] += *from++;
        if (y % up == up - 1)
            for (const std::uint32_t sum : sums)
                pixels.push_back(static_cast<std::uint8_t>(sum / count));
    }
    image.pixels = std::move(pixels);
}

bool BuildLevels(TextureImage& image, std::uint32_t mips) {
    // A count of 1 leaves the image alone, even when it has more levels or fading is asked for.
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
        // Two levels are enough, since the second is about to become the first. The count is
        // tested again because BuildMipChain also succeeds where there is no smaller level, as for
        // 10000x1.
        if (image.mipCount < 2 && (!image.BuildMipChain(2) || image.mipCount < 2))
            return false;
        // Also halves the image's own sides, as they are passed by reference. An image of
        // 20000x500 goes through 10000x250 to 5000x125.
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
    // If DXT5 is asked for and the thread's textures are ARGB32, the image goes to ARGB32
    // directly. A code of 0 has no block width and is returned as it is.
    return ImageBlockWidth(code) > 1 && ImageBlockWidth(last) == 1 ? last : code;
}

bool Fill(IDirect3DTexture9* texture, const TextureImage& image, std::uint32_t levels) {
    for (std::uint32_t level = 0; level < levels; ++level) {
        void* bits = nullptr;
        UINT pitch = 0;
        if (FAILED(DevLockTexture(texture, level, bits, pitch)))
            return false;
        // The device chooses the pitch, so rows are copied one at a time.
        image.CopyLevelRows(level, bits, pitch);
        DevUnlockTexture(texture, level);
    }
    return true;
}

} // namespace

bool LoadPixels(const char* path, TextureImage& image, std::uint32_t longest) {
    if (GetImageFileType(path) == ImageFileDDS) {
        if (!ReadDdsPixels(path, image))
            return false;
    } else {
        if (!image.LoadFile(path) || !image.Convert(ImageWork))
            return false;
        // Level 0 lies first, so shortening the vector cuts off just the smaller levels.
        image.pixels.resize(ImageDataSize(ImageWork, 1, image.width, image.height));
        image.mipCount = 1;
    }
    ShortenSides(image, longest);
    return true;
}

IDirect3DTexture9* MakeTextureFromImage(TextureImage& image, std::uint32_t flipFlags) {
    std::uint32_t code = image.code;
    // Changes `code` to what the thread wants and returns the matching format bit for the device.
    const std::uint32_t formatBit = GetThreadTargetFormat(code);
    if ((code != image.code && !image.Convert(code)) || !FitDevice(image))
        return nullptr;
    // Counted after FitDevice, which may have changed the sides and the number of levels.
    std::uint32_t levels = LevelsForThread(image);
    if (image.mipCount < levels && !image.BuildMipChain(levels))
        return nullptr;
    if (!image.ConvertFlipped(flipFlags))
        return nullptr;

    IDirect3DTexture9* texture = nullptr;
    const char* name = image.path.c_str();
    if (FAILED(DevCreateTexture(image.width, image.height, levels, formatBit, texture, 0, name))) {
        // A second try with a single level, if the device refuses the chain. Fill then copies
        // level 0 only.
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
    // A code of 0 keeps the image's format. The caller's image itself is converted, not a copy.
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

// Nothing is flipped, the file's format is kept and no levels are built beforehand; the thread's
// settings still apply.
IDirect3DTexture9* LoadTextureFile(const char* path) { return LoadTextureFileEx(path, 0, 0, 1); }

IDirect3DTexture9* LoadTextureFileAs(const char* path, std::uint32_t code, std::uint32_t mips) {
    return LoadTextureFileEx(path, 0, code, mips);
}
