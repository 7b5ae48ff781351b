/*
 * Three kinds of windows each fill one quad over the unit square in their constructor and draw it
 * again in OnDraw. Size and place come from the transforms around the drawing, so moving a window
 * needs no new quad. OnDraw calls the base class first, then applies the material and draws the
 * quad; the last class also chooses between texture and plain colour by the window's state.
 */
#include "engine/gui/texture_window.h"

// ---- One texture

N5wTextureText::N5wTextureText(int identifier, const char* name, const N5wRectangle& place,
                               const N5wRectangle& textureRectangle, IDirect3DTexture9* texture)
    : N5wgWindow(identifier, name, place) {
    textures[0] = texture;
    quad.Fill(N5wMakeQuad(N5wUnitSquare, textureRectangle));
}

void N5wTextureText::OnDraw() {
    N5wgWindow::OnDraw();
    ApplyMaterial();
    DrawQuad(quad);
    DrawLines();
}

// ---- Two sets of texture coordinates

namespace {

// The members lie in the order that Format declares, with the second pair of coordinates behind
// the first. Change both together, since Direct3D reads the vertices by that format.
struct TwoSetVertex {
    N5wQuadVertex first;
    float u, v;
    static constexpr DWORD Format = VertexPosition | VertexTexture2;
};

} // namespace

N5wTextureText2TexCoord::N5wTextureText2TexCoord(int identifier, const char* name, const N5wRectangle& place,
                                                 const N5wRectangle& textureRectangle,
                                                 const N5wRectangle& secondRectangle,
                                                 IDirect3DTexture9* texture)
    : N5wgWindow(identifier, name, place) {
    textures[0] = texture;
    quadFormat = TwoSetVertex::Format;
    const auto first = N5wMakeQuad(N5wUnitSquare, textureRectangle),
               second = N5wMakeQuad(N5wUnitSquare, secondRectangle);
    std::array<TwoSetVertex, 4> vertices;
    // Both quads come from the same unit square, so corner i has the same position in each and
    // only u and v are taken from the second.
    for (std::size_t i = 0; i < vertices.size(); ++i)
        vertices[i] = {first[i], second[i].u, second[i].v};
    quad.Fill(vertices);
}

void N5wTextureText2TexCoord::OnDraw() {
    N5wgWindow::OnDraw();
    ApplyMaterial();
    DrawQuad(quad);
}

// ---- One for each state

N5wTextureWindow::N5wTextureWindow(int identifier, const char* name, const N5wRectangle& place,
                                   const N5wRectangle& textureRectangle,
                                   const N5wStateTextures& stateTextures)
    : N5wgWindow(identifier, name, place)
    , textured(true) {
    textures = {stateTextures.normal, stateTextures.focused, stateTextures.pressed,
                stateTextures.focusedPressed, stateTextures.disabled};
    SetSkin("N5wTexture");
    quad.Fill(N5wMakeQuad(N5wUnitSquare, textureRectangle));
}

N5wTextureWindow::N5wTextureWindow(int identifier, const char* name, const N5wRectangle& place,
                                   const N5wStateColours& colours)
    : N5wgWindow(identifier, name, place)
    , stateColours(colours)
    , textured(false) {
    // OnDraw sets only Diffuse and Emissive, so the other parts of the material stay zero and add
    // nothing to the colour.
    material = {};
    quad.Fill(N5wMakeQuad(N5wUnitSquare, {0, 0, 0, 0}));
}

void N5wTextureWindow::OnDraw() {
    N5wgWindow::OnDraw();
    // A state of 6 or more falls back to the first colour instead of reading past the array.
    const DWORD colour = stateColours[state < stateColours.size() ? state : 0];
    if (!textured) {
        material.Diffuse = material.Emissive = N5wColorToFloats(colour);
        DevSetTexture(nullptr, 0);
    }
    // The top byte is alpha: 0x80FF0000 gives 128 and is drawn, 0x00FF0000 gives 0 and leaves out
    // the quad, though not the lines.
    if (textured || colour >> 24 != 0) {
        ApplyMaterial();
        DrawQuad(quad);
    }
    DrawLines();
}
