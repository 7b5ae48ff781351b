#pragma once

#include "content/make/model_writer.h"
#include "content/make/shapes.h"
#include "content/make/skeleton.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// The people of the game, in metres: they stand on the ground and look along y, z up.

struct Look {
    const char* name;
    ModelColour skin, hair, lips, iris; // the alpha is the gloss
    ModelColour drink{};                // in his hand; none without colour
    bool isCaller = false;              // seen on the phone only: from the shoulders up, and from near by
};
std::span<const Look> AllLooks();

// On which bones a vertex hangs, and how much on each.
struct Hold {
    std::array<std::uint8_t, 4> bones{};
    N5mVector weights{1, 0, 0}; // of the first three
};
struct HangingMesh {
    MeshShape shape;
    std::vector<Hold> holds; // of its vertices
};
