#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"

#include <string>

// The pieces of a ring as they are seen from within it: they fill a cube round the camera, which goes on at
// its sides.
class RingDust {
public:
    explicit RingDust(const std::string& folder);

    // In the light that is there, and as dense as it is where the camera is, from 0 to 1.
    void Draw(const BodyView& view, const D3DCOLORVALUE& light, float density) const;

    static constexpr double HalfThickness = 112.5, Reach = 500; // kilometres

private:
    TextureHolder picture;
    ShaderPair shaders;
    VertexBufferHolder vertices;
};
