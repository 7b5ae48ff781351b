/*
 * Sets the camera from the player's ship, a gun post or the host's ship, and keeps the ground view
 * and its scanner within what the place allows. UpdateCamera picks one source and copies its
 * matrices, projection and position into the camera. AutoSelectTarget uses the camera's origin to
 * limit the view mode, and may then select a deposit near the ship.
 */
#include "app/game_app.h"
#include "engine/core/quaternion.h"
#include "interiors/interior.h"
#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"
#include "objects/location.h"
#include "player/gun_post.h"
#include "player/ship_tarn.h"
#include "stations/deposit.h"
#include "world/location_object.h"
#include "world/selection.h"

#include <algorithm>

// Where the player looks from, and what follows from it.

namespace {

// The same place is kept at two scales: 5000 along an axis in origin is 5 in systemOrigin.
void StandAt(GameApp& game, const TVector<double>& place) {
    game.camera.origin = place;
    game.camera.systemOrigin = place * 0.001;
}

N5mMatrix Turn(const N5mQuaternion& orientation) {
    N5mMatrix matrix;
    return orientation.ToMatrix(matrix);
}

void LookFromShip(GameApp& game) {
    const ShipTarn& ship = *game.playerShip;
    game.camera.matrix = ship.GetViewMatrix();
    game.camera.frameMatrix = Turn(ship.GetOrientation());
    game.camera.cockpitMatrix = ship.GetCockpitMatrix();
    game.camera.projectionSource = ship.GetProjectionMatrix();
    StandAt(game, ship.GetPosition());
}

void LookFromTower(GameApp& game, const GunPost& tower) {
    // The ship fills in everything first, and then the post replaces only view and projection;
    // position, frame and cockpit matrix stay the ship's.
    LookFromShip(game);
    const ScreenView outside = tower.GetOutsideView();
    game.camera.matrix = outside.view;
    game.camera.projectionSource = outside.projection;
}

// A further monitor of the host's ship, turned against the first one.
void LookFromHost(GameApp& game, const LiveObject& host) {
    // The player's own ship is moved onto the host, so whatever asks for its position or
    // orientation agrees with the picture.
    game.playerShip->SetPosition(host.GetPosition());
    game.playerShip->SetOrientation(host.GetOrientation());
    game.camera.frameMatrix = Turn(host.GetOrientation());
    game.camera.matrix = game.camera.frameMatrix * game.camera.hostMatrix * game.camera.monitorMatrix;
    game.camera.projectionSource = game.camera.hostProjectionSource;
    StandAt(game, host.GetPosition());
}

} // namespace

void GameApp::UpdateCamera() {
    if (!playerShip)
        return;
    // A gun post goes before the host's view, and the ship's own view is left for all other cases.
    const GunPost* tower = FindGunPost(innerObject);
    if (tower)
        LookFromTower(*this, *tower);
    else if (multiplayer.IsFurtherMonitor() && multiplayer.followedObject)
        LookFromHost(*this, *multiplayer.followedObject);
    else
        LookFromShip(*this);
    // This comes last, since the branches above set the camera's matrix afresh.
    if (paused && !cutScene)
        camera.TurnHead();
}

std::optional<GameScene::FilmPlanes> GameApp::GetFilmPlanes() const {
    if (!playerShip || !playerShip->views.ShowsFilm())
        return {};
    return FilmPlanes{playerShip->views.film.nearPlane, playerShip->views.film.farPlane};
}

// A further monitor shows what is seen out of the host's ship.
bool GameApp::IsSeenFromInside(const LiveObject& ship) const {
    return multiplayer.IsFurtherMonitor() && multiplayer.followedObject == &ship && playerShip &&
           playerShip->IsCockpitView();
}

// ---- The scanner for deposits

namespace {

constexpr float ScannerHeight = 500; // metres; below it no planet can be scanned

void SelectNearDeposit(GameApp& game) {
    const TVector<double> ship = game.playerShip->GetPosition();
    const Deposit* const deposit = FindNearestDeposit(game.starSystem->GetObjects(), ship);
    if (!deposit)
        return;
    const double distance = (deposit->GetPosition() - ship).Length();
    // The reach grows with the deposit: one with a radius of 100 is selected from less than 2000
    // away.
    if (distance >= 20 * deposit->GetRadius())
        return;
    SelectWorldObject(deposit->GetDescription());
}

} // namespace

// The deepest view into the ground shows deposits; whoever switches to it near one gets it selected.
void GameApp::AutoSelectTarget() {
    dmLocationObject* record = playerShip ? playerShip->GetDescription() : nullptr;
    if (!record || !record->HasGeoScanner())
        return;
    const dmLocation* location = starSystem->GetDescription();
    // Below this height the scanner is switched off, except at an asteroid, and the view mode is
    // left as it is.
    if (location && location->kind != LocationKind::Asteroid && playerShip->altitude < ScannerHeight) {
        record->SetGeoScanner(false);
        return;
    }
    // The mode is only ever lowered here: 3 becomes 2 where the location shows two levels, and it
    // doesn't rise again by itself.
    groundView.mode = std::min(groundView.mode, starSystem->DetailLevel(camera.origin));
    // The flag is cleared only in mode 3, so each switch selects at most once, and a deposit the
    // player deselects isn't forced on him again.
    if (groundView.mode == 3 && std::exchange(groundView.changed, false))
        SelectNearDeposit(*this);
}
