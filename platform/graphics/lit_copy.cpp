/*
 * Brightens a picture by a light texture, working on four packed pixels in each texel at once. The
 * constructor joins the shader to PictureCopy's vertex shader. Draw then sets the shader's offset,
 * binds the light to unit 1 and leaves unit 0 and the drawing to the PictureCopy.
 */
#include "platform/graphics/lit_copy.h"

namespace graphics {
namespace {

// What is bright already takes less of the light. Its alpha stays.
constexpr const char* litPixelText = R"(#version 450 core
layout(binding = 0) uniform isampler2D picture;
layout(binding = 1) uniform sampler2D light;
layout(location = 1) uniform float half_way; // from the first to the last of the four
in vec2 place;
out ivec4 colours;
int lit(int colour, vec3 shine) {
    vec3 dark = vec3(colour & 255, colour >> 8 & 255, colour >> 16 & 255);
    ivec3 sum = ivec3(dark + shine * (255.0 - dark) + 0.5);
    return sum.r | sum.g << 8 | sum.b << 16 | colour & 0xFF000000;
}
void main() {
    ivec4 four = texture(picture, place);
    vec3 first = texture(light, vec2(place.x - half_way, place.y)).rgb;
    vec3 last = texture(light, vec2(place.x + half_way, place.y)).rgb;
    vec3 step = (last - first) / 3.0;
    colours = ivec4(lit(four.x, first), lit(four.y, first + step), lit(four.z, last - step), lit(four.w, last));
}
)";

} // namespace

LitCopy::LitCopy()
    : program(PictureCopy::MakeProgram(litPixelText)) {}

void LitCopy::Draw(const PictureCopy& copy, GLuint picture, GLsizei fours, GLuint light) const {
    // The outer two of four pixels have their centres 1.5 pixels from the middle: 160 fours are
    // 640 pixels, so 1.5 / 640. fours must not be 0.
    glProgramUniform1f(program, 1, 1.5f / float(4 * fours));
    copy.BindSmooth(1, light);
    // Not smooth, since integer textures cannot be filtered linearly.
    copy.Draw(program, picture, {0, 0, 1, 1}, false);
}

} // namespace graphics
