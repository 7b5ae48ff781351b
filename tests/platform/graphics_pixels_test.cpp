/*
 * Draws quads and points whose edges are known to the pixel and compares what comes back, so that
 * half a pixel's shift, a flip or a stale picture shows as a wrong colour. Tests draw into the
 * back buffer or into target textures, whose surfaces come from Canvas::SurfaceOf, and then read
 * them through the canvas. Several set up work that may be put off, such as clears, draws or
 * fillings, and then release, refill or switch away before looking at the result. In these the
 * order of the calls is the test itself, and moving a read forward would take away what is being
 * tested.
 */
#include "platform/draws.h"
#include "tests/platform/canvas.h"

#include <algorithm>
#include <atomic>
#include <thread>

// Where pixels lie: on whole coordinates, the top row first, for loaded and for drawn pictures alike.

namespace {

// Every run gives the same numbers, with neighbours that differ. The product wraps at 32 bits, and
// black is mixed in after the value is stored, so it does not change the sequence.
std::vector<D3DCOLOR> Noise() {
    std::vector<D3DCOLOR> pixels(Canvas::size * Canvas::size);
    DWORD value = 1;
    for (D3DCOLOR& pixel : pixels)
        pixel = (value = value * 1664525 + 1013904223) | black;
    return pixels;
}

} // namespace

// A quad from 2 to 5 covers the columns 2, 3 and 4: a centre on the left or upper edge belongs to
// it, one on the right or lower edge does not. Here 3 columns and 4 rows are red. OpenGL has its
// centres at halves, so a missing shift would show at these edges.
TEST(GraphicsPixels, CentresLieOnWholeCoordinates) {
    Canvas canvas;
    canvas.Draw(ScreenVertex::format, ScreenQuad(2, 3, 5, 7, red));
    const auto pixels = canvas.Read();
    for (UINT y = 0; y < Canvas::size; ++y)
        for (UINT x = 0; x < Canvas::size; ++x) {
            const bool inside = x >= 2 && x < 5 && y >= 3 && y < 7;
            EXPECT_EQ(pixels[y * Canvas::size + x], inside ? red : black) << x << ", " << y;
        }
}

// Heads and wares are, with depths, on screens that are lower than their pictures.
TEST(GraphicsPixels, TexturesThatAreLargerThanTheScreenAreDrawnToTheirEdge) {
    Canvas canvas;
    constexpr UINT size = 512;
    // The surface alone is kept; the handle of its texture is gone at the end of the line.
    const auto target = Canvas::SurfaceOf(canvas.TargetTexture(size));
    canvas->SetRenderTarget(0, target.Get());
    // The depths are cleared and used although no depth surface of this size was set. The last
    // pixel, at 511, 511, tells whether the draw got that far.
    canvas->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0, 1, 0);
    canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, size, size, white));
    EXPECT_EQ(canvas.Read(target.Get()).back(), white);
}

// A picture goes through a render target and into the back buffer. Half a pixel off, or one flip too many,
// and it is another picture.
TEST(GraphicsPixels, PicturesComeThroughUnchanged) {
    Canvas canvas;
    const auto picture = Noise();
    const auto loaded = canvas.Texture(Canvas::size, picture);
    const auto drawn = canvas.TargetTexture(Canvas::size);
    const auto target = Canvas::SurfaceOf(drawn);
    IDirect3DSurface9* back = nullptr;
    canvas->GetRenderTarget(0, &back);
    const auto heldBack = Held<IDirect3DSurface9>::Adopt(back);

    // Linear filtering makes the test strict: a place slightly off mixes neighbours, where point
    // sampling would still hit the right pixel.
    canvas->SetSamplerState(0, D3DSAMP_MINFILTER, D3DTEXF_LINEAR);
    canvas->SetSamplerState(0, D3DSAMP_MAGFILTER, D3DTEXF_LINEAR);
    // From -0.5 to 15.5, the centre of pixel 0 lies half a pixel inside the edge, at 0.5 / 16 of
    // the texture, which is the middle of its first pixel. With whole numbers for edges it would
    // fall between two.
    const auto exactly = ScreenQuad(-0.5f, -0.5f, Canvas::size - 0.5f, Canvas::size - 0.5f, white);
    canvas->SetRenderTarget(0, target.Get());
    canvas->SetTexture(0, loaded.Get());
    canvas.Draw(ScreenVertex::format, exactly);
    EXPECT_EQ(canvas.Read(target.Get()), picture);

    canvas->SetRenderTarget(0, back);
    canvas->SetTexture(0, drawn.Get());
    canvas.Draw(ScreenVertex::format, exactly);
    EXPECT_EQ(canvas.Read(), picture);

    // The last picture that was presented, and the same as a wider screen would show it.
    const auto expectShown = [&](UINT width) {
        IDirect3DSurface9* screen = nullptr;
        canvas->CreateOffscreenPlainSurface(width, Canvas::size, D3DFMT_A8R8G8B8, D3DPOOL_SCRATCH, &screen,
                                            nullptr);
        const auto held = Held<IDirect3DSurface9>::Adopt(screen);
        ASSERT_EQ(canvas->GetFrontBufferData(0, screen), D3D_OK);
        D3DLOCKED_RECT locked;
        screen->LockRect(&locked, nullptr, D3DLOCK_READONLY);
        const auto* row = reinterpret_cast<D3DCOLOR*>(static_cast<char*>(locked.pBits) + 5 * locked.Pitch);
        // A wider screen has the picture in its middle: with a width of 32 there are 8 columns
        // before it, and column 3 stands at 16 - 8 + 3 = 11. With 16 it is column 3 itself.
        EXPECT_EQ(row[width / 2 - Canvas::size / 2 + 3], picture[5 * Canvas::size + 3]);
        screen->UnlockRect();
    };
    canvas->Present(nullptr, nullptr, nullptr, nullptr);
    expectShown(Canvas::size);
    canvas->SetTexture(0, nullptr);
    // Drawn but not presented: the front still shows the noise, while the back buffer is green
    // there already.
    canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 8, 8, green));
    expectShown(Canvas::size);
    EXPECT_EQ(canvas.At(3, 5), green & 0xFFFFFF);
    EXPECT_EQ(canvas.Read().back(), picture.back()) << "what nobody draws over stays";
    // No texture is set yet, so this paints all white, and the picture is then drawn over it for a
    // second frame.
    canvas.Draw(ScreenVertex::format, exactly);
    canvas->SetTexture(0, drawn.Get());
    canvas.Draw(ScreenVertex::format, exactly);
    canvas->Present(nullptr, nullptr, nullptr, nullptr);
    // Spoils the back buffer after presenting; the front must not follow.
    canvas->Clear(0, nullptr, D3DCLEAR_TARGET, green, 1, 0);
    expectShown(Canvas::size);
    expectShown(Canvas::size * 2);
}

// Software renderers still draw with it on threads of their own when it is gone.
TEST(GraphicsPixels, PicturesMayGoWhileTheyAreDrawn) {
    constexpr UINT large = 1024;
    Canvas canvas;
    canvas->SetRenderState(D3DRS_ZENABLE, 0); // the depth surface is smaller
    auto picture = canvas.TargetTexture(large);
    // The surface is a temporary here. The device holds its target itself.
    canvas->SetRenderTarget(0, Canvas::SurfaceOf(picture).Get());
    canvas->Clear(0, nullptr, D3DCLEAR_TARGET, red, 1, 0);

    const auto drawn = canvas.TargetTexture(large);
    canvas->SetRenderTarget(0, Canvas::SurfaceOf(drawn).Get());
    canvas->SetTexture(0, picture.Get());
    // Enough pixels that a renderer with threads of its own may still be reading the picture when
    // it is released below.
    for (int i = 0; i < 50; ++i)
        canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, large, large, white));
    // The stage has to let go first, or the device would keep the picture and the next line would
    // release nothing.
    canvas->SetTexture(0, nullptr);
    picture = {};
    // A new texture of the same size may well get the memory that was just freed. Were it freed
    // too early, green would turn up in the draws that should be red.
    const auto other = canvas.TargetTexture(large);
    canvas->SetRenderTarget(0, Canvas::SurfaceOf(other).Get());
    canvas->Clear(0, nullptr, D3DCLEAR_TARGET, green, 1, 0);
    EXPECT_EQ(canvas.Read(Canvas::SurfaceOf(drawn).Get()).back(), red);
    EXPECT_EQ(canvas.Read(Canvas::SurfaceOf(other).Get()).back(), green);
}

// Painted pictures of planets are: nobody draws with them before all is there.
TEST(GraphicsPixels, PicturesAreFilledAnewBitByBit) {
    const Canvas canvas;
    constexpr LONG size = Canvas::size, half = size / 2;
    IDirect3DTexture9* made = nullptr;
    canvas->CreateTexture(size, size, 1, D3DUSAGE_DYNAMIC, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &made, nullptr);
    const auto picture = Held<IDirect3DTexture9>::Adopt(made);
    const auto fill = [&](const RECT& place, D3DCOLOR colour, DWORD flags) {
        D3DLOCKED_RECT locked;
        ASSERT_EQ(picture->LockRect(0, &locked, &place, flags), D3D_OK);
        // A lock on a part points at that part's own corner, so rows count from 0, and the pitch
        // is still that of the whole picture.
        for (LONG y = 0; y < place.bottom - place.top; ++y)
            std::fill_n(reinterpret_cast<D3DCOLOR*>(static_cast<char*>(locked.pBits) + y * locked.Pitch),
                        place.right - place.left, colour);
        picture->UnlockRect(0);
        // A frame passes after each filling, so the two halves below are filled in different
        // frames with no draw of the picture between them.
        canvas->Present(nullptr, nullptr, nullptr, nullptr);
    };
    const auto draw = [&] {
        canvas->SetTexture(0, picture.Get());
        canvas.Draw(ScreenVertex::format, ScreenQuad(-0.5f, -0.5f, size - 0.5f, size - 0.5f, white));
        return canvas.Read();
    };
    fill({0, 0, size, size}, red, D3DLOCK_DISCARD);
    EXPECT_EQ(draw().back(), red);
    // Discarding gives up the old contents, and the upper half is written first. The second lock
    // does not discard, so it has to find that half still there.
    fill({0, 0, size, half}, green, D3DLOCK_DISCARD);
    fill({0, half, size, size}, blue, 0);
    const auto seen = draw();
    EXPECT_EQ(seen.front(), green);
    EXPECT_EQ(seen.back(), blue);
}

// A loading screen is drawn while the game fills the pictures behind it: the last filling counts.
TEST(GraphicsPixels, PicturesAreFilledAnewWhileOthersAreDrawn) {
    const Canvas canvas;
    constexpr UINT size = Canvas::size;
    IDirect3DTexture9* made = nullptr;
    canvas->CreateTexture(size, size, 1, D3DUSAGE_DYNAMIC, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &made, nullptr);
    const auto picture = Held<IDirect3DTexture9>::Adopt(made);
    canvas->SetTexture(0, picture.Get());
    const auto draw = [&] { canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, size, size, white)); };
    // The round is the blue part, and 200 fits into a byte. A filling left over from the round
    // before differs by one and is caught.
    for (D3DCOLOR round = 1; round <= 200; ++round) {
        std::atomic<bool> isFilled = false;
        std::thread game([&] {
            for (int times = 0; times < 20; ++times) {
                D3DLOCKED_RECT locked;
                ASSERT_EQ(picture->LockRect(0, &locked, nullptr, D3DLOCK_DISCARD), D3D_OK);
                // Written in one run, which relies on rows without gaps: 16 pixels of 4 bytes make
                // a pitch of 64.
                std::fill_n(static_cast<D3DCOLOR*>(locked.pBits), size * size, black | round);
                picture->UnlockRect(0);
            }
            isFilled = true;
        });
        // What these draws show is not checked, since a filling may come at any moment. They are
        // there to keep the texture in use.
        while (!isFilled)
            draw();
        // After joining, the last unlock lies before the next draw, which therefore must show this
        // round.
        game.join();
        draw();
        ASSERT_EQ(canvas.Read()[size + 1], black | round);
    }
}

// A clear may wait until its target counts, whoever draws elsewhere meanwhile.
TEST(GraphicsPixels, ClearsAreSeenByWhoeverComesNext) {
    const Canvas canvas;
    const auto cleared = canvas.TargetTexture(Canvas::size), other = canvas.TargetTexture(Canvas::size);
    const auto first = Canvas::SurfaceOf(cleared), second = Canvas::SurfaceOf(other);
    const auto draw = [&](D3DCOLOR colour) {
        canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, Canvas::size, Canvas::size, colour));
    };
    for (const bool reads : {false, true}) {
        canvas->BeginScene();
        canvas->SetRenderTarget(0, first.Get());
        // The target is left right after its clear, before anything is drawn on it, so a clear
        // that was put off must be made up for later. The depth 0 is shared by what follows.
        canvas->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, red, 0, 0);
        canvas->SetRenderTarget(0, second.Get());
        // Without the depth test blue gets past the depth of 0.
        canvas->SetRenderState(D3DRS_ZENABLE, 0);
        draw(blue);
        canvas->SetRenderState(D3DRS_ZENABLE, !reads); // nothing comes before such depths
        // First pass: white is tested against depth 0 and fails, so blue stays and the depth clear
        // is proven. Second pass: white times the cleared texture gives red, which proves the
        // colour clear.
        canvas->SetTexture(0, reads ? cleared.Get() : nullptr);
        draw(white);
        canvas->SetTexture(0, nullptr);
        canvas->EndScene();
        EXPECT_EQ(canvas.Read(second.Get()).front(), reads ? red : blue);
        EXPECT_EQ(canvas.Read(first.Get()).back(), red);
    }
}

// The light is on the right.
TEST(GraphicsPixels, LightLiesOverAPicture) {
    const Canvas canvas;
    const auto picture = canvas.TargetTexture(Canvas::size), light = canvas.TargetTexture(Canvas::size);
    // Light fills what the picture leaves free: result = picture + light * (1 - picture). For
    // 0x102030 under 0x804020, red is 16 + 128 * 239 / 255 = 136, or 0x88. Black becomes the light
    // itself, and white stays white.
    const D3DCOLOR colours[] = {0xFF000000, 0xFFFF8000, 0xFF102030, 0xFFFFFFFF},
                   lit[] = {0x804020, 0xFFA020, 0x88584A, 0xFFFFFF};
    IDirect3DSurface9* back = nullptr;
    canvas->GetRenderTarget(0, &back);
    canvas->SetRenderTarget(0, Canvas::SurfaceOf(light).Get());
    const D3DRECT right{8, 0, 16, 16};
    canvas->Clear(0, nullptr, D3DCLEAR_TARGET, 0, 1, 0);
    canvas->Clear(1, &right, D3DCLEAR_TARGET, 0xFF804020, 1, 0);
    canvas->SetRenderTarget(0, Canvas::SurfaceOf(picture).Get());
    for (LONG x = 0; x < 16; ++x) {
        const D3DRECT column{x, 0, x + 1, 16};
        canvas->Clear(1, &column, D3DCLEAR_TARGET, colours[x % 4], 1, 0);
    }
    canvas->SetRenderTarget(0, back);
    // Gives back the reference from GetRenderTarget; the device has its own by now.
    back->Release();
    if (!DrawLit(*canvas.Get(), picture.Get(), *light.Get()))
        GTEST_SKIP() << "this renderer doesn't do it";
    const auto check = [&](UINT x, D3DCOLOR on) { EXPECT_TRUE(IsNearly(canvas.At(x, 15), on)) << x; };
    for (UINT x = 0; x < 16; ++x)
        check(x, x < 8 ? colours[x % 4] & 0xFFFFFF : lit[x % 4]);
    // Without a picture the light goes over what is there already. Column 12 was black and is
    // 0x804020 by now, so red becomes 128 + 128 * 127 / 255 = 192, or 0xC0. Column 7 has no light
    // and keeps its white.
    DrawLit(*canvas.Get(), nullptr, *light.Get()); // once more
    check(7, 0xFFFFFF);
    check(12, 0xC0703C);
}

// Culling shows which way round triangles arrive, and a point with four colours shows whether its
// texture stands upright. A flip between Direct3D and OpenGL would turn both.
TEST(GraphicsPixels, TrianglesAndPointsFaceTheRightWay) {
    Canvas canvas;
    canvas->SetRenderState(D3DRS_CULLMODE, D3DCULL_CW);
    canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 16, 16, red)); // its strip starts clockwise
    EXPECT_EQ(canvas.At(8, 8), 0u);
    canvas->SetRenderState(D3DRS_CULLMODE, D3DCULL_CCW);
    canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 16, 16, red));
    EXPECT_EQ(canvas.At(8, 8), red & 0xFFFFFF);

    const float size = 4;
    canvas->SetRenderState(D3DRS_POINTSPRITEENABLE, 1);
    // Render states are whole numbers, so a float is passed by its bits.
    canvas->SetRenderState(D3DRS_POINTSIZE, std::bit_cast<DWORD>(size));
    const auto texture = canvas.Texture(2, {red, green, blue, white});
    canvas->SetTexture(0, texture.Get());
    // With size 4 around 7.5 the point reaches from 5.5 to 9.5 and covers the pixels 6 to 9, two
    // for each pixel of the texture. Pixel 10 still has the red of the quad.
    canvas.Draw(ScreenVertex::format, std::vector<ScreenVertex>{{7.5f, 7.5f, 0.5f, 1, white, 0, 0}},
                D3DPT_POINTLIST);
    EXPECT_EQ(canvas.At(6, 6), red & 0xFFFFFF);
    EXPECT_EQ(canvas.At(9, 6), green & 0xFFFFFF);
    EXPECT_EQ(canvas.At(6, 9), blue & 0xFFFFFF);
    EXPECT_EQ(canvas.At(9, 9), white & 0xFFFFFF);
    EXPECT_EQ(canvas.At(10, 10), red & 0xFFFFFF);

    // One that lies outside reaches in, and stays in its target.
    canvas.Draw(ScreenVertex::format, std::vector<ScreenVertex>{{-1.5f, 7.5f, 0.5f, 1, white, 0, 0}},
                D3DPT_POINTLIST);
    // From -3.5 to 0.5 only column 0 is covered. It lies at 3.5 / 4 of the point's width, in the
    // right half of the texture, and row 6 is in the upper half: green.
    EXPECT_EQ(canvas.At(0, 6), green & 0xFFFFFF);
    EXPECT_EQ(canvas.At(1, 6), red & 0xFFFFFF);
}
