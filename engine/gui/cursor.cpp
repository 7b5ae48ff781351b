#include "engine/gui/cursor.h"

#include "engine/render/state_scope.h"

N5wgCursor::N5wgCursor(IDirect3DTexture9* texture, float width, float height)
    : texture(texture)
    , skin(LoadEffect("N5wCursor")) {
    quad.Fill(N5wMakeQuad({0, width, 0, height}, N5wWholeTexture));
}

void N5wgCursor::Draw(float x, float y) {
    if (!shown)
        return;
    DevApplyStagePreset(0);
    StateScope states;
    states.Clamp(0); // or its left edge would be seen on its right side, too
    N5mMatrix place;
    DevPushWorldMatrix(place.TranslationXYZ(x, y, 0), 0);
    DevSetTexture(texture, 0);
    quad.DrawTriangles(skin.get());
    DevPopWorldMatrix();
}
