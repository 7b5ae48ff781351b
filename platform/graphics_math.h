#pragma once

#include "platform/graphics_types.h"

struct D3DXVECTOR4 {
    float x, y, z, w;
};

using D3DXMATRIX = D3DMATRIX;

D3DMATRIX* D3DXMatrixIdentity(D3DMATRIX* out);
D3DMATRIX* D3DXMatrixTranspose(D3DMATRIX* out, const D3DMATRIX* matrix);
// The left matrix is applied first. out may be one of the factors.
D3DMATRIX* D3DXMatrixMultiply(D3DMATRIX* out, const D3DMATRIX* left, const D3DMATRIX* right);
// Null, and out untouched, when the matrix has no inverse. determinant may be null.
D3DMATRIX* D3DXMatrixInverse(D3DMATRIX* out, float* determinant, const D3DMATRIX* matrix);
