/*
 * Keeps a placed object in step with its record in the world description until it leaves the
 * world. InitFromDescription copies place, orientation and stealth out of the record, and
 * SaveToDescription writes them back. In between the object works on its own copies, which
 * RotateWithLocation turns along with the planet. A scheduled removal counts down in Update and
 * ends in Destroy, which puts the deletion off while the loader is busy with the object.
 */
#include "objects/live_object.h"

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

LiveObject::LiveObject(GameScene& game, const char* taskName, std::uint32_t priority)
    : N5aTask(taskName ? taskName : "StaticObject", priority, 1)
    , game(game) {}

LiveObject::~LiveObject() {
    ObjectLoader::Instance().Forget(*this);
    // At 4, 3 or 2 a scheduled removal is still to be carried out, so the record leaves its
    // location here. Otherwise it is only detached.
    if (removalCountdown > 1)
        RemoveDescription();
    ForgetReferences();
    ForgetDescription();
    ReleasePrototype();
}

// ---- Place

void LiveObject::SetOrientation(const N5mQuaternion& newOrientation) {
    newOrientation.Normalize(orientation);
}

float LiveObject::GetRadius() const {
    // Read once, as the atomic pointer may change between test and use. The sphere around the
    // position must enclose the node's own: a centre 3 away and a radius of 10 give 13.
    const N5tNode* node = model;
    return node ? node->centre.Length() + node->radius : radius.load();
}

void LiveObject::SetDimensions(const N5mVector& newDimensions) {
    dimensions = newDimensions;
    radius = dimensions.Length() / 2;
}

double LiveObject::GetLocationTurn() const {
    const bool turns = GetGlobalPhysicsFlags() & TurnWithPlanets && game.starSystem;
    return turns ? game.starSystem->RotationRate(position) * game.clock.frameTime : 0;
}

TVector<double> LiveObject::TurnWithLocation(const TVector<double>& place) const {
    const double angle = GetLocationTurn();
    return angle == 0 ? place : TurnWithGlobe(place, angle);
}

double LiveObject::RotateWithLocation() {
    position = TurnWithLocation(position);
    constexpr double least = 2e-5; // radians: the float numbers of an orientation lose less than that
    // The position turns in every frame, the orientation only when enough has gathered. At 8e-6
    // per frame two calls return 0 and the third turns it by 2.4e-5, so no angle is lost.
    pendingTurn += GetLocationTurn();
    if (std::abs(pendingTurn) < least)
        return 0;
    orientation.RotateAroundAxis({0, 1, 0}, pendingTurn);
    return std::exchange(pendingTurn, 0);
}

// ---- The record

void LiveObject::InitFromDescription(dmLocationObject* record) {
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
    // Set directly, not through SetStealth, so the stealth hooks don't run for a state that was
    // merely read.
    stealth = record->HasStealth();
}

void LiveObject::ForgetDescription() {
    dmLocationObject* record = GetDescription();
    if (record && record->events == this)
        record->events = nullptr;
    description = {};
}

static void SetPlace(dmLocationObject& record, const TVector<double>& position) {
    const SphericalPosition place = SphericalPosition::FromPoint(position);
    // Must be worked out before Altitude changes. A centre distance of 5100 and an altitude of 100
    // put the ground at 5000, so a place at 5250 gets the altitude 250.
    const double ground = record.CentreDistance() - record.Altitude; // what its altitude counts from
    record.Altitude = place.distance - ground;
    // The centre has no direction, so the old latitude and longitude stay.
    if (place.distance != 0) {
        record.Latitude = place.Latitude;
        record.Longitude = place.Longitude;
    }
}

void LiveObject::SaveToDescription() {
    dmLocationObject* record = GetDescription();
    if (!record)
        return;
    if (!(position == record->CentrePosition())) // each way there and back would change the last digits
        SetPlace(*record, position);
    record->Orientation = orientation;
    record->position = position;
    record->SetStealth(stealth);
}

void LiveObject::SaveState(dmLocationObject& record) {
    if (&record == GetDescription() && position.Length() > 1) // one at the centre has not been placed yet
        SaveToDescription();
}

// ---- The end

void LiveObject::Update() {
    // After ScheduleRemoval the calls find 4, 3 and 2, and the third removes it. The count stands
    // still while the loader is busy, or the 2 could be used up on a RemoveFromWorld that does
    // nothing.
    if (removalCountdown != 0 && !IsBusy() && removalCountdown-- == 2)
        RemoveFromWorld();
}

void LiveObject::RemoveFromWorld() {
    if (IsBusy())
        return;
    RemoveDescription();
    Destroy();
}

void LiveObject::RemoveDescription() {
    // Fetched first, because ForgetDescription clears the reference.
    dmLocationObject* record = GetDescription();
    ForgetDescription();
    if (record && record->location)
        record->location->RemoveObject(record);
}

void LiveObject::Destroy() {
    if (!IsBusy()) {
        flags = Deleting;
        return;
    }
    // At the centre SaveState passes it by, so a save no longer writes its place.
    position.Zero();
    // Enough for IsBeingRemoved, so nobody fights it any more, but below the 2 at which Update
    // would call RemoveFromWorld.
    removalCountdown = 1;
    flags = Leaving;
    game.AddTask(new ScheduledObjectDestruction(*this));
    LeaveSolver();
}

// ---- Fighting

// Its orders may say more: whoever takes no side has silent guns, but may be told to attack.
bool LiveObject::Fights(const LiveObject& other) const {
    const dmLocationObject *own = GetDescription(), *its = other.GetDescription();
    // An Enemy fights a Friend, and any other side fights an Enemy. Without a record on both sides
    // there is no fight.
    return own && its && its->Hostility == (own->Hostility == Enemy ? Friend : Enemy) && other.IsWhole();
}

// ---- Missiles. Launchers come and go while they are told.

void LiveObject::SetStealth(bool on) {
    if (std::exchange(stealth, on) == on)
        return;
    if (on)
        OnStealthOn();
    else
        OnStealthOff();
}

void LiveObject::SetEvading(bool on) {
    evading = on;
    const TArray<GuidedMissile*> told = guidedMissiles; // they leave the list as they turn away
    for (GuidedMissile* missile : told)
        if (on)
            missile->OnTargetEvaded(*this);
}

void LiveObject::AddGuidedMissile(GuidedMissile& missile, float turnRate) {
    // One that is already listed changes neither the turn rate nor calls the hook again.
    if (guidedMissiles.IndexOf(&missile) >= 0)
        return;
    guidedMissiles.Add(&missile);
    missileTurnRate = turnRate;
    OnGuidedMissileAdded();
}

void LiveObject::RemoveGuidedMissile(GuidedMissile& missile) {
    const int index = guidedMissiles.IndexOf(&missile);
    if (index >= 0)
        guidedMissiles.RemoveAt(static_cast<std::uint32_t>(index));
    OnGuidedMissileRemoved();
}

void LiveObject::NotifyGuidedMissiles(LiveObject* decoy, float probability) {
    const TArray<GuidedMissile*> told = guidedMissiles; // they leave the list as they turn away
    for (GuidedMissile* missile : told)
        missile->OnTargetDecoyed(*this, decoy, probability);
}
