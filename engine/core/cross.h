#pragma once

#include "engine/core/vector.h"

inline N5mVector Cross(const N5mVector& a, const N5mVector& b) {
    N5mVector product;
    return a.Cross(product, b);
}
