/*
 * Fills a grid of heights from a picture and looks heights up in it. Load goes by the file type: a
 * DDS file passes through a Direct3D texture and keeps its floats, while other pictures are
 * decoded in memory and one channel is scaled.
 */
#include "engine/render/height_map.h"

#include "engine/core/random.h"
#include "engine/render/device.h"
#include "engine/render/texture_image.h"

#include <cstring>

namespace {

// Every height gets a noise of less than 0.00001.
bool ReadFloats(IDirect3DTexture9* texture, HeightMap& map) {
    D3DSURFACE_DESC desc;
    void* bits = nullptr;
    UINT pitch = 0;
    // The lock comes last, so no failure here leaves the texture locked.
    if (FAILED(texture->GetLevelDesc(0, &desc)) || desc.Format != D3DFMT_R32F ||
        FAILED(DevLockTexture(texture, 0, bits, pitch)))
        return false;
    // Rows are copied one at a time, since the pitch may be wider than the row, and in reverse,
    // since the texture starts at the top.
    map = {desc.Width, desc.Height, std::vector<float>(std::size_t{desc.Width} * desc.Height)};
    for (UINT row = 0; row < desc.Height; ++row)
        std::memcpy(&map.values[std::size_t{desc.Height - 1 - row} * desc.Width],
                    static_cast<const char*>(bits) + std::size_t{row} * pitch, desc.Width * sizeof(float));
    DevUnlockTexture(texture, 0);
    for (float& value : map.values)
        value += static_cast<float>(RandomNumber()) * 3.0518509e-10f;
    return true;
}

int LoadFloats(const char* path, HeightMap& map) {
    IDirect3DTexture9* texture = nullptr;
    if (FAILED(D3DXCreateTextureFromFile(DevGetDevice(), path, &texture)))
        return 0;
    const bool read = ReadFloats(texture, map);
    texture->Release();
    return read;
}

} // namespace

int HeightMap::Load(const char* path, int channel) {
    if (GetImageFileType(path) == ImageFileDDS)
        return LoadFloats(path, *this);
    TextureImage image;
    if (!image.LoadFile(path) || !image.Convert(ImageARGB32))
        return 0;
    *this = {image.width, image.height, std::vector<float>(std::size_t{image.width} * image.height)};
    // A pixel has four bytes and the mask keeps the channel within them: channel 5 reads as 1.
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i] = static_cast<float>(image.pixels[i * 4 + static_cast<unsigned>(channel & 3)]) / 255;
    return 1;
}

float HeightMap::Sample(std::uint32_t row, std::uint32_t column) const {
    // Both are unsigned, so a caller's -1 becomes 4294967295 and falls outside too.
    return row < height && column < width ? values[std::size_t{row} * width + column] : -1000.0f;
}
