#include "platform/graphics/gamma_ramp.h"

#include <cmath>

namespace graphics {
namespace {

constexpr GLuint levelsBinding = 7; // behind those of the other programs

constexpr const char* rampVertexText = R"(#version 450 core
out vec2 place;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    place = vec2(corner.x, 1.0 - corner.y);
    gl_Position = vec4(corner * 2.0 - 1.0, 0.0, 1.0);
}
)";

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

GLuint MakeProgram() {
    const GLuint program = glCreateProgram();
    for (auto [kind, text] :
         {std::pair{GL_VERTEX_SHADER, rampVertexText}, std::pair{GL_FRAGMENT_SHADER, rampPixelText}}) {
        const GLuint shader = glCreateShader(GLenum(kind));
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        glDeleteShader(shader);
    }
    glLinkProgram(program);
    return program;
}

GLuint MakeSampler(GLint filter) {
    GLuint sampler = 0;
    glCreateSamplers(1, &sampler);
    glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, filter);
    glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, filter);
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    return sampler;
}

} // namespace

D3DGAMMARAMP StraightRamp() {
    D3DGAMMARAMP ramp;
    for (int i = 0; i < 256; ++i)
        ramp.red[i] = ramp.green[i] = ramp.blue[i] = WORD(i * 257);
    return ramp;
}

GammaRamp::GammaRamp()
    : program(MakeProgram())
    , samplers{MakeSampler(GL_NEAREST), MakeSampler(GL_LINEAR)} {
    glCreateVertexArrays(1, &vertices);
    glCreateBuffers(1, &levels);
    glNamedBufferStorage(levels, sizeof(float) * 4 * 256, nullptr, GL_DYNAMIC_STORAGE_BIT);
    Set(StraightRamp());
}

GammaRamp::~GammaRamp() {
    glDeleteProgram(program);
    glDeleteVertexArrays(1, &vertices);
    glDeleteSamplers(2, samplers);
    glDeleteBuffers(1, &levels);
}

void GammaRamp::Set(const D3DGAMMARAMP& values) {
    float colours[256][4] = {};
    straight = true;
    for (int i = 0; i < 256; ++i) {
        const WORD channels[] = {values.red[i], values.green[i], values.blue[i]};
        for (int channel = 0; channel < 3; ++channel) {
            colours[i][channel] = float(channels[channel]) / 65535;
            straight = straight && std::lround(colours[i][channel] * 255) == i;
        }
    }
    glNamedBufferSubData(levels, 0, sizeof colours, colours);
}

void GammaRamp::Draw(GLuint picture, bool smooth) const {
    glUseProgram(program);
    glBindVertexArray(vertices);
    glBindBufferBase(GL_UNIFORM_BUFFER, levelsBinding, levels);
    glBindTextureUnit(0, picture);
    glBindSampler(0, samplers[smooth]);
    glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

} // namespace graphics
