/*
 * Works out from where and in which direction the player sees, and gives the view and projection
 * matrices for it. Look takes in the steering of head, orbit and wreck camera, Settle eases the
 * outside camera towards its wanted place and lets sway and shaking fade, and FollowSpeed widens
 * the chase view. The matrix functions only read what these steps have stored, and the view matrix
 * starts from the ship's own frame, not from the world's. Changes of view inside the ship go
 * through Enter, which looks at the behaviour, so that has to be set before. A film overrides
 * every other view until EndFilm brings back the earlier one.
 */
#include "player/views.h"

#include "engine/core/ini_cache.h"
#include "engine/core/random.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "objects/location.h"
#include "objects/object_animation.h"
#include "objects/physics/body_frame.h"
#include "player/on_board_computer.h"
#include "player/ship_tarn.h"
#include "ships/cannon.h"
#include "stations/weapon_tower.h"
#include "weaponry/weapons.h"
#include "world/location_object.h"
#include "world/tower_info.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float HalfTurn = std::numbers::pi_v<float>;
// In radians: the head turns up to 90 degrees to either side and 30 up or down.
constexpr float HeadYawLimit = HalfTurn / 2, HeadPitchLimit = HalfTurn / 6;
constexpr float FarPlane = 6000;
constexpr float FieldOfView = 60 * HalfTurn / 180, MonitorFieldOfView = 40 * HalfTurn / 180;

// As the ship files have meant their degrees from the beginning.
float FromDegrees(float degrees) { return degrees * 0.017444445f; }

const char* NameObserver(int observer) {
    return observer == ShipTarn::FromShip    ? "Ship"
           : observer == ShipTarn::FromTower ? "Tower"
                                             : "ExternTower";
}

// Products of these matrices read from left to right: the leftmost one acts on a point first.
N5mMatrix AboutX(float angle) { return N5mMatrix().RotationX(angle); }
N5mMatrix AboutY(float angle) { return N5mMatrix().RotationY(angle); }
N5mMatrix AboutZ(float angle) { return N5mMatrix().RotationZ(angle); }
N5mMatrix Move(const N5mVector& by) { return N5mMatrix().Translation(by); }

// What is left after a time of something that shrinks to `part` in each hundredth of a second.
float Remaining(float part, float time) { return std::pow(part, 100 * time); }

// Null unless the object is a weapon tower whose type lists at least one seat. LookFromTower
// relies on this when it takes the first entry, so its tower must have passed here.
const dmWeaponTowerInfo* GetPost(const LiveObject& object) {
    const dmLocationObject* const record =
        dynamic_cast<const WeaponTower*>(&object) ? object.GetDescription() : nullptr;
    const auto* const type = record ? dynamic_cast<const dmWeaponTowerInfo*>(record->typeRecord) : nullptr;
    return type && !type->Towers.IsEmpty() ? type : nullptr;
}

// The nearest tower of a deposit in which somebody can sit.
const LiveObject* FindTowerOutside(const ShipTarn& ship) {
    const LiveObject* nearest = nullptr;
    double least = 0;
    for (const LiveObject* object : AllCollection<LiveObject>::Array) {
        const double away = (object->GetPosition() - ship.GetPosition()).LengthSquared();
        // The cheap comparison of distances comes first, so the casts in GetPost run only for
        // objects that could win. The initial 0 in least means nothing until there is a nearest
        // one.
        if ((nearest && away >= least) || !GetPost(*object))
            continue;
        nearest = object;
        least = away;
    }
    return nearest;
}

// Towers have Z up and look along -Y.
N5mMatrix LookFromTower(const LiveObject& tower, const ShipTarn& ship, float yaw, float pitch) {
    const N5mVector seat = ToWorld(tower.GetOrientation(), GetPost(tower)->Towers[0].Position);
    // The positions are subtracted as doubles and only the small difference becomes float, which
    // keeps precision far from the world's origin.
    const N5mVector place = (tower.GetPosition() - ship.GetPosition()).ToFloat() + seat;
    N5mMatrix fromShip, fromTower;
    ship.GetOrientation().ToMatrix(fromShip);
    tower.GetOrientation().ToMatrix(fromTower);
    // A point goes from the ship's axes to the world's, then to the seat, then to the tower's
    // axes. The quarter turn about X maps Z to Y and -Y to Z, so the tower's up and ahead become
    // those of the camera.
    return fromShip * Move(-place) * Inverse(fromTower) * AboutX(-HalfTurn / 2) * AboutY(yaw) * AboutX(pitch);
}

N5mVector RandomDirection() {
    const auto random = [] { return 2 * RandomFraction() - 1; };
    N5mVector direction;
    // Vectors near zero length are drawn again, since normalising them would give no usable
    // direction.
    do
        direction = {random(), random(), random()};
    while (direction.LengthSquared() < 0.001f);
    return N5mVector::Normalize(direction, direction);
}

} // namespace

void Views::Load(std::string_view shipFile) {
    const auto read = [&](const char* key, float value) {
        IniGetFloat(value, shipFile, "Camera", key);
        return value;
    };
    const float radius = read("Radius", 45.3f);
    float angle = 0.111f;
    // The default is already in radians; only a value from the file is in degrees and gets
    // converted.
    if (IniGetFloat(angle, shipFile, "Camera", "PositionAngle"))
        angle = FromDegrees(angle);
    // Radius and angle are split into a way back and a height. With the defaults, 45.3 at 0.111
    // radians gives about 45.0 back and 5.0 up. The max below keeps a rounding error from reaching
    // the square root as a negative number.
    outside.baseDistance = distance = std::cos(angle) * radius;
    outside.height = std::sqrt(std::max(radius * radius - distance * distance, 0.0f));
    outside.spaceAngle = FromDegrees(read("SpaceAngleRotCam", 0));
    outside.landAngle = FromDegrees(read("LandAngleRotCam", 0));
    if (float land = 0; IniGetFloat(land, shipFile, "Camera", "LandAngleRotPos"))
        outside.landAnglePosition = land - 0.111f;
    outside.startHeight = read("CameraStartHeight", outside.startHeight);
    outside.endHeight = read("CameraEndHeight", outside.endHeight);
    outside.deviation = read("DeviationCoeff", outside.deviation);
    outside.slaking = read("SlakingCoeff", outside.slaking);
}

bool Views::IsOrbit() const {
    return ship.observerType == ShipTarn::FromShip && ship.viewMode == ShipTarn::OutsideView &&
           (ship.behaviour == HorizonOrbit || ship.behaviour == ShipOrbit);
}

bool Views::IsInCockpit() const { return ship.observerType == ShipTarn::FromShip && ship.IsCockpitView(); }

bool Views::MayTurnHead() const {
    return IsInCockpit() || (ship.observerType == ShipTarn::FromShip && ship.behaviour == Chase);
}

bool Views::IsLookingAhead() const {
    constexpr float tolerance = 0.05f;
    // A view in which the head cannot turn counts as looking ahead, except the orbits. The
    // tolerance, about 3 degrees, is needed because the returning head only approaches zero.
    return !IsOrbit() &&
           (!MayTurnHead() || (std::abs(headYaw) <= tolerance && std::abs(headPitch) <= tolerance));
}

// ---- Steps of a frame

void Views::Look(float time) {
    FollowFilm();
    if (ship.observerType == ShipTarn::FromExternTower && !FindTowerOutside(ship))
        ship.LeaveTower(); // it is gone
    // Steering cancels a request to centre, and must do so before the orbit and the head read that
    // flag below.
    if (observePitch != 0 || observeYaw != 0)
        observeCentre = false;
    if (wreckCamera)
        wreckCamera->Rotate(N5mVector{static_cast<float>(observeYaw), static_cast<float>(observePitch), 0} *
                            time);
    if (IsOrbit()) {
        // In an orbit, centring jumps to zero at once, while the head glides back in TurnHead.
        orbitPitch = observeCentre ? 0 : WrapAngle(orbitPitch + static_cast<float>(observePitch) * time);
        orbitYaw = observeCentre ? 0 : WrapAngle(orbitYaw + static_cast<float>(observeYaw) * time);
    }
    TurnHead(time);
}

// It stays where it was turned until he steers again, fires or looks from elsewhere: there is neither a sight
// nor a gun at the side.
void Views::TurnHead(float time) {
    const bool steers = ship.IsSteeredByMouse(), steersAgain = steers && !mouseSteered;
    mouseSteered = steers;
    if (!MayTurnHead()) {
        headYaw = headPitch = 0;
        return;
    }
    // Turning the head wins over the reasons to return. With neither, the flag keeps its value, so
    // a return once begun goes on by itself.
    if (observePitch != 0 || observeYaw != 0)
        headReturns = false;
    else if (steersAgain || observeCentre || ship.triggers.IsHeld())
        headReturns = true;
    constexpr float speed = 2.5f;
    // A twentieth of the angle is left after one second, whatever the frame rate. From the full 90
    // degrees the head needs about 1.15 seconds to come within the tolerance of IsLookingAhead.
    const float left = headReturns ? std::pow(0.05f, time) : 1;
    headYaw = left * std::clamp(headYaw - static_cast<float>(observeYaw) * speed * time, -HeadYawLimit,
                                HeadYawLimit);
    headPitch = left * std::clamp(headPitch + static_cast<float>(observePitch) * speed * time,
                                  -HeadPitchLimit, HeadPitchLimit);
}

// In the cockpit the head follows a pointer that pushes against the border.
void Views::LookAtEdge(const N5mVector& pointer, float time) {
    if (!IsInCockpit())
        return;
    constexpr float border = 0.1f, end = 99;
    const auto push = [&](float at) { return at < border ? 1.0f : at > end - border ? -1.0f : 0.0f; };
    const float yaw = push(pointer.x), pitch = push(pointer.y);
    if (yaw == 0 && pitch == 0)
        return;
    // Both flags must go, or the next TurnHead would pull the head back from the edge.
    observeCentre = headReturns = false;
    headYaw = std::clamp(headYaw + yaw * time, -HeadYawLimit, HeadYawLimit);
    headPitch = std::clamp(headPitch + pitch * time, -HeadPitchLimit, HeadPitchLimit);
}

// A film with the location's objects may have a camera of its own.
void Views::FollowFilm() {
    const ObjectAnimation* const animation = FindObjectAnimationWithCamera();
    if (!animation)
        return;
    const N5tView& lens = *animation->GetCameraNode();
    // The inverse of the lens's view matrix holds its place and axes in the animation's frame;
    // they are then turned into the world. Without such an animation the film keeps its last
    // values.
    const N5mMatrix place = Inverse(lens.camera);
    const N5mQuaternion turn = animation->GetWorldOrientation();
    film.position = animation->GetWorldPosition() + Widen(ToWorld(turn, place.t));
    film.direction = Widen(ToWorld(turn, place.z));
    film.up = Widen(ToWorld(turn, place.y));
    film.fov = lens.parameters[0];
    film.nearPlane = lens.parameters[2];
    film.farPlane = lens.parameters[3] * 10;
}

// The orbits trail behind a fast ship.
N5mVector Views::GetTrail() const {
    const float speed = ship.GetSpeed();
    // The trail points along the velocity and grows ever more slowly: a speed of 200 gives 7 * ln
    // 2, about 4.9 units. The test for speed also prevents a division by zero.
    return IsOrbit() && speed > 0 ? ship.GetVelocity() * (7 * std::log(1 + 0.005f * speed) / speed)
                                  : N5mVector();
}

void Views::Settle(float time) {
    // A tenth of the shaking is lost every 0.015 seconds. The cap holds however many explosions
    // have added to it.
    shake = std::min(shake * std::pow(0.9f, time * 66.66667f), 5.0f);
    constexpr float betweenJolts = 0.015f; // seconds, however quick the frames are
    if (shake > 0 && (sinceJolt += time) >= betweenJolts) {
        sinceJolt = 0;
        jolt = RandomDirection();
    }
    // The place is worked out with the sway and roll of the previous call, as both are renewed
    // only below.
    PlaceOutside();
    sway += ship.GetAngularVelocity() * (outside.deviation * time);
    sway *= Remaining(outside.slaking, time);

    // By the simulator's rules nothing banks in space: there the eye leans into the turn.
    const bool leans = ship.GetPhysicsMode() == PhysicsMode::Simulator && !ship.HasCollidable();
    // The stick is limited to 1 either way, so the lean tends towards a third of a radian at most,
    // about 19 degrees.
    const float turn = leans ? std::clamp(ship.warnings.GetStick().x, -1.0f, 1.0f) : 0;
    const float kept = Remaining(0.99f, time);
    rollSway = kept * rollSway - (1 - kept) * turn / 3;

    // A tenth of the gap closes in each hundredth of a second, so about 35 percent of it is left
    // after 0.1 seconds.
    const float old = Remaining(0.9f, time);
    offset = old * offset + (1 - old) * wanted;
}

void Views::FollowSpeed(float time) {
    const float ahead = std::abs(ToBody(ship.GetOrientation(), ship.GetVelocity()).z);
    // In a new star system nothing of the old zoom is kept, and the value jumps straight to its
    // goal. That goal is 0.2 * ln 2, about 0.14 radians or 8 degrees, at a speed of 400 along the
    // ship's axis.
    const float kept = ship.app.newStarSystem ? 0 : Remaining(0.832f, time);
    zoom = kept * zoom + (1 - kept) * std::log(1 + ahead * 0.0025f) * 0.2f;
}

// ---- Matrices

float Views::GetZoom() const {
    return ship.observerType == ShipTarn::FromShip && ship.viewMode == ShipTarn::OutsideView &&
                   ship.behaviour == Chase && !wreckCamera
               ? zoom
               : 0;
}

N5mMatrix Views::GetProjectionMatrix() const {
    if (filmActive)
        return film.GetProjectionMatrix();
    const bool monitor = ship.app.multiplayer.type == MultiplayerState::MultiMonitor;
    const bool outsideView = ship.viewMode == ShipTarn::OutsideView && !wreckCamera;
    N5mMatrix projection;
    // The zoom is added to the angle of view only outside, never for a monitor. In the cockpit and
    // with the wreck camera the near plane comes closer, to 0.3.
    return N5mMatrix::PerspectiveFov(
        projection, monitor ? MonitorFieldOfView : FieldOfView + (outsideView ? GetZoom() : 0), 4. / 3,
        outsideView ? 1 : 0.3, FarPlane);
}

// High above the ground the camera stands otherwise than near it.
float Views::MixByHeight(float inSpace, float onLand) const {
    const float range = outside.startHeight - outside.endHeight;
    // At endHeight and below the value for land holds, at startHeight and above that for space.
    // With 1000 and 500 as these heights, an altitude of 750 gives the middle. An empty or
    // reversed range always gives the value for space.
    const float part = range > 0 ? (ship.altitude - outside.endHeight) / range : 1;
    return onLand + (inSpace - onLand) * std::clamp(part, 0.0f, 1.0f);
}

N5mMatrix Views::GetOutsideMatrix(const N5mVector& trail) const {
    const N5mMatrix orbit = AboutY(orbitYaw) * AboutX(-orbitPitch);
    switch (ship.behaviour) {
    case HorizonOrbit: {
        N5mMatrix orientation;
        // The trail is in world axes, so it is added after the ship's orientation. The default
        // case stays in the ship's frame and has to turn the trail into it first.
        return ship.GetOrientation().ToMatrix(orientation) * Move(trail) *
               Inverse(GetHorizonFrame(ship.GetPosition())) * orbit;
    }
    case Fixed:
        // With the identity, only the distance that FindFreePlace appends remains, which puts the
        // eye straight behind the ship.
        return {};
    case Sway:
        return Move({0, -5, 0}) * AboutX(sway.x) * AboutY(sway.y);
    case Chase: {
        const float roll = rollSway + ship.GetBank(), lift = sway.x > 0 ? 2 * sway.x : sway.x;
        return Move({0, lift * 50 - outside.height, 0}) * AboutX(sway.x) * AboutY(sway.y) * AboutZ(roll) *
               Move({(sway.x * 5 + 1) * roll * 5, 0, 0}) *
               AboutX(-MixByHeight(outside.spaceAnglePosition, outside.landAnglePosition));
    }
    default:
        return Move(ToBody(ship.GetOrientation(), trail)) * orbit;
    }
}

N5mMatrix Views::GetOutsideView() const {
    const float pitch = ship.behaviour == Chase ? MixByHeight(outside.spaceAngle, outside.landAngle) : 0;
    // The trail is left empty here because the eased offset already contains it.
    return Move(jolt * shake - offset) * GetOutsideMatrix({}) * AboutX(-pitch) * AboutY(headYaw) *
           AboutX(headPitch);
}

N5mMatrix Views::GetCockpitMatrix() const {
    return Move(-ship.GetCockpitPlace()) * AboutY(headYaw) * AboutX(headPitch);
}

N5mMatrix Views::GetViewMatrix() const {
    if (filmActive) {
        // Everything is made relative to the ship while still in doubles. The up vector is a
        // direction, so no place is subtracted from it.
        const TVector<double> place = ship.GetPosition();
        const auto toShip = [&](const TVector<double>& vector) {
            return ToBody(ship.GetOrientation(), vector.ToFloat());
        };
        N5mMatrix view;
        return N5mMatrix::LookAt(view, toShip(film.position - place),
                                 toShip(film.position + film.direction - place), toShip(film.up));
    }
    if (const Ship::Cannon* cannon = ship.GetMannedCannon())
        return Move(-cannon->GetAimPoint()) * cannon->GetAimMatrix();
    // If the tower has vanished since Look, this falls through to the views below.
    if (ship.observerType == ShipTarn::FromExternTower)
        if (const LiveObject* tower = FindTowerOutside(ship))
            return LookFromTower(*tower, ship, orbitYaw, orbitPitch);
    if (wreckCamera)
        return wreckCamera->GetViewMatrix();
    return ship.IsCockpitView() ? GetCockpitMatrix() : GetOutsideView();
}

// ---- The outside camera's place

float Views::GetDistance() const {
    // The chase ignores the distance that the player sets with Turn; it goes by the ship file and
    // draws back with the zoom, 2.8 units for a zoom of 0.14.
    return ship.behaviour == Chase ? GetZoom() * 20 + outside.baseDistance : distance;
}

// Where the eye is to be, but on this side of walls and ground. What flies by is soon gone again.
N5mVector Views::FindFreePlace() const {
    const N5mQuaternion& orientation = ship.GetOrientation();
    const TVector<double> place = ship.GetPosition();
    // Casts a ray from the ship's centre to a point given in its own frame. The ship itself, other
    // ships and meteors are not in the way; met is written only on a hit.
    const auto look = [&](const N5mVector& towards, N5mVector& met) {
        constexpr CollisionKinds solid = ~(CollidesAsShip | CollidesAsMeteor);
        RayHit hit;
        if (!Collidable::RayCastAll(place, place + Widen(ToWorld(orientation, towards)), hit, &ship, solid))
            return false;
        met = ToBody(orientation, (hit.point - place).ToFloat());
        return true;
    };

    // Inverting the whole view yields the eye's place in the ship's frame.
    const N5mVector free = Inverse(GetOutsideMatrix(GetTrail()) * Move({0, 0, GetDistance()})).t;
    N5mVector met;
    if (!look(free, met))
        return free;
    // Something is in the way: stay level with the ship.
    N5mVector level;
    // Dropping the height of the hit leaves its direction in the ship's plane, which is then tried
    // at full distance. If that is blocked too, the eye goes to the point of the second hit.
    N5mVector::Normalize(level, {met.x, 0, met.z});
    level *= ship.behaviour == Chase ? outside.baseDistance : distance;
    return look(level, met) ? met : level;
}

void Views::PlaceOutside() {
    if (ship.observerType == ShipTarn::FromShip && ship.viewMode == ShipTarn::OutsideView)
        wanted = KeepOverGround(ship, FindFreePlace());
}

void Views::Reset() {
    PlaceOutside();
    // Without easing: otherwise the camera would glide in from where it last stood.
    offset = wanted;
}

// ---- Changes

void Views::Enter(int mode) {
    // The mode has to be stored first, since PlaceOutside does nothing unless it is the outside
    // view.
    ship.viewMode = mode;
    headYaw = headPitch = 0;
    if (mode == ShipTarn::OutsideView)
        Reset();
}

void Views::TellScripts(const char* from, const char* to) const {
    const N5cHandle event = MakeEvent("ShipViewChanged");
    event.Member("from").Set(from);
    event.Member("to").Set(to);
    ship.app.vm->PostEvent(event);
}

void Views::Next() {
    if (!ship.manualSwitchViewMode)
        return;
    if (ship.observerType != ShipTarn::FromShip) {
        // The name is taken before LeaveTower, while the observer is still the old one.
        const char* const from = NameObserver(ship.observerType);
        ship.LeaveTower();
        TellScripts(from, "Ship");
        return;
    }
    // The cockpit is tested before the behaviours, because the behaviour of the last orbit stays
    // set in there. The round is cockpit, chase, horizon orbit, ship orbit and cockpit again.
    if (ship.IsCockpitView()) {
        ship.behaviour = Chase;
        Enter(ShipTarn::OutsideView);
    } else if (ship.behaviour == Chase) {
        ship.behaviour = HorizonOrbit;
        Enter(ShipTarn::OutsideView);
        // The cursor is kept on the way into the first orbit and restored on leaving the second,
        // so the step between them leaves it alone.
        ship.KeepCursor();
    } else if (ship.behaviour == HorizonOrbit) {
        ship.behaviour = ShipOrbit;
        Enter(ShipTarn::OutsideView);
    } else if (ship.behaviour == ShipOrbit) {
        ship.RestoreCursor();
        Enter(ShipTarn::CockpitView);
    } else { // a mission chose it
        ship.behaviour = Chase;
        Enter(ShipTarn::OutsideView);
    }
}

bool Views::NextTower() {
    const int before = ship.observerType;
    if (!ship.EnterNextTower())
        return false;
    // Going from one turret to the next is no change of view for the scripts; only coming from
    // elsewhere is reported.
    if (before != ShipTarn::FromTower) {
        ship.app.ReleaseHeldActions();
        TellScripts(NameObserver(before), "Tower");
    }
    return true;
}

void Views::Turn(const N5mVector& by) {
    if (wreckCamera)
        return wreckCamera->Rotate(by * 0.05f);
    // At an outside tower the movement counts in full and with reversed sign, and the pitch stays
    // between 0 and 90 degrees.
    if (ship.observerType == ShipTarn::FromExternTower) {
        orbitYaw = WrapAngle(orbitYaw - by.x);
        orbitPitch = std::clamp(orbitPitch - by.y, 0.0f, HalfTurn / 2);
        return;
    }
    const float radius = ship.GetRadius();
    orbitYaw = WrapAngle(orbitYaw + 0.1f * by.x);
    orbitPitch = WrapAngle(orbitPitch + 0.1f * by.y);
    // The eye stays between one and ten radii from the ship; without a known radius, between 1 and
    // 1000.
    const float nearest = radius > 0 ? radius : 1, farthest = radius > 0 ? 10 * radius : 1000;
    distance = std::clamp(distance + 0.1f * by.z, nearest, farthest);
}

void Views::ShakeFromExplosion(const TVector<double>& position, float radius) {
    const double reach = 3. * radius, away = (ship.GetPosition() - position).Length();
    // The effect falls off evenly to zero at three radii: with a radius of 100, an explosion 150
    // away adds 5. A radius of 0 never passes the test, so nothing is divided by zero.
    if (away < reach)
        shake += static_cast<float>((1 - away / reach) * 10);
}

void Views::LoseShip() {
    wreckCamera = std::make_unique<WreckCamera>(ship);
    wreckCamera->Rotate({0, 0.5f, 0});
}

// ---- Films

void Views::BeginFilm() {
    // A second call must change nothing, or it would store the film's own view as the one to
    // return to.
    if (std::exchange(filmActive, true))
        return;
    if (ship.app.onBoardComputer)
        ship.app.onBoardComputer->SetMuted(true);
    // Stored before Enter overwrites the mode.
    modeBeforeFilm = ship.viewMode;
    behaviourBeforeFilm = ship.behaviour;
    ship.app.ReleaseHeldActions();
    ship.app.ShowLetterbox();
    Enter(ShipTarn::OutsideView);
}

void Views::LeaveFilmIn(SeatSettings& settings) const {
    // Writes the view from before the film into any settings, while the film itself goes on.
    // Without a film they stay as they are.
    if (!filmActive)
        return;
    settings.behaviour = behaviourBeforeFilm;
    settings.viewMode = modeBeforeFilm;
}

void Views::EndFilm() {
    if (!filmActive)
        return;
    // This must come before the flag is cleared, for LeaveFilmIn does nothing without a film.
    // Enter then takes the restored mode, straightens the head and, outside, places the camera
    // anew.
    LeaveFilmIn(ship);
    filmActive = false;
    Enter(ship.viewMode);
    ship.app.HideLetterbox();
    if (ship.app.onBoardComputer)
        ship.app.onBoardComputer->SetMuted(false);
}
