/*
 * Draws a star as one square of two triangles, turned to the eye in every frame. The constructor
 * loads two pictures, the shaders and the four corners; Draw builds the square's axes from the
 * star's place, hands the shaders their constants and draws. Nothing is drawn without the shaders
 * or the surface picture.
 */
#include "planets/star_disc.h"

#include "engine/render/texture_loading.h"
#include "engine/render/textured_vertex.h"
#include "planets/globe.h"
#include "planets/picture_pass.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

TextureHolder LoadPicture(const std::string& path) {
    return TextureHolder(LoadTextureFileAs(path.c_str(), ImageARGB32, 0));
}

} // namespace

StarDisc::StarDisc(const std::string& folder, double radius)
    : reach(radius * std::clamp(ReadPlanetNumber(folder, "CrownWidth", 1), 1.0f, 100.0f))
    , surface(LoadPicture(folder + "surf_00.tga"))
    , waves(LoadPicture(folder + "star_embm.tga"))
    , shaders(ShaderPair::FromFiles("vsh\\StarEmbm.vsh", "psh\\StarEmbm.psh", TexturedLayout))
    , vertices(MakeVertexBuffer(std::vector<TexturedVertex>{
          {{1, -1, 0}, 1, 0}, {{1, 1, 0}, 1, 1}, {{-1, -1, 0}, 0, 0}, {{-1, 1, 0}, 0, 1}})) {}

void StarDisc::Draw(const BodyView& view, double growth, float brightness, double seconds) const {
    if (!shaders || !surface)
        return;
    const N5mMatrix place = view.Place(1);
    const float size = static_cast<float>(reach * growth);
    // Round the line to the eye, which is where the place's centre lies.
    N5mVector away, aside, up;
    // The square stands across the line to the star's own centre, not parallel to the screen, so
    // it also faces the eye when the star is off to one side.
    NormalizeFloatVector(away, place.t);
    N5mVector{0, 1, 0}.Cross(aside, away);
    NormalizeFloatVector(aside, aside);
    away.Cross(up, aside);
    const N5mMatrix disc{aside * size, up * size, away * size, place.t};
    SetVertexMatrix(0, MakeClipMatrix(disc, view.projection));
    // One full turn takes 10 seconds, so the angle doesn't jump when the seconds start anew. At
    // 2.5 seconds it is a quarter turn, with a cosine of 0 and a sine of 1.
    const double angle = seconds * 0.1 * 2 * std::numbers::pi;
    const float cosine = static_cast<float>(std::cos(angle)), sine = static_cast<float>(std::sin(angle));
    const float constants[3][4] = {
        {0.05f, -0.025f, brightness, 0}, {cosine, -sine, 0, 0}, {sine, cosine, 0, 0}};
    DevSetPixelShaderConstants(0, constants[0], 3);

    PicturePass pass(shaders, surface.get(), StateScope::DepthTested, PicturePass::Premul);
    pass.states.Wrap(1);
    pass.states.Filter(1, D3DTEXF_LINEAR, D3DTEXF_POINT);
    DevSetTexture(waves.get(), 1);
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(TexturedVertex));
    DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
    // The second stage is emptied again, so that the waves don't stay bound for what is drawn
    // next.
    DevSetTexture(nullptr, 1);
}
