#pragma once

#include "engine/core/vector.h"

class LiveObject;

// The outlines around objects that the player looks for: who gets one, and where those go that are too far
// away for an outline.

class SilhouetteMarker {
public:
    // Whether the object is marked, and the kind that its outline is drawn with.
    virtual bool Accepts(LiveObject& object, int& kind) = 0;

    // What is drawn in between gets an outline later.
    virtual void BeginStencilMark() {}
    virtual void EndStencilMark() {}

protected:
    ~SilhouetteMarker() = default;
};

class SilhouettePoints {
public:
    virtual void AddPoint(const N5mVector& fromCamera) = 0;

protected:
    ~SilhouettePoints() = default;
};

// While it lives only what lies beside the marked objects is drawn: where the stencil buffer holds a 1 the
// object itself is seen.
class OutlineScope {
public:
    OutlineScope();
    ~OutlineScope();
    OutlineScope(const OutlineScope&) = delete;
    OutlineScope& operator=(const OutlineScope&) = delete;
};
