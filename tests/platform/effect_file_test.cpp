/*
 * Compiles effects from text and drives them through the ID3DXEffect interface, checking the
 * pixels, the device states and the parameters that result. The usual path is MakeEffect, setting
 * parameters, Begin, then BeginPass, a draw and EndPass for each pass, and End. Several tests
 * share one effect text and count on its names, its default values and the order of its
 * techniques. The others feed in the examples of the documentation, texts with one fault each, and
 * damaged copies of the shared text.
 */
#include "platform/effect_file.h"
#include "platform/files.h"
#include "tests/platform/canvas.h"
#include "tests/support/mangler.h"

namespace {

// Future stands first although it isn't valid, so that choosing a technique has to skip it. The
// defaults are expected by number further down: reference = 7 comes back as the alpha reference,
// levels[2] as 3 and glow as 0.5. Change them only together with the tests.
const char* const wholeEffect = R"(
// A texture under a moving tint, and a plain fallback.
texture picture : DIFFUSEMAP < string file = "none.tga"; >;
float4x4 place : WorldViewProjection;
float4x4 frame : WORLD;
float4 tint = { 1, 1, 1, 1 };
float glow = 0.5;
int reference = 7;
int levels[3] = { 1, 2, 3 };
bool visible = true;
float3 way = float3(1, 2, 3);
float4x3 bones[2];

sampler2D read = sampler_state {
    Texture = <picture>;
    AddressU = Clamp;
    MinFilter = Point;
    MagFilter = Point;
};

struct Vertex {
    float4 position : POSITION;
    float4 colour : COLOR0;
    float2 at : TEXCOORD0;
};

Vertex Move(Vertex v) {
    v.position = mul(v.position, place);
    return v;
}
float4 Paint(Vertex v) : COLOR { return tex2D(read, v.at) * tint; }
float4 Light(Vertex v) : COLOR { return glow; }

pixelshader halved = asm {
    ps_1_1
    def c0, 0.5, 0.5, 0.5, 1
    mul r0, v0, c0
};

technique Future { pass { PixelShader = compile ps_3_0 Paint(); } }

technique Textured {
    pass Base {
        VertexShader = compile vs_2_0 Move();
        PixelShader = compile ps_2_0 Paint();
        AlphaBlendEnable = false;
        AlphaRef = <reference>;
        ColorWriteEnable = RED | GREEN | BLUE;
        CullMode = None;
    }
    pass Glow {
        VertexShader = compile vs_2_0 Move();
        PixelShader = compile ps_2_0 Light();
        AlphaBlendEnable = true;
        SrcBlend = One;
        DestBlend = One;
    }
}

technique Plain {
    pass {
        VertexShader = NULL;
        PixelShader = (halved);
        PixelShaderConstant[5] = { 1, 2, 3, 4 };
        TexCoordIndex[1] = 3;
        MipMapLodBias[2] = -1.5;
    }
}
)";

// A fault is reported with the text of the errors, but the calling test goes on.
Held<ID3DXEffect> MakeEffect(const Canvas& canvas, std::string_view text) {
    ID3DXEffect* effect = nullptr;
    std::string errors;
    EXPECT_EQ(D3DXCreateEffect(canvas.Get(), text, &effect, &errors), D3D_OK) << errors;
    return Held<ID3DXEffect>::Adopt(effect);
}

D3DMATRIX Identity() {
    D3DMATRIX matrix;
    return *D3DXMatrixIdentity(&matrix);
}

TEST(EffectFile, PassesDrawWithTheirParameters) {
    Canvas canvas;
    const auto effect = MakeEffect(canvas, wholeEffect);
    // Two texels, orange on the left and dark green on the right.
    const auto picture = canvas.Texture(2, {0xFFFF8000, 0xFF004000});
    D3DMATRIX place = Identity();
    place._41 = 1; // the left edge to the middle
    effect->SetMatrix("place", &place);
    effect->SetTexture("picture", picture.Get());
    const D3DXVECTOR4 tint = {0.5f, 0.5f, 1, 1};
    effect->SetVector("tint", &tint);
    effect->SetFloat("glow", 0.25f);

    UINT passes = 0;
    ASSERT_EQ(effect->Begin(&passes, 0), D3D_OK);
    ASSERT_EQ(passes, 2u);
    EXPECT_EQ(effect->BeginPass(0), D3D_OK);
    // The vertex colour is 0, since neither pass reads it; what appears comes from the texture,
    // the tint and the glow.
    canvas.Draw(SpaceVertex::format, SpaceQuad(0));
    effect->EndPass();
    // The quad now begins at the middle, pixel 8, so pixel 4 keeps the cleared colour.
    EXPECT_EQ(canvas.At(4, 8), 0u);
    // Pixel 10 is in the left half of the moved quad and gets the first texel, 0xFF8000. Times the
    // tint of 0.5, 0.5 and 1 that is 0x804000.
    EXPECT_EQ(canvas.At(10, 8), 0x804000u);
    EXPECT_EQ(effect->BeginPass(1), D3D_OK);
    canvas.Draw(SpaceVertex::format, SpaceQuad(0));
    effect->EndPass();
    // This pass adds 0.25, or 0x40, to each channel: 0x80, 0x40 and 0 become 0xC0, 0x80 and 0x40.
    // Its quad has the same depth as the one before, which the default depth test lets through.
    EXPECT_EQ(canvas.At(10, 8), 0xC08040u);
    EXPECT_EQ(effect->BeginPass(2), D3DERR_INVALIDCALL);
    effect->End();
}

TEST(EffectFile, BeginKeepsWhatEndPutsBack) {
    Canvas canvas;
    const auto effect = MakeEffect(canvas, wholeEffect);
    const auto other = canvas.Texture(1, {0xFFFFFFFF});
    const float before[4] = {4, 3, 2, 1};
    // What Begin is told, and which groups must have their old values again after End.
    struct Flags {
        DWORD flags;
        bool state, sampler, shader; // restored
    };
    // DONOTSAVESTATE gives up all three groups, the other two flags one group each.
    for (const Flags& each : {Flags{0, true, true, true}, Flags{D3DXFX_DONOTSAVESTATE, false, false, false},
                              Flags{D3DXFX_DONOTSAVESAMPLERSTATE, true, false, true},
                              Flags{D3DXFX_DONOTSAVESHADERSTATE, true, true, false}}) {
        // Each value differs from what pass 0 sets, or a restored one couldn't be told from one
        // left alone: 99 against 7, mirror against clamp, no shader against one. They are set anew
        // in every round, because a round that restores nothing leaves the effect's values behind.
        canvas->SetRenderState(D3DRS_ALPHAREF, 99);
        canvas->SetSamplerState(0, D3DSAMP_ADDRESSU, D3DTADDRESS_MIRROR);
        canvas->SetTexture(0, other.Get());
        canvas->SetVertexShaderConstantF(0, before, 1);
        canvas->SetVertexShader(nullptr);
        UINT passes = 0;
        ASSERT_EQ(effect->Begin(&passes, each.flags), D3D_OK);
        // Begin can't be nested; the first one stays in force and its pass still works.
        EXPECT_EQ(effect->Begin(&passes, 0), D3DERR_INVALIDCALL);
        effect->BeginPass(0);
        DWORD reference = 0, address = 0;
        canvas->GetRenderState(D3DRS_ALPHAREF, &reference);
        canvas->GetSamplerState(0, D3DSAMP_ADDRESSU, &address);
        EXPECT_EQ(reference, 7u);
        EXPECT_EQ(address, DWORD(D3DTADDRESS_CLAMP));
        effect->EndPass();
        effect->End();

        canvas->GetRenderState(D3DRS_ALPHAREF, &reference);
        canvas->GetSamplerState(0, D3DSAMP_ADDRESSU, &address);
        IDirect3DVertexShader9* shader = nullptr;
        canvas->GetVertexShader(&shader);
        // GetVertexShader adds a reference, which has to be given back in every round.
        const auto held = Held<IDirect3DVertexShader9>::Adopt(shader);
        float constant[4] = {};
        canvas->GetVertexShaderConstantF(0, constant, 1);
        EXPECT_EQ(reference == 99, each.state) << each.flags;
        EXPECT_EQ(address == D3DTADDRESS_MIRROR, each.sampler) << each.flags;
        EXPECT_EQ(shader == nullptr, each.shader) << each.flags;
        // Shader constants go with the shader flag, not with the render states.
        EXPECT_EQ(constant[0] == 4, each.shader) << each.flags;
    }
}

TEST(EffectFile, TechniquesAreChosenAmongTheValid) {
    Canvas canvas;
    const auto effect = MakeEffect(canvas, wholeEffect);
    const D3DXHANDLE textured = effect->GetTechniqueByName("Textured");
    const D3DXHANDLE plain = effect->GetTechniqueByName("Plain");
    // Nobody has set a technique yet: the effect starts with the first valid one, not the first in
    // the text.
    EXPECT_EQ(effect->GetCurrentTechnique(), textured);
    // A name can stand wherever a handle is expected.
    EXPECT_NE(effect->ValidateTechnique("Future"), D3D_OK);
    D3DXHANDLE next = nullptr;
    // Null starts the search at the top. Each call goes on behind the handle given, and after the
    // last valid technique the answer is null.
    effect->FindNextValidTechnique(nullptr, &next);
    EXPECT_EQ(next, textured);
    effect->FindNextValidTechnique(next, &next);
    EXPECT_EQ(next, plain);
    effect->FindNextValidTechnique(next, &next);
    EXPECT_EQ(next, nullptr);
    EXPECT_EQ(effect->GetTechniqueByName("Nothing"), nullptr);
    EXPECT_EQ(effect->SetTechnique("Nothing"), D3DERR_INVALIDCALL);

    EXPECT_EQ(effect->SetTechnique("Plain"), D3D_OK);
    UINT passes = 0;
    effect->Begin(&passes, 0);
    effect->BeginPass(0);
    canvas.Draw(SpaceVertex::format, SpaceQuad(0xFFFF8040));
    // This technique has no vertex shader and halves the vertex colour: 0xFF, 0x80 and 0x40 become
    // 0x80, 0x40 and 0x20.
    EXPECT_EQ(canvas.At(8, 8), 0x804020u);
    float constant[4] = {};
    canvas->GetPixelShaderConstantF(5, constant, 1);
    EXPECT_EQ(constant[3], 4);
    DWORD index = 0, bias = 0;
    // The number in brackets is the stage or sampler: TexCoordIndex[1] = 3 sets stage 1.
    canvas->GetTextureStageState(1, D3DTSS_TEXCOORDINDEX, &index);
    canvas->GetSamplerState(2, D3DSAMP_MIPMAPLODBIAS, &bias);
    EXPECT_EQ(index, 3u);
    // Direct3D carries this float bit for bit in a DWORD, so a plain conversion would give a wrong
    // number.
    EXPECT_EQ(std::bit_cast<float>(bias), -1.5f);
    effect->EndPass();
    effect->End();
}

TEST(EffectFile, ParametersKeepTheirValues) {
    Canvas canvas;
    const auto effect = MakeEffect(canvas, wholeEffect);
    // Semantics are compared without regard to case; the effect says WORLD.
    const D3DXHANDLE world = effect->GetParameterBySemantic(nullptr, "World");
    EXPECT_EQ(world, effect->GetParameterByName(nullptr, "frame"));
    // Only a whole semantic counts, not the end of WorldViewProjection.
    EXPECT_EQ(effect->GetParameterBySemantic(nullptr, "Projection"), nullptr);
    EXPECT_LT(reinterpret_cast<std::uintptr_t>(world), 0x10000u); // callers keep it in 32 bits

    D3DMATRIX matrix = Identity(), back = {};
    matrix._12 = 5;
    matrix._41 = 6;
    // Rows and columns change places on the way in: the 5 at _12 is then read at _21, and the 6 at
    // _41 at _14. Reading transposed turns them back.
    EXPECT_EQ(effect->SetMatrixTranspose(world, &matrix), D3D_OK);
    effect->GetMatrix(world, &back);
    EXPECT_EQ(back._21, 5);
    EXPECT_EQ(back._14, 6);
    effect->GetMatrixTranspose(world, &back);
    EXPECT_EQ(back._12, 5);
    EXPECT_EQ(effect->SetMatrix(nullptr, &matrix), D3DERR_INVALIDCALL);
    const D3DMATRIX pair[3] = {Identity(), matrix, matrix};
    D3DMATRIX pairBack[2] = {};
    EXPECT_EQ(effect->SetMatrixArray("bones", pair, 3), D3D_OK); // one more than there is
    effect->GetMatrixArray("bones", pairBack, 2);
    EXPECT_EQ(pairBack[1]._12, 5);
    // A float4x3 has no room for the fourth column, so the 1 that was in _44 is lost.
    EXPECT_EQ(pairBack[1]._44, 0); // three columns

    int number = 0;
    EXPECT_EQ(effect->GetInt("reference", &number), D3D_OK);
    EXPECT_EQ(number, 7);
    effect->SetInt("reference", int(0xFF102030)); // a colour loses no bit
    effect->GetInt("reference", &number);
    EXPECT_EQ(DWORD(number), 0xFF102030u);
    int levels[3] = {};
    effect->GetIntArray("levels", levels, 3);
    EXPECT_EQ(levels[2], 3);
    BOOL visible = 0;
    effect->GetBool("visible", &visible);
    EXPECT_EQ(visible, 1);
    D3DXVECTOR4 way = {};
    effect->GetVector("way", &way);
    EXPECT_EQ(way.z, 3);
    EXPECT_EQ(way.w, 0);
    float glow = 0;
    effect->GetFloat("glow", &glow);
    EXPECT_EQ(glow, 0.5f);
    EXPECT_EQ(effect->GetFloat("nothing", &glow), D3DERR_INVALIDCALL);
    // A number can't go into a texture parameter.
    EXPECT_EQ(effect->SetFloat("picture", 1), D3DERR_INVALIDCALL);

    const auto texture = canvas.Texture(1, {0xFFFFFFFF});
    effect->SetTexture("picture", texture.Get());
    IDirect3DBaseTexture9* held = nullptr;
    effect->GetTexture("picture", &held);
    EXPECT_EQ(held, texture.Get());
    // GetTexture added a reference for the caller.
    held->Release();
}

// What the page for authors shows.
TEST(EffectFile, ExamplesOfThePageWork) {
    Canvas canvas;
    const std::string page = ReadWholeText(TEST_DATA "/../../docs/shaders.md").value_or("");
    int examples = 0;
    // `at` is at an opening fence in each round. The text runs from the next line to the closing
    // fence, and stepping 3 characters past that one keeps it from being taken for the next
    // opening.
    for (std::size_t at = 0; (at = page.find("```", at)) != std::string::npos; ++examples) {
        const std::size_t start = page.find('\n', at) + 1, end = page.find("```", start);
        const std::string text = page.substr(start, end - start);
        if (page.compare(at, 5, "```fx") == 0) {
            // So every fx example on the page needs a valid technique named Plain.
            EXPECT_EQ(MakeEffect(canvas, text)->ValidateTechnique("Plain"), D3D_OK);
        } else if (page.compare(at, 6, "```asm") == 0) {
            EXPECT_EQ(AssembleShader(text).errors, "") << text;
        }
        at = end + 3;
    }
    // A page that can't be read counts as empty and would otherwise pass without a single check.
    EXPECT_GT(examples, 0);
}

TEST(EffectFile, NamesFaultsWithTheirLines) {
    const struct {
        const char* text;
        const char* expected;
    } faults[] = {
        {"", "1: the effect has no technique"},
        {"float4 a;\ntechnique {", "2: this bracket is never closed"},
        {"technique {\npass {\nLighting = maybe; } }", "3: expected a number, found 'maybe'"},
        {"technique {\npass { Weather = 1; } }", "2: unknown state 'Weather'"},
        {"technique { pass {\nTexture[16] = NULL; } }", "2: this index is out of range"},
        {"technique { pass {\nVertexShader = compile vs_2_0 Main(); } }", "2: there is no function 'Main'"},
        {"technique { pass {\nVertexShader = asm { ps_1_1\nmov r0, v0 }; } }",
         "2: this shader is for the other"},
        {"technique { pass {\nPixelShader = asm {\nps_1_1\nmov r0, q0\n}; } }",
         "2: this shader has faults:\n4: 'q0' is not an operand"},
        {"technique { pass {\nPixelShader = <missing>; } }", "2: there is no shader 'missing'"},
        {"sampler2D s = sampler_state { Texture = <missing>; };\nfloat4 Main(float2 t : TEXCOORD0) : COLOR "
         "{ return tex2D(s, t); }\ntechnique { pass { PixelShader = compile ps_2_0 Main(); } }",
         "1: a sampler reads a texture parameter"},
    };
    Canvas canvas;
    for (const auto& fault : faults) {
        ID3DXEffect* effect = nullptr;
        std::string errors;
        EXPECT_EQ(D3DXCreateEffect(canvas.Get(), fault.text, &effect, &errors), D3DXERR_INVALIDDATA);
        EXPECT_EQ(effect, nullptr);
        EXPECT_EQ(errors.substr(0, std::string(fault.expected).size()), fault.expected) << errors;
    }
    ID3DXEffect* effect = nullptr;
    // A missing file has a result of its own, apart from that of a faulty text.
    EXPECT_EQ(D3DXCreateEffectFromFile(canvas.Get(), "not there.fx", &effect), D3DERR_NOTFOUND);
}

TEST(EffectFile, SurvivesDamage) {
    Canvas canvas;
    const std::string text = wholeEffect;
    const auto draw = [&](const MangledBytes& copy) {
        ID3DXEffect* made = nullptr;
        std::string errors;
        const HRESULT result =
            D3DXCreateEffect(canvas.Get(), std::string(copy.begin(), copy.end()), &made, &errors);
        // Adopted before the early return, so that the effect is released on every way out.
        const auto effect = Held<ID3DXEffect>::Adopt(made);
        // Success means an effect and no errors; anything else has to count as failure.
        EXPECT_EQ(SUCCEEDED(result), made && errors.empty());
        UINT passes = 0;
        if (!effect || FAILED(effect->Begin(&passes, 0)))
            return;
        // Beginning a pass without drawing is enough to put its states and shaders on the device.
        for (UINT pass = 0; pass < passes; ++pass) {
            effect->BeginPass(pass);
            effect->EndPass();
        }
        effect->End();
    };
    MangleBytes({text.begin(), text.end()}, draw, 300);
}

} // namespace
