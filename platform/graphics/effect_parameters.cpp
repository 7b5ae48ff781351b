/*
 * Copies numbers between a caller's arrays and the words of an effect parameter, converting to and
 * from the parameter's own type with WordOf and ValueOf. The words lie without gaps, element by
 * element and row by row, and the vector and matrix functions work out their places from the
 * shape. A null pointer, a texture or the wrong shape gives false before anything is touched. Too
 * large a count is cut silently, and what a smaller one doesn't reach keeps its value.
 */
#include "platform/graphics/effect_parameters.h"

#include "platform/graphics/shader_constants.h"
#include "platform/graphics_math.h"

#include <algorithm>

namespace graphics {

namespace {

// Takes null as well, so callers may pass on the result of a failed look-up.
bool IsNumber(const EffectParameter* parameter) { return parameter && !parameter->isTexture; }

std::size_t Elements(const EffectParameter& parameter, UINT count) {
    return std::min<std::size_t>(count, parameter.shape.elements);
}

// part must be below 4, which holds as long as a parameter has at most four columns.
float* Parts(D3DXVECTOR4& vector, std::size_t part) {
    float* const parts[] = {&vector.x, &vector.y, &vector.z, &vector.w};
    return parts[part];
}

} // namespace

// Here count means single numbers, not elements, and the shape doesn't matter: a float4x4 takes
// 16, and of 20 given the last four are ignored.
template <typename T>
bool SetNumbers(EffectParameter* parameter, const T* values, UINT count) {
    if (!IsNumber(parameter) || !values)
        return false;
    const std::size_t size = std::min<std::size_t>(count, parameter->words.size());
    for (std::size_t i = 0; i < size; ++i)
        parameter->words[i] = WordOf(parameter->shape.type, double(values[i]));
    return true;
}

template <typename T>
bool GetNumbers(const EffectParameter* parameter, T* values, UINT count) {
    if (!IsNumber(parameter) || !values)
        return false;
    const std::size_t size = std::min<std::size_t>(count, parameter->words.size());
    for (std::size_t i = 0; i < size; ++i) {
        const double value = ValueOf(parameter->shape.type, parameter->words[i]);
        // Converting a double that int can't hold is undefined, so large values stop at the ends
        // of its range.
        values[i] = T(std::is_integral_v<T> ? std::clamp(value, -2147483648.0, 2147483647.0) : value);
    }
    return true;
}

// The bodies are in this file alone, so other files can link just these types.
template bool SetNumbers(EffectParameter*, const int*, UINT);
template bool SetNumbers(EffectParameter*, const float*, UINT);
template bool GetNumbers(const EffectParameter*, int*, UINT);
template bool GetNumbers(const EffectParameter*, float*, UINT);

bool SetVectors(EffectParameter* parameter, const D3DXVECTOR4* values, UINT count) {
    if (!IsNumber(parameter) || !values || parameter->shape.kind == ConstantClass::Matrix)
        return false;
    // The columns say how many parts are used: a float2 array takes x and y of each vector and
    // packs them in pairs, so element 3 begins at word 6.
    const std::size_t columns = parameter->shape.columns;
    for (std::size_t element = 0; element < Elements(*parameter, count); ++element) {
        D3DXVECTOR4 value = values[element];
        for (std::size_t column = 0; column < columns; ++column)
            parameter->words[element * columns + column] =
                WordOf(parameter->shape.type, *Parts(value, column));
    }
    return true;
}

bool GetVectors(const EffectParameter* parameter, D3DXVECTOR4* values, UINT count) {
    if (!IsNumber(parameter) || !values || parameter->shape.kind == ConstantClass::Matrix)
        return false;
    const std::size_t columns = parameter->shape.columns;
    for (std::size_t element = 0; element < Elements(*parameter, count); ++element) {
        // Parts that the parameter doesn't have come out as 0.
        values[element] = {0, 0, 0, 0};
        for (std::size_t column = 0; column < columns; ++column)
            *Parts(values[element], column) =
                float(ValueOf(parameter->shape.type, parameter->words[element * columns + column]));
    }
    return true;
}

bool SetMatrices(EffectParameter* parameter, const D3DMATRIX* values, UINT count, bool transpose) {
    if (!IsNumber(parameter) || !values || parameter->shape.kind != ConstantClass::Matrix)
        return false;
    // Runs on through rows and elements, so a smaller matrix is packed too: with three columns,
    // word 5 is row 1, column 2. transpose changes just the side of the caller.
    std::size_t word = 0;
    for (std::size_t element = 0; element < Elements(*parameter, count); ++element)
        for (int row = 0; row < parameter->shape.rows; ++row)
            for (int column = 0; column < parameter->shape.columns; ++column) {
                const float value =
                    transpose ? values[element].m[column][row] : values[element].m[row][column];
                parameter->words[word++] = WordOf(parameter->shape.type, value);
            }
    return true;
}

bool GetMatrices(const EffectParameter* parameter, D3DMATRIX* values, UINT count, bool transpose) {
    if (!IsNumber(parameter) || !values || parameter->shape.kind != ConstantClass::Matrix)
        return false;
    std::size_t word = 0;
    for (std::size_t element = 0; element < Elements(*parameter, count); ++element) {
        // Cells outside the parameter's rows and columns are 0, not those of an identity matrix.
        values[element] = {};
        for (int row = 0; row < parameter->shape.rows; ++row)
            for (int column = 0; column < parameter->shape.columns; ++column) {
                float& value = transpose ? values[element].m[column][row] : values[element].m[row][column];
                value = float(ValueOf(parameter->shape.type, parameter->words[word++]));
            }
    }
    return true;
}

} // namespace graphics
