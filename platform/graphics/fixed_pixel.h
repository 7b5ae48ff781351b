#pragma once

#include "platform/graphics/device_state.h"
#include "platform/graphics/shader_stage.h"

namespace graphics {

// Everything that decides the text of a generated pixel stage; bytes only, as the vertex key.
struct FixedPixelKey {
    struct Stage {
        std::uint8_t colourOperation; // 0 behind the last active stage
        std::uint8_t colourArguments[3];
        std::uint8_t alphaOperation;
        std::uint8_t alphaArguments[3];
        std::uint8_t writesTemp;
        std::uint8_t hasTexture;
        std::uint8_t divisor; // of a projected coordinate: 0 none, 1 y, 2 z, 3 w
    } stages[stageCount];
    std::uint8_t addsSpecular;
};

FixedPixelKey MakeFixedPixelKey(const DeviceState& state);
PixelStageSource GeneratePixelStage(const FixedPixelKey& key);

struct StageBlock {
    Vector4 factor;
    struct Stage {
        Vector4 constant;
        Vector4 bumpMatrix;
        Vector4 luminance; // scale, offset
    } stages[stageCount];
};

StageBlock MakeStageBlock(const DeviceState& state);

} // namespace graphics
