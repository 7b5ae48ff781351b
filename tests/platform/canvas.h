/*
 * Opens a Direct3D device of 16 by 16 pixels for drawing tests and reads back what they drew.
 * Vertices go from a vector through a managed buffer into one draw call, and the pixels return as
 * a vector with the top row first. Each vertex struct carries the format code that must go to Draw
 * along with it. Lighting and culling are off from the start, so a quad shows its own colours
 * whichever way it winds.
 */
#pragma once

#include "platform/graphics.h"
#include "platform/graphics/formats.h"
#include "platform/graphics/held.h"
#include "platform/shaders.h"
#include "tests/support/picture.h"

#include <gtest/gtest.h>

#include <bit>
#include <cstring>
#include <stdexcept>
#include <vector>

using graphics::Held;

// The top byte is alpha. At() cuts it off, so these compare with the pixels of Read(), not with
// At().
constexpr D3DCOLOR red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF, white = 0xFFFFFFFF,
                   black = 0xFF000000;

// A device with a small back buffer, without a window unless one is given, and the few calls that every
// drawing test makes.
class Canvas {
public:
    static constexpr UINT size = 16;

    explicit Canvas(HWND window = nullptr) {
        auto direct3d = Held<IDirect3D9>::Adopt(Direct3DCreate9(D3D_SDK_VERSION));
        parameters.BackBufferWidth = parameters.BackBufferHeight = size;
        parameters.BackBufferFormat = D3DFMT_X8R8G8B8;
        parameters.Windowed = 1;
        parameters.SwapEffect = D3DSWAPEFFECT_DISCARD;
        parameters.EnableAutoDepthStencil = 1;
        parameters.AutoDepthStencilFormat = D3DFMT_D24S8;
        // Stays null if no device can be made; the check below relies on that, since the result of
        // CreateDevice isn't looked at.
        IDirect3DDevice9* made = nullptr;
        direct3d->CreateDevice(0, D3DDEVTYPE_HAL, window, D3DCREATE_MULTITHREADED, &parameters, &made);
        device = Held<IDirect3DDevice9>::Adopt(made);
        if (!device)
            throw std::runtime_error("no device");
        device->SetRenderState(D3DRS_LIGHTING, 0);
        device->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
        // Depth 1 is the far end, so quads at the default z of 0.5 pass the depth test.
        device->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL, 0, 1, 0);
    }

    // No test may leave an error behind that OpenGL noticed and nobody asked for.
    ~Canvas() {
        device->BeginScene(); // brings the context here
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        device->EndScene();
    }
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;

    // `canvas->` reaches the device itself, `canvas.` the helpers here.
    IDirect3DDevice9* operator->() const { return device.Get(); }
    IDirect3DDevice9* Get() const { return device.Get(); }

    template <typename Vertex>
    Held<IDirect3DVertexBuffer9> Buffer(const std::vector<Vertex>& vertices) const {
        IDirect3DVertexBuffer9* made = nullptr;
        const UINT bytes = UINT(vertices.size() * sizeof(Vertex));
        device->CreateVertexBuffer(bytes, 0, 0, D3DPOOL_MANAGED, &made, nullptr);
        void* memory = nullptr;
        made->Lock(0, 0, &memory, 0);
        std::memcpy(memory, vertices.data(), bytes);
        made->Unlock();
        return Held<IDirect3DVertexBuffer9>::Adopt(made);
    }

    // A strip, as all quads of these tests are.
    template <typename Vertex>
    void Draw(DWORD fvf, const std::vector<Vertex>& vertices,
              D3DPRIMITIVETYPE type = D3DPT_TRIANGLESTRIP) const {
        const auto buffer = Buffer(vertices);
        // With 0 the vertex declaration or format set before stays in force.
        if (fvf)
            device->SetFVF(fvf);
        device->SetStreamSource(0, buffer.Get(), 0, sizeof(Vertex));
        const UINT count = UINT(vertices.size());
        // A strip of n vertices has n - 2 triangles, so a quad's 4 give 2; points count one each.
        // A triangle or line list would need another count, and a strip needs at least 3 vertices.
        EXPECT_EQ(device->DrawPrimitive(type, 0, type == D3DPT_POINTLIST ? count : count - 2), D3D_OK);
    }

    // The colours of a target, the top row first; of the back buffer without one.
    std::vector<D3DCOLOR> Read(IDirect3DSurface9* target = nullptr) const {
        return ReadPicture(device.Get(), target).pixels;
    }

    // Holds for the back buffer only, whose rows are `size` wide: At(4, 8) is pixel 8 * 16 + 4 =
    // 132. Each call reads the whole picture.
    D3DCOLOR At(UINT x, UINT y) const { return Read()[y * size + x] & 0xFFFFFF; }

    // A texture of one level from its rows, the top one first.
    Held<IDirect3DTexture9> Texture(UINT width, const std::vector<D3DCOLOR>& pixels) const {
        IDirect3DTexture9* made = nullptr;
        // The number of pixels must be a multiple of the width: 3 pixels of width 3 make one row.
        const UINT height = UINT(pixels.size()) / width;
        device->CreateTexture(width, height, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &made, nullptr);
        D3DLOCKED_RECT locked;
        made->LockRect(0, &locked, nullptr, 0);
        // Row by row, because the pitch may be larger than the 4 bytes a pixel needs.
        for (UINT y = 0; y < height; ++y)
            std::memcpy(static_cast<char*>(locked.pBits) + y * UINT(locked.Pitch), &pixels[y * width],
                        width * 4);
        made->UnlockRect(0);
        return Held<IDirect3DTexture9>::Adopt(made);
    }

    // A square texture that can be drawn into.
    Held<IDirect3DTexture9> TargetTexture(UINT width, D3DFORMAT format = D3DFMT_A8R8G8B8) const {
        IDirect3DTexture9* made = nullptr;
        // Direct3D allows render targets in the default pool only.
        EXPECT_EQ(device->CreateTexture(width, width, 1, D3DUSAGE_RENDERTARGET, format, D3DPOOL_DEFAULT,
                                        &made, nullptr),
                  D3D_OK);
        return Held<IDirect3DTexture9>::Adopt(made);
    }

    // GetSurfaceLevel hands out a reference of its own, which the returned Held adopts.
    static Held<IDirect3DSurface9> SurfaceOf(const Held<IDirect3DTexture9>& texture) {
        IDirect3DSurface9* surface = nullptr;
        texture->GetSurfaceLevel(0, &surface);
        return Held<IDirect3DSurface9>::Adopt(surface);
    }

    D3DPRESENT_PARAMETERS parameters{};
    Held<IDirect3DDevice9> device;
};

// On the screen, in pixels.
struct ScreenVertex {
    float x, y, z, w;
    D3DCOLOR colour;
    float u, v;
    // Direct3D fixes the order of the parts for these flags, so the fields must stay in this
    // order. XYZRHW skips all transforms.
    static constexpr DWORD format = D3DFVF_XYZRHW | D3DFVF_DIFFUSE | D3DFVF_TEX1;
};

inline std::vector<ScreenVertex> ScreenQuad(float left, float top, float right, float bottom, D3DCOLOR colour,
                                            float z = 0.5f) {
    // Left and right alternate from top to bottom, which a strip needs to fill the quad with two
    // triangles.
    return {{left, top, z, 1, colour, 0, 0},
            {right, top, z, 1, colour, 1, 0},
            {left, bottom, z, 1, colour, 0, 1},
            {right, bottom, z, 1, colour, 1, 1}};
}

// In space.
struct SpaceVertex {
    float x, y, z;
    D3DCOLOR colour;
    float u, v;
    static constexpr DWORD format = D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1;
};

// Over the whole target when nothing is transformed.
inline std::vector<SpaceVertex> SpaceQuad(D3DCOLOR colour, float z = 0.5f) {
    // Here y points up, so the corners at y = 1 get v = 0, the top row of a texture.
    return {{-1, 1, z, colour, 0, 0},
            {1, 1, z, colour, 1, 0},
            {-1, -1, z, colour, 0, 1},
            {1, -1, z, colour, 1, 1}};
}
