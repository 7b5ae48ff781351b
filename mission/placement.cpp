/*
 * Writes positions and orientations into records and computes the frames for things that stand
 * around a location's centre. MoveCentre and TurnTo change the record first and then call
 * TakeGuestsAlong with the old place or orientation, from which it finds how each ship stood on
 * the site and puts it back in the same way.
 */
#include "mission/placement.h"

#include "objects/live_object.h"
#include "objects/object_reference.h"
#include "objects/physics/body_frame.h"
#include "world/location.h"
#include "world/location_object.h"
#include "world/position.h"
#include "world/ship.h"

#include <cmath>
#include <utility>

void SetCentrePosition(dmLocationObject& record, const TVector<double>& point) {
    const SphericalPosition place = SphericalPosition::FromPoint(point);
    record.Altitude = place.distance;
    record.OnGround = 0;
    if (auto* const ship = dynamic_cast<dmShip*>(&record))
        ship->StandsOn = {};
    // The centre has no direction, so latitude and longitude stay as they were.
    if (place.distance == 0)
        return;
    record.Latitude = place.Latitude;
    record.Longitude = place.Longitude;
}

static void TakeGuestsAlong(const dmLocationObject& site, const TVector<double>& from,
                            const N5mQuaternion& turn) {
    // An empty name would match the ships that stand on nothing, since their StandsOn is empty.
    if (!site.location || site.Name.IsEmpty() || FindObjectByDescription(site))
        return;
    N5mQuaternion turned;
    turn.Inverse(turned).MultiplyInPlace(site.Orientation);
    for (std::uint32_t i = 0; i < site.location->GetObjectCount(); ++i) {
        auto* const guest = dynamic_cast<dmShip*>(site.location->GetObject(i));
        if (!guest || guest->StandsOn != site.Name)
            continue;
        // The place relative to the site, in its old axes, is carried over to the new ones: if the
        // site moves from (0, 0, 0) to (10, 0, 0) without turning, a ship at (0, 5, 0) comes to
        // (10, 5, 0).
        const N5mVector place = ToBody(turn, (guest->CentrePosition() - from).ToFloat());
        SetCentrePosition(*guest, site.CentrePosition() + Widen(ToWorld(site.Orientation, place)));
        // SetCentrePosition has just cleared it.
        guest->StandsOn = site.Name;
        guest->Orientation.MultiplyInPlace(turned);
    }
}

void MoveCentre(dmLocationObject& record, const TVector<double>& point) {
    const TVector<double> before = record.CentrePosition();
    SetCentrePosition(record, point);
    TakeGuestsAlong(record, before, record.Orientation);
}

void TurnTo(dmLocationObject& record, const N5mQuaternion& orientation) {
    const N5mQuaternion before = std::exchange(record.Orientation, orientation);
    TakeGuestsAlong(record, record.CentrePosition(), before);
    if (LiveObject* object = FindObjectByDescription(record))
        object->SetOrientation(orientation);
}

N5mMatrix RadialFrame(const TVector<double>& point) {
    if (point.LengthSquared() <= 1)
        return {};
    TVector<double> away;
    TVector<double>::GetNormalized(away, point);
    return HorizonFrame(away.ToFloat());
}

N5mMatrix UprightFrame(const TVector<double>& point) {
    N5mMatrix frame;
    N5mVector::Normalize(frame.y, point.ToFloat());
    // Within about 0.8 degrees of the Y axis the cross product is too short to give a reliable
    // direction, so Z keeps its initial value.
    if (std::abs(frame.y.y) < 0.9999f)
        N5mVector::Normalize(frame.z, frame.y.Cross(frame.z, {0, 1, 0}));
    frame.y.Cross(frame.x, frame.z);
    return frame;
}

N5mQuaternion StandingOrientation(const TVector<double>& point) {
    if (point.LengthSquared() <= 1)
        return {};
    const N5mMatrix frame = RadialFrame(point);
    // Exchanging Y and Z alone would mirror the frame; the negated X keeps it a rotation.
    return N5mQuaternion().FromMatrix({-frame.x, frame.z, frame.y, {}}).NormalizeInPlace();
}

N5mQuaternion TurnIntoFrame(const N5mQuaternion& rotation, const N5mMatrix& frame) {
    // The given rotation applies first, then the frame; the other order would turn about the
    // location's axes.
    N5mMatrix turn;
    return N5mQuaternion().FromMatrix(rotation.ToMatrix(turn) * frame).NormalizeInPlace();
}
