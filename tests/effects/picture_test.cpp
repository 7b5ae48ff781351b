/*
 * Checks what is done to a whole picture: mixing with the one before, bending, bloom, halo, depth
 * of field, points and cube maps. The drawing goes into the capture between begin and end of the
 * ScreenEffect, and end brings it to the target, where EndPicture reads it. Places and colours are
 * chosen so that single pixels can be worked out beforehand. The last test records all states of
 * the device before and after each piece of work, because whatever is drawn next relies on them
 * being unchanged.
 */
#include "effects/drawing.h"
#include "effects/environment_cube_map.h"
#include "effects/glow.h"
#include "effects/point_silhouettes.h"
#include "effects/screen_effect.h"
#include "engine/render/device_objects.h"
#include "engine/render/render_targets.h"
#include "tests/effects/stage.h"

#include <map>

namespace {

// Everything that the device is set to.
std::map<std::string, std::uint64_t> DeviceStates() {
    IDirect3DDevice9& device = *DevGetDevice();
    std::map<std::string, std::uint64_t> states;
    const auto add = [&](const char* kind, DWORD index, DWORD state, std::uint64_t value) {
        states[std::string(kind) + " " + std::to_string(index) + "/" + std::to_string(state)] = value;
    };
    // The getters of Direct3D add a reference, which is given back at once. Only the address is
    // kept, to be compared and never used; null counts as 0.
    const auto addObject = [&](const char* kind, DWORD index, IUnknown* object) {
        add(kind, index, 0, std::uint64_t(object));
        if (object)
            object->Release();
    };
    const auto addTransform = [&](DWORD kind) {
        D3DMATRIX matrix;
        device.GetTransform(kind, &matrix);
        // The bits are compared instead of the numbers, so even the smallest change is noticed.
        for (DWORD i = 0; i < 16; ++i)
            add("transform", kind, i, std::bit_cast<std::uint32_t>(matrix.m[i / 4][i % 4]));
    };
    DWORD value = 0;
    // The limits here and below lie just past the last state of each kind in Direct3D 9. Numbers
    // that the device refuses are left out.
    for (DWORD state = 0; state < 210; ++state)
        if (device.GetRenderState(state, &value) == D3D_OK)
            add("render state", 0, state, value);
    for (DWORD stage = 0; stage < 8; ++stage) {
        for (DWORD state = 0; state < 33; ++state)
            if (device.GetTextureStageState(stage, state, &value) == D3D_OK)
                add("stage", stage, state, value);
        for (DWORD state = 0; state < 14; ++state)
            if (device.GetSamplerState(stage, state, &value) == D3D_OK)
                add("sampler", stage, state, value);
        IDirect3DBaseTexture9* texture = nullptr;
        device.GetTexture(stage, &texture);
        addObject("texture", stage, texture);
    }
    for (const DWORD kind : {DWORD(D3DTS_VIEW), DWORD(D3DTS_PROJECTION), DWORD(D3DTS_WORLD)})
        addTransform(kind);
    IDirect3DSurface9 *target = nullptr, *depth = nullptr;
    device.GetRenderTarget(0, &target);
    device.GetDepthStencilSurface(&depth);
    addObject("target", 0, target);
    addObject("depth", 0, depth);
    IDirect3DVertexShader9* vertices = nullptr;
    IDirect3DPixelShader9* pixels = nullptr;
    device.GetVertexShader(&vertices);
    device.GetPixelShader(&pixels);
    addObject("vertex shader", 0, vertices);
    addObject("pixel shader", 0, pixels);
    return states;
}

// Something that glows in whatever shape the given function draws.
struct Lamp : Glowable {
    explicit Lamp(std::function<void()> draw)
        : draw(std::move(draw)) {}
    void RenderGlowSource() override { draw(); }
    std::function<void()> draw;
};

class PictureEffects : public Stage {
protected:
    PictureEffects()
        : Stage(160, 120) {}

    // The effect needs the device of the stage, so it is made after the stage and dropped before
    // it.
    void SetUp() override {
        Stage::SetUp();
        effect = MakeScreenEffect("none.ini");
    }
    void TearDown() override {
        effect.reset();
        Stage::TearDown();
    }

    // A picture of one colour goes through the effect.
    Picture Show(D3DCOLOR colour, float amount, bool distorted) {
        DevBeginScene();
        effect->begin();
        // DevClear takes red and blue the other way round than pictures give them, hence the
        // conversion. The capture is cleared opaque whatever the colour says.
        DevClear(ClearTarget | ClearDepth, DevToD3DColor(colour | 0xFF000000));
        effect->end(amount, distorted);
        return EndPicture();
    }
    // A white spot: no light, no texture, and no colour given.
    void DrawSpot(float x, float y, float size) {
        DevApplyStagePreset(0);
        DevSetRenderState(StateLighting, 0);
        DevSetTexture(nullptr, 0);
        DrawRectangle(x, y, x + size, y + size);
    }

    std::unique_ptr<ScreenEffect> effect;
};

} // namespace

TEST_F(PictureEffects, BlendWithThePictureBefore) {
    EXPECT_EQ(Show(0x804020, 1, false).At(80, 60), 0x804020u);
    // Half of black and half of the picture before: 0x80 becomes 0x40, and with the next call
    // 0x20.
    EXPECT_TRUE(IsNearly(Show(0x000000, 0.5f, false).At(80, 60), 0x402010));
    EXPECT_TRUE(IsNearly(Show(0x000000, 0.5f, true).At(80, 60), 0x201008)) << "nothing bends it";
    DevBeginScene();
    DevClear(ClearTarget, 0);
    // Shows the last result once more without a new capture, so it is still 0x201008 and hasn't
    // been halved again.
    effect->Recompose(1, false);
    EXPECT_TRUE(IsNearly(EndPicture().At(80, 60), 0x201008));
}

// With bloom it is another shader that bends.
TEST_F(PictureEffects, BendThePicture) {
    const auto bend = [&](DWORD distortion, bool blooms) {
        DevBeginScene();
        effect->begin();
        // Fills the whole distortion with one value. Blue moves the picture sideways, green moves
        // it up or down, and red is the share of light that remains.
        effect->ClearCapture(distortion);
        DevClear(ClearTarget, 0);
        DrawSpot(80, 60, 4);
        effect->end(1, true, blooms);
        return EndPicture();
    };
    for (const bool blooms : {false, true}) {
        const auto show = [&](DWORD distortion) { return bend(distortion, blooms); };
        // The round before has left a mirrored matrix behind.
        effect->SetEmbmParams({});
        EXPECT_EQ(show(ScreenEffect::NoDistortion).At(82, 62), 0xFFFFFFu);
        // Half of an eighth: what is seen comes from ten pixels further right, or seven and a half below.
        EXPECT_EQ(show(0x00FF0080).At(72, 62), 0xFFFFFFu);
        // The spot covers 80 to 84, but this pixel now shows what is at 92, which is black.
        EXPECT_EQ(show(0x00FF0080).At(82, 62), 0u);
        EXPECT_EQ(show(0x00FF8000).At(82, 54), 0xFFFFFFu);
        EXPECT_TRUE(IsNearly(show(0x00800000).At(82, 62), 0x808080)) << "less light";
        // The first number turns the sideways shift round, so 92 shows what is at 82.
        effect->SetEmbmParams({-1, 0, 0, 1});
        EXPECT_EQ(show(0x00FF0080).At(92, 62), 0xFFFFFFu);
    }
}

// Only what is drawn bends, and only in its own picture.
TEST_F(PictureEffects, BendWhereSomethingIsDrawn) {
    const auto show = [&](bool draws) {
        DevBeginScene();
        effect->begin();
        effect->ClearCapture(ScreenEffect::NoDistortion);
        DevClear(ClearTarget, 0xFF808080);
        if (draws) {
            // While this lives, drawing goes into the distortion instead of the picture. It has to
            // end before end() uses what was drawn.
            const DistortionScope scope(*effect);
            DrawRectangle(20, 20, 40, 40, 0xFF000000); // takes all light
        }
        effect->end(1, true);
        return EndPicture();
    };
    const Picture plain = show(false), bent = show(true);
    EXPECT_EQ(plain.At(30, 30), 0x808080u);
    EXPECT_EQ(bent.At(30, 30), 0u);
    EXPECT_EQ(bent.At(50, 30), 0x808080u);
    // The rectangle of the picture before must not remain in the distortion.
    EXPECT_EQ(show(false), plain);
}

TEST_F(PictureEffects, GiveBrightThingsAHalo) {
    const Glow glow;
    // Drawn at a quarter of the size, the spot covers 56 to 104 on the screen. So 80 is inside it,
    // 112 is 8 pixels beyond its edge and sees only the halo, and the corner is too far away for
    // either.
    Lamp lamp([&] { DrawSpot(14, 14, 12); }); // a quarter as large as the picture
    DevBeginScene();
    DevClear(ClearTarget, 0);
    Glow::RenderGlowable(lamp, 1);
    const Picture halo = EndPicture();
    halo.SavePng("glow.png");
    EXPECT_GT(halo.At(80, 60) & 255, 20u);
    EXPECT_GT(halo.At(112, 60) & 255, 2u);
    EXPECT_LT(halo.At(4, 4) & 255, 8u);

    // A line one pixel high across the small picture. Enlarged four times it could show steps, so
    // rows three apart may differ by 3 at most.
    Lamp wire([&] {
        for (int x = 0; x < 40; ++x)
            DrawSpot(x, 14, 1);
    });
    DevBeginScene();
    DevClear(ClearTarget, 0);
    Glow::RenderGlowable(wire, 1);
    const Picture even = EndPicture();
    for (UINT y = 30; y < 60; ++y)
        EXPECT_NEAR(even.At(80, y) & 255, even.At(80, y + 3) & 255, 3) << "stripes at " << y;

    effect->strength = 1;
    DevBeginScene();
    DevClear(ClearTarget, 0);
    DrawSpot(70, 50, 20);
    effect->DrawBlur(ScreenEffect::Bloom);
    const Picture bloom = EndPicture();
    bloom.SavePng("bloom.png");
    EXPECT_EQ(bloom.At(80, 60), 0xFFFFFFu);
    // The spot ends at 90: 4 pixels further there is bloom, 40 further hardly any.
    EXPECT_GT(bloom.At(94, 60) & 255, 5u);
    EXPECT_LT(bloom.At(130, 60) & 255, 5u);

    DevBeginScene();
    effect->begin();
    DevClear(ClearTarget, 0);
    DrawSpot(70, 50, 20);
    // Bloom within end() has to give the same as a picture drawn first and then given to DrawBlur.
    effect->end(1, false, true);
    const Picture atOnce = EndPicture();
    for (UINT x = 0; x < 160; ++x)
        EXPECT_TRUE(IsNearly(atOnce.At(x, 60), bloom.At(x, 60))) << x;

    DevBeginScene();
    DevClear(ClearTarget, 0xC0C0C0);
    effect->DrawBlur(ScreenEffect::Bloom);
    // The ground is 192. If bloom raised it to full white, differences within a bright sky would
    // be lost.
    EXPECT_LT(EndPicture().At(80, 60) & 255, 250u) << "a bright sky keeps its clouds";
}

// A wall with a bright edge stands in the focus, then far behind it.
TEST_F(PictureEffects, BlurWhatIsOutOfFocus) {
    ScreenEffect::SetDofParams({1, -1, 0.5f, 0.5f});
    MeshData mesh;
    // Four corners of five floats, place and texture, which makes the stride of 20. The wall
    // begins at x = 0, so its edge is in the middle of the picture.
    const float corners[] = {-1, -1, 0, 0, 0, -1, 1, 0, 0, 1, 1, -1, 0, 1, 0, 1, 1, 0, 1, 1};
    mesh.vertices.reset(DevMakeVertexBuffer(corners, sizeof corners, VertexPosition | VertexTexture1));
    mesh.material = std::make_unique<N5tMaterial>();
    mesh.vertexFormat = VertexPosition | VertexTexture1;
    mesh.stride = 20;
    mesh.vertexCount = 4;
    mesh.primitiveType = D3DPT_TRIANGLESTRIP;
    mesh.primitiveCount = 2;
    N5tObject wall("wall", {}, 2, std::move(mesh));
    const auto draw = [&](float distance) {
        BeginPicture(0, 0xFFFFFF);
        DevSetTransform(TransformView, {});
        DevSetRenderState(StateCull, 1);
        // The wall goes through this pass only, drawn with the callback. At 10 it stands exactly
        // in the focus, at 200 far behind it.
        const DrawCallback* callback = effect->BeginDepthPass(10, 2);
        {
            const WorldPlace place(ScalingMatrix(500) * TranslationMatrix({0, 0, distance}));
            wall.Draw(DrawWithCallback | DrawUnculled, callback);
        }
        effect->EndDepthPass();
        effect->DrawBlur(ScreenEffect::DepthOfField);
        return EndPicture();
    };
    const Picture sharp = draw(10), blurred = draw(200);
    blurred.SavePng("focus.png");
    // Four pixels to either side of the edge at 80. Blur carries light to the dark side and takes
    // it from the bright one.
    EXPECT_EQ(sharp.At(76, 60), 0u);
    EXPECT_EQ(sharp.At(84, 60), 0xFFFFFFu);
    EXPECT_GT(blurred.At(76, 60) & 255, 10u);
    EXPECT_LT(blurred.At(84, 60) & 255, 245u);
}

TEST_F(PictureEffects, DrawAllPointsHoweverMany) {
    const auto points = MakePointSiluettes();
    BeginPicture(0, 0);
    DevSetTransform(TransformView, {});
    // A grid of ten by ten, far enough apart for each point to be a peak of its own.
    for (int i = 0; i < 100; ++i)
        points->AddPoint({float(i % 10) * 10 - 45, float(i / 10) * 6 - 27, 100});
    points->Flush();
    points->Flush(); // nothing is left
    const Picture picture = EndPicture();
    int seen = 0;
    for (UINT y = 1; y + 1 < Height; ++y)
        for (UINT x = 1; x + 1 < Width; ++x) {
            const auto light = [&](UINT atX, UINT atY) { return picture.At(atX, atY) & 255; };
            // Counts peaks of light. Equal neighbours are allowed on the left and above but not on
            // the right and below, so a peak two pixels wide counts once. The border is left out
            // because all four neighbours are read.
            seen += light(x, y) > 50 && light(x, y) >= light(x - 1, y) && light(x, y) > light(x + 1, y) &&
                    light(x, y) >= light(x, y - 1) && light(x, y) > light(x, y + 1);
        }
    EXPECT_EQ(seen, 100);
}

TEST_F(PictureEffects, DrawTheFacesOfTheSurroundings) {
    const auto map = MakeEnvironmentCubeMap(64); // larger than half of the picture's height
    // In the order of the faces in Direct3D. The view of a face must turn its own axis to +z,
    // straight ahead.
    const N5mVector ahead[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
    for (int face = 0; face < 6; ++face) {
        const N5mMatrix faceView = map->BeginFace(face);
        N5mVector seen;
        EXPECT_NEAR(ahead[face].TransformDirection(seen, faceView).z, 1, 1e-5) << face;
        // The lowest byte is red for DevClear, so each face gets a red of its own, from 40 to 240.
        DevClear(ClearTarget, DWORD(0xFF000000 + 40 * (face + 1)));
        map->EndFace();
        // Going on with a face gives the same view and keeps what is there: the colour is still
        // read below.
        EXPECT_NEAR(ahead[face].TransformDirection(seen, map->ContinueFace()).z, 1, 1e-5) << face;
        map->EndFace();
        map->Finish();
        IDirect3DSurface9* surface = nullptr;
        map->GetTexture()->GetCubeMapSurface(D3DCUBEMAP_FACES(face), 0, &surface);
        // The last pixel is read, as it would be missing if the face were cut to the size of the
        // screen.
        EXPECT_EQ(ReadPicture(DevGetDevice(), surface).At(63, 63) >> 16, 40u * UINT(face + 1));
        surface->Release();
    }
}

// At every size of the window, and after a reset of the device.
TEST_F(PictureEffects, LeaveTheDeviceAsItWas) {
    const Glow glow;
    Lamp lamp([&] { DrawSpot(5, 5, 4); });
    const auto points = MakePointSiluettes();
    const auto map = MakeEnvironmentCubeMap(32);
    const TestTexture texture(4, 4, {0xFF102030});
    const std::pair<const char*, std::function<void()>> works[] = {
        {"capture",
         [&] {
             effect->begin();
             effect->ClearCapture(0);
             effect->end(0.5f, true);
         }},
        {"capture without distortion",
         [&] {
             effect->begin();
             effect->end(1, false);
         }},
        {"again", [&] { effect->Recompose(0.5f, true); }},
        {"distortion", [&] { effect->DrawToSceneTexture(texture); }},
        {"depth",
         [&] {
             effect->BeginDepthPass(10, 2);
             effect->EndDepthPass();
         }},
        {"blur", [&] { effect->DrawBlur(ScreenEffect::DepthOfField | ScreenEffect::Bloom); }},
        {"halo", [&] { Glow::RenderGlowable(lamp, 1); }},
        {"points",
         [&] {
             points->AddPoint({0, 0, 10});
             points->Flush();
         }},
        {"surroundings",
         [&] {
             map->BeginFace(2);
             map->EndFace();
         }},
    };
    // Smaller, larger, and the same size again, which is a reset without any change of size.
    for (const auto& [width, height] : {std::pair{160u, 120u}, {64u, 48u}, {400u, 300u}, {400u, 300u}}) {
        // A Direct3D 9 device refuses to reset while objects in its default memory exist. So
        // everything is released first and made again only after the reset.
        ReleaseAllDeviceObjects();
        ReleaseAllRenderTargets();
        ReleaseAllCubeRenderTargets();
        ReloadEffects(false);
        DevGetPresentParameters().BackBufferWidth = width;
        DevGetPresentParameters().BackBufferHeight = height;
        DevGetDevice()->Reset(&DevGetPresentParameters());
        RecreateAllRenderTargets();
        RecreateAllCubeRenderTargets();
        RestoreAllDeviceObjects();
        ReloadEffects(true);
        DevBeginScene();
        effect->begin();
        effect->ClearCapture(ScreenEffect::NoDistortion);
        DevClear(ClearTarget, 0xFF123456);
        {
            const DistortionScope scope(*effect);
            DrawSpot(1, 1, 4);
        }
        effect->end(1, true);
        // The last pixel shows that the capture has the new size. 0x123456 comes back as 0x563412
        // because DevClear has red and blue swapped.
        EXPECT_EQ(EndPicture().At(width - 1, height - 1), 0x563412u) << width;

        DevBeginScene();
        // Starts all works from a known state.
        DevApplyStagePreset(0);
        DevSetDepthTest(1);
        for (const auto& [name, work] : works) {
            // Taken anew for each work, so that a failure names the one that caused it.
            const auto before = DeviceStates();
            work();
            for (const auto& [state, value] : DeviceStates())
                EXPECT_EQ(value, before.at(state))
                    << name << ": " << state << " at " << width << " x " << height;
        }
        DevEndScene();
        Show(0x123456, 1, false); // ends with a plain distortion
        effect->ClearCapture(ScreenEffect::NoDistortion);
    }
}
