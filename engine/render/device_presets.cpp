/*
 * Sets up the fixed-function texture stages, and in many cases blending, by a preset number. Each
 * stage passes its result on as Current, and the first stage with its colour disabled ends the
 * chain. A preset writes only the states it names; the others stay as earlier calls left them, so
 * what a preset draws can depend on what came before. The small helpers write straight to the
 * device, and nothing is remembered here.
 */
#include "engine/render/device_layer.h"

#include <bit>

namespace {

constexpr DWORD Keep = ~0u; // an argument that stays as it is

void SetStage(DWORD stage, DWORD state, DWORD value) {
    // Lets Colour and Alpha change an operation without touching arguments it doesn't use, as with
    // Disable.
    if (value != Keep)
        layer.device->SetTextureStageState(stage, state, value);
}

void Colour(DWORD stage, DWORD operation, DWORD first = Keep, DWORD second = Keep) {
    SetStage(stage, D3DTSS_COLOROP, operation);
    SetStage(stage, D3DTSS_COLORARG1, first);
    SetStage(stage, D3DTSS_COLORARG2, second);
}

void Alpha(DWORD stage, DWORD operation, DWORD first = Keep, DWORD second = Keep) {
    SetStage(stage, D3DTSS_ALPHAOP, operation);
    SetStage(stage, D3DTSS_ALPHAARG1, first);
    SetStage(stage, D3DTSS_ALPHAARG2, second);
}

void Coordinates(DWORD stage, DWORD index) { SetStage(stage, D3DTSS_TEXCOORDINDEX, index); }

void Blend(DWORD source, DWORD destination) {
    // The pixel becomes source colour times the first factor plus screen colour times the second.
    layer.device->SetRenderState(D3DRS_SRCBLEND, source);
    layer.device->SetRenderState(D3DRS_DESTBLEND, destination);
}

void EnableBlend(bool on) { layer.device->SetRenderState(D3DRS_ALPHABLENDENABLE, on); }

void BlendByAlpha() {
    EnableBlend(true);
    Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
}

void FilterLinearly() {
    // Runs for every call, even with an unknown preset number. Samplers 0 to 3 cover the stages
    // that the presets address.
    for (DWORD sampler = 0; sampler < 4; ++sampler)
        for (const DWORD filter : {D3DSAMP_MAGFILTER, D3DSAMP_MINFILTER, D3DSAMP_MIPFILTER})
            layer.device->SetSamplerState(sampler, filter, D3DTEXF_LINEAR);
}

void SetFactor(const N5mVector* vector) {
    // Without a vector the earlier factor stays, so preset 13 can set it ahead of a bump preset.
    // The factor is one render state that all stages share.
    if (vector)
        layer.device->SetRenderState(D3DRS_TEXTUREFACTOR,
                                     DevPackNormalColor(vector->x, vector->y, vector->z, 1));
}

constexpr DWORD Diffuse = D3DTA_DIFFUSE, Current = D3DTA_CURRENT, Texture = D3DTA_TEXTURE,
                Factor = D3DTA_TFACTOR, InverseTexture = D3DTA_TEXTURE | D3DTA_COMPLEMENT;
constexpr DWORD Disable = D3DTOP_DISABLE, Select = D3DTOP_SELECTARG1, Modulate = D3DTOP_MODULATE,
                Add = D3DTOP_ADD, Dot = D3DTOP_DOTPRODUCT3;

} // namespace

void DevApplyStagePreset(int preset, const N5mVector* vector) {
    FilterLinearly();
    switch (preset) {
    case 0:
        Coordinates(0, 0);
        DevEnableTextureTransform(false, 0);
        DevEnableTextureTransform(false, 1);
        Colour(0, Modulate, Diffuse, Texture);
        Alpha(0, Modulate, Diffuse, Texture);
        Colour(1, Disable);
        Alpha(1, Disable);
        BlendByAlpha();
        layer.device->SetRenderState(D3DRS_SPECULARENABLE, 1);
        // A bound pixel shader would replace the texture stages altogether.
        layer.device->SetPixelShader(nullptr);
        break;
    case 1:
        SetFactor(vector);
        Coordinates(0, 0);
        Coordinates(1, 0);
        // The dot product of the bump map and the vector is the light; stage 1 adds the vertex
        // colour. Alpha comes from the vertex alone.
        Colour(0, Dot, Texture, Factor);
        Colour(1, Add, Diffuse, Current);
        Colour(2, Disable);
        Alpha(0, Select, Diffuse);
        Alpha(1, Select, Diffuse);
        Alpha(2, Disable);
        break;
    case 2:
        Colour(0, Select, Texture);
        Colour(1, Disable);
        Alpha(0, Disable);
        // Multiplies the screen by the texture: 0.5 over 0.8 leaves 0.4. Blending has to be on
        // already; preset 5 does the same and switches it on itself.
        Blend(D3DBLEND_DESTCOLOR, D3DBLEND_ZERO);
        break;
    case 3:
        SetFactor(vector);
        Coordinates(0, 0);
        Coordinates(2, 0);
        Colour(0, Dot, Texture, Factor);
        Colour(1, Add, Diffuse, Current);
        // Light first, texture last: a dot product of 0.6 plus a vertex colour of 0.2, times a
        // texture of 0.5, gives 0.4. Stage 1 reads no texture, so its coordinates are left alone.
        Colour(2, Modulate, Texture, Current);
        Colour(3, Disable);
        Alpha(0, Select, Diffuse);
        Alpha(1, Select, Diffuse);
        Alpha(2, Disable);
        break;
    case 4:
        Coordinates(0, 0);
        Coordinates(1, 0);
        SetFactor(vector);
        Colour(0, Dot, Texture, Factor);
        // Adds one minus the second texture and stops at white: 0.7 and a texture of 0.4 make 1.3,
        // which becomes 1.
        Colour(1, Add, InverseTexture, Current);
        Colour(2, Disable);
        Alpha(0, Disable);
        EnableBlend(false);
        break;
    case 5:
        Colour(0, Select, Texture);
        Colour(1, Disable);
        Alpha(0, Disable);
        EnableBlend(true);
        Blend(D3DBLEND_DESTCOLOR, D3DBLEND_ZERO);
        break;
    case 6:
        // The reflection vector replaces the vertex's own coordinates, so stage 1 looks up
        // surroundings. They are dimmed by the inverse of the first texture, whose alpha does the
        // blending.
        Coordinates(1, D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR);
        Colour(0, Select, InverseTexture);
        Alpha(0, Select, Texture);
        Colour(1, Modulate, Texture, Current);
        Colour(2, Disable);
        Alpha(1, Disable);
        BlendByAlpha();
        break;
    case 7:
        for (const DWORD stage : {0, 1, 2})
            Coordinates(stage, 0);
        EnableBlend(false);
        SetFactor(vector);
        Colour(0, Dot, Texture, Factor);
        Colour(1, Add, Current, InverseTexture);
        // Preset 4's sum, then multiplied by a third texture.
        Colour(2, Modulate, Texture, Current);
        Colour(3, Disable);
        Alpha(0, Disable);
        break;
    case 8:
        Coordinates(1, D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR);
        // The identity matrix, so the bump map shifts stage 1's coordinates unscaled. The device
        // expects the bits of a float in a DWORD, not a converted number.
        SetStage(0, D3DTSS_BUMPENVMAT00, std::bit_cast<DWORD>(1.0f));
        SetStage(0, D3DTSS_BUMPENVMAT01, 0);
        SetStage(0, D3DTSS_BUMPENVMAT10, 0);
        SetStage(0, D3DTSS_BUMPENVMAT11, std::bit_cast<DWORD>(1.0f));
        Colour(0, D3DTOP_BUMPENVMAP, Texture, Current);
        Colour(1, Select, Texture);
        Colour(2, Modulate, Current, InverseTexture);
        Alpha(0, Select);
        Alpha(1, Select);
        // Replaces the alpha of the stages before, so their arguments don't matter.
        Alpha(2, Select, Texture);
        Colour(3, Disable);
        Alpha(3, Disable);
        BlendByAlpha();
        break;
    case 9:
        Coordinates(0, 0);
        Coordinates(1, 0);
        Colour(0, Select, Texture);
        Alpha(0, Select, Texture);
        Colour(1, Disable);
        Alpha(1, Modulate, Texture);
        Alpha(2, Disable);
        BlendByAlpha();
        break;
    case 10:
    case 14:
        Coordinates(0, 0);
        // The only difference between the two: 14 reads the second texture by the second
        // coordinate set.
        Coordinates(1, preset == 14 ? 1 : 0);
        Coordinates(2, 0);
        Colour(0, Select, Texture);
        Colour(1, Modulate, Texture, Current);
        // Mixes by the third texture's alpha: at 0.25, a quarter of that texture and three
        // quarters of the product so far.
        Colour(2, D3DTOP_BLENDTEXTUREALPHA, Texture, Current);
        Colour(3, Disable);
        Alpha(0, Disable);
        EnableBlend(false);
        break;
    case 11:
        Coordinates(0, 0);
        Coordinates(1, 0);
        Colour(0, Select, Texture);
        Colour(1, Modulate, Texture, Current);
        Colour(2, Disable);
        Alpha(0, Disable);
        EnableBlend(false);
        break;
    case 12:
        Coordinates(0, 0);
        Coordinates(1, 0);
        Colour(0, Select, Texture);
        Alpha(0, Select, Texture);
        Colour(1, Disable);
        Alpha(1, Disable);
        BlendByAlpha();
        break;
    case 13:
        SetFactor(vector);
        break;
    case 15:
        // The sets are crossed here: stage 0 reads set 1 and stage 1 reads set 0.
        Coordinates(0, 1);
        Coordinates(1, 0);
        // The sum stops at 1 before it is multiplied: 0.7 plus 0.5, times 0.6, gives 0.6.
        Colour(0, Add, Texture, Diffuse);
        Colour(1, Modulate, Texture, Current);
        Colour(2, Disable);
        Alpha(0, Disable);
        EnableBlend(false);
        break;
    default:
        break;
    }
}
