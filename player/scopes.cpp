#include "player/scopes.h"

#include "game/running_game.h"
#include "player/ship_tarn.h"
#include "world/selection.h"

// Cockpits and the drawers have a radar of their own.
void Scopes::Draw() {
    constexpr float width = 0.13f, space = 0.14f;
    const bool inCockpit = ship.ShowsCabin(), drawers = IsPointing(ship.app) && !inCockpit;
    const float y = inCockpit ? 0.62f : drawers ? 0.54f : 0.87f;
    float x = drawers ? 0.11f : 0.08f;
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    if (ship.showsRadar && !inCockpit && !drawers) {
        dials.DrawRadar(x, y, width * ScreenQuads::Aspect);
        x += space;
    }
    if (GetSelectedWorldObject() && !(drawers && ship.app.showsHudHelp)) { // the keys stand there
        dials.DrawRing(x, y, width * ScreenQuads::Aspect);
        target.Draw(*GetSelectedWorldObject(), x, y, width);
    }
    DevSetDepthTest(1);
}
