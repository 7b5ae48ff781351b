#pragma once

#include "platform/graphics/shader_stage.h"

#include <string_view>

namespace graphics {

// "texcoord2" is the name texcoord and the number 2, "color" is color and 0.
struct Semantic {
    std::string_view name; // lower case, as given
    int number = 0;
};

Semantic ReadSemantic(std::string_view text);

// Usage and usage index of a vertex element by its semantic. False when no element has it.
bool FindUsage(std::string_view text, VertexInput& input);

} // namespace graphics
