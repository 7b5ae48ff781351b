/*
 * Draws a ship from the hull outwards: the model first, posed or plain by distance, then flames,
 * fires, glow and lights over it. Moving parts are posed only for the time of drawing, and whoever
 * poses them unposes them again. The small methods at the end pass values on to the ship's parts.
 */
#include "engine/render/node.h"
#include "objects/draw_in_air.h"
#include "objects/game_scene.h"
#include "objects/seen_distance.h"
#include "ships/ship_parts.h"

// Far ships are drawn simply, without moving parts.
void Ship::Render(DWORD flags, DrawExtra extra) {
    if (!IsLoaded() || !IsVisible() || game.IsSeenFromInside(*this))
        return;
    RenderHull(flags, extra);
    if (!(flags & DrawWithCallback))
        parts->weapons.DrawAll(flags, extra);
}

void Ship::RenderHull(DWORD flags, DrawExtra extra) {
    BindModel();
    const float distance = FindSeenDistance();
    // The limit grows with the ship: at a radius of 20 m it is 20 km. Flames, glow and lights are
    // left out too.
    if (distance > 1000 * GetRadius()) // a dot
        return;
    const float far = parts->damage.system.IsAnyDestroyed() ? 900 : 450; // metres. A wing may be missing
    const bool isSeen = boundModel && !parts->glow.HidesShip(), isNear = isSeen && distance <= far;
    if (isSeen && !isNear)
        DrawInAir(*this, *GetActiveModel(), flags, extra);
    else if (isSeen)
        RenderPosed(flags, extra);
    if (flags & DrawWithCallback)
        return;
    // RenderPosed has already undone its own pose, so the parts are posed a second time for the
    // effects.
    if (isNear)
        parts->look.Pose(); // nozzles and lamps go with what they stand on
    parts->flames.Render();
    parts->hullFire.Render();
    parts->fires.Render();
    parts->glow.Render();
    parts->look.ShowLights();
    if (isNear)
        parts->look.Unpose();
}

// What is begun here is ended in reverse order. The node positions are taken before Unpose, while
// the moving parts still stand as they were drawn.
void Ship::RenderPosed(DWORD flags, DrawExtra extra) {
    DamageSystem& damage = parts->damage.system;
    damage.BeginRender();
    parts->look.Pose();
    parts->weapons.BindToModel(boundModel);
    parts->emblems.Prepare();
    ComputerizedShip::Render(flags, extra);
    parts->emblems.Restore();
    if (!(flags & DrawWithCallback))
        parts->weapons.DrawModels();
    damage.UpdateNodePositions();
    parts->look.Unpose();
    damage.EndRender();
}

void Ship::RenderGlow() { parts->glow.Render(); }
void Ship::RenderDistortion() {
    if (!boundModel)
        return;
    parts->look.Pose();
    parts->flames.RenderDistortion();
    parts->look.Unpose();
}

// ---- What others want to have shown

void Ship::ShowPull(float strength, const N5mVector& direction) { parts->glow.ShowPull(strength, direction); }

float Ship::GetShieldGlow() const { return parts->glow.GetHit(); }
void Ship::SetShieldGlow(float light) { parts->glow.SetHit(light); }

bool Ship::IsHullBurning() const { return parts->hullFire.IsBurning(); }
void Ship::SetHullBurning(bool on) {
    if (on)
        parts->hullFire.Ignite();
    else
        parts->hullFire.PutOut();
}

float Ship::GetFakeFire() const { return parts->hullFire.fake; }
// Sets the strength alone; it neither ignites the fire nor puts it out.
void Ship::SetFakeFire(float strength) { parts->hullFire.fake = strength; }
