/*
 * Draws a picture into the bound framebuffer as one quad, keeping its proportions, and looks up
 * each colour channel in a 256-entry table held in a texture. SetRamp fills one table, the other
 * stays straight, and Draw picks between them. Construction, destruction and all methods need a
 * current OpenGL context. Draw leaves its viewport, program and bindings in place, so later
 * drawing has to set its own.
 */
#include "platform/graphics/presenter.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace graphics {
namespace {

// Needs no vertex buffer: numbers 0 to 3 give the corners (0, 0), (1, 0), (0, 1) and (1, 1), a
// strip of two triangles.
constexpr const char* vertexText = R"(#version 450 core
layout(location = 0) uniform float flip;
out vec2 place;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    place = vec2(corner.x, flip > 0.0 ? 1.0 - corner.y : corner.y);
    gl_Position = vec4(corner * 2.0 - 1.0, 0.0, 1.0);
}
)";

// The picture is filtered first, then looked up. texelFetch never mixes table entries: 0.5 gives
// int(127.5 + 0.5) = 128.
constexpr const char* pixelText = R"(#version 450 core
layout(binding = 0) uniform sampler2D picture;
layout(binding = 1) uniform sampler2D ramp;
in vec2 place;
out vec4 colour;
void main() {
    ivec3 level = ivec3(texture(picture, place).rgb * 255.0 + 0.5);
    colour = vec4(texelFetch(ramp, ivec2(level.r, 0), 0).r, texelFetch(ramp, ivec2(level.g, 0), 0).g,
                  texelFetch(ramp, ivec2(level.b, 0), 0).b, 1.0);
}
)";

GLuint MakeProgram() {
    const GLuint program = glCreateProgram();
    for (auto [kind, text] :
         {std::pair{GL_VERTEX_SHADER, vertexText}, std::pair{GL_FRAGMENT_SHADER, pixelText}}) {
        const GLuint shader = glCreateShader(GLenum(kind));
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        // Only marks the shader, which lives on as long as the program has it attached.
        glDeleteShader(shader);
    }
    glLinkProgram(program);
    return program;
}

// The ramp keeps its channels apart, the upload wants them interleaved. A row has 256 * 3 * 2 =
// 1536 bytes, which needs no padding at any unpack alignment.
void FillRamp(GLuint texture, const D3DGAMMARAMP& ramp) {
    WORD texels[256][3];
    for (int i = 0; i < 256; ++i) {
        texels[i][0] = ramp.red[i];
        texels[i][1] = ramp.green[i];
        texels[i][2] = ramp.blue[i];
    }
    glTextureSubImage2D(texture, 0, 0, 0, 256, 1, GL_RGB, GL_UNSIGNED_SHORT, texels);
}

} // namespace

D3DGAMMARAMP StraightRamp() {
    D3DGAMMARAMP ramp;
    // 257 spreads 8 bits evenly over 16: 255 becomes 65535.
    for (int i = 0; i < 256; ++i)
        ramp.red[i] = ramp.green[i] = ramp.blue[i] = WORD(i * 257);
    return ramp;
}

Presenter::Presenter()
    : program(MakeProgram()) {
    glCreateVertexArrays(1, &vertices);
    glCreateSamplers(1, &sampler);
    glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    // Both start straight, so drawing with the ramp before SetRamp changes no colours.
    for (GLuint* texture : {&ramp, &straightRamp}) {
        glCreateTextures(GL_TEXTURE_2D, 1, texture);
        glTextureStorage2D(*texture, 1, GL_RGBA16, 256, 1);
        FillRamp(*texture, StraightRamp());
    }
}

Presenter::~Presenter() {
    glDeleteProgram(program);
    glDeleteVertexArrays(1, &vertices);
    glDeleteSamplers(1, &sampler);
    glDeleteTextures(1, &ramp);
    glDeleteTextures(1, &straightRamp);
}

void Presenter::SetRamp(const D3DGAMMARAMP& values) { FillRamp(ramp, values); }

void Presenter::Draw(GLuint picture, int width, int height, int targetWidth, int targetHeight, bool topFirst,
                     bool withRamp) {
    glClear(GL_COLOR_BUFFER_BIT); // the clear colour is never set: black
    // The smaller ratio fits both ways: 640 by 480 in 1920 by 1080 gives 2.25, so 1440 by 1080
    // with 240 pixels black on either side. Neither picture size may be zero.
    const float scale = std::min(float(targetWidth) / float(width), float(targetHeight) / float(height));
    const int shownWidth = int(std::lround(float(width) * scale)),
              shownHeight = int(std::lround(float(height) * scale));
    glViewport((targetWidth - shownWidth) / 2, (targetHeight - shownHeight) / 2, shownWidth, shownHeight);
    glUseProgram(program);
    glProgramUniform1f(program, 0, topFirst ? 0.0f : 1.0f);
    glBindVertexArray(vertices);
    glBindTextureUnit(0, picture);
    glBindTextureUnit(1, withRamp ? ramp : straightRamp);
    glBindSampler(0, sampler);
    glBindSampler(1, sampler);
    glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

} // namespace graphics
