#pragma once

#include "platform/graphics.h"

#include <epoxy/gl.h>

namespace graphics {

// The finished picture goes through it on its way to the window.
class GammaRamp {
public:
    GammaRamp();
    ~GammaRamp();

    void Set(const D3DGAMMARAMP& values);
    bool IsStraight() const { return straight; } // and changes nothing
    // Draws the picture over the viewport, upside down.
    void Draw(GLuint picture, bool smooth) const;

private:
    GLuint program = 0, vertices = 0, samplers[2] = {}, levels = 0;
    bool straight = true;
};

D3DGAMMARAMP StraightRamp();

} // namespace graphics
