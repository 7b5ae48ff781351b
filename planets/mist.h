#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"

#include <algorithm>
#include <string>

// What is seen from within a cloud: one colour over everything that was drawn, as dense as its alpha says.
class Mist {
public:
    // The red of a picture, at least 32 pixels wide, makes wisps in it that pass by a moving camera.
    explicit Mist(const std::string& wisps = "");
    void Draw(const D3DCOLORVALUE& colour, double way = 0) const; // in the lengths of the wisps

private:
    graphics::Held<IDirect3DVolumeTexture9> volume;
    ShaderPair shaders;
    VertexBufferHolder vertices;
};

// The light in a cloud that gets so much of the sun's, whose height over its horizon is given as a sine.
D3DCOLORVALUE GetMistLight(const D3DCOLORVALUE& sun, const D3DCOLORVALUE& ambient, float sunHeight,
                           float sunlit = 0.55f);
// That part on top of closed clouds, as their pixel shaders have it.
inline float GetSunlitPart(float sunHeight) { return 0.12f + 0.62f * std::max(sunHeight, 0.0f); }
