/*
 * Puts a D3DX effect behind the engine's effect interface. The setters and getters take an
 * EffectParameter, and Call pairs it with a pointer to the ID3DXEffect method that does the work,
 * so that one place deals with a missing effect and a failed call. The handles in transforms serve
 * SetTransforms, which works without a caller naming the parameters.
 */
#pragma once

#include "engine/render/effect.h"
#include "platform/effect_file.h"
#include "platform/graphics/held.h"

#include <array>

// An effect from an "fx" file. Parameters that carry a semantic such as "WorldViewProjection" follow the
// device layer's transforms by themselves.
class N5xxEffect final : public N5xEffect {
public:
    N5xxEffect(const std::string& path, std::string_view name);

    // D3DX wants its own calls nested: Begin, then BeginPass and EndPass in pairs, then End.
    unsigned Begin(DWORD flags) override;
    bool Pass(unsigned index) override;
    bool BeginPass(unsigned index) override;
    bool EndPass(unsigned index) override;
    void End() override;
    // Answers from the stored number without asking the effect, so it is 0 until passCount has
    // been set.
    unsigned GetPassCount() const override { return passCount; }

    bool SetTechniqueByName(const char* name) override;
    // The index is therefore not the position in the file when the device can't draw an earlier
    // technique.
    bool SetTechnique(unsigned index) override; // counts those that the device can draw
    EffectHandle GetCurrentTechnique() const override;

    // Only tells a handle from the empty one. The effect is not asked whether the handle is one of
    // its own.
    bool IsParameterValid(EffectHandle parameter) const override { return parameter != EffectHandle(); }
    EffectHandle GetParameterByName(const char* semantic) const override; // by its semantic, not its name

    using N5xEffect::GetMatrix, N5xEffect::GetMatrixArray, N5xEffect::GetMatrixTranspose,
        N5xEffect::GetMatrixTransposeArray, N5xEffect::GetVector, N5xEffect::GetVectorArray,
        N5xEffect::SetMatrix, N5xEffect::SetMatrixArray, N5xEffect::SetMatrixTranspose,
        N5xEffect::SetMatrixTransposeArray, N5xEffect::SetVectorArray;

    void SetBool(EffectParameter parameter, bool value) override;
    void SetInt(EffectParameter parameter, std::int32_t value) override;
    void SetFloat(EffectParameter parameter, float value) override;
    void SetVector(EffectParameter parameter, const D3DXVECTOR4& value) override;
    void SetVector3(EffectParameter parameter, const N5mVector& value, float w) override;
    // An override hides the base's other overloads of the same name from callers that hold this
    // type; the using-declarations above keep them within reach.
    void SetMatrix(EffectParameter parameter, const D3DMATRIX& value) override;
    void SetMatrixTranspose(EffectParameter parameter, const D3DMATRIX& value) override;
    void SetTexture(EffectParameter parameter, IDirect3DBaseTexture9* texture) override;
    // BOOL is a 32-bit integer, unlike the bool of SetBool, so an array of bool can't be cast to
    // fit.
    void SetBoolArray(EffectParameter parameter, const BOOL* values, unsigned count) override;
    void SetIntArray(EffectParameter parameter, const std::int32_t* values, unsigned count) override;
    void SetFloatArray(EffectParameter parameter, const float* values, unsigned count) override;
    void SetVectorArray(EffectParameter parameter, const D3DXVECTOR4* values, unsigned count) override;
    void SetMatrixArray(EffectParameter parameter, const D3DMATRIX* values, unsigned count) override;
    void SetMatrixTransposeArray(EffectParameter parameter, const D3DMATRIX* values, unsigned count) override;

    bool GetBool(EffectParameter parameter, BOOL& value) const override;
    bool GetInt(EffectParameter parameter, std::int32_t& value) const override;
    bool GetFloat(EffectParameter parameter, float& value) const override;
    bool GetVector(EffectParameter parameter, D3DXVECTOR4& value) const override;
    bool GetMatrix(EffectParameter parameter, D3DMATRIX& value) const override;
    bool GetMatrixTranspose(EffectParameter parameter, D3DMATRIX& value) const override;
    bool GetTexture(EffectParameter parameter, IDirect3DBaseTexture9*& texture) const override;
    bool GetBoolArray(EffectParameter parameter, BOOL* values, unsigned count) const override;
    bool GetIntArray(EffectParameter parameter, std::int32_t* values, unsigned count) const override;
    bool GetFloatArray(EffectParameter parameter, float* values, unsigned count) const override;
    bool GetVectorArray(EffectParameter parameter, D3DXVECTOR4* values, unsigned count) const override;
    bool GetMatrixArray(EffectParameter parameter, D3DMATRIX* values, unsigned count) const override;
    bool GetMatrixTransposeArray(EffectParameter parameter, D3DMATRIX* values, unsigned count) const override;

    // D3DX effects have to be told before the device is reset and again after it, or Direct3D 9
    // refuses the reset.
    void OnLostDevice() override;
    void OnResetDevice() override;
    void Reload(bool create) override;
    // Shares Reload's path for create == false, so a change there also changes how an effect
    // retires.
    void Retire() override { Reload(false); }

private:
    std::vector<std::string> ListEmptyParameters() const override { // numbers have values in the file
        // Without an effect the list is empty, which doesn't mean that all textures are set.
        return effect ? effect->ListEmptyTextures() : std::vector<std::string>();
    }
    // The call that the effect file has for it. False when it fails or there is no effect.
    template <class... Parameters, class... Arguments>
    bool Call(HRESULT (ID3DXEffect::*operation)(D3DXHANDLE, Parameters...), EffectParameter parameter,
              Arguments... arguments) const;
    void Load(const std::string& path);
    // Being const, it can read the handles in transforms but not replace them; they have to be
    // filled in elsewhere.
    void SetTransforms() const;

    // A D3DXHANDLE belongs to the effect that gave it, so the handles in transforms must be
    // fetched anew whenever this changes.
    graphics::Held<ID3DXEffect> effect; // none when the file has a fault: every call does nothing then
    unsigned passCount = 0;
    std::array<D3DXHANDLE, 18> transforms{}; // the parameters of each semantic, or null
};
