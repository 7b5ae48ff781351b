#include "player/scopes.h"

#include "game/running_game.h"
#include "player/ship_tarn.h"
#include "world/selection.h"

// Drawers have a radar of their own, and so have some cockpits.
void Scopes::Draw() {
    constexpr float width = 0.13f, space = 0.14f;
    const CabinaBase* const cabin = ship.ShowsCabin() ? ship.GetCabin() : nullptr;
    const bool drawers = IsPointing(ship.app) && !cabin;
    CabinaBase::ScreenSpot spot{drawers ? 0.11f : 0.08f, cabin ? 0.62f : drawers ? 0.54f : 0.87f, width};
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    if (ship.showsRadar && !drawers && !(cabin && cabin->ShowsRadar())) {
        radar.Draw(ship, spot.x, spot.y, width);
        DevApplyStagePreset(0);
        spot.x += space;
    }
    const auto pad = cabin ? cabin->FindOnScreen("Gologramma") : std::nullopt;
    if (GetSelectedWorldObject() && !(drawers && ship.app.showsHudHelp)) { // the keys stand there
        if (pad)
            spot = *pad;
        else
            dials.DrawRing(spot.x, spot.y, width * ScreenQuads::Aspect);
        target.Draw(*GetSelectedWorldObject(), spot.x, spot.y, spot.width);
    }
    DevSetDepthTest(1);
}
