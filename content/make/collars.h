#pragma once

#include "content/make/figure.h"

// Collars are too fine for the surface of a body, and are sewn on their own. Their texture coordinates are
// metres of cloth: round the neck, and from the edge outside over the fold to the inside. A jacket's collar
// over that of a shirt is a second layer, which begins above the first one.
struct CollarCloth {
    static constexpr float Around = 0.456f, Across = 0.1f;
    static constexpr int Layers = 2;
};

MeshShape MakeCollar(const Figure& figure, const Outfit& outfit);
MeshShape MakeBow(); // its texture coordinates go from 0 to 1
