#pragma once

#include "platform/graphics.h"

#include <epoxy/gl.h>

namespace graphics {

// Brings the finished picture to the window, through the gamma ramp: as large as it fits, in the middle.
class Presenter {
public:
    Presenter();
    ~Presenter();

    void SetRamp(const D3DGAMMARAMP& ramp);
    // Draws into the bound framebuffer. topFirst: its first row is the top one.
    void Draw(GLuint picture, int width, int height, int targetWidth, int targetHeight, bool topFirst,
              bool withRamp);

private:
    GLuint program = 0, vertices = 0, sampler = 0, ramp = 0, straightRamp = 0;
};

D3DGAMMARAMP StraightRamp();

} // namespace graphics
