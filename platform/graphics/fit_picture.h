#pragma once

#include "platform/types.h"

#include <algorithm>
#include <cmath>

// Where a picture lies in a frame: as large as it fits, in the middle.
inline RECT FitPicture(UINT width, UINT height, UINT frameWidth, UINT frameHeight) {
    const double scale = std::min(double(frameWidth) / width, double(frameHeight) / height);
    const LONG shownWidth = LONG(std::lround(width * scale)), shownHeight = LONG(std::lround(height * scale));
    const LONG left = (LONG(frameWidth) - shownWidth) / 2, top = (LONG(frameHeight) - shownHeight) / 2;
    return {left, top, left + shownWidth, top + shownHeight};
}
