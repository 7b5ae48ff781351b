/*
 * Gives a ship its model and answers the questions about its extent and contact. Instantiate takes
 * a reference and a scene user on the shared type object, AddToScene has the scenes read through
 * it, and RemoveFromScene gives both back, with sceneOwner marking the span between. The sphere
 * functions work from the node that is shown then, so without one they find no contact;
 * CollidesWith goes by GetRadius instead.
 */
#include "engine/render/device.h"
#include "engine/render/node.h"
#include "objects/flight/ship_prototype.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/sphere_tests.h"

#include <cmath>

// How a ship is seen and met. All ships of a type show the same model.

// ---- The model

void DynamicShip::Instantiate() {
    if (sceneOwner || IsInstantiating() || !IsLoaded())
        return;
    sceneOwner = GetShipPrototype();
    if (sceneOwner) {
        // The reference keeps the type object and the user count keeps its scene. Both are taken
        // before the scene is looked at, so that another ship that leaves can't have it deleted in
        // between.
        sceneOwner->AddRef();
        sceneOwner->AddSceneUser();
    }
    if (!sceneOwner || !sceneOwner->GetScene())
        return PhysicalObject::Instantiate();
    ShowModel(); // the loader may be busy for long
    EnterScene();
}

void DynamicShip::ShowModel() {
    SetModel(sceneOwner->GetScene()->firstRoot);
    if (const N5tScene* far = sceneOwner->GetLowDetailScene())
        SetReplacementModel(far->firstRoot);
}

void DynamicShip::AddToScene(LiveObject::Prototype*) {
    if (!sceneOwner)
        return;
    const dmLocationObject* record = GetDescription();
    const N5String scope =
        N5String::Format(IsPlayer() ? "PlayerShip(%s)" : "Ships(%s)", record ? record->Model.CharPtr() : "");
    const DeviceScope name(scope.CharPtr());
    sceneOwner->OpenScenes();
    ShowModel();
}

void DynamicShip::RemoveFromScene() {
    // The nodes belong to the prototype's scenes, so the ship lets go of them before the counts
    // drop. Clearing sceneOwner makes a second call leave the counts alone.
    PhysicalObject::RemoveFromScene();
    SetReplacementModel(nullptr);
    if (Prototype* owner = std::exchange(sceneOwner, nullptr)) {
        owner->RemoveSceneUser();
        owner->Release();
    }
}

N5tScene* DynamicShip::GetSceneNode() {
    const Prototype* type = IsLoaded() ? GetShipPrototype() : nullptr;
    return type ? type->GetScene() : nullptr;
}

// ---- The sphere around it, for whatever may meet it

bool DynamicShip::GetBoundingSphere(TVector<double>& centre, double& radius) const {
    const N5tNode* node = GetModelNode();
    if (!node)
        return false;
    centre.SetFromFloat(ToWorld(GetOrientation(), node->centre));
    centre += GetPosition();
    radius = node->radius;
    return true;
}

bool DynamicShip::GetBounds(TVector<double>& centre, double& radius) const {
    if (!GetBoundingSphere(centre, radius)) {
        centre = GetPosition(); // without a model nobody meets it
        radius = 0;
    }
    return true;
}

bool DynamicShip::CollidesWith(PhysicalObject& object) {
    // In a second, as it is seen from here.
    const TVector<double> way = Widen(object.GetVelocity() - GetVelocity());
    // This ship is taken as standing still and the other gets the whole relative velocity. With
    // radii of 10 and 5, and the other 100 m away closing at 90 m/s, its way ends 10 m from here,
    // within 15, so they meet.
    return IsLoaded() && SegmentHitsSphere(GetPosition(), GetRadius() + object.GetRadius(),
                                           object.GetPosition(), object.GetPosition() + way);
}

bool DynamicShip::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                              CollisionKinds kinds) {
    TVector<double> centre, point;
    double radius;
    N5mVector normal;
    if (!(kinds & CollidesAsShip) || !IsLoaded() || !GetBoundingSphere(centre, radius))
        return false;
    constexpr double touch = 0.5; // metres
    if (hit.queryKind == RayHit::SolverQuery) {
        if (!MeetSolidSphere(centre, radius, start, end, point, normal))
            return false;
    } else if (!IntersectSegmentSphere(centre, radius, start, end, point, normal) ||
               ((point - start).DotWith(end - start) < 0 && (point - start).Length() > touch)) {
        return false; // also when it comes from inside
    }
    hit.collidable = this;
    hit.point = point;
    hit.normal = normal;
    hit.surfaceVelocity = GetVelocity();
    return true;
}

bool DynamicShip::TestSphere(const Sweep& sweep, SweepHit& hit) {
    // Everybody asks everybody, and most are elsewhere.
    const N5tNode* const node = GetModelNode();
    const auto atMost = [](const N5mVector& v) { return std::abs(v.x) + std::abs(v.y) + std::abs(v.z); };
    // The sum of the parts is never less than the length, so this sphere about the position
    // encloses the model's at any attitude, without turning the centre: (3, 4, 0) counts as 7, not
    // 5.
    if (!node || IsBesideSphere(GetPosition(), atMost(node->centre) + node->radius + sweep.radius,
                                sweep.start, sweep.end))
        return false;
    double radius;
    const float berth = GetBerth(sweep.steered);
    if (berth <= 0 || !GetBoundingSphere(hit.centre, radius))
        return false;
    hit.radius = static_cast<float>(radius) * berth;
    const double reach = (radius + sweep.radius) * berth;
    if (!IntersectSphereBox(hit.centre, reach, sweep.start, sweep.end))
        return false;
    static const TArray<TVector<double>> nothing;
    const float clear = NearestPointDistance(hit.centre, static_cast<float>(reach),
                                             sweep.keepClear ? *sweep.keepClear : nothing);
    const TVector<double> away = sweep.start - hit.centre;
    if (away.Length() > clear)
        return IntersectSegmentSphere(hit.centre, clear, sweep.start, sweep.end, hit.point, hit.normal);
    // The sweep begins too close already, so it is met at its start and the normal points away
    // from the centre. The radius leaves out the sweep's own but stays at least 1: 30 less 8 gives
    // 22, 5 less 8 gives 1.
    hit.point = sweep.start;
    hit.radius = std::max(clear - sweep.radius, 1.0f);
    TVector<double> normal;
    TVector<double>::GetNormalized(normal, away).ToFloat(hit.normal);
    return true;
}
