/*
 * Keeps a placed object on its surface and carries its state between the record and the scene.
 * InitFromDescription reads the place, UpdatePlacement turns it into a position on the planet's
 * ground or on an asteroid, and SaveToDescription goes the opposite way. On the ground
 * surfaceOrientation holds the orientation without the ground's tilt, and the tilted one is worked
 * out from it. The model comes from the list's store, so it has to go back while the object is
 * still in its list.
 */
#include "objects/artificial_object.h"

#include "engine/render/device.h"
#include "engine/render/resource_cache.h"
#include "objects/artificial_object_list.h"
#include "objects/asteroid_surfaces.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/collidable.h"
#include "world/equipment.h"
#include "world/position.h"

ArtificialObject::ArtificialObject(GameScene& game)
    : LiveObject(game, nullptr, 100) {}

// RemoveAt unloads a listed object and clears list; Unload also serves an object that is in no
// list.
ArtificialObject::~ArtificialObject() {
    LeaveList();
    Unload();
}

void ArtificialObject::LeaveList() {
    if (list)
        list->RemoveAt(list->IndexOf(this));
}

// ---- The record

void ArtificialObject::InitFromDescription(dmLocationObject* record) {
    LiveObject::InitFromDescription(record);
    if (!record)
        return;
    asteroidIndex = record->AsteroidIndex;
    onGround = record->OnGround != 0;
    place = {record->Latitude, record->Longitude, record->Altitude};
    // Makes the next placement on the planet jump instead of gliding.
    placed = false;
    if (onGround) // the direction of its place, until it is put there
        SetPosition(SphericalPosition{place.latitude, place.longitude, 1}.ToPoint());
    // onGround may still have been false while the base class read the record, and SetOrientation
    // doesn't fill surfaceOrientation then.
    if (onGround)
        surfaceOrientation = GetOrientation();
    modelName = record->typeRecord ? record->typeRecord->Model : record->Model;
    name = record->Name;
}

// Within a hundredth of a metre on any planet.
bool ArtificialObject::StandsAtPlace() const {
    // At a radius of 6,400 km this is 6.4 mm. Heights are not compared.
    constexpr double same = 1e-9; // radians
    const TVector<double> up =
        SphericalPosition{place.latitude + offset.latitude, place.longitude + offset.longitude, 1}.ToPoint();
    TVector<double> now;
    return (TVector<double>::GetNormalized(now, GetPosition()) - up).Length() < same;
}

void ArtificialObject::SaveToDescription() {
    dmLocationObject* record = GetDescription();
    if (!record)
        return;
    // Each way there and back would change the last digits: what hasn't moved keeps its place.
    const bool onAsteroid = asteroidIndex != NoAsteroid;
    const SphericalPosition now = SphericalPosition::FromPoint(GetPosition());
    // Stays as it is on an asteroid, at the centre, where there is no direction, and on the ground
    // while the object stands at its place. Otherwise it follows from the position. On the ground
    // the offset is taken off, because placement adds it again: seen at latitude 0.51 with an
    // offset of 0.01, it is saved as 0.50.
    SurfacePlace saved = place;
    if (!onGround && !onAsteroid && GetPosition() == record->CentrePosition())
        saved = {record->Latitude, record->Longitude, record->Altitude};
    else if (now.distance != 0 && !onAsteroid && !(onGround && StandsAtPlace())) {
        saved.latitude = now.Latitude - (onGround ? offset.latitude : 0);
        saved.longitude = now.Longitude - (onGround ? offset.longitude : 0);
        if (!onGround)
            saved.altitude = now.distance;
    }
    record->Latitude = saved.latitude;
    record->Longitude = saved.longitude;
    record->Altitude = saved.altitude;
    record->position = GetPosition();
    record->Orientation = onGround ? surfaceOrientation : GetOrientation();
    record->OnGround = onGround;
    record->AsteroidIndex = asteroidIndex;
    if (!IsLoading()) // which may be choosing another model
        record->Model = modelName;
    record->SetStealth(IsStealthed());
}

void ArtificialObject::AfterSave(dmLocationObject& record) {
    if (onGround)
        record.Altitude = place.altitude;
}

// ---- On its surface

void ArtificialObject::Update() {
    LiveObject::Update();
    if (onGround)
        place.longitude -= GetLocationTurn(); // longitudes count from x towards z, turns go from z towards x
    // FollowGround starts from surfaceOrientation, so this has to turn along, or the next tilt
    // would undo the turn.
    if (const double turned = RotateWithLocation(); turned != 0)
        surfaceOrientation.RotateAroundAxis({0, 1, 0}, turned);
}

void ArtificialObject::SetOrientation(const N5mQuaternion& newOrientation) {
    if (onGround)
        newOrientation.Normalize(surfaceOrientation);
    LiveObject::SetOrientation(newOrientation);
}

// An asteroid goes before the ground. There force makes no difference, since PlaceOnAsteroid sets
// the position at once.
void ArtificialObject::UpdatePlacement(bool force) {
    if (!game.starSystem)
        return;
    if (asteroidIndex == NoAsteroid)
        return onGround ? PlaceOnPlanet(force) : void();
    if (const AsteroidSurfaces* field = game.starSystem->GetAsteroids())
        PlaceOnAsteroid(*field);
}

void ArtificialObject::LeaveSurface() {
    onGround = false;
    asteroidIndex = NoAsteroid;
}

void ArtificialObject::PlaceOnPlanet(bool force) {
    // Measures down from 10 km above the radius: with a radius of 6,000 km and the surface 9,500 m
    // below, the height is 6,010,000 - 9,500 = 6,000,500 m from the centre.
    const double above = game.starSystem->Radius() * 1000.0 + 10000;
    const TVector<double> up =
        SphericalPosition{place.latitude + offset.latitude, place.longitude + offset.longitude, 1}.ToPoint();
    Collidable* ground = nullptr;
    const double height = above - game.starSystem->SurfaceDistance(up * above, &ground);
    const TVector<double> target = up * (height + place.altitude + offset.altitude);
    // Later calls go a tenth of the remaining way: 10 m off becomes 9 m. This counts calls, not
    // time.
    const bool jumps = force || !placed;
    SetPosition(jumps ? target : GetPosition() * 0.9 + target * 0.1);
    placed = true;
    FollowGround(ground ? ground->GetGroundMatrix() : nullptr);
}

// Goes to the base class's SetOrientation, because its own would overwrite surfaceOrientation with
// the tilted result. Thanks to tilted, the plain orientation is put back once, when the ground no
// longer gives a matrix.
void ArtificialObject::FollowGround(const N5mMatrix* ground) {
    if (ground)
        LiveObject::SetOrientation(N5mQuaternion().FromMatrix(ToSurfaceFrame() * *ground));
    else if (tilted)
        LiveObject::SetOrientation(surfaceOrientation);
    tilted = ground != nullptr;
}

// Its orientation as seen from the place where it stands: X to the west, Y to the north, Z up.
N5mMatrix ArtificialObject::ToSurfaceFrame() const {
    N5mMatrix frame, matrix;
    NormalizeFloatVector(frame.z, GetPosition().ToFloat());
    // For an object on the x axis up is 1, 0, 0, which makes x 0, 0, -1 and y 0, 1, 0.
    N5mVector{0, 1, 0}.Cross(frame.x, frame.z);
    if (frame.x.Length() < 0.000001f) // on a pole every direction is as good
        frame.x = {1, 0, 0};
    N5mVector::Normalize(frame.x, frame.x);
    (-frame.x).Cross(frame.y, frame.z);
    // The inverse takes the orientation from the location's axes into the local ones; FollowGround
    // then applies the ground's matrix.
    return surfaceOrientation.ToMatrix(matrix) * N5mMatrix::Inverse(frame, frame);
}

void ArtificialObject::PlaceOnAsteroid(const AsteroidSurfaces& field) {
    AsteroidSurfaces::Asteroid asteroid;
    if (!field.FindAsteroid(asteroidIndex, asteroid))
        return;
    const TVector<double> up = SphericalPosition{place.latitude, place.longitude, 1}.ToPoint();
    TVector<double> hit;
    const bool meets =
        field.TraceAsteroid(asteroidIndex, asteroid.centre, asteroid.centre + up * asteroid.radius, hit);
    // The segment runs from the centre out to the radius, which counts as the height if nothing is
    // met. A hit 150 m out and an altitude of 5 put the object 155 m from the centre.
    const double height = meets ? (hit - asteroid.centre).Length() : asteroid.radius;
    SetPosition(asteroid.centre + up * (height + place.altitude));
}

// ---- The model

float ArtificialObject::GetViewDistance() const {
    const dmLocationObject* record = GetDescription();
    // With a distance of 0 BringIntoScene refuses the object wherever the camera is.
    return record ? record->LoadDistance * 1000 : 0;
}

void ArtificialObject::AddToScene(Prototype*) {
    if (!list || modelName.IsEmpty())
        return;
    const DeviceScope scope(modelName.CharPtr());
    SetModel(GetModelStore()->AcquireModel(modelName.CharPtr()));
}

void ArtificialObject::RemoveFromScene() {
    // An object that is still being instantiated is left alone, so RemoveAt has to wait for it
    // first.
    if (!IsInScene() || IsInstantiating())
        return;
    OnRemovingFromScene();
    if (list)
        GetModelStore()->ReleaseModel(GetModelNode());
    LeaveScene();
}

N5tScene* ArtificialObject::GetSceneNode() {
    return IsLoaded() && list ? GetModelStore()->GetScene(modelName.CharPtr()) : nullptr;
}

ResourceCache* ArtificialObject::GetModelStore() { return list ? &list->GetModelStore() : nullptr; }
