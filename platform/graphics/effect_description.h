#pragma once

#include "platform/graphics/device_slots.h"
#include "platform/graphics/high_level_source.h"

#include <optional>

// What an effect file says, ready to be drawn: every name is resolved, every shader is made.

namespace graphics {

struct EffectParameter {
    ShaderConstant shape; // name, type and size; its registers say nothing here
    std::string semantic;
    bool isTexture = false;
    std::vector<DWORD> words; // in source order, see shader_constants.h
    Held<IDirect3DBaseTexture9> texture;
};

// One assignment of a pass: a value, or the parameter that has it.
struct EffectState {
    DeviceSlot slot;
    DWORD value = 0;
    int parameter = -1;
    bool isFloat = false; // what the state takes from the parameter
};

// Constants that lie side by side and are set in one go.
struct ConstantRun {
    struct Part {
        ShaderConstant place;
        int parameter;
    };
    DeviceSlot slot;
    std::vector<Part> parts;
};

struct EffectShader {
    std::shared_ptr<const ShaderCode> code;
    Held<IDirect3DVertexShader9> vertex;
    Held<IDirect3DPixelShader9> pixel;
    bool supported = true; // by the device's shader version; without code otherwise
};

struct EffectPass {
    std::string name;
    // A shader, "none" (-1), or nothing said.
    std::optional<int> vertexShader, pixelShader;
    std::vector<EffectState> states;
    std::vector<ConstantRun> constants;
};

struct EffectTechnique {
    std::string name;
    std::vector<EffectPass> passes;
    bool valid = true;
    std::vector<DeviceSlot> slots; // all that its passes set
};

struct EffectDescription {
    std::vector<EffectParameter> parameters;
    std::vector<EffectShader> shaders;
    std::vector<EffectTechnique> techniques;
};

// False, with the faults, for a damaged text.
bool ReadEffect(IDirect3DDevice9& device, std::string_view text, EffectDescription& effect,
                ShaderFaults& faults);

} // namespace graphics
