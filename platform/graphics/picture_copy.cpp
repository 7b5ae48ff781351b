/*
 * Draws a texture, or a part of it, over the whole viewport without any vertex buffer. MakeProgram
 * joins the shared vertex shader to a given pixel shader, and Draw sets the part, binds the
 * picture to unit 0 with one of two samplers and draws a strip of four vertices. It leaves all of
 * these bound.
 */
#include "platform/graphics/picture_copy.h"

#include <utility>

namespace graphics {
namespace {

// Vertices 0 to 3 give the corners (0,0), (1,0), (0,1) and (1,1). With the part {0.5, 0, 1, 1},
// vertex 0 reads the picture at (0.5, 0) and lands at (-1, -1).
constexpr const char* copyVertexText = R"(#version 450 core
layout(location = 0) uniform vec4 part;
out vec2 place;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    place = mix(part.xy, part.zw, corner);
    gl_Position = vec4(corner * 2.0 - 1.0, 0.0, 1.0);
}
)";

constexpr const char* copyPixelText = R"(#version 450 core
layout(binding = 0) uniform sampler2D picture;
in vec2 place;
out vec4 colour;
void main() { colour = texture(picture, place); }
)";

// Clamping keeps smooth drawing from mixing in the opposite edge at the border.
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

// The caller owns the program and has to delete it.
GLuint PictureCopy::MakeProgram(const char* pixels) {
    const GLuint program = glCreateProgram();
    for (auto [kind, text] :
         {std::pair{GL_VERTEX_SHADER, copyVertexText}, std::pair{GL_FRAGMENT_SHADER, pixels}}) {
        const GLuint shader = glCreateShader(GLenum(kind));
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        // Merely marks the shader: it lives on while attached and goes with the program.
        glDeleteShader(shader);
    }
    glLinkProgram(program);
    return program;
}

PictureCopy::PictureCopy()
    : plain(MakeProgram(copyPixelText))
    , samplers{MakeSampler(GL_NEAREST), MakeSampler(GL_LINEAR)} {
    // Has no attributes, but the core profile draws nothing without a vertex array bound.
    glCreateVertexArrays(1, &vertices);
}

PictureCopy::~PictureCopy() {
    glDeleteProgram(plain);
    glDeleteVertexArrays(1, &vertices);
    glDeleteSamplers(2, samplers);
}

void PictureCopy::BindSmooth(GLuint unit, GLuint picture) const {
    glBindTextureUnit(unit, picture);
    glBindSampler(unit, samplers[true]);
}

void PictureCopy::Draw(GLuint program, GLuint picture, const Part& part, bool smooth) const {
    glUseProgram(program);
    glProgramUniform4fv(program, 0, 1, part.data());
    glBindVertexArray(vertices);
    glBindTextureUnit(0, picture);
    // The bool picks the sampler, 0 nearest and 1 linear, which overrides the texture's own filter
    // settings.
    glBindSampler(0, samplers[smooth]);
    glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

} // namespace graphics
