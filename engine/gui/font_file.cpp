#include "engine/core/byte_reader.h"
#include "engine/gui/font.h"

#include <algorithm>
#include <cmath>
#include <cstring>

// Font files: chunks TXTR, DESC, FONT and TEXB, each with a size behind its name.

namespace {

constexpr UINT BytesPerTexel = 2;

// Past the name and the size of the chunk that has to follow.
bool OpenChunk(ByteReader& reader, std::string_view name, std::uint32_t* size = nullptr) {
    const auto found = reader.Take(4);
    const std::uint32_t length = reader.UInt32();
    if (size)
        *size = length;
    return !reader.Overrun() && std::equal(name.begin(), name.end(), found.begin(), found.end());
}

} // namespace

HRESULT N5fFont::Load(File file) {
    Unload();
    if (file && Read(file))
        return S_OK;
    Unload();
    return E_FAIL;
}

HRESULT N5fFont::Unload() {
    DevReleaseTexture(texture);
    DevReleaseBuffer(buffer);
    queued = 0;
    batching = false;
    return S_OK;
}

bool N5fFont::Read(File& file) {
    std::string bytes(static_cast<std::size_t>(std::max<std::int64_t>(file.Size() - file.Tell(), 0)), 0);
    bytes.resize(file.Read(bytes.data(), bytes.size()));
    ByteReader reader(bytes);

    if (!OpenChunk(reader, "TXTR") || !OpenChunk(reader, "DESC"))
        return false;
    const std::uint32_t format = reader.UInt32();
    width = reader.UInt32();
    height = reader.UInt32();
    reader.UInt32();
    const std::uint32_t flags = reader.UInt32();
    reader.UInt32();
    const std::uint32_t trimmed = flags & 1 ? reader.UInt32() : 0;
    spacing = static_cast<float>(trimmed);

    if (!OpenChunk(reader, "FONT"))
        return false;
    for (Glyph& glyph : glyphs) {
        for (float* side : {&glyph.top, &glyph.bottom, &glyph.left, &glyph.right}) {
            *side = reader.Float();
            if (!std::isfinite(*side))
                return false;
        }
    }

    std::uint32_t size = 0;
    if (!OpenChunk(reader, "TEXB", &size) || trimmed > width ||
        size != std::uint64_t{width} * width * BytesPerTexel)
        return false;
    const std::uint64_t used = std::uint64_t{width} * height * BytesPerTexel;
    if (used == 0 || used > reader.Left())
        return false;
    return ReadTexels(std::string_view(bytes).substr(reader.Position(), used), format) &&
           SUCCEEDED(DevCreateVertexBuffer(sizeof queue, VertexFormat, buffer));
}

bool N5fFont::ReadTexels(std::string_view texels, DWORD format) {
    void* bits = nullptr;
    UINT pitch = 0;
    if ((format != TextureR5G6B5 && format != TextureA4R4G4B4) ||
        FAILED(DevCreateTexture(width, height, 1, format, texture, 0, "Font")) ||
        FAILED(DevLockTexture(texture, 0, bits, pitch)))
        return false;
    const std::size_t row = std::size_t{width} * BytesPerTexel;
    for (UINT y = 0; y < height; ++y)
        std::memcpy(static_cast<char*>(bits) + std::size_t{y} * pitch, texels.data() + y * row, row);
    DevUnlockTexture(texture, 0);
    return true;
}
