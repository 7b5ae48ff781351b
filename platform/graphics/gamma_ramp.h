#pragma once

#include "platform/graphics.h"
#include "platform/graphics/picture_copy.h"

namespace graphics {

// The finished picture goes through it on its way to the window.
class GammaRamp {
public:
    GammaRamp();
    ~GammaRamp();

    void Set(const D3DGAMMARAMP& values);
    bool IsStraight() const { return straight; } // and changes nothing
    void Draw(const PictureCopy& copy, GLuint picture, const PictureCopy::Part& part, bool smooth) const;

private:
    const GLuint program;
    GLuint levels = 0;
    bool straight = true;
};

D3DGAMMARAMP StraightRamp();

} // namespace graphics
