/*
 * Ties an object of the scene to its record in the location: InitFromDescription reads place,
 * orientation and stealth from the record and SaveToDescription writes them back, while the
 * record's events pointer leads to the object. A removal goes from the countdown in Update to
 * RemoveFromWorld, which takes the record out of the location, and on to Destroy, which puts off
 * the end of a busy object. Guided missiles are kept in a list and told when the object evades or
 * a decoy turns up.
 */
#include "objects/static_object.h"

#include "engine/core/matrix.h"
#include "engine/core/spherical.h"
#include "engine/render/node.h"
#include "objects/game_scene.h"
#include "objects/guided_missile.h"
#include "objects/location.h"
#include "objects/object_loader.h"
#include "objects/object_shadow.h"
#include "objects/physics/collidable.h"
#include "objects/physics/physical_object.h"
#include "objects/physics_settings.h"
#include "objects/scheduled_destruction.h"
#include "world/position.h"

#include <cmath>

StaticObject::StaticObject(GameScene& game, const char* taskName, std::uint32_t priority)
    : N5aTask(taskName ? taskName : "StaticObject", priority, 1)
    , game(game) {}

StaticObject::~StaticObject() {
    ObjectLoader::Instance().Forget(*this);
    // Above 1 the countdown hasn't come to RemoveFromWorld yet, so the record is still to be taken
    // out, and that before ForgetDescription loses it.
    if (removalCountdown > 1)
        RemoveDescription();
    ForgetReferences();
    ForgetDescription();
    ReleasePrototype();
}

// ---- Place

void StaticObject::SetOrientation(const N5mQuaternion& newOrientation) {
    newOrientation.Normalize(orientation);
}

float StaticObject::GetRadius() const {
    const N5tNode* node = model;
    // The node's sphere may lie off the origin: with its centre 3 away and a radius of 5, a sphere
    // around the origin needs 8.
    return node ? node->centre.Length() + node->radius : radius.load();
}

void StaticObject::SetDimensions(const N5mVector& newDimensions) {
    dimensions = newDimensions;
    radius = dimensions.Length() / 2;
}

double StaticObject::GetLocationTurn() const {
    const bool turns = GetGlobalPhysicsFlags() & TurnWithPlanets && game.starSystem;
    return turns ? game.starSystem->RotationRate(position) * game.clock.frameTime : 0;
}

TVector<double> StaticObject::TurnWithLocation(const TVector<double>& place) const {
    const double angle = GetLocationTurn();
    return angle == 0 ? place : TurnWithGlobe(place, angle);
}

double StaticObject::RotateWithLocation() {
    position = TurnWithLocation(position);
    constexpr double least = 2e-5; // radians: the float numbers of an orientation lose less than that
    // Small turns add up here: at 8e-6 radians a frame two calls return 0, and the third turns the
    // orientation by 2.4e-5 at once. The position is turned on every call.
    pendingTurn += GetLocationTurn();
    if (std::abs(pendingTurn) < least)
        return 0;
    orientation.RotateAroundAxis({0, 1, 0}, pendingTurn);
    return std::exchange(pendingTurn, 0);
}

// ---- The record

void StaticObject::InitFromDescription(dmLocationObject* record) {
    // Lets go of the former record first, so that its events no longer lead here. A null record
    // leaves the place as it was.
    ForgetDescription();
    description = record;
    if (!record)
        return;
    record->events = this;
    position = record->CentrePosition();
    // What is of unit length already stays as it is, to the last digit.
    constexpr float rounding = 5e-7f;
    orientation = record->Orientation;
    if (std::abs(orientation.Length() - 1) > rounding)
        orientation.NormalizeInPlace();
    stealth = record->HasStealth();
}

void StaticObject::ForgetDescription() {
    dmLocationObject* record = GetDescription();
    if (record && record->events == this)
        record->events = nullptr;
    description = {};
}

static void SetPlace(dmLocationObject& record, const TVector<double>& position) {
    const SphericalPosition place = SphericalPosition::FromPoint(position);
    // Worked out before Altitude changes: 6500 from the centre at an altitude of 500 gives 6000,
    // and a new distance of 6600 then an altitude of 600.
    const double ground = record.CentreDistance() - record.Altitude; // what its altitude counts from
    record.Altitude = place.distance - ground;
    if (place.distance != 0) {
        record.Latitude = place.Latitude;
        record.Longitude = place.Longitude;
    }
}

void StaticObject::SaveToDescription() {
    dmLocationObject* record = GetDescription();
    if (!record)
        return;
    if (!(position == record->CentrePosition())) // each way there and back would change the last digits
        SetPlace(*record, position);
    record->Orientation = orientation;
    record->position = position;
    record->SetStealth(stealth);
}

void StaticObject::SaveState(dmLocationObject& record) {
    if (&record == GetDescription() && position.Length() > 1) // one at the centre has not been placed yet
        SaveToDescription();
}

// ---- The end

void StaticObject::Update() {
    // From 3 the first idle Update counts to 2; the second finds 2, leaves 1 and removes the
    // object.
    if (removalCountdown != 0 && !IsBusy() && removalCountdown-- == 2)
        RemoveFromWorld();
}

void StaticObject::RemoveFromWorld() {
    if (IsBusy())
        return;
    RemoveDescription();
    Destroy();
}

void StaticObject::RemoveDescription() {
    dmLocationObject* record = GetDescription();
    // The link is cut before RemoveObject, so that nothing comes back to this object through the
    // record's events.
    ForgetDescription();
    if (record && record->location)
        record->location->RemoveObject(record);
}

void StaticObject::Destroy() {
    if (!IsBusy()) {
        flags = Deleting;
        return;
    }
    position.Zero();
    // At 1 neither Update, which acts on 2, nor the destructor, which acts above 1, removes the
    // record.
    removalCountdown = 1;
    flags = Leaving;
    game.AddTask(new ScheduledObjectDestruction(*this));
    LeaveSolver();
}

// ---- Missiles. Launchers come and go while they are told.

void StaticObject::SetStealth(bool on) {
    if (std::exchange(stealth, on) == on)
        return;
    if (on)
        OnStealthOn();
    else
        OnStealthOff();
}

void StaticObject::SetEvading(bool on) {
    evading = on;
    const TArray<GuidedMissile*> told = guidedMissiles; // they leave the list as they turn away
    for (GuidedMissile* missile : told)
        if (on)
            missile->OnTargetEvaded(*this);
}

void StaticObject::AddGuidedMissile(GuidedMissile& missile, float timeToImpact, float turnRate) {
    // A missile that is on the list already changes nothing, not even the time to impact.
    if (guidedMissiles.IndexOf(&missile) >= 0)
        return;
    guidedMissiles.Add(&missile);
    missileTimeToImpact = timeToImpact;
    missileTurnRate = turnRate;
    OnGuidedMissileAdded();
}

void StaticObject::RemoveGuidedMissile(GuidedMissile& missile) {
    const int index = guidedMissiles.IndexOf(&missile);
    if (index >= 0)
        guidedMissiles.RemoveAt(static_cast<std::uint32_t>(index));
    OnGuidedMissileRemoved();
}

void StaticObject::NotifyGuidedMissiles(StaticObject* decoy, float probability) {
    const TArray<GuidedMissile*> told = guidedMissiles; // they leave the list as they turn away
    for (GuidedMissile* missile : told)
        missile->OnTargetDecoyed(*this, decoy, probability);
}
