/*
 * Loads plain and cube textures from DDS files and saves them again. On the way in, Read checks
 * the header and finds the format, the device creates a managed texture, and Fill copies the rows
 * into its memory. On the way out, a header is built from the texture's storage and AppendLevel
 * adds the pixels. Both ways go through faces, levels and rows in the same order, and both use one
 * table to match formats with their description in the header.
 */
#include "platform/files.h"
#include "platform/graphics.h"
#include "platform/graphics/held.h"
#include "platform/graphics/textures.h"

#include <algorithm>
#include <cstring>

// DDS files hold pixels as the graphics card wants them: all levels of the first face, then of the next.

namespace graphics {
namespace {

// Part of the header as it lies in the file, so the order and the width of the fields must stay.
struct PixelFormat {
    DWORD size, flags, fourCharacters, bits, red, green, blue, alpha;
};

// Copied from and to the file as one block, including the four magic bytes; the assertion below
// guards that layout.
struct Header {
    DWORD magic, size, flags, height, width, pitch, depth, levels, reserved[11];
    PixelFormat pixels;
    DWORD caps, caps2, unused[3];
};
static_assert(sizeof(Header) == 128);

constexpr DWORD magic = FourCharacterCode('D', 'D', 'S', ' ');
enum : DWORD {
    HasAlpha = 0x1,
    AlphaOnly = 0x2,
    HasFourCharacters = 0x4,
    HasColours = 0x40,
    IsGrey = 0x20000,
    IsSlope = 0x80000,
    // header flags: caps, height, width, pixel format, levels
    UsualFields = 0x1 | 0x2 | 0x4 | 0x1000 | 0x20000,
    // caps
    IsComplex = 0x8,
    IsTexture = 0x1000,
    HasLevels = 0x400000,
    // caps2
    IsCube = 0xFE00,
    IsVolume = 0x200000,
};

struct KnownLayout {
    D3DFORMAT format;
    PixelFormat pixels;
};

constexpr DWORD formatSize = sizeof(PixelFormat);
// Read in both directions: FormatOf searches it by bits and masks, Describe by format. The masks
// apply to the pixel as a little-endian number, so blue, with 0xFF, is the first byte in memory.
constexpr KnownLayout layouts[] = {
    {D3DFMT_A8R8G8B8, {formatSize, HasColours | HasAlpha, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000}},
    {D3DFMT_X8R8G8B8, {formatSize, HasColours, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0}},
    {D3DFMT_R8G8B8, {formatSize, HasColours, 0, 24, 0xFF0000, 0xFF00, 0xFF, 0}},
    {D3DFMT_R5G6B5, {formatSize, HasColours, 0, 16, 0xF800, 0x7E0, 0x1F, 0}},
    {D3DFMT_A1R5G5B5, {formatSize, HasColours | HasAlpha, 0, 16, 0x7C00, 0x3E0, 0x1F, 0x8000}},
    {D3DFMT_A4R4G4B4, {formatSize, HasColours | HasAlpha, 0, 16, 0xF00, 0xF0, 0xF, 0xF000}},
    {D3DFMT_L8, {formatSize, IsGrey, 0, 8, 0xFF, 0, 0, 0}},
    {D3DFMT_A8, {formatSize, AlphaOnly, 0, 8, 0, 0, 0, 0xFF}},
    {D3DFMT_V8U8, {formatSize, IsSlope, 0, 16, 0xFF, 0xFF00, 0, 0}},
};

D3DFORMAT FormatOf(const PixelFormat& pixels) {
    if (pixels.flags & HasFourCharacters) {
        // For compressed formats the four characters are the D3DFORMAT value itself. Of the others
        // only D3DFMT_R32F is taken, whose plain number stands in the same field; a blockEdge of 4
        // marks the compressed ones.
        const auto format = D3DFORMAT(pixels.fourCharacters);
        const bool known =
            format == D3DFMT_R32F || (FindFormat(format) && FindFormat(format)->blockEdge == 4);
        return known ? format : D3DFMT_UNKNOWN;
    }
    // The alpha mask counts only if the flags announce alpha. A 32-bit file with the mask
    // 0xFF000000 but without such a flag is therefore D3DFMT_X8R8G8B8, not D3DFMT_A8R8G8B8.
    for (const KnownLayout& layout : layouts)
        if (layout.pixels.bits == pixels.bits && layout.pixels.red == pixels.red &&
            layout.pixels.green == pixels.green && layout.pixels.blue == pixels.blue &&
            layout.pixels.alpha == (pixels.flags & (HasAlpha | AlphaOnly) ? pixels.alpha : 0))
            return layout.format;
    return D3DFMT_UNKNOWN;
}

PixelFormat Describe(D3DFORMAT format) {
    for (const KnownLayout& layout : layouts)
        if (layout.format == format)
            return layout.pixels;
    // A format outside the table is stored by its number, which FormatOf reads back from the same
    // field.
    return {formatSize, HasFourCharacters, format, 0, 0, 0, 0, 0};
}

struct DdsFile {
    std::string data;
    Header header;
    D3DFORMAT format;
    unsigned levels;
    std::size_t position = sizeof(Header);

    // False when the file ends before the row does.
    bool TakeRow(std::uint8_t* target, std::size_t bytes) {
        // Compares with what is left instead of adding to the position, so a huge row can't
        // overflow the sum. Read has made sure that the data is at least as long as the header,
        // where the position starts.
        if (bytes > data.size() - position)
            return false;
        std::memcpy(target, data.data() + position, bytes);
        position += bytes;
        return true;
    }
};

HRESULT Read(const char* path, DdsFile& file) {
    std::optional<std::string> data = path ? ReadWholeFile(path) : std::nullopt;
    if (!data)
        return D3DERR_NOTFOUND;
    file.data = std::move(*data);
    if (file.data.size() < sizeof(Header))
        return D3DXERR_INVALIDDATA;
    std::memcpy(&file.header, file.data.data(), sizeof(Header));
    // The size in the header leaves out the four magic bytes, hence 124.
    if (file.header.magic != magic || file.header.size != sizeof(Header) - 4)
        return D3DXERR_INVALIDDATA;
    file.format = FormatOf(file.header.pixels);
    // Files without further levels may say 0, which counts as 1.
    file.levels = std::clamp<DWORD>(file.header.levels, 1, 32);
    return file.format == D3DFMT_UNKNOWN ? D3DXERR_INVALIDDATA : D3D_OK;
}

// Hardware has no three-byte pixels.
D3DFORMAT TextureFormat(D3DFORMAT format) { return format == D3DFMT_R8G8B8 ? D3DFMT_X8R8G8B8 : format; }

// Widens a row from three to four bytes per pixel in place, so the row needs room for width * 4
// bytes. It goes from right to left: with two pixels, the second moves from bytes 3 to 5 to bytes
// 4 to 7 before the first fills bytes 0 to 3. From the left, the first pixel's fourth byte would
// destroy the second one's blue.
void SpreadPixels(std::uint8_t* row, unsigned width) {
    for (unsigned x = width; x-- > 0;) {
        const std::uint8_t blue = row[x * 3], green = row[x * 3 + 1], red = row[x * 3 + 2];
        row[x * 4] = blue;
        row[x * 4 + 1] = green;
        row[x * 4 + 2] = red;
        row[x * 4 + 3] = 255;
    }
}

HRESULT Fill(TextureStorage& texture, DdsFile& file, unsigned faces) {
    // Row sizes follow the file's format, not the texture's: five pixels of D3DFMT_R8G8B8 are 15
    // bytes in the file and become 20 in the texture.
    const FormatFacts& format = *FindFormat(file.format);
    for (unsigned face = 0; face < faces; ++face)
        for (unsigned level = 0; level < texture.Levels(); ++level) {
            const TextureStorage::Size size = texture.LevelSize(level);
            const std::size_t rowBytes = std::size_t(format.Blocks(size.width)) * format.blockBytes;
            for (unsigned row = 0; row < format.Blocks(size.height); ++row) {
                // Rows are packed in the file, but lie a pitch apart in the texture. For
                // compressed formats a row is a row of blocks.
                std::uint8_t* target = texture.Memory(face, level) + std::size_t(row) * texture.Pitch(level);
                if (!file.TakeRow(target, rowBytes))
                    return D3DXERR_INVALIDDATA;
                if (file.format == D3DFMT_R8G8B8)
                    SpreadPixels(target, size.width);
            }
        }
    // Comes after the last row, so that a file that ends too early never marks the texture; the
    // callers then return the error.
    texture.MarkChanged();
    return D3D_OK;
}

// The reverse of Fill: takes only the bytes that hold pixels and leaves out what the pitch adds to
// a row.
void AppendLevel(std::string& data, TextureStorage& texture, unsigned face, unsigned level) {
    const FormatFacts& format = texture.Format();
    const TextureStorage::Size size = texture.LevelSize(level);
    const std::uint8_t* memory = texture.Memory(face, level);
    const std::size_t rowBytes = std::size_t(format.Blocks(size.width)) * format.blockBytes;
    for (unsigned row = 0; row < format.Blocks(size.height); ++row)
        data.append(reinterpret_cast<const char*>(memory + std::size_t(row) * texture.Pitch(level)),
                    rowBytes);
}

} // namespace
} // namespace graphics

using namespace graphics;

HRESULT D3DXCreateTextureFromFile(IDirect3DDevice9* device, const char* path, IDirect3DTexture9** texture) {
    if (!device || !texture)
        return D3DERR_INVALIDCALL;
    DdsFile file;
    if (const HRESULT result = Read(path, file); FAILED(result))
        return result;
    // One flag of a cube or a volume is enough to refuse the file here.
    if (file.header.caps2 & (IsCube | IsVolume))
        return D3DXERR_INVALIDDATA;
    IDirect3DTexture9* made = nullptr;
    const HRESULT result = device->CreateTexture(file.header.width, file.header.height, file.levels, 0,
                                                 TextureFormat(file.format), D3DPOOL_MANAGED, &made, nullptr);
    if (FAILED(result))
        return D3DXERR_INVALIDDATA;
    // The holder looks after the new texture from here on, so the early return needs no release of
    // its own. The caller's pointer is written only on success.
    auto held = Held<IDirect3DTexture9>::Adopt(made);
    if (const HRESULT filled = Fill(*StorageOf(made), file, 1); FAILED(filled))
        return filled;
    *texture = held.Counted();
    return D3D_OK;
}

HRESULT D3DXCreateCubeTextureFromFile(IDirect3DDevice9* device, const char* path,
                                      IDirect3DCubeTexture9** texture) {
    if (!device || !texture)
        return D3DERR_INVALIDCALL;
    DdsFile file;
    if (const HRESULT result = Read(path, file); FAILED(result))
        return result;
    // IsCube is made of several bits, the cube itself and its six faces, and all must be set: Fill
    // reads six faces, and a file with fewer would not match. Faces must also be square, as only
    // the width goes to the device.
    if ((file.header.caps2 & IsCube) != IsCube || file.header.width != file.header.height)
        return D3DXERR_INVALIDDATA;
    IDirect3DCubeTexture9* made = nullptr;
    const HRESULT result = device->CreateCubeTexture(
        file.header.width, file.levels, 0, TextureFormat(file.format), D3DPOOL_MANAGED, &made, nullptr);
    if (FAILED(result))
        return D3DXERR_INVALIDDATA;
    auto held = Held<IDirect3DCubeTexture9>::Adopt(made);
    if (const HRESULT filled = Fill(*StorageOf(made), file, 6); FAILED(filled))
        return filled;
    *texture = held.Counted();
    return D3D_OK;
}

HRESULT D3DXSaveTextureToFile(const char* path, D3DXIMAGE_FILEFORMAT format, IDirect3DBaseTexture9* texture) {
    TextureStorage* storage = StorageOf(texture);
    // Volumes are refused because the loop below knows only faces and levels, no depth.
    if (!path || format != D3DXIFF_DDS || !storage || storage->Kind() == TextureKind::Volume)
        return D3DERR_INVALIDCALL;
    const bool isCube = storage->Kind() == TextureKind::Cube;
    const TextureStorage::Size size = storage->LevelSize(0);
    const D3DFORMAT pixels = storage->Format().format;
    Header header{};
    header.magic = magic;
    header.size = sizeof(Header) - 4;
    header.flags = UsualFields;
    header.width = size.width;
    header.height = size.height;
    header.levels = storage->Levels();
    // The header is complete before a target is swapped for its copy, so the copy has to agree
    // with it in size, format and levels.
    header.pixels = Describe(pixels);
    header.caps = IsTexture | (isCube || storage->Levels() > 1 ? DWORD(IsComplex | HasLevels) : 0u);
    header.caps2 = isCube ? DWORD(IsCube) : 0u;

    // Targets have no memory of their own: a plain copy of the same make takes their pixels.
    std::unique_ptr<TextureStorage> copy;
    if (storage->IsTarget()) {
        // The copy must live until the pixels are appended, since storage points into it from here
        // on.
        copy = storage->MakeCopy();
        if (!copy)
            return D3DERR_INVALIDCALL;
        storage = copy.get();
    }
    std::string data(reinterpret_cast<const char*>(&header), sizeof header);
    // Levels run inside faces, the order in which Fill reads them.
    for (unsigned face = 0; face < (isCube ? 6u : 1u); ++face)
        for (unsigned level = 0; level < storage->Levels(); ++level)
            AppendLevel(data, *storage, face, level);
    return WriteWholeFile(path, data) ? D3D_OK : E_FAIL;
}
