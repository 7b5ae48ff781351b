#pragma once

#include "platform/graphics/effect_description.h"

namespace graphics {

// Values go into a parameter and come out of it by these. Each returns false where the kinds don't go
// together; arrays move as many elements as there are on both sides.

template <typename T>
bool SetNumbers(EffectParameter* parameter, const T* values, UINT count);
template <typename T>
bool GetNumbers(const EffectParameter* parameter, T* values, UINT count);

bool SetVectors(EffectParameter* parameter, const D3DXVECTOR4* values, UINT count);
bool GetVectors(const EffectParameter* parameter, D3DXVECTOR4* values, UINT count);
bool SetMatrices(EffectParameter* parameter, const D3DMATRIX* values, UINT count, bool transpose);
bool GetMatrices(const EffectParameter* parameter, D3DMATRIX* values, UINT count, bool transpose);

} // namespace graphics
