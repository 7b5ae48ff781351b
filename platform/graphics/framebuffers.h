#pragma once

#include "platform/graphics/textures.h"

#include <map>
#include <tuple>

namespace graphics {

// One OpenGL framebuffer for each pair of colour and depth surfaces that was ever drawn to.
class Framebuffers {
public:
    ~Framebuffers();
    // depth may be null.
    GLuint Find(const Surface& colour, const Surface* depth);
    GLuint Find(GLuint plane);
    void ForgetTexture(GLuint texture);

private:
    using Key = std::tuple<GLuint, unsigned, unsigned, GLuint>; // colour texture, face, level, depth texture
    std::map<Key, GLuint> framebuffers;
};

} // namespace graphics
