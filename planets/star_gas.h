#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"
#include "planets/facing_picture.h"

#include <string>

// What a burst star looks like to those in its gas: what is left of it shines through streams of gas that
// fly past them, and behind them it is dark. "gas.tga" in the star's folder shows the streams, which come
// from below: red their threads, green how they thin out.
class StarGas {
public:
    explicit StarGas(const std::string& folder);

    // By how much of it is round the camera, 0 to 1, and the seconds since it burst.
    void Draw(const BodyView& view, const N5mVector& colour, float part, double seconds) const;

private:
    const TextureHolder streams;
    const FacingPicture core;
    const ShaderPair shaders;
    const VertexBufferHolder vertices;
    const IndexBufferHolder indices;
};
