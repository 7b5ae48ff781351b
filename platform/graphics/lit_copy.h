#pragma once

#include "platform/graphics/picture_copy.h"

namespace graphics {

// Copies a picture with light over it, for software renderers: they take longer to begin and end a pixel than
// to work it out, so here one of theirs is four of the picture's (see TwinTextures).
class LitCopy {
public:
    LitCopy();
    ~LitCopy() { glDeleteProgram(program); }
    LitCopy(const LitCopy&) = delete;
    LitCopy& operator=(const LitCopy&) = delete;

    // The picture and what is drawn to are as wide in fours. The light may be smaller and is drawn smoothly.
    void Draw(const PictureCopy& copy, GLuint picture, GLsizei fours, GLuint light) const;

private:
    const GLuint program;
};

} // namespace graphics
