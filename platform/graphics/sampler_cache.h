#pragma once

#include <epoxy/gl.h>

#include <array>
#include <cstdint>
#include <map>

#include "platform/types.h"

namespace graphics {

// One OpenGL sampler for each set of sampler states that was ever asked for.
class SamplerCache {
public:
    SamplerCache();
    ~SamplerCache();
    GLuint Find(const std::array<DWORD, 14>& states);

private:
    GLuint Make(const std::array<DWORD, 14>& states) const;

    std::map<std::array<DWORD, 14>, GLuint> samplers;
    float mostAnisotropy = 1;
};

} // namespace graphics
