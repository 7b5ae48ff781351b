/*
 * Checks a Direct3D 9 device by its return codes and by the pixels it leaves behind. The usual
 * path is that a Canvas holds the device, a quad of known colour is drawn through it, and At or
 * Read brings pixels back for comparison. ReadWindow goes past the device to what the window
 * itself shows, since gamma ramp and placing in the window do not appear in read-backs. Raw
 * interface pointers that arrive with a reference are adopted by Held or released by hand. The
 * switch for compressed textures and an environment variable outlive a canvas, so the tests that
 * change them set them back at their end.
 */
#include "tests/platform/canvas.h"
#include "tests/platform/folder.h"

#include "platform/files.h"
#include "platform/window.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <malloc.h>
#include <mutex>
#include <thread>

// The device as a whole: loss and reset, threads, modes, texture files.

TEST(GraphicsDevice, IsLostOnceAndComesBack) {
    Canvas canvas;
    const auto texture = canvas.Texture(1, {0xFFFF0000});
    canvas->SetTexture(0, texture.Get());
    EXPECT_EQ(canvas->TestCooperativeLevel(), D3D_OK);
    ForceDeviceLoss();
    EXPECT_EQ(canvas->TestCooperativeLevel(), D3DERR_DEVICELOST);
    // Asking alone does not move the state on: the device stays lost until a Present has failed,
    // and then it may be reset.
    EXPECT_EQ(canvas->Present(nullptr, nullptr, nullptr, nullptr), D3DERR_DEVICELOST);
    EXPECT_EQ(canvas->TestCooperativeLevel(), D3DERR_DEVICENOTRESET);

    // A copy, so that the canvas keeps usable parameters for the second try. A compressed format
    // cannot be a back buffer, and the refusal must leave the device able to take a proper reset.
    D3DPRESENT_PARAMETERS impossible = canvas.parameters;
    impossible.BackBufferFormat = D3DFMT_DXT1;
    EXPECT_EQ(canvas->Reset(&impossible), D3DERR_INVALIDCALL);
    canvas.parameters.BackBufferWidth = 32;
    canvas.parameters.BackBufferFormat = D3DFMT_R5G6B5;
    EXPECT_EQ(canvas->Reset(&canvas.parameters), D3D_OK);
    EXPECT_EQ(canvas->TestCooperativeLevel(), D3D_OK);

    // The new picture has its size, and textures and states are still there.
    canvas->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0, 1, 0);
    canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 32, 16, white));
    // No texture is set after the reset, so red can only come from the one bound before the loss.
    // Pixel 31 is the last of the top row, which exists only if the width has really become 32.
    const auto pixels = canvas.Read();
    ASSERT_EQ(pixels.size(), 32u * 16);
    EXPECT_EQ(pixels[31], 0xFFFF0000u);
    EXPECT_EQ(canvas->Present(nullptr, nullptr, nullptr, nullptr), D3D_OK);
}

// Loaders make, fill and release textures and buffers while the main thread draws, and another thread draws
// frames of its own between.
TEST(GraphicsDevice, ThreadsLoadAndDrawAtOnce) {
    Canvas canvas;
    constexpr int rounds = 40;
    std::mutex lock;
    std::vector<Held<IDirect3DTexture9>> loaded;
    std::vector<std::thread> threads;
    for (int loader = 0; loader < 2; ++loader)
        threads.emplace_back([&, loader] {
            for (int i = 0; i < rounds; ++i) {
                // The numbers do not overlap: loader 0 makes 0 to 39, loader 1 makes 40 to 79. The
                // texture is made outside the lock, so that making it really runs beside the
                // drawing; the lock guards the list alone.
                auto texture = canvas.Texture(1, {0xFF000000u | DWORD(loader * rounds + i)});
                std::lock_guard guard(lock);
                loaded.push_back(std::move(texture));
            }
        });
    std::thread loadingScreen([&] {
        for (int i = 0; i < rounds; ++i) {
            canvas->BeginScene();
            canvas->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, white, 1, 0);
            // White is not among the numbers 0 to 79, so a frame of the main thread that got in
            // between clear and read would be noticed.
            EXPECT_EQ(canvas.At(3, 3), 0xFFFFFFu);
            canvas->EndScene();
            canvas->Present(nullptr, nullptr, nullptr, nullptr);
        }
    });
    // One flag for each number: every texture must show its own colour, and no colour may turn up
    // twice.
    std::vector<bool> seen(2 * rounds);
    for (int drawn = 0; drawn < 2 * rounds;) {
        // Declared outside the lock's block, so that the texture lives through the draw and is
        // released after it without holding up the loaders.
        Held<IDirect3DTexture9> texture;
        {
            std::lock_guard guard(lock);
            if (!loaded.empty()) {
                texture = std::move(loaded.back());
                loaded.pop_back();
            }
        }
        if (!texture) {
            std::this_thread::yield();
            continue;
        }
        canvas->BeginScene();
        canvas->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0, 1, 0);
        canvas->SetTexture(0, texture.Get());
        canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 16, 16, white));
        const D3DCOLOR colour = canvas.At(8, 8);
        canvas->EndScene();
        ASSERT_LT(colour, seen.size());
        EXPECT_FALSE(seen[colour]);
        seen[colour] = true;
        // Counts textures that were drawn, not turns of the loop, so the loop ends when both
        // loaders have handed over all of theirs.
        ++drawn;
    }
    loadingScreen.join();
    for (std::thread& thread : threads)
        thread.join();
}

// A screen that is not 4:3 still offers such sizes, and what is not there is not promised.
TEST(GraphicsDevice, OffersModesAndFormats) {
    // The object comes with one reference, which Adopt takes over without adding another.
    const auto direct3d = Held<IDirect3D9>::Adopt(Direct3DCreate9(D3D_SDK_VERSION));
    for (const D3DFORMAT format : {D3DFMT_X8R8G8B8, D3DFMT_R5G6B5}) {
        bool hasClassic = false;
        for (UINT i = 0; i < direct3d->GetAdapterModeCount(0, format); ++i) {
            D3DDISPLAYMODE mode;
            ASSERT_EQ(direct3d->EnumAdapterModes(0, format, i, &mode), D3D_OK);
            hasClassic |=
                mode.Width == 800 && mode.Height == 600 && mode.RefreshRate >= 60 && mode.Format == format;
        }
        EXPECT_TRUE(hasClassic);
    }
    // A format that no screen can have gets a count of zero.
    EXPECT_EQ(direct3d->GetAdapterModeCount(0, D3DFMT_A8), 0u);
    EXPECT_EQ(
        direct3d->CheckDeviceFormat(0, D3DDEVTYPE_HAL, D3DFMT_X8R8G8B8, 0, D3DRTYPE_TEXTURE, D3DFMT_DXT5),
        D3D_OK);
    EXPECT_EQ(
        direct3d->CheckDeviceFormat(0, D3DDEVTYPE_HAL, D3DFMT_X8R8G8B8, 0, D3DRTYPE_TEXTURE, D3DFMT_R8G8B8),
        D3DERR_NOTAVAILABLE);
}

// A drawn cube is saved and loaded again; cut and damaged copies of the file are refused.
TEST(GraphicsDevice, CubesSurviveTheirFile) {
    TestFolder here;
    Canvas canvas;
    IDirect3DCubeTexture9* made = nullptr;
    ASSERT_EQ(canvas->CreateCubeTexture(8, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &made,
                                        nullptr),
              D3D_OK);
    const auto cube = Held<IDirect3DCubeTexture9>::Adopt(made);
    for (DWORD face = 0; face < 6; ++face) {
        IDirect3DSurface9* surface = nullptr;
        // This adds a reference, which is given back below once the device has the surface as its
        // target.
        cube->GetCubeMapSurface(D3DCUBEMAP_FACES(face), 0, &surface);
        canvas->SetRenderTarget(0, surface);
        // The face's number lies in blue: face 5 becomes 0xFF000050. Faces that are swapped on the
        // way through the file would show.
        canvas->Clear(0, nullptr, D3DCLEAR_TARGET, 0xFF000000 + face * 16, 1, 0);
        surface->Release();
    }
    ASSERT_EQ(D3DXSaveTextureToFile("map.dds", D3DXIFF_DDS, cube.Get()), D3D_OK);

    IDirect3DCubeTexture9* read = nullptr;
    ASSERT_EQ(D3DXCreateCubeTextureFromFile(canvas.Get(), "map.dds", &read), D3D_OK);
    const auto again = Held<IDirect3DCubeTexture9>::Adopt(read);
    for (DWORD face = 0; face < 6; ++face) {
        D3DLOCKED_RECT locked;
        ASSERT_EQ(again->LockRect(D3DCUBEMAP_FACES(face), 0, &locked, nullptr, D3DLOCK_READONLY), D3D_OK);
        EXPECT_EQ(*static_cast<D3DCOLOR*>(locked.pBits), 0xFF000000 + face * 16);
        again->UnlockRect(D3DCUBEMAP_FACES(face), 0);
    }

    const std::string whole = *ReadWholeFile("map.dds");
    // A DDS file starts with 128 bytes of mark and header. So 0 and 100 end before the header
    // does, 128 has a header without pixels, and the last length lacks a single byte of the
    // pixels.
    for (const std::size_t length : {std::size_t(0), std::size_t(100), std::size_t(128), whole.size() - 1}) {
        WriteWholeFile("cut.dds", whole.substr(0, length));
        EXPECT_EQ(D3DXCreateCubeTextureFromFile(canvas.Get(), "cut.dds", &read), D3DXERR_INVALIDDATA)
            << length;
    }
    // Each header byte behind the four of the mark is spoilt in turn. Some do not matter to a
    // reader, so both outcomes are allowed; the loader has to come back either way, and what it
    // made is released.
    for (std::size_t byte = 4; byte < 128; ++byte) {
        std::string damaged = whole;
        damaged[byte] = char(0xFF);
        WriteWholeFile("damaged.dds", damaged);
        if (SUCCEEDED(D3DXCreateCubeTextureFromFile(canvas.Get(), "damaged.dds", &read)))
            read->Release();
    }
    EXPECT_EQ(D3DXCreateCubeTextureFromFile(canvas.Get(), "missing.dds", &read), D3DERR_NOTFOUND);
}

// Every format shows the same colour, whether the driver knows it or not.
TEST(GraphicsDevice, FormatsShowTheirColours) {
    const struct {
        D3DFORMAT format;
        // Numbers stand with their low byte first. 0x0F, 0xF8 is 0xF80F: alpha 15, red 8, green 0,
        // blue 15, and 8 of 15 widens to 0x88. In DXT1 the two end colours 0xF800 and 0x001F are
        // red and blue; 0xAA is index 2 four times, two thirds of the first and one third of the
        // second, which gives 0xAA0055. DXT3 and DXT5 have eight bytes of alpha before that.
        std::vector<BYTE> block; // one pixel, or one block of 4 x 4
        D3DCOLOR expected;
    } cases[] = {
        {D3DFMT_R5G6B5, {0x00, 0xF8}, 0xFF0000},
        {D3DFMT_A4R4G4B4, {0x0F, 0xF8}, 0x8800FF},
        {D3DFMT_L8, {0x40}, 0x404040},
        {D3DFMT_V8U8, {0x7F, 0x00}, 0xFF00FF},
        {D3DFMT_L6V5U5, {0x0F, 0x00}, 0xFF0000},
        {D3DFMT_DXT1, {0x00, 0xF8, 0x1F, 0x00, 0, 0, 0, 0}, 0xFF0000},
        {D3DFMT_DXT1, {0x00, 0xF8, 0x1F, 0x00, 0xAA, 0xAA, 0xAA, 0xAA}, 0xAA0055},
        {D3DFMT_DXT3, {255, 255, 255, 255, 255, 255, 255, 255, 0x00, 0xF8, 0, 0, 0, 0, 0, 0}, 0xFF0000},
        {D3DFMT_DXT5, {255, 0, 0, 0, 0, 0, 0, 0, 0xE0, 0x07, 0, 0, 0, 0, 0, 0}, 0x00FF00},
    };
    Canvas canvas;
    for (const bool compressed : {true, false}) {
        // Set before the textures of this round are made. It holds beyond this canvas, which is
        // why it is switched on again at the end.
        graphics::SetCompressedTextures(compressed);
        for (const auto& one : cases) {
            // A single pixel here takes at most two bytes, so eight or more mean a compressed
            // block, which needs a texture of 4 x 4.
            const UINT edge = one.block.size() >= 8 ? 4 : 1;
            IDirect3DTexture9* made = nullptr;
            ASSERT_EQ(canvas->CreateTexture(edge, edge, 1, 0, one.format, D3DPOOL_MANAGED, &made, nullptr),
                      D3D_OK);
            const auto texture = Held<IDirect3DTexture9>::Adopt(made);
            D3DLOCKED_RECT locked;
            ASSERT_EQ(texture->LockRect(0, &locked, nullptr, 0), D3D_OK);
            // There is one row of pixels or of blocks, so the pitch does not matter.
            std::copy(one.block.begin(), one.block.end(), static_cast<BYTE*>(locked.pBits));
            texture->UnlockRect(0);
            canvas->SetTexture(0, texture.Get());
            canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 16, 16, white));
            EXPECT_PRED2(IsNearly, canvas.At(8, 8), one.expected)
                << one.format << (compressed ? "" : " without the driver");
        }
    }
    graphics::SetCompressedTextures(true);
}

// What the window shows, counted from the lower left, with red in the low byte. Without a screen, pictures
// from memory go into files.
DWORD ReadWindow(Canvas& canvas, int x, int y) {
    // A directory is listed in no certain order, so the greatest name is taken as the latest
    // picture.
    std::string last;
    for (const auto& file : std::filesystem::directory_iterator("."))
        last = std::max(last, file.path().string());
    DWORD colour = 0;
    if (last.empty()) {
        canvas->BeginScene(); // brings the context here
        glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
        // OpenGL counts rows from below and writes red first, which is the low byte of a
        // little-endian number. The mask drops alpha.
        glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &colour);
        canvas->EndScene();
        return colour & 0xFFFFFF;
    }
    const std::string bmp = ReadWholeFile(last).value();
    // Two bytes of a BMP header, low byte first: at 10 where the pixels begin, at 18 the width, at
    // 28 the bits per pixel.
    const auto number = [&](std::size_t place) { return BYTE(bmp.at(place)) | BYTE(bmp.at(place + 1)) << 8; };
    const int pixels = number(10), width = number(18), bytes = number(28) / 8;
    // BMP rows are filled up to a multiple of four bytes: 63 pixels of 3 bytes are 189, which
    // becomes 192. The lowest row comes first, so y needs no turning, but blue comes before red
    // and the two are exchanged below.
    const std::size_t place = pixels + y * ((width * bytes + 3) / 4 * 4) + x * bytes;
    return BYTE(bmp.at(place + 2)) | BYTE(bmp.at(place + 1)) << 8 | BYTE(bmp.at(place)) << 16;
}

// The window shows the picture upright, in the middle, and through the ramp, which read-backs leave out.
TEST(GraphicsDevice, WindowShowsThePictureThroughTheRamp) {
    const TestFolder folder;
    setenv("SDL_VIDEO_OFFSCREEN_SAVE_FRAMES", "1", 1);
    Window window("picture", 64, 32, false);
    ASSERT_TRUE(window);
    Canvas canvas(window.Handle());
    D3DGAMMARAMP straight, blue;
    canvas->GetGammaRamp(0, &straight);
    blue = straight;
    // Blue comes out as 0x80 whatever goes in. So black turns into 0x800000 in the window's order
    // and red into 0x8000FF, while the bars beside the picture stay black.
    std::fill(std::begin(blue.blue), std::end(blue.blue), WORD(0x8080));
    const struct {
        const D3DGAMMARAMP& ramp;
        DWORD above, below; // red in the low byte
    } cases[] = {{straight, 0x0000FF, 0}, {blue, 0x8000FF, 0x800000}, {straight, 0x0000FF, 0}};
    for (const auto& now : cases) {
        canvas->SetGammaRamp(0, 0, &now.ramp);
        canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 16, 8, 0xFFFF0000));
        EXPECT_EQ(canvas->Present(nullptr, nullptr, nullptr, nullptr), D3D_OK);
        EXPECT_EQ(canvas.At(8, 4), 0xFF0000u);
        EXPECT_EQ(canvas->Reset(&canvas.parameters), D3D_OK); // which waits until it is there

        // The 16 x 16 picture is doubled to 32 x 32 in a window of 64 x 32, with 16 columns free
        // on either side. Column 32 is inside it, once in the red upper half and once below;
        // columns 8 and 56 are in the bars.
        const struct {
            int x, y; // from the lower left
            DWORD expected;
        } pixels[] = {{32, 24, now.above}, {32, 8, now.below}, {8, 24, 0}, {56, 24, 0}};
        for (const auto& pixel : pixels)
            EXPECT_EQ(ReadWindow(canvas, pixel.x, pixel.y), pixel.expected) << pixel.x << ", " << pixel.y;
    }

    // A picture of the window's own size.
    canvas.parameters.BackBufferWidth = 64;
    canvas.parameters.BackBufferHeight = 32;
    ASSERT_EQ(canvas->Reset(&canvas.parameters), D3D_OK);
    canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 64, 16, 0xFFFF0000));
    EXPECT_EQ(canvas->Present(nullptr, nullptr, nullptr, nullptr), D3D_OK);
    EXPECT_EQ(canvas->Reset(&canvas.parameters), D3D_OK);
    // Without bars the picture reaches the last column.
    EXPECT_EQ(ReadWindow(canvas, 63, 24), 0x0000FFu);
    EXPECT_EQ(ReadWindow(canvas, 63, 8), 0u);
    unsetenv("SDL_VIDEO_OFFSCREEN_SAVE_FRAMES");
}

// Models come and go, and each brings a description of its vertices.
TEST(GraphicsDevice, KeepsNoVerticesThatWereReleased) {
    Canvas canvas;
    constexpr D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                              D3DDECL_END()};
    // Four MiB, large enough to stand out from whatever else is allocated.
    constexpr std::size_t length = 4 << 20;
    const auto drawModel = [&] {
        IDirect3DVertexDeclaration9* made = nullptr;
        ASSERT_EQ(canvas->CreateVertexDeclaration(elements, &made), D3D_OK);
        const auto declaration = Held<IDirect3DVertexDeclaration9>::Adopt(made);
        const auto buffer = canvas.Buffer(std::vector<std::uint8_t>(length));
        canvas->SetVertexDeclaration(made);
        canvas->SetStreamSource(0, buffer.Get(), 0, 12);
        EXPECT_EQ(canvas->DrawPrimitive(D3DPT_TRIANGLELIST, 0, 1), D3D_OK);
        // A draw with other vertices follows while the model is still held. Buffer and declaration
        // are let go when the lambda ends.
        canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 16, 16, white));
    };
    const auto measure = [] {
        const auto memory = mallinfo2();
        // Both are needed: large blocks are usually mapped on their own and counted in hblkhd, not
        // among the ordinary ones in uordblks.
        return memory.uordblks + memory.hblkhd;
    };
    // The first model pays for what is allocated once, so it is drawn before measuring.
    drawModel();
    const std::size_t before = measure();
    for (int i = 0; i < 10; ++i)
        drawModel();
    // Ten models that were kept would add 40 MiB. The limit of 12 MiB leaves room for a few that
    // are let go later.
    EXPECT_LT(measure(), before + 3 * length);
}
