#pragma once

#include "content/make/detail_levels.h"
#include "content/make/people.h"

#include <span>

// From the neck down, with both hands and what they hold.
struct DressedBody {
    std::vector<MeshVertex> vertices;
    std::vector<Hold> holds;           // of the vertices
    std::vector<MeshTriangles> levels; // the finest first
    std::string picture;               // a file
};
// Each level after the first may be so far from the right surface.
DressedBody DressBody(const Look& look, std::span<const float> errors);

// Their texture coordinates say how much light comes there, and how red they are, from knuckles to nails.
struct HandKind {
    bool isLeft, holdsGlass, hasForearm;
    auto operator<=>(const HandKind&) const = default;
};
const MeshShape& HandOf(const HandKind& kind);
std::vector<MeshShape> MakeGlass(); // the drink comes first
