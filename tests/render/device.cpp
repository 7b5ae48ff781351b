/*
 * These tests drive the wrapper around the Direct3D 9 device and check it mostly by reading single
 * pixels back from a small picture. They cover the matrix and light stacks, fog, texture stages,
 * shaders, gamma, screenshots, the settings of a new device and the recovery of a lost one. The
 * fixture's tests draw on a device that is already there, while the test of creation makes and
 * releases its own. States that a test sets stay in force for its later draws, so the order of the
 * calls matters.
 */
#include "engine/render/render_targets.h"
#include "engine/render/texture_image.h"
#include "tests/support/drawing.h"

#include <cmath>
#include <cstdlib>

namespace {

// The members follow the order that a fixed vertex format demands: position, normal, colour. The
// format is static and takes no room in the 28 bytes of a vertex.
struct SpaceVertex {
    float x, y, z;
    float nx, ny, nz;
    D3DCOLOR colour;
    static constexpr DWORD format = VertexPosition | VertexNormal | VertexDiffuse;
};

class Device : public Drawing {
protected:
    // The corners come in the order of a strip, with normals towards the viewer. Culling is
    // switched off and stays off.
    static void DrawSquare(float halfSide, float z, D3DCOLOR colour = 0xFFFFFFFF) {
        DevSetRenderState(StateCull, D3DCULL_NONE);
        Draw<SpaceVertex>(SpaceVertex::format, {{-halfSide, halfSide, z, 0, 0, -1, colour},
                                                {halfSide, halfSide, z, 0, 0, -1, colour},
                                                {-halfSide, -halfSide, z, 0, 0, -1, colour},
                                                {halfSide, -halfSide, z, 0, 0, -1, colour}});
    }

    // One texel gives the same colour at any texture coordinate. The caller has to release the
    // texture.
    static IDirect3DTexture9* PlainTexture(D3DCOLOR colour) {
        IDirect3DTexture9* texture = nullptr;
        DevCreateTexture(1, 1, 1, TextureA8R8G8B8, texture);
        void* bits = nullptr;
        UINT pitch = 0;
        DevLockTexture(texture, 0, bits, pitch);
        *static_cast<D3DCOLOR*>(bits) = colour;
        DevUnlockTexture(texture, 0);
        return texture;
    }
};

TEST_F(Device, ClearsInTheEnginesColours) {
    DevClear(ClearTarget | ClearDepth, DevMakeColor(0x10, 0x20, 0x30, 0));
    EXPECT_EQ(Read().At(5, 5), 0x102030u);
}

TEST_F(Device, AChildsMatrixIsAppliedBeforeItsParents) {
    DevSetRenderState(StateLighting, 0);
    N5mMatrix toTheRight, quarter, world;
    toTheRight.TranslationXYZ(0.5f, 0, 0);
    quarter.Scaling(0.25f, 0.25f, 1);
    // The first argument receives the new top of the stack, the product of the pushed matrix and
    // the one below it.
    DevPushWorldMatrix(world, toTheRight, 1);
    DevPushWorldMatrix(world, quarter, 1);
    EXPECT_EQ(world, quarter * toTheRight);
    // The square shrinks to a quarter and then moves by 0.5, so it reaches from 0.25 to 0.75,
    // which is pixel 40 to 56 of 64. In the other order the move would shrink too, and the square
    // would cover 28 to 44.
    DrawSquare(1, 0.5f);
    const Picture picture = Read();
    EXPECT_EQ(picture.At(48, 32), 0xFFFFFFu); // from 40 to 56
    EXPECT_EQ(picture.At(36, 32), 0u);
    EXPECT_EQ(picture.At(60, 32), 0u);

    DevPopWorldMatrix(world);
    EXPECT_EQ(world, toTheRight);
    for (int i = 0; i < 2; ++i) { // also when nothing is left
        DevPopWorldMatrix(world);
        EXPECT_EQ(world, N5mMatrix());
    }
}

TEST_F(Device, ShowsDistanceByPerspectiveAndFog) {
    DevSetRenderState(StateLighting, 0);
    N5mMatrix projection;
    // The arc cosine of 0 is a right angle, so at distance 10 the view reaches 10 to each side. A
    // half side of 5 fills half of it, pixels 16 to 48.
    N5mMatrix::PerspectiveFov(projection, std::acos(0.0), 1, 1, 100);
    DevSetTransform(TransformProjection, projection, 1);
    // Fog is complete from distance 8 on, so the square at 10 shows nothing but the fog's colour.
    // The cleared background takes no fog.
    DevSetLinearFog(DevMakeColor(0xFF, 0x80, 0, 0), 2, 8);
    DrawSquare(5, 10);
    Picture picture = Read();
    EXPECT_EQ(picture.At(32, 32), 0xFF8000u);
    EXPECT_EQ(picture.At(18, 18), 0xFF8000u); // half as wide as the view
    EXPECT_EQ(picture.At(14, 14), 0u);

    DevSetFogEnabled(0);
    // Slightly nearer than the first square, whose depth is still in the buffer and would hide one
    // that lies farther away.
    DrawSquare(5, 9);
    EXPECT_EQ(Read().At(32, 32), 0xFFFFFFu);
}

TEST_F(Device, LightsAreSwitchedOffInTurn) {
    D3DMATERIAL9 material{};
    material.Diffuse = {1, 1, 1, 1};
    DevSetMaterial(material);
    DevGetDevice()->SetRenderState(D3DRS_DIFFUSEMATERIALSOURCE, D3DMCS_MATERIAL);
    D3DLIGHT9 red{}, blue{};
    red.Type = blue.Type = D3DLIGHT_DIRECTIONAL;
    // The light shines straight against the normals of the square and so counts in full.
    red.Direction = blue.Direction = {0, 0, 1};
    red.Diffuse = {1, 0, 0, 1};
    blue.Diffuse = {0, 0, 1, 1};
    DevPushLight(red);
    DevPushLight(blue);
    // Lights leave in the reverse order of their coming: red and blue together, then red alone,
    // then none. The last turn pops once more with nothing left.
    for (const D3DCOLOR expected : {0xFF00FFu, 0xFF0000u, 0u}) {
        DrawSquare(1, 0.5f);
        EXPECT_EQ(Read().At(32, 32), expected);
        DevPopLight();
    }
}

TEST_F(Device, StagePresetsMixTheirTextures) {
    constexpr struct {
        int preset;
        D3DCOLOR expected;
    } cases[] = {{0, 0x508089},  {1, 0xC2FF62},  {2, 0x3040A0},  {3, 0xC22025},  {4, 0xFFC181},
                 {5, 0x3040A0},  {6, 0x2860A3},  {7, 0xFF1830},  {8, 0x2078BB},  {9, 0x8080CF},
                 {10, 0x98306C}, {11, 0x304078}, {12, 0x8080CF}, {14, 0x98306C}, {15, 0x408091}};
    IDirect3DTexture9* textures[] = {PlainTexture(0x80C080A0), PlainTexture(0xFF4080C0),
                                     PlainTexture(0x80FF2060)};
    for (DWORD stage = 0; stage < 3; ++stage)
        DevSetTexture(textures[stage], stage);
    const N5mVector towardsTheViewer{0, 0, 1};
    for (const auto& [preset, expected] : cases) {
        // The background matters to presets that blend. For preset 0, the first texture times the
        // vertex colour is 0x608014, and its alpha of 0x80 mixes that half and half with 0x4080FF
        // to 0x508089.
        DevClear(ClearTarget | ClearDepth, DevMakeColor(0x40, 0x80, 0xFF, 0));
        // Goes back to preset 0 first, so that each case starts from the same stages whatever came
        // before.
        DevApplyStagePreset(0);
        DevApplyStagePreset(preset, &towardsTheViewer);
        DrawRectangle(0, 0, Width, Height, 0xFF80FF20);
        const D3DCOLOR drawn = Read().At(5, 5);
        // Compares each channel by itself and allows a difference of 2 for rounding.
        for (const int shift : {0, 8, 16})
            EXPECT_NEAR(int(drawn >> shift & 255), int(expected >> shift & 255), 2)
                << "preset " << preset << ", bit " << shift;
    }
    for (IDirect3DTexture9*& texture : textures)
        DevReleaseTexture(texture);
}

TEST_F(Device, DrawsWithShadersFromFiles) {
    WriteWholeFile("move.vsh", "vs_1_1\ndcl_position v0\nadd oPos, v0, c0\nmov oD0, c1\n");
    WriteWholeFile("swap.psh", "ps_1_1\nmul r0, v0, c0\n");
    WriteWholeFile("broken.vsh", "vs_1_1\ndcl_position v0\nmove oPos, v0\n");
    const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                          D3DDECL_END()};
    // The odd start value shows below that a failed load leaves the caller's variable alone.
    DWORD vertexShader = 0, pixelShader = 0, none = 77;
    ASSERT_EQ(DevLoadVertexShader("move.vsh", elements, vertexShader), S_OK);
    ASSERT_EQ(DevLoadPixelShader("swap.psh", pixelShader), S_OK);
    EXPECT_EQ(vertexShader, 1u);
    EXPECT_EQ(pixelShader, 1u);
    // One has an unknown instruction, one is a pixel shader and one does not exist.
    for (const char* path : {"broken.vsh", "swap.psh", "missing.vsh"})
        EXPECT_EQ(DevLoadVertexShader(path, elements, none), E_FAIL) << path;
    EXPECT_EQ(none, 77u);

    // The vertex shader adds the first four numbers to the position and takes the next four,
    // yellow, as the colour. The pixel shader multiplies that by a constant without red, which
    // leaves green. Moved by 1, the square covers only the right half of the picture.
    const float toTheRight[] = {1, 0, 0, 0, 1, 1, 0, 1}, withoutRed[] = {0, 1, 1, 1};
    DevSetVertexShaderConstants(0, toTheRight, 2);
    DevSetPixelShaderConstants(0, withoutRed, 1);
    DevSetPixelShader(pixelShader);
    DevSetRenderState(StateCull, D3DCULL_NONE);
    IDirect3DVertexBuffer9* buffer = nullptr;
    const float corners[] = {-1, 1, 0, 1, 1, 0, -1, -1, 0, 1, -1, 0};
    DevCreateVertexBuffer(sizeof corners, 0, buffer);
    void* data = nullptr;
    DevLockBuffer(buffer, data);
    std::memcpy(data, corners, sizeof corners);
    DevUnlockBuffer(buffer);
    // Four corners of three floats make a stride of 12 bytes and a strip of two triangles.
    DevDrawVertexBuffer(buffer, 12, vertexShader, D3DPT_TRIANGLESTRIP, 0, 2, 1);
    DevReleaseBuffer(buffer);
    EXPECT_EQ(Read().At(40, 32), 0x00FF00u);
    EXPECT_EQ(Read().At(24, 32), 0u);

    // Numbers of shaders begin at 1, so 0 can't be released.
    EXPECT_EQ(DevReleasePixelShader(0), D3DERR_INVALIDCALL);
    DevReleaseVertexShader(vertexShader);
    ASSERT_EQ(DevLoadVertexShader("move.vsh", elements, vertexShader), S_OK);
    EXPECT_EQ(vertexShader, 2u); // places are not used again
}

TEST_F(Device, BrightnessFollowsTheRedTableAndComesBack) {
    D3DGAMMARAMP ramp;
    GammaTable table;
    DevGetGammaTable(table);
    // Blue is emptied, yet the ramp must come out the same for it, because only the red table
    // counts.
    for (float& value : table.blue)
        value = 0;
    table.red[10] = 0.5f;
    table.red[11] = 7;
    DevSetGammaTable(table);
    DevSetGammaExponent(2);
    DevApplyGamma();
    DevGetDevice()->GetGammaRamp(0, &ramp);
    // 0.5 squared is 0.25, and a quarter of 65535 rounds to 16384. The 7 squared is far above 1
    // and is held at 65535.
    EXPECT_EQ(ramp.blue[10], 16384);
    EXPECT_EQ(ramp.green[11], 65535);
    DevRestoreGamma();
    DevGetDevice()->GetGammaRamp(0, &ramp);
    // The plain ramp is the index times 257: 10 gives 2570 and 255 gives 65535.
    EXPECT_EQ(ramp.red[10], 2570);
    EXPECT_EQ(ramp.blue[255], 65535);
}

TEST_F(Device, SavesThePresentedPicture) {
    DrawRectangle(0, 0, 32, 8, 0xFFFF0000);
    DevPresent();
    // Clears the back buffer after presenting, so the red can only come from the picture that was
    // shown.
    DevClear(ClearTarget, 0);
    ASSERT_EQ(DevSaveScreenshot("shot.bmp"), S_OK);
    TextureImage image;
    ASSERT_TRUE(image.LoadFile("shot.bmp") && image.Convert(ImageARGB32));
    EXPECT_EQ(image.width, Width);
    // Rows are counted from the bottom of the image. A pixel has four bytes, blue first, and the
    // third is red.
    const auto at = [&](UINT x, UINT y) { return image.pixels[((Height - 1 - y) * Width + x) * 4 + 2]; };
    EXPECT_EQ(at(31, 7), 255);
    EXPECT_EQ(at(32, 7), 0);
    EXPECT_EQ(at(31, 8), 0);
    EXPECT_TRUE(FAILED(DevSaveScreenshot("no such folder/shot.bmp")));
}

TEST(DeviceCreation, FollowsTheVideoSettings) {
    constexpr struct {
        bool windowed;
        DWORD formatBit;
        int depthKind;
        UINT refresh;
        D3DFORMAT expectedFormat, expectedDepth;
        UINT expectedRefresh;
    } cases[] = {
        {true, TextureA8R8G8B8, Depth24Stencil8, 85, D3DFMT_X8R8G8B8, D3DFMT_D24S8, 0},
        {false, TextureR5G6B5, Depth16, 85, D3DFMT_R5G6B5, D3DFMT_D16, 85},
        {false, TextureA8R8G8B8, DepthNone, 0, D3DFMT_X8R8G8B8, D3DFMT_UNKNOWN, 60},
    };
    for (const auto& [windowed, formatBit, depthKind, refresh, format, depth, expectedRefresh] : cases) {
        // In a window the wished refresh rate is dropped and becomes 0. On the full screen 85 is
        // kept, and 0 becomes 60. A format with alpha gives a back buffer without it.
        ASSERT_EQ(DevCreateDevice(nullptr, 640, 480, windowed, formatBit, depthKind, 2, refresh, 999), S_OK);
        const D3DPRESENT_PARAMETERS& made = DevGetPresentParameters();
        EXPECT_EQ(made.BackBufferFormat, format);
        EXPECT_EQ(made.AutoDepthStencilFormat, depth);
        EXPECT_EQ(made.FullScreen_RefreshRateInHz, expectedRefresh);
        // Each device has to go before the next is made, and the last check relies on none being
        // left.
        DevReleaseDevice();
    }
    EXPECT_EQ(DevGetDevice(), nullptr);
}

TEST_F(Device, ALostDeviceBringsBackTheSamePicture) {
    IDirect3DTexture9* green = PlainTexture(0xFF00FF00);
    RenderTargetSet* set = AcquireRenderTargets(32, 32, TextureA8R8G8B8, 1, 1);
    ASSERT_TRUE(set);
    // Paints the left half of the target green over blue, then draws the target on the screen from
    // 8 to 56. Green so reaches from 8 to 32 and blue from there on.
    const auto drawFrame = [&] {
        IDirect3DSurface9 *screen = nullptr, *target = nullptr;
        DevGetDevice()->GetRenderTarget(0, &screen);
        set->Shared(0)->GetSurfaceLevel(0, &target);
        DevGetDevice()->SetRenderTarget(0, target);
        DevClear(ClearTarget, DevMakeColor(0, 0, 0xFF, 0xFF));
        DevSetTexture(green, 0);
        DrawRectangle(0, 0, 16, 32);
        DevGetDevice()->SetRenderTarget(0, screen);
        // Both calls that fetched these surfaces added a reference. One left over would make the
        // later Reset fail.
        target->Release();
        screen->Release();
        DevClear(ClearTarget | ClearDepth, 0);
        DevSetTexture(set->Shared(0), 0);
        DrawRectangle(8, 8, 56, 56);
        // Takes the target out of its stage, so that the device does not hold on to it when it is
        // released.
        DevSetTexture(nullptr, 0);
        return Read();
    };
    const Picture before = drawFrame();
    EXPECT_EQ(before.At(10, 10), 0x00FF00u);
    EXPECT_EQ(before.At(50, 10), 0x0000FFu);

    ForceDeviceLoss();
    EXPECT_EQ(DevCheckDevice(), DeviceLost);
    EXPECT_EQ(DevCheckDevice(), DeviceReadyForReset);
    // The order is fixed: Reset fails while render targets still exist, and they can only be made
    // again after it. The set itself stays and gives null for its textures in between.
    EXPECT_EQ(ReleaseAllRenderTargets(), 2u);
    EXPECT_EQ(set->Own(0), nullptr);
    ASSERT_EQ(DevGetDevice()->Reset(&DevGetPresentParameters()), S_OK);
    EXPECT_EQ(RecreateAllRenderTargets(), 2u);
    EXPECT_EQ(DevCheckDevice(), DeviceUsable);
    // The green texture is not made anew here, so it has to come through the reset with its
    // contents.
    EXPECT_TRUE(drawFrame() == before);

    ReleaseRenderTargets(set);
    DevReleaseTexture(green);
}

} // namespace
