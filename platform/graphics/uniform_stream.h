#pragma once

#include <epoxy/gl.h>

#include <array>
#include <cstdint>

namespace graphics {

// Constants on their way to the shaders. Every change goes to a fresh place of one long, always mapped
// buffer; a part of it is used again when the draws that read it are done. So all that a draw reads must lie
// in one part.
class UniformStream {
public:
    UniformStream();
    ~UniformStream();

    // Makes room for the blocks of a draw. True when that took another part: none of the blocks is in it yet.
    bool PrepareDraw();

    // Software renderers copy all that is bound at every draw: no more than the shader's block holds.
    void Bind(GLuint binding, const void* data, std::size_t bytes);

    template <typename Block>
    void Bind(GLuint binding, const Block& block) {
        Bind(binding, &block, sizeof block);
    }

private:
    static constexpr std::size_t partBytes = 2 << 20, partCount = 4, drawBytes = 32 << 10;

    void NextPart();

    GLuint buffer = 0;
    std::uint8_t* memory = nullptr;
    std::size_t alignment = 256, part = 0, position = 0; // the position counts from the start of the part
    std::array<GLsync, partCount> fences{};
};

} // namespace graphics
