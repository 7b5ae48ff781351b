/*
 * Saves a surface as an uncompressed BMP picture with 24 bits per pixel. The whole file is put
 * together in memory and written only when every pixel could be converted, so a format that
 * ReadPixel refuses leaves no file behind.
 */
#include "platform/files.h"
#include "platform/graphics.h"

#include <cstring>

namespace {

// Lowest byte first, as BMP wants it: the value 54 in 4 bytes becomes 54, 0, 0, 0.
void Append(std::string& data, DWORD value, int bytes) {
    for (int i = 0; i < bytes; ++i)
        data.push_back(char(value >> (8 * i)));
}

// Blue, green, red of one pixel; false for formats that are no picture.
bool ReadPixel(const BYTE* row, UINT x, D3DFORMAT format, char* pixel) {
    if (format == D3DFMT_A8R8G8B8 || format == D3DFMT_X8R8G8B8) {
        // These formats lie in memory as blue, green, red and a fourth byte, which is dropped.
        std::memcpy(pixel, row + x * 4, 3);
        return true;
    }
    if (format != D3DFMT_R5G6B5)
        return false;
    const unsigned word = row[x * 2] | row[x * 2 + 1] << 8;
    // Stretches 5 or 6 bits to the full byte: 31 gives 255, and 16 gives 16 * 255 / 31 = 131.
    pixel[0] = char((word & 31) * 255 / 31);
    pixel[1] = char((word >> 5 & 63) * 255 / 63);
    pixel[2] = char((word >> 11) * 255 / 31);
    return true;
}

} // namespace

HRESULT D3DXSaveSurfaceToFile(const char* path, D3DXIMAGE_FILEFORMAT format, IDirect3DSurface9* surface) {
    D3DSURFACE_DESC desc;
    D3DLOCKED_RECT locked;
    if (!path || format != D3DXIFF_BMP || !surface || FAILED(surface->GetDesc(&desc)) ||
        FAILED(surface->LockRect(&locked, nullptr, D3DLOCK_READONLY)))
        return D3DERR_INVALIDCALL;

    constexpr DWORD headerBytes = 54;
    // Rows are padded to a multiple of four bytes: 5 pixels take 15 bytes and fill 16.
    const DWORD rowBytes = (desc.Width * 3 + 3) & ~3u, pictureBytes = rowBytes * desc.Height;
    std::string data = "BM";
    Append(data, headerBytes + pictureBytes, 4);
    Append(data, 0, 4);
    Append(data, headerBytes, 4);
    Append(data, 40, 4); // the rest of the header
    Append(data, desc.Width, 4);
    Append(data, desc.Height, 4);
    Append(data, 1, 2);
    Append(data, 24, 2);
    Append(data, 0, 4);
    Append(data, pictureBytes, 4);
    // 38 bytes are written so far; the remaining 16 header fields' bytes become zero.
    data.resize(headerBytes);

    bool good = true;
    data.resize(headerBytes + pictureBytes);
    for (UINT y = 0; y < desc.Height && good; ++y) {
        const BYTE* row = static_cast<const BYTE*>(locked.pBits) + std::size_t(locked.Pitch) * y;
        char* target =
            data.data() + headerBytes + std::size_t(rowBytes) * (desc.Height - 1 - y); // bottom row first
        for (UINT x = 0; x < desc.Width && good; ++x)
            good = ReadPixel(row, x, desc.Format, target + x * 3);
    }
    surface->UnlockRect();
    if (!good)
        return D3DERR_INVALIDCALL;
    return WriteWholeFile(path, data) ? D3D_OK : E_FAIL;
}
