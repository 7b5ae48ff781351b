#pragma once

#include <epoxy/gl.h>

#include <array>
#include <utility>

namespace graphics {

// Fences that somebody has waited for. A software renderer's own thread may still be at work in one that is
// through, so each is deleted when two more are.
class PassedFences {
public:
    PassedFences() = default;
    ~PassedFences() {
        for (const GLsync fence : fences)
            glDeleteSync(fence);
    }
    PassedFences(const PassedFences&) = delete;
    PassedFences& operator=(const PassedFences&) = delete;

    void Add(GLsync fence) {
        glDeleteSync(std::exchange(fences[oldest], fence));
        oldest = (oldest + 1) % fences.size();
    }

private:
    std::array<GLsync, 2> fences{}; // null is deleted without a word
    std::size_t oldest = 0;
};

} // namespace graphics
