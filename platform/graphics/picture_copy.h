#pragma once

#include <epoxy/gl.h>

#include <array>

namespace graphics {

// Fills the viewport with a picture or a part of it.
class PictureCopy {
public:
    // Left, top, right and bottom, where the whole picture is 1 wide and high.
    using Part = std::array<float, 4>;

    PictureCopy();
    ~PictureCopy();
    PictureCopy(const PictureCopy&) = delete;
    PictureCopy& operator=(const PictureCopy&) = delete;

    void Draw(GLuint picture, const Part& part, bool smooth) const { Draw(plain, picture, part, smooth); }

    // With a shader that makes something else of the "picture" at each "place".
    static GLuint MakeProgram(const char* pixels);
    void Draw(GLuint program, GLuint picture, const Part& part, bool smooth) const;
    void BindSmooth(GLuint unit, GLuint picture) const; // for such a shader

private:
    const GLuint plain;
    GLuint samplers[2] = {}; // the second one is smooth
    GLuint vertices = 0;
};

} // namespace graphics
