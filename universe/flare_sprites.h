#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"

#include <string>

// The reflections of the sun in the camera's lenses: sprites on the line from the sun through the middle of
// the screen.
class FlareSprites {
public:
    FlareSprites(const std::string& path, const char* section);

    // The sun's place on the screen, from -1 to 1; the projection's width over its height; and a texture of
    // one texel that says how much of the sun is seen.
    void Draw(float x, float y, float aspect, float intensity, IDirect3DTexture9* visibility) const;

private:
    VertexBufferHolder vertices;
    TextureHolder texture;
    ShaderPair shaders;
    UINT fixedCount = 0,
         turningCount = 0; // triangles of sprites that stand upright, and that turn with the sun
    float stretch = 1;
};
