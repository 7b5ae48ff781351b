/*
 * Draws a node with one effect in place of its materials. For each mesh the drawing calls back:
 * the look is chosen and handed to the effect, then come its passes, then the end. A mesh without
 * a material, or one the choice turns down, gets no passes.
 */
#include "player/light_paint.h"

#include "engine/render/material.h"
#include "platform/clock.h"

#include <cmath>

bool LightPaint::SetLook(N5tNode& mesh, const Look& look) const {
    const N5tMaterial* const material = mesh.GetMaterial();
    if (!material)
        return false;
    const float size = 1 / static_cast<float>(look.cellsInARow);
    const auto column = static_cast<float>(look.cell % look.cellsInARow),
               row = static_cast<float>(look.cell / look.cellsInARow);
    constexpr float linesOnScreen = 60;
    const auto begin = static_cast<float>(std::fmod(ClockSeconds(), 1));
    IDirect3DTexture9* const picture = material->textures[0];
    effect->SetColor("Light", look.colour);
    // Rows count from the top, but this coordinate from the bottom. Cell 10 with 8 in a row is
    // column 2, row 1, which gives 0.25, 0.75 and a size of 0.125.
    effect->SetVector("Cell", {column * size, 1 - (row + 1) * size, size, 0});
    // The halo needs a picture with smaller levels.
    const bool hasHalo = look.halo > 0 && picture && picture->GetLevelCount() > 1;
    effect->SetTechniqueByName(hasHalo ? "Halo" : "Plain");
    effect->SetVector("Lines", {look.lines, linesOnScreen, begin, look.halo});
    effect->SetInt("Behind", look.covers ? D3DBLEND_INVSRCALPHA : D3DBLEND_ONE);
    effect->SetFloat("HasPicture", picture ? 1.0f : 0.0f);
    effect->SetTexture("Picture", picture);
    return true;
}

void LightPaint::Draw(N5tNode& node, const Look& look) const {
    Draw(node, [&look](const N5tNode&, Look& of) {
        of = look;
        return true;
    });
}

void LightPaint::Draw(N5tNode& node, const Choice& choose) const {
    if (!effect)
        return;
    // Kept between the calls for one mesh, so that End follows only a Begin.
    bool isShown = false;
    const DrawCallback draw = [&](N5tNode& mesh, int code, int pass) {
        if (code == 0) {
            Look look;
            isShown = choose(mesh, look) && SetLook(mesh, look);
            return isShown ? static_cast<int>(effect->Begin()) : 0;
        }
        if (code == 2)
            effect->Pass(static_cast<unsigned>(pass));
        else if (isShown)
            effect->End();
        return 0;
    };
    node.Draw(DrawUnculled | DrawWithCallback, &draw);
}
