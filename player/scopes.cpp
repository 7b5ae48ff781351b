/*
 * Decides for each picture where the radar and the target's picture stand, then draws them over
 * the scene. The place from the layout is the starting point, and open drawers, a cockpit or the
 * help for the keys move or hide them.
 */
#include "player/scopes.h"

#include "game/running_game.h"
#include "player/ship_tarn.h"
#include "windows/menu_layout.h"
#include "world/selection.h"

#include <algorithm>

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
Scopes::Places Scopes::FindPlaces() const {
    constexpr float space = 0.01f;
    const bool inCabin = ship.ShowsCabin() && !ship.app.innerObject; // not at a port's guns
    const CabinaBase* const cabin = inCabin ? ship.GetCabin() : nullptr;
    const bool drawers = IsPointing(ship.app) && !(cabin && cabin->ShowsMenu());
    const bool keysStandThere = ship.app.showsHudHelp && (drawers || cabin);
    CabinaBase::ScreenSpot spot = home;
    const float half = home.width / 2;
    if (drawers)
        spot = {0.11f, 0.54f, home.width};
    else if (cabin)
        spot.y = std::min(0.67f, cabin->FindTop(spot.x - half, spot.x + half) - half * ScreenQuads::Aspect);
    Places places;
    if (ship.showsRadar && !drawers && !keysStandThere && !(cabin && cabin->ShowsRadar())) {
        places.radar = spot;
        // The target moves aside towards the middle of the screen: from 0.1 with a width of 0.2 it
        // goes to 0.31.
        spot.x += (home.x < 0.5f ? 1.0f : -1.0f) * (home.width + space);
    }
    places.pad = cabin && !drawers ? cabin->FindOnScreen("Gologramma") : std::nullopt;
    if (GetSelectedWorldObject() && (places.pad || !keysStandThere))
        places.target = places.pad.value_or(spot);
    return places;
}

void Scopes::Draw() {
    // The names are bound by the order of the fields in Places. All three have the same type, so a
    // changed order would still compile.
    const auto& [radarPlace, targetPlace, pad] = FindPlaces();
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    if (radarPlace) {
        radar.Draw(ship, radarPlace->x, radarPlace->y, radarPlace->width);
        DevApplyStagePreset(0);
    }
    if (targetPlace) {
        if (!pad)
            dials.DrawRing(targetPlace->x, targetPlace->y, targetPlace->width * ScreenQuads::Aspect);
        // A place for the target is given only while something is selected, so the pointer can be
        // followed here.
        target.Draw(*GetSelectedWorldObject(), targetPlace->x, targetPlace->y, targetPlace->width);
    }
    DevSetDepthTest(1);
}
