#pragma once

#include <epoxy/gl.h>

#include <vector>

namespace graphics {

// A software renderer works through its draws in their order, on threads of its own. Still, whoever draws
// with a texture that has been drawn to waits until all of them are done, and makes nothing ready meanwhile.
// It tells textures apart by their names: of two with the same memory, one is drawn to and the other is read,
// and nobody waits. Lives where the OpenGL context is.
class TwinTextures {
public:
    struct Shape {
        GLenum kind, format;
        GLsizei levels, width, height;
    };

    TwinTextures(); // tries whether the driver needs them and can do it
    bool AreOn() const { return isOn; }

    // Makes both textures and gives their memory. 0 when they have to be made in the usual way.
    GLuint Make(const Shape& shape, GLuint& drawn, GLuint& read) const;
    void Free(const std::vector<GLuint>& memory) const; // after their textures

private:
    bool ShareMemory() const;

    bool isOn = false;
};

} // namespace graphics
