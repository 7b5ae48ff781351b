#pragma once

#include "platform/graphics/device_state.h"

namespace graphics {

// Blending, depth, stencil and rasterizer states on their way to OpenGL. It remembers what OpenGL has and
// passes on only what differs.
class Pipeline {
public:
    Pipeline();

    struct Target {
        bool hasAlpha, hasDepth, hasStencil;
    };
    void SetBlending(const DeviceState& state, const Target& target);
    void SetDepth(const DeviceState& state, const Target& target);
    void SetStencil(const DeviceState& state, const Target& target);
    void SetRaster(const DeviceState& state);

    // Clears write everywhere, whatever the states say; the next draw brings the states back.
    void OpenMasks();

private:
    void Switch(GLenum capability, bool on, bool& known);

    struct Blending {
        GLenum source, target, sourceAlpha, targetAlpha, operation, operationAlpha;
        bool operator==(const Blending&) const = default;
    };
    struct Stencil {
        GLenum function, fail, depthFail, pass;
        GLint reference;
        GLuint mask;
        bool operator==(const Stencil&) const = default;
    };
    void SetStencilSide(GLenum side, const Stencil& wanted, Stencil& known);

    bool blends = false, testsDepth = false, testsStencil = false, culls = false, offsets = false,
         smooth = false, dithers = true;
    Blending blending{GL_ONE, GL_ZERO, GL_ONE, GL_ZERO, GL_FUNC_ADD, GL_FUNC_ADD};
    DWORD blendFactor = 0;
    DWORD writeMask = 15;
    bool writesDepth = true;
    GLenum depthFunction = GL_LESS;
    Stencil front{GL_ALWAYS, GL_KEEP, GL_KEEP, GL_KEEP, 0, ~0u}, back = front;
    GLuint stencilWriteMask = ~0u;
    GLenum cullFace = GL_BACK, fill = GL_FILL;
    float slope = 0, bias = 0;
    DWORD clipPlanes = 0;
};

} // namespace graphics
