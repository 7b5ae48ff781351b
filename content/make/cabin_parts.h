#pragma once

#include "content/make/model.h"

#include <utility>
#include <vector>

// What all cockpits have around the pilot, whose eyes are the origin. Only what faces him is there.

namespace surfaces {

inline const Surface cabinPaint{"COVERING_CABIN", {"cabin_paint.txb", "cabin_paint_bumps.txb"}};
inline const Surface cabinEdges{"COVERING_CABIN", {"cabin_edges.txb", "cabin_edges_bumps.txb"}};
inline const Surface cabinLeather{"COVERING_CABIN", {"cabin_leather.txb", "cabin_leather_bumps.txb"}, 60};

} // namespace surfaces

using Outline = std::vector<std::pair<float, float>>; // along X and Y of each station

// A surface along stations, each of which holds the outline.
Shape Loft(const std::vector<N5mMatrix>& stations, const Outline& outline, float tile);

// The front of a beam with worn edges: it hides its sides from the pilot.
struct Beam {
    float width, cut;
};
std::vector<ModelPart::Covered> MakeBeam(const Line& path, const Beam& beam, bool isRing = false);

// One mesh for all that has the same surface: each takes time in every frame.
void Join(std::vector<ModelPart::Covered>& shell, const std::vector<ModelPart::Covered>& more);

std::vector<ModelPart::Covered> Canopy();                    // round the window
std::vector<ModelPart::Covered> Hood(float top, float away); // the pad above a board, and its rim
std::vector<ModelPart> Ornaments();
