#pragma once

#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "platform/files.h"
#include "tests/support/picture.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

// Tests that draw: a device for each test, with a small back buffer (ask the constructor for a larger one)
// that is black at first.
//
//     TEST_F(Drawing, ShowsTheCube) {
//         DevBeginScene();
//         cube.Draw();
//         DevEndScene();
//         EXPECT_EQ(Read().At(32, 32), 0xFF0000u);
//         Read().SavePng("cube.png"); // to look at it, beside the test program's other files
//     }
//
// When the test ends, all textures and buffers must be released.
class Drawing : public testing::Test {
protected:
    explicit Drawing(UINT width = 64, UINT height = 64)
        : Width(width)
        , Height(height) {}

    const UINT Width, Height; // of the back buffer

    void SetUp() override {
        DeleteFile("FreeTextures.log");
        ASSERT_EQ(DevCreateDevice(nullptr, Width, Height, true, TextureA8R8G8B8, Depth24Stencil8, 2, 0, 72),
                  S_OK);
        InitThreadTextureOptions();
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
    }

    void TearDown() override {
        FreeThreadTextureOptions();
        DevReleaseDevice();
        EXPECT_FALSE(FileExists("FreeTextures.log")) << ReadWholeText("FreeTextures.log").value_or("");
    }

    static Picture Read() { return ReadPicture(DevGetDevice()); }

    // Draws a strip of vertices of the given format, at once.
    template <typename Vertex>
    static void Draw(DWORD format, const std::vector<Vertex>& vertices) {
        IDirect3DVertexBuffer9* buffer = nullptr;
        const UINT count = UINT(vertices.size());
        ASSERT_EQ(DevCreateVertexBuffer(count * sizeof(Vertex), format, buffer), S_OK);
        void* data = nullptr;
        DevLockBuffer(buffer, data);
        std::memcpy(data, vertices.data(), count * sizeof(Vertex));
        DevUnlockBuffer(buffer);
        EXPECT_EQ(DevDrawVertexBuffer(buffer, sizeof(Vertex), format, D3DPT_TRIANGLESTRIP, 0, count - 2),
                  S_OK);
        DevReleaseBuffer(buffer);
    }

    struct ScreenVertex {
        float x, y, z, w; // in pixels
        D3DCOLOR colour;
        float u, v;
        static constexpr DWORD format = VertexTransformed | VertexDiffuse | VertexTexture1;
    };

    // A rectangle on the screen with whatever texture is set, its first row at the top.
    static void DrawRectangle(float left, float top, float right, float bottom,
                              D3DCOLOR colour = 0xFFFFFFFF) {
        DevGetDevice()->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
        Draw<ScreenVertex>(ScreenVertex::format, {{left, top, 0, 1, colour, 0, 0},
                                                  {right, top, 0, 1, colour, 1, 0},
                                                  {left, bottom, 0, 1, colour, 0, 1},
                                                  {right, bottom, 0, 1, colour, 1, 1}});
    }
};
