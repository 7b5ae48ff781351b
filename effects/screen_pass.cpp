/*
 * Draws passes over a whole picture: a quad covers the render target, and two blurs run their
 * shaders through it. Shaders are assembled from text when a blur is made. A pass sets filter,
 * constants and textures, picks its target with DrawInto and draws the quad. None of these states
 * is put back. The registers in the shader texts must match the constants that Average and Apply
 * set.
 */
#include "effects/screen_pass.h"

#include "engine/render/device.h"
#include "platform/shaders.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <string>

using graphics::Held;

// The handle is empty when the text can't be assembled. The result must live until the device has
// read its code.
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
    // A corner is x, y, u, v. Clip space counts upwards and textures downwards, so y = 1 goes with
    // v = 0.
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

// Three passes read 1, 2 and 2.5 texels away. The textures swap roles after a pass, so the source
// is what was drawn last: the second texture after an odd number, the first after an even one.
// Without passes the first comes back untouched; from two on it is overwritten.
IDirect3DTexture9* DiagonalBlur::Apply(const ScreenQuad& quad, IDirect3DTexture9& first,
                                       IDirect3DTexture9& second, int passes) const {
    IDirect3DTexture9 *source = &first, *target = &second;
    for (int pass = 1; pass <= passes; ++pass) {
        // The last one reads between the texels: a thin line would else shine on every other row only.
        const bool isLast = pass == passes;
        SetPictureFilter(isLast ? D3DTEXF_LINEAR : D3DTEXF_POINT, 4);
        Average(quad, *source, *target, isLast ? float(pass) - 0.5f : float(pass));
        std::swap(source, target);
    }
    return source;
}

void DiagonalBlur::Average(const ScreenQuad& quad, IDirect3DTexture9& from, IDirect3DTexture9& to,
                           float texels) const {
    D3DSURFACE_DESC desc{};
    to.GetLevelDesc(0, &desc);
    const float u = 1 / float(desc.Width), v = 1 / float(desc.Height), du = u * texels, dv = v * texels;
    // Direct3D 9 has pixel centres on whole coordinates but texel centres between them, hence the
    // half texel: without it the picture would creep with each pass. The rows become c1 to c4.
    const float offsets[4][4] = {{u / 2 - du, v / 2 - dv},
                                 {u / 2 - du, v / 2 + dv},
                                 {u / 2 + du, v / 2 + dv},
                                 {u / 2 + du, v / 2 - dv}};
    DevSetVertexShaderConstants(1, offsets[0], 4);
    for (DWORD stage = 0; stage < 4; ++stage)
        DevSetTexture(&from, stage);
    DrawInto(to);
    quad.Draw(vertexShader.Get(), pixelShader.Get());
}

// ---- The round blur

namespace {

// Along and across, texel by texel.
constexpr int TexelWeights[RoundBlur::Widest + 1][7] = {
    {1}, {1, 1}, {1, 2, 1}, {1, 2, 2, 2, 1}, {1, 2, 3, 4, 3, 2, 1}};
constexpr int Taps = 4; // each way. A filter reads two texels at once

struct Tap {
    float place, weight; // in texels from the middle
};
// Pairs neighbouring weights, so that one filtered read fetches two texels in the right
// proportion. Width 4 has seven weights with the sum 16. The first two, 1 and 2, are read at -3 +
// 2/3 = -2.33 and count 3/16; the other taps lie at -0.43, 1.4 and 3 with 7/16, 5/16 and 1/16.
// Narrower rows are padded with zeros, which aren't counted, and taps left over weigh 0.
std::array<Tap, Taps> FindTaps(int width) {
    const auto& weights = TexelWeights[std::clamp(width, 0, RoundBlur::Widest)];
    const auto count = std::size(weights) - std::size_t(std::ranges::count(weights, 0));
    const int sum = std::accumulate(std::begin(weights), std::end(weights), 0);
    std::array<Tap, Taps> taps{};
    for (std::size_t i = 0; i < count; i += 2) {
        const int next = i + 1 < count ? weights[i + 1] : 0, both = weights[i] + next;
        taps[i / 2] = {float(i) - float(count - 1) / 2 + float(next) / float(both), float(both) / float(sum)};
    }
    return taps;
}

// Coordinate i carries column i in x and row i in y, so four of them are enough for sixteen reads.
std::string RoundVertices() {
    std::string text = "vs_1_1\ndcl_position v0\ndcl_texcoord v1\nmov oPos, v0\n";
    for (int i = 0; i < Taps; ++i)
        text += "add oT" + std::to_string(i) + ".xy, v1, c" + std::to_string(i) + "\n";
    return text;
}

// Each row in r2, all of them in r3. c4.x is what a colour is multiplied by, c4.y the same for its square.
std::string RoundPixels() {
    // Ends with r3 * (r3 * c4.y + c4.x), where Apply leaves one of the two factors 0. With a gain
    // of 2, a colour of 0.5 becomes 1, or 0.5 when squared.
    std::string text = "ps_2_0\n";
    for (int row = 0; row < Taps; ++row) {
        const std::string down = std::to_string(row);
        text += "mov r0.y, t" + down + ".y\n";
        for (int column = 0; column < Taps; ++column) {
            const std::string along = std::to_string(column);
            text += "mov r0.x, t" + along + ".x\ntexld r1, r0, s0\n";
            text += column == 0 ? "mul r2, r1, c0.x\n" : "mad r2, r1, c" + along + ".x, r2\n";
        }
        text += row == 0 ? "mul r3, r2, c0.x\n" : "mad r3, r2, c" + down + ".x, r3\n";
    }
    return text + "mad r0, r3, c4.y, c4.x\n"
                  "mul r0, r0, r3\n"
                  "mov oC0, r0\n";
}

} // namespace

RoundBlur::RoundBlur()
    : vertexShader(MakeVertexShader(RoundVertices()))
    , pixelShader(MakePixelShader(RoundPixels())) {}

void RoundBlur::Apply(const ScreenQuad& quad, IDirect3DTexture9& picture, IDirect3DTexture9& texture,
                      IDirect3DTexture9& between, const Look& look) const {
    SetPictureFilter(D3DTEXF_LINEAR, 4);
    // Shrinks first. When the picture is four times as wide and high, a quarter of a target texel
    // is one of its texels, and the four filtered reads cover sixteen evenly.
    neighbours.Average(quad, picture, between, 0.25f);

    D3DSURFACE_DESC desc{};
    texture.GetLevelDesc(0, &desc);
    // Measured on the texture but used to read the one in between, so both must have the same
    // size.
    const float u = 1 / float(desc.Width), v = 1 / float(desc.Height);
    float places[Taps][4] = {}, shares[Taps + 1][4] = {};
    const std::array<Tap, Taps> taps = FindTaps(look.width);
    for (std::size_t i = 0; i < taps.size(); ++i) {
        places[i][0] = u * (0.5f + taps[i].place);
        places[i][1] = v * (0.5f + taps[i].place);
        shares[i][0] = taps[i].weight;
    }
    shares[Taps][look.isSquared ? 1 : 0] = look.gain;
    DevSetVertexShaderConstants(0, places[0], Taps);
    DevSetPixelShaderConstants(0, shares[0], Taps + 1);
    DevSetTexture(&between, 0);
    DrawInto(texture);
    quad.Draw(vertexShader.Get(), pixelShader.Get());
}

void DrawInto(IDirect3DTexture9& texture) {
    IDirect3DSurface9* surface = nullptr;
    texture.GetSurfaceLevel(0, &surface);
    // This also sets the viewport to the whole texture. The device holds its own reference, so
    // ours can go at once.
    DevGetDevice()->SetRenderTarget(0, surface);
    surface->Release();
}

void SetPictureFilter(D3DTEXTUREFILTERTYPE filter, unsigned stages) {
    IDirect3DDevice9& device = *DevGetDevice();
    for (DWORD stage = 0; stage < stages; ++stage) {
        device.SetSamplerState(stage, D3DSAMP_MINFILTER, filter);
        device.SetSamplerState(stage, D3DSAMP_MAGFILTER, filter);
        device.SetSamplerState(stage, D3DSAMP_MIPFILTER, D3DTEXF_NONE);
        // Reads beyond the edge get the edge's colour; with repetition the opposite side would
        // bleed in.
        device.SetSamplerState(stage, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
        device.SetSamplerState(stage, D3DSAMP_ADDRESSV, D3DTADDRESS_CLAMP);
    }
}
