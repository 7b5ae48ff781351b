/*
 * Draws a square over the whole target `count` times, going back and forth between two textures,
 * with shaders that average four shifted samples of the source. CreateBlendPass fills the shared
 * `blendPass`; until it has succeeded, DrawBlendPass hands its input back undrawn. The picture to
 * blur comes in as `q`, and the texture that holds the result is returned. As the shifts grow from
 * pass to pass, a few passes spread wide with four samples each.
 */
#include "engine/render/device.h"
#include "engine/render/scene_lights.h"
#include "platform/graphics/held.h"
#include "platform/shaders.h"

#include <cstring>

// A blur: each pass averages four samples that lie a texel further out than in the pass before.

using graphics::Held;

namespace {

// c1 to c4 are the shifts of the four samples, which DrawBlendPass loads. Positions have two
// floats in the buffer; Direct3D fills in z = 0 and w = 1.
constexpr char vertexSource[] = "vs_1_1\n"
                                "dcl_position v0\n"
                                "dcl_texcoord v1\n"
                                "mov oPos,    v0\n"
                                "add oT0.xyz, v1, c1\n"
                                "add oT1.xyz, v1, c2\n"
                                "add oT2.xyz, v1, c3\n"
                                "add oT3.xyz, v1, c4";
// The last addition also divides by four, so an even area keeps its brightness: four samples of
// 0.5 add up to 2 and give 0.5.
constexpr char pixelSource[] = "ps_1_4\n"
                               "texld r0, t0\n"
                               "texld r1, t1\n"
                               "texld r2, t2\n"
                               "texld r3, t3\n"
                               "add    r0, r0, r1\n"
                               "add    r0, r0, r2\n"
                               "add_d4 r0, r0, r3";

// The whole target, as two triangles: position, texture coordinate.
constexpr float square[6][4] = {{-1, 1, 0, 0}, {-1, -1, 0, 1}, {1, 1, 1, 0},
                                {1, 1, 1, 0},  {-1, -1, 0, 1}, {1, -1, 1, 1}};

struct BlendPass {
    Held<IDirect3DVertexDeclaration9> declaration;
    Held<IDirect3DVertexBuffer9> vertices;
    Held<IDirect3DVertexShader9> vertexShader;
    Held<IDirect3DPixelShader9> pixelShader;
    // Set last, when the buffer is filled, so that a half-made set is not drawn with.
    bool created = false;
};
BlendPass blendPass;

void SetSamplers(IDirect3DDevice9& device, DWORD filter, DWORD mipFilter, DWORD address) {
    for (DWORD sampler = 0; sampler < 4; ++sampler) {
        device.SetSamplerState(sampler, D3DSAMP_MINFILTER, filter);
        device.SetSamplerState(sampler, D3DSAMP_MAGFILTER, filter);
        device.SetSamplerState(sampler, D3DSAMP_MIPFILTER, mipFilter);
        device.SetSamplerState(sampler, D3DSAMP_ADDRESSU, address);
        device.SetSamplerState(sampler, D3DSAMP_ADDRESSV, address);
    }
}

Held<IDirect3DSurface9> TopLevel(IDirect3DTexture9& texture) {
    IDirect3DSurface9* surface = nullptr;
    texture.GetSurfaceLevel(0, &surface);
    return Held<IDirect3DSurface9>::Adopt(surface);
}

} // namespace

void CreateBlendPass() {
    ReleaseBlendPass();
    IDirect3DDevice9* device = DevGetDevice();
    if (!device)
        return;
    constexpr D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_POSITION, 0},
                                              {0, 8, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                              D3DDECL_END()};
    IDirect3DVertexDeclaration9* declaration = nullptr;
    IDirect3DVertexBuffer9* vertices = nullptr;
    IDirect3DVertexShader9* vertexShader = nullptr;
    IDirect3DPixelShader9* pixelShader = nullptr;
    device->CreateVertexDeclaration(elements, &declaration);
    // A managed buffer outlives a reset of the device, so its contents are written just once,
    // below.
    device->CreateVertexBuffer(sizeof square, D3DUSAGE_WRITEONLY, 0, D3DPOOL_MANAGED, &vertices, nullptr);
    device->CreateVertexShader(AssembleShader(vertexSource).code, &vertexShader);
    device->CreatePixelShader(AssembleShader(pixelSource).code, &pixelShader);
    // Adopted before the check, so that ReleaseBlendPass also frees what was made when something
    // else failed.
    blendPass.declaration = Held<IDirect3DVertexDeclaration9>::Adopt(declaration);
    blendPass.vertices = Held<IDirect3DVertexBuffer9>::Adopt(vertices);
    blendPass.vertexShader = Held<IDirect3DVertexShader9>::Adopt(vertexShader);
    blendPass.pixelShader = Held<IDirect3DPixelShader9>::Adopt(pixelShader);
    void* data = nullptr;
    if (!declaration || !vertexShader || !pixelShader || !vertices || FAILED(vertices->Lock(0, 0, &data, 0)))
        return ReleaseBlendPass();
    std::memcpy(data, square, sizeof square);
    vertices->Unlock();
    blendPass.created = true;
}

void ReleaseBlendPass() { blendPass = {}; }

IDirect3DTexture9* DrawBlendPass(IDirect3DTexture9* p, IDirect3DTexture9* q, unsigned width, unsigned height,
                                 unsigned count) {
    if (!blendPass.created)
        return q;
    IDirect3DDevice9& device = *DevGetDevice();
    // `p` and `q` must be two different render-target textures, as Direct3D 9 does not define
    // reading from the texture that is drawn to. Pass 0 reads `q` and writes `p`, pass 1 the
    // reverse.
    const Held<IDirect3DSurface9> targets[2] = {TopLevel(*p), TopLevel(*q)};
    IDirect3DTexture9* const sources[2] = {q, p};

    SetSamplers(device, D3DTEXF_POINT, D3DTEXF_NONE, D3DTADDRESS_CLAMP);
    device.SetVertexDeclaration(blendPass.declaration.Get());
    device.SetStreamSource(0, blendPass.vertices.Get(), 0, sizeof square[0]);
    device.SetVertexShader(blendPass.vertexShader.Get());
    device.SetPixelShader(blendPass.pixelShader.Get());

    const float dx = 1.0f / static_cast<float>(width), dy = 1.0f / static_cast<float>(height);
    const float toCentre = -0.5f * dx; // of a pixel, so that the samples lie between texels
    float offsets[4][4];
    for (float(&offset)[4] : offsets) {
        offset[0] = offset[1] = toCentre;
        offset[2] = offset[3] = 0;
    }
    constexpr float signs[4][2] = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}};
    for (unsigned i = 0; i < count; ++i) {
        device.SetRenderTarget(0, targets[i % 2].Get());
        for (int corner = 0; corner < 4; ++corner) {
            // The shifts add up over the passes: from its starting offset, the first corner is
            // moved by -1 texel, then -2, then -3 in both directions.
            offsets[corner][0] += signs[corner][0] * dx;
            offsets[corner][1] += signs[corner][1] * dy;
        }
        device.SetVertexShaderConstantF(1, offsets[0], 4);
        // In ps_1_4 the number of the register that texld writes also picks the sampler, so the
        // one source is bound four times.
        for (DWORD sampler = 0; sampler < 4; ++sampler)
            device.SetTexture(sampler, sources[i % 2]);
        device.DrawPrimitive(D3DPT_TRIANGLELIST, 0, 2);
    }
    SetSamplers(device, D3DTEXF_LINEAR, D3DTEXF_LINEAR, D3DTADDRESS_WRAP);
    // Odd counts end in `p`: one pass gives `p`, two give `q`, and none leaves the input, `q`.
    return count % 2 ? p : q;
}
