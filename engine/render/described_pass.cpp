/*
 * Turns a described pass into device calls: declaration, shaders with their registers, textures,
 * states, material and texture transforms. Each bound value is looked up at that moment, either as
 * a fixed number or from the parameter table, so a changed parameter shows the next time a pass is
 * applied. Restore ends the drawing with the restore pass or, without one in force, by removing
 * both shaders and setting the default states.
 */
#include "engine/render/described_technique.h"

#include "engine/render/device.h"

#include <algorithm>
#include <bit>

// How the passes of a described effect are drawn, and what is put back afterwards.

using Technique = N5xcEffect::Technique;

namespace {

constexpr int NoParameter = N5xcEffect::NoParameter;

// The index isn't checked, so callers rule out NoParameter first.
const N5xcEffect::Parameter& At(const N5xcEffect::Parameters& parameters, int index) {
    return parameters[std::size_t(index)];
}

// The calls that differ between the two kinds of shaders.
void Set(IDirect3DDevice9& device, IDirect3DVertexShader9* shader) { device.SetVertexShader(shader); }
void Set(IDirect3DDevice9& device, IDirect3DPixelShader9* shader) { device.SetPixelShader(shader); }
// The unnamed shader pointer is never read; its type alone picks the overload, which is why
// SetRegisters can pass a null one.
void SetConstants(IDirect3DDevice9& device, IDirect3DVertexShader9*, UINT start, const float* data,
                  UINT count) {
    device.SetVertexShaderConstantF(start, data, count);
}
void SetConstants(IDirect3DDevice9& device, IDirect3DPixelShader9*, UINT start, const float* data,
                  UINT count) {
    device.SetPixelShaderConstantF(start, data, count);
}
// The result comes back through a reference because overloads can't differ by return type alone.
void Find(DWORD index, IDirect3DVertexShader9*& shader) { shader = DevGetVertexShaderEntry(index); }
void Find(DWORD index, IDirect3DPixelShader9*& shader) { shader = DevGetPixelShaderEntry(index); }

// Neighbouring registers go in one call.
template <class Shader>
void SetRegisters(IDirect3DDevice9& device, const Technique::Pass::ShaderUse<Shader>& use,
                  const N5xcEffect::Parameters& parameters) {
    // Room for the longest run that one call can take, 256 registers.
    std::array<std::array<float, 4>, 256> run;
    for (std::size_t i = 0; i < use.registers.size();) {
        const UINT start = use.registers[i].index;
        UINT count = 0;
        // Registers 4, 5, 6 and 9 make two calls: start 4 with count 3, then start 9 with count 1.
        // This relies on the ascending order that ShaderUse::At keeps. The first register of a run
        // always matches start + 0, so the outer loop moves on every time.
        for (; i < use.registers.size() && use.registers[i].index == start + count; ++i, ++count)
            run[count] = use.registers[i].value.Get(parameters);
        SetConstants(device, static_cast<Shader*>(nullptr), start, run[0].data(), count);
    }
}

template <class Shader>
void Apply(IDirect3DDevice9& device, const Technique::Pass::ShaderUse<Shader>& use,
           const N5xcEffect::Parameters& parameters) {
    Shader* shader = use.shader.Get();
    // A shader number from a parameter replaces the pass's own shader. With neither, the device's
    // shader is removed if the pass asks for none, and otherwise stays as it is; in both cases no
    // registers are sent.
    if (use.parameter != NoParameter)
        Find(At(parameters, use.parameter).words[0], shader);
    else if (!shader) {
        if (use.none)
            Set(device, static_cast<Shader*>(nullptr));
        return;
    }
    Set(device, shader);
    SetRegisters(device, use, parameters);
}

template <class Shader>
bool IsUsed(const Technique::Pass::ShaderUse<Shader>& use) {
    // A pass that asks for no shader counts as not using one, so it leaves the vertex declaration
    // alone.
    return use.shader || use.parameter != NoParameter;
}

D3DCOLORVALUE Colour(const BoundVector& colour, const N5xcEffect::Parameters& parameters) {
    return std::bit_cast<D3DCOLORVALUE>(colour.Get(parameters));
}

} // namespace

float BoundFloat::Get(const N5xcEffect::Parameters& parameters) const {
    // The word holds the bits of a float, as SetFloat stored them, so they are reinterpreted and
    // not converted.
    return parameter == NoParameter ? value : std::bit_cast<float>(At(parameters, parameter).words[0]);
}

std::array<float, 4> BoundVector::Get(const N5xcEffect::Parameters& parameters) const {
    std::array<float, 4> values;
    // A parameter for the whole vector wins and gives words 0 to 3. Otherwise each component
    // decides for itself, so fixed numbers and the first words of several parameters can be mixed.
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i] = parameter == NoParameter ? components[i].Get(parameters)
                                             : std::bit_cast<float>(At(parameters, parameter).words[i]);
    return values;
}

Technique::Pass::Pass(N5String name)
    : name(std::move(name)) {
    // Index 0 is a real parameter, so unused stages need NoParameter and not zero.
    stageTextures.fill(NoParameter);
    textureTransforms.fill(NoParameter);
}

void Technique::StateLists::Apply(IDirect3DDevice9& device, const Parameters& parameters) const {
    const auto value = [&](const RenderState& state) {
        // The word goes to the device unchanged. That suits states which Direct3D reads as the
        // bits of a float, such as D3DRS_FOGSTART, when the parameter was set by SetFloat.
        return state.parameter == NoParameter ? state.value : At(parameters, state.parameter).words[0];
    };
    for (const RenderState& state : render)
        device.SetRenderState(state.state, value(state));
    for (DWORD i = 0; i < stages.size(); ++i) {
        for (const RenderState& state : stages[i])
            device.SetTextureStageState(i, state.state, value(state));
        for (const RenderState& state : samplers[i])
            device.SetSamplerState(i, state.state, value(state));
    }
}

void Technique::Pass::Apply(IDirect3DDevice9& device, const Parameters& parameters,
                            IDirect3DVertexDeclaration9* declaration) const {
    if (IsUsed(vertexShader) && declaration)
        device.SetVertexDeclaration(declaration);
    ::Apply(device, vertexShader, parameters);
    ::Apply(device, pixelShader, parameters);

    // Stages without a parameter keep the texture they have.
    for (DWORD i = 0; i < stageTextures.size(); ++i)
        if (stageTextures[i] != NoParameter)
            DevSetTexture(At(parameters, stageTextures[i]).texture.Get(), i);
    states.Apply(device, parameters);

    if (material) {
        const D3DMATERIAL9 values{Colour(material->diffuse, parameters),
                                  Colour(material->ambient, parameters),
                                  Colour(material->specular, parameters),
                                  Colour(material->emissive, parameters), material->power.Get(parameters)};
        device.SetMaterial(&values);
    }
    for (DWORD i = 0; i < textureTransforms.size(); ++i)
        if (textureTransforms[i] != NoParameter) {
            // The 16 words have the size and row order of a D3DMATRIX, so the bits can be taken
            // over whole.
            const auto matrix = std::bit_cast<D3DMATRIX>(At(parameters, textureTransforms[i]).words);
            device.SetTransform(D3DTS_TEXTURE0 + i, &matrix);
        }
}

void Technique::Restore(IDirect3DDevice9& device, const Parameters& parameters,
                        IDirect3DVertexDeclaration9* declaration) const {
    // A restore pass replaces the steps below entirely, so it has to set everything that should
    // change back. Without it, textures, material, texture transforms and the vertex declaration
    // stay as the last pass left them.
    if (restorePass && !restorePassOff) {
        restorePass->Apply(device, parameters, declaration);
        return;
    }
    device.SetPixelShader(nullptr);
    device.SetVertexShader(nullptr);
    defaults.Apply(device, parameters);
}
