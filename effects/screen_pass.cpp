#include "effects/screen_pass.h"

#include "engine/render/device.h"
#include "platform/shaders.h"

#include <algorithm>
#include <numeric>
#include <string>

using graphics::Held;

Held<IDirect3DVertexShader9> MakeVertexShader(std::string_view assembly) {
    IDirect3DVertexShader9* shader = nullptr;
    if (const ShaderResult result = AssembleShader(assembly))
        DevGetDevice()->CreateVertexShader(result.code, &shader);
    return Held<IDirect3DVertexShader9>::Adopt(shader);
}

Held<IDirect3DPixelShader9> MakePixelShader(std::string_view assembly) {
    IDirect3DPixelShader9* shader = nullptr;
    if (const ShaderResult result = AssembleShader(assembly))
        DevGetDevice()->CreatePixelShader(result.code, &shader);
    return Held<IDirect3DPixelShader9>::Adopt(shader);
}

// ---- The quad

ScreenQuad::ScreenQuad() {
    constexpr float corners[] = {-1, 1, 0, 0, -1, -1, 0, 1, 1, 1, 1, 0, 1, -1, 1, 1};
    vertices = DevMakeVertexBuffer(corners, sizeof corners, 0);
    const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_POSITION, 0},
                                          {0, 8, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                          D3DDECL_END()};
    IDirect3DVertexDeclaration9* made = nullptr;
    DevGetDevice()->CreateVertexDeclaration(elements, &made);
    declaration = Held<IDirect3DVertexDeclaration9>::Adopt(made);
}

ScreenQuad::~ScreenQuad() { DevReleaseBuffer(vertices); }

void ScreenQuad::Draw(IDirect3DVertexShader9* vertexShader, IDirect3DPixelShader9* pixelShader) const {
    DevGetDevice()->SetVertexShader(vertexShader);
    DevGetDevice()->SetPixelShader(pixelShader);
    Draw();
}

void ScreenQuad::Draw() const {
    DevGetDevice()->SetVertexDeclaration(declaration.Get());
    DevGetDevice()->SetStreamSource(0, vertices, 0, 16);
    DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
}

// ---- The blur

DiagonalBlur::DiagonalBlur()
    : vertexShader(MakeVertexShader("vs_1_1\n"
                                    "dcl_position v0\n"
                                    "dcl_texcoord v1\n"
                                    "mov oPos, v0\n"
                                    "add oT0.xy, v1, c1\n"
                                    "add oT1.xy, v1, c2\n"
                                    "add oT2.xy, v1, c3\n"
                                    "add oT3.xy, v1, c4\n"))
    , pixelShader(MakePixelShader("ps_1_4\n"
                                  "texld r0, t0\n"
                                  "texld r1, t1\n"
                                  "texld r2, t2\n"
                                  "texld r3, t3\n"
                                  "add r0, r0, r1\n"
                                  "add r2, r2, r3\n"
                                  "add_d4 r0, r0, r2\n")) {}

IDirect3DTexture9* DiagonalBlur::Apply(const ScreenQuad& quad, IDirect3DTexture9& first,
                                       IDirect3DTexture9& second, int passes) const {
    D3DSURFACE_DESC desc{};
    first.GetLevelDesc(0, &desc);
    const float u = 1.0f / float(desc.Width), v = 1.0f / float(desc.Height);
    IDirect3DTexture9 *source = &first, *target = &second;
    for (int pass = 1; pass <= passes; ++pass) {
        // The last one reads between the texels: a thin line would else shine on every other row only.
        const bool isLast = pass == passes;
        const float distance = isLast ? float(pass) - 0.5f : float(pass), du = u * distance,
                    dv = v * distance;
        SetPictureFilter(isLast ? D3DTEXF_LINEAR : D3DTEXF_POINT, 4);
        const float middle[2] = {u / 2, v / 2}; // of a texel
        const float offsets[4][4] = {{middle[0] - du, middle[1] - dv},
                                     {middle[0] - du, middle[1] + dv},
                                     {middle[0] + du, middle[1] + dv},
                                     {middle[0] + du, middle[1] - dv}};
        DevSetVertexShaderConstants(1, offsets[0], 4);
        for (DWORD stage = 0; stage < 4; ++stage)
            DevSetTexture(source, stage);
        DrawInto(*target);
        quad.Draw(vertexShader.Get(), pixelShader.Get());
        std::swap(source, target);
    }
    return source;
}

// ---- The round blur

namespace {

constexpr int Taps = 7; // two texels apart
// What averages of four diagonal neighbours come to, of which the first two are next to the middle and the
// others one further. They are the same along and across.
constexpr int TapWeights[RoundBlur::Widest + 1][Taps] = {
    {1}, {1, 1}, {1, 2, 1}, {1, 2, 2, 2, 1}, {1, 2, 3, 4, 3, 2, 1}};

std::string RoundVertices() {
    std::string text = "vs_1_1\ndcl_position v0\ndcl_texcoord v1\nmov oPos, v0\n";
    for (int i = 0; i < Taps; ++i)
        text += "add oT" + std::to_string(i) + ".xy, v1, c" + std::to_string(i) + "\n";
    return text;
}

std::string RoundPixels() {
    std::string text = "ps_2_0\n";
    for (int i = 0; i < Taps; ++i)
        text += "texld r" + std::to_string(i) + ", t" + std::to_string(i) + ", s0\n";
    text += "mul r0, r0, c0.x\n";
    for (int i = 1; i < Taps; ++i)
        text += "mad r0, r" + std::to_string(i) + ", c" + std::to_string(i) + ".x, r0\n";
    return text + "mov oC0, r0\n";
}

} // namespace

RoundBlur::RoundBlur()
    : vertexShader(MakeVertexShader(RoundVertices()))
    , pixelShader(MakePixelShader(RoundPixels())) {}

void RoundBlur::Apply(const ScreenQuad& quad, IDirect3DTexture9& picture, IDirect3DTexture9& texture,
                      IDirect3DTexture9& between, int width) const {
    const auto& weights = TapWeights[std::clamp(width, 0, Widest)];
    const int sum = std::accumulate(std::begin(weights), std::end(weights), 0);
    const auto count = Taps - std::count(std::begin(weights), std::end(weights), 0);
    D3DSURFACE_DESC desc{};
    texture.GetLevelDesc(0, &desc);
    const float u = 1.0f / float(desc.Width), v = 1.0f / float(desc.Height);
    const auto pass = [&](IDirect3DTexture9& from, IDirect3DTexture9& to, float du, float dv) {
        float places[Taps][4] = {}, shares[Taps][4];
        for (int i = 0; i < Taps; ++i) {
            const float distance = float(2 * i - (count - 1));
            places[i][0] = u / 2 + distance * du;
            places[i][1] = v / 2 + distance * dv;
            std::fill_n(shares[i], 4, float(weights[i]) / float(sum));
        }
        DevSetVertexShaderConstants(0, places[0], Taps);
        DevSetPixelShaderConstants(0, shares[0], Taps);
        DevSetTexture(&from, 0);
        DrawInto(to);
        quad.Draw(vertexShader.Get(), pixelShader.Get());
    };
    pass(picture, between, u, 0);
    SetPictureFilter(D3DTEXF_POINT, 1); // it reads the middles of texels: nothing lies between them
    pass(between, texture, 0, v);
}

void DrawInto(IDirect3DTexture9& texture) {
    IDirect3DSurface9* surface = nullptr;
    texture.GetSurfaceLevel(0, &surface);
    DevGetDevice()->SetRenderTarget(0, surface);
    surface->Release();
}

void SetPictureFilter(D3DTEXTUREFILTERTYPE filter, unsigned stages) {
    IDirect3DDevice9& device = *DevGetDevice();
    for (DWORD stage = 0; stage < stages; ++stage) {
        device.SetSamplerState(stage, D3DSAMP_MINFILTER, filter);
        device.SetSamplerState(stage, D3DSAMP_MAGFILTER, filter);
        device.SetSamplerState(stage, D3DSAMP_MIPFILTER, D3DTEXF_NONE);
        device.SetSamplerState(stage, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
        device.SetSamplerState(stage, D3DSAMP_ADDRESSV, D3DTADDRESS_CLAMP);
    }
}
