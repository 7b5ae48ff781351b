/*
 * Tests the blend pass that blurs a texture, and the shadows that fall on a model. The fixture
 * makes two targets of 512x512, between which the pass goes by turns. The first test sends a
 * single dot through one turn. The second builds a floor and a plate, draws them under two light
 * directions and compares pixels in the shadow and beside it.
 */
#include "content/make/model_writer.h"
#include "engine/render/device.h"
#include "engine/render/scene.h"
#include "engine/render/scene_lights.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

namespace {

class SoftShadows : public Drawing {
protected:
    SoftShadows()
        : Drawing(128, 128) {}

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        for (IDirect3DTexture9*& target : targets)
            DevCreateTexture(512, 512, 1, TextureA8R8G8B8, target, TextureRenderTarget);
        // The pass is given its textures before it is created. TearDown goes the other way: first
        // the pass, then the textures, last the base class.
        SetBlendPassTextures(targets[0], targets[1]);
        CreateBlendPass();
    }
    void TearDown() override {
        ReleaseBlendPass();
        SetBlendPassTextures(nullptr, nullptr);
        for (IDirect3DTexture9*& target : targets)
            DevReleaseTexture(target);
        Drawing::TearDown();
    }

    IDirect3DTexture9* targets[2] = {};
};

} // namespace

TEST_F(SoftShadows, TheBlurGoesToAndFro) {
    // A count of 0 gives back the second texture, so that one is the source of the first turn,
    // which ends in targets[0]. The dot therefore has to go into targets[1].
    EXPECT_EQ(DrawBlendPass(targets[0], targets[1], 512, 512, 0), targets[1]);
    // A white dot in the second texture.
    IDirect3DSurface9 *back = nullptr, *surface = nullptr;
    DevGetDevice()->GetRenderTarget(0, &back);
    targets[1]->GetSurfaceLevel(0, &surface);
    DevGetDevice()->SetRenderTarget(0, surface);
    DevGetDevice()->SetDepthStencilSurface(nullptr); // it is smaller
    DevClear(ClearTarget, 0);
    constexpr D3DRECT dot = {256, 256, 257, 257};
    DevGetDevice()->Clear(1, &dot, D3DCLEAR_TARGET, 0xFFFFFFFF, 1, 0);
    DevSetRenderState(StateCull, D3DCULL_NONE);
    DevSetDepthTest(0);
    DevGetDevice()->SetRenderState(D3DRS_ALPHABLENDENABLE, 0);

    EXPECT_EQ(DrawBlendPass(targets[0], targets[1], 512, 512, 1), targets[0]);
    const Picture once = ReadPicture(DevGetDevice(), targets[0]);
    std::string corners;
    // The dot is spread over four texels with a quarter of its light each: 255 / 4 is about 64,
    // and (64 + 8) / 16 = 4. Blue values from 56 to 71 pass as x, other colours show as a question
    // mark and black as a full stop.
    for (UINT y = 256; y <= 258; ++y)
        for (UINT x = 256; x <= 258; ++x)
            corners += ((once.At(x, y) & 0xFF) + 8) / 16 == 4 ? 'x' : once.At(x, y) ? '?' : '.';
    EXPECT_EQ(corners, "x.x...x.x");
    // The back buffer is put back before the references that GetRenderTarget and GetSurfaceLevel
    // added are given up.
    DevGetDevice()->SetRenderTarget(0, back);
    surface->Release();
    back->Release();
}

// A floor with a small plate over its middle, each with its own half of the shadow texture.
TEST_F(SoftShadows, FallWhereTheLightDoesNotReach) {
    ModelWriter file(ModelWriter::Binary);
    const N5mMatrix none;
    const std::int16_t at = 0;
    file.Open("GANI", "bones", N5mVector(), 10.0f, none, 1, none);
    file.Open("OBJI", "face", N5mVector(), 3.0f, "SKINSHADOW", 0x80, 0);
    file.Add(7);
    file.Add(at, at, "FLOAT3", "DEFAULT", "POSITION", std::uint8_t(0));
    file.Add(at, std::int16_t(12), "FLOAT3", "DEFAULT", "NORMAL", std::uint8_t(0));
    file.Add(at, std::int16_t(24), "FLOAT2", "DEFAULT", "TEXCOORD", std::uint8_t(0));
    file.Add(at, std::int16_t(32), "FLOAT3", "DEFAULT", "TANGENT", std::uint8_t(0));
    file.Add(at, std::int16_t(44), "FLOAT3", "DEFAULT", "BINORMAL", std::uint8_t(0));
    file.Add(at, std::int16_t(56), "FLOAT3", "DEFAULT", "BLENDWEIGHT", std::uint8_t(0));
    file.Add(at, std::int16_t(68), "UBYTE4", "DEFAULT", "BLENDINDICES", std::uint8_t(0));
    file.Add(8, 12, 4);
    // The floor spans -2..2 at height 0 with u from 0 to 0.5, the plate -0.5..0.5 at height 1 with
    // u from 0.5 to 1. If the halves overlapped, both would use the same texels of the shadow
    // texture.
    const struct { float size, height, firstU; } plates[] = {{2, 0, 0}, {0.5f, 1, 0.5f}};
    for (const auto& [size, height, firstU] : plates)
        for (const auto& [u, v] : {std::pair{0.0f, 0.0f}, {0.0f, 1.0f}, {1.0f, 1.0f}, {1.0f, 0.0f}})
            file.Add(N5mVector{size * (2 * u - 1), height, size * (2 * v - 1)}, N5mVector{0, 1, 0},
                     firstU + u / 2, v, N5mVector{1, 0, 0}, N5mVector{0, 0, 1}, N5mVector{1, 0, 0}, 0);
    for (const int plate : {0, 4})
        for (const int corner : {0, 2, 1, 0, 3, 2})
            file.Add(static_cast<std::int16_t>(plate + corner));
    N5tScene scene;
    N5tNode* root = scene.Load(file.Close().Close().Finish(), 0, "");
    ASSERT_TRUE(root);
    const TestTexture white(1, 1, {0xFFFFFFFF});
    // White, so that a pixel shows the light alone.
    scene.FindNode("face")->GetMaterial()->textures[0] = white;

    N5mMatrix view, projection, world;
    // The ray to the middle of the floor passes height 1 at z 3.33, while the plate begins at z
    // 3.5. So the camera looks under the plate and sees the shadow there.
    N5mMatrix::LookAt(view, {5, 6, 0}, {5, 0, 4}, {0, 1, 0});
    N5mMatrix::PerspectiveFov(projection, 1, 1, 1, 100);
    DevSetTransform(TransformView, view);
    DevSetTransform(TransformProjection, projection, 1);
    SetLightColor(1, 1, 1, 1, 0);
    SetLightColor(0, 0, 0, 0, 1);
    SetAmbientColor(0, 0, 0.25f, 1);
    const auto draw = [&](const N5mVector& light, const char* file) {
        SetLightDirection(light.x, light.y, light.z, 0);
        DevClear(ClearTarget | ClearDepth, 0);
        DevBeginScene();
        DevPushWorldMatrix(world.TranslationXYZ(5, 0, 4), 0);
        root->Draw();
        DevPopWorldMatrix();
        DevEndScene();
        Picture picture = Read();
        picture.SavePng(file);
        return picture;
    };
    const Picture picture = draw({0, -1, 0.001f}, "shadow.png");
    // Ambient blue is 0.25 * 255, about 0x40.
    EXPECT_NEAR(picture.At(64, 68), 0x000040, 1); // what is left is the light that is everywhere
    EXPECT_EQ(picture.At(40, 68), 0xFFFFFFu);
    EXPECT_EQ(picture.At(64, 90), 0xFFFFFFu);

    // Slanted light moves it to a corner, where it is softer.
    const Picture slanted = draw({1, -1, 1}, "slanted_shadow.png");
    // Falling by 1, this light also moves by 1 along x and z, so the middle of the shadow goes
    // from (0, 0) to (1, 1) on the floor. Red is the highest byte of the number and decides both
    // comparisons.
    EXPECT_LT(slanted.At(81, 52), 0x500000u);
    EXPECT_GT(slanted.At(64, 68), 0x800000u);

    DWORD culled = 0;
    DevGetDevice()->GetRenderState(D3DRS_CULLMODE, &culled);
    EXPECT_EQ(culled, DWORD(D3DCULL_CW));
}
