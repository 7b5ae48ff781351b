/*
 * Tests segments and moving spheres against a placed object: against its model if it has one,
 * otherwise against the spheres from its description. The tests ask IsThere first, so an object
 * that is being removed is no longer met. PlaceOf brings the spheres into location coordinates for
 * each test, so they follow the object as it moves. The functions at the end take a destroyed
 * object out of its location and report it to scripts and to the victory count.
 */
#include "stations/solid_body.h"

#include "engine/core/ini_cache.h"
#include "engine/render/node.h"
#include "engine/script/vm.h"
#include "objects/artificial_object.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/model_tests.h"
#include "objects/physics/sphere_tests.h"
#include "objects/victories.h"
#include "weaponry/weapon.h"

#include <algorithm>
#include <string>

void SolidBody::ReadSpheres(const N5String& file) {
    spheres.clear();
    Sphere sphere;
    // The first number that is missing ends the list: with Sphere1, Sphere2 and Sphere4 in the
    // file, two spheres are read.
    for (std::string key = "Sphere1"; IniGetVector(sphere.centre, file, "Collision", key);
         key = "Sphere" + std::to_string(spheres.size() + 1)) {
        // The same variable serves for each sphere, so without this one that has no radius in the
        // file would inherit that of the sphere before it.
        sphere.radius = 0;
        IniGetFloat(sphere.radius, file, "Collision", key + "Radius");
        spheres.push_back(sphere);
    }
}

N5tNode* SolidBody::GetModel() const { return object.IsInstantiating() ? nullptr : object.GetModelNode(); }

// Loading is asked about first, because the list is filled on the loader thread.
bool SolidBody::HasSpheres() const { return object.IsLoaded() && !spheres.empty(); }

bool SolidBody::IsThere() const { return !object.IsBeingRemoved() && (GetModel() || HasSpheres()); }

CollisionKinds SolidBody::GetCollisionKind() const {
    return object.IsOnGround() ? CollidesAsObject : CollidesAsFreeObject;
}

TVector<double> SolidBody::PlaceOf(const Sphere& sphere) const {
    return object.GetPosition() + Widen(ToWorld(object.GetOrientation(), sphere.centre));
}

bool SolidBody::GetBounds(TVector<double>& centre, double& radius) const {
    const N5tNode* const model = IsThere() ? GetModel() : nullptr;
    centre = model ? GetModelCentre(object, *model) : object.GetPosition();
    radius = model ? model->radius : 0;
    // The bounds are centred on the object here, so a sphere counts with its offset: a centre 10
    // away with a radius of 110 gives 120. An object that isn't there keeps radius 0.
    if (!model && IsThere())
        for (const Sphere& sphere : spheres)
            radius = std::max<double>(radius, sphere.centre.Length() + sphere.radius);
    return true;
}

// What sticks out of it stops only shots: a ship that comes down beside it would hang on that.
N5tNode& SolidBody::FindColumn(N5tNode& model, const RayHit& hit) {
    // Shots get the whole model, and so does everything else when the model has no node of this
    // name.
    N5tNode* const column = hit.queryKind == RayHit::ShotQuery ? nullptr : model.FindByName("Column");
    return column ? *column : model;
}

bool SolidBody::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                            CollisionKinds kinds) {
    if (!(kinds & GetCollisionKind()) || !IsThere())
        return false;
    N5tNode* const model = GetModel();
    // The sphere around the model is tested first, so that the model itself is gone through only
    // for segments that come near it. FindSolidPart lets a derived class narrow down what counts.
    const bool met = model ? SegmentHitsSphere(GetModelCentre(object, *model), model->radius, start, end) &&
                                 IntersectModel(object, FindSolidPart(*model, hit), start, end, hit)
                           : TestSpheres(start, end, hit);
    if (!met)
        return false;
    // A normal that points along the segment means that a face was met from behind, from inside
    // the body. Either the segment may leave, or the normal is turned round to face whoever comes
    // from inside, as with any other hit.
    if ((end - start).DotWith(Widen(hit.normal)) > 0) {
        if (!HoldsWhatIsInside())
            return false;
        hit.normal = -hit.normal;
    }
    hit.collidable = this;
    hit.surfaceVelocity = {};
    return true;
}

// The nearest of them.
bool SolidBody::TestSpheres(const TVector<double>& start, const TVector<double>& end, RayHit& hit) const {
    bool met = false;
    for (const Sphere& sphere : spheres) {
        TVector<double> point;
        N5mVector normal;
        // Squared distances from the start are enough to find out which hit comes first.
        if (!IntersectSegmentSphere(PlaceOf(sphere), sphere.radius, start, end, point, normal) ||
            (met && (point - start).LengthSquared() >= (hit.point - start).LengthSquared()))
            continue;
        met = true;
        hit.point = point;
        hit.normal = normal;
    }
    return met;
}

bool SolidBody::TestSphere(const Sweep& sweep, SweepHit& hit) {
    if (!IsThere())
        return false;
    if (const N5tNode* model = GetModel())
        return SweepModelSphere(object, *model, sweep, hit);
    // Stops at the first sphere in the list that is met, which needn't be the nearest. The centre
    // and radius are written before each test, so they mean something only when the result is
    // true.
    return std::ranges::any_of(spheres, [&](const Sphere& sphere) {
        hit.centre = PlaceOf(sphere);
        hit.radius = sphere.radius;
        // The radius of the moving sphere is added to the standing one, which leaves a plain
        // segment to test: 110 and 15 make a sphere of 125.
        return IntersectSegmentSphere(hit.centre, sphere.radius + sweep.radius, sweep.start, sweep.end,
                                      hit.point, hit.normal);
    });
}

// The weapon mustn't be null; IsHitBy has to be asked before.
float SolidBody::GetDamage(const WeaponHit& hit) { return hit.weapon->GetDamageFactor() * hit.damage; }

void PostObjectDestroyed(dmLocationObject& record, const LiveObject* destroyer) {
    const N5cHandle event = MakeEvent("ObjectDestroyed");
    event.Member("object").Set(MakeObjectValue(&record));
    // The member is left out when nobody is known to have done it or he has no record.
    if (destroyer && destroyer->GetDescription())
        event.Member("destroyer").Set(MakeObjectValue(destroyer->GetDescription()));
    N5cVM::Instance()->PostEvent(event);
    CountVictory(record, destroyer);
}

void EndObject(ArtificialObject& object, const LiveObject* destroyer) {
    // An object without a record goes silently: no event and no victory.
    if (dmLocationObject* const record = object.GetDescription()) {
        record->SetEnding();
        PostObjectDestroyed(*record, destroyer);
    }
    object.ScheduleRemoval();
    object.LeaveList();
    object.LeaveSolver();
}
