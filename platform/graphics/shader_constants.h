#pragma once

#include "platform/graphics_types.h"
#include "platform/shaders.h"

namespace graphics {

// Numbers of constants and effect parameters are kept as words: the bits of their own type.
DWORD WordOf(ConstantType type, double value);
double ValueOf(ConstantType type, DWORD word);

// Puts whole elements into the registers that begin with the constant's first one. The words stand in source
// order: element by element, row by row.
void PlaceInRegisters(const ShaderConstant& constant, const DWORD* words, std::size_t elements,
                      DWORD* registers);

} // namespace graphics
