/*
 * Draws what the player sees from his ship in separate passes: the hull or only its glow and
 * shots, the inside of a cabin or tower, and the HUD with sights and scopes. What a pass shows
 * hangs on shared state such as destroyed, the film, observerType, the orbit view and
 * app.innerObject. The tower model and the scopes are made at first use and kept.
 */
#include "effects/drawing.h"
#include "engine/render/device.h"
#include "engine/render/scene.h"
#include "game/hud.h"
#include "game/running_game.h"
#include "objects/scenario.h"
#include "player/board_light.h"
#include "player/gun_post.h"
#include "player/scopes.h"
#include "player/ship_tarn.h"
#include "weaponry/weapons.h"

#include <memory>

// What is seen out of the player's ship, and of it.

void ShipTarn::RenderCockpit(const N5mMatrix& matrix) {
    const WorldPlace placed(matrix);
    if (destroyed)
        return GetWeapons().DrawAll(0, {}); // what is under way flies on
    // Comes after the test for a wreck, so the shots of a destroyed ship are drawn even when it is
    // not visible.
    if (!IsVisible())
        return;
    if (views.ShowsFilm())
        return Render(0, {});      // wherever he sits
    if (observerType == FromTower) // the hull is before his eyes
        return GetWeapons().DrawAll(0, {});
    if (observerType == FromShip && IsCockpitView()) { // he sees what is around his hull, not the hull
        RenderGlow();
        GetWeapons().DrawAll(0, {});
    } else {
        Render(0, {});
    }
}

bool ShipTarn::IsInside() const {
    return !destroyed && IsVisible() && !views.ShowsFilm() && (ShowsCabin() || observerType == FromTower);
}

void ShipTarn::CoverInside() {
    const WorldPlace placed({});
    if (ShowsCabin())
        cabin->Cover();
}

void ShipTarn::RenderInside() {
    const WorldPlace placed({});
    if (ShowsCabin())
        return cabin->Draw();
    // RenderCockpit leaves the hull out for whoever sits in a tower, so it is drawn in this pass,
    // before the tower's own inside.
    if (IsLoaded())
        RenderHull(0, {});
    DrawTowerInside();
}

// It stands before the eye, wherever the barrel points.
void ShipTarn::DrawTowerInside() {
    if (!towerInside)
        towerInside = std::make_unique<N5tScene>("Models\\Towers\\ShipTower\\tower_inside.n5t", 0);
    // Without a root there is nothing to draw. The scene object is kept even then, so the file is
    // not tried again in the next frame.
    if (!towerInside->firstRoot)
        return;
    const BoardLight light;
    N5mMatrix eye;
    DevPushWorldMatrix(N5mMatrix::Inverse(eye, GetViewMatrix()), 1);
    DevSetDepthTest(1);
    towerInside->firstRoot->Draw(DrawUnculled);
    DevPopWorldMatrix();
}

void ShipTarn::RenderOverlay() {
    if (destroyed || views.ShowsFilm() || !app.hud)
        return;
    HUD& hud = *app.hud;
    if (!views.IsOrbit() && !app.innerObject)
        hud.Draw(HUD::Steering);
    hud.Draw(HUD::Arrows);
    const bool inTower = FindGunPost(app.innerObject);
    if (!app.innerObject || inTower)
        hud.Draw(HUD::Squares);
    if (!inTower)
        DrawTowerHud();
    // In a gun post the scopes show even in the orbit view; elsewhere only from the seat and
    // outside that view. FindScopes tests the same, so change both together.
    if ((views.IsOrbit() || app.innerObject) && !inTower)
        return;
    if (!scopes)
        scopes = std::make_unique<Scopes>(*this);
    scopes->Draw();
}

std::vector<CabinaBase::ScreenSpot> ShipTarn::FindScopes() const {
    std::vector<CabinaBase::ScreenSpot> found;
    // The scopes are made by RenderOverlay, so until it has got that far the list is empty.
    if (scopes && (app.innerObject ? FindGunPost(app.innerObject) != nullptr : !views.IsOrbit()))
        for (const auto& [radar, target, pad] = scopes->FindPlaces();
             const Scopes::Spot& spot : {radar, target})
            if (spot)
                found.push_back(*spot);
    return found;
}

// A ship that he has left shows him nothing.
FilmView* ShipTarn::GetFilmView() { return app.GetPlayer() == this ? &views : nullptr; }

ScreenView ShipTarn::GetScreenView() const {
    const GunPost* const tower = FindGunPost(app.innerObject);
    return tower ? tower->GetOutsideView() : ScreenView{GetViewMatrix(), GetProjectionMatrix()};
}

// Whoever looks elsewhere sees what is there, or the keys.
void ShipTarn::DrawTowerHud() {
    if (app.hud && (FindGunPost(app.innerObject) || views.IsLookingAhead() || app.showsHudHelp))
        app.hud->DrawSight(*this);
}

void ShipTarn::DrawPager() {
    if (app.IsPaused())
        return;
    if (app.scenario)
        app.scenario->pager.Draw();
    if (app.hud)
        app.hud->DrawCall();
}
