/*
 * Matrix functions with the names and calling manner of D3DX: the result goes to out, which is
 * also returned. Transpose, multiply and inverse finish their work in local storage first, so out
 * may be one of the inputs. The inverse returns null when there is none.
 */
#include "platform/graphics_math.h"

#include <cmath>

D3DMATRIX* D3DXMatrixIdentity(D3DMATRIX* out) {
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            out->m[row][column] = row == column ? 1.0f : 0.0f;
    return out;
}

D3DMATRIX* D3DXMatrixTranspose(D3DMATRIX* out, const D3DMATRIX* matrix) {
    D3DMATRIX result;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            result.m[row][column] = matrix->m[column][row];
    *out = result;
    return out;
}

D3DMATRIX* D3DXMatrixMultiply(D3DMATRIX* out, const D3DMATRIX* left, const D3DMATRIX* right) {
    D3DMATRIX result;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            result.m[row][column] =
                left->m[row][0] * right->m[0][column] + left->m[row][1] * right->m[1][column] +
                left->m[row][2] * right->m[2][column] + left->m[row][3] * right->m[3][column];
    *out = result;
    return out;
}

// Gauss-Jordan in double precision: view matrices far from the origin keep their last digits.
D3DMATRIX* D3DXMatrixInverse(D3DMATRIX* out, float* determinant, const D3DMATRIX* matrix) {
    // The matrix on the left, the identity on the right. The row steps that turn the left half
    // into the identity turn the right half into the inverse.
    double a[4][8];
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) {
            a[row][column] = matrix->m[row][column];
            a[row][column + 4] = row == column ? 1.0 : 0.0;
        }
    double product = 1.0;
    for (int pivot = 0; pivot < 4; ++pivot) {
        // The largest value left in the column becomes the divisor. That keeps rounding errors
        // small and avoids a zero while a lower row has something better.
        int best = pivot;
        for (int row = pivot + 1; row < 4; ++row)
            if (std::fabs(a[row][pivot]) > std::fabs(a[best][pivot]))
                best = row;
        if (best != pivot) {
            for (int column = 0; column < 8; ++column)
                std::swap(a[pivot][column], a[best][column]);
            // Swapping two rows flips the sign of the determinant.
            product = -product;
        }
        double divisor = a[pivot][pivot];
        // Multiplied before the test, so a singular matrix reports a determinant of 0. On this way
        // out the matrix in out stays untouched.
        product *= divisor;
        if (divisor == 0.0 || !std::isfinite(divisor)) {
            if (determinant)
                *determinant = float(product);
            return nullptr;
        }
        for (int column = 0; column < 8; ++column)
            a[pivot][column] /= divisor;
        for (int row = 0; row < 4; ++row) {
            if (row == pivot)
                continue;
            // Kept aside, because the loop overwrites this very element when it reaches the
            // pivot's column.
            double factor = a[row][pivot];
            for (int column = 0; column < 8; ++column)
                a[row][column] -= factor * a[pivot][column];
        }
    }
    if (determinant)
        *determinant = float(product);
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            out->m[row][column] = float(a[row][column + 4]);
    return out;
}
