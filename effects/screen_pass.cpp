#include "effects/screen_pass.h"

#include "engine/render/device.h"
#include "platform/shaders.h"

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
                                       IDirect3DTexture9& second, int passes, int alike) const {
    D3DSURFACE_DESC desc{};
    first.GetLevelDesc(0, &desc);
    const float u = 1.0f / float(desc.Width), v = 1.0f / float(desc.Height);
    IDirect3DTexture9 *source = &first, *target = &second;
    for (int pass = 1; pass <= passes; ++pass) {
        const float distance = float((pass + alike - 1) / alike), du = distance * u, dv = distance * v;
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
