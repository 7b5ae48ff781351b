/*
 * Turns floats, vectors and matrices into register contents for one shader stage and hands them to
 * the device. Each setter finds the constant by name and supplies a callback that gives one number
 * for an element, row and column. The numbers become words of the constant's own type in source
 * order, and are then moved to their registers, so the row or column layout is decided in one
 * place. A setter returns false when the name is absent or the constant's class does not suit it.
 */
#include "platform/graphics/shader_constants.h"

#include "platform/graphics.h"
#include "platform/graphics_math.h"

#include <algorithm>
#include <array>
#include <bit>
#include <functional>

namespace graphics {

// Fractions are cut towards zero. NaN and numbers outside the range give 0, as converting them
// would be undefined. The way through 64 bits lets both -1 and 4294967295 become 0xFFFFFFFF.
DWORD WordOf(ConstantType type, double value) {
    if (type == ConstantType::Float)
        return std::bit_cast<DWORD>(float(value));
    if (type == ConstantType::Bool)
        return value != 0;
    // Colours come as unsigned numbers.
    return value >= -2147483648.0 && value <= 4294967295.0 ? DWORD(std::int64_t(value)) : 0;
}

// Integers come back signed: 4294967295 stored by WordOf is read as -1.
double ValueOf(ConstantType type, DWORD word) {
    return type == ConstantType::Float ? double(std::bit_cast<float>(word)) : double(std::int32_t(word));
}

void PlaceInRegisters(const ShaderConstant& constant, const DWORD* words, std::size_t elements,
                      DWORD* registers) {
    const std::size_t rows = constant.rows, columns = constant.columns;
    // Vectors and numbers are single rows, each in a register of its own.
    const bool byRow = constant.rowMajor || constant.kind != ConstantClass::Matrix;
    // Registers per element: a matrix of 4 rows and 3 columns takes 4 by row, 3 by column.
    const std::size_t stride = byRow ? rows : columns;
    for (std::size_t element = 0; element < elements; ++element)
        for (std::size_t row = 0; row < rows; ++row)
            for (std::size_t column = 0; column < columns; ++column) {
                // With that matrix by column, element 1, row 2, column 1 is word (1 * 4 + 2) * 3 +
                // 1 = 19 and goes to (1 * 3 + 1) * 4 + 2 = 18, the third part of register 4.
                const std::size_t place =
                    (element * stride + (byRow ? row : column)) * 4 + (byRow ? column : row);
                registers[place] = words[(element * rows + row) * columns + column];
            }
}

namespace {

// valueAt gives the number for an element's row and column.
bool SetConstant(IDirect3DDevice9& device, const ShaderCode& code, std::string_view name, std::size_t count,
                 ConstantClass most,
                 const std::function<float(std::size_t, std::size_t, std::size_t)>& valueAt) {
    const auto found = std::find_if(code.constants.begin(), code.constants.end(),
                                    [&](const ShaderConstant& c) { return c.name == name; });
    if (found == code.constants.end())
        return false;
    // Matrices need an exact match; otherwise most is an upper limit, which relies on the order of
    // the enumerators.
    if (most == ConstantClass::Matrix ? found->kind != most : found->kind > most)
        return false;
    const std::size_t elements = std::min<std::size_t>(count, found->elements);
    std::vector<DWORD> words;
    for (std::size_t element = 0; element < elements; ++element)
        for (std::size_t row = 0; row < found->rows; ++row)
            for (std::size_t column = 0; column < found->columns; ++column)
                words.push_back(WordOf(found->type, valueAt(element, row, column)));
    // Whole elements only: 12 registers for 4 elements, with 2 values given, make 6. Later
    // registers keep their contents.
    const std::size_t used = found->registers / found->elements * elements;
    // Starts as zeros, so parts that the constant does not fill are sent as 0.
    std::vector<DWORD> registers(used * 4);
    PlaceInRegisters(*found, words.data(), elements, registers.data());
    const float* data = reinterpret_cast<const float*>(registers.data());
    if (code.stage == ShaderCode::Stage::Vertex)
        device.SetVertexShaderConstantF(found->firstRegister, data, UINT(used));
    else
        device.SetPixelShaderConstantF(found->firstRegister, data, UINT(used));
    return true;
}

} // namespace

} // namespace graphics

bool SetFloats(IDirect3DDevice9& device, const ShaderCode& code, std::string_view name, const float* values,
               unsigned count) {
    return graphics::SetConstant(
        device, code, name, count, ConstantClass::Scalar,
        [=](std::size_t element, std::size_t, std::size_t) { return values[element]; });
}

bool SetVectors(IDirect3DDevice9& device, const ShaderCode& code, std::string_view name,
                const D3DXVECTOR4* values, unsigned count) {
    return graphics::SetConstant(device, code, name, count, ConstantClass::Vector,
                                 [=](std::size_t element, std::size_t, std::size_t column) {
                                     const D3DXVECTOR4& v = values[element];
                                     return std::array{v.x, v.y, v.z, v.w}[column];
                                 });
}

// Rows and columns are those of the source; a constant with 3 columns leaves the fourth of each
// D3DMATRIX row unread.
bool SetMatrices(IDirect3DDevice9& device, const ShaderCode& code, std::string_view name,
                 const D3DMATRIX* values, unsigned count) {
    return graphics::SetConstant(device, code, name, count, ConstantClass::Matrix,
                                 [=](std::size_t element, std::size_t row, std::size_t column) {
                                     return values[element].m[row][column];
                                 });
}
