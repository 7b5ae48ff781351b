#include "tests/platform/folder.h"
#include "tests/platform/glsl_check.h"
#include "tests/platform/programs.h"
#include "tests/support/mangler.h"

#include <fstream>
#include <gtest/gtest.h>

namespace {

const char* const vertexSource = R"(
#define BONES 4
static const int sets = 1 + 1;
float4x3 bones[BONES];
float4x4 view : VIEW;
float scale = 2.5;
float offsets[3] = { 1, -2, 0.5 };
float4x4 unused;
int steps = 3;
bool bright;
float4 tint : register(c7) = float4(1, 0.5, 0.25, 1);

struct Vertex {
    float4 position : POSITION;
    float3 normal : NORMAL;
    int4 bone : BLENDINDICES;
    float2 uv[sets] : TEXCOORD0;
};
struct Fragment {
    float4 position : POSITION;
    float4 colour : COLOR0;
    float2 uv : TEXCOORD1;
    float size : PSIZE;
};

Fragment Main(Vertex v) {
    Fragment f;
    float3 moved = mul(v.position, bones[v.bone.x]);
    for (int i = 0; i < steps; i++)
        moved += v.normal * offsets[i];
    f.position = mul(float4(moved, 1), view);
    f.colour = tint * (bright ? 2 : 1);
    f.uv = v.uv[0] + v.uv[1] * scale;
    f.size = 4;
    return f;
}
)";

const char* const pixelSource = R"(
texture picture < string file = "a;b.tga"; >;
sampler2D read = sampler_state { Texture = <picture>; MinFilter = Linear; };
samplerCUBE sky : register(s4);
sampler room;
float4 diffuse; // a name that the device's prelude has too
float4 Shade(sampler s, float2 uv) { return tex2D(s, uv); }
float4 Main(float2 uv : TEXCOORD0, float3 way : TEXCOORD2, float4 colour : COLOR1) : COLOR {
    float4 texel = Shade(read, uv) * texCUBE(sky, way) + tex3D(room, way);
    clip(texel.a - 0.5);
    return lerp(texel, colour, 0.25) * diffuse;
}
technique Plain { pass { PixelShader = compile ps_2_0 Main(); } }
)";

const ShaderConstant* Find(const ShaderCode& code, const std::string& name) {
    for (const ShaderConstant& constant : code.constants)
        if (constant.name == name)
            return &constant;
    return nullptr;
}

TEST(ShaderHighLevel, PlacesWhatTheEntryUses) {
    const ShaderResult vertex = CompileShader(vertexSource, "Main", "vs_2_0");
    ASSERT_TRUE(vertex) << vertex.errors;
    EXPECT_EQ(GlslFaults(*vertex.code), "");
    EXPECT_EQ(Find(*vertex.code, "unused"), nullptr);
    const ShaderConstant* tint = Find(*vertex.code, "tint");
    ASSERT_NE(tint, nullptr);
    EXPECT_EQ(tint->firstRegister, 7);
    EXPECT_EQ(tint->initial, (std::vector<float>{1, 0.5f, 0.25f, 1}));
    std::vector<int> owners(256);
    for (const ShaderConstant& constant : vertex.code->constants)
        for (int i = 0; i < constant.registers; ++i)
            EXPECT_EQ(owners[constant.firstRegister + i]++, 0) << constant.name;
    EXPECT_EQ(Find(*vertex.code, "bones")->registers, 12);
    ASSERT_EQ(vertex.code->vertex.inputs.size(), 5u);
    EXPECT_EQ(vertex.code->vertex.inputs[4].usageIndex, 1); // the second of the array

    const ShaderResult pixel = CompileShader(pixelSource, "Main", "ps_2_0");
    ASSERT_TRUE(pixel) << pixel.errors;
    EXPECT_EQ(GlslFaults(*pixel.code), "");
    EXPECT_EQ(pixel.code->pixel.samplers, 0b10011u);
    EXPECT_EQ(Find(*pixel.code, "sky")->firstRegister, 4);
}

// Every kind of constant by its name: what goes in comes out in its place.
TEST(ShaderHighLevel, ConstantsReachTheirPlaces) {
    const ShaderResult result = CompileShader(R"(
        float scale;
        float parts[3];
        float4 tint;
        float4x4 turn;
        float4x3 moves[2];
        row_major float2x2 small;
        int count;
        bool bright;
        float4 main(float4 p : POSITION, out float4 colour : COLOR0) : POSITION {
            float3 moved = mul(tint, moves[1]);            // (0.25, 0.5, 0) + (0, 0, 0.5)
            moved.xy += mul(float2(scale, 0), small);      // + (0, 0.25)
            colour = mul(float4(moved, 1), turn) * parts[2] * count * (bright ? 0.5 : 0);
            return p;
        }
    )",
                                              "main", "vs_2_0");
    Canvas canvas;
    const auto shader = MakeVertexShader(canvas, result);
    canvas->SetVertexShader(shader.Get());
    const auto pixels = MakePixelShader(canvas, AssembleShader("ps_1_1\nmov r0, v0"));
    canvas->SetPixelShader(pixels.Get());

    const float scale = 0.25f, parts[3] = {9, 9, 0.5f}, count = 4, bright = 1;
    const D3DXVECTOR4 tint = {0.25f, 0.5f, 0, 1};
    D3DMATRIX turn = {}, small = {}, moves[2] = {};
    turn._13 = turn._22 = turn._31 = turn._44 = 1; // x and z change places
    small._12 = 1;
    D3DXMatrixIdentity(&moves[1]);
    moves[1]._43 = 0.5f;
    EXPECT_TRUE(SetFloats(*canvas.Get(), *result.code, "scale", &scale));
    EXPECT_TRUE(SetFloats(*canvas.Get(), *result.code, "parts", parts, 3));
    EXPECT_TRUE(SetFloats(*canvas.Get(), *result.code, "count", &count));
    EXPECT_TRUE(SetFloats(*canvas.Get(), *result.code, "bright", &bright));
    EXPECT_TRUE(SetVectors(*canvas.Get(), *result.code, "tint", &tint));
    EXPECT_TRUE(SetMatrices(*canvas.Get(), *result.code, "turn", &turn));
    EXPECT_TRUE(SetMatrices(*canvas.Get(), *result.code, "small", &small));
    EXPECT_TRUE(SetMatrices(*canvas.Get(), *result.code, "moves", moves, 7));
    EXPECT_FALSE(SetFloats(*canvas.Get(), *result.code, "nothing", &scale));
    EXPECT_FALSE(SetMatrices(*canvas.Get(), *result.code, "tint", &turn));
    canvas.Draw(SpaceVertex::format, SpaceQuad(0));
    EXPECT_EQ(canvas.At(8, 8), 0x80BF40u);
}

TEST(ShaderHighLevel, NamesFaultsWithTheirLines) {
    const struct {
        const char* text;
        const char* expected;
    } faults[] = {
        {"float4 a;\nfloat4 Main() : COLOR { return b; }", "2: "},
        {"float4 Other() : COLOR { return 1; }", "0: there is no function 'Main'"},
        {"float4 a;\nfloat float2;\nfloat4 Main() : POSITION { return a; }", "2: "},
        {"float4 a[4];\nfloat4 Main(float4 p : POSITION) : POSITION {\nreturn a[p]; }", "3: "},
        {"float4 a = {1, 2, 3};\n", "1: 'a' takes 4 values, not 3"},
        {"\nfloat4 a[0];", "2: an array has 1 to 1024 elements"},
        {"float4 a;\nfloat3 a;", "2: 'a' is there twice"},
        {"float4 a : register(x1);", "1: "},
        {"float4 a[250] : register(c7);\nfloat4 Main(float4 p : POSITION) : POSITION { return a[p.x]; }",
         "1: there is no room for 'a'"},
        {"float4 Main(float4 p : POSITION) : COLOR { return p; }", "1: the vertex shader writes no position"},
        {"float4 Main() {", "1: this bracket is never closed"},
        {"float4 Main() : POSITION {\nreturn 1 + missing++; }", "2: 'missing' : unknown variable"},
        {"float a;\nfloat4 Main() : POSITION { return a > 1 ? a : 1 + a++; }", "2: 'a' cannot be changed"},
        {"float a;\nfloat4 Main() : POSITION { return 2 * (a > 1 ? missing : 3); }",
         "2: 'missing' : unknown variable"},
        {"float4 Main(float4) : POSITION { return 1; }", "1: expected the type and name of an argument"},
        {"#include \"secrets.h\"\n", "1: "},
    };
    for (const auto& fault : faults) {
        const ShaderResult result = CompileShader(fault.text, "Main", "vs_2_0");
        EXPECT_FALSE(result) << fault.text;
        EXPECT_EQ(result.errors.substr(0, std::string(fault.expected).size()), fault.expected)
            << result.errors;
        EXPECT_NE(result.errors, "");
    }
    EXPECT_FALSE(CompileShader(pixelSource, "Main", "ps_9_9"));
}

// The compiler itself doesn't survive these.
TEST(ShaderHighLevel, SurvivesItsCompiler) {
    for (const char* fault : {"float4 p : POSITION) : POSITION { return D3DCOLORtoUBYTE4(misspelt); }",
                              "float4 p : POSITION, out float4 : COLOR0) : POSITION { return p; }",
                              "float4 a[2] : POSITION) : POSITION { return a; }"}) {
        const ShaderResult result =
            CompileShader(std::string("float4 tint;\nfloat4 First() { return tint; }\nfloat4 Main(") + fault +
                              "\nfloat4 Last() { return 1; }",
                          "Main", "vs_2_0");
        EXPECT_FALSE(result) << fault;
        EXPECT_EQ(result.errors.substr(0, 3), "3: ") << result.errors;
    }
    EXPECT_TRUE(CompileShader(vertexSource, "Main", "vs_2_0"));
}

// The disk kept something else than what was written.
TEST(ShaderHighLevel, SurvivesADamagedCache) {
    const TestFolder folder;
    const ShaderResult first = CompileShader(pixelSource, "Main", "ps_2_0");
    ASSERT_TRUE(first) << first.errors;
    int damaged = 0;
    for (const auto& kept : std::filesystem::directory_iterator("ShaderCache")) {
        std::fstream file(kept.path(), std::ios::binary | std::ios::in | std::ios::out);
        file.seekp(-40, std::ios::end);
        file.write("????", 4);
        ++damaged;
    }
    EXPECT_GE(damaged, 2);
    const ShaderResult second = CompileShader(pixelSource, "Main", "ps_2_0");
    ASSERT_TRUE(second) << second.errors;
    EXPECT_EQ(GlslFaults(*second.code), "");
}

TEST(ShaderHighLevel, SurvivesDamage) {
    for (const std::string text : {vertexSource, pixelSource})
        MangleBytes(
            {text.begin(), text.end()},
            [&](const MangledBytes& copy) {
                const std::string source(copy.begin(), copy.end());
                const ShaderResult result =
                    CompileShader(source, "Main", text == vertexSource ? "vs_2_0" : "ps_2_0");
                EXPECT_EQ(result.errors.empty(), bool(result)) << source;
            },
            400);
}

} // namespace
