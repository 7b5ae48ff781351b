#include "app/game_app.h"
#include "app/net/session.h"
#include "engine/core/quaternion.h"
#include "hudmenus/hud.h"
#include "interiors/interior.h"
#include "interiors/tower_room.h"
#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"
#include "player/ship_tarn.h"
#include "stations/deposit.h"
#include "universe/location.h"
#include "world/location_object.h"
#include "world/selection.h"

#include <algorithm>

// Where the player looks from, and what follows from it.

namespace {

void StandAt(GameApp& game, const TVector<double>& place) {
    game.cameraOrigin = place;
    game.starSystemOrigin = place * 0.001;
}

N5mMatrix Turn(const N5mQuaternion& orientation) {
    N5mMatrix matrix;
    return orientation.ToMatrix(matrix);
}

void LookFromShip(GameApp& game) {
    const ShipTarn& ship = *game.playerShip;
    game.cameraMatrix = ship.GetViewMatrix();
    game.frameMatrix = Turn(ship.GetOrientation());
    game.cockpitMatrix = ship.GetCockpitMatrix();
    game.projectionSourceMatrix = ship.GetProjectionMatrix();
    StandAt(game, ship.GetPosition());
}

void LookFromTower(GameApp& game, const ExternTowerRoom& tower) {
    LookFromShip(game);
    const ScreenView outside = tower.GetOutsideView();
    game.cameraMatrix = outside.view;
    game.projectionSourceMatrix = outside.projection;
}

// A further monitor of the host's ship, turned against the first one.
void LookFromHost(GameApp& game, const StaticObject& host) {
    game.playerShip->SetPosition(host.GetPosition());
    game.playerShip->SetOrientation(host.GetOrientation());
    game.frameMatrix = Turn(host.GetOrientation());
    game.cameraMatrix = game.frameMatrix * game.hostCameraMatrix * game.monitorMatrix;
    game.projectionSourceMatrix = game.hostProjectionSourceMatrix;
    StandAt(game, host.GetPosition());
}

N5mVector EyeBesideShip(const GameApp& game) {
    N5mMatrix inverse;
    return N5mMatrix::Inverse(inverse, game.cameraMatrix).t;
}

// In a pause the player turns the head.
void TurnHead(GameApp& game) {
    if (std::exchange(game.cameraCut, false)) {
        game.pauseEye = EyeBesideShip(game);
        game.pauseAngle = 0;
    }
    const N5mVector& eye = game.pauseEye;
    N5mMatrix turn;
    turn.RotationAxisAt(eye.x, eye.y, eye.z, 0, 1, 0, game.pauseAngle);
    game.cameraMatrix = turn * game.cameraMatrix;
}

} // namespace

bool GameApp::IsFurtherMonitor() const {
    return multiplayerType == MultiMonitor && session && !session->GetServer();
}

void GameApp::UpdateCamera() {
    if (!playerShip)
        return;
    const ExternTowerRoom* tower = GetTowerRoom(innerObject);
    if (tower)
        LookFromTower(*this, *tower);
    else if (IsFurtherMonitor() && followedObject)
        LookFromHost(*this, *followedObject);
    else
        LookFromShip(*this);
    if (paused && !cutScene)
        TurnHead(*this);
}

void GameApp::PlaceEye() {
    N5mVector eye = EyeBesideShip(*this);
    eye.TransformPointSelf(frameMatrix);
    const TVector<double> offset{eye.x, eye.y, eye.z};
    cameraWorldPosition = offset + cameraOrigin;
    cameraSystemPosition = offset * 0.001 + starSystemOrigin;
    N5mMatrix::Inverse(eyeTransform, frameMatrix);
    eyeTransform.MultiplySelf(cameraMatrix);
}

N5mVector GameApp::ToPlayerShipSpace(double x, double y, double z) const {
    const N5mVector offset = (TVector<double>{x, y, z} - playerShip->GetPosition()).ToFloat();
    N5mQuaternion back;
    N5mVector place;
    return playerShip->GetOrientation().Inverse(back).RotateVector(place, offset);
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
    if (distance >= 20 * deposit->GetRadius())
        return;
    SelectWorldObject(deposit->GetDescription());
    if (game.hud && game.hud->menu)
        game.hud->menu->SetSelectedObject(deposit->GetDescription());
}

} // namespace

// The deepest view into the ground shows deposits; whoever switches to it near one gets it selected.
void GameApp::AutoSelectTarget() {
    dmLocationObject* record = playerShip ? playerShip->GetDescription() : nullptr;
    if (!record || !record->HasGeoScanner())
        return;
    const dmLocation* location = starSystem->GetDescription();
    if (location && location->kind != LocationKind::Asteroid && playerShip->altitude < ScannerHeight) {
        record->SetGeoScanner(false);
        return;
    }
    geoViewMode = std::min(geoViewMode, starSystem->DetailLevel(cameraOrigin));
    if (geoViewMode == 3 && std::exchange(geoViewChanged, false))
        SelectNearDeposit(*this);
}
