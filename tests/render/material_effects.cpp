/*
 * Draws a square with the game's model effects and compares pixels with colours worked out by
 * hand. SetUp prepares the vertex layout and plain transforms, SetParameters gives an effect its
 * lamps and matrices, a test then changes what it is about, and DrawWith runs Begin, Pass, the
 * square and End. Further tests cover bones, a shadow made in three passes, loading on other
 * threads during drawing, and the presence of each effect file. Device states stay set between
 * draws, so the order of steps matters.
 */
#include "platform/graphics/held.h"
#include "platform/system.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

#include <algorithm>
#include <atomic>
#include <functional>
#include <thread>

namespace {

// The effects of models, on a square that fills the picture and is seen and lit from its front.
class MaterialEffects : public Drawing {
protected:
    // The fields lie in memory just as the elements in SetUp list them, at offsets 0, 12, 24, 32,
    // 44, 56 and 68, 72 bytes in all. A change here needs the same change there.
    struct Vertex {
        float x, y;
        float z = 0.5f;
        N5mVector normal{0, 0, -1};
        float u, v;
        N5mVector tangent{1, 0, 0}, binormal{0, 1, 0};
        float weights[3] = {};
        BYTE bones[4] = {};
    };

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                              {0, 12, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_NORMAL, 0},
                                              {0, 24, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                              {0, 32, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_TANGENT, 0},
                                              {0, 44, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_BINORMAL, 0},
                                              {0, 56, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_BLENDWEIGHT, 0},
                                              {0, 68, D3DDECLTYPE_UBYTE4, 0, D3DDECLUSAGE_BLENDINDICES, 0},
                                              D3DDECL_END()};
        IDirect3DVertexDeclaration9* made = nullptr;
        DevGetDevice()->CreateVertexDeclaration(elements, &made);
        declaration = graphics::Held<IDirect3DVertexDeclaration9>::Adopt(made);
        // With plain matrices, corners at -1 and 1 land on the edges of the picture.
        for (int kind : {TransformView, TransformProjection, TransformWorld})
            DevSetTransform(kind, {});
        DevApplyStagePreset(0);
        DevSetRenderState(StateCull, D3DCULL_NONE);
        // No ambient light, so that the lamps alone decide the colour until a case asks for more.
        DevSetRenderState(StateAmbient, 0);
    }
    void TearDown() override {
        // Given up first, so that the fixture holds no device object when the base class is torn
        // down.
        declaration = {};
        Drawing::TearDown();
    }

    // As materials do it, seen from far away, with one lamp 60 degrees to the right.
    static void SetParameters(N5xEffect& effect) {
        DevSetMaterial({{1, 1, 1, 1}, {1, 1, 1, 1}, {}, {}, 0});
        for (int i = 0; i < 4; ++i) {
            // Row i of an identity matrix. Matrices are passed row by row with the shift in w, so
            // the 1000 below moves the square away from the eye along z.
            const D3DXVECTOR4 row{float(i == 0), float(i == 1), float(i == 2), float(i == 3)};
            effect.SetVector(("mTransform_row" + std::to_string(i)).c_str(), row);
            effect.SetVector(("mView_row" + std::to_string(i)).c_str(),
                             {row.x, row.y, row.z, i == 2 ? 1000.0f : row.w});
        }
        // Effects know the same lamp by different names, so each effect is given all of them.
        // Against the normal (0, 0, -1) the cosine is 0.5, which halves a lit colour. In vLight,
        // the vector times its w of 2 is this direction again.
        effect.SetVector("_vWLight0", {0.866f, 0, -0.5f, 0});
        effect.SetVector("vLight", {0.433f, 0, -0.25f, 2});
        effect.SetVector("vDirection", {0.866f, 0, -0.5f, 0});
        for (const char* lamp : {"cDiffuse0", "cDiffuse", "color"})
            effect.SetVector(lamp, {1, 1, 1, 1});
        effect.SetVector("cAmbient", {0, 0, 0, 1});
        effect.SetVector("cAlpha", {0, 0, 0, 1});
        effect.SetDword("index", 0);
    }

    // Up to the given x and at the given depth.
    void DrawSquare(const float (&weights)[3] = {}, float right = 1, float z = 0.5f) const {
        // The corners go in strip order, top left, top right, bottom left, bottom right, so that
        // two triangles cover the square. Texture coordinates run from 0 to 1 even if the square
        // is narrower.
        std::vector<Vertex> square = {
            {.x = -1, .y = 1, .z = z, .u = 0, .v = 0},
            {.x = right, .y = 1, .z = z, .u = 1, .v = 0},
            {.x = -1, .y = -1, .z = z, .u = 0, .v = 1},
            {.x = right, .y = -1, .z = z, .u = 1, .v = 1},
        };
        for (Vertex& vertex : square) {
            std::copy_n(weights, 3, vertex.weights);
            // The second weight belongs to bone 1; the other indices stay 0.
            vertex.bones[1] = 1;
        }
        IDirect3DVertexBuffer9* buffer = nullptr;
        DevCreateVertexBuffer(UINT(square.size() * sizeof(Vertex)), 0, buffer);
        void* data = nullptr;
        DevLockBuffer(buffer, data);
        std::memcpy(data, square.data(), square.size() * sizeof(Vertex));
        DevUnlockBuffer(buffer);
        DevGetDevice()->SetStreamSource(0, buffer, 0, sizeof(Vertex));
        DevGetDevice()->SetVertexDeclaration(declaration.Get());
        DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
        // Given back only after the draw call, which still reads from it.
        DevReleaseBuffer(buffer);
    }

    void DrawWith(N5xEffect& effect, const float (&weights)[3] = {}) const {
        // One pass is expected, as only pass 0 is drawn. A failed ASSERT leaves just this method,
        // and the calling test carries on.
        ASSERT_EQ(effect.Begin(), 1u);
        effect.Pass(0);
        DrawSquare(weights);
        effect.End();
    }

    // The largest gap in a single colour, with alpha ignored: 0x604040 and 0x404040 differ by 32.
    static int Difference(D3DCOLOR a, D3DCOLOR b) {
        int most = 0;
        for (int shift : {0, 8, 16})
            most = std::max(most, std::abs(int(a >> shift & 255) - int(b >> shift & 255)));
        return most;
    }

    graphics::Held<IDirect3DVertexDeclaration9> declaration;
};

} // namespace

TEST_F(MaterialEffects, DrawWhatTheirTexturesAndLampsSay) {
    // A single pixel gives the same colour at any texture coordinate. Normals are stored as value
    // * 127 + 128: EE 80 BF is (0.866, 0, 0.5) relative to the surface, and EE 80 40 is the lamp's
    // own direction (0.866, 0, -0.5).
    const TestTexture grey(1, 1, {0xFF808080}), glass(1, 1, {0x40000000}), green(1, 1, {0xFF002000}),
        tilted(1, 1, {0xFFEE80BF}), // towards the lamp
        towardsLamp(1, 1, {0xFFEE8040}), halfLight(1, 1, {0xFF804020});
    IDirect3DCubeTexture9* made = nullptr;
    DevGetDevice()->CreateCubeTexture(1, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &made, nullptr);
    const auto surroundings = graphics::Held<IDirect3DCubeTexture9>::Adopt(made);
    // All six faces are white, so the direction of a reflection does not matter.
    for (int face = 0; face < 6; ++face) {
        D3DLOCKED_RECT locked;
        made->LockRect(D3DCUBEMAP_FACES(face), 0, &locked, nullptr, 0);
        std::memset(locked.pBits, 255, 4);
        made->UnlockRect(D3DCUBEMAP_FACES(face), 0);
    }
    // Most colours follow from the grey 0x80 and the lamp's 0.5, which give 0x40. Ambient red of
    // 0.25 makes that 0.75 * 0x80 = 0x60, and a second blue lamp of 0.5 from the front makes it
    // 0x80. With the normal tilted to the lamp the grey comes through in full. Black glass with
    // alpha 0x40 leaves 0xFF - 0x40 = 0xBF of the background.
    const struct {
        const char* name;
        // Runs after the common parameters and textures, so it can replace them.
        std::function<void(N5xEffect&)> set;
        D3DCOLOR expected;
    } cases[] = {
        {"COVERING", [](N5xEffect&) {}, 0x404040},
        {"COVERING_S3",
         [](N5xEffect& e) {
             e.SetVector("cAmbient", {0.25f, 0, 0, 1});
         },
         0x604040},
        {"COVERING",
         [](N5xEffect& e) {
             e.SetVector("_vWLight1", {0, 0, -1, 0});
             e.SetVector("cDiffuse1", {0, 0, 0.5f, 0});
         },
         0x404080},
        {"COVERING", [&](N5xEffect& e) { e.SetTexture("texBump", tilted); }, 0x808080},
        {"COVERING", [&](N5xEffect& e) { e.SetTexture("texDLight", green); }, 0x406040},
        {"COVERING", [&](N5xEffect& e) { e.SetTexture("texEnvironment", made); }, 0x5F5F5F},
        {"GLASS", [&](N5xEffect& e) { e.SetTexture("texDiffuse", glass); }, 0x0000BF}, // the blue behind it
        {"COVERING_BUMPTTR", [&](N5xEffect& e) { e.SetTexture("texDiffuse", glass); }, 0x0000BF},
        {"SKINDF2", [](N5xEffect&) {}, 0x505050}, // (0.5 + 0.35) / 1.35
        {"SKINDF_PLAIN_S3", [](N5xEffect&) {}, 0x505050},
        {"LIGHTMAP6", [&](N5xEffect& e) { e.SetTexture("texLightMap", green); }, 0x405040},
        {"LIGHTMAP", [&](N5xEffect& e) { e.SetTexture("tex1", halfLight); }, 0x402010},
        {"LIGHTMAP5", [&](N5xEffect& e) { e.SetTexture("tex2", halfLight); }, 0x402010},
        {"ASTEROID",
         [&](N5xEffect&) {
             DevSetTexture(towardsLamp, 0);
             DevSetTexture(grey, 1);
             DevSetMaterial({{}, {}, {}, {0, 0, 0, 1}, 0});
         },
         0x808080},
        {"SKIN4",
         [](N5xEffect& e) {
             e.SetColor("color", {1, 0.5f, 0, 1});
         },
         0x4C2600}, // seen from nowhere
        {"DEFAULT", [](N5xEffect&) { DevSetRenderState(StateAmbient, 0xFFFF8000); }, 0x804000},
        {"LIGHTMAP_S1", [](N5xEffect&) {}, 0x804000},
    };
    // Nothing in the loop resets the ambient render state. LIGHTMAP_S1 sets nothing itself and
    // expects the light that DEFAULT left, so these two have to keep their order.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Blue, because DevClear has red in the low byte. It shows through glass, and an effect
        // that draws nothing is found out by it.
        DevClear(ClearTarget | ClearDepth, 0x00FF0000);
        const EffectHolder effect(LoadEffect(c.name));
        ASSERT_TRUE(effect);
        SetParameters(*effect);
        // The main texture has a different name from effect to effect.
        for (const char* texture : {"texDiffuse", "tex", "tex0", "texture0"})
            effect->SetTexture(texture, grey);
        c.set(*effect);
        DrawWith(*effect);
        const D3DCOLOR seen = Read().At(32, 32);
        EXPECT_LE(Difference(seen, c.expected), 2) << std::hex << seen << " instead of " << c.expected;
    }
}

TEST_F(MaterialEffects, FollowTheBones) {
    // The second bone lifts the square by its own height.
    const float bones[6][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0},
                               {1, 0, 0, 0}, {0, 1, 0, 2}, {0, 0, 1, 0}};
    for (const char* name : {"SKINDF", "SKINDF_S2", "SKINDF_PLAIN_S2", "SKIN1"}) {
        SCOPED_TRACE(name);
        // Each bone takes three rows with its shift in the last column, so the second one starts
        // at register 23. Setting them for each effect makes up for whatever the one before left
        // in the registers.
        DevSetVertexShaderConstants(20, bones[0], 6);
        DevClear(ClearTarget | ClearDepth, 0);
        const EffectHolder effect(LoadEffect(name));
        SetParameters(*effect);
        // Full ambient light keeps the square visible however the lamp falls on it.
        effect->SetVector("cAmbient", {1, 1, 1, 1});
        const TestTexture white(1, 1, {0xFFFFFFFF});
        effect->SetTexture("texDiffuse", white);
        // A weight of 0.6 on a lift of 2 raises the square by 1.2, so its lower edge moves from -1
        // to 0.2. Row 16 is still covered and row 30 is not. Without the bones row 30 would be
        // filled; with the second bone alone the square would leave the picture.
        DrawWith(*effect, {0.4f, 0.6f, 0});
        EXPECT_NE(Read().At(32, 16), 0u);
        EXPECT_EQ(Read().At(32, 30), 0u);
    }
}

// Something in front of the left half keeps the first lamp from it.
TEST_F(MaterialEffects, ThrowShadowsOnFaces) {
    IDirect3DDevice9* device = DevGetDevice();
    const EffectHolder face(LoadEffect("skinshadow3_s"));
    graphics::Held<IDirect3DTexture9> targets[2];
    graphics::Held<IDirect3DSurface9> surfaces[3];
    // The first two surfaces belong to textures that later passes read. The third is the target in
    // use so far, so the last pass draws into the picture that Read returns.
    for (int i = 0; i < 3; ++i) {
        IDirect3DSurface9* surface = nullptr;
        if (i < 2) {
            IDirect3DTexture9* made = nullptr;
            device->CreateTexture(Width, Height, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT,
                                  &made, nullptr);
            targets[i] = graphics::Held<IDirect3DTexture9>::Adopt(made);
            made->GetSurfaceLevel(0, &surface);
        } else {
            device->GetRenderTarget(0, &surface);
        }
        surfaces[i] = graphics::Held<IDirect3DSurface9>::Adopt(surface);
    }
    // Both squares of the first pass must reach the blending, which picks the nearer depth in
    // place of the depth test.
    DevSetDepthTest(0);
    ASSERT_EQ(face->Begin(), 3u);

    // The third row turns z into 0.5 * z + 0.5: the half square at 0 gets depth 0.5, the full one
    // at 0.5 gets 0.75.
    const float fromLamp[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0.5f, 0.5f}};
    DevSetVertexShaderConstants(0, fromLamp[0], 3);
    device->SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_MIN);
    device->SetRenderTarget(0, surfaces[0].Get());
    // Red and green start at their maximum, since MIN blending can only lower them.
    device->Clear(0, nullptr, D3DCLEAR_TARGET, 0xFFFFFF00, 1, 0);
    face->Pass(0);
    // Covers the left half, nearer to the lamp. The full square drawn next is deeper, so the
    // smaller value stays there.
    DrawSquare({}, 0, 0);
    DrawSquare();

    // Turns positions into texture coordinates, x from -1..1 to 0..1 and y upside down, as texture
    // rows run downwards. The third row is 1 minus the depth of the first pass, 0.25 for this
    // square.
    const float inDepths[3][4] = {{0.5f, 0, 0, 0.5f}, {0, -0.5f, 0, 0.5f}, {0, 0, -0.5f, 0.5f}};
    DevSetVertexShaderConstants(0, inDepths[0], 3);
    device->SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_ADD);
    // This target is not cleared. The full square has to replace its old content, so nothing may
    // be blended with it.
    device->SetRenderState(D3DRS_ALPHABLENDENABLE, 0);
    // The target changes before the first texture is bound for reading, as Direct3D 9 does not
    // allow a surface to be both at once.
    device->SetRenderTarget(0, surfaces[1].Get());
    DevSetTexture(targets[0].Get(), 0);
    face->Pass(1);
    DrawSquare();

    // The first four rows are an identity matrix; the other three are points on the viewer's side,
    // at negative z.
    const float view[7][4] = {{1, 0, 0, 0},   {0, 1, 0, 0},  {0, 0, 1, 0}, {0, 0, 0, 1},
                              {0, 0, -10, 1}, {0, 0, -1, 1}, {0, 0, -1, 1}};
    const float colours[3][4] = {{0.5f, 0.5f, 0.5f, 1}, {0, 0, 0, 1}, {0.25f, 0, 0, 1}};
    const TestTexture white(1, 1, {0xFFFFFFFF});
    DevSetVertexShaderConstants(0, view[0], 7);
    DevSetPixelShaderConstants(0, colours[0], 3);
    device->SetRenderTarget(0, surfaces[2].Get());
    DevSetTexture(white, 0);
    DevSetTexture(nullptr, 1);
    // The result of the second pass, which tells this pass where the shadow lies.
    DevSetTexture(targets[1].Get(), 2);
    face->Pass(2);
    DrawSquare();
    face->End();
    // In the shadow only the 0.25 of red from the last colour is left, 0x40. In the light each
    // channel gains 0x9F, and red reaches 0x40 + 0x9F = 0xDF.
    EXPECT_LE(Difference(Read().At(16, 32), 0x400000), 2);
    EXPECT_LE(Difference(Read().At(48, 32), 0xDF9F9F), 2) << std::hex << Read().At(48, 32);
}

TEST_F(MaterialEffects, LoadOnTwoThreadsWhileTheMainThreadDraws) {
    std::atomic<int> busy = 2;
    // Each holder is gone at the end of its statement, so effects are loaded and released in turn.
    // COVERING is in both lists and also drawn by the main thread, which puts the same effect to
    // use in three places.
    const auto load = [&](std::vector<const char*> names) {
        for (int i = 0; i < 10; ++i)
            for (const char* name : names)
                EXPECT_TRUE(EffectHolder(LoadEffect(name)));
        // Comes last, so the main thread keeps drawing until both have finished their ten rounds.
        --busy;
    };
    std::thread first(load, std::vector{"COVERING", "LIGHTMAP", "SKIN1"});
    std::thread second(load, std::vector{"GLASS", "COVERING", "DEFAULT"});
    const EffectHolder effect(LoadEffect("COVERING"));
    SetParameters(*effect);
    const TestTexture grey(1, 1, {0xFF808080});
    effect->SetTexture("texDiffuse", grey);
    do {
        DevClear(ClearTarget | ClearDepth, 0);
        DrawWith(*effect);
        // EXPECT and not ASSERT: leaving the test before the joins would destroy running threads
        // and end the program.
        EXPECT_LE(Difference(Read().At(32, 32), 0x404040), 2);
    } while (busy > 0);
    first.join();
    second.join();
}

// Every name that a material can have leads to an effect that this device draws.
TEST_F(MaterialEffects, AreThereForEveryName) {
    std::string boxes;
    // Collects the texts of message boxes and answers OK, so the test does not wait for somebody
    // to click.
    const MessageBoxHook previous = SetMessageBoxHook([&](const std::string& text, const auto&, auto) {
        boxes += text + "\n";
        return IDOK;
    });
    int count = 0;
    for (const auto& file : std::filesystem::directory_iterator(GAME_FOLDER "/FX/N5DI")) {
        if (file.path().extension() != ".ef")
            continue;
        const std::string name = file.path().stem();
        const EffectHolder effect(LoadEffect(name.c_str()));
        EXPECT_TRUE(effect && effect->Begin() > 0) << name;
        ++count;
    }
    // The hook refers to the local string, so it must be replaced before the test returns.
    SetMessageBoxHook(previous);
    // Without any effect file the loop would check nothing and the test would still pass.
    EXPECT_GT(count, 0);
    EXPECT_EQ(boxes, "");
}
