#include "tests/platform/glsl_check.h"
#include "tests/platform/programs.h"
#include "tests/support/mangler.h"

#include <gtest/gtest.h>

namespace {

// The instruction mixes that the game's own shaders use.
const char* const gameShaders[] = {
    "vs_1_1\ndcl_position v0\ndcl_texcoord v1\nmov oPos,    v0\nadd oT0.xyz, v1, c1\nadd oT1.xyz, v1, c2\n"
    "add oT2.xyz, v1, c3\nadd oT3.xyz, v1, c4",
    "ps_1_4\ntexld r0, t0\ntexld r1, t1\ntexld r2, t2\ntexld r3, t3\nadd    r0, r0, r1\nadd    r0, r0, r2\n"
    "add_d4 r0, r0, r3",
    "vs_1_1\ndcl_position v0\ndcl_texcoord v1\nm4x4 oPos, v0, c0\nmul  oT0.xy, v1, c4.x\nmul  oT1.xy, v1, "
    "c4.y\n"
    "mul  oT2.xy, v1, c4.z",
    "ps_1_1\ntex t0\ntex t1\ntex t2\nlrp r0, t0.a, t0, t2\nadd r0, r0,   t1\nmul r0, r0,   c0.a",
    "ps_1_1\ntex t0\ntex t1\nadd t0, t0, -t1\nmad r0, t0, c0.a, t1",
    "vs_1_1\ndcl_position v0\ndcl_normal   v1\nmul  r0.xyz, v1, c11.w\nadd  r0.xyz, r0, v0\nmov  r0.w,   v1\n"
    "m4x4 oPos,   r0, c4\ndp3  oD0.w,  v1, c11",
    "ps_1_1\n mov r0.rgb, c1\n+add r0.a,  -v0.a, c1.a",
    "vs_1_1\ndcl_position v0\ndcl_normal   v1\nm4x3 r1.xyz, v0, c14\n//mov  r1.w,   v0\nsge r0.xyz, r1,   "
    "c12\n"
    "mad r0.zw,  r0.z, c19, c19.xxxy\nmad  r0,    r1.xyz, r0.xxzy, r0.yywx\nm4x4 oPos,  r0, c20\n"
    "dp3  oD0.w, v1, c13",
    "vs_1_1\ndcl_texcoord0 v0\ndcl_texcoord2 v1\nmad r0.xy, v0.xy, c0.zw, c0\nmad oPos.xy, v1.zw, c1.xy, r0\n"
    "mov oPos.zw, v0\nmul oT0.xy, v0, c1.z\nmul oT1.xy, v1, c1.w",
    "ps_1_4\ntexld r0, t0\ntexld r1, t1\ncnd r0, r0.b, r1.a, c0.a",
    "ps_1_4\ntexld r0, t0\nmov r0.rgb, c0\nmul_x8 r0.a, r0.a, c0.a",
    "vs_1_1\ndcl_position v0\ndef c11, 0, 0, 0, 1\ndp4 oPos.x, v0, c0\ndp4 oPos.y, v0, c1\nmov oPos.zw, c11\n"
    "dp4 oD0.w, v0, c2",
    "ps_1_4\ntexld r0, t0\ndp4 r1.r, r0, c0\nmad r2.r, v0, c4.a, -r1\n+mul r2.a, v1.r, c4.b\nmov r0.rgb, "
    "c4.r\n"
    "+cmp r0.a, r2.r, r2.a, c4.r",
    "vs_2_0\ndcl_position v0\nmova a0.x, v0.w\nmova a0.y, c[a0.x].w\nmad r1.xy, v0, c[a0.y].zw, -c[a0.y].zw\n"
    "mov r0, c4\nmad r0.xyz, r0, r1.x, c[a0.x]\nmad r0.xyz, c5, r1.y, r0\nm4x4 oPos, r0, c0\n"
    "mad oT0.xy, v0, c[a0.y].zw, c[a0.y]",
    "vs_2_0\ndcl_position v0\ndcl_blendweight v1\ndcl_blendindices v2\ndef c11, 3.0, 0.0, 0.0, 1.0\n"
    "mul r1, v2, c11.x\nmova a0, r1\ndp4 r0.x, v0, c[a0.x + 20]\ndp4 r0.y, v0, c[a0.x+21]\n"
    "dp4 r0.z, v0, c[22 + a0.x]\nmov r0.w, c11.w\nm4x4 oPos, r0, c0\nm4x3 oT0.xyz, r0, c4",
    "ps_1_4\ndef c0, 0.0, 0.0, 0.0, 0.4\ntexld r0, t0\ntexld r1, t1\ntexld r2, t2\ntexld r3, t3\nmov r0.g, "
    "r1.g\n"
    "+mov r0.a, r3.a\nmov r0.b, r2.b\nsub_x8_sat r0, v0, r0\nadd_x4_sat r0, r0_x2, r0_x2\ndp4 r0.a, r0, "
    "c0.a\n"
    "mov r0.rgb, c0\n+mov r0.a, r0.a",
    "ps_1_1\ntexcoord t0\ndp3 r0, t0, c0",
    "ps_1_3\ntex t0\ntex t1\nsub_x4 r0, t0_bx2, 1-t1\ncmp r0, r0, c0, v1",
    "ps_1_4\ntexcrd r0.rgb, t0\nmul r0.rgb, r0, c0\nphase\ntexld r0, r0_dz\ntexld r1, t1\nadd r0, r0_bias, "
    "-r1",
    "ps_2_0\ndcl t0.xy\ndcl v0\ndcl_2d s3\ntexld r0, t0, s3\ntexldp r1, t0, s0\nrsq r2.w, r0.x\npow r1, "
    "r1.x, c0.y\n"
    "mad_sat_pp r0, r0, r2.w, r1\nmov oC0, r0",
};

TEST(ShaderAssembly, TranslatesTheGamesShaders) {
    for (const char* text : gameShaders) {
        const ShaderResult result = AssembleShader(text);
        ASSERT_TRUE(result) << result.errors << text;
        EXPECT_EQ(GlslFaults(*result.code), "");
    }
}

struct Drawn {
    const char* text;
    D3DCOLOR expected;
};

// c0 = (0.25, 0.5, 0.75, 1), c1 = (1, 0, 0.5, 0.25), c2 = (-1, 4, -4, 0.5)
constexpr float constants[3][4] = {{0.25f, 0.5f, 0.75f, 1}, {1, 0, 0.5f, 0.25f}, {-1, 4, -4, 0.5f}};

TEST(ShaderAssembly, PixelInstructionsGiveTheirColours) {
    const Drawn cases[] = {
        {"ps_1_1\nmov r0, c0", 0x4080BF},
        {"ps_1_1\nmul r0, c2.g, c0.r", 0x404040}, // constants stay within -1..1
        {"ps_1_1\ndef c0, 1, 0, 0, 1\nmov r0, c0", 0xFF0000},
        {"ps_1_1\nmov r0, 1-c0", 0xBF8040},
        {"ps_1_1\nadd r0, c0_bias, c1", 0xBF00BF},
        {"ps_1_1\nmov_x2 r0, c0", 0x80FFFF},
        {"ps_1_1\nadd_d4 r0, c0, c1", 0x502050},
        {"ps_1_1\nmov r0, c0_bx2", 0x000080},
        {"ps_1_1\nlrp r0, c1, c0, v0", 0x40FFDF},
        {"ps_1_4\ncnd r0, c0, c1, c0", 0x408080},
        {"ps_1_4\nmov r1, -c1\ncmp r0, r1, c0, c1", 0xFF8080},
        {"ps_1_4\ndp3 r0.r, c0, c1\nmov r0.gb, c0.a", 0x9FFFFF},
        // Both read before either writes.
        {"ps_1_1\nmov r0, c0\nmov r0.rgb, r0.a\n+mov r0.a, r0.b\nmul r0.rgb, r0, r0.a", 0xBFBFBF},
        // The texture is (255, 128, 0) at the left, (0, 0, 255) at the right.
        {"ps_1_1\ntex t0\nmov r0, t0", 0xFF8000},
        {"ps_1_1\ntexcoord t0\nmov r0, t0.a", 0xFFFFFF},
        {"ps_1_4\ntexcrd r0.rgb, t0\nadd r0.rgb, r0, c1.r\nphase\ntexld r1, r0\nmov r0, r1", 0x0000FF},
        {"ps_2_0\ndcl t0.xy\ndcl_2d s0\ntexld r0, t0, s0\nmov oC0, r0", 0xFF8000},
        {"ps_2_0\ndcl t0.xy\ndcl_2d s2\ntexld r0, t0, s2\nadd oC0, r0, c0", 0x4080BF}, // without one: black
        {"ps_2_0\nmov r0, c2\nrcp r1, r0.y\nmov oC0, r1", 0x404040},
        {"ps_2_0\nmov r0, c0\ntexkill r0\nmov r0, -c1\ntexkill r0\nmov oC0, c0", 0x000000},
    };
    Canvas canvas;
    const auto texture = canvas.Texture(2, {0xFFFF8000, 0xFF0000FF});
    for (const DWORD sampler : {0, 1}) {
        canvas->SetTexture(sampler, texture.Get());
        canvas->SetSamplerState(sampler, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
    }
    canvas->SetPixelShaderConstantF(0, constants[0], 3);
    for (const Drawn& each : cases) {
        const auto shader = MakePixelShader(canvas, AssembleShader(each.text));
        canvas->SetPixelShader(shader.Get());
        canvas->Clear(0, nullptr, D3DCLEAR_TARGET, 0, 1, 0);
        canvas.Draw(SpaceVertex::format, SpaceQuad(0xFFFFFFFF));
        EXPECT_EQ(canvas.At(1, 8), each.expected) << each.text;
    }
}

TEST(ShaderAssembly, VertexInstructionsGiveTheirColours) {
    const Drawn cases[] = {
        {"mov oD0, c0", 0x4080BF},
        {"mov r0, c0\nmov r0.xy, c1.zw\nmov oD0, r0", 0x8040BF},
        {"def c5, 1.0, -1.0, .5f, 2\nmov oD0, c5", 0xFF0080},
        {"m4x4 r0, c0, c8\nmov oD0, r0", 0xBF8040}, // rows that turn xyz round
        {"m3x2 r0.xy, c0, c8\nmov r0.zw, c0\nmov oD0, r0", 0xBF80BF},
        {"sge oD0, c0, c0.y", 0x00FFFF},
        {"slt oD0, c0, c0.y", 0xFF0000},
        {"mov r0.x, c2.y\nrsq r0, r0.x\nmov oD0, r0", 0x808080},
        {"frc r0, -c0\nmov oD0, r0", 0xBF8040},
        {"max r0, c0, c1\nmin oD0, r0, c0.z", 0xBF80BF},
        {"mov a0.x, c2.w\nmov oD0, c[a0.x + 1]", 0xFF0080}, // rounds down
        {"def c4, 0, 1, 0, 1\nmova a0.y, c2.y\nmov oD0, c[a0.y]", 0x00FF00},
        {"mova a0.x, c2.x\nmov oD0, c[a0.x].x", 0x000000}, // there is no c-1
    };
    Canvas canvas;
    const auto pixels = MakePixelShader(canvas, AssembleShader("ps_1_1\nmov r0, v0"));
    canvas->SetPixelShader(pixels.Get());
    canvas->SetVertexShaderConstantF(0, constants[0], 3);
    const float turned[4][4] = {{0, 0, 1, 0}, {0, 1, 0, 0}, {1, 0, 0, 0}, {0, 0, 0, 1}};
    canvas->SetVertexShaderConstantF(8, turned[0], 4);
    for (const Drawn& each : cases) {
        const std::string text = std::string("vs_2_0\ndcl_position v0\nmov oPos, v0\n") + each.text;
        const auto shader = MakeVertexShader(canvas, AssembleShader(text));
        canvas->SetVertexShader(shader.Get());
        canvas.Draw(SpaceVertex::format, SpaceQuad(0));
        EXPECT_EQ(canvas.At(8, 8), each.expected) << each.text;
    }
}

struct Fault {
    const char* text;
    const char* expected; // begins with the line
};

TEST(ShaderAssembly, NamesFaultsWithTheirLines) {
    const Fault faults[] = {
        {"", "1: the shader is empty"},
        {"// only a comment\n\n", "2: the shader is empty"},
        {"float4 main() {}", "1: a shader starts with its version"},
        {"vs_3_0\nmov oPos, v0", "1: "},
        {"ps_1_1\n\n/* two\nlines */ foo r0, v0", "4: unknown instruction 'foo'"},
        {"ps_1_1\nslt r0, v0, v1", "2: unknown instruction 'slt'"},
        {"ps_1_1\nadd_x3 r0, v0, v1", "2: unknown modifier"},
        {"ps_1_1\nadd r0, v0", "2: 'add' takes 3 operands, not 2"},
        {"ps_1_1\nadd r0, v0,", "2: '' is not an operand"},
        {"ps_1_1\nmov r0.q, v0", "2: "},
        {"ps_1_1\nmov r0, v0.xyzwx", "2: "},
        {"ps_1_1\nmov r0, v7", "2: there is no register v7"},
        {"ps_1_1\nmov r99999999999, v0", "2: "},
        {"ps_1_1\nmov r0, c224", "2: there is no register c224"},
        {"ps_1_1\nmov r0, c[a0.x]", "2: pixel shaders have no address register"},
        {"ps_1_1\ndef c0, 1, 2, x, 4", "2: 'x' is not a number"},
        {"ps_1_1\ndef c0, 1, 2, 1e999, 4", "2: '1e999' is not a number"},
        {"ps_2_0\ntexld r0, t0, r1", "2: 'texld' names a sampler last"},
        {"vs_1_1\ndcl_position v0\nmov oPos, v1", "3: v1 is not declared"},
        {"vs_1_1\ndcl_position v0\ndcl_normal v0", "3: v0 is declared twice"},
        {"vs_1_1\ndcl_colour v0", "2: unknown declaration"},
        {"vs_1_1\nm4x4 oPos, r0, c253", "2: there is no register c256"},
        {"vs_1_1\nm4x4 oPos, r0, c[a0.x + a0.y]", "2: "},
        {"vs_1_1\nmov r0, oPos", "2: this register cannot be read"},
    };
    for (const Fault& fault : faults) {
        const ShaderResult result = AssembleShader(fault.text);
        EXPECT_FALSE(result) << fault.text;
        EXPECT_EQ(result.errors.substr(0, std::string(fault.expected).size()), fault.expected)
            << result.errors;
    }
}

// A damaged text is refused or still makes a program that a compiler takes.
TEST(ShaderAssembly, SurvivesDamage) {
    int round = 0;
    for (const std::string text : gameShaders)
        MangleBytes(
            {text.begin(), text.end()},
            [&](const MangledBytes& copy) {
                const ShaderResult result = AssembleShader(std::string(copy.begin(), copy.end()));
                EXPECT_EQ(result.errors.empty(), bool(result));
                if (result && ++round % 50 == 0) {
                    EXPECT_EQ(GlslFaults(*result.code), "");
                }
            },
            1000);
}

} // namespace
