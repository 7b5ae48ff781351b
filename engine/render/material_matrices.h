#pragma once

#include "engine/core/matrix.h"
#include "engine/render/effect.h"
#include "platform/graphics_math.h"

// Where a mesh is drawn, in the forms that shaders take.
struct MaterialMatrices {
    MaterialMatrices(); // from the device layer's transforms

    // A vector with four parts times the inverse of the world matrix: w = 1 for points, 0 for directions.
    D3DXVECTOR4 ToObject(const N5mVector& vector, float w) const;
    // The same for directions, right when the world matrix neither scales nor bends.
    N5mVector TurnToObject(const N5mVector& direction) const;
    // A column of world * view * projection: its dot product with a point is one part of the result.
    D3DXVECTOR4 ToScreenColumn(unsigned index) const;

    N5mMatrix world, view;
    D3DMATRIX toScreen;
    N5mVector eye;
};

D3DXVECTOR4 MatrixColumn(const N5mMatrix& matrix, unsigned index);

// "mTransform_row0" to "mTransform_row3"
void SetScreenRows(N5xEffect& effect, const MaterialMatrices& place);
