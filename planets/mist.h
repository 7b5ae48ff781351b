#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"

// What is seen from within a cloud: one colour over everything that was drawn, as dense as its alpha says.
class Mist {
public:
    Mist();
    void Draw(const D3DCOLORVALUE& colour) const;

private:
    ShaderPair shaders;
    VertexBufferHolder vertices;
};

// The light in a cloud. The sun's height is that over its horizon, as a sine.
D3DCOLORVALUE GetMistLight(const D3DCOLORVALUE& sun, const D3DCOLORVALUE& ambient, float sunHeight);
