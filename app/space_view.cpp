/*
 * Draws one frame of space in layers, from the farthest to the nearest. DrawSpace fixes the order:
 * sky, sun and star system first, then the scene near the ship with a projection chosen by height,
 * then the player's ship, effects and cabin, and after the bloom a second pass of what lies near.
 * The steps share the Frame: BeginNearScene writes its projection, and ChooseProjection its
 * isByLens, which later steps rely on, so none of them may move before it. Whether the cabin and
 * the ship are drawn is decided in one place, ShowsPlayersShip, so that covering, drawing and
 * straightening agree.
 */
#include "app/frame.h"

#include "effects/effect_haze.h"
#include "effects/environment_cube_map.h"
#include "effects/near_far_split.h"
#include "effects/screen_effect.h"
#include "effects/smoke_veil.h"
#include "engine/render/scene_lights.h"
#include "objects/artificial_object_list.h"
#include "objects/scenario.h"
#include "objects/scene_light.h"
#include "objects/ship_passes.h"
#include "platform/draws.h"
#include "ships/ship.h"
#include "universe/sky.h"
#include "world/location.h"

// What is seen of space and of planets, from the sky to the cabin round the player.

namespace {

constexpr double Aspect = 4. / 3;  // of the picture, whatever the screen's
constexpr unsigned NearTasks = 16; // the mask of tasks that draw near the ship

// ---- The sky and the star system, as seen from far away

void RefreshNextFace(Frame& frame) {
    // One part at ticks 0, 5, 10 and so on spreads the cost over many frames; while the game is
    // paused the surroundings stay as they are.
    if (frame.game.clock.ticks % 5 == 0 && !frame.game.IsPaused())
        frame.game.RenderNextEnvironmentPart();
}

N5mMatrix Perspective(const Frame& frame, double nearPlane, double farPlane) {
    N5mMatrix projection;
    return N5mMatrix::PerspectiveFov(projection, frame.game.camera.fieldOfView, Aspect, nearPlane, farPlane);
}

void DrawSky(Frame& frame) {
    if (frame.game.deepSpace && !frame.location.HidesSky())
        frame.game.deepSpace->Render(frame.game.camera.eyeTransform, Perspective(frame, 1, 1000),
                                     static_cast<float>(frame.game.light.sunGlare));
}

// The camera is brought up to date before the eye is placed from it, and both before anything is
// drawn. The sun's own light burns only for the far scene: BeginNearScene puts it out again.
void PlaceCameraAndLights(Frame& frame) {
    frame.game.UpdateLight();
    frame.game.UpdateCamera();
    frame.game.camera.PlaceEye();
    frame.game.light.SetDirections({});
    if (frame.game.sun)
        frame.game.sun->EnableLight();
}

void DrawSunDisc(Frame& frame) {
    const N5mMatrix projection = Perspective(frame, 1, 1000);
    if (frame.game.sun && frame.ShowsSun())
        frame.game.sun->Render(frame.game.camera.eyeTransform, projection);
    // About 0.0059: with a glare of 0.005 the stars are left out, with 0.01 they are drawn.
    constexpr double leastSeen = 1.5 / 255; // of a light
    const bool hasStars = !frame.location.HidesSky() && frame.game.light.sunGlare > leastSeen;
    if (frame.game.flares)
        frame.game.flares->SetCamera(frame.game.camera.eyeTransform, projection, hasStars);
}

TarnLocation::View ViewOfSystem(const Frame& frame) {
    return {frame.game.camera.systemPosition, frame.game.camera.eyeTransform,
            frame.game.camera.fieldOfView,    Aspect,
            TarnLocation::View::Everything,   frame.ShowsSun()};
}

void DrawSolidBodies(Frame& frame) { frame.location.PreRender(ViewOfSystem(frame)); }

void DrawStarSystem(Frame& frame) {
    frame.location.Render(ViewOfSystem(frame));
    frame.game.UpdateCamera();
}

// ---- Near the ship. Its scene has depths of its own.

// The sun and the stars are held against those until now first.
void BeginNewDepths(Frame& frame) {
    // The order matters: once the depths are cleared, nothing drawn earlier could hide the sun or
    // its flares any more.
    frame.location.DrawSunAndFlares(frame.ShowsSun());
    DevClear(ClearDepth, Black);
}

bool IsAsteroidField(const Frame& frame) {
    const dmLocation* description = frame.location.GetDescription();
    return description && description->kind == LocationKind::Asteroid;
}

// Ground, asteroids and stations cover what is near, too: close to them it shares their depths.
N5mMatrix ChooseProjection(Frame& frame) {
    // Has three outcomes. High up, the depths are cleared and the camera's own lens is used.
    // Between LowHeight and HighHeight they are cleared as well, but the planes are blended.
    // Otherwise the near scene keeps the depths of the star system and must use the same planes as
    // it. Since it may draw and clear, it may be called only once in a frame.
    const bool paused = frame.game.IsPaused();
    const bool cockpit = frame.ship && frame.ship->IsCockpitView();
    // In the cockpit LowHeight is enough, paused or not; from outside it takes HighHeight and a
    // running game.
    const bool high = cockpit ? frame.altitude > LowHeight : frame.altitude > HighHeight && !paused;
    const TarnLocation::ClipPlanes planes =
        paused && !frame.tower ? frame.location.GetViewClipPlanes() : frame.location.GetFlightClipPlanes();
    if (high && !frame.game.IsCutScene() && planes.nearPlane > TarnLocation::ClipPlanes::BeforeShips) {
        BeginNewDepths(frame);
        frame.isByLens = true;
        return frame.game.camera.projectionSource;
    }

    // Both ends are excluded, which keeps t below strictly between 0 and 1.
    const bool between = frame.altitude > LowHeight && frame.altitude < HighHeight;
    if (!between || paused || IsAsteroidField(frame))
        return Perspective(frame, planes.nearPlane, planes.farPlane);

    BeginNewDepths(frame);
    // Near LowHeight the planes approach 1 and 6000, near HighHeight those of the location, so
    // nothing jumps on the way up. Halfway, with location planes of 3 and 10000, they are 0.5 * 1
    // + 0.5 * 3 = 2 and 0.5 * 6000 + 0.5 * 10000 = 8000.
    const double t = (frame.altitude - LowHeight) / (HighHeight - LowHeight);
    return Perspective(frame, (1 - t) * 1 + t * planes.nearPlane, (1 - t) * 6000 + t * planes.farPlane);
}

ShipView ViewFromShip(const Frame& frame) {
    return {frame.game.camera.worldPosition, frame.game.camera.origin, frame.game.camera.frameMatrix};
}

void BeginNearScene(Frame& frame) {
    // Chosen before the sun's light goes out, as the choice may still draw the sun and its flares.
    frame.projection = ChooseProjection(frame);
    if (frame.game.sun)
        frame.game.sun->DisableLight();

    DevApplyStagePreset(0);
    DevSetDepthTest(1);
    DevSetTransform(TransformProjection, frame.projection, 1);
    DevSetTransform(TransformView, frame.game.camera.matrix);
}

void LightNearScene(Frame& frame) {
    N5mMatrix fromLocation;
    // The frame matrix places the near scene in the location; its inverse turns the directions of
    // light the other way, into the axes in which the ships are drawn.
    frame.game.light.SetDirections(N5mMatrix::Inverse(fromLocation, frame.game.camera.frameMatrix));
}

// Each call needs its EndMark: what is drawn between the two is marked in the stencil for the HUD.
// Without a HUD both do nothing.
void BeginMark(Frame& frame) {
    if (frame.game.hud)
        frame.game.hud->BeginStencilMark();
}
void EndMark(Frame& frame) {
    if (frame.game.hud)
        frame.game.hud->EndStencilMark();
}

// Called twice in a frame, with effects before the bloom and without them after it.
void DrawNearShips(Frame& frame, bool withEffects) {
    BeginMark(frame);
    frame.game.RenderShipsForPass(1, ViewFromShip(frame), withEffects, 0, {});
    EndMark(frame);
    frame.game.RenderShipStencilForPass(1, ViewFromShip(frame));
}

double GetNearRadius(const Frame& frame) {
    // Grows with the camera's distance from the origin of the near scene: 50 away gives 50 * 6 +
    // 250 = 550, and at the origin itself 250 remain.
    return (frame.game.camera.worldPosition - frame.game.camera.origin).Length() * 6 + 250;
}

bool SitsInCockpit(const Frame& frame) {
    return frame.ship && frame.ship->observerType == ShipTarn::FromShip && frame.ship->IsCockpitView();
}

void DrawNearEffects(Frame& frame) {
    // Set before the tasks run, with the radius that DrawNearObjects uses, so that both draw the
    // line between near and far at the same distance.
    nearFarSplit = {static_cast<float>(GetNearRadius(frame)), true};
    frame.game.RenderTasks(frame.game.camera.matrix, frame.projection, 0, NearTasks);
}

void DrawNearObjects(Frame& frame) {
    ArtificialObjectList* objects = frame.location.GetObjects();
    if (!objects)
        return;
    const ArtificialObjectList::View view{frame.game.camera.origin, frame.game.camera.frameMatrix,
                                          ArtificialObjectList::GroundObjects};
    const ArtificialObjectList::Sphere near{frame.game.camera.worldPosition, GetNearRadius(frame), true};
    BeginMark(frame);
    objects->RenderInSphere(view, near, 0, {});
    EndMark(frame);
    objects->RenderEffectsInSphere(view, near);
}

// On a port's deck, too.
bool ShowsPlayersShip(const Frame& frame) {
    // Never during a film; on a further monitor only when the observer looks from the ship.
    return frame.ship && !frame.game.film.active &&
           (!frame.furtherMonitor || frame.ship->observerType == ShipTarn::FromShip);
}

void DrawPlayersShip(Frame& frame) {
    if (!ShowsPlayersShip(frame))
        return;
    // From the tower the whole ship is drawn from outside. A destroyed ship takes the other branch
    // even then.
    if (frame.tower && !frame.ship->destroyed) // whatever he saw before he climbed up
        frame.ship->Render(0, {});
    else
        frame.ship->RenderCockpit({});
    frame.ship->UpdateCannonNodes();
}

bool IsPlayerInside(const Frame& frame) {
    return ShowsPlayersShip(frame) && !frame.tower && frame.ship->IsInside();
}

// What is around the player is nearer than the ground's depths begin: a small part of them is left for it.
constexpr float InnerDepths = 0.01f;

// Depth is z.z + t.z / distance, so scaling both terms scales the depth itself: 0.9 becomes 0.009,
// and the whole cabin fits between 0 and 0.01. With the camera's own lens the depths were cleared
// before the near scene, and the lens stays as it is.
N5mMatrix GetInnerLens(const Frame& frame) {
    N5mMatrix lens = frame.game.camera.projectionSource;
    if (!frame.isByLens) {
        lens.z.z *= InnerDepths;
        lens.t.z *= InnerDepths;
    }
    return lens;
}

// Before what is outside. Some of that clears all depths, and hides nothing of his cabin then.
void CoverAroundPlayer(Frame& frame) {
    if (!IsPlayerInside(frame))
        return;
    N5mMatrix lens = frame.game.camera.projectionSource;
    // With no t.z the distance drops out, and each point of the cover gets the depth 0.01. That is
    // where GetInnerLens ends, so the cabin drawn later still passes in front, while the ground
    // behind it does not.
    lens.z.z = InnerDepths; // behind all of the cabin
    lens.t.z = 0;
    DevSetTransform(TransformView, frame.game.camera.matrix);
    DevSetTransform(TransformProjection, lens, 1);
    frame.ship->CoverInside();
}

void DrawAroundPlayer(Frame& frame) {
    if (!IsPlayerInside(frame))
        return;
    // By lens, BeginNearScene has already set this very projection.
    if (!frame.isByLens)
        DevSetTransform(TransformProjection, GetInnerLens(frame), 1);
    frame.ship->RenderInside();
}

// The wave of an explosion far away bends neither his cabin nor his ship.
void StraightenPlayer(Frame& frame) {
    if (!frame.hasEffect || !ShowsPlayersShip(frame) || frame.tower || frame.ship->destroyed)
        return;
    const bool isInside = frame.ship->IsInside();
    if (!isInside && SitsInCockpit(frame))
        return; // nothing of it is seen
    // It has to be the lens the ship was drawn with, or the depth computed below would not match
    // the picture.
    const N5mMatrix lens = isInside ? GetInnerLens(frame) : frame.projection;
    const double away = (frame.game.camera.worldPosition - frame.ship->GetPosition()).Length();
    // The depth of the ship's far side, seen from the camera. With z.z = 1.001, t.z = -1.001, a
    // distance of 8 and a radius of 2 it is 1.001 - 1.001 / 10, about 0.901.
    frame.game.screenEffect->Straighten(lens.z.z + lens.t.z / float(away + frame.ship->GetRadius()));
}

void DrawDistortion(Frame& frame) {
    if (!frame.hasEffect || frame.game.film.active || frame.furtherMonitor || !frame.ship ||
        frame.ship->destroyed || !frame.ship->IsLoaded() || !frame.ship->IsVisible() || frame.tower)
        return;
    if (SitsInCockpit(frame))
        return; // its engines are behind the player
    // Lasts to the end of the function, so the ship's distortion is drawn within it; the tests
    // above come first so that it is not opened for nothing.
    const DistortionScope scope(*frame.game.screenEffect);
    DevSetTransform(TransformWorld, {});
    DevSetTransform(TransformView, frame.game.camera.matrix);
    DevSetTransform(TransformProjection, frame.projection, 1);
    frame.ship->RenderDistortion();
}

void FinishFlares(Frame& frame) {
    // Takes the projection of the near scene, so it can run only after BeginNearScene has chosen
    // one.
    if (frame.game.flares)
        frame.game.flares->Finish(frame.projection);
}

void DrawGlare(Frame& frame) {
    GameApp& game = frame.game;
    if (game.sun && frame.ShowsSun() && game.details.IsEnabled(Details::Flares))
        game.sun->RenderGlare(1);
    if (game.flares)
        game.flares->Render(game.camera.eyeTransform, Perspective(frame, 1, 1000),
                            static_cast<float>(game.light.sunGlare));
}

} // namespace

// The order of the calls is the layering itself. The veil lives until the function returns and so
// spans both passes.
void DrawSpace(Frame& frame) {
    RefreshNextFace(frame);
    BeginCapture(frame);
    ReflectSurroundings(frame);
    const SmokeVeil veil;
    ClearPicture();

    PlaceCameraAndLights(frame);
    CoverAroundPlayer(frame);
    DrawSolidBodies(frame); // the sky is drawn only where it is seen
    DrawSky(frame);
    DrawSunDisc(frame);
    DrawStarSystem(frame);

    BeginNearScene(frame);
    LightNearScene(frame);
    DrawNearShips(frame, true);
    DrawNearObjects(frame);
    DrawPlayersShip(frame);
    DrawNearEffects(frame);
    DrawAroundPlayer(frame);

    StraightenPlayer(frame);
    DrawDistortion(frame);
    FinishFlares(frame);
    EndCaptureWithBloom(frame);
    StartDraws(*DevGetDevice()); // meanwhile the instruments are made ready

    LightNearScene(frame);
    // Remembered to learn whether the second pass draws anything: if the count is unchanged, the
    // flares finished before still hold and are not done again.
    const DWORD drawn = DevGetPrimitiveCount();
    DrawNearShips(frame, false);
    // The near objects are repeated only for the view from the tower.
    if (frame.tower)
        DrawNearObjects(frame);
    if (DevGetPrimitiveCount() != drawn) // they hide some more
        FinishFlares(frame);
    effectHaze = {}; // rooms have a light of their own
    DrawGlare(frame);
    DrawBars(frame);
    // The first argument is the switch, the second the light: light 1 goes out, so what is drawn
    // after this does not inherit it.
    SetLightEnabled(0, 1);
}
