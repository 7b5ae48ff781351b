/*
 * Turns arrays of Direct3D sampler states into OpenGL sampler objects and keeps them. Find looks
 * an array up as a whole and has Make build the object the first time; equal states on different
 * units therefore share one name. Objects are never changed after that, and live until the cache
 * is destroyed, which has to happen while the context is current.
 */
#include "platform/graphics/sampler_cache.h"

#include "platform/graphics_states.h"

#include <algorithm>
#include <cstring>

namespace graphics {
namespace {

GLint Wrapping(DWORD address) {
    switch (address) {
    case D3DTADDRESS_MIRROR:
        return GL_MIRRORED_REPEAT;
    case D3DTADDRESS_CLAMP:
        return GL_CLAMP_TO_EDGE;
    case D3DTADDRESS_BORDER:
        return GL_CLAMP_TO_BORDER;
    case D3DTADDRESS_MIRRORONCE:
        return GL_MIRROR_CLAMP_TO_EDGE;
    default:
        return GL_REPEAT;
    }
}

// OpenGL has one value for the filter within a level and the choice between levels. Anisotropic
// filtering ranks above linear and counts as linear here; Make adds the anisotropy itself.
GLint Shrinking(DWORD filter, DWORD mips) {
    const bool linear = filter >= D3DTEXF_LINEAR;
    if (mips == D3DTEXF_NONE)
        return linear ? GL_LINEAR : GL_NEAREST;
    if (mips == D3DTEXF_POINT)
        return linear ? GL_LINEAR_MIPMAP_NEAREST : GL_NEAREST_MIPMAP_NEAREST;
    return linear ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_LINEAR;
}

} // namespace

SamplerCache::SamplerCache() {
    if (epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic"))
        glGetFloatv(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, &mostAnisotropy);
}

SamplerCache::~SamplerCache() {
    for (const auto& [states, name] : samplers)
        glDeleteSamplers(1, &name);
}

GLuint SamplerCache::Find(const std::array<DWORD, 14>& states) {
    auto [entry, isNew] = samplers.try_emplace(states, 0);
    if (isNew)
        entry->second = Make(states);
    return entry->second;
}

GLuint SamplerCache::Make(const std::array<DWORD, 14>& states) const {
    GLuint name = 0;
    glCreateSamplers(1, &name);
    glSamplerParameteri(name, GL_TEXTURE_WRAP_S, Wrapping(states[D3DSAMP_ADDRESSU]));
    glSamplerParameteri(name, GL_TEXTURE_WRAP_T, Wrapping(states[D3DSAMP_ADDRESSV]));
    glSamplerParameteri(name, GL_TEXTURE_WRAP_R, Wrapping(states[D3DSAMP_ADDRESSW]));
    glSamplerParameteri(name, GL_TEXTURE_MAG_FILTER,
                        states[D3DSAMP_MAGFILTER] >= D3DTEXF_LINEAR ? GL_LINEAR : GL_NEAREST);
    glSamplerParameteri(name, GL_TEXTURE_MIN_FILTER,
                        Shrinking(states[D3DSAMP_MINFILTER], states[D3DSAMP_MIPFILTER]));
    // Direct3D's largest level allowed is the lowest level number: 2 keeps levels 0 and 1 from
    // being used.
    glSamplerParameterf(name, GL_TEXTURE_MIN_LOD, float(states[D3DSAMP_MAXMIPLEVEL]));
    float bias;
    // The state holds the bits of a float, so 0x3F800000 means 1.0. A cast would convert the
    // integer instead.
    std::memcpy(&bias, &states[D3DSAMP_MIPMAPLODBIAS], sizeof bias);
    glSamplerParameterf(name, GL_TEXTURE_LOD_BIAS, std::clamp(bias, -15.0f, 15.0f));
    // The wish is kept within what OpenGL accepts: 16 becomes 8 if the driver offers no more, and
    // 0 becomes 1.
    if (states[D3DSAMP_MINFILTER] == D3DTEXF_ANISOTROPIC && mostAnisotropy > 1)
        glSamplerParameterf(name, GL_TEXTURE_MAX_ANISOTROPY_EXT,
                            std::clamp(float(states[D3DSAMP_MAXANISOTROPY]), 1.0f, mostAnisotropy));
    const DWORD border = states[D3DSAMP_BORDERCOLOR];
    // Reorders the packed alpha, red, green, blue into the red, green, blue, alpha that OpenGL
    // expects.
    const float colour[4] = {float(border >> 16 & 255) / 255, float(border >> 8 & 255) / 255,
                             float(border & 255) / 255, float(border >> 24) / 255};
    glSamplerParameterfv(name, GL_TEXTURE_BORDER_COLOR, colour);
    return name;
}

} // namespace graphics
