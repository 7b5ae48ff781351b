#pragma once

#include "platform/graphics/assembly_reader.h"
#include "platform/shaders.h"

namespace graphics {

// From the compiler's words to a GLSL stage that keeps to shader_stage.h.

struct StageUse {
    std::vector<std::size_t> members;  // of the block of constants, rising
    std::vector<std::size_t> samplers; // by the numbers that they were declared with
};

StageUse FindStageUse(const std::vector<std::uint32_t>& words);

// Fills in the code's stage source. samplerNumbers turns the declared numbers into the device's. Faults are
// those of the function in the given line.
bool MakeStage(const std::vector<std::uint32_t>& words, const std::vector<int>& samplerNumbers, int line,
               ShaderCode& code, ShaderFaults& faults);

} // namespace graphics
