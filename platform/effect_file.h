#pragma once

#include "platform/graphics.h"
#include "platform/graphics_math.h"

#include <string>
#include <string_view>
#include <vector>

// Effect files: techniques made of passes, passes made of device states, shaders ("compile vs_2_0 Main()",
// "asm { .. }") and parameters that feed them.
//
// A handle names a parameter or a technique of the effect that gave it; it fits into 32 bits. Its name may
// stand in its place. Null is no handle: calls refuse it.
using D3DXHANDLE = const char*;

enum : DWORD {
    D3DXFX_DONOTSAVESTATE = 1,
    D3DXFX_DONOTSAVESHADERSTATE = 2,
    D3DXFX_DONOTSAVESAMPLERSTATE = 4,
};

class ID3DXEffect : public IUnknown {
public:
    // Drawing. Begin keeps the device's states as the flags say, End puts them back. Parameters that are set
    // between passes count from the next BeginPass on.
    virtual HRESULT Begin(UINT* passes, DWORD flags) = 0;
    virtual HRESULT BeginPass(UINT pass) = 0;
    virtual HRESULT EndPass() = 0;
    virtual HRESULT End() = 0;

    // Techniques. Valid ones are those that this device can draw; the first of them is chosen at the start.
    virtual HRESULT SetTechnique(D3DXHANDLE technique) = 0;
    virtual D3DXHANDLE GetCurrentTechnique() = 0;
    // The first valid one after the given one, from the start for null; null at the end.
    virtual HRESULT FindNextValidTechnique(D3DXHANDLE technique, D3DXHANDLE* next) = 0;
    // For tests.
    virtual D3DXHANDLE GetTechniqueByName(const char* name) = 0;
    virtual HRESULT ValidateTechnique(D3DXHANDLE technique) = 0;

    // Parameters. Names keep to letter case, semantics do not.
    virtual D3DXHANDLE GetParameterByName(D3DXHANDLE parent, const char* name) = 0;
    virtual D3DXHANDLE GetParameterBySemantic(D3DXHANDLE parent, const char* semantic) = 0;

    // Numbers turn into the parameter's own type. Arrays take and give as many as the parameter holds;
    // matrices are rows, as everywhere.
    virtual HRESULT SetBool(D3DXHANDLE parameter, BOOL value) = 0;
    virtual HRESULT GetBool(D3DXHANDLE parameter, BOOL* value) = 0;
    virtual HRESULT SetBoolArray(D3DXHANDLE parameter, const BOOL* values, UINT count) = 0;
    virtual HRESULT GetBoolArray(D3DXHANDLE parameter, BOOL* values, UINT count) = 0;
    virtual HRESULT SetInt(D3DXHANDLE parameter, int value) = 0;
    virtual HRESULT GetInt(D3DXHANDLE parameter, int* value) = 0;
    virtual HRESULT SetIntArray(D3DXHANDLE parameter, const int* values, UINT count) = 0;
    virtual HRESULT GetIntArray(D3DXHANDLE parameter, int* values, UINT count) = 0;
    virtual HRESULT SetFloat(D3DXHANDLE parameter, float value) = 0;
    virtual HRESULT GetFloat(D3DXHANDLE parameter, float* value) = 0;
    virtual HRESULT SetFloatArray(D3DXHANDLE parameter, const float* values, UINT count) = 0;
    virtual HRESULT GetFloatArray(D3DXHANDLE parameter, float* values, UINT count) = 0;
    virtual HRESULT SetVector(D3DXHANDLE parameter, const D3DXVECTOR4* value) = 0;
    virtual HRESULT GetVector(D3DXHANDLE parameter, D3DXVECTOR4* value) = 0;
    virtual HRESULT SetVectorArray(D3DXHANDLE parameter, const D3DXVECTOR4* values, UINT count) = 0;
    virtual HRESULT GetVectorArray(D3DXHANDLE parameter, D3DXVECTOR4* values, UINT count) = 0;
    virtual HRESULT SetMatrix(D3DXHANDLE parameter, const D3DMATRIX* value) = 0;
    virtual HRESULT GetMatrix(D3DXHANDLE parameter, D3DMATRIX* value) = 0;
    virtual HRESULT SetMatrixArray(D3DXHANDLE parameter, const D3DMATRIX* values, UINT count) = 0;
    virtual HRESULT GetMatrixArray(D3DXHANDLE parameter, D3DMATRIX* values, UINT count) = 0;
    virtual HRESULT SetMatrixTranspose(D3DXHANDLE parameter, const D3DMATRIX* value) = 0;
    virtual HRESULT GetMatrixTranspose(D3DXHANDLE parameter, D3DMATRIX* value) = 0;
    virtual HRESULT SetMatrixTransposeArray(D3DXHANDLE parameter, const D3DMATRIX* values, UINT count) = 0;
    virtual HRESULT GetMatrixTransposeArray(D3DXHANDLE parameter, D3DMATRIX* values, UINT count) = 0;
    // The effect holds the textures that it was given.
    virtual HRESULT SetTexture(D3DXHANDLE parameter, IDirect3DBaseTexture9* texture) = 0;
    virtual HRESULT GetTexture(D3DXHANDLE parameter, IDirect3DBaseTexture9** texture) = 0;
    virtual std::vector<std::string> ListEmptyTextures() const = 0; // the names of those without one

    virtual HRESULT OnLostDevice() = 0;
    virtual HRESULT OnResetDevice() = 0;
};

// D3DXERR_INVALIDDATA for a damaged file; errors, when given, then says what is wrong and in which lines.
HRESULT D3DXCreateEffectFromFile(IDirect3DDevice9* device, const char* path, ID3DXEffect** effect,
                                 std::string* errors = nullptr);
HRESULT D3DXCreateEffect(IDirect3DDevice9* device, std::string_view text, ID3DXEffect** effect,
                         std::string* errors = nullptr);
