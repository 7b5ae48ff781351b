/*
 * Carries pictures between textures and the bytes that a saved game holds: 12 of header and 128
 * rows of 512, together 65548. On the way out of a render target the rows change their order and
 * become opaque; on the way into a texture they are copied as they lie. What a file gives must
 * have this length and header before the texture is locked.
 */
#include "game/save_picture.h"

#include "engine/render/device.h"
#include "engine/script/compiler.h"
#include "engine/script/exception.h"
#include "game/saved_file.h"

#include <cstring>

namespace {

// Three words, then the rows from the lowest to the highest, as pictures from files have them. A render
// target begins with the highest.
constexpr std::uint32_t Header[] = {0, SavePictureSize, SavePictureSize};
constexpr std::size_t RowBytes = SavePictureSize * 4;

// With its header; empty when there is no picture.
N5String ReadPicture(const std::string& file) {
    try {
        if (!IsCompiledScriptFile(file))
            return {};
    } catch (const N5cException&) { // can't be opened
        return {};
    }
    N5String picture = SavedValues(file, PictureBlock).Find("ScreenShot").GetString();
    // GetSaveScreenshot copies 128 rows without looking at the length again, so a shorter picture
    // must end here.
    const bool whole = picture.Length() == sizeof(Header) + SavePictureSize * RowBytes &&
                       std::memcmp(picture.CharPtr(), Header, sizeof(Header)) == 0;
    return whole ? picture : N5String();
}

} // namespace

std::string ReadSavePicture(IDirect3DTexture9* texture) {
    std::string picture(sizeof Header + RowBytes * SavePictureSize, '\0');
    std::memcpy(picture.data(), Header, sizeof Header);
    void* bits = nullptr;
    UINT pitch = 0;
    if (DevLockTexture(texture, 0, bits, pitch) != 0)
        return picture;
    for (std::size_t y = 0; y < SavePictureSize; ++y) {
        char* const row = &picture[sizeof Header + y * RowBytes];
        // Row 0 of the picture comes from row 127 of the texture. The pitch may be more than 512
        // bytes, so the rows go one by one.
        std::memcpy(row, static_cast<const char*>(bits) + (SavePictureSize - 1 - y) * pitch, RowBytes);
        for (std::size_t alpha = 3; alpha < RowBytes; alpha += 4)
            row[alpha] = '\xFF';
    }
    DevUnlockTexture(texture, 0);
    return picture;
}

bool GetSaveScreenshot(const std::string& file, IDirect3DTexture9* texture) {
    const N5String picture = ReadPicture(file);
    void* bits = nullptr;
    UINT pitch = 0;
    // The picture is asked for first: without one the texture isn't even locked.
    if (picture.IsEmpty() || DevLockTexture(texture, 0, bits, pitch) != 0)
        return false;
    for (UINT row = 0; row < SavePictureSize; ++row)
        std::memcpy(static_cast<char*>(bits) + row * pitch,
                    picture.CharPtr() + sizeof(Header) + row * RowBytes, RowBytes);
    DevUnlockTexture(texture, 0);
    return true;
}
