#pragma once

#include "platform/graphics/shader_stage.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Shader texts become shader code here; the device makes shader objects of the code. Nothing in this header
// needs a device or the drawing thread.

enum class ConstantClass : std::uint8_t { Scalar, Vector, Matrix, Sampler };
enum class ConstantType : std::uint8_t { Float, Int, Bool };

// A named constant of a high-level shader and where it lies.
struct ShaderConstant {
    std::string name;
    ConstantClass kind = ConstantClass::Scalar;
    ConstantType type = ConstantType::Float; // ints and bools lie as their own bits
    std::uint8_t rows = 1;                   // of one element
    std::uint8_t columns = 1;
    bool rowMajor = false; // a register holds a row of a matrix; a column otherwise
    std::uint16_t elements = 1;
    std::uint16_t firstRegister = 0; // the sampler's number for a sampler
    std::uint16_t registers = 0;     // how many the shader reads
    std::vector<float> initial;      // elements * rows * columns values in source order, or none
};

struct ShaderCode {
    enum class Stage : std::uint8_t { Vertex, Pixel };

    Stage stage = Stage::Vertex;
    VertexStageSource vertex;              // of a vertex shader
    PixelStageSource pixel;                // of a pixel shader
    std::vector<ShaderConstant> constants; // of high-level shaders only
};

struct ShaderResult {
    std::shared_ptr<const ShaderCode> code; // null when the text has a fault
    std::string errors;                     // "3: unknown instruction 'foo'", one line each

    explicit operator bool() const { return code != nullptr; }
};

// Shader assembly: vs_1_1, vs_2_0, ps_1_1 to ps_1_4, ps_2_0. The first instruction names the version.
ShaderResult AssembleShader(std::string_view text);

// High-level source for one profile, as in "vs_2_0" or "ps_2_0".
ShaderResult CompileShader(std::string_view text, const std::string& entry, std::string_view profile);

// Named constants of a high-level shader, written into the device's constant registers. An array takes as
// many elements as it has. False when the shader has no such constant.
class IDirect3DDevice9;
struct D3DXVECTOR4;
struct D3DMATRIX;
bool SetFloats(IDirect3DDevice9& device, const ShaderCode& code, std::string_view name, const float* values,
               unsigned count = 1);
bool SetVectors(IDirect3DDevice9& device, const ShaderCode& code, std::string_view name,
                const D3DXVECTOR4* values, unsigned count = 1);
bool SetMatrices(IDirect3DDevice9& device, const ShaderCode& code, std::string_view name,
                 const D3DMATRIX* values, unsigned count = 1);
