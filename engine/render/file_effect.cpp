/*
 * Draws with D3DX effects that are made from "fx" files. Load creates the effect and looks up a
 * handle for each transform semantic. Begin fills the parameters it found with the device's
 * current matrices, starts the effect and keeps the number of passes, against which Pass and
 * BeginPass check their index. Setters and getters go through Call, which fails without touching
 * D3DX when there is no effect. That is the state after a failed load or Reload(false), and Begin
 * then reports no passes.
 */
#include "engine/render/file_effect.h"

#include "engine/render/device.h"
#include "engine/render/load_log.h"

namespace {

// Bit n stands for factors[n] in SetTransforms, so the values here and the order of that array
// must change together.
enum Factor : unsigned { World = 1, View = 2, Projection = 4 };
enum class Form { Plain, Inverse, InverseTranspose };

struct TransformSemantic {
    const char* name;
    unsigned factors; // multiplied in the order world, view, projection
    Form form;
};

// Row i describes transforms[i], in Load as well as in SetTransforms, so `transforms` must not
// have more entries than this table.
constexpr TransformSemantic transformSemantics[] = {
    {"Projection", Projection, Form::Plain},
    {"ProjectionInverse", Projection, Form::Inverse},
    {"ProjectionInverseTranspose", Projection, Form::InverseTranspose},
    {"View", View, Form::Plain},
    {"ViewInverse", View, Form::Inverse},
    {"ViewInverseTranspose", View, Form::InverseTranspose},
    {"ViewProjection", View | Projection, Form::Plain},
    {"ViewProjectionInverse", View | Projection, Form::Inverse},
    {"ViewProjectionInverseTranspose", View | Projection, Form::InverseTranspose},
    {"World", World, Form::Plain},
    {"WorldInverse", World, Form::Inverse},
    {"WorldInverseTranspose", World, Form::InverseTranspose},
    {"WorldView", World | View, Form::Plain},
    {"WorldViewInverse", World | View, Form::Inverse},
    {"WorldViewInverseTranspose", World | View, Form::InverseTranspose},
    {"WorldViewProjection", World | View | Projection, Form::Plain},
    {"WorldViewProjectionInverse", World | View | Projection, Form::Inverse},
    {"WorldViewProjectionInverseTranspose", World | View | Projection, Form::InverseTranspose},
};

// D3DX takes a parameter's name wherever it takes a handle, so a name is passed on as it is. Only
// with a null name is the stored number turned back into a pointer.
D3DXHANDLE HandleOf(EffectParameter parameter) {
    return parameter.name ? parameter.name
                          : reinterpret_cast<D3DXHANDLE>(static_cast<std::intptr_t>(parameter.handle));
}

EffectHandle HandleOf(D3DXHANDLE handle) { return EffectHandle(reinterpret_cast<std::intptr_t>(handle)); }

// The engine's matrix has three numbers a row and can't show by itself that a projection is a
// perspective one. That comes as a separate flag, which is heeded for the projection only.
D3DMATRIX CurrentTransform(int kind) {
    N5mMatrix matrix;
    int perspective = 0;
    DevGetTransform(kind, matrix, &perspective);
    return DevExpandMatrix(matrix, kind == TransformProjection && perspective);
}

} // namespace

N5xxEffect::N5xxEffect(const std::string& path, std::string_view name)
    : N5xEffect(name) {
    // By now the base class has put the effect into the cache. A failed load is only logged, so
    // LoadEffect still returns this effect, which draws nothing until a Reload(true) succeeds.
    Load(path);
}

void N5xxEffect::Load(const std::string& path) {
    ID3DXEffect* made = nullptr;
    std::string errors;
    IDirect3DDevice9* device = DevGetDevice();
    // Without a device nothing is created, and the log line then carries no error text.
    if (!device || D3DXCreateEffectFromFile(device, path.c_str(), &made, &errors) < 0) {
        LogText("[LOAD EFFECT] Error: " + path + ": " + errors + "\n");
        return;
    }
    effect = graphics::Held<ID3DXEffect>::Adopt(made);
    // A semantic that the file doesn't use gives a null handle, which SetTransforms skips.
    for (std::size_t i = 0; i < transforms.size(); ++i)
        transforms[i] = effect->GetParameterBySemantic(nullptr, transformSemantics[i].name);
}

void N5xxEffect::Reload(bool create) {
    // The transform handles belong to the old effect and must go with it. With passCount at 0,
    // Pass and BeginPass refuse every index until the next Begin.
    effect = {};
    transforms = {};
    passCount = 0;
    // The path is looked up anew, so a folder that was set in the meantime counts. The new effect
    // starts with the file's own parameter values and technique, not with those set on the old
    // one.
    if (create)
        Load(MakeEffectPath(Name(), "fx"));
}

// ---- Drawing

void N5xxEffect::SetTransforms() const {
    const D3DMATRIX factors[] = {CurrentTransform(TransformWorld), CurrentTransform(TransformView),
                                 CurrentTransform(TransformProjection)};
    for (std::size_t i = 0; i < transforms.size(); ++i) {
        if (!transforms[i])
            continue;
        const TransformSemantic& semantic = transformSemantics[i];
        D3DMATRIX matrix;
        D3DXMatrixIdentity(&matrix);
        // Goes from world to projection and skips factors whose bit isn't set. ViewProjection is 2
        // | 4 = 6: bit 0 is missing, so the identity is multiplied by view, then by projection.
        for (unsigned factor = 0; factor < 3; ++factor)
            if (semantic.factors & 1u << factor)
                D3DXMatrixMultiply(&matrix, &matrix, &factors[factor]);
        // Inverts the finished product, not the single factors, whose inverses would have to be
        // multiplied in the opposite order.
        if (semantic.form != Form::Plain)
            D3DXMatrixInverse(&matrix, nullptr, &matrix);
        // The transposing is left to D3DX, which does it as it stores the matrix.
        if (semantic.form == Form::InverseTranspose)
            effect->SetMatrixTranspose(transforms[i], &matrix);
        else
            effect->SetMatrix(transforms[i], &matrix);
    }
}

unsigned N5xxEffect::Begin(DWORD flags) {
    passCount = 0;
    if (!effect)
        return 0;
    // Runs once for each Begin. A transform that the device gets between two passes reaches the
    // effect with the next Begin, and a value that the caller set for one of these parameters is
    // replaced here.
    SetTransforms();
    UINT passes = 0;
    // D3DX saves all three kinds of state unless told not to, so each flag switches one off. Flags
    // of 5 leave state and shaders unsaved, while samplers are still restored by End.
    const DWORD unsaved = (flags & EffectLeavesState ? DWORD(D3DXFX_DONOTSAVESTATE) : 0) |
                          (flags & EffectLeavesSamplers ? DWORD(D3DXFX_DONOTSAVESAMPLERSTATE) : 0) |
                          (flags & EffectLeavesShaders ? DWORD(D3DXFX_DONOTSAVESHADERSTATE) : 0);
    // On failure passCount stays 0, and a loop over the passes does nothing.
    if (effect->Begin(&passes, unsaved) >= 0)
        passCount = passes;
    return passCount;
}

bool N5xxEffect::Pass(unsigned index) {
    if (index >= passCount)
        return false;
    // Expects the passes in rising order from 0, where no pass is open yet. With two passes the
    // calls are BeginPass(0), EndPass, BeginPass(1), and End closes the second.
    if (index > 0)
        effect->EndPass();
    return BeginPass(index);
}

bool N5xxEffect::BeginPass(unsigned index) {
    if (index >= passCount)
        return false;
    effect->BeginPass(index);
    return true;
}

// The index isn't needed: D3DX ends whichever pass is active.
bool N5xxEffect::EndPass(unsigned) {
    if (effect)
        effect->EndPass();
    return true;
}

void N5xxEffect::End() {
    if (!effect)
        return;
    // Pass closes only the one before it, so the last pass is still open here and has to end
    // before the effect does.
    effect->EndPass();
    effect->End();
}

// ---- Techniques

bool N5xxEffect::SetTechniqueByName(const char* name) { return effect && effect->SetTechnique(name) >= 0; }

bool N5xxEffect::SetTechnique(unsigned index) {
    if (!effect)
        return false;
    D3DXHANDLE technique = nullptr;
    // Starting from null, each step gives the next technique that the device can run, so `index`
    // counts only those. Index 1 takes two steps. At the end of the list D3DX may report success
    // with a null handle, hence the second test.
    for (unsigned i = 0; i <= index; ++i)
        if (effect->FindNextValidTechnique(technique, &technique) < 0 || !technique)
            return false;
    return effect->SetTechnique(technique) >= 0;
}

EffectHandle N5xxEffect::GetCurrentTechnique() const {
    return effect ? HandleOf(effect->GetCurrentTechnique()) : EffectHandle();
}

// ---- Parameters

EffectHandle N5xxEffect::GetParameterByName(const char* semantic) const {
    // Searches by semantic, not by the parameter's own name. The setters differ: a text given to
    // them goes to D3DX as the name.
    return effect ? HandleOf(effect->GetParameterBySemantic(nullptr, semantic)) : EffectHandle();
}

// The method's parameter types and the argument types are deduced apart, so an argument only has
// to convert to what the D3DX method takes.
template <class... Parameters, class... Arguments>
bool N5xxEffect::Call(HRESULT (ID3DXEffect::*operation)(D3DXHANDLE, Parameters...), EffectParameter parameter,
                      Arguments... arguments) const {
    // The setters drop this result, which is how a name that the effect doesn't have gets ignored.
    // The getters return it.
    return effect && ((*effect).*operation)(HandleOf(parameter), arguments...) >= 0;
}

void N5xxEffect::SetVector3(EffectParameter parameter, const N5mVector& value, float w) {
    SetVector(parameter, {value.x, value.y, value.z, w});
}
void N5xxEffect::SetBool(EffectParameter parameter, bool value) {
    Call(&ID3DXEffect::SetBool, parameter, BOOL(value));
}
void N5xxEffect::SetInt(EffectParameter parameter, std::int32_t value) {
    Call(&ID3DXEffect::SetInt, parameter, value);
}
void N5xxEffect::SetFloat(EffectParameter parameter, float value) {
    Call(&ID3DXEffect::SetFloat, parameter, value);
}
void N5xxEffect::SetVector(EffectParameter parameter, const D3DXVECTOR4& value) {
    Call(&ID3DXEffect::SetVector, parameter, &value);
}
void N5xxEffect::SetMatrix(EffectParameter parameter, const D3DMATRIX& value) {
    Call(&ID3DXEffect::SetMatrix, parameter, &value);
}
void N5xxEffect::SetMatrixTranspose(EffectParameter parameter, const D3DMATRIX& value) {
    Call(&ID3DXEffect::SetMatrixTranspose, parameter, &value);
}
void N5xxEffect::SetTexture(EffectParameter parameter, IDirect3DBaseTexture9* texture) {
    Call(&ID3DXEffect::SetTexture, parameter, texture);
}
void N5xxEffect::SetBoolArray(EffectParameter parameter, const BOOL* values, unsigned count) {
    Call(&ID3DXEffect::SetBoolArray, parameter, values, count);
}
void N5xxEffect::SetIntArray(EffectParameter parameter, const std::int32_t* values, unsigned count) {
    Call(&ID3DXEffect::SetIntArray, parameter, values, count);
}
void N5xxEffect::SetFloatArray(EffectParameter parameter, const float* values, unsigned count) {
    Call(&ID3DXEffect::SetFloatArray, parameter, values, count);
}
void N5xxEffect::SetVectorArray(EffectParameter parameter, const D3DXVECTOR4* values, unsigned count) {
    Call(&ID3DXEffect::SetVectorArray, parameter, values, count);
}
// The count is in matrices, not in floats: 2 means that 32 floats are read.
void N5xxEffect::SetMatrixArray(EffectParameter parameter, const D3DMATRIX* values, unsigned count) {
    Call(&ID3DXEffect::SetMatrixArray, parameter, values, count);
}
void N5xxEffect::SetMatrixTransposeArray(EffectParameter parameter, const D3DMATRIX* values, unsigned count) {
    Call(&ID3DXEffect::SetMatrixTransposeArray, parameter, values, count);
}

bool N5xxEffect::GetBool(EffectParameter parameter, BOOL& value) const {
    return Call(&ID3DXEffect::GetBool, parameter, &value);
}
bool N5xxEffect::GetInt(EffectParameter parameter, std::int32_t& value) const {
    return Call(&ID3DXEffect::GetInt, parameter, &value);
}
bool N5xxEffect::GetFloat(EffectParameter parameter, float& value) const {
    return Call(&ID3DXEffect::GetFloat, parameter, &value);
}
bool N5xxEffect::GetVector(EffectParameter parameter, D3DXVECTOR4& value) const {
    return Call(&ID3DXEffect::GetVector, parameter, &value);
}
bool N5xxEffect::GetMatrix(EffectParameter parameter, D3DMATRIX& value) const {
    return Call(&ID3DXEffect::GetMatrix, parameter, &value);
}
bool N5xxEffect::GetMatrixTranspose(EffectParameter parameter, D3DMATRIX& value) const {
    return Call(&ID3DXEffect::GetMatrixTranspose, parameter, &value);
}
bool N5xxEffect::GetTexture(EffectParameter parameter, IDirect3DBaseTexture9*& texture) const {
    return Call(&ID3DXEffect::GetTexture, parameter, &texture);
}
// D3DX writes straight into the caller's array, which must have room for `count` values.
bool N5xxEffect::GetBoolArray(EffectParameter parameter, BOOL* values, unsigned count) const {
    return Call(&ID3DXEffect::GetBoolArray, parameter, values, count);
}
bool N5xxEffect::GetIntArray(EffectParameter parameter, std::int32_t* values, unsigned count) const {
    return Call(&ID3DXEffect::GetIntArray, parameter, values, count);
}
bool N5xxEffect::GetFloatArray(EffectParameter parameter, float* values, unsigned count) const {
    return Call(&ID3DXEffect::GetFloatArray, parameter, values, count);
}
// The engine-vector forms of GetVector and GetVectorArray in the base class end up here, with a
// wide buffer of their own.
bool N5xxEffect::GetVectorArray(EffectParameter parameter, D3DXVECTOR4* values, unsigned count) const {
    return Call(&ID3DXEffect::GetVectorArray, parameter, values, count);
}
bool N5xxEffect::GetMatrixArray(EffectParameter parameter, D3DMATRIX* values, unsigned count) const {
    return Call(&ID3DXEffect::GetMatrixArray, parameter, values, count);
}
bool N5xxEffect::GetMatrixTransposeArray(EffectParameter parameter, D3DMATRIX* values, unsigned count) const {
    return Call(&ID3DXEffect::GetMatrixTransposeArray, parameter, values, count);
}

// ---- The device

void N5xxEffect::OnLostDevice() {
    // D3DX needs this before the device is reset, so that the effect lets go of what would block
    // the reset.
    if (effect)
        effect->OnLostDevice();
}

void N5xxEffect::OnResetDevice() {
    // The counterpart, for after the reset. Unlike Reload it keeps the same effect, so the handles
    // in `transforms` stay valid.
    if (effect)
        effect->OnResetDevice();
}
