/*
 * Draws one textured square, turned to face the eye at a body's place, and adds its light to the
 * picture. The constructor builds the shaders and corners once, and only if the picture loads.
 * Each draw then works out the square's axes in eye space and hands both shaders their constants.
 */
#include "planets/facing_picture.h"

#include "engine/render/texture_loading.h"
#include "engine/render/textured_vertex.h"
#include "planets/picture_pass.h"
#include "platform/files.h"

#include <cmath>

namespace {

// c4: how the light grows across the square, and how much there is in its middle
constexpr char VertexText[] = "vs_1_1\n"
                              "dcl_position v0\n"
                              "dcl_texcoord v1\n"
                              "m4x4 oPos, v0, c0\n"
                              "mov oT0.xy, v1\n"
                              "dp3 r0.x, v0, c4\n"
                              "add oD0, r0.x, c4.w\n";
constexpr char PixelText[] = "ps_1_1\n"
                             "tex t0\n"
                             "mul r0, t0, c0\n"
                             "mul r0, r0, v0\n";

} // namespace

FacingPicture::FacingPicture(const std::string& path)
    : picture(FileExists(path) ? LoadTextureFileAs(path.c_str(), ImageARGB32, 0) : nullptr) {
    // Shaders and corners stay empty too, and Draw returns at once.
    if (!picture)
        return;
    shaders = ShaderPair(VertexText, PixelText, TexturedLayout);
    // Corners run from -1 to 1, so scaling by halfSide gives kilometres from the middle; z is 0,
    // which leaves the third axis without effect.
    vertices = MakeVertexBuffer(std::vector<TexturedVertex>{
        {{1, -1, 0}, 1, 0}, {{1, 1, 0}, 1, 1}, {{-1, -1, 0}, 0, 0}, {{-1, 1, 0}, 0, 1}});
}

void FacingPicture::Draw(const BodyView& view, const Look& look) const {
    if (!picture || !shaders)
        return;
    const N5mMatrix place = view.Place(1);
    N5mVector away, aside, up, sun;
    // Crossing with an axis almost parallel to the line of sight would give a vector near zero, so
    // x replaces y there.
    NormalizeFloatVector(away, place.t);
    (std::abs(away.y) < 0.99f ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0}).Cross(aside, away);
    NormalizeFloatVector(aside, aside);
    away.Cross(up, aside);
    const auto size = static_cast<float>(look.halfSide);
    const N5mMatrix square{aside * size, up * size, away * size,
                           place.t - away * static_cast<float>(look.nearer)};
    SetVertexMatrix(0, MakeClipMatrix(square, view.projection));
    view.towardsSun.TransformDirection(sun, view.toEye);
    // With towardsSun 1 and the sun along aside, the light is 0.3 in the middle, 1.3 at the
    // sunward edge and -0.7 opposite, which the colour register clamps to 1 and 0. With towardsSun
    // 0 it is 1 everywhere.
    const float slope[4] = {sun.DotWith(aside) * look.towardsSun, sun.DotWith(up) * look.towardsSun, 0,
                            1 - look.towardsSun * 0.7f};
    DevSetVertexShaderConstants(4, slope, 1);
    DevSetPixelShaderConstants(0, &look.light.r, 1);

    const PicturePass pass(shaders, picture.get(), StateScope::DepthTested, PicturePass::Add);
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(TexturedVertex));
    DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
}
