#include "platform/graphics/held.h"
#include "platform/system.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

#include <functional>

namespace {

// The effects of models, on a square that fills the picture and is seen and lit from its front.
class MaterialEffects : public Drawing {
protected:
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
        for (int kind : {TransformView, TransformProjection, TransformWorld})
            DevSetTransform(kind, {});
        DevApplyStagePreset(0);
        DevSetRenderState(StateCull, D3DCULL_NONE);
        DevSetRenderState(StateAmbient, 0);
    }
    void TearDown() override {
        declaration = {};
        Drawing::TearDown();
    }

    // As materials do it, seen from far away, with one lamp 60 degrees to the right.
    static void SetParameters(N5xEffect& effect) {
        DevSetMaterial({{1, 1, 1, 1}, {1, 1, 1, 1}, {}, {}, 0});
        for (int i = 0; i < 4; ++i) {
            const D3DXVECTOR4 row{float(i == 0), float(i == 1), float(i == 2), float(i == 3)};
            effect.SetVector(("mTransform_row" + std::to_string(i)).c_str(), row);
            effect.SetVector(("mView_row" + std::to_string(i)).c_str(),
                             {row.x, row.y, row.z, i == 2 ? 1000.0f : row.w});
        }
        effect.SetVector("_vWLight0", {0.866f, 0, -0.5f, 0});
        effect.SetVector("vLight", {0.433f, 0, -0.25f, 2});
        effect.SetVector("vDirection", {0.866f, 0, -0.5f, 0});
        for (const char* lamp : {"cDiffuse0", "cDiffuse", "color"})
            effect.SetVector(lamp, {1, 1, 1, 1});
        effect.SetVector("cAmbient", {0, 0, 0, 1});
        effect.SetVector("cAlpha", {0, 0, 0, 1});
        effect.SetDword("index", 0);
    }

    void DrawSquare(N5xEffect& effect, const float (&weights)[3]) {
        std::vector<Vertex> square = {
            {.x = -1, .y = 1, .u = 0, .v = 0},
            {.x = 1, .y = 1, .u = 1, .v = 0},
            {.x = -1, .y = -1, .u = 0, .v = 1},
            {.x = 1, .y = -1, .u = 1, .v = 1},
        };
        for (Vertex& vertex : square) {
            std::copy_n(weights, 3, vertex.weights);
            vertex.bones[1] = 1;
        }
        IDirect3DVertexBuffer9* buffer = nullptr;
        DevCreateVertexBuffer(UINT(square.size() * sizeof(Vertex)), 0, buffer);
        void* data = nullptr;
        DevLockBuffer(buffer, data);
        std::memcpy(data, square.data(), square.size() * sizeof(Vertex));
        DevUnlockBuffer(buffer);
        DevGetDevice()->SetStreamSource(0, buffer, 0, sizeof(Vertex));
        const unsigned passes = effect.Begin();
        EXPECT_EQ(passes, 1u);
        for (unsigned i = 0; i < passes; ++i) {
            effect.Pass(i);
            DevGetDevice()->SetVertexDeclaration(declaration.Get());
            DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
        }
        effect.End();
        DevReleaseBuffer(buffer);
    }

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
    const TestTexture grey(1, 1, {0xFF808080}), glass(1, 1, {0x40000000}), green(1, 1, {0xFF002000}),
        tilted(1, 1, {0xFFEE80BF}), // towards the lamp
        towardsLamp(1, 1, {0xFFEE8040}), halfLight(1, 1, {0xFF804020});
    IDirect3DCubeTexture9* made = nullptr;
    DevGetDevice()->CreateCubeTexture(1, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &made, nullptr);
    const auto surroundings = graphics::Held<IDirect3DCubeTexture9>::Adopt(made);
    for (int face = 0; face < 6; ++face) {
        D3DLOCKED_RECT locked;
        made->LockRect(D3DCUBEMAP_FACES(face), 0, &locked, nullptr, 0);
        std::memset(locked.pBits, 255, 4);
        made->UnlockRect(D3DCUBEMAP_FACES(face), 0);
    }
    const struct {
        const char* name;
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
        {"SKINDF2", [](N5xEffect&) {}, 0x505050},                                      // (0.5 + 0.35) / 1.35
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
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        DevClear(ClearTarget | ClearDepth, 0x00FF0000);
        const EffectHolder effect(LoadEffect(c.name));
        ASSERT_TRUE(effect);
        SetParameters(*effect);
        for (const char* texture : {"texDiffuse", "tex", "tex0", "texture0"})
            effect->SetTexture(texture, grey);
        c.set(*effect);
        DrawSquare(*effect, {0, 0, 0});
        const D3DCOLOR seen = Read().At(32, 32);
        EXPECT_LE(Difference(seen, c.expected), 2) << std::hex << seen << " instead of " << c.expected;
    }
}

TEST_F(MaterialEffects, FollowTheBones) {
    // The second bone lifts the square by its own height.
    const float bones[6][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0},
                               {1, 0, 0, 0}, {0, 1, 0, 2}, {0, 0, 1, 0}};
    for (const char* name : {"SKINDF", "SKIN1"}) {
        SCOPED_TRACE(name);
        DevSetVertexShaderConstants(20, bones[0], 6);
        DevClear(ClearTarget | ClearDepth, 0);
        const EffectHolder effect(LoadEffect(name));
        SetParameters(*effect);
        effect->SetVector("cAmbient", {1, 1, 1, 1});
        const TestTexture white(1, 1, {0xFFFFFFFF});
        effect->SetTexture("texDiffuse", white);
        DrawSquare(*effect, {0.5f, 0.5f, 0});
        EXPECT_NE(Read().At(32, 16), 0u);
        EXPECT_EQ(Read().At(32, 48), 0u);
    }
}

// Every name that a material can have leads to an effect that this device draws.
TEST_F(MaterialEffects, AreThereForEveryName) {
    std::string boxes;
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
    SetMessageBoxHook(previous);
    EXPECT_GT(count, 0);
    EXPECT_EQ(boxes, "");
}
