/*
 * Reads a font file into a texture, a table of glyphs and a vertex buffer, and releases them
 * again. Load clears the font, lets Read check the file and unpack its 16-bit texels to 32 bits,
 * and clears it once more if a step fails. Before MakeTexture uploads the texels, FindInk narrows
 * each letter to the part that has to be drawn. ReadLetters fetches the texels back from the
 * texture.
 */
#include "engine/gui/font.h"
#include "platform/bytes.h"

#include <algorithm>
#include <cmath>
#include <cstring>

// Font files: chunks TXTR, DESC, FONT and TEXB, each with a size behind its name.

namespace {

constexpr UINT BytesPerTexel = 2;

// Past the name and the size of the chunk that has to follow.
bool OpenChunk(ByteReader& reader, std::string_view name, std::uint32_t* size = nullptr) {
    // The size isn't used to skip anything: the chunks have to come in the order in which Read
    // asks for them.
    const auto found = reader.Take(4);
    const std::uint32_t length = reader.UInt32();
    if (size)
        *size = length;
    return !reader.Overrun() && std::equal(name.begin(), name.end(), found.begin(), found.end());
}

// A factor of 17 spreads 0 to 15 over 0 to 255: 0x8F00 becomes 0x88FF0000.
D3DCOLOR FromA4R4G4B4(unsigned texel) {
    return (texel >> 12) * 17 << 24 | (texel >> 8 & 15) * 17 << 16 | (texel >> 4 & 15) * 17 << 8 |
           (texel & 15) * 17;
}
// Adding half of the divisor rounds to the nearest: 16 of 31 gives 4095 / 31 = 132. These texels
// are all opaque, so FindInk finds ink in the whole cell.
D3DCOLOR FromR5G6B5(unsigned texel) {
    return 0xFF000000 | ((texel >> 11) * 255 + 15) / 31 << 16 | ((texel >> 5 & 63) * 255 + 31) / 63 << 8 |
           ((texel & 31) * 255 + 15) / 31;
}

} // namespace

HRESULT N5fFont::Load(File file) {
    Unload();
    if (file && Read(file))
        return S_OK;
    // Read may have made the texture before it failed.
    Unload();
    return E_FAIL;
}

HRESULT N5fFont::Unload() {
    DevReleaseTexture(texture);
    DevReleaseBuffer(buffer);
    // Waiting vertices, and the surroundings below, belong to the texture that has just gone.
    queued = 0;
    batching = false;
    surroundingDistance = 0;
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
    // The number is in the file only if the flag is set; reading it regardless would shift
    // everything after it.
    const std::uint32_t trimmed = flags & 1 ? reader.UInt32() : 0;
    spacing = static_cast<float>(trimmed);

    if (!OpenChunk(reader, "FONT"))
        return false;
    for (Glyph& glyph : glyphs) {
        for (float* side : {&glyph.top, &glyph.bottom, &glyph.left, &glyph.right}) {
            *side = reader.Float();
            // A NaN would pass through the clamp below and end up in an index in FindInk.
            if (!std::isfinite(*side))
                return false;
        }
    }

    std::uint32_t size = 0;
    // The chunk gives the size of a square, though only height rows of it need to be there. The
    // products have 64 bits because 65536 * 65536 * 2 would come out as 0 in 32.
    if (!OpenChunk(reader, "TEXB", &size) || trimmed > width ||
        size != std::uint64_t{width} * width * BytesPerTexel)
        return false;
    const std::uint64_t used = std::uint64_t{width} * height * BytesPerTexel;
    // This also turns away a width of 0, by which MakeTexture divides, and keeps the texels within
    // the bytes that were read.
    if (used == 0 || used > reader.Left())
        return false;
    if (format != TextureR5G6B5 && format != TextureA4R4G4B4)
        return false;
    const auto* packed = reinterpret_cast<const std::uint8_t*>(bytes.data()) + reader.Position();
    std::vector<D3DCOLOR> texels(used / BytesPerTexel);
    for (D3DCOLOR& texel : texels) {
        // The low byte comes first.
        const unsigned value = packed[0] | packed[1] << 8;
        texel = format == TextureR5G6B5 ? FromR5G6B5(value) : FromA4R4G4B4(value);
        packed += BytesPerTexel;
    }
    std::ranges::transform(glyphs, letters.begin(), [&](const Glyph& glyph) {
        const auto texel = [](float part, UINT size) {
            return std::clamp(part, 0.0f, 1.0f) * static_cast<float>(size);
        };
        const Area cell{texel(glyph.left, width), texel(glyph.top, height), texel(glyph.right, width),
                        texel(glyph.bottom, height)};
        // An empty or reversed cell gets an empty picture, which AddPicture passes over.
        return cell.left < cell.right && cell.top < cell.bottom ? FindInk(texels, cell) : Picture();
    });
    return MakeTexture(texels) && SUCCEEDED(DevCreateVertexBuffer(sizeof queue, VertexFormat, buffer));
}

// Most letters fill less than half of their cells.
N5fFont::Picture N5fFont::FindInk(const std::vector<D3DCOLOR>& texels, const Area& cell) const {
    // Begins inside out, so that a cell without ink stays that way and IsClear is true. Ink in
    // columns 13 and 16 gives 13 to 17, since a texel reaches up to the next whole number.
    Area ink{cell.right, cell.bottom, cell.left, cell.top};
    for (float y = std::floor(cell.top); y < cell.bottom; ++y)
        for (float x = std::floor(cell.left); x < cell.right; ++x)
            if (texels[static_cast<std::size_t>(y) * width + static_cast<std::size_t>(x)] >> 24) {
                ink.left = std::max(std::min(ink.left, x), cell.left);
                ink.top = std::max(std::min(ink.top, y), cell.top);
                ink.right = std::min(std::max(ink.right, x + 1), cell.right);
                ink.bottom = std::min(std::max(ink.bottom, y + 1), cell.bottom);
            }
    return {cell, ink};
}

bool N5fFont::MakeTexture(const std::vector<D3DCOLOR>& texels) {
    DevReleaseTexture(texture);
    rows = static_cast<UINT>(texels.size() / width);
    void* bits = nullptr;
    UINT pitch = 0;
    if (FAILED(DevCreateTexture(width, rows, 1, TextureA8R8G8B8, texture, 0, "Font")) ||
        FAILED(DevLockTexture(texture, 0, bits, pitch)))
        return false;
    // Rows of a locked texture may be further apart than their texels need, so each is copied on
    // its own.
    for (UINT y = 0; y < rows; ++y)
        std::memcpy(static_cast<char*>(bits) + std::size_t{y} * pitch, &texels[std::size_t{y} * width],
                    width * sizeof(D3DCOLOR));
    DevUnlockTexture(texture, 0);
    return true;
}

std::vector<D3DCOLOR> N5fFont::ReadLetters() const {
    void* bits = nullptr;
    UINT pitch = 0;
    if (!texture || FAILED(DevLockTexture(texture, 0, bits, pitch)))
        return {};
    // Takes the atlas alone: rows of the texture from height on are left out.
    std::vector<D3DCOLOR> texels(std::size_t{width} * height);
    for (UINT y = 0; y < height; ++y)
        std::memcpy(&texels[std::size_t{y} * width], static_cast<const char*>(bits) + std::size_t{y} * pitch,
                    width * sizeof(D3DCOLOR));
    DevUnlockTexture(texture, 0);
    return texels;
}
