/*
 * Applies a gamma ramp while a picture is drawn. Set loads 256 levels into a uniform buffer, and
 * Draw binds it and has PictureCopy draw with a program that looks up each channel by itself. The
 * constructor loads a straight ramp, so the levels are defined before anybody else calls Set.
 */
#include "platform/graphics/gamma_ramp.h"

#include <cmath>

namespace graphics {
namespace {

constexpr GLuint levelsBinding = 7; // behind those of the other programs

constexpr const char* rampPixelText = R"(#version 450 core
layout(std140, binding = 7) uniform Levels { vec4 levels[256]; };
layout(binding = 0) uniform sampler2D picture;
in vec2 place;
out vec4 colour;
void main() {
    ivec3 level = ivec3(texture(picture, place).rgb * 255.0 + 0.5);
    colour = vec4(levels[level.r].r, levels[level.g].g, levels[level.b].b, 1.0);
}
)";

} // namespace

D3DGAMMARAMP StraightRamp() {
    D3DGAMMARAMP ramp;
    // 257 stretches 255 to exactly 65535.
    for (int i = 0; i < 256; ++i)
        ramp.red[i] = ramp.green[i] = ramp.blue[i] = WORD(i * 257);
    return ramp;
}

GammaRamp::GammaRamp()
    : program(PictureCopy::MakeProgram(rampPixelText)) {
    glCreateBuffers(1, &levels);
    // Four floats a level, because std140 pads array elements to 16 bytes; the flag lets Set write
    // later.
    glNamedBufferStorage(levels, sizeof(float) * 4 * 256, nullptr, GL_DYNAMIC_STORAGE_BIT);
    Set(StraightRamp());
}

GammaRamp::~GammaRamp() {
    glDeleteProgram(program);
    glDeleteBuffers(1, &levels);
}

void GammaRamp::Set(const D3DGAMMARAMP& values) {
    float colours[256][4] = {};
    straight = true;
    for (int i = 0; i < 256; ++i) {
        const WORD channels[] = {values.red[i], values.green[i], values.blue[i]};
        for (int channel = 0; channel < 3; ++channel) {
            colours[i][channel] = float(channels[channel]) / 65535;
            // Judged at 8 bits: a level counts as straight if it rounds back to its own index, as
            // 128 * 257 does to 128.
            straight = straight && std::lround(colours[i][channel] * 255) == i;
        }
    }
    glNamedBufferSubData(levels, 0, sizeof colours, colours);
}

void GammaRamp::Draw(const PictureCopy& copy, GLuint picture, const PictureCopy::Part& part,
                     bool smooth) const {
    glBindBufferBase(GL_UNIFORM_BUFFER, levelsBinding, levels);
    copy.Draw(program, picture, part, smooth);
}

} // namespace graphics
