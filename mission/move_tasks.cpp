/*
 * Moves objects a step per Update, along a spline or in a curve to a target, and posts
 * "ObjectMove" at the end. Each step looks up the record first and finishes without an event if it
 * is gone; then it advances the time, sets the place and turns the object. Place and orientation
 * go into the record and into the live object, if there is one.
 */
#include "mission/move_tasks.h"

#include "engine/script/storage.h"
#include "engine/script/vm.h"
#include "mission/live_objects.h"
#include "mission/placement.h"
#include "objects/artificial_object.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "world/location_object.h"

#include <algorithm>
#include <cmath>
#include <utility>

// ---- What both have in common

MoveTask::MoveTask(dmLocationObject& record)
    : object(&record) {}

// A record that is in no location counts as gone, too, so PutAt can use its location unchecked.
dmLocationObject* MoveTask::GetRecord() const {
    dmLocationObject* const record = object.Get();
    return record && record->location ? record : nullptr;
}

void MoveTask::PostEnd() const {
    const N5cHandle event = MakeEvent("ObjectMove");
    event.Member("object").Set(MakeObjectValue(object.Get()));
    N5cVM::Instance()->PostEvent(event);
}

// What stands on the ground stays there, at the height that the place has above it.
void MoveTask::PutAt(dmLocationObject& record, const TVector<double>& place) {
    // MoveCentre clears OnGround, so it is kept here and put back.
    const int onGround = record.OnGround;
    MoveCentre(record, place);
    record.OnGround = onGround;
    LiveObject* const live = FindObjectByDescription(record);
    // MoveCentre leaves the distance from the centre in Altitude, but on the ground it counts from
    // the surface. Without a live object the radius is taken off: 6100 from the centre, with a
    // radius of 6000, becomes 100.
    if (onGround)
        record.Altitude = live && live->game.starSystem
                              ? static_cast<double>(live->game.starSystem->SurfaceDistance(place, nullptr))
                              : record.Altitude - record.location->GetRadius();
    if (!live)
        return;
    live->SetPosition(place);
    if (auto* placed = dynamic_cast<ArtificialObject*>(live); placed && placed->IsOnGround())
        placed->place = {record.Latitude - placed->offset.latitude,
                         record.Longitude - placed->offset.longitude,
                         record.Altitude - placed->offset.altitude};
}

N5mQuaternion MoveTask::GetOrientation(const dmLocationObject& record) {
    const LiveObject* const live = FindObjectByDescription(record);
    return live ? live->GetOrientation() : record.Orientation;
}

// ---- Along a path

N5cMoveObject::N5cMoveObject(dmLocationObject& record, const TVector<double>& origin,
                             std::shared_ptr<const Path> path)
    : MoveTask(record)
    , path(std::move(path))
    , origin(origin)
    , frame(UprightFrame(origin)) {}

void N5cMoveObject::Update(float time) {
    dmLocationObject* const record = GetRecord();
    if (!record)
        return Finish();
    elapsed += static_cast<double>(time);
    // A periodic path begins its next round with the time left over: with a period of 10, 10.5
    // seconds become 0.5. Several rounds within one step post a single event.
    if (const double period = path->GetPeriod(); elapsed >= period) {
        if (!path->IsPeriodic())
            Finish();
        else
            elapsed = period > 0 ? std::fmod(elapsed, period) : 0;
        PostEnd();
    }
    TVector<double> place;
    PutAt(*record, origin + path->GetValue(elapsed).TransformPoint(place, frame));
    LookAlong(*record, path->GetDerivative(elapsed).ToFloat());
}

// Its sides stay level. Where the path stands still, so does the object.
void N5cMoveObject::LookAlong(dmLocationObject& record, const N5mVector& direction) const {
    constexpr float least = 0.000001f;
    if (direction.Length() < least || frame.y.Length() < least)
        return;
    N5mMatrix looks;
    looks.z = WithLength(direction, 1);
    // Straight up or down this product vanishes, so the X axis serves as the side instead.
    const N5mVector side = Cross({0, 1, 0}, looks.z);
    looks.x = side.Length() < least ? N5mVector{1, 0, 0} : WithLength(side, 1);
    looks.y = Cross(looks.z, looks.x);
    TurnTo(record, N5mQuaternion().FromMatrix(looks * frame).NormalizeInPlace());
}

// ---- To a point

N5cMoveObjectTo::N5cMoveObjectTo(dmLocationObject& record, const TVector<double>& start,
                                 const TVector<double>& target, float duration)
    : MoveTask(record)
    , start(start)
    , target(target)
    , heading(ToWorld(GetOrientation(record), {0, 0, 1}))
    , lastHeading(heading)
    , duration(static_cast<double>(duration)) {}

void N5cMoveObjectTo::Update(float time) {
    dmLocationObject* const record = GetRecord();
    if (!record)
        return Finish();
    elapsed += static_cast<double>(time);
    if (elapsed > duration) {
        Finish();
        PostEnd();
    }
    const double part = duration > 0 ? elapsed / duration : 1;
    const TVector<double> ahead = Widen(heading), way = target - start - ahead;
    // A quadratic curve: ahead is one metre along the first heading, so the object sets out that
    // way, and at part 1 the sum is exactly target. From 0 to (100, 0, 0), heading along Z, way is
    // (100, 0, -1), and half the time leads to (25, 0, 0.25).
    PutAt(*record, start + ahead * part + way * (part * part));

    constexpr float quickest = 0.1f; // radians per second
    TVector<double> direction;
    N5mVector wanted = TVector<double>::GetNormalized(direction, ahead + way * part).ToFloat();
    // Limits the change of direction: a step of 0.02 seconds shifts it by at most 0.002.
    if (const N5mVector turn = wanted - lastHeading; turn.Length() > quickest * time)
        wanted = lastHeading + WithLength(turn, quickest * time);
    lastHeading = wanted;

    N5mQuaternion orientation = GetOrientation(*record);
    const N5mVector nose = ToWorld(orientation, {0, 0, 1}), axis = Cross(nose, wanted);
    // When nose and wanted lie in one line there is no axis to turn about. Otherwise atan2 gives
    // the angle even if wanted is not of length 1 after the limit.
    if (axis.LengthSquared() > 0) {
        const float angle = std::atan2(axis.Length(), nose.DotWith(wanted));
        orientation.MultiplyInPlace(
            N5mQuaternion().SetAxisAngle(WithLength(axis, 1), static_cast<double>(angle)));
        TurnTo(*record, orientation);
    }
}

// The rest of the way, from where the object stands then. What the saved game leaves out has none.
void N5cMoveObjectTo::Store(Storage& storage) const {
    const dmLocationObject* const record = GetRecord();
    if (!record || !record->NeedSave)
        return;
    storage.WriteText("scenario.findObject(").WriteQuoted(record->Name.View(), '"', true);
    // The time that is left: 3 of 10 seconds gone writes 7.
    storage.Printf(").moveto(vector(%.16g,%.16g,%.16g), %g);\n", target.x, target.y, target.z,
                   std::max(duration - elapsed, 0.0));
}
