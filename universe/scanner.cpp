/*
 * Turns the player's equipment and the chosen mode into one light level, and supplies a shared
 * callback that gives meshes one plain texture.
 */
#include "universe/scanner.h"

#include "effects/drawing.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "world/location_object.h"

float GetScannerLight(const GameScene& game) {
    const dmLocationObject* record = game.GetPlayer() ? game.GetPlayer()->GetDescription() : nullptr;
    if (!record || !record->HasGeoScanner() || game.IsFilmed())
        return 0;
    // Mode 1 gives 0.8, mode 2 gives 0.5 and mode 3 gives 0.2, the last above 0.
    return game.groundView.mode == 0 ? 1 : 0.8f - 0.3f * static_cast<float>(game.groundView.mode - 1);
}

const DrawCallback& FlatMaterialPass() {
    static const DrawCallback pass = [](N5tNode&, int code, int) {
        if (code == 0)
            return 1;
        IDirect3DDevice9& device = *DevGetDevice();
        DevApplyStagePreset(0);
        // Lighting stays on for code 1 alone, which needs nothing further.
        DevSetRenderState(StateLighting, code == 1);
        if (code == 1)
            return 0;
        // Without shaders the fixed pipeline draws, so the stage states below count: the texture's
        // colour, unmixed with light.
        device.SetVertexShader(nullptr);
        device.SetPixelShader(nullptr);
        device.SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
        device.SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TEXTURE);
        device.SetRenderState(D3DRS_ALPHABLENDENABLE, 0);
        DevSetTexture(LoadEffectTexture("Resources\\cpTexture.tga"), 0);
        return 0;
    };
    return pass;
}
