#pragma once

#include "engine/render/device.h"
#include "engine/render/effect.h"
#include "tests/support/game_files.h"

#include <vector>

// Lets a test load the game's effects, by the names and from the folder that the program uses.
inline void UseGameEffects() {
    LinkContent("FX");
    SetEffectFolder("FX\\N5DI\\");
}

// A texture of columns of equal width, one for each colour. Released with its end.
class TestTexture {
public:
    TestTexture(UINT width, UINT height, const std::vector<D3DCOLOR>& columns) {
        DevCreateTexture(width, height, 1, TextureA8R8G8B8, texture);
        void* bits = nullptr;
        UINT pitch = 0;
        DevLockTexture(texture, 0, bits, pitch);
        for (UINT y = 0; y < height; ++y)
            for (UINT x = 0; x < width; ++x)
                reinterpret_cast<D3DCOLOR*>(static_cast<char*>(bits) + y * pitch)[x] =
                    columns[x * columns.size() / width];
        DevUnlockTexture(texture, 0);
    }
    ~TestTexture() { DevReleaseTexture(texture); }
    TestTexture(const TestTexture&) = delete;
    TestTexture& operator=(const TestTexture&) = delete;

    operator IDirect3DTexture9*() const { return texture; }

private:
    IDirect3DTexture9* texture = nullptr;
};
