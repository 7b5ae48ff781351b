#pragma once

#include "content/make/model.h"

#include <utility>
#include <vector>

// What all cockpits have around the pilot, whose eyes are the origin. Only what faces him is there.

namespace surfaces {

inline const Surface cabinPaint{"COVERING_CABIN", {"cabin_paint.txb", "cabin_paint_bumps.txb"}};
inline const Surface cabinFrames{"COVERING_CABIN", {"cabin_frames.txb", "cabin_frames_bumps.txb"}};
inline const Surface cabinLeather{"COVERING_CABIN", {"cabin_leather.txb", "cabin_leather_bumps.txb"}, 60};

} // namespace surfaces

using Outline = std::vector<std::pair<float, float>>; // along X and Y of each station

// A surface along stations, each of which holds the outline.
Shape Loft(const std::vector<N5mMatrix>& stations, const Outline& outline, float tile);

// Beams are flat strips whose bevels are painted: a surface of a few pixels takes as long as a wide one. How
// they look from one side to the other stands in these rows of the picture of frames.
struct FrameRows {
    static constexpr int PictureSize = 256;
    float top, count;
};
inline constexpr FrameRows windowRows{8, 35}, beamRows{56, 32}, rimRows{104, 10};

// It hides its sides from the pilot.
std::vector<ModelPart::Covered> MakeBeam(const Line& path, float width, const FrameRows& rows = beamRows,
                                         bool isRing = false);

// One mesh for all that has the same surface: each takes time in every frame.
void Join(std::vector<ModelPart::Covered>& shell, const std::vector<ModelPart::Covered>& more);

std::vector<ModelPart::Covered> Canopy();                    // round the window
std::vector<ModelPart::Covered> Hood(float top, float away); // the pad round him, and its rim
std::vector<ModelPart> Ornaments();
