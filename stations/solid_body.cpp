#include "stations/solid_body.h"

#include "engine/render/node.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/artificial_object.h"
#include "objects/object_value.h"
#include "objects/physics/model_tests.h"
#include "objects/physics/sphere_tests.h"
#include "objects/victories.h"
#include "weaponry/weapon.h"

bool SolidBody::IsThere() const {
    return object.GetModelNode() && !object.IsInstantiating() && !object.IsBeingRemoved();
}

CollisionKinds SolidBody::GetCollisionKind() const {
    return object.IsOnGround() ? CollidesAsObject : CollidesAsFreeObject;
}

// Without a model nobody meets it.
bool SolidBody::GetBounds(TVector<double>& centre, double& radius) const {
    const N5tNode* const model = IsThere() ? object.GetModelNode() : nullptr;
    centre = model ? GetModelCentre(object, *model) : object.GetPosition();
    radius = model ? model->radius : 0;
    return true;
}

bool SolidBody::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                            CollisionKinds kinds) {
    if (!(kinds & GetCollisionKind()) || !IsThere())
        return false;
    N5tNode& model = *object.GetModelNode();
    if (!SegmentHitsSphere(GetModelCentre(object, model), model.radius, start, end) ||
        !IntersectModel(object, model, start, end, hit))
        return false;
    if ((end - start).DotWith(Widen(hit.normal)) > 0)
        hit.normal = -hit.normal;
    hit.collidable = this;
    hit.surfaceVelocity = {};
    return true;
}

bool SolidBody::TestSphere(const Sweep& sweep, SweepHit& hit) {
    return IsThere() && SweepModelSphere(object, *object.GetModelNode(), sweep, hit);
}

float SolidBody::GetDamage(const WeaponHit& hit) { return hit.weapon->GetDamageFactor() * hit.damage; }

void PostObjectDestroyed(dmLocationObject& record, const StaticObject* destroyer) {
    const N5cHandle event = N5cHandle::New<N5cTable>();
    event.Member("type").Set("ObjectDestroyed");
    event.Member("object").Set(MakeObjectValue(&record));
    if (destroyer && destroyer->GetDescription())
        event.Member("destroyer").Set(MakeObjectValue(destroyer->GetDescription()));
    N5cVM::Instance()->PostEvent(event);
    CountVictory(record, destroyer);
}

void EndObject(ArtificialObject& object, const StaticObject* destroyer) {
    if (object.GetDescription())
        PostObjectDestroyed(*object.GetDescription(), destroyer);
    object.ScheduleRemoval();
    object.LeaveList();
    object.LeaveSolver();
}
