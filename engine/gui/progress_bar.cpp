/*
 * Shows part of a texture by shrinking the quad and its texture coordinates by the same factor, so
 * the picture keeps its scale. Each OnDraw builds the two matrices for its direction, and DrawBar
 * applies them around the inner window's own drawing.
 */
#include "engine/gui/progress_bar.h"

#include <algorithm>

N5wProgressBar::N5wProgressBar(int identifier, const char* name, const N5wRectangle& place,
                               const N5wRectangle& textureRectangle, IDirect3DTexture9* texture)
    : N5wWindow(identifier, name, place)
    , bar(identifier, name, place, textureRectangle, {.normal = texture})
    , textureRectangle(textureRectangle) {
    bar.SetSkin("N5wProgressBar");
}

void N5wProgressBar::DrawBar(const N5mMatrix& cut, const N5mMatrix& textureCut) {
    // The inner window follows this one at each draw, so moving or resizing the bar needs no other
    // step.
    bar.SetRectangle(GetRectangle());
    bar.PushOrigin(1);
    bar.PushSize();
    DevPushWorldMatrix(cut, 1);
    DevSetTransform(TransformTexture0, textureCut);
    bar.OnDraw();
    DevSetTransform(TransformTexture0, {});
    DevPopWorldMatrix();
    bar.PopSize();
    bar.PopOrigin();
}

// Texture coordinates come as (u, v, 1): a texture is moved by the third row.

void N5wProgressBar::OnDraw() {
    const float part = std::clamp(value, 0.0f, 1.0f);
    // The shift keeps the left edge in place. With left 0.5, right 0.9 and part 0.25, the
    // coordinates run from 0.5 to 0.6, a quarter of the texture's width.
    DrawBar({{part, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}},
            {{part, 0, 0}, {0, 1, 0}, {textureRectangle.left * (1 - part), 0, 1}, {}});
}

void N5wVerticalProgressBar::OnDraw() {
    const float part = std::clamp(value, 0.0f, 1.0f);
    // Here the lower edge stays: y = 1 maps to 1 and y = 0 to 1 - part, and the texture's bottom
    // coordinate maps to itself.
    DrawBar({{1, 0, 0}, {0, part, 0}, {0, 0, 1}, {0, 1 - part, 0}},
            {{1, 0, 0}, {0, part, 0}, {0, textureRectangle.bottom * (1 - part), 1}, {}});
}
