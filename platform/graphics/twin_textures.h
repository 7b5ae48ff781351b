#pragma once

#include <epoxy/gl.h>

#include <cstdint>
#include <memory>
#include <vector>

namespace graphics {

struct TwinMemory {
    GLuint name = 0;
    std::shared_ptr<const std::uint8_t> pixels; // of the first level; who reads them waits for their draws
};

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

    // Makes both textures and gives their memory. None when they have to be made in the usual way.
    TwinMemory Make(const Shape& shape, GLuint& drawn, GLuint& read) const;
    // The first level once more, as a texture with four of its pixels in each. 0 when there is none. Nobody
    // waits for what is drawn to it, either: who reads the memory itself calls glFinish.
    GLuint MakeInFours(const TwinMemory& memory, GLsizei width, GLsizei height) const;
    void Free(const std::vector<TwinMemory>& memory) const; // after their textures

    static std::size_t RowBytes(std::size_t width) { return (width * 4 + 63) / 64 * 64; } // 4 bytes a pixel

private:
    bool ShareMemory() const;

    bool isOn = false;
};

} // namespace graphics
