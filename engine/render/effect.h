#pragma once

#include "engine/core/matrix.h"
#include "engine/core/text.h"
#include "platform/graphics.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// How things are drawn: a render effect has techniques of one or more passes, and parameters that feed them.
// Effects are shared by name. One draw:
//
//   effect->SetTexture("Texture0", texture);
//   effect->ForEachPass([&] { DevDrawPrimitive(...); });

// A parameter or a technique of the effect that gave it, of no meaning to any other.
enum class EffectHandle : std::int64_t {};

// Which parameter: its handle or its name.
struct EffectParameter {
    EffectParameter(EffectHandle handle)
        : handle(handle) {}
    EffectParameter(const char* name)
        : name(name) {}

    const char* name = nullptr; // null: the handle counts
    EffectHandle handle{};
};

// For Begin: what End leaves as the passes set it. Only effects from "fx" files ask.
enum : DWORD { EffectLeavesState = 1, EffectLeavesSamplers = 2, EffectLeavesShaders = 4 };

class N5xEffect {
public:
    N5xEffect(const N5xEffect&) = delete;
    N5xEffect& operator=(const N5xEffect&) = delete;

    // ---- Drawing

    virtual unsigned Begin(DWORD flags = 0) = 0; // how many passes; 0: nothing to draw
    virtual bool Pass(unsigned index) = 0;       // ends the one before
    virtual bool BeginPass(unsigned index) = 0;
    virtual bool EndPass(unsigned index) = 0;
    virtual void End() = 0;
    virtual unsigned GetPassCount() const = 0;
    template <class Draw>
    void ForEachPass(Draw draw) {
        const unsigned passes = Begin();
        for (unsigned i = 0; i < passes; ++i) {
            Pass(i);
            draw();
        }
        End();
    }

    // ---- Techniques

    virtual bool SetTechniqueByName(const char* name) = 0;
    virtual bool SetTechnique(unsigned index) = 0;
    virtual EffectHandle GetCurrentTechnique() const = 0;

    // ---- Parameters. They keep their values until they are set again; a name that the effect does not have
    // is ignored. Set them before Begin, or between two passes for the next one.

    virtual bool IsParameterValid(EffectHandle parameter) const = 0;
    virtual EffectHandle GetParameterByName(const char* name) const = 0;

    virtual void SetBool(EffectParameter parameter, bool value) = 0;
    virtual void SetInt(EffectParameter parameter, std::int32_t value) = 0;
    void SetDword(EffectParameter parameter, std::uint32_t value) {
        SetInt(parameter, static_cast<std::int32_t>(value));
    }
    virtual void SetFloat(EffectParameter parameter, float value) = 0;
    virtual void SetVector(EffectParameter parameter, const D3DXVECTOR4& value) = 0;
    virtual void SetVector3(EffectParameter parameter, const N5mVector& value, float w = 1) = 0;
    void SetColor(EffectParameter parameter, const D3DCOLORVALUE& colour) {
        SetVector(parameter, {colour.r, colour.g, colour.b, colour.a});
    }
    virtual void SetMatrix(EffectParameter parameter, const D3DMATRIX& value) = 0;
    void SetMatrix(EffectParameter parameter, const N5mMatrix& value);
    virtual void SetMatrixTranspose(EffectParameter parameter, const D3DMATRIX& value) = 0;
    void SetMatrixTranspose(EffectParameter parameter, const N5mMatrix& value);
    // The caller keeps the texture alive as long as the effect may draw with it.
    virtual void SetTexture(EffectParameter parameter, IDirect3DBaseTexture9* texture) = 0;

    // For a caller who has set all that he knows of: the log names, once, what is left.
    void NoteEmptyParameters();

    // Arrays. Only effects from "fx" files have them, the others ignore these calls.
    virtual void SetBoolArray(EffectParameter, const BOOL*, unsigned /*count*/) {}
    virtual void SetIntArray(EffectParameter, const std::int32_t*, unsigned /*count*/) {}
    virtual void SetFloatArray(EffectParameter, const float*, unsigned /*count*/) {}
    virtual void SetVectorArray(EffectParameter, const D3DXVECTOR4*, unsigned /*count*/) {}
    void SetVectorArray(EffectParameter parameter, const N5mVector* values, unsigned count, float w);
    virtual void SetMatrixArray(EffectParameter, const D3DMATRIX*, unsigned /*count*/) {}
    void SetMatrixArray(EffectParameter parameter, const N5mMatrix* values, unsigned count);
    virtual void SetMatrixTransposeArray(EffectParameter, const D3DMATRIX*, unsigned /*count*/) {}
    void SetMatrixTransposeArray(EffectParameter parameter, const N5mMatrix* values, unsigned count);

    // Reading back: effects from "fx" files only. False, and nothing written, when it can't be read. The
    // caller holds the texture that it gets.
    virtual bool GetBool(EffectParameter, BOOL& /*value*/) const { return false; }
    virtual bool GetInt(EffectParameter, std::int32_t& /*value*/) const { return false; }
    virtual bool GetFloat(EffectParameter, float& /*value*/) const { return false; }
    virtual bool GetVector(EffectParameter, D3DXVECTOR4& /*value*/) const { return false; }
    bool GetVector(EffectParameter parameter, N5mVector& value) const;
    virtual bool GetMatrix(EffectParameter, D3DMATRIX& /*value*/) const { return false; }
    bool GetMatrix(EffectParameter parameter, N5mMatrix& value) const;
    virtual bool GetMatrixTranspose(EffectParameter, D3DMATRIX& /*value*/) const { return false; }
    bool GetMatrixTranspose(EffectParameter parameter, N5mMatrix& value) const;
    virtual bool GetTexture(EffectParameter, IDirect3DBaseTexture9*& /*texture*/) const { return false; }
    virtual bool GetBoolArray(EffectParameter, BOOL*, unsigned /*count*/) const { return false; }
    virtual bool GetIntArray(EffectParameter, std::int32_t*, unsigned /*count*/) const { return false; }
    virtual bool GetFloatArray(EffectParameter, float*, unsigned /*count*/) const { return false; }
    virtual bool GetVectorArray(EffectParameter, D3DXVECTOR4*, unsigned /*count*/) const { return false; }
    bool GetVectorArray(EffectParameter parameter, N5mVector* values, unsigned count) const;
    virtual bool GetMatrixArray(EffectParameter, D3DMATRIX*, unsigned /*count*/) const { return false; }
    bool GetMatrixArray(EffectParameter parameter, N5mMatrix* values, unsigned count) const;
    virtual bool GetMatrixTransposeArray(EffectParameter, D3DMATRIX*, unsigned /*count*/) const {
        return false;
    }
    bool GetMatrixTransposeArray(EffectParameter parameter, N5mMatrix* values, unsigned count) const;

    // ---- Holders. A new effect has one. The last to let go deletes it. From any thread.

    void AddRef();
    void Release();

    // ---- The device

    virtual void OnLostDevice() {}
    virtual void OnResetDevice() {}
    // Around a reset of the device: false lets go of what belongs to it, true makes it again.
    virtual void Reload(bool create) = 0;

    const N5String& Name() const { return name; }

    // Lets go of the device for good: from now on there is nothing to draw.
    virtual void Retire() = 0;

protected:
    explicit N5xEffect(std::string_view name); // enters the cache
    virtual ~N5xEffect() = default;

private:
    friend struct EffectCache;
    virtual std::vector<std::string> ListEmptyParameters() const = 0;

    const N5String name;
    std::uint32_t holders = 1; // guarded by the cache
    bool isNoted = false;
    bool claimed = false; // until the first LoadEffect it is the cache that holds it
};

// Holds an effect: EffectHolder effect(LoadEffect("Hud"));
struct ReleaseEffect {
    void operator()(N5xEffect* effect) const { effect->Release(); }
};
using EffectHolder = std::unique_ptr<N5xEffect, ReleaseEffect>;

// ---- The cache. Names are compared without regard to case.

// The shared effect of this name, from the cache or from NAME.fx or NAME.ef, or null when there is none. The
// caller holds it once and gives it back with Release. From any thread.
N5xEffect* LoadEffect(const char* name);

// Where effect files lie. What isn't there is looked for in "FX\Project\".
void SetEffectFolder(std::string_view folder);
std::string MakeEffectPath(std::string_view name, std::string_view extension);

void ReloadEffects(bool create); // around a reset of the device

// Before the device goes: empties the cache. Effects that still have holders draw nothing any more.
void ReleaseAllEffects();
