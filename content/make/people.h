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
    ModelColour skin, hair, jacket, trousers, lips, iris;
    float width; // of the body, times the usual one
    enum Hair { Long, Bald, Short } cut;
    bool bearded;
    ModelColour drink{}; // in his hand; none without colour
};
std::span<const Look> AllLooks();

struct Piece {
    skeleton::Bone bone;
    Shape shape;
};
struct Surface {
    ModelColour colour; // the alpha is the gloss
    std::vector<Piece> pieces;
};
// Those of a person. Each has a strip of one picture.
struct PersonSurfaces {
    Surface hair, skin, jacket, trousers, boots, white, iris, lips, inside, drink, glass;
};

// On which bones a vertex hangs, and how much on each.
struct Hold {
    std::array<std::uint8_t, 4> bones{};
    N5mVector weights{1, 0, 0}; // of the first three
};
struct HangingMesh {
    MeshShape shape;
    std::vector<Hold> holds; // of its vertices
};

// From the neck down, and what is in the hands.
void AddBody(const Look& look, PersonSurfaces& person);

// ---- Round shapes

// Shapes are made for ships: what is smaller than a millimetre is left out there.
inline constexpr float Enlarged = 20;

Shape Turn(std::vector<Turning> profile, int sides);
Shape Ball(const N5mVector& centre, const N5mVector& radii, int sides = 14);
// From one place to another, with round ends.
Shape Limb(const N5mVector& from, const N5mVector& to, float thick, float thin, int sides = 10);
