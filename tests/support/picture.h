/*
 * Brings what Direct3D drew back into memory, where tests can compare single pixels or whole
 * pictures and save them as PNG files. A texture is read through its top surface, and every
 * surface through a copy in system memory.
 */
#pragma once

#include "platform/files.h"
#include "platform/graphics.h"

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

// What was drawn: words 0xAARRGGBB, the top row first.
struct Picture {
    UINT width = 0;
    UINT height = 0;
    std::vector<D3DCOLOR> pixels;

    // Without the alpha.
    D3DCOLOR At(UINT x, UINT y) const { return pixels[y * width + x] & 0xFFFFFF; }
    bool operator==(const Picture&) const = default;

    // To be looked at.
    bool SavePng(const std::string& path) const;
};

// Drivers round mixed colours their own way.
inline bool IsNearly(D3DCOLOR colour, D3DCOLOR expected) {
    // Each channel by itself, the alpha too: 0x000100 and 0x0000FF are neighbours as numbers, but
    // their blue parts differ by 255.
    for (const int shift : {0, 8, 16, 24})
        if (std::abs(int(colour >> shift & 255) - int(expected >> shift & 255)) > 1)
            return false;
    return true;
}

// The back buffer's without a target.
inline Picture ReadPicture(IDirect3DDevice9* device, IDirect3DSurface9* target = nullptr) {
    // GetBackBuffer hands out a reference of its own. A given target gets one here, so the Release
    // at the end suits both.
    if (target)
        target->AddRef();
    else if (FAILED(device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &target)))
        return {};
    D3DSURFACE_DESC desc;
    target->GetDesc(&desc);
    IDirect3DSurface9* copy = nullptr;
    // GetRenderTargetData needs a copy of the same size and format. If it fails, the picture stays
    // all zeros.
    device->CreateOffscreenPlainSurface(desc.Width, desc.Height, D3DFMT_A8R8G8B8, D3DPOOL_SYSTEMMEM, &copy,
                                        nullptr);
    Picture picture{desc.Width, desc.Height, std::vector<D3DCOLOR>(desc.Width * desc.Height)};
    D3DLOCKED_RECT locked;
    if (SUCCEEDED(device->GetRenderTargetData(target, copy)) &&
        SUCCEEDED(copy->LockRect(&locked, nullptr, D3DLOCK_READONLY))) {
        // Row by row, as the pitch may exceed the width times four.
        for (UINT y = 0; y < desc.Height; ++y)
            std::memcpy(&picture.pixels[y * desc.Width],
                        static_cast<char*>(locked.pBits) + y * UINT(locked.Pitch), desc.Width * 4);
        copy->UnlockRect();
    }
    copy->Release();
    target->Release();
    return picture;
}

// The top level of a texture that was drawn into.
inline Picture ReadPicture(IDirect3DDevice9* device, IDirect3DTexture9* texture) {
    IDirect3DSurface9* surface = nullptr;
    texture->GetSurfaceLevel(0, &surface);
    Picture picture = ReadPicture(device, surface);
    surface->Release();
    return picture;
}

// Plain blocks without compression keep the writer this short.
inline bool Picture::SavePng(const std::string& path) const {
    const auto big = [](std::uint32_t value) {
        return std::string{char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
    };
    // The length leaves out the four letters of the name, but the checksum includes them.
    const auto chunk = [&](const std::string& content) { // the name and the data
        std::uint32_t crc = ~0u;
        for (const char byte : content) {
            crc ^= std::uint8_t(byte);
            for (int bit = 0; bit < 8; ++bit)
                crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320u : 0);
        }
        return big(std::uint32_t(content.size() - 4)) + content + big(~crc);
    };
    std::string data = "IDAT\x78\x01";
    // Adler-32 over the rows alone, without the blocks' headers.
    std::uint32_t a = 1, b = 0;
    for (UINT y = 0; y < height; ++y) {
        // Each row starts with a zero for no filter. Shifting 0xAARRGGBB by 8 puts RR, GG, BB
        // first.
        std::string row(1, '\0');
        for (UINT x = 0; x < width; ++x)
            row += big(pixels[y * width + x] << 8).substr(0, 3);
        for (const char byte : row) {
            a = (a + std::uint8_t(byte)) % 65521;
            b = (b + a) % 65521;
        }
        const std::size_t size = row.size();
        // A block holds at most 65535 bytes, so a picture may be 21844 pixels wide.
        data +=
            std::string{char(y + 1 == height), char(size), char(size >> 8), char(~size), char(~size >> 8)};
        data += row;
    }
    data += big(b << 16 | a);
    return WriteWholeFile(path,
                          "\x89PNG\r\n\x1a\n" +
                              chunk("IHDR" + big(width) + big(height) + std::string("\x08\x02\0\0\0", 5)) +
                              chunk(data) + chunk("IEND"));
}
