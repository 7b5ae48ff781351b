/*
 * Widens matrices to the 4 x 4 form of the device and keeps the last view, projection and world
 * matrix in `layer`, from where DevGetTransform answers without asking the device. The world stack
 * sets its top as the world matrix after each push and pop.
 */
#include "engine/render/device_layer.h"

D3DMATRIX DevExpandMatrix(const N5mMatrix& matrix, bool perspective) {
    D3DMATRIX full;
    for (unsigned row = 0; row < 4; ++row) {
        const N5mVector& from = matrix.Row(row);
        full.m[row][0] = from.x;
        full.m[row][1] = from.y;
        full.m[row][2] = from.z;
        // The last column is 0, 0, 0, 1, or 0, 0, 1, 0 for perspective. With Direct3D's row
        // vectors the latter makes w equal to z, which gives the division by depth.
        full.m[row][3] = row == (perspective ? 2u : 3u) ? 1.0f : 0.0f;
    }
    return full;
}

HRESULT DevSetTransform(int kind, const N5mMatrix& matrix, int flag) {
    const D3DMATRIX full = DevExpandMatrix(matrix, kind == TransformProjection && flag);
    switch (kind) {
    case TransformView:
        layer.view = matrix;
        return layer.device->SetTransform(D3DTS_VIEW, &full);
    case TransformProjection:
        layer.projection = matrix;
        layer.perspective = flag;
        return layer.device->SetTransform(D3DTS_PROJECTION, &full);
    case TransformWorld:
        layer.world = matrix;
        return layer.device->SetTransform(D3DTS_WORLD, &full);
    default:
        // Eight texture matrices, 0 to 7. They are not kept in `layer`, so DevGetTransform fails
        // for them.
        if (kind < TransformTexture0 || kind > TransformTexture0 + 7)
            return E_FAIL;
        return layer.device->SetTransform(D3DTS_TEXTURE0 + DWORD(kind - TransformTexture0), &full);
    }
}

HRESULT DevGetTransform(int kind, N5mMatrix& out, int* outFlag) {
    switch (kind) {
    case TransformView:
        out = layer.view;
        return S_OK;
    case TransformProjection:
        out = layer.projection;
        if (outFlag)
            *outFlag = layer.perspective;
        return S_OK;
    case TransformWorld:
        out = layer.world;
        return S_OK;
    default:
        return E_FAIL;
    }
}

void DevPushWorldMatrix(const N5mMatrix& matrix, int multiply) {
    std::vector<N5mMatrix>& stack = layer.worldStack;
    // The new matrix stands on the left of the product. The first push has nothing to multiply
    // with and goes in as it is.
    stack.push_back(multiply && !stack.empty() ? matrix * stack.back() : matrix);
    DevSetTransform(TransformWorld, stack.back());
}

void DevPopWorldMatrix() {
    std::vector<N5mMatrix>& stack = layer.worldStack;
    if (!stack.empty())
        stack.pop_back();
    // An empty stack sets a default-made matrix, and popping it again does no harm.
    DevSetTransform(TransformWorld, stack.empty() ? N5mMatrix() : stack.back());
}

void DevPushWorldMatrix(N5mMatrix& out, const N5mMatrix& matrix, int multiply) {
    DevPushWorldMatrix(matrix, multiply);
    out = layer.world;
}

void DevPopWorldMatrix(N5mMatrix& out) {
    DevPopWorldMatrix();
    out = layer.world;
}
