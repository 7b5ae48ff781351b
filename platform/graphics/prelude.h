#pragma once

#include "platform/graphics/device_state.h"
#include "platform/graphics/shader_stage.h"

#include <string>

namespace graphics {

// States that change the text which the device adds to a stage, whoever wrote the stage. Bytes only.
struct VertexVariant {
    std::uint8_t clips; // user clip planes are on
    std::uint8_t flat;
    std::uint8_t brings; // what pixel stages read, see PixelText
};

enum class FogSource : std::uint8_t { None, EyeDepth, ScreenDepth, VertexDistance, VertexFactor };

struct PixelVariant {
    std::uint8_t alphaTest; // the compare function, 0 for none
    FogSource fog;
    std::uint8_t fogMode;
    std::uint8_t sprite; // texture coordinates run over the point
    std::uint8_t flat;
    std::uint8_t isBrought; // what it reads
    TextureKind kinds[samplerCount]; // of the textures that are bound
};

// What stands before the stage's own text, see shader_stage.h.
std::string VertexPrelude(const VertexVariant& variant);
std::string PixelPrelude(const PixelVariant& variant, const PixelStageSource& source);

// The source's text. llvmpipe reads a number of a block once for each pixel, which takes it as long as dozens of
// products. What all vertices bring along unchanged costs it nothing: so it gets the first constants, the fog
// and the alpha test.
constexpr unsigned broughtConstants = 16;
std::string PixelText(const PixelVariant& variant, const PixelStageSource& source);

// The block that both read.
struct SharedBlock {
    Vector4 halfPixel;  // in clip space; z, w: the picture's part of OpenGL's viewport
    Vector4 pointSize;  // size, least, most
    Vector4 pointScale; // three factors of the distance, the picture's height
    Vector4 fogColour;
    Vector4 fogRange; // start, end, density
    Vector4 alphaReference;
    Vector4 clipPlanes[clipPlaneCount];
};

// The margin is what OpenGL's viewport has round the picture, in pixels.
SharedBlock MakeSharedBlock(const DeviceState& state, float largestPoint, float margin);

} // namespace graphics
