/*
 * Makes framebuffers on demand and keeps them in a map keyed by their attachments. Both kinds of
 * Find create an entry at the first request and return the kept name afterwards. ForgetTexture has
 * to run when a texture goes away, since OpenGL may give its name to a new one. All of it needs
 * the context to be current.
 */
#include "platform/graphics/framebuffers.h"

namespace graphics {

Framebuffers::~Framebuffers() {
    for (const auto& [key, name] : framebuffers)
        glDeleteFramebuffers(1, &name);
}

GLuint Framebuffers::Find(const Surface& colour, const Surface* depth) {
    const GLuint texture = colour.Storage().Name(), depthTexture = depth ? depth->Storage().Name() : 0;
    auto [entry, isNew] =
        framebuffers.try_emplace(Key{texture, colour.Face(), colour.Level(), depthTexture}, 0);
    if (!isNew)
        return entry->second;
    GLuint& name = entry->second;
    glCreateFramebuffers(1, &name);
    // Other kinds have layers, and the face picks one.
    if (colour.Storage().Kind() == TextureKind::Plane)
        glNamedFramebufferTexture(name, GL_COLOR_ATTACHMENT0, texture, GLint(colour.Level()));
    else
        glNamedFramebufferTextureLayer(name, GL_COLOR_ATTACHMENT0, texture, GLint(colour.Level()),
                                       GLint(colour.Face()));
    if (depth) {
        // A format with stencil bits needs the combined attachment, or stencil tests would have no
        // buffer.
        const bool stencil = depth->Storage().Format().internalFormat == GL_DEPTH24_STENCIL8;
        glNamedFramebufferTexture(name, stencil ? GL_DEPTH_STENCIL_ATTACHMENT : GL_DEPTH_ATTACHMENT,
                                  depthTexture, 0);
    }
    return name;
}

GLuint Framebuffers::Find(GLuint plane) {
    auto [entry, isNew] = framebuffers.try_emplace(Key{plane, 0, 0, 0}, 0);
    if (isNew) {
        glCreateFramebuffers(1, &entry->second);
        glNamedFramebufferTexture(entry->second, GL_COLOR_ATTACHMENT0, plane, 0);
    }
    return entry->second;
}

// 0 must not be passed: it marks entries without depth and would match them all.
void Framebuffers::ForgetTexture(GLuint texture) {
    std::erase_if(framebuffers, [&](const auto& entry) {
        const bool uses = std::get<0>(entry.first) == texture || std::get<3>(entry.first) == texture;
        if (uses)
            glDeleteFramebuffers(1, &entry.second);
        return uses;
    });
}

} // namespace graphics
