#include "player/scopes.h"

#include "game/running_game.h"
#include "player/ship_tarn.h"
#include "windows/menu_layout.h"
#include "world/selection.h"

static CabinaBase::ScreenSpot ReadHome() {
    const N5wRectangle place = MenuLayout("sight", HudMenuFile, MenuLayout::LikeOurOwn).GetSides("radar_");
    return {(place.left + place.right) / 2 / SightScreen.x, (place.top + place.bottom) / 2 / SightScreen.y,
            place.Width() / SightScreen.x};
}

Scopes::Scopes(const ShipTarn& ship)
    : ship(ship)
    , home(ReadHome())
    , dials(ship)
    , target(ship) {}

// Drawers have a radar of their own, and so have some cockpits.
void Scopes::Draw() {
    constexpr float space = 0.01f;
    const CabinaBase* const cabin = ship.ShowsCabin() ? ship.GetCabin() : nullptr;
    const bool drawers = IsPointing(ship.app) && !cabin;
    const bool keysStandThere = ship.app.showsHudHelp && (drawers || cabin);
    CabinaBase::ScreenSpot spot = home;
    if (cabin)
        spot.y = 0.67f;
    else if (drawers)
        spot = {0.11f, 0.54f, home.width};
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    if (ship.showsRadar && !drawers && !keysStandThere && !(cabin && cabin->ShowsRadar())) {
        radar.Draw(ship, spot.x, spot.y, home.width);
        DevApplyStagePreset(0);
        spot.x += (home.x < 0.5f ? 1.0f : -1.0f) * (home.width + space);
    }
    const auto pad = cabin ? cabin->FindOnScreen("Gologramma") : std::nullopt;
    if (GetSelectedWorldObject() && (pad || !keysStandThere)) {
        if (pad)
            spot = *pad;
        else
            dials.DrawRing(spot.x, spot.y, home.width * ScreenQuads::Aspect);
        target.Draw(*GetSelectedWorldObject(), spot.x, spot.y, spot.width);
    }
    DevSetDepthTest(1);
}
