/*
 * Passes render states, fog, material, lights and textures on to the device. What has to be known
 * later stays in `layer`: the fog values that DevGetFog returns, and the number of lights, which
 * makes the lights a stack.
 */
#include "engine/render/device_layer.h"

#include <bit>

HRESULT DevSetRenderState(int kind, DWORD value) {
    switch (kind) {
    case StateFill: // the numbers of both are the device's own
        // Direct3D numbers its fill modes 1 to 3, and its cull modes below likewise; 0 or 4 fails
        // without reaching the device.
        return value >= 1 && value <= 3 ? layer.device->SetRenderState(D3DRS_FILLMODE, value) : E_FAIL;
    case StateAmbient:
        return layer.device->SetRenderState(D3DRS_AMBIENT, value);
    case StateDepth:
        return layer.device->SetRenderState(D3DRS_ZENABLE, value);
    case StateCull:
        return value >= 1 && value <= 3 ? layer.device->SetRenderState(D3DRS_CULLMODE, value) : E_FAIL;
    case StateLighting:
        return layer.device->SetRenderState(D3DRS_LIGHTING, value);
    default:
        return E_FAIL;
    }
}

// Only 1 means on; any other value also stops depth writes and lets each pixel pass.
void DevSetDepthTest(int on) {
    const bool test = on == 1;
    layer.device->SetRenderState(D3DRS_ZENABLE, test);
    layer.device->SetRenderState(D3DRS_ZWRITEENABLE, test);
    layer.device->SetRenderState(D3DRS_ZFUNC, test ? D3DCMP_LESSEQUAL : D3DCMP_ALWAYS);
}

void DevSetLinearFog(DWORD colour, float start, float end) {
    layer.device->SetRenderState(D3DRS_FOGENABLE, 1);
    layer.device->SetRenderState(D3DRS_FOGCOLOR, DevToD3DColor(colour));
    layer.device->SetRenderState(D3DRS_FOGTABLEMODE, D3DFOG_LINEAR);
    layer.device->SetRenderState(D3DRS_FOGVERTEXMODE, D3DFOG_NONE);
    layer.device->SetRenderState(D3DRS_RANGEFOGENABLE, 1);
    // Direct3D takes float states as raw bits in a DWORD: 1.0f must arrive as 0x3F800000, where a
    // plain conversion would give 1.
    layer.device->SetRenderState(D3DRS_FOGSTART, std::bit_cast<DWORD>(start));
    layer.device->SetRenderState(D3DRS_FOGEND, std::bit_cast<DWORD>(end));
    // Kept in the caller's form, not the converted one, so DevGetFog returns what was set.
    layer.fogColour = colour;
    layer.fogStart = start;
    layer.fogEnd = end;
}

void DevGetFog(DWORD& colour, float& start, float& end) {
    colour = layer.fogColour;
    start = layer.fogStart;
    end = layer.fogEnd;
}

void DevSetFogEnabled(int on) {
    layer.device->SetRenderState(D3DRS_FOGENABLE, on == 1);
    if (on != 1)
        layer.device->SetRenderState(D3DRS_FOGVERTEXMODE, D3DFOG_NONE);
}

void DevSetMaterial(const D3DMATERIAL9& material) { layer.device->SetMaterial(&material); }

// lightCount is the next free light index, so lights must be popped in reverse order.
void DevPushLight(const D3DLIGHT9& light) {
    layer.device->LightEnable(layer.lightCount, 1);
    layer.device->SetLight(layer.lightCount, &light);
    ++layer.lightCount;
}

void DevPopLight() {
    // Counts down first: with 3 lights, index 2 is switched off.
    if (layer.lightCount > 0)
        layer.device->LightEnable(--layer.lightCount, 0);
}

HRESULT DevSetTexture(IDirect3DBaseTexture9* texture, DWORD stage) {
    return layer.device->SetTexture(stage, texture);
}

void DevEnableTextureTransform(bool enable, DWORD stage) {
    layer.device->SetTextureStageState(stage, D3DTSS_TEXTURETRANSFORMFLAGS,
                                       enable ? D3DTTFF_COUNT2 : D3DTTFF_DISABLE);
}

// Maps -1, 0 and 1 to 1, 128 and 255, and w from 0..1 to 0..255. Fractions are cut off. Values
// outside these ranges wrap, as the macro keeps the low 8 bits: 1.1 gives 267, stored as 11.
D3DCOLOR DevPackNormalColor(float x, float y, float z, float w) {
    const auto byte = [](float value) { return static_cast<DWORD>(static_cast<int>(value)); };
    return D3DCOLOR_ARGB(byte(w * 255), byte(x * 127 + 128), byte(y * 127 + 128), byte(z * 127 + 128));
}
