#pragma once

#include "content/make/figure.h"

// How high cloth stands in one place because it is pressed together where a body bends, and pulled where it
// is held: from 0 in a crease to 1 on a fold, and how much there is of both.
struct Fold {
    float height, strength;
};
Fold FoldAt(const Outfit& outfit, const N5mVector& at, float arm); // arm: how much it belongs to one
