/*
 * Sets up vertex and pixel stages, draws a quad over the whole target and compares a pixel or two
 * with a colour worked out by hand. Programs come as text through VertexProgram and PixelProgram,
 * which assemble or compile it and make the shader, while fixed stages are set by states. The
 * state of a canvas stays from one draw to the next, and many tests build on that, changing one
 * thing and drawing again. Constants and textures are chosen so that a value which is lost, stale
 * or read from the wrong place changes the colour.
 */
#include "tests/platform/canvas.h"

#include <algorithm>
#include <functional>

// Vertex and pixel stages, fixed and programmed, and what flows between them.

namespace {

// A text that does not name an assembler version is high-level source.
Held<IDirect3DVertexShader9> VertexProgram(const Canvas& canvas, const std::string& text) {
    const ShaderResult result =
        text.starts_with("vs") ? AssembleShader(text) : CompileShader(text, "main", "vs_2_0");
    // EXPECT and not ASSERT, since ASSERT can leave only a function that returns nothing. The
    // errors name the reason if the text was not accepted.
    EXPECT_TRUE(result) << result.errors;
    IDirect3DVertexShader9* shader = nullptr;
    EXPECT_EQ(canvas->CreateVertexShader(result.code, &shader), D3D_OK);
    return Held<IDirect3DVertexShader9>::Adopt(shader);
}

Held<IDirect3DPixelShader9> PixelProgram(const Canvas& canvas, const std::string& text) {
    const ShaderResult result =
        text.starts_with("ps") ? AssembleShader(text) : CompileShader(text, "main", "ps_2_0");
    EXPECT_TRUE(result) << result.errors;
    IDirect3DPixelShader9* shader = nullptr;
    EXPECT_EQ(canvas->CreatePixelShader(result.code, &shader), D3D_OK);
    return Held<IDirect3DPixelShader9>::Adopt(shader);
}

// Takes the colour times c3 and passes the texture coordinate on.
constexpr const char* vertexText = "vs_1_1\n"
                                   "dcl_position v0\ndcl_color v1\ndcl_texcoord v2\n"
                                   "mov oPos, v0\nmul oD0, v1, c3\nmov oT0, v2\n";
// Half of texture times colour, and c1 on top.
constexpr const char* pixelText = "ps_1_1\ntex t0\nmul r0, t0, v0\nmad r0, r0, c0, c1\n";

// The same two in the other language.
constexpr const char* highLevelVertexText = R"(
float4 factor : register(c3);
struct Vertex {
    float4 position : POSITION;
    float4 colour : COLOR0;
    float2 place : TEXCOORD0;
};
Vertex main(Vertex v) {
    v.colour *= factor;
    return v;
}
)";
constexpr const char* highLevelPixelText = R"(
float4 factor : register(c0);
float4 added : register(c1);
sampler2D picture : register(s0);
float4 main(float4 colour : COLOR0, float2 place : TEXCOORD0) : COLOR {
    return tex2D(picture, place) * colour * factor + added;
}
)";

// Render and stage states take floats as the bits of a DWORD, not as converted numbers.
DWORD Bits(float value) { return std::bit_cast<DWORD>(value); }

} // namespace

// Fixed, assembled and compiled stages are crossed, nine pairs in all. Both languages say the
// same, so the expected colour depends only on whether a stage is programmed.
TEST(GraphicsStages, EveryMixDraws) {
    Canvas canvas;
    const Held<IDirect3DVertexShader9> vertexShaders[] = {
        {}, VertexProgram(canvas, vertexText), VertexProgram(canvas, highLevelVertexText)};
    const Held<IDirect3DPixelShader9> pixelShaders[] = {
        {}, PixelProgram(canvas, pixelText), PixelProgram(canvas, highLevelPixelText)};
    const auto texture = canvas.Texture(1, {0xFFFF8000});
    // The vertex program halves red. The pixel program halves everything and then adds full blue.
    const float halfRed[4] = {0.5f, 1, 1, 1}, half[4] = {0.5f, 0.5f, 0.5f, 0.5f}, blue[4] = {0, 0, 1, 0};
    canvas->SetVertexShaderConstantF(3, halfRed, 1);
    canvas->SetPixelShaderConstantF(0, half, 1);
    canvas->SetPixelShaderConstantF(1, blue, 1);
    canvas->SetTexture(0, texture.Get());

    // The texture is 0xFF8000 and the vertices are white. With both programs red is 1 * 0.5 * 0.5,
    // or 0x40, green is 0.5 * 0.5, or 0x40 as well, and blue is 0 plus 1, or 0xFF.
    constexpr D3DCOLOR expected[2][2] = {{0xFF8000, 0x8040FF}, {0x808000, 0x4040FF}};
    for (const int round : {0, 1}) // the second time every program is there already
        for (const int vertex : {0, 1, 2})
            for (const int pixel : {0, 1, 2}) {
                canvas->SetVertexShader(vertexShaders[vertex].Get());
                canvas->SetPixelShader(pixelShaders[pixel].Get());
                canvas.Draw(SpaceVertex::format, SpaceQuad(white));
                EXPECT_EQ(canvas.At(4, 11), expected[vertex > 0][pixel > 0]) << round << vertex << pixel;
            }
}

// What was set once counts for thousands of draws that change other things.
TEST(GraphicsStages, ConstantsLast) {
    Canvas canvas;
    // c0 holds the number of the constant that is added to the position. Such a read can't be
    // known before the program runs, so all constants that may be meant have to be up to date.
    const auto vertexShader = VertexProgram(canvas, "vs_1_1\ndcl_position v0\nmov a0.x, c0.x\n"
                                                    "add oPos, v0, c[a0.x]\n");
    canvas->SetVertexShader(vertexShader.Get());
    // Stage and factor are set once, before the loop, and must still hold for the last draw.
    canvas->SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TFACTOR);
    canvas->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
    canvas->SetRenderState(D3DRS_TEXTUREFACTOR, 0x123456);
    const auto quad = canvas.Buffer(SpaceQuad(white));
    canvas->SetFVF(SpaceVertex::format);
    canvas->SetStreamSource(0, quad.Get(), 0, sizeof(SpaceVertex));
    canvas->BeginScene();
    for (int i = 0; i < 5000; ++i) {
        // 9 moves the quad from -1..1 to 8..10, out of the picture. Only the last draw adds 0 and
        // is seen, so an old c200 would leave the pixel black.
        const float aside[4] = {i < 4999 ? 9.0f : 0.0f, 0, 0, 0};
        canvas->SetVertexShaderConstantF(200, aside, 1);
        canvas->SetVertexShaderConstantF(0, std::array{200.0f, 0.0f, 0.0f, 0.0f}.data(), 1);
        canvas->DrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
    }
    canvas->EndScene();
    EXPECT_EQ(canvas.At(8, 8), 0x123456u);
}

// Some renderers get the first ones by another way than the others.
TEST(GraphicsStages, PixelsReadAllTheirConstants) {
    Canvas canvas;
    // The three constants add up to white, one channel from each. One that did not arrive can be
    // told by the channel that is missing.
    const auto pixelShader =
        PixelProgram(canvas, "ps_2_0\nmov r0, c15\nadd r0, r0, c16\nadd r0, r0, c200\nmov oC0, r0\n");
    canvas->SetPixelShader(pixelShader.Get());
    const float red[4] = {1, 0, 0, 1}, green[4] = {0, 1, 0, 0}, blue[4] = {0, 0, 1, 0}, none[4] = {};
    canvas->SetPixelShaderConstantF(15, red, 1);
    canvas->SetPixelShaderConstantF(16, green, 1);
    canvas->SetPixelShaderConstantF(200, blue, 1);
    canvas.Draw(SpaceVertex::format, SpaceQuad(white));
    EXPECT_EQ(canvas.At(8, 8), 0xFFFFFFu);
    // One of them changes while the other two are not set again: red goes, and green and blue have
    // to stay.
    canvas->SetPixelShaderConstantF(15, none, 1);
    canvas.Draw(SpaceVertex::format, SpaceQuad(white));
    EXPECT_EQ(canvas.At(8, 8), 0x00FFFFu);

    // In high-level source a matrix keeps one column in each register unless told otherwise. So
    // the x of the product is the vector times c0, which picks c0.y. Taken by rows it would be
    // c1.x, which is 0, and red would be missing.
    const auto named = PixelProgram(canvas, R"(
float4x4 columns : register(c0);
float one : register(c4);
float2 two : register(c5);
float3 three : register(c6);
float4 four : register(c7);
float4 main() : COLOR {
    return float4(mul(float4(0, 1, 0, 0), columns).x, one * two.y, three.z * four.w, 1);
}
)");
    // Eight registers go over in one call. In c0 and c4 to c7 only the part that is read is 1, so
    // a value taken from a neighbouring part gives 0.
    const float constants[8][4] = {{0, 1, 0, 0}, {}, {}, {}, {1}, {0, 1}, {0, 0, 1}, {0, 0, 0, 1}};
    canvas->SetPixelShader(named.Get());
    canvas->SetPixelShaderConstantF(0, constants[0], 8);
    canvas.Draw(SpaceVertex::format, SpaceQuad(white));
    EXPECT_EQ(canvas.At(8, 8), 0xFFFFFFu);
}

TEST(GraphicsStages, MissingTexturesAndColoursHaveTheirValue) {
    Canvas canvas;
    const auto pixelShader = PixelProgram(canvas, pixelText);
    canvas.Draw(SpaceVertex::format, SpaceQuad(0xFF123456));
    EXPECT_EQ(canvas.At(8, 8), 0x123456u) << "no texture is white for fixed stages";

    // With factor 1 the program gives texture times colour plus blue. A missing texture that
    // counted as white would make this white, and as black it leaves blue alone.
    const float one[4] = {1, 1, 1, 1}, blue[4] = {0, 0, 1, 0};
    canvas->SetPixelShaderConstantF(0, one, 1);
    canvas->SetPixelShaderConstantF(1, blue, 1);
    canvas->SetPixelShader(pixelShader.Get());
    canvas.Draw(SpaceVertex::format, SpaceQuad(white));
    EXPECT_EQ(canvas.At(8, 8), 0x0000FFu) << "and black for a program";

    // The format promises a colour and a coordinate that the 12 bytes of a vertex do not hold.
    struct Place {
        float x, y, z;
    };
    canvas->SetPixelShader(nullptr);
    // The colour that the vertices lack has to count as white, and the missing coordinate must do
    // no harm.
    canvas.Draw(SpaceVertex::format,
                std::vector<Place>{{-1, 1, 0.5f}, {1, 1, 0.5f}, {-1, -1, 0.5f}, {1, -1, 0.5f}});
    EXPECT_EQ(canvas.At(8, 8), 0xFFFFFFu);

    // Nor is there anything to divide a projected coordinate by.
    struct ScreenPlace {
        float x, y, z, w;
    };
    // A texture of one pixel has the same colour wherever it is read, so the test does not depend
    // on which coordinate takes the missing one's place.
    const auto texture = canvas.Texture(1, {0xFF123456});
    canvas->SetTexture(0, texture.Get());
    canvas->SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT3 | D3DTTFF_PROJECTED);
    canvas.Draw(D3DFVF_XYZRHW,
                std::vector<ScreenPlace>{{0, 0, 0, 1}, {16, 0, 0, 1}, {0, 16, 0, 1}, {16, 16, 0, 1}});
    EXPECT_EQ(canvas.At(8, 8), 0x123456u);
}

// Software renderers have a quicker way for whole blocks of pixels, which has to give the same colours.
TEST(GraphicsStages, LargePicturesHaveTheirColoursThroughout) {
    Canvas canvas;
    constexpr UINT size = 256;
    constexpr D3DCOLOR colour = 0xFF204080;
    const auto picture = canvas.Texture(size, std::vector<D3DCOLOR>(size * size, colour));
    const auto target = Canvas::SurfaceOf(canvas.TargetTexture(size, D3DFMT_X8R8G8B8));
    canvas->SetRenderTarget(0, target.Get());
    canvas->SetRenderState(D3DRS_ZENABLE, 0);
    canvas->SetTexture(0, picture.Get());

    // The colour operation is left at the stage's default, which multiplies. The arguments are
    // exchanged and alpha is made in two ways, and the result stays the same, because the vertices
    // are white.
    const auto fixed = [&](DWORD first, DWORD second, DWORD alphaOperation) {
        canvas->SetTextureStageState(0, D3DTSS_COLORARG1, first);
        canvas->SetTextureStageState(0, D3DTSS_ALPHAARG1, first);
        canvas->SetTextureStageState(0, D3DTSS_COLORARG2, second);
        canvas->SetTextureStageState(0, D3DTSS_ALPHAARG2, second);
        canvas->SetTextureStageState(0, D3DTSS_ALPHAOP, alphaOperation);
    };
    // The handle is gone at the end of the statement; the device keeps the shader that is set.
    const auto program = [&](const char* text) { canvas->SetPixelShader(PixelProgram(canvas, text).Get()); };
    // The fixed cases have to come first: a pixel shader, once set, stays and would hide the stage
    // states.
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"texture and colour", [&] { fixed(D3DTA_TEXTURE, D3DTA_DIFFUSE, D3DTOP_MODULATE); }},
        {"colour and texture", [&] { fixed(D3DTA_DIFFUSE, D3DTA_TEXTURE, D3DTOP_MODULATE); }},
        {"another alpha", [&] { fixed(D3DTA_DIFFUSE, D3DTA_TEXTURE, D3DTOP_SELECTARG2); }},
        {"assembly", [&] { program("ps_1_1\ntex t0\nmul r0.rgb, v0, t0\nmov r0.a, t0\n"); }},
        {"high level", [&] {
             program("sampler2D s : register(s0);\n"
                     "float4 main(float4 c : COLOR0, float2 p : TEXCOORD0) : COLOR {\n"
                     "    float4 t = tex2D(s, p);\n    return float4(c.rgb * t.rgb, t.a);\n}");
         }}};
    for (const auto& [what, set] : cases) {
        set();
        for (const DWORD filter : {D3DTEXF_POINT, D3DTEXF_LINEAR}) {
            canvas->SetSamplerState(0, D3DSAMP_MAGFILTER, filter);
            canvas->SetSamplerState(0, D3DSAMP_MINFILTER, filter);
            // The target is cleared to the very colour that the draw must give, so border and quad
            // are checked with one count: all 65536 pixels have to be equal.
            canvas->Clear(0, nullptr, D3DCLEAR_TARGET, colour, 1, 0);
            // The quad is 240 pixels wide and starts at 10, so the texture is scaled, and the
            // edges need not fall together with whole blocks.
            canvas.Draw(ScreenVertex::format, ScreenQuad(10, 10, 250, 250, white));
            const std::vector<D3DCOLOR> pixels = canvas.Read(target.Get());
            EXPECT_EQ(std::count(pixels.begin(), pixels.end(), colour), size * size) << what;
        }
    }
}

TEST(GraphicsStages, TextureTranslationStandsInTheThirdRow) {
    Canvas canvas;
    const auto texture = canvas.Texture(4, {0xFF000010, 0xFF000020, 0xFF000030, 0xFF000040});
    canvas->SetTexture(0, texture.Get());
    canvas->SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT2);
    D3DMATRIX matrix;
    D3DXMatrixIdentity(&matrix);
    // Two-part coordinates go in as (u, v, 1), so the third row is what moves them. Pixel 1 has u
    // near 1 / 16, which becomes 0.56, in the third quarter: 0x30. Pixel 9 goes past 1, wraps to
    // 0.06 and gets 0x10. If the fourth row counted too, pixel 1 would show 0x40.
    matrix._31 = 0.5f;
    matrix._41 = 0.25f; // not reached
    canvas->SetTransform(D3DTS_TEXTURE0, &matrix);
    canvas.Draw(SpaceVertex::format, SpaceQuad(white));
    EXPECT_EQ(canvas.At(1, 8), 0x30u);
    EXPECT_EQ(canvas.At(9, 8), 0x10u);

    // Projected: divided by the third part, which the matrix makes 2.
    D3DXMatrixIdentity(&matrix);
    // Pixel 15 has u near 15 / 16. Divided by 2 it is 0.47, in the second quarter: 0x20. Without
    // the division it would be 0x40.
    matrix._33 = 2;
    canvas->SetTransform(D3DTS_TEXTURE0, &matrix);
    canvas->SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT3 | D3DTTFF_PROJECTED);
    canvas.Draw(SpaceVertex::format, SpaceQuad(white));
    EXPECT_EQ(canvas.At(1, 8), 0x10u);
    EXPECT_EQ(canvas.At(15, 8), 0x20u);
}

// Half way between start and end, whoever made the vertices and the pixels.
TEST(GraphicsStages, FogCoversFixedAndProgrammedDraws) {
    Canvas canvas;
    D3DMATRIX projection{};
    // With _34 as 1 and _44 as 0, w is the distance z, and z / w is 1 for every vertex. Fog
    // between 10 and 30 therefore has to be measured by w; by depth there would be none.
    projection._11 = projection._22 = projection._33 = projection._34 = 1;
    canvas->SetTransform(D3DTS_PROJECTION, &projection);
    const auto vertexShader =
        VertexProgram(canvas, "vs_1_1\ndcl_position v0\ndcl_color v1\n"
                              "dp4 oPos.x, v0, c0\ndp4 oPos.y, v0, c1\ndp4 oPos.z, v0, c2\n"
                              "dp4 oPos.w, v0, c3\nmov oD0, v1\n");
    // The same projection for the vertex program: its last row puts z into w.
    const float rows[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 1, 0};
    canvas->SetVertexShaderConstantF(0, rows, 4);
    const auto pixelShader = PixelProgram(canvas, "ps_1_1\nmov r0, v0\n");
    canvas->SetRenderState(D3DRS_FOGENABLE, 1);
    canvas->SetRenderState(D3DRS_FOGCOLOR, 0x0000FF);
    canvas->SetRenderState(D3DRS_FOGTABLEMODE, D3DFOG_LINEAR);
    // At distance 20 there is (30 - 20) / (30 - 10) = 0.5 of the red left, and the other half is
    // blue fog: 0x800080.
    canvas->SetRenderState(D3DRS_FOGSTART, Bits(10));
    canvas->SetRenderState(D3DRS_FOGEND, Bits(30));
    const std::vector<SpaceVertex> far = {{-20, 20, 20, 0xFFFF0000, 0, 0},
                                          {20, 20, 20, 0xFFFF0000, 0, 0},
                                          {-20, -20, 20, 0xFFFF0000, 0, 0},
                                          {20, -20, 20, 0xFFFF0000, 0, 0}};
    // Bit 0 chooses the vertex program and bit 1 the pixel program, so all four pairs come up.
    for (const int mix : {0, 1, 2, 3}) {
        canvas->SetVertexShader(mix & 1 ? vertexShader.Get() : nullptr);
        canvas->SetPixelShader(mix & 2 ? pixelShader.Get() : nullptr);
        canvas->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0, 1, 0);
        canvas.Draw(SpaceVertex::format, far);
        EXPECT_EQ(canvas.At(8, 8), 0x800080u) << mix;
    }
}

TEST(GraphicsStages, LightsReachFlatWorlds) {
    Canvas canvas;
    struct Lit {
        float x, y, z, nx, ny, nz;
    };
    const std::vector<Lit> quad = {
        {-1, 1, 0, 0, 0, -1}, {1, 1, 0, 0, 0, -1}, {-1, -1, 0, 0, 0, -1}, {1, -1, 0, 0, 0, -1}};
    D3DLIGHT9 light{};
    light.Type = D3DLIGHT_DIRECTIONAL;
    // The light meets the surface head-on, so its diffuse part counts in full: red 1 and green
    // 0.5. Blue comes from the material's own glow, and together they are 0xFF80FF.
    light.Diffuse = {1, 0.5f, 0, 1};
    light.Direction = {0, 0, 1};
    D3DMATERIAL9 material{};
    material.Diffuse = {1, 1, 1, 1};
    material.Emissive = {0, 0, 1, 0};
    canvas->SetMaterial(&material);
    canvas->SetLight(0, &light);
    canvas->LightEnable(0, 1);
    canvas->SetRenderState(D3DRS_LIGHTING, 1);
    D3DMATRIX world;
    D3DXMatrixIdentity(&world);
    for (const float depth : {1.0f, 0.0f}) { // windows are drawn with a world without depth
        // With 0 the matrix has no inverse, so normals can't be turned by one. The quad lies at z
        // = 0 and stays where it is in both rounds, and its colour must stay too.
        world._33 = depth;
        canvas->SetTransform(D3DTS_WORLD, &world);
        canvas.Draw(D3DFVF_XYZ | D3DFVF_NORMAL, quad);
        EXPECT_EQ(canvas.At(8, 8), 0xFF80FFu) << depth;
    }
}

// The first stage's texture shifts where the second one reads.
TEST(GraphicsStages, BumpsShiftTheNextTexture) {
    Canvas canvas;
    const auto bump = canvas.Texture(1, {0xFFFF0000}); // du 1, dv 0, no light
    const auto picture = canvas.Texture(4, {0xFF000010, 0xFF000020, 0xFF000030, 0xFF000040});
    canvas->SetTexture(0, bump.Get());
    canvas->SetTexture(1, picture.Get());
    canvas->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_BUMPENVMAP);
    // The first entry of the matrix times du is added to u: 1 / 16 + 0.25 * 1 = 0.31 at pixel 1,
    // in the second quarter of the picture: 0x20. Without the shift it would be 0x10.
    canvas->SetTextureStageState(0, D3DTSS_BUMPENVMAT00, Bits(0.25f));
    // The second stage shows its texture alone, so the colour of the first one does not mix in.
    canvas->SetTextureStageState(1, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
    canvas->SetTextureStageState(1, D3DTSS_COLORARG1, D3DTA_TEXTURE);
    // By default the second stage would read the second set of coordinates; here it shares the
    // first.
    canvas->SetTextureStageState(1, D3DTSS_TEXCOORDINDEX, 0);
    canvas.Draw(SpaceVertex::format, SpaceQuad(white));
    EXPECT_EQ(canvas.At(1, 8), 0x20u);
}

// Three-part coordinates choose a face of a cube and a slice of a volume.
TEST(GraphicsStages, CubesAndVolumesAreRead) {
    struct Vertex {
        float x, y, z, u, v, w;
    };
    // D3DFVF_TEXCOORDSIZE makes the first set three parts long, so that the format matches the 24
    // bytes of a vertex.
    constexpr DWORD format = D3DFVF_XYZ | D3DFVF_TEX1 | D3DFVF_TEXCOORDSIZE(3, 0);
    Canvas canvas;
    // All four corners have the same coordinate, so the whole quad shows a single place of the
    // texture.
    auto colourAt = [&](float u, float v, float w) {
        canvas.Draw(format,
                    std::vector<Vertex>{
                        {-1, 1, 0, u, v, w}, {1, 1, 0, u, v, w}, {-1, -1, 0, u, v, w}, {1, -1, 0, u, v, w}});
        return canvas.At(8, 8);
    };

    for (const D3DFORMAT cubeFormat : {D3DFMT_A8R8G8B8, D3DFMT_DXT1}) {
        IDirect3DCubeTexture9* made = nullptr;
        ASSERT_EQ(canvas->CreateCubeTexture(4, 1, 0, cubeFormat, D3DPOOL_MANAGED, &made, nullptr), D3D_OK);
        const auto cube = Held<IDirect3DCubeTexture9>::Adopt(made);
        for (DWORD face = 0; face < 6; ++face) {
            D3DLOCKED_RECT locked;
            ASSERT_EQ(cube->LockRect(D3DCUBEMAP_FACES(face), 0, &locked, nullptr, 0), D3D_OK);
            const DWORD blue = face * 33; // the same in five bits
            // A DXT1 block begins with its first end colour, whose lowest five bits are blue. The
            // indices stay 0 and choose that colour for all 16 pixels. Face 3 has blue 99, which
            // is 12 in five bits and widens to 12 * 8 + 12 / 4 = 99 again.
            if (cubeFormat == D3DFMT_DXT1)
                *static_cast<std::uint64_t*>(locked.pBits) = blue >> 3;
            else
                std::fill_n(static_cast<D3DCOLOR*>(locked.pBits), 16, 0xFF000000 | blue);
            cube->UnlockRect(D3DCUBEMAP_FACES(face), 0);
        }
        canvas->SetTexture(0, cube.Get());
        // In the order in which Direct3D numbers the faces: plus and minus x, then y, then z. Each
        // direction hits the middle of its face.
        const float directions[6][3] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
        for (DWORD face = 0; face < 6; ++face)
            EXPECT_EQ(colourAt(directions[face][0], directions[face][1], directions[face][2]), face * 33)
                << face;
    }

    IDirect3DVolumeTexture9* made = nullptr;
    ASSERT_EQ(canvas->CreateVolumeTexture(1, 1, 2, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &made, nullptr),
              D3D_OK);
    const auto volume = Held<IDirect3DVolumeTexture9>::Adopt(made);
    D3DLOCKED_BOX locked;
    ASSERT_EQ(volume->LockBox(0, &locked, nullptr, 0), D3D_OK);
    // The slices lie SlicePitch bytes apart, and their blue is 1 and 2.
    for (int slice = 0; slice < 2; ++slice)
        *reinterpret_cast<D3DCOLOR*>(static_cast<char*>(locked.pBits) + slice * locked.SlicePitch) =
            0xFF000001 + slice;
    volume->UnlockBox(0);
    canvas->SetTexture(0, volume.Get());
    // With two slices the middles are at 0.25 and 0.75, so the result is one slice and no mixture.
    EXPECT_EQ(colourAt(0.5f, 0.5f, 0.25f), 1u);
    EXPECT_EQ(colourAt(0.5f, 0.5f, 0.75f), 2u);
}
