/*
 * Turns the techniques of a parsed effect source into passes, states, constant runs and device
 * shaders in an EffectDescription. A shader is read first, which gives its index in
 * effect.shaders; ConnectShader then takes that index and ties the constants and samplers of the
 * shader to the parameters of the effect. The methods share the description and one map of shaders
 * already read, so a shader named by several passes is made once.
 */
#pragma once

#include "platform/graphics/effect_description.h"
#include "platform/graphics_state_names.h"

#include <map>

namespace graphics {

// Reads the techniques of a source into a description.
class EffectReader {
public:
    EffectReader(IDirect3DDevice9& device, const HighLevelSource& source, EffectDescription& effect);

    // Throws SourceFault.
    void Read();

private:
    void ReadParameters();
    void ReadTechnique(const SourceTechnique& technique);
    void ReadPass(SourceReader& reader, EffectPass& pass);
    void ReadAssignment(SourceReader& reader, EffectPass& pass);
    void ReadConstant(SourceReader& reader, EffectPass& pass, bool pixel, int line);
    void ReadTexture(SourceReader& reader, EffectPass& pass, int line);
    void ReadTransform(SourceReader& reader, EffectPass& pass, DWORD first, int line);
    bool ReadNumberState(SourceReader& reader, EffectPass& pass, const std::string& name);
    EffectState ReadState(SourceReader& reader, DeviceSlot slot, StateValues values);
    DWORD ReadValue(SourceReader& reader, StateValues values);
    // "<name>", "(name)" or "name"; -1 and nothing read otherwise.
    int ReadParameterName(SourceReader& reader);
    int ReadConstantValue(SourceReader& reader);
    DWORD ReadIndex(SourceReader& reader, DWORD limit);

    int ReadShader(SourceReader& reader, bool pixel); // -1 for none
    int ReadAssembly(SourceReader& reader, bool pixel);
    int ReadCompiled(SourceReader& reader, bool pixel);
    int AddShader(const ShaderResult& result, bool pixel, int line);
    bool IsSupported(std::string_view version) const;

    // The index must lead to an entry that has code: neither -1 nor the empty entry kept for a
    // version above the device's.
    void ConnectShader(EffectPass& pass, int shader);
    void ConnectSampler(EffectPass& pass, const ShaderConstant& sampler);
    void AddConstant(EffectPass& pass, bool pixel, const ShaderConstant& place, int parameter);
    void CollectSlots(EffectTechnique& technique) const;

    int FindParameter(std::string_view name) const;

    // These three are references, so what they refer to must outlive the reader.
    IDirect3DDevice9& device;
    const HighLevelSource& source;
    EffectDescription& effect;
    D3DCAPS9 caps = {};
    std::map<std::string, int> compiled; // shaders by profile and entry, or by the place of their text
};

} // namespace graphics
