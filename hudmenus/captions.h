#pragma once

#include "hudmenus/hud_modes.h"
#include "player/marks.h"

// What stands beside one of the squares. Parts whose frames lie on it would write over its text: it names
// them, and they get no caption of their own. Nor does what stands at the same spot as an earlier one.
N5String GetCaption(std::vector<Square>& squares, std::size_t index, int mode, const UnitTexts& units);

struct CaptionPlace {
    float left, top, width, height; // parts of the screen
    bool operator==(const CaptionPlace&) const = default;
};
// Where it can be read: there, or below the others that it would cover, or above them at the lower edge.
float FindFreeTop(const CaptionPlace& wanted, const std::vector<CaptionPlace>& others);
// How far something may go from the middle of the screen without covering the others: (x, y) is the whole
// way, of which it had wanted that part.
float FindFreeReach(float x, float y, float wanted, float width, float height,
                    const std::vector<CaptionPlace>& others);
// Beside a frame, on the screen however large the frame is.
CaptionPlace PlaceCaption(const CaptionPlace& frame, float width, float height,
                          const std::vector<CaptionPlace>& others);
