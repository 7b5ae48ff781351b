#include "app/game_app.h"
#include "engine/render/node.h"
#include "player/ship_tarn.h"
#include "ships/ship_parts.h"
#include "universe/sky.h"

// A further monitor shows what is seen out of that ship.
static bool LooksOutOf(const Ship& ship, const GameApp& app) {
    return app.IsFurtherMonitor() && app.followedObject == &ship && app.playerShip &&
           app.playerShip->IsCockpitView();
}

// A ship is less than a dot from there, but its shots may be near by.
static bool IsOutOfSight() {
    constexpr float sight = 10000; // metres
    N5mMatrix world, view;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    return (world * view).t.Length() > sight;
}

// Far ships are drawn as they stand in the model, without moving its parts.
void Ship::Render(DWORD flags, DrawExtra extra) {
    if (!IsLoaded() || !IsVisible() || LooksOutOf(*this, app))
        return;
    BindModel();
    if (IsOutOfSight())
        return flags & DrawWithCallback ? void() : parts->weapons.DrawAll(flags, extra);
    constexpr double far = 900; // metres from the player
    const DynamicShip* const player = FindPlayerDynamicShip();
    const bool isFar = player && (GetPosition() - player->GetPosition()).Length() > far;
    const bool isSeen = boundModel && !parts->glow.HidesShip();
    if (isSeen && isFar)
        GetActiveModel()->Draw(flags, extra);
    else if (isSeen)
        RenderPosed(flags, extra);
    if (flags & DrawWithCallback)
        return;
    parts->flames.Render();
    parts->hullFire.Render();
    parts->fires.Render();
    parts->glow.Render();
    parts->look.ShowLights();
    parts->weapons.DrawAll(flags, extra);
}

void Ship::RenderPosed(DWORD flags, DrawExtra extra) {
    DamageSystem& damage = parts->damage.system;
    damage.BeginRender();
    parts->look.Pose();
    parts->weapons.BindToModel(boundModel);
    parts->emblems.Prepare();
    ComputerizedShip::Render(flags, extra);
    parts->emblems.Restore();
    parts->weapons.DrawModels();
    damage.UpdateNodePositions();
    parts->look.Unpose();
    damage.EndRender();
}

void Ship::AddFlash(const TVector<double>& place, float strength, int effect) {
    const DynamicShip* const player = FindPlayerDynamicShip();
    if (!app.flares || !player)
        return;
    constexpr float lossPerMetre = 0.0005f;
    constexpr int flame = 2, flash = 3, ofOthers = 5;
    const N5mVector fromPlayer = (place - player->GetPosition()).ToFloat();
    strength -= lossPerMetre * fromPlayer.Length();
    if (!IsPlayer() && (effect == flame || effect == flash))
        effect = ofOthers;
    if (strength > 0)
        app.flares->AddFlare({fromPlayer, strength, effect});
}
