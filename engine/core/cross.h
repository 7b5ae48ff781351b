/*
 * Wraps the vector's functions with output parameters, so that their results fit into expressions.
 */
#pragma once

#include "engine/core/vector.h"

inline N5mVector Cross(const N5mVector& a, const N5mVector& b) {
    N5mVector product;
    return a.Cross(product, b);
}

inline N5mVector Normalized(const N5mVector& vector) {
    N5mVector unit;
    return N5mVector::Normalize(unit, vector);
}
