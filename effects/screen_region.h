#pragma once

#include "engine/core/matrix.h"
#include "platform/graphics.h"

#include <optional>

// The part of the picture in which something lies. What is drawn can be cut to it.
class ScreenRegion {
public:
    void Add(const N5mVector& point, const D3DMATRIX& toScreen);
    bool IsSeen() const { return isBefore && left < 1 && right > -1 && bottom < 1 && top > -1; }
    void Clip() const; // until D3DRS_CLIPPLANEENABLE is 0 again
    // Of a picture of that size, with so many more on each side. Empty when there are none.
    std::optional<RECT> GetPixels(UINT width, UINT height, LONG more) const;

private:
    float left = 1, right = -1, bottom = 1, top = -1; // from -1 to 1 each way
    bool isBefore = false;                            // some of it, not behind the eye
};
